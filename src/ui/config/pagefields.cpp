#include "config/entrysettings.h"
#include "config/pagesetup.h"
#include "config/symboloptions.h"

#include "controls/styles.h"
#include "controls/textrule.h"
#include "dialogs/chartvalues.h"
#include "dialogs/imagelists.h"
#include "dialogs/masks.h"
#include "dialogs/ordering.h"
#include "dialogs/texteditors.h"
#include "editor/fieldrules.h"
#include "editor/fields.h"
#include "formats/barcodehints.h"
#include "platform/messages.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/entrysettings.h"
#include "store/fieldnumber.h"

#include <QFileInfo>
#include <QLabel>

// The tab with the data fields of a page.

namespace {

// Lets pass what a default value of the field's type may consist of.
class DefaultRule : public TextRule
{
public:
    DefaultRule(QObject *owner, const Dataset &fields) : TextRule(owner), fields(fields) {}
    State validate(QString &text, int &caret) const override
    {
        const FieldRecord field = fieldFrom(fields.row());
        if (field.type == u"CheckBox")
            text = upper(text);
        const State state = TextRule::validate(text, caret);
        return state == Acceptable && !mayBeTyped(field, text) ? Invalid : state;
    }

private:
    const Dataset &fields;
};

class ClickedTwice : public QObject
{
public:
    ClickedTwice(QObject *owner, std::function<void()> work) : QObject(owner), work(std::move(work)) {}
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::MouseButtonDblClick)
            work();
        return false;
    }

private:
    const std::function<void()> work;
};

const QStringList &offeredTypes()
{
    static const QStringList types =
        QStringLiteral("String Date Time DateTime CheckBox GroupBox Numeric Float Image FileImage Memo Graphic BarCode")
            .split(u' ');
    return types;
}

QString panelOf(const FieldRecord &field)
{
    static const std::pair<const char *, const char *> panels[] = {{"Image", "result2"},
                                                                   {"BarCode", "result3"},
                                                                   {"Memo", "RESULT4"},
                                                                   {"Graphic", "RESULT4"},
                                                                   {"FileImage", "result5"}};
    for (const auto &[type, panel] : panels)
        if (field.type == QLatin1String(type))
            return QLatin1String(panel);
    return "result1";
}

bool hasMask(const FieldRecord &field)
{
    return QStringList{"String", "Date", "Time", "Float", "DateTime", "Numeric"}.contains(field.type);
}

QString valueCaption(const FieldRecord &field)
{
    static const std::pair<const char *, const char *> forms[] = {
        {"Date", " (DDMMAAAA)"}, {"Time", " (HHMMSS)"}, {"DateTime", " (DDMMAAAAHHMMSS)"}};
    QString caption = "&Valor Default do Campo";
    for (const auto &[type, form] : forms)
        if (field.type == QLatin1String(type))
            caption += QLatin1String(form);
    return caption + u':';
}

void limit(QSpinBox *box, const NumberLimits &limits, int stored, bool enabled)
{
    box->setRange(0, qMax(limits.most, stored)); // a stored one outside the limits is shown as it is
    if (box->singleStep() != limits.step)        // else what is being typed would go
        box->setSingleStep(limits.step);
    box->setEnabled(enabled && limits.least < limits.most);
}

// Setting the length anew would move the caret of who is typing.
void limit(QLineEdit *edit, int longest)
{
    if (edit->maxLength() != longest)
        edit->setMaxLength(longest);
}

// Shows what follows from other values.
void onlyShow(QLineEdit *edit)
{
    edit->setReadOnly(true);
    edit->setFrame(false);
    QPalette colors = edit->palette();
    colors.setColor(QPalette::Base, Qt::transparent);
    edit->setPalette(colors);
}

} // namespace

void TFrmPage::change(const std::function<void(FieldRecord &)> &work)
{
    FieldRecord now = field();
    work(now);
    setRow(fields, now);
}

Value<int> TFrmPage::fieldNumber(int FieldRecord::*member, void (*take)(FieldRecord &, int))
{
    return {[this, member] { return field().*member; },
            [this, take](int value) { change([&](FieldRecord &field) { take(field, value); }); }};
}

void TFrmPage::fieldTab()
{
    beginTab("DataRecord", "Registro de Dados da Página");
    beginColumns();
    locpage1 = lookup(
        "locpage1", "&Página:", page, PAGE::CODPAGE, PAGE::DESCRIPTION,
        {[this] { return page.integer(PAGE::CODPAGE); }, [this](int code) { (void)page.locate("CODPAGE", {code}); }});
    RowsView *list = grid("DBGrid1", {}, fields,
                          {{FIELDS::DESCRIPTION, "Nome do Campo"},
                           {FIELDS::TYPEFIELD, "Tipo de Campo", true},
                           {FIELDS::QDXKEY, "KEY", false, true}});
    list->setMinimumWidth(44 * fontMetrics().averageCharWidth());
    list->leaveRow = [this] {
        findChild<QPushButton *>("btnconfirmacampo")->click();
        return !isPending();
    };
    connect(list, &QAbstractItemView::doubleClicked, this, [this] { attempt([this] { return changeKey(); }); });
    exchangeButtons();
    nextColumn();
    fieldSizes();
    valuePanel();
    imagePanel();
    barcodePanel();
    contentPanel();
    filePanel();
    endColumns();

    withField.push_back(action("btnordenacampo", "Ord&enação", [this] { return changeFieldOrder(); }));
    whileBrowsing.push_back(action("btnnovocampo", "&Novo Campo", [this] { return newField(); }));
    withField.push_back(action("btnexcluircampo", "E&xcluir Campo", [this] { return removeField(); }));
    withField.push_back(action("BtnDataEntry", "Entr&ada Dados...", [this]() -> Result<> {
        TFrmDataEntry(editor, this).exec();
        return {};
    }));
    confirmRow("btnconfirmacampo", "Con&firma", fields, [this] { return storeNamed(); });
    cancelRow("Btncancelacampo", "&Cancela", fields);
    finish("btnretornacampo", "&Retorna");
    help("btnajudacampo", "A&juda");
    endTab();
}

void TFrmPage::fieldSizes()
{
    fieldName = identifier("DESCRIPTIONCAMPO", "No&me do Campo:", {fields, FIELDS::DESCRIPTION});
    onLeave(fieldName, [this] { return checkFieldName(editor); });
    TYPEFIELD = choice(
        "TYPEFIELD", "&Tipo de Campo:", offeredTypes(),
        {[this] { return int(offeredTypes().indexOf(field().type)); },
         [this](int type) { change([&](FieldRecord &field) { takeType(field, offeredTypes().value(type)); }); }});
    for (int i = 0; i < TYPEFIELD->count(); ++i)
        TYPEFIELD->setItemIcon(i, fieldTypeIcon(TYPEFIELD->itemText(i)));
    // Nothing shows that a double click right of the type makes a check box of the field.
    auto *shortcut = new ClickedTwice(this, [this] { attempt([this] { return becomeCheckBox(); }); });
    unit(TYPEFIELD, "    ")->setObjectName("Panel2");
    findChild<QLabel *>("Panel2")->installEventFilter(shortcut);
    size = number("VTFIELDSIZE", "Taman&ho:", fieldNumber(&FieldRecord::size, takeSize), 0, 255);
    decimals = number("VTDECIMALS", "&Decimais:", fieldNumber(&FieldRecord::decimals, takeDecimals), 0, 10);
    lineCount = number("VTFIELDLINES", "&Linhas:", fieldNumber(&FieldRecord::lines, takeLines), 0, 255);
    for (QSpinBox *box : {size, decimals, lineCount}) {
        box->setKeyboardTracking(false); // the 6 of a 60 would cut the default value
        connect(box->findChild<QLineEdit *>(), &QLineEdit::textEdited, this, [this] { fields.edit(); });
    }
}

QLineEdit *TFrmPage::defaultValue(const QString &name, const QString &caption)
{
    QLineEdit *edit = text(name, caption, {fields, FIELDS::FIELDVALUE});
    edit->setValidator(new DefaultRule(edit, fields));
    onLeave(edit, [this]() -> Result<> {
        FieldRecord now = field();
        auto finished = finishDefault(now);
        if (finished)
            setRow(fields, now);
        return finished;
    });
    defaults += edit;
    return edit;
}

void TFrmPage::valuePanel()
{
    beginPanel("result1");
    value = defaultValue("FIELDVALUE", "&Valor Default do Campo:");
    QLineEdit *pattern = text("EDITMASK", "Máscara de Impressão:", {fields, FIELDS::EDITMASK});
    onlyShow(pattern);
    maskMenu(pattern);
    mask = button("btneditmask", "Má&scara...", [this] { return changeMask(); });
    QLineEdit *sample = text("RESULTMASK", "Exemplo de Impressão:", {fields, FIELDS::RESULTMASK});
    onlyShow(sample);
    for (QLineEdit *shown : {pattern, sample}) // a date with its time
        shown->setMinimumWidth(26 * fontMetrics().averageCharWidth());
    maskParts = {pattern, captionOf(pattern), mask, sample, captionOf(sample)};
    multiple = radio("AUX2", "Permitir Multiplas Seleções?", {"Sim", "Não"}, {fields, FIELDS::AUX2}, 2);
    endPanel();
}

void TFrmPage::imagePanel()
{
    beginPanel("result2");
    onlyShow(text("descimagelist", "Lista de Imagem:", {fields, FIELDS::descimagelist}));
    onlyShow(text("descimageitem", "Item da Lista de Imagem:", {fields, FIELDS::descimageitem}));
    button("btnimagem", "Ima&gem associada ao Campo...", [this] { return chooseItem(); });
    endPanel();
}

void TFrmPage::barcodePanel()
{
    beginPanel("result3");
    choice("TYPECODBAR", "Tipo de Código de &Barras:", barcodeTypes(),
           {[this] { return int(barcodeTypes().indexOf(field().barcodeType)); },
            [this](int type) {
                change([&](FieldRecord &field) { takeBarcodeType(field, barcodeTypes().value(type)); });
            }});
    defaultValue("FIELDVALUE3", "&Valor Default do Campo:");
    onlyShow(text("RESULTMASK3", "Valor a ser Codificado:", {fields, FIELDS::RESULTMASK}));
    barcodeNote = note({});
    barcodeNote->setObjectName("lbcodigo");
    barcodeNote->setWordWrap(true);
    btnpdf417 = button("btnpdf417", {}, [this] { return changeSymbol(); });
    endPanel();
}

void TFrmPage::contentPanel()
{
    beginPanel("RESULT4");
    memo("FIELDVALUETEXT", "Valor default do Campo:", {fields, FIELDS::FIELDVALUETEXT})->setReadOnly(true);
    content = button("btnconteudo", "Conteúdo do Campo...", [this] { return changeLines(); });
    endPanel();
}

void TFrmPage::filePanel()
{
    beginPanel("result5");
    defaultValue("FIELDVALUE5", "Arquivo de &Imagem Default:");
    button("btnfileimage", "Arquivo de Imagem associado ao Campo...", [this] { return choosePicture(); });
    endPanel();
}

void TFrmPage::refreshFields()
{
    const bool has = !fields.isEmpty() || fields.state() == Dataset::State::Insert;
    const FieldRecord now = field();
    for (QWidget *control : withField)
        control->setEnabled(has && !isPending());
    locpage1->setEnabled(!isPending());
    fieldName->setEnabled(has);
    limit(fieldName, qMax(10, int(now.description.size())));         // other programs store longer ones
    TYPEFIELD->setEnabled(fields.state() == Dataset::State::Insert); // what shows a field depends on its type
    limit(size, sizeLimits(now), now.size, has);
    limit(decimals, decimalLimits(now), now.decimals, has);
    limit(lineCount, lineLimits(now), now.lines, has);

    showPanel(panelOf(now));
    // Of a number that is too long, the rest would be another one.
    const bool isAnyLength = QStringList{"FileImage", "Numeric", "Float"}.contains(now.type);
    for (QLineEdit *edit : defaults) {
        edit->setEnabled(has);
        edit->setInputMethodHints(isNumberOrMoment(fieldTypeOf(now.type)) ? Qt::ImhPreferNumbers : Qt::ImhNone);
        limit(edit, isAnyLength ? 255 : qMax(now.size, int(now.value.size())));
    }
    for (QWidget *part : maskParts)
        part->setVisible(!has || hasMask(now));
    mask->setEnabled(has);
    captionOf(value)->setText(valueCaption(now));
    captionOf(size)->setText(now.type == u"Graphic" ? QStringLiteral("Séries:") : QStringLiteral("Taman&ho:"));
    const QString fault = unscannable(now.value, now.barcodeType);
    barcodeNote->setText(fault.isEmpty() ? barcodeHint(now.barcodeType) : fault);
    barcodeNote->setStyleSheet(fault.isEmpty() ? QString() : QStringLiteral("color: #b00000"));
    btnpdf417->setText(QStringLiteral("Formatação Gráfica do Código ") + now.barcodeType);
    btnpdf417->setVisible(isSymbol(now));
    multiple->setVisible(now.type == u"GroupBox");
    content->setEnabled(now.type == u"Memo" || now.type == u"Graphic");
}

Result<> TFrmPage::newField()
{
    auto added = addField(editor);
    fieldName->setEnabled(true);
    fieldName->setFocus();
    fieldName->selectAll();
    return added;
}

// What goes on naming a field that its page no longer has; empty when nothing does.
static QString warningOf(const PageEditor &editor, const QString &name)
{
    constexpr int MostNamed = 12;
    QStringList uses = usesOfField(editor, name);
    if (uses.isEmpty())
        return {};
    if (uses.size() > MostNamed)
        uses = uses.first(MostNamed) + QStringList{QStringLiteral("e mais %1").arg(uses.size() - MostNamed)};
    return QStringLiteral(
               "O campo %1 ainda é usado em:\n- %2\n\nEsses lugares não serão alterados e ficarão sem o seu valor.\n\n")
        .arg(name, uses.join(QLatin1String("\n- ")));
}

Result<> TFrmPage::removeField()
{
    if (!messages().confirm(
            this, warningOf(editor, field().description) +
                      QStringLiteral("Esta Operação é irreversível - Confirma a exclusão do Campo selecionado?")))
        return Error::givenUp();
    return deleteField(editor);
}

Result<> TFrmPage::storeNamed()
{
    const FieldRecord now = field();
    QString before; // its name, which the row has no longer
    for (const FieldRecord &stored : editor.fields())
        if (stored.code == now.code)
            before = stored.description;
    const QString warning =
        before.isEmpty() || sameText(before, now.description) ? QString() : warningOf(editor, before);
    if (!warning.isEmpty() &&
        !messages().confirm(this, warning + QStringLiteral("Mudar o nome para %1?").arg(now.description)))
        return Error::givenUp();
    return storeField(editor);
}

Result<> TFrmPage::changeFieldOrder()
{
    QList<OrderEntry> entries;
    for (const FieldRecord &field : editor.fields())
        entries.append({field.code, field.description, field.type});
    if (TFrmFieldOrder dialog(entries, field().code, this); dialog.exec() != Accepted)
        return Error::givenUp();
    QList<int> codes;
    for (const OrderEntry &entry : entries)
        codes.append(entry.code);
    return orderFields(editor, codes);
}

Result<> TFrmPage::changeMask()
{
    FieldRecord now = field();
    const auto confirmed = [](Form &&dialog) { return dialog.exec() == Accepted; };
    bool changed = false;
    switch (fieldTypeOf(now.type)) {
    case FieldType::Date:
        changed = confirmed(TFrmDateEditMask(now.printMask, this));
        break;
    case FieldType::Time:
        changed = confirmed(TFrmTimeEditMask(now.printMask, this));
        break;
    case FieldType::DateTime:
        changed = confirmed(TFrmDateTimeEditMask(now.printMask, this));
        break;
    case FieldType::Numeric:
        changed = confirmed(TFrmNumericEditMask(now.printMask, now.value, this));
        break;
    case FieldType::Float:
        changed = confirmed(TFrmFloatEditMask(now.printMask, now.decimals, QString(now.value).remove(u'.'), this));
        // A field of two decimals would fill up the third one with a zero.
        if (const int more = FloatMaskParts::parse(now.printMask).decimals - now.decimals; changed && more > 0) {
            takeSize(now, now.size + more);
            takeDecimals(now, now.decimals + more);
        }
        break;
    default:
        changed = confirmed(TFrmStringEditMask(now.printMask, now.value, this));
    }
    if (!changed)
        return Error::givenUp();
    updateSample(now);
    setRow(fields, now);
    return {};
}

Result<> TFrmPage::changeLines()
{
    FieldRecord now = field();
    if (now.type == u"Graphic") {
        if (TFrmDigitaGraph dialog(now, this); dialog.exec() != Accepted)
            return Error::givenUp();
        setRow(fields, now);
        return {};
    }
    QStringList lines = linesOf(now.valueText);
    if (TFrmDigitaMemo dialog(lines, now.lines, now.size, this); dialog.exec() != Accepted)
        return Error::givenUp();
    fields.set(FIELDS::FIELDVALUETEXT, withCrLf(lines.join(u'\n')));
    return {};
}

Result<> TFrmPage::chooseItem()
{
    FieldRecord now = field();
    if (TFrmLocImageList dialog(editor.project, now.imageList, now.imageItem, this); dialog.exec() != Accepted)
        return Error::givenUp();
    setRow(fields, now);
    return {};
}

// Options are stored at once, so that the objects that show the field are drawn with them.
Result<> TFrmPage::changeSymbol()
{
    FieldRecord now = field();
    if (now.barcodeType == u"DataMatrix")
        return Error{"No Parameters"};
    const auto confirmed = [](Form &&dialog) { return dialog.exec() == Accepted; };
    if (!(now.barcodeType == u"Pdf417" ? confirmed(TFrmPdf417(now.valueText, now.sample, this))
                                       : confirmed(TFrmQrCode(now.valueText, this))))
        return Error::givenUp();
    setRow(fields, now);
    return storeNamed();
}

Result<> TFrmPage::changeKey()
{
    FieldRecord now = field();
    if (!mayBeKey(now))
        return Error{"Somente campos do tipo String, Numeric e Date poderão ser definidos como chave"};
    if (TFrmKey dialog(now.keyCode, this); dialog.exec() != Accepted)
        return Error::givenUp();
    return giveKey(editor, now.keyCode);
}

Result<> TFrmPage::becomeCheckBox()
{
    if (fields.isEmpty() && !isPending())
        return Error::givenUp();
    change([](FieldRecord &field) { takeType(field, "CheckBox"); });
    return storeNamed();
}

Result<> TFrmPage::choosePicture()
{
    QString &folder = editor.settings.PictureFolder;
    const QString file = messages().askFile(
        this, {.title = "Arquivo de Imagem associado ao Campo",
               .filter = "All (*.bmp;*.gif;*.jpg;*.jpeg)|*.bmp;*.gif;*.jpg;*.jpeg|Bitmaps (*.bmp)|*.bmp|"
                         "GIF Image (*.gif)|*.gif|JPG Files (*.jpg)|*.jpg|JPEG Files (*.jpeg)|*.jpeg",
               .folder = folder.isEmpty() ? editor.settings.projectFolder() : folder});
    if (file.isEmpty())
        return Error::givenUp();
    folder = QFileInfo(file).absolutePath();
    if (file.size() > 255)
        return Error{
            "O caminho do arquivo tem mais de 255 caracteres. Copie o arquivo para uma pasta de nome mais curto."};
    fields.set(FIELDS::FIELDVALUE, file);
    fields.set(FIELDS::RESULTMASK, file);
    return {};
}

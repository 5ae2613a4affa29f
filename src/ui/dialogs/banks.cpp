/*
 * Dialogs that tie each item of a bank's text or bar code to a form field or to a fixed value. A
 * shared base form picks the bank and lists the items, and a smaller dialog edits the association
 * of the one that is current. An association travels as a string: a field name in square brackets,
 * or bare characters for a fixed value. The bank list holds the real state, so the indexes behind
 * the combo boxes are read back from it after a change of bank or kind. A derived constructor has
 * to call finishItems(), because refresh() fills the list widget created there.
 */
#include "dialogs/banks.h"

#include "controls/dateedit.h"
#include "controls/numedit.h"
#include "platform/messages.h"
#include "platform/numberformat.h"
#include "platform/text.h"

#include <QLabel>
#include <QListWidget>
#include <QRegularExpressionValidator>
#include <QShortcut>

namespace {

// Gives the suffix shown after a field name, with the size padded to two digits: a numeric field
// of size 5 becomes " N(05)", a float of size 10 with 2 decimals " F(10,2)".
QString typeText(const FieldSlot &field)
{
    const QChar letter = field.type == FieldType::Numeric ? u'N'
                         : field.type == FieldType::Float ? u'F'
                         : field.type == FieldType::Date  ? u'D'
                                                          : u'S';
    const QString size = QStringLiteral("%1").arg(field.size, 2, 10, QChar(u'0'));
    const QString decimals = letter == u'F' ? QStringLiteral(",%1").arg(field.decimals) : QString();
    return QStringLiteral(" %1(%2%3)").arg(letter).arg(size, decimals);
}

// Only these four types are offered for an association, which is why typeText() can let everything
// but the first three fall through to S.
bool suits(const FieldSlot &field)
{
    return field.type == FieldType::String || field.type == FieldType::Date || field.type == FieldType::Numeric ||
           field.type == FieldType::Float;
}

// The columns of the item list are made by padding with blanks, so they line up only in a
// fixed-width font. The style hint lets Qt choose another such font where Courier New is absent.
QFont typewriter()
{
    QFont font("Courier New");
    font.setStyleHint(QFont::TypeWriter);
    return font;
}

} // namespace

// The button handlers keep a reference to Association, so the caller's string has to live as long
// as the dialog. It is written only by confirming or clearing.
TFrmValorBank::TFrmValorBank(QString &Association, const BankItem &item, const QList<FieldSlot> &fields, QWidget *owner)
    : Form("Associação de Campo de Dados", owner), item(item), vtcampos(new QListWidget(this))
{
    for (const FieldSlot &field : fields) {
        if (!suits(field))
            continue;
        // Row i of the list is names[i]. Both are filled in the same pass, since chosen is an
        // index into either of them.
        names += field.name;
        vtcampos->addItem(field.name + typeText(field));
    }
    if (Association.startsWith(u'[')) {
        // For "[VALOR]" the bracket closes at 6, so mid(1, 5) yields VALOR. A field that is not in
        // the list gives -1, which means that no row is chosen.
        chosen = int(names.indexOf(upper(Association.mid(1, Association.indexOf(u']') - 1))));
    } else if (!Association.isEmpty()) {
        // Both flags are set together so that the first refresh() sees no switch to the fixed side
        // and leaves the focus alone.
        isFixed = wasFixed = true;
        // A date is stored without slashes: 07101997 becomes 07/10/1997 for the editor, and
        // association() takes the slashes out again.
        if (item.type == u'D')
            date = Association.left(2) + u'/' + Association.mid(2, 2) + u'/' + Association.mid(4);
        else if (item.type == u'F')
            amount = Association.toDouble(); // 0 for what is no number
        else
            digits = Association;
    }

    // 37 equals the 29 + 8 columns that the heading in finishItems() gives to the description and
    // the type.
    note(item.line().left(37).simplified())->setObjectName("Label1");
    radio("tipo", "Tipo de Associacao", {"Campo de Dados", "Valor Fíxo"}, coded<bool>(isFixed, {false, true}), 2);
    field("vtcampos", {}, vtcampos);
    const Value<int> row(chosen);
    bind<int>(vtcampos, row, [this](int now) { vtcampos->setCurrentRow(now); });
    // The list makes its first row the current one when it gets the focus; only a row that is marked was chosen.
    connect(vtcampos, &QListWidget::itemSelectionChanged, this,
            [=, this] { take(vtcampos, row, vtcampos->selectedItems().isEmpty() ? -1 : vtcampos->currentRow()); });
    valueField();

    // The caller's string is replaced only when association() has a value to give; otherwise its
    // error goes back and the old association stays.
    QPushButton *done = confirm("btnconfirma", "Con&firma", [this, &Association] {
        auto given = association();
        if (given)
            Association = *given;
        return given ? Result<>() : given.error();
    });
    connect(vtcampos, &QListWidget::itemDoubleClicked, done, &QPushButton::click);
    // Closes through accept() and not as a cancel, because associate() writes to the bank list
    // only after Accepted. That is how an empty association gets stored.
    action("btnlimpa", "&Limpa", [this, &Association]() -> Result<> {
        Association.clear();
        accept();
        return {};
    });
    cancel("btncancela", "&Cancela");
}

// Builds one editor to suit the item's type and leaves it in value, so that refresh() can enable
// or focus it without knowing which kind it is.
void TFrmValorBank::valueField()
{
    const QString caption = "&Valor:";
    if (item.type == u'F') {
        value = decimal("vtvalor", caption, amount, item.decimals);
    } else if (item.type == u'D') {
        auto *edit = new TDateEdit(this);
        const Value<QString> day(date);
        bind<QString>(edit, day, [edit](const QString &now) { edit->SetDateText(now); });
        // The text is taken over at each change, so date is up to date when association() reads
        // it.
        connect(edit, &QLineEdit::textChanged, this, [=, this] { take(edit, day, edit->DateText()); });
        value = field("vtdate", caption, edit);
        note("Campo DATA DE VENCIMENTO\nValor 07/10/1997: Fator 0000\nValor 31/12/9999: Fator 0000")
            ->setObjectName("lbdata");
    } else { // digits, more of them than a number could keep
        const bool isNumber = item.type == u'N';
        auto *edit =
            text(isNumber ? QStringLiteral("vtvalor") : QStringLiteral("vtstring"), caption, digits, item.size);
        // The validator has to match the whole text, so digits and blanks are all that can be
        // typed, for N items and for the remaining types alike.
        edit->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9 ]*"), edit));
        edit->setInputMethodHints(Qt::ImhPreferNumbers);
        value = edit;
    }
}

// The side that isn't chosen holds nothing.
void TFrmValorBank::refresh()
{
    // Switching to the fixed side and back therefore leaves no row chosen, and confirming then
    // reports that no field was selected.
    if (isFixed) {
        chosen = -1;
    } else {
        amount = 0;
        digits.clear();
        date.clear();
    }
    vtcampos->setEnabled(!isFixed);
    value->setEnabled(isFixed);
    // The focus moves only at the moment of switching. Without wasFixed each later refresh would
    // pull it back to the value.
    if (isFixed && !wasFixed)
        value->setFocus();
    wasFixed = isFixed;
}

// Builds the string to store from the side that is chosen. It fails when no row is marked or when
// fixedBankValue() does not accept what was typed.
Result<QString> TFrmValorBank::association() const
{
    if (!isFixed) {
        if (chosen < 0)
            return Error{"Nenhum Campo foi selecionado"};
        return u'[' + names[chosen] + u']';
    }
    // Numbers and strings go on as typed, a float is first written with the item's decimals, and a
    // date loses its slashes.
    QString typed = digits;
    if (item.type == u'F')
        typed = fixedNumber(amount, item.decimals);
    else if (item.type == u'D')
        typed = QString(date).remove(u'/');
    if (auto fixed = fixedBankValue(item, typed))
        return *fixed;
    return Error{QStringLiteral("O valor não cabe em %1 posições").arg(item.size)};
}

// The indexes are set by followList() before the bank box is built on them. From then on changes
// go through swap().
BankForm::BankForm(const QString &title, BankList &list, const QList<FieldSlot> &fields, QWidget *owner)
    : Form(title, owner), list(list), fields(fields)
{
    keepValue(list);
    followList();
    choice("vtbank", "&Banco:", list.banks(), bank);
    onChange([this] { return swap(); });
}

// Translates the list's current bank and kind into combo box rows; a name that is not found gives
// -1.
void BankForm::followList()
{
    bank = int(list.banks().indexOf(list.bank()));
    kind = int(list.kinds().indexOf(list.kind()));
}

// Optional step for a form whose bank list has kinds to choose from. refresh() tests vttipotext
// before it touches the box.
void BankForm::askKind()
{
    vttipotext = choice("vttipotext", "&Tipo de Texto:", list.kinds(), kind);
}

// Another bank or kind has other items.
Result<> BankForm::swap()
{
    // value() returns an empty string for an index outside the list, so a row of -1 does no harm
    // here.
    const QString newBank = list.banks().value(bank), newKind = list.kinds().value(kind);
    const bool isBank = newBank != list.bank();
    // Other edits can end up here too; when neither name differs there is nothing to ask or
    // change.
    if (!isBank && newKind == list.kind())
        return {};
    // Stays the result when the user answers no. The question is put only if there are
    // associations to lose.
    Result<> done = Error::givenUp();
    if (!list.hasAssociations() ||
        messages().confirm(this, QStringLiteral("Esta alteração inicializará todas as associações já efetuadas - "
                                                "Confirma a Troca de %1?")
                                     .arg(isBank ? QStringLiteral("Banco") : QStringLiteral("Tipo de Texto"))))
        done = isBank ? list.chooseBank(newBank) : list.chooseKind(newKind);
    // Has to come after the choice: if the user refused or the list reported an error, this puts
    // the boxes back to what the list still holds.
    followList();
    changed();
    return done;
}

void BankForm::finishItems(const QString &topic, const QString &refreshed)
{
    const QString heading = QStringLiteral("Informações necessárias:").leftJustified(29) +
                            QStringLiteral("Tipo").leftJustified(8) + QStringLiteral("Associação:");
    QLabel *above = note(heading);
    above->setFont(typewriter());
    CheckListBox1 = new QListWidget(this);
    CheckListBox1->setFont(typewriter());
    // Shifts the heading by the width of the check mark plus two characters, so that it stands
    // over the text of the items.
    above->setIndent(style()->pixelMetric(QStyle::PM_IndicatorWidth) + fontMetrics().averageCharWidth() * 2);
    const QFontMetrics letters(CheckListBox1->font());
    CheckListBox1->setMinimumSize(letters.averageCharWidth() * 70, letters.height() * 12);
    field("CheckListBox1", {}, CheckListBox1);
    QPushButton *ask = button("btnassocia", "&Associar...", [this] { return associate(); });
    connect(CheckListBox1, &QListWidget::itemClicked, ask, &QPushButton::click);
    // Return and the keypad's Enter are different keys in Qt. With the widget context they open
    // the association only while the list itself has the focus, and keep their usual effect
    // elsewhere.
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space}) {
        auto *shortcut = new QShortcut(key, CheckListBox1);
        shortcut->setContext(Qt::WidgetShortcut);
        connect(shortcut, &QShortcut::activated, ask, &QPushButton::click);
    }

    // The message is captured by value, since the parameter is gone by the time the button is
    // pressed.
    action("btnatualiza", "At&ualiza", [this, refreshed]() -> Result<> {
        if (auto done = list.refresh(); !done)
            return done;
        messages().inform(this, refreshed);
        return {};
    })->setToolTip("Atualiza a lista de itens e mantém as associações");
    confirm("btnconfirma", "Con&firma", [this]() -> Result<> {
        QStringList names;
        for (const FieldSlot &field : fields)
            names += field.name;
        QString message;
        // A negative result means that no associated field is missing from the form. Otherwise it
        // is the row to mark, and the message tells what is wrong. All field names are passed, not
        // just those that suits() accepts.
        const qsizetype missing = list.missingField(names, message);
        if (missing < 0)
            return confirmOpenItems();
        CheckListBox1->setCurrentRow(int(missing));
        return Error{message};
    });
    cancel("btncancela", "&Cancela");
    helpTopic(topic);
    help("btnajuda", "A&juda");
}

// Without all its values the slip would only tell on paper that something is missing.
Result<> BankForm::confirmOpenItems()
{
    // Stops at the first item without an association, so one question covers them all however many
    // are open.
    for (int i = 0; i < list.size(); ++i) {
        const BankItem item = list.item(i);
        if (!item.association.isEmpty())
            continue;
        CheckListBox1->setCurrentRow(i);
        const bool anyway = messages().confirm(
            this, QStringLiteral("\"%1\" não tem associação, e o boleto sairá incompleto.\r\nConfirma assim mesmo?")
                      .arg(item.description));
        return anyway ? Result<>() : Error::givenUp();
    }
    return {};
}

Result<> BankForm::associate()
{
    const int row = CheckListBox1->currentRow();
    if (row < 0)
        return Error{"Nenhum item foi selecionado"};
    const BankItem item = list.item(row);
    // The dialog edits a copy, so cancelling leaves the list as it was.
    QString association = item.association;
    if (TFrmValorBank(association, item, fields, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    list.associate(row, association);
    return {};
}

void BankForm::refresh()
{
    if (vttipotext) {
        QStringList shown;
        for (int i = 0; i < vttipotext->count(); ++i)
            shown += vttipotext->itemText(i);
        if (shown != list.kinds()) {
            // clear() and addItems() move the current index; unblocked, that would look like a
            // choice by the user and could lead into swap().
            const QSignalBlocker quiet(vttipotext);
            vttipotext->clear();
            vttipotext->addItems(list.kinds());
        }
    }
    // Rows are added or dropped at the end instead of rebuilding the list, so the current row
    // survives a refresh. takeItem() gives up ownership, hence the delete.
    while (CheckListBox1->count() > list.size())
        delete CheckListBox1->takeItem(CheckListBox1->count() - 1);
    while (CheckListBox1->count() < list.size())
        CheckListBox1->addItem(QString());
    for (int i = 0; i < list.size(); ++i) {
        QListWidgetItem *line = CheckListBox1->item(i);
        line->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable); // the mark follows the association
        line->setText(list.line(i));
        line->setSizeHint({0, style()->pixelMetric(QStyle::PM_IndicatorHeight) + 4});
        line->setCheckState(list.item(i).association.isEmpty() ? Qt::Unchecked : Qt::Checked);
    }
}

// The kind box is asked for before finishItems(), which puts it between the bank box and the
// items.
TFrmDigitaTextBank::TFrmDigitaTextBank(BankList &list, const QList<FieldSlot> &fields, QWidget *owner)
    : BankForm("Conteúdo do Text Bank", list, fields, owner)
{
    askKind();
    finishItems("vejaconteudodotextbank", "Atualização da estrutura de dados do Campo Texto realizada com sucesso");
}

// Goes without a kind box, so only the bank can be switched here.
TFrmDigitaBarCodeBank::TFrmDigitaBarCodeBank(BankList &list, const QList<FieldSlot> &fields, QWidget *owner)
    : BankForm("Conteúdo do BarCode Bank", list, fields, owner)
{
    finishItems("vejaconteudodobarcodebank",
                "Atualização da estrutura de dados do Código de Barras realizada com sucesso");
}

#include "editor/fieldexchange.h"

#include "config/fieldchoice.h"
#include "config/pagesetup.h"
#include "controls/savename.h"
#include "editor/copytext.h"
#include "editor/fieldrules.h"
#include "editor/fields.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/text.h"

#include <QAction>
#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>

// Fields travel between pages and projects.

namespace {

constexpr char ObjectFilter[] = "Data Objects|*.dob", ObjectTitle[] = "Data Objects (.dob)";

// The folder used last, as long as the program runs.
QString &objectFolder()
{
    static QString folder;
    if (folder.isEmpty())
        folder = objectLibraryFolder();
    return folder;
}

// Keeps a text box from taking the usual keys before the entries of its menu see them.
class OwnKeys : public QObject
{
public:
    using QObject::QObject;
    bool eventFilter(QObject *, QEvent *event) override { return event->type() == QEvent::ShortcutOverride; }
};

Result<QString> readText(const QString &file)
{
    constexpr qint64 Most = 1 << 20; // thousands of fields; a data file chosen by mistake may have gigabytes
    if (QFileInfo(file).size() > Most)
        return Error{QStringLiteral("O arquivo %1 é grande demais para uma lista de campos").arg(file)};
    const auto bytes = readFile(file);
    if (!bytes)
        return bytes.error();
    return fromAnsi(*bytes);
}

} // namespace

void TFrmPage::exchangeButtons()
{
    const auto add = [this](const char *name, const QString &caption, const QString &tip,
                            Result<> (TFrmPage::*work)()) {
        QPushButton *push = button(QLatin1String(name), caption, [this, work] { return (this->*work)(); });
        push->setToolTip(tip);
        return push;
    };
    beginLine();
    withField.push_back(add("btncopiaclip", "Copiar", "Copia Campos para o ClipBoard", &TFrmPage::copyToClipboard));
    whileBrowsing.push_back(add("btnpasteclip", "Colar", "Cria Campos a partir do ClipBoard", &TFrmPage::pasteFields));
    withField.push_back(add("btncopiaobj", "Salvar", "Salvar Campos como Objeto", &TFrmPage::saveFields));
    whileBrowsing.push_back(add("btnpasteobj", "Abrir", "Cria Campos a partir de um Objeto", &TFrmPage::loadFields));
    whileBrowsing.push_back(add("SpeedButton1", "Importar",
                                "Cria Campos a partir de uma lista: NOME|TIPO|TAMANHO|DECIMAIS",
                                &TFrmPage::importFields));
    withField.push_back(add("btnajustatam", "Tamanho", "Alterar Tamanho dos Campos", &TFrmPage::resizeFields));
    endLine();
}

Result<std::vector<FieldRecord>> TFrmPage::chooseFields(int *newSize)
{
    QList<int> chosen{field().code};
    if (TFrmCopiaField dialog(editor.fields(), chosen, newSize, this); dialog.exec() != Accepted)
        return Error::givenUp();
    std::vector<FieldRecord> found;
    for (const int code : chosen)
        found.push_back(*editor.field(code));
    return found;
}

Result<> TFrmPage::copyToClipboard()
{
    const auto chosen = chooseFields();
    if (!chosen)
        return chosen.error();
    QGuiApplication::clipboard()->setText(fieldSetText(*chosen));
    return {};
}

Result<> TFrmPage::include(FieldSet &set)
{
    auto added = addFields(editor, set);
    QStringList told;
    const auto tell = [&told](const QString &what, const QStringList &fields) {
        constexpr int Shown = 15;
        if (fields.isEmpty())
            return;
        told += what + u'\n' + fields.mid(0, Shown).join(u'\n');
        if (fields.size() > Shown)
            told.last() += QStringLiteral("\n... e mais %1").arg(fields.size() - Shown);
    };
    tell("Não foram incluídos:", set.leftOut);
    tell("Mudaram de nome (ajuste as regras e expressões que os citam):", set.renamed);
    if (!told.isEmpty())
        messages().warn(this, told.join(QLatin1String("\n\n")));
    return added;
}

Result<> TFrmPage::readIn(const QString &fieldSet)
{
    auto set = readFieldSet(fieldSet);
    if (!set)
        return set.error();
    if (!messages().confirm(this, "Confirma a inclusão dos Campos copiados para o ClipBoard?"))
        return Error::givenUp();
    return include(*set);
}

Result<> TFrmPage::pasteFields()
{
    return readIn(QGuiApplication::clipboard()->text());
}

Result<> TFrmPage::saveFields()
{
    const auto chosen = chooseFields();
    if (!chosen)
        return chosen.error();
    const QString file = askSaveName(this, {.title = QLatin1String(ObjectTitle),
                                            .filter = QLatin1String(ObjectFilter),
                                            .folder = objectFolder(),
                                            .extension = "dob",
                                            .save = true});
    if (file.isEmpty())
        return Error::givenUp();
    objectFolder() = QFileInfo(file).path();
    return replaceFile(file, toAnsi(fieldSetText(*chosen)));
}

Result<> TFrmPage::loadFields()
{
    const QString file = messages().askFile(this, {.title = QLatin1String(ObjectTitle),
                                                   .filter = QLatin1String(ObjectFilter),
                                                   .folder = objectFolder(),
                                                   .extension = "dob"});
    if (file.isEmpty())
        return Error::givenUp();
    if (!file.endsWith(QLatin1String(".dob"), Qt::CaseInsensitive))
        return Error{QStringLiteral("Arquivo %1 não é do tipo Objeto.").arg(file)};
    if (!QFileInfo::exists(file))
        return Error{QStringLiteral("Arquivo %1 não foi localizado.").arg(file)};
    objectFolder() = QFileInfo(file).path();
    const auto text = readText(file);
    return text ? readIn(*text) : Result<>(text.error());
}

Result<> TFrmPage::importFields()
{
    const QString file = messages().askFile(
        this, {.title = "Definição de Campos", .filter = "Definição de Campos|*.txt", .extension = "txt"});
    if (file.isEmpty() || !messages().confirm(this, QStringLiteral("Confirma a importação dos Campos cadastrados no "
                                                                   "arquivo \"%1\"?")
                                                        .arg(QFileInfo(file).fileName())))
        return Error::givenUp();
    const auto text = readText(file);
    if (!text)
        return text.error();
    FieldSet set = readFieldList(*text);
    return include(set);
}

Result<> TFrmPage::resizeFields()
{
    const int current = field().code;
    int newSize = field().size;
    const auto chosen = chooseFields(&newSize);
    if (!chosen)
        return chosen.error();
    Result<> stored;
    for (const FieldRecord &known : *chosen) {
        FieldRecord changed = known;
        takeSize(changed, newSize);
        // A type that doesn't have this size keeps its own.
        if (changed.size != newSize || known.size == newSize || !fields.locate("CODFIELD", {known.code}))
            continue;
        setRow(fields, changed);
        if (stored = storeField(editor); !stored)
            return stored;
    }
    (void)fields.locate("CODFIELD", {current});
    return stored;
}

// A mask goes from one field to another by the menu of its box.
void TFrmPage::maskMenu(QLineEdit *box)
{
    const auto add = [this, box](const char *name, const QString &caption, QKeySequence::StandardKey keys,
                                 const Handler &work) {
        auto *entry = new QAction(caption, box);
        entry->setObjectName(QLatin1String(name));
        entry->setShortcut(keys);
        entry->setShortcutContext(Qt::WidgetShortcut);
        connect(entry, &QAction::triggered, this, [this, work] { attempt(work); });
        box->addAction(entry);
    };
    add("Copiar1", "Copiar", QKeySequence::Copy, [this, box]() -> Result<> {
        if (fields.isEmpty())
            return Error{"Nenhum Campo Cadastrado"};
        if (box->text().isEmpty())
            return Error{"Máscara de Impressão vazia"};
        box->setFocus();
        box->selectAll();
        QGuiApplication::clipboard()->setText(maskText(box->text()));
        return {};
    });
    add("Colar1", "Colar", QKeySequence::Paste, [this] { return pasteMask(); });
    box->setContextMenuPolicy(Qt::ActionsContextMenu);
    box->installEventFilter(new OwnKeys(box));
}

Result<> TFrmPage::pasteMask()
{
    const auto mask = readMaskText(QGuiApplication::clipboard()->text());
    if (!mask)
        return mask.error();
    if (fields.isEmpty() && !isPending())
        return Error{"Nenhum Campo Cadastrado"};
    change([&](FieldRecord &field) {
        field.printMask = *mask;
        updateSample(field);
    });
    return storeField(editor);
}

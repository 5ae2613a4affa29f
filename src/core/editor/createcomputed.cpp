#include "creating.h"

#include "platform/text.h"
#include "render/barcode.h"

#include <algorithm>

namespace {

// A text object that shows its name, or another text, until the page is printed.
Result<int> insertComputed(PageEditor &editor, ObjectKind kind, QPoint at, const QString &definition,
                           const QString &shown = {})
{
    const ObjectRecord preferences = objectPreferences(kind);
    ObjectRecord object = newObject(kind, at);
    takeText(object, preferences);
    object.varLabel = definition;
    return insertSelected(editor, object, [&](ObjectRecord &created) {
        created.text = shown.isNull() ? created.description : shown;
        setSize(created, measuredText(editor, preferences, created.text));
    });
}

} // namespace

Result<int> CreateExpressionObject(PageEditor &editor, QPoint at, const QString &expression)
{
    return insertComputed(editor, ObjectKind::Expression, at, expression);
}

Result<int> CreateIifObject(PageEditor &editor, QPoint at, const QString &condition)
{
    return insertComputed(editor, ObjectKind::Iif, at, condition);
}

Result<int> CreateTextBankObject(PageEditor &editor, QPoint at, const QStringList &items)
{
    return insertComputed(editor, ObjectKind::TextBank, at, withLineEnds(items));
}

QStringList copyNames(int copies)
{
    static const QString ordinals[] = {
        QStringLiteral("Primeira"), QStringLiteral("Segunda"), QStringLiteral("Terceira"), QStringLiteral("Quarta"),
        QStringLiteral("Quinta"),   QStringLiteral("Sexta"),   QStringLiteral("Sétima"),   QStringLiteral("Oitava"),
        QStringLiteral("Nona"),     QStringLiteral("Décima")};
    QStringList names;
    for (int copy = 0; copy < std::max(copies, 1); ++copy)
        names += ordinals[std::min(copy, int(std::size(ordinals)) - 1)] + QStringLiteral(" Via");
    return names;
}

Result<int> CreateViaTextObject(PageEditor &editor, QPoint at, const QStringList &texts)
{
    return insertComputed(editor, ObjectKind::ViaText, at, withLineEnds(texts), texts.value(0, QStringLiteral("")));
}

Result<int> CreateBarCodeBankObject(PageEditor &editor, QPoint at, const QStringList &items)
{
    ObjectRecord object = newObject(ObjectKind::BarCodeBank, at);
    object.varLabel = withLineEnds(items);
    object.text = QString(44, u'9');
    setSize(object,
            BarcodeSymbolSize(RenderState(), QStringLiteral("I25"), object.text, 0, QStringLiteral("2412010103"), 100));
    return insertSelected(editor, object);
}

Result<int> createComputed(PageEditor &editor, ObjectKind kind, QPoint at, const QString &definition)
{
    if (kind == ObjectKind::BarCodeBank) // has no text
        return CreateBarCodeBankObject(editor, at, linesOf(definition));
    if (kind == ObjectKind::ViaText) // shows that of the first copy
        return CreateViaTextObject(editor, at, linesOf(definition));
    return insertComputed(editor, kind, at, definition);
}

#include "store/objectkinds.h"

#include "platform/text.h"

ObjectKind objectKindFrom(int stored)
{
    return stored > 0 && stored <= int(ObjectKind::Last) ? ObjectKind(stored) : ObjectKind::None;
}

ObjectKind kindNamed(QStringView name)
{
    for (const ObjectKindRow &row : objectKinds)
        if (row.kind != ObjectKind::None && sameText(name, kindName(row.kind)))
            return row.kind;
    return ObjectKind::None;
}

QString kindName(ObjectKind kind)
{
    return QString::fromLatin1(rowOf(kind).name);
}

QStringList fieldTypesOf(ObjectKind kind)
{
    return QString::fromLatin1(rowOf(kind).fields).split(u' ', Qt::SkipEmptyParts);
}

char editTypeOf(ObjectKind kind)
{
    const ObjectSubject subject = rowOf(kind).subject;
    return subject == ObjectSubject::Field ? 'S' : subject == ObjectSubject::VarLabel ? 'V' : 'N';
}

bool canTurn(ObjectKind kind)
{
    const ObjectShape shape = rowOf(kind).shape;
    return shape != ObjectShape::Picture && shape != ObjectShape::Chart;
}

int preferencesRow(ObjectKind kind)
{
    // Bank texts came later, when their own number was taken.
    static_assert(int(ObjectKind::TextBank) == ToolBarPreferences);
    return kind == ObjectKind::TextBank ? 23 : int(kind);
}

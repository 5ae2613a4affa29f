#pragma once

#include <QObject>

struct xkb_compose_state;

// Makes letters of dead keys when they are typed, in the order of all keys. The toolkit makes them when it fetches the
// keys, and then plain letters before them may still wait for a program that is busy: "Não" would become "ãNo".
class DeadKeys : public QObject
{
public:
    using QObject::QObject;
    ~DeadKeys() override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    xkb_compose_state *state = nullptr;
};

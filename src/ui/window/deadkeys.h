#pragma once

class QApplication;

// Makes letters of dead keys when they are delivered, in the order of all keys. The toolkit and its input methods make
// them when the keys arrive, while plain letters before them still wait for a busy program: "Não" would become "ãNo".
void composeDeadKeys(QApplication &application);

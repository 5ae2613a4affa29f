#pragma once

#include "controls/form.h"
#include "editor/moving.h"

// The properties of the selected objects. What is changed is stored at once, in all of them; undo takes back what was
// moved and sized since the window was opened.
class TFrmPropLabel : public Form
{
public:
    // Windows that the designer opens for the selected objects. Without a function a button stays disabled.
    struct Editors
    {
        Handler font{}, text{}, direction{}, bubbles{}, swapField{}, fieldValue{};
    };
    TFrmPropLabel(PageEditor &editor, const Editors &editors, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    const ObjectRecord &shown() const; // the reference object
    void keep(const Result<> &done);
    void measures();
    void look();
    void contents();

    PageEditor &editor;
    const Editors editors;
    const PageEditor::Step together;
    QList<int> codes;  // of the objects that can be chosen
    QList<int> marked; // of those that are shown highlighted or transparent, which is a value of the same column
    Result<> stored;   // what became of the last change

    QComboBox *objectsBox;
    QLineEdit *nameBox;
    QList<std::pair<BoxEdge, LengthBox *>> edges;
    QComboBox *rotationBox;
    QPushButton *fontButton, *directionButton, *bubblesButton, *textButton, *swapButton, *valueButton;
};

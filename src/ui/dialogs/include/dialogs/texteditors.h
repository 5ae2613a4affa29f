#pragma once

#include "controls/form.h"
#include "editor/create.h"

// The editors of texts that consist of several lines or parts.

// The default lines of a Memo field, as many and as wide as the field has them.
class TFrmDigitaMemo : public Form
{
public:
    TFrmDigitaMemo(QStringList &ContentLines, int MaxLines, int MaxWidth, QWidget *owner = nullptr);

private:
    QString typed;
};

// A text for each copy of the page.
class TFrmDigitaViaText : public Form
{
public:
    TFrmDigitaViaText(QStringList &Texts, int copies, QWidget *owner = nullptr);
};

// Title, columns and options of a GroupBox object.
class TFrmDigitaGroupBox : public Form
{
public:
    explicit TFrmDigitaGroupBox(GroupBoxChoice &choice, QWidget *owner = nullptr);

private:
    void move(int by);

    QStringList rows;
    QList<QLineEdit *> lines;
};

// The text of a label, box or check box in its own font. It breaks its lines about where the object will, at the zoom
// that the settings remember.
class TFrmDigitaLabelWrap : public Form
{
public:
    TFrmDigitaLabelWrap(QString &text, const ObjectRecord &object, DesignerSettings &settings,
                        QWidget *owner = nullptr);

protected:
    void refresh() override;
    void done(int result) override;

private:
    void keepCaretInView();

    const ObjectRecord object;
    DesignerSettings &settings;
    QPlainTextEdit *Memo1;
    class QScrollArea *ScrollBox1;
    std::vector<std::pair<int, QPushButton *>> zooms;
};

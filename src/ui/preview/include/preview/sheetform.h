#pragma once

#include "controls/form.h"
#include "output/sheetformat.h"

// Whether and how a document is exported on sheets of the next larger paper.
class TFrmConvFormato : public Form
{
public:
    // The document that is open can't be written over.
    TFrmConvFormato(const ProjectContent &project, const QString &opened, SheetFormat &format, QString &target,
                    QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Result<> chooseTarget();
    Result<> mayWrite();

    const QString opened, refusal;
    SheetFormat &format;
    QString &target;
    int conversion = 0, order = 0, direction = 1;
    std::vector<QWidget *> choices;
    QWidget *RadioGroup2, *RadioGroup3;
    QPushButton *Button1;
};

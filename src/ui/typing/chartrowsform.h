#pragma once

#include "controls/form.h"
#include "engine/layout.h"

class QListWidget;

// The rows of a chart as an operator fills them in: as many as the field has room for.
class TFrmValoresGrafico : public Form
{
public:
    TFrmValoresGrafico(QString &rows, const FieldLayout &field, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Result<> change(bool isNew);

    const FieldRecord &field;
    QStringList lines;
    QListWidget *list;
    QPushButton *add, *edit, *remove;
};

// Some pictures of a list are shown only to those who know their password.
bool askPicturePassword(const QString &password, QWidget *owner);

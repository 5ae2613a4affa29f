#include "chartrowsform.h"

#include "dialogs/chartvalues.h"
#include "formats/chartrows.h"
#include "platform/text.h"

#include <QListWidget>

TFrmValoresGrafico::TFrmValoresGrafico(QString &rows, const FieldLayout &of, QWidget *owner)
    : Form("Valores do Gráfico", owner), field(of.record), lines(linesOf(rows.trimmed()))
{
    QString header = "EixoX";
    for (int series = 1; series <= field.size; ++series)
        header += QStringLiteral(";Serie%1;Cor%1").arg(series);
    note(header);
    list = new QListWidget;
    list->setMinimumWidth(44 * fontMetrics().averageCharWidth());
    Form::field("Memo1", {}, list);
    connect(list, &QListWidget::itemActivated, this, [this] { attempt([this] { return change(false); }); });
    beginLine();
    add = button("btninclui", "&Incluir", [this] { return change(true); });
    edit = button("btnaltera", "&Alterar", [this] { return change(false); });
    remove = button("btnexclui", "&Excluir", [this]() -> Result<> {
        lines.removeAt(list->currentRow());
        return {};
    });
    endLine();
    confirm("btnconfirma", "Con&firma", [this, &rows]() -> Result<> {
        rows = lines.join("\r\n");
        return {};
    });
    cancel("btncancela", "&Cancela");
    list->setFocus();
}

void TFrmValoresGrafico::refresh()
{
    const int current = list->currentRow();
    list->clear();
    list->addItems(lines);
    list->setCurrentRow(qMin(qMax(0, current), int(lines.size()) - 1));
    add->setEnabled(lines.size() < field.lines);
    edit->setEnabled(!lines.isEmpty());
    remove->setEnabled(!lines.isEmpty());
}

Result<> TFrmValoresGrafico::change(bool isNew)
{
    QString row = isNew ? QStringLiteral(";0;-1").repeated(field.size) : lines.value(list->currentRow());
    if (TFrmDigitaGraphvalues(row, field.value, field.size, this).exec() != QDialog::Accepted)
        return Error::givenUp();
    row = NormaliseGraphRows(row, field.value, field.size, 1, false, QDate::currentDate()).trimmed();
    if (isNew)
        lines += row;
    else
        lines[list->currentRow()] = row;
    return {};
}

bool askPicturePassword(const QString &password, QWidget *owner)
{
    class Question : public Form
    {
    public:
        Question(const QString &expected, QWidget *owner) : Form("Imagem protegida", owner)
        {
            Form::password("Edit2", "&Senha", typed, 8)->setFocus();
            confirm("btnconfirma", "Con&firma", [this, expected]() -> Result<> {
                return sameText(typed, expected) ? Result<>() : Error{"Senha incorreta"};
            });
            cancel("btncancela", "&Cancela");
        }

    private:
        QString typed;
    };
    return Question(password, owner).exec() == QDialog::Accepted;
}

#include "designer/desfaz.h"

#include <QListWidget>

namespace lvdesign {

namespace {

constexpr std::pair<char, const char *> kinds[] = {{UndoJournal::Deleted, "Deleção de Objetos"},
                                                   {UndoJournal::Moved, "Movimentação de Objetos"},
                                                   {UndoJournal::Resized, "Alteração de Tamanho de Objetos"}};

} // namespace

Tfrmdesfaz::Tfrmdesfaz(PageEditor &editor, QWidget *owner)
    : Form("Desfaz última operação", owner), ListBox1(new QListWidget(this))
{
    const UndoJournal &journal = editor.project.Journal;
    const int page = editor.page().code;
    for (const auto &[kind, text] : kinds) {
        if (journal.rows(page, kind).empty())
            continue;
        auto *item = new QListWidgetItem(QString::fromUtf8(text), ListBox1);
        item->setData(Qt::UserRole, int(kind));
        if (kind == journal.latest(page))
            ListBox1->setCurrentItem(item);
    }
    field("ListBox1", {}, ListBox1);
    const auto chosen = [this]() -> Result<char> {
        if (const QListWidgetItem *item = ListBox1->currentItem())
            return char(item->data(Qt::UserRole).toInt());
        return Error{"Nenhuma operação foi selecionada"};
    };
    auto *clear = action("SpeedButton1", "&Limpar", [=, this, &editor]() -> Result<> {
        const auto kind = chosen();
        if (!kind)
            return kind.error();
        editor.forgetUndo(*kind);
        delete ListBox1->currentItem();
        return {};
    });
    clear->setToolTip("Limpar os registros do tipo de operação selecionada");
    confirm("btnconfirma", "Con&firma", [=, this]() -> Result<> {
        const auto kind = chosen();
        if (!kind)
            return kind.error();
        UndoKind = *kind;
        return {};
    });
    cancel("btncancela", "&Cancela");
    connect(ListBox1, &QListWidget::itemDoubleClicked, this,
            [this] { findChild<QPushButton *>("btnconfirma")->click(); });
}

Result<> undo(PageEditor &editor, QWidget *owner)
{
    Tfrmdesfaz form(editor, owner);
    return form.exec() == QDialog::Accepted ? editor.undo(form.UndoKind) : Result<>(Error::givenUp());
}

} // namespace lvdesign

#include "designer/selobjects.h"

#include "editor/selection.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QSignalBlocker>

namespace lvdesign {

TFrmSelObjects::TFrmSelObjects(PageEditor &editor, QWidget *owner)
    : Form("Seleção de Objetos", owner), editor(editor), ListBox1(newList("ListBox1")), ListBox2(newList("ListBox2"))
{
    auto *lists = new QWidget(this);
    auto *places = new QGridLayout(lists);
    places->setContentsMargins({});
    const std::pair<const char *, QListWidget *> titles[] = {{"&Relação de Objetos", ListBox1},
                                                             {"&Objetos Selecionados", ListBox2}};
    for (int i = 0; i < 2; ++i) {
        auto *title = new QLabel(QString::fromUtf8(titles[i].first), lists);
        title->setBuddy(titles[i].second);
        places->addWidget(title, 0, 2 * i);
        places->addWidget(titles[i].second, 1, 2 * i, 6, 1);
    }
    const auto push = [&](int line, const char *name, const char *sign, const char *hint, auto work) {
        auto *button = new QPushButton(QString::fromLatin1(sign), lists);
        button->setObjectName(QString::fromLatin1(name));
        button->setToolTip(QString::fromUtf8(hint));
        button->setAutoDefault(false);
        places->addWidget(button, line, 1);
        connect(button, &QPushButton::clicked, this, work);
    };
    push(2, "SpeedButton1", ">", "Escolher", [this] { choose(); });
    push(3, "SpeedButton2", ">>", "Escolher todos", [this] {
        ListBox2->clear();
        ListBox1->selectAll();
        choose();
    });
    push(4, "SpeedButton3", "<", "Retirar", [this] { giveBack(); });
    push(5, "SpeedButton4", "<<", "Retirar todos", [this] {
        ListBox2->selectAll();
        giveBack();
    });
    connect(ListBox1, &QListWidget::itemDoubleClicked, this, [this] { choose(); });
    connect(ListBox2, &QListWidget::itemDoubleClicked, this, [this] { giveBack(); });
    field("lists", {}, lists);

    using enum ObjectKind;
    static constexpr std::pair<const char *, ObjectKind> boxes[] = {{"Label", Label},
                                                                    {"Box", Box},
                                                                    {"Linha", Line},
                                                                    {"Imagem", Image},
                                                                    {"Edit", Edit},
                                                                    {"Checkbox", CheckBox},
                                                                    {"GroupBox", GroupBox},
                                                                    {"Memo", Memo},
                                                                    {"VarImage", VarImage},
                                                                    {"BarCode", BarCode},
                                                                    {"Text Expression", Expression},
                                                                    {"Via Text", ViaText},
                                                                    {"Graphic", Graphic}};
    auto *filter = new QGroupBox("Tipo de Objeto", this);
    auto *cells = new QGridLayout(filter);
    for (const auto &[text, kind] : boxes) {
        const int place = int(kinds.size());
        auto *box = new QCheckBox(QString::fromLatin1(text), filter);
        box->setObjectName(QStringLiteral("CheckBox%1").arg(place + 1));
        box->setChecked(true);
        connect(box, &QCheckBox::toggled, this, [this] { fillObjects(false); });
        cells->addWidget(box, place / 5, place % 5);
        kinds.append({box, kind});
    }
    field("GroupBox1", {}, filter);
    const auto tick = [this](bool on) -> Result<> {
        for (const auto &[box, kind] : std::as_const(kinds)) {
            const QSignalBlocker quiet(box);
            box->setChecked(on);
        }
        fillObjects(on);
        return {};
    };
    action("BitBtn1", "&Todos", [=] { return tick(true); })->setToolTip("Todos os Tipos de Objetos");
    action("BitBtn2", "&Nenhum", [=] { return tick(false); })->setToolTip("Nenhum dos Tipos de Objetos");
    confirm("BtnConfirma", "Con&firma", [this, &editor]() -> Result<> {
        QList<int> codes;
        for (int i = 0; i < ListBox2->count(); ++i)
            codes += ListBox2->item(i)->data(Qt::UserRole).toInt();
        selectInDrawingOrder(editor, codes);
        return {};
    });
    cancel("BtnCancela", "&Cancela");

    fillObjects(true);
    for (const ObjectRecord *object : editor.selectedObjects())
        addObject(ListBox2, *object);
}

QListWidget *TFrmSelObjects::newList(const QString &name)
{
    auto *list = new QListWidget(this);
    list->setObjectName(name);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setSortingEnabled(true);
    return list;
}

void TFrmSelObjects::addObject(QListWidget *to, const ObjectRecord &object)
{
    auto *item = new QListWidgetItem(objectListName(object));
    item->setData(Qt::UserRole, object.code);
    to->addItem(item);
}

void TFrmSelObjects::fillObjects(bool all)
{
    ListBox1->clear();
    ListBox2->clear();
    for (const ObjectRecord &object : editor.objects())
        if (all || std::any_of(kinds.begin(), kinds.end(),
                               [&](const auto &kind) { return kind.second == object.type && kind.first->isChecked(); }))
            addObject(ListBox1, object);
}

// Those chosen stay in the list as well.
void TFrmSelObjects::choose()
{
    const auto present = [this](int code) {
        for (int i = 0; i < ListBox2->count(); ++i)
            if (ListBox2->item(i)->data(Qt::UserRole) == code)
                return true;
        return false;
    };
    for (const QListWidgetItem *item : ListBox1->selectedItems())
        if (const ObjectRecord *object = editor.object(item->data(Qt::UserRole).toInt());
            object && !present(object->code))
            addObject(ListBox2, *object);
    ListBox1->clearSelection();
}

void TFrmSelObjects::giveBack()
{
    qDeleteAll(ListBox2->selectedItems());
}

} // namespace lvdesign

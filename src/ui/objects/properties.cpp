#include "objects/properties.h"

#include "editor/commandstate.h"
#include "editor/contents.h"
#include "editor/style.h"

TFrmPropLabel::TFrmPropLabel(PageEditor &editor, const Editors &editors, QWidget *owner)
    : Form("Propriedades do Objeto ", owner), editor(editor), editors(editors), together(editor)
{
    QStringList names;
    for (const ObjectRecord &object : editor.objects()) {
        codes += object.code;
        names += object.description;
        if (object.visible == 'T')
            marked += object.code;
    }
    if (editor.selection().isEmpty())
        editor.select(codes.first(1));
    objectsBox =
        choice("vtobjeto", "&Objeto:", names,
               {[this] { return this->editor.selection().size() == 1 ? int(codes.indexOf(shown().code)) : -1; },
                [this](int chosen) { this->editor.select({codes[chosen]}); }});
    objectsBox->setPlaceholderText(QStringLiteral("%1 objetos selecionados").arg(editor.selection().size()));
    nameBox =
        text("vtnome", "&Nome:",
             {[this] { return shown().description; },
              [this](const QString &typed) {
                  if (!typed.trimmed().isEmpty())
                      keep(this->editor.changeSelected(0, [&](ObjectRecord &object) { object.description = typed; }));
              }},
             20);
    beginColumns();
    measures();
    nextColumn();
    look();
    endColumns();
    contents();
    finish("btnretorna", "&Retorna");
    onChange([this]() -> Result<> { return std::exchange(stored, {}); });
}

void TFrmPropLabel::measures()
{
    const PageGeometry &x = editor.page().x;
    measureIn(editor.settings.MeasureUnit);
    const auto edge = [this](const char *name, const char *caption, int ObjectRecord::*number, BoxEdge edge, int least,
                             int most) {
        edges += {edge, length(QLatin1String(name), QString::fromUtf8(caption),
                               {[this, number] { return shown().*number; },
                                [this, edge](int dots) { keep(setSelected(editor, edge, dots)); }},
                               least, most)};
    };
    edge("vtleft", "&Esquerda:", &ObjectRecord::left, BoxEdge::Left, x.leftMargin, x.width);
    edge("vttop", "&Topo:", &ObjectRecord::top, BoxEdge::Top, x.topMargin, x.height);
    edge("vtwidth", "&Largura:", &ObjectRecord::width, BoxEdge::Width, 0, x.width);
    edge("vtheight", "&Altura:", &ObjectRecord::height, BoxEdge::Height, 0, x.height);
}

void TFrmPropLabel::look()
{
    rotationBox = choice(
        "vtrotation", "Rota&ção:", {"0º", "90º", "180º", "270º"},
        {[this] { return shown().rotation / 90; }, [this](int quarters) { keep(rotate(editor, quarters * 90)); }});
    choice("vtvisible", "&Visível:", {"Sim", "Não", "Exceto no papel"},
           coded<char>({[this] { return shown().visible == 'N' || shown().visible == 'P' ? shown().visible : 'S'; },
                        [this](char visible) {
                            keep(editor.changeSelected(0, [&](ObjectRecord &object) {
                                object.visible = visible == 'S' && marked.contains(object.code) ? 'T' : visible;
                            }));
                        }},
                       {'S', 'N', 'P'}));
    fontButton = button("btnfont", "&Fonte...", editors.font);
    directionButton = button("btdirection", "&Direção da Linha...", editors.direction);
    bubblesButton = button("btbubbles", "Contorno das &Bolhas...", editors.bubbles);
}

// What they say is shown; it is changed in the editor of its kind.
void TFrmPropLabel::contents()
{
    const auto line = [this](const char *name, const std::function<QString()> &read) {
        QLineEdit *box = text(QLatin1String(name), {}, {read, [](const QString &) {}});
        box->setReadOnly(true);
        box->setFrame(false);
        box->setFocusPolicy(Qt::NoFocus);
        QPalette plain = box->palette();
        plain.setColor(QPalette::Base, Qt::transparent);
        box->setPalette(plain);
        box->setMinimumWidth(fontMetrics().averageCharWidth() * 36);
    };
    beginLine("Texto:");
    line("vttext", [this] { return ownText(shown()).simplified(); });
    textButton = button("bttext", "Alterar Te&xto...", editors.text);
    endLine();
    beginLine("Campo:");
    line("vtfield", [this] { return shown().fieldName; });
    swapButton = button("btswap", "Tro&car Campo...", editors.swapField);
    valueButton = button("bt16", "...", editors.fieldValue);
    valueButton->setToolTip("Alterar Valor do Campo");
    endLine();
}

void TFrmPropLabel::refresh()
{
    const auto selected = editor.selectedObjects();
    const CommandState fits = commandStateOf(selected);
    const bool one = selected.size() == 1;
    helpTopic(QString::fromLatin1(one ? rowOf(shown().type).help : "hkpobjintroducao"));
    nameBox->setEnabled(one);
    if (one)
        objectsBox->setItemText(int(codes.indexOf(shown().code)), shown().description);
    for (const auto &[edge, box] : edges)
        box->setEnabled(
            std::ranges::any_of(selected, [edge = edge](const ObjectRecord *o) { return canChange(*o, edge); }));
    rotationBox->setEnabled(fits.rotation);
    fontButton->setEnabled(fits.font && editors.font);
    directionButton->setVisible(one && shown().type == ObjectKind::Line);
    bubblesButton->setVisible(one && hasBubbles(shown()));
    textButton->setEnabled(one && fits.changeText && editors.text);
    swapButton->setEnabled(one && fits.fieldValue && editors.swapField);
    valueButton->setEnabled(one && fits.fieldValue && editors.fieldValue);
}

const ObjectRecord &TFrmPropLabel::shown() const
{
    static const ObjectRecord none;
    const ObjectRecord *object = editor.reference();
    return object ? *object : none;
}

void TFrmPropLabel::keep(const Result<> &done)
{
    if (!done)
        stored = done;
}

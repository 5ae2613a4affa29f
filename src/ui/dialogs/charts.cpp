/*
 * The settings dialog of a chart object on a page. The object's label text is parsed into chart
 * settings, the tabs bind their controls to these, and store() writes what changed back through
 * the page editor. Three members must move together: text is the label as last written, stored the
 * settings it stands for, and chart what the controls edit. While the tabs are built they also
 * collect controls in lists such as onlyDeep and onlyBars, by which refresh() enables them.
 */
#include "dialogs/charts.h"

#include "controls/textrule.h"
#include "dialogs/masks.h"
#include "platform/numberformat.h"

#include <QLabel>

namespace {

// Commas part the settings of a series.
class CommalessRule : public TextRule
{
public:
    using TextRule::TextRule;
    // Invalid makes the line edit refuse the change outright, whether a comma is typed or pasted;
    // other text is left to the base rule.
    State validate(QString &text, int &caret) const override
    {
        return text.contains(u',') ? Invalid : TextRule::validate(text, caret);
    }
};

// Gives the descriptions, not some other name, because these are what chooseField() puts in
// brackets as a value.
QStringList fieldsOfValues(const PageEditor &editor)
{
    QStringList names;
    for (const FieldRecord &field : editor.fields())
        if (field.type == QLatin1String("Numeric") || field.type == QLatin1String("Float"))
            names += field.description;
    return names;
}

// The position in this list is the alignment that gets stored, so the order must not change. Being
// static, it can be handed out by reference.
const QStringList &sides()
{
    static const QStringList names{"Esquerda", "Centro", "Direita"};
    return names;
}

} // namespace

TFrmConfigGraph::TFrmConfigGraph(PageEditor &editor, int object, QWidget *owner)
    : Form("Configuração do Objeto Graphic", owner), editor(editor), object(object)
{
    if (const ObjectRecord *record = editor.object(object))
        text = withChartChanges(record->varLabel, chart, chart); // complete: what it lacks is shown as it is drawn
    // Both start out equal, so that store() can tell the user's changes from what was already
    // there.
    stored = chart = ChartSettings::parse(text, ChartSettings::dialogStandIn());
    generalTab();
    panelTab();
    legendTab();
    axisTab("X", chart.x);
    axisTab("Y", chart.y);
    seriesTab();
    onChange([this] { return store(); });
    finish("btnretorna", "&Retorna");
    helpTopic("vejaConfiguracaodeCampoGraphic");
    help("btnajuda", "&Ajuda");
}

// Builds the new label from the old text and the differences between stored and chart. If the text
// comes out the same, the page is not touched.
Result<> TFrmConfigGraph::store()
{
    const QString now = withChartChanges(text, stored, chart);
    if (now == text)
        return {};
    // On failure text and stored keep their old values, so the difference is still there for the
    // next call to write.
    if (auto done = editor.change({object}, 0, [&](ObjectRecord &record) { record.varLabel = now; }); !done)
        return done;
    text = now;
    stored = chart;
    return {};
}

// The handler keeps a reference to border and runs long after this call, so it must be given a
// part of chart and not a local copy.
void TFrmConfigGraph::borderButton(const QString &name, ChartBorder &border)
{
    button(name, "Borda", [this, &border]() -> Result<> {
        return TFrmDBBorderEditor(border, this).exec() == QDialog::Accepted ? Result<>() : Error::givenUp();
    });
}

// Serves the title and the footer alike. The key goes in front of each control's name: GT gives
// GTDESC and GTVISIBLE, GR gives GRDESC and GRVISIBLE.
void TFrmConfigGraph::captionFields(const QString &key, const QString &title, ChartCaption &caption)
{
    beginGroup(title);
    // The settings hold bare line feeds, but the memo works with CR LF: "A\nB" is shown as
    // "A\r\nB" and loses the CR again on the way back.
    auto *lines = memo(key + QStringLiteral("DESC"), {},
                       {[&caption] { return QString(caption.text).replace(u'\n', QLatin1String("\r\n")); },
                        [&caption](const QString &now) { caption.text = QString(now).remove(u'\r'); }});
    lines->setMaximumHeight(4 * fontMetrics().lineSpacing());
    lines->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    beginLine();
    check(key + QStringLiteral("VISIBLE"), "Visível", caption.visible);
    check(key + QStringLiteral("AJTFRAME"), "Flutuante", caption.floating);
    endLine();
    radio(key + QStringLiteral("ALIN"), "Alinhamento", sides(), caption.alignment, 3);
    beginLine();
    typeface(key + QStringLiteral("FONT"), "Fonte", caption.font);
    borderButton(key + QStringLiteral("BORDER"), caption.border);
    color(key + QStringLiteral("BACKCOLOR"), "Cor de Fundo", caption.backColor);
    // The pattern dialog works directly on the two fields of this caption. Giving up is reported
    // as such, so that it does not pass for a change.
    button(key + QStringLiteral("BRUSH"), "Padrão", [this, &caption]() -> Result<> {
        TFrmDBPatterEditor pattern(caption.brushColor, caption.brushStyle, this);
        return pattern.exec() == QDialog::Accepted ? Result<>() : Error::givenUp();
    });
    endLine();
    endGroup();
}

void TFrmConfigGraph::generalTab()
{
    beginTab("Geral", "Geral");
    beginGroup("Margens %");
    beginLine();
    number("GMLEFT", "Esquerda", chart.left, 0, 100);
    number("GMRIGHT", "Direita", chart.right, 0, 100);
    number("GMTOP", "Superior", chart.top, 0, 100);
    number("GMBOTTOM", "Inferior", chart.bottom, 0, 100);
    endLine();
    endGroup();
    beginColumns();
    captionFields("GT", "Título", chart.title);
    nextColumn();
    captionFields("GR", "Rodapé", chart.footer);
    endColumns();
    endTab();
}

void TFrmConfigGraph::panelTab()
{
    beginTab("Panel", "Panel");
    beginColumns();
    beginGroup("Painel");
    color("GPCOLOR", "Cor Painel", chart.panelColor);
    endGroup();
    beginGroup("Gradient");
    check("GPGVISIVEL", "Visível", chart.gradient);
    beginLine();
    color("GPGCOLORINI", "Cor Final", chart.gradientStart);
    color("GPGCOLORFIM", "Cor Inicial", chart.gradientEnd);
    endLine();
    endGroup();
    beginGroup("Paredes do Gráfico");
    // The walls are held by reference so that the controls bind to chart itself; the table is gone
    // when this method returns.
    const struct
    {
        QString key, caption;
        ChartWall &wall;
    } walls[] = {{"GPPE", "Esquerda", chart.leftWall},
                 {"GPPI", "Inferior", chart.bottomWall},
                 {"GPPF", "Fundo", chart.backWall}};
    int widest = 0; // the first one, so that the colours stand in a column
    for (const auto &[key, caption, wall] : walls) {
        beginLine();
        QList<QWidget *> controls{check(key + QStringLiteral("VISIVEL"), caption, wall.visible),
                                  color(key + QStringLiteral("COLOR"), "Cor", wall.color)};
        // A running maximum: each row becomes at least as wide as the rows above it, but rows
        // already done are not widened afterwards.
        widest = qMax(widest, controls.first()->sizeHint().width());
        controls.first()->setMinimumWidth(widest);
        // Compared by address, since two walls may hold equal settings. The back wall stays
        // editable when 3D is off, the other two do not.
        if (&wall != &chart.backWall)
            onlyDeep += controls;
        endLine();
    }
    endGroup();
    nextColumn();
    beginGroup("3D");
    check("GP3DVISIVEL", "Visivel", chart.threeD);
    // Depth and zoom join the controls that refresh() disables while 3D is off.
    onlyDeep += number("GP3D3D", "% 3D", chart.depth, 1, 100);
    onlyDeep += number("GP3DZOOM", "Zoom (1..100)", chart.zoom, 1, 100);
    endGroup();
    beginGroup("Paginação");
    number("GLMAXPOINTPERPAGE", "Número máximo de Pontos no Gráfico:", chart.pointsPerPage, 0, 32000);
    endGroup();
    endColumns();
    endTab();
}

void TFrmConfigGraph::legendTab()
{
    beginTab("Legenda", "Legenda");
    beginLine();
    check("GLVISIBLE", "Visível", chart.legendVisible);
    color("GLBACKCOLOR", "Cor de Fundo", chart.legendBackColor);
    typeface("GLFONT", "Fonte", chart.legendFont);
    borderButton("GLBORDER", chart.legendBorder);
    endLine();
    // Without coded() the index of the button is itself the stored number, so the captions must
    // keep their order.
    radio("GLPOSICAO", "Posição", {"Esquerda", "Direita", "Sperior", "Inferior"}, chart.legendPosition, 4);
    choice("GLTIPO", "Tipo da Legenda", {"Automático", "Nome da Série", "Valores da 1a. Série", "Últimos Valores"},
           chart.legendKind);
    number("GLDIST", "% Distância da Margem", chart.legendMargin, 1, 100);
    number("GLLARGURA", "% Largura da Cor", chart.legendColorWidth, 0, 100);
    number("GLAFASTAMENTO", "Afastamento", chart.legendDistance, 0, 100);
    number("GP3DPERSPECTIVA", "Shadow Points", chart.legendShadow, 0, 10);
    endTab();
}

// Builds the tab of either axis, with the key in front of the control names. Labels, ticks and
// position are common to both; the date format, label size and bar settings go with X, the scale
// with Y.
void TFrmConfigGraph::axisTab(const QString &key, ChartAxis &axis)
{
    // Tells the axes apart by address, so the argument has to be chart.x or chart.y itself.
    const bool isX = &axis == &chart.x;
    beginTab(QStringLiteral("Eixo") + key, QStringLiteral("Eixo ") + key);
    beginColumns();
    beginGroup(QStringLiteral("Configurações do Eixo ") + key);
    check(key + QStringLiteral("VISIVEL"), "Visível", axis.visible);
    if (isX) {
        beginLine("Formato de Data");
        // Qualified because the member text, the stored label, hides the form's method of that
        // name. The box is read-only; the format changes only through the mask dialog behind the
        // button.
        Form::text("XDATETIMEFORMAT", {}, axis.dateFormat)->setReadOnly(true);
        button("btndata", "...", [this, &axis]() -> Result<> {
            return TFrmDateEditMask(axis.dateFormat, this).exec() == QDialog::Accepted ? Result<>() : Error::givenUp();
        })->setToolTip("Escolher o formato");
        endLine();
        number("XLABELTAM", "Tamanho do Label ", axis.labelSize, 0, 1000);
        yesNo("XLABELSTRECH", "Strech", axis.labelStretch);
    }
    endGroup();
    beginGroup("Título");
    beginLine();
    Form::text(key + QStringLiteral("TITULO"), {}, axis.title);
    typeface(key + QStringLiteral("TITULOFONT"), "Fonte", axis.titleFont);
    endLine();
    endGroup();
    isX ? barFields() : scaleFields();
    nextColumn();
    beginGroup("Labels");
    beginLine();
    check(key + QStringLiteral("LABELVISIVEL"), "Visível", axis.labelsVisible);
    typeface(key + QStringLiteral("LABELSFONT"), "Fonte", axis.labelFont);
    endLine();
    number(key + QStringLiteral("LABELESPVERTIVAL"), "Espaço Vertical", axis.labelSpace, 0, 100);
    // The arrows move in quarter turns, but other angles from 0 to 360 can still be typed.
    number(key + QStringLiteral("LABELANGULO"), "Ângulo", axis.labelAngle, 0, 360)->setSingleStep(90);
    // The X axis may go down to 0 here, while Y stops at 1.
    number(key + QStringLiteral("LABELMINHORIZONTAL"), "% Espaço Mínimo", axis.labelMinimumSpace, isX ? 0 : 1, 100);
    endGroup();
    beginGroup("Ticks");
    number(key + QStringLiteral("TICKTAM"), "Tamanho Tick", axis.tickLength, 0, 100);
    number(key + QStringLiteral("TICKMINORTAM"), "Tam Tick Menor", axis.minorTickLength, 0, 100);
    number(key + QStringLiteral("TICKMINORQTD"), "Qtd Tick Menor", axis.minorTicks, 0, 100);
    beginLine();
    check(key + QStringLiteral("TICKGRID"), "Grid", axis.grid);
    check(key + QStringLiteral("TICKGRIDCENTER"), "Center Grid", axis.gridCentred);
    endLine();
    endGroup();
    beginGroup("Posição");
    number(key + QStringLiteral("POSPOS"), "% Posição", axis.position, 0, 100);
    number(key + QStringLiteral("POSINI"), "% Início", axis.start, 0, 100);
    number(key + QStringLiteral("POSFIM"), "% Fim", axis.end, 0, 100);
    endGroup();
    endColumns();
    endTab();
}

// These settings belong to the chart as a whole, though they are shown on the X tab.
void TFrmConfigGraph::barFields()
{
    beginGroup("MultSéries");
    // Stored as a bool: the first entry means not stacked, the second stacked.
    choice("EBARSIDES", "Posição das Barras:", {"Lado a Lado", "Acima"}, coded<bool>(chart.stacked, {false, true}));
    endGroup();
    beginGroup("Espacejamento das Barras");
    number("EBARWIDTH", "% Largura da Barra:", chart.barWidth, 1, 100);
    number("EBAROFFSET", "% OffSet 1a. Barra:", chart.barOffset, 0, 100);
    yesNo("EBARSIDEMARGIN", "Margem Lateral", chart.sideMargin);
    endGroup();
}

void TFrmConfigGraph::scaleFields()
{
    ChartAxis &y = chart.y;
    beginGroup("Escala");
    check("YEAUTOMATICA", "Escala Automática (mínimo e máximo)",
          {[&y] { return y.automatic; },
           [&y](bool now) {
               // The main switch sets both single switches to its own state and puts both limits
               // back to "0.00". This happens when turning it off as well, so a number or field
               // chosen before is lost either way.
               y.automatic = y.automaticMinimum = y.automaticMaximum = now;
               y.minimum = y.maximum = "0.00";
           }});
    limitFields("YMAXIMUM", "Máximo", y.maximum, &y.automaticMaximum);
    limitFields("YMINIMUM", "Mínimo", y.minimum, &y.automaticMinimum);
    limitFields("YINCREMENT", "Incremento", y.increment, nullptr);
    endGroup();
}

// Adds the controls for one value of the scale, which may be a number or a form field. A null
// automatic, as for the increment, means that there is no switch: the caption moves to the line
// itself and the buttons are not entered in limits.
void TFrmConfigGraph::limitFields(const QString &name, const QString &caption, QString &value, bool *automatic)
{
    if (automatic)
        onlyManual += check(name + QStringLiteral("AUTOMATICO"), caption + QStringLiteral(" Automático"),
                            {[automatic] { return *automatic; },
                             [automatic, &value](bool now) {
                                 *automatic = now;
                                 // Flipping the switch in either direction drops the value that
                                 // was set.
                                 value = "0.00";
                             }});
    beginLine(automatic ? QString() : caption);
    // The setter is empty because the box only displays; value changes through the two buttons
    // beside it.
    Form::text(name, {}, {[&value] { return shownChartValue(value); }, [](const QString &) {}})->setReadOnly(true);
    // caption is captured by copy as it ends with this call, value by reference as it is part of
    // chart.
    QPushButton *typed = button(name + QStringLiteral("VALOR"), "...", [=, this, &value]() -> Result<> {
        double number = chartValue(value);
        if (TFrmDBValores(QStringLiteral("Valor ") + caption, number, this).exec() != QDialog::Accepted)
            return Error::givenUp();
        // An increment is kept at 1 or more, so 0.5 is stored as 1, while a minimum or maximum is
        // taken as entered.
        value = FloatToStrPoint(automatic ? number : qMax(1.0, number));
        return {};
    });
    typed->setToolTip("Ajustar Valor");
    QPushButton *taken = button(name + QStringLiteral("CAMPO"), "Campo", [=, this, &value] {
        return chooseField(
            QStringLiteral("Campo para Valor ") + (automatic ? QString() : QStringLiteral("de ")) + caption, value);
    });
    taken->setToolTip("Escolher campo do formulário");
    endLine();
    // Ties both buttons to their own switch; refresh() frees them only when this one and the main
    // switch are off.
    if (automatic)
        limits += {{typed, automatic}, {taken, automatic}};
}

// Lets the user take the value from a field of the page, and stores it as the field's description
// in brackets. Without a numeric field there is nothing to offer, and an error says so.
Result<> TFrmConfigGraph::chooseField(const QString &caption, QString &value)
{
    const QStringList fields = fieldsOfValues(editor);
    if (fields.isEmpty())
        return Error{"Nenhum campo do tipo \"Float\" ou \"Numeric\" foi localizado na Página do Formulário"};
    // Starts on the field in use. A plain number or a field that is no longer on the page is not
    // found, and -1 is raised to row 0.
    int chosen = int(qMax<qsizetype>(0, fields.indexOf(chartField(value).toString())));
    if (TFrmDBValorCampo(caption, fields, chosen, this).exec() != QDialog::Accepted || chosen < 0)
        return Error::givenUp();
    value = u'[' + fields[chosen] + u']';
    return {};
}

// Binds a control to one member of the series on display. The row is looked up at each read and
// write, not when the control is built, so one set of controls serves all the series. It must stay
// a valid index into chart.series.
template <class T> Value<T> TFrmConfigGraph::ofSeries(T ChartSeries::*member)
{
    return {[this, member] { return chart.series[size_t(row)].*member; },
            [this, member](const T &now) { chart.series[size_t(row)].*member = now; }};
}

void TFrmConfigGraph::seriesTab()
{
    beginTab("Series", "Séries");
    QStringList names;
    // The count is held between 1 and the size of the array: 0 still offers "Série1", and too
    // large a count offers no row beyond the last series.
    for (int i = 1; i <= qBound(1, chart.seriesCount, int(chart.series.size())); ++i)
        names += QStringLiteral("Série%1").arg(i);
    choice("ListSeries", "Séries", names, row);
    Form::text("vtdescricao", "Descrição", ofSeries(&ChartSeries::description), 20)
        ->setValidator(new CommalessRule(this));
    beginColumns();
    // coded() translates between the position of the button and the constant for the type, so the
    // stored number need not equal the position.
    radio("vttipo", "Tipo da Série", {"Barra", "Linha", "Pizza"},
          coded<int>(ofSeries(&ChartSeries::type), {ChartSeries::Bar, ChartSeries::Line, ChartSeries::Pie}), 3);
    // Finds the third button, Pizza, by its name, the group's name plus its index. This works only
    // after radio() has created it, and breaks if the group is renamed or the types are reordered.
    pie = findChild<QWidget *>("vttipo2");
    yesNo("vtlegenda", "Legenda da Série", ofSeries(&ChartSeries::inLegend));
    beginLine();
    color("btncor", "Cor", ofSeries(&ChartSeries::color))->setToolTip("Cor Default da Série");
    onlyBars += button("btnpadrao", "Padrão", [this]() -> Result<> {
        // The row is read when the button is pressed, so the pattern goes to the series selected
        // at that time.
        ChartSeries &series = chart.series[size_t(row)];
        TFrmDBPatterEditor pattern(series.patternColor, series.patternStyle, this);
        return pattern.exec() == QDialog::Accepted ? Result<>() : Error::givenUp();
    });
    endLine();
    onlyBars += yesNo("vtbordabarra", "Borda da Barra", ofSeries(&ChartSeries::barBorder));
    nextColumn();
    markFields();
    beginGroup("Linhas Auxiliares");
    beginLine();
    onlyBars += check("chkminimo", "Mínimo", ofSeries(&ChartSeries::minimumLine));
    onlyBars += check("chkmedia", "Média", ofSeries(&ChartSeries::averageLine));
    onlyBars += check("chkmaximo", "Máximo", ofSeries(&ChartSeries::maximumLine));
    endLine();
    endGroup();
    endColumns();
    endTab();
}

// The mark settings also go through ofSeries(), so they follow the selected series like the rest
// of the tab.
void TFrmConfigGraph::markFields()
{
    beginGroup("Configuração de Mark Point");
    yesNo("vtmarkvisivel", "Visivel", ofSeries(&ChartSeries::marksVisible));
    yesNo("vtmarkborda", "Borda", ofSeries(&ChartSeries::markBorder));
    beginLine();
    color("btnmarkcor", "Cor", ofSeries(&ChartSeries::markColor));
    typeface("btnmarkfonte", "Fonte", ofSeries(&ChartSeries::markFont));
    endLine();
    endGroup();
}

void TFrmConfigGraph::refresh()
{
    // The single automatic switches can be used only while the main one is off.
    for (QWidget *control : onlyManual)
        control->setEnabled(!chart.y.automatic);
    for (const auto &[control, automatic] : limits)
        control->setEnabled(!chart.y.automatic && !*automatic);
    for (QWidget *control : onlyDeep)
        control->setEnabled(chart.threeD);
    // Depends on the selected series, so choosing another row can change which controls are
    // enabled, even though no setting was edited.
    for (QWidget *control : onlyBars)
        control->setEnabled(chart.series[size_t(row)].type == ChartSeries::Bar);
    pie->setVisible(row == 0); // one chart is one pie
}

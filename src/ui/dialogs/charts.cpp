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
    State validate(QString &text, int &caret) const override
    {
        return text.contains(u',') ? Invalid : TextRule::validate(text, caret);
    }
};

QStringList fieldsOfValues(const PageEditor &editor)
{
    QStringList names;
    for (const FieldRecord &field : editor.fields())
        if (field.type == QLatin1String("Numeric") || field.type == QLatin1String("Float"))
            names += field.description;
    return names;
}

const QStringList &sides()
{
    static const QStringList names{QStringLiteral("Esquerda"), QStringLiteral("Centro"), QStringLiteral("Direita")};
    return names;
}

} // namespace

TFrmConfigGraph::TFrmConfigGraph(PageEditor &editor, int object, QWidget *owner)
    : Form(QStringLiteral("Configuração do Objeto Graphic"), owner), editor(editor), object(object)
{
    if (const ObjectRecord *record = editor.object(object))
        text = withChartChanges(record->varLabel, chart, chart); // complete: what it lacks is shown as it is drawn
    stored = chart = ChartSettings::parse(text, ChartSettings::dialogStandIn());
    generalTab();
    panelTab();
    legendTab();
    axisTab(QStringLiteral("X"), chart.x);
    axisTab(QStringLiteral("Y"), chart.y);
    seriesTab();
    onChange([this] { return store(); });
    finish(QStringLiteral("btnretorna"), QStringLiteral("&Retorna"));
    helpTopic(QStringLiteral("vejaConfiguracaodeCampoGraphic"));
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
}

Result<> TFrmConfigGraph::store()
{
    const QString now = withChartChanges(text, stored, chart);
    if (now == text)
        return {};
    if (auto done = editor.change({object}, 0, [&](ObjectRecord &record) { record.varLabel = now; }); !done)
        return done;
    text = now;
    stored = chart;
    return {};
}

void TFrmConfigGraph::borderButton(const QString &name, ChartBorder &border)
{
    button(name, QStringLiteral("Borda"), [this, &border]() -> Result<> {
        return TFrmDBBorderEditor(border, this).exec() == QDialog::Accepted ? Result<>() : Error::givenUp();
    });
}

void TFrmConfigGraph::captionFields(const QString &key, const QString &title, ChartCaption &caption)
{
    beginGroup(title);
    auto *lines = memo(key + QStringLiteral("DESC"), {},
                       {[&caption] { return QString(caption.text).replace(u'\n', QLatin1String("\r\n")); },
                        [&caption](const QString &now) { caption.text = QString(now).remove(u'\r'); }});
    lines->setMaximumHeight(4 * fontMetrics().lineSpacing());
    lines->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    beginLine();
    check(key + QStringLiteral("VISIBLE"), QStringLiteral("Visível"), caption.visible);
    check(key + QStringLiteral("AJTFRAME"), QStringLiteral("Flutuante"), caption.floating);
    endLine();
    radio(key + QStringLiteral("ALIN"), QStringLiteral("Alinhamento"), sides(), caption.alignment, 3);
    beginLine();
    typeface(key + QStringLiteral("FONT"), QStringLiteral("Fonte"), caption.font);
    borderButton(key + QStringLiteral("BORDER"), caption.border);
    color(key + QStringLiteral("BACKCOLOR"), QStringLiteral("Cor de Fundo"), caption.backColor);
    button(key + QStringLiteral("BRUSH"), QStringLiteral("Padrão"), [this, &caption]() -> Result<> {
        TFrmDBPatterEditor pattern(caption.brushColor, caption.brushStyle, this);
        return pattern.exec() == QDialog::Accepted ? Result<>() : Error::givenUp();
    });
    endLine();
    endGroup();
}

void TFrmConfigGraph::generalTab()
{
    beginTab(QStringLiteral("Geral"), QStringLiteral("Geral"));
    beginGroup(QStringLiteral("Margens %"));
    beginLine();
    number(QStringLiteral("GMLEFT"), QStringLiteral("Esquerda"), chart.left, 0, 100);
    number(QStringLiteral("GMRIGHT"), QStringLiteral("Direita"), chart.right, 0, 100);
    number(QStringLiteral("GMTOP"), QStringLiteral("Superior"), chart.top, 0, 100);
    number(QStringLiteral("GMBOTTOM"), QStringLiteral("Inferior"), chart.bottom, 0, 100);
    endLine();
    endGroup();
    beginColumns();
    captionFields(QStringLiteral("GT"), QStringLiteral("Título"), chart.title);
    nextColumn();
    captionFields(QStringLiteral("GR"), QStringLiteral("Rodapé"), chart.footer);
    endColumns();
    endTab();
}

void TFrmConfigGraph::panelTab()
{
    beginTab(QStringLiteral("Panel"), QStringLiteral("Panel"));
    beginColumns();
    beginGroup(QStringLiteral("Painel"));
    color(QStringLiteral("GPCOLOR"), QStringLiteral("Cor Painel"), chart.panelColor);
    endGroup();
    beginGroup(QStringLiteral("Gradient"));
    check(QStringLiteral("GPGVISIVEL"), QStringLiteral("Visível"), chart.gradient);
    beginLine();
    color(QStringLiteral("GPGCOLORINI"), QStringLiteral("Cor Final"), chart.gradientStart);
    color(QStringLiteral("GPGCOLORFIM"), QStringLiteral("Cor Inicial"), chart.gradientEnd);
    endLine();
    endGroup();
    beginGroup(QStringLiteral("Paredes do Gráfico"));
    const struct
    {
        QString key, caption;
        ChartWall &wall;
    } walls[] = {{QStringLiteral("GPPE"), QStringLiteral("Esquerda"), chart.leftWall},
                 {QStringLiteral("GPPI"), QStringLiteral("Inferior"), chart.bottomWall},
                 {QStringLiteral("GPPF"), QStringLiteral("Fundo"), chart.backWall}};
    int widest = 0; // the first one, so that the colours stand in a column
    for (const auto &[key, caption, wall] : walls) {
        beginLine();
        QList<QWidget *> controls{check(key + QStringLiteral("VISIVEL"), caption, wall.visible),
                                  color(key + QStringLiteral("COLOR"), QStringLiteral("Cor"), wall.color)};
        widest = qMax(widest, controls.first()->sizeHint().width());
        controls.first()->setMinimumWidth(widest);
        if (&wall != &chart.backWall)
            onlyDeep += controls;
        endLine();
    }
    endGroup();
    nextColumn();
    beginGroup(QStringLiteral("3D"));
    check(QStringLiteral("GP3DVISIVEL"), QStringLiteral("Visivel"), chart.threeD);
    onlyDeep += number(QStringLiteral("GP3D3D"), QStringLiteral("% 3D"), chart.depth, 1, 100);
    onlyDeep += number(QStringLiteral("GP3DZOOM"), QStringLiteral("Zoom (1..100)"), chart.zoom, 1, 100);
    endGroup();
    beginGroup(QStringLiteral("Paginação"));
    number(QStringLiteral("GLMAXPOINTPERPAGE"), QStringLiteral("Número máximo de Pontos no Gráfico:"),
           chart.pointsPerPage, 0, 32000);
    endGroup();
    endColumns();
    endTab();
}

void TFrmConfigGraph::legendTab()
{
    beginTab(QStringLiteral("Legenda"), QStringLiteral("Legenda"));
    beginLine();
    check(QStringLiteral("GLVISIBLE"), QStringLiteral("Visível"), chart.legendVisible);
    color(QStringLiteral("GLBACKCOLOR"), QStringLiteral("Cor de Fundo"), chart.legendBackColor);
    typeface(QStringLiteral("GLFONT"), QStringLiteral("Fonte"), chart.legendFont);
    borderButton(QStringLiteral("GLBORDER"), chart.legendBorder);
    endLine();
    radio(
        QStringLiteral("GLPOSICAO"), QStringLiteral("Posição"),
        {QStringLiteral("Esquerda"), QStringLiteral("Direita"), QStringLiteral("Sperior"), QStringLiteral("Inferior")},
        chart.legendPosition, 4);
    choice(QStringLiteral("GLTIPO"), QStringLiteral("Tipo da Legenda"),
           {QStringLiteral("Automático"), QStringLiteral("Nome da Série"), QStringLiteral("Valores da 1a. Série"),
            QStringLiteral("Últimos Valores")},
           chart.legendKind);
    number(QStringLiteral("GLDIST"), QStringLiteral("% Distância da Margem"), chart.legendMargin, 1, 100);
    number(QStringLiteral("GLLARGURA"), QStringLiteral("% Largura da Cor"), chart.legendColorWidth, 0, 100);
    number(QStringLiteral("GLAFASTAMENTO"), QStringLiteral("Afastamento"), chart.legendDistance, 0, 100);
    number(QStringLiteral("GP3DPERSPECTIVA"), QStringLiteral("Shadow Points"), chart.legendShadow, 0, 10);
    endTab();
}

void TFrmConfigGraph::axisTab(const QString &key, ChartAxis &axis)
{
    const bool isX = &axis == &chart.x;
    beginTab(QStringLiteral("Eixo") + key, QStringLiteral("Eixo ") + key);
    beginColumns();
    beginGroup(QStringLiteral("Configurações do Eixo ") + key);
    check(key + QStringLiteral("VISIVEL"), QStringLiteral("Visível"), axis.visible);
    if (isX) {
        beginLine(QStringLiteral("Formato de Data"));
        Form::text(QStringLiteral("XDATETIMEFORMAT"), {}, axis.dateFormat)->setReadOnly(true);
        button(QStringLiteral("btndata"), QStringLiteral("..."), [this, &axis]() -> Result<> {
            return TFrmDateEditMask(axis.dateFormat, this).exec() == QDialog::Accepted ? Result<>() : Error::givenUp();
        })->setToolTip(QStringLiteral("Escolher o formato"));
        endLine();
        number(QStringLiteral("XLABELTAM"), QStringLiteral("Tamanho do Label "), axis.labelSize, 0, 1000);
        yesNo(QStringLiteral("XLABELSTRECH"), QStringLiteral("Strech"), axis.labelStretch);
    }
    endGroup();
    beginGroup(QStringLiteral("Título"));
    beginLine();
    Form::text(key + QStringLiteral("TITULO"), {}, axis.title);
    typeface(key + QStringLiteral("TITULOFONT"), QStringLiteral("Fonte"), axis.titleFont);
    endLine();
    endGroup();
    isX ? barFields() : scaleFields();
    nextColumn();
    beginGroup(QStringLiteral("Labels"));
    beginLine();
    check(key + QStringLiteral("LABELVISIVEL"), QStringLiteral("Visível"), axis.labelsVisible);
    typeface(key + QStringLiteral("LABELSFONT"), QStringLiteral("Fonte"), axis.labelFont);
    endLine();
    number(key + QStringLiteral("LABELESPVERTIVAL"), QStringLiteral("Espaço Vertical"), axis.labelSpace, 0, 100);
    number(key + QStringLiteral("LABELANGULO"), QStringLiteral("Ângulo"), axis.labelAngle, 0, 360)->setSingleStep(90);
    number(key + QStringLiteral("LABELMINHORIZONTAL"), QStringLiteral("% Espaço Mínimo"), axis.labelMinimumSpace,
           isX ? 0 : 1, 100);
    endGroup();
    beginGroup(QStringLiteral("Ticks"));
    number(key + QStringLiteral("TICKTAM"), QStringLiteral("Tamanho Tick"), axis.tickLength, 0, 100);
    number(key + QStringLiteral("TICKMINORTAM"), QStringLiteral("Tam Tick Menor"), axis.minorTickLength, 0, 100);
    number(key + QStringLiteral("TICKMINORQTD"), QStringLiteral("Qtd Tick Menor"), axis.minorTicks, 0, 100);
    beginLine();
    check(key + QStringLiteral("TICKGRID"), QStringLiteral("Grid"), axis.grid);
    check(key + QStringLiteral("TICKGRIDCENTER"), QStringLiteral("Center Grid"), axis.gridCentred);
    endLine();
    endGroup();
    beginGroup(QStringLiteral("Posição"));
    number(key + QStringLiteral("POSPOS"), QStringLiteral("% Posição"), axis.position, 0, 100);
    number(key + QStringLiteral("POSINI"), QStringLiteral("% Início"), axis.start, 0, 100);
    number(key + QStringLiteral("POSFIM"), QStringLiteral("% Fim"), axis.end, 0, 100);
    endGroup();
    endColumns();
    endTab();
}

void TFrmConfigGraph::barFields()
{
    beginGroup(QStringLiteral("MultSéries"));
    choice(QStringLiteral("EBARSIDES"), QStringLiteral("Posição das Barras:"),
           {QStringLiteral("Lado a Lado"), QStringLiteral("Acima")}, coded<bool>(chart.stacked, {false, true}));
    endGroup();
    beginGroup(QStringLiteral("Espacejamento das Barras"));
    number(QStringLiteral("EBARWIDTH"), QStringLiteral("% Largura da Barra:"), chart.barWidth, 1, 100);
    number(QStringLiteral("EBAROFFSET"), QStringLiteral("% OffSet 1a. Barra:"), chart.barOffset, 0, 100);
    yesNo(QStringLiteral("EBARSIDEMARGIN"), QStringLiteral("Margem Lateral"), chart.sideMargin);
    endGroup();
}

void TFrmConfigGraph::scaleFields()
{
    ChartAxis &y = chart.y;
    beginGroup(QStringLiteral("Escala"));
    check(QStringLiteral("YEAUTOMATICA"), QStringLiteral("Escala Automática (mínimo e máximo)"),
          {[&y] { return y.automatic; },
           [&y](bool now) {
               y.automatic = y.automaticMinimum = y.automaticMaximum = now;
               y.minimum = y.maximum = QStringLiteral("0.00");
           }});
    limitFields(QStringLiteral("YMAXIMUM"), QStringLiteral("Máximo"), y.maximum, &y.automaticMaximum);
    limitFields(QStringLiteral("YMINIMUM"), QStringLiteral("Mínimo"), y.minimum, &y.automaticMinimum);
    limitFields(QStringLiteral("YINCREMENT"), QStringLiteral("Incremento"), y.increment, nullptr);
    endGroup();
}

void TFrmConfigGraph::limitFields(const QString &name, const QString &caption, QString &value, bool *automatic)
{
    if (automatic)
        onlyManual += check(name + QStringLiteral("AUTOMATICO"), caption + QStringLiteral(" Automático"),
                            {[automatic] { return *automatic; },
                             [automatic, &value](bool now) {
                                 *automatic = now;
                                 value = QStringLiteral("0.00");
                             }});
    beginLine(automatic ? QString() : caption);
    Form::text(name, {}, {[&value] { return shownChartValue(value); }, [](const QString &) {}})->setReadOnly(true);
    QPushButton *typed = button(name + QStringLiteral("VALOR"), QStringLiteral("..."), [=, this, &value]() -> Result<> {
        double number = chartValue(value);
        if (TFrmDBValores(QStringLiteral("Valor ") + caption, number, this).exec() != QDialog::Accepted)
            return Error::givenUp();
        value = FloatToStrPoint(automatic ? number : qMax(1.0, number));
        return {};
    });
    typed->setToolTip(QStringLiteral("Ajustar Valor"));
    QPushButton *taken = button(name + QStringLiteral("CAMPO"), QStringLiteral("Campo"), [=, this, &value] {
        return chooseField(
            QStringLiteral("Campo para Valor ") + (automatic ? QString() : QStringLiteral("de ")) + caption, value);
    });
    taken->setToolTip(QStringLiteral("Escolher campo do formulário"));
    endLine();
    if (automatic)
        limits += {{typed, automatic}, {taken, automatic}};
}

Result<> TFrmConfigGraph::chooseField(const QString &caption, QString &value)
{
    const QStringList fields = fieldsOfValues(editor);
    if (fields.isEmpty())
        return Error{
            QStringLiteral("Nenhum campo do tipo \"Float\" ou \"Numeric\" foi localizado na Página do Formulário")};
    int chosen = int(qMax<qsizetype>(0, fields.indexOf(chartField(value).toString())));
    if (TFrmDBValorCampo(caption, fields, chosen, this).exec() != QDialog::Accepted || chosen < 0)
        return Error::givenUp();
    value = u'[' + fields[chosen] + u']';
    return {};
}

template <class T> Value<T> TFrmConfigGraph::ofSeries(T ChartSeries::*member)
{
    return {[this, member] { return chart.series[size_t(row)].*member; },
            [this, member](const T &now) { chart.series[size_t(row)].*member = now; }};
}

void TFrmConfigGraph::seriesTab()
{
    beginTab(QStringLiteral("Series"), QStringLiteral("Séries"));
    QStringList names;
    for (int i = 1; i <= qBound(1, chart.seriesCount, int(chart.series.size())); ++i)
        names += QStringLiteral("Série%1").arg(i);
    choice(QStringLiteral("ListSeries"), QStringLiteral("Séries"), names, row);
    Form::text(QStringLiteral("vtdescricao"), QStringLiteral("Descrição"), ofSeries(&ChartSeries::description), 20)
        ->setValidator(new CommalessRule(this));
    beginColumns();
    radio(QStringLiteral("vttipo"), QStringLiteral("Tipo da Série"),
          {QStringLiteral("Barra"), QStringLiteral("Linha"), QStringLiteral("Pizza")},
          coded<int>(ofSeries(&ChartSeries::type), {ChartSeries::Bar, ChartSeries::Line, ChartSeries::Pie}), 3);
    pie = findChild<QWidget *>(QStringLiteral("vttipo2"));
    yesNo(QStringLiteral("vtlegenda"), QStringLiteral("Legenda da Série"), ofSeries(&ChartSeries::inLegend));
    beginLine();
    color(QStringLiteral("btncor"), QStringLiteral("Cor"), ofSeries(&ChartSeries::color))
        ->setToolTip(QStringLiteral("Cor Default da Série"));
    onlyBars += button(QStringLiteral("btnpadrao"), QStringLiteral("Padrão"), [this]() -> Result<> {
        ChartSeries &series = chart.series[size_t(row)];
        TFrmDBPatterEditor pattern(series.patternColor, series.patternStyle, this);
        return pattern.exec() == QDialog::Accepted ? Result<>() : Error::givenUp();
    });
    endLine();
    onlyBars +=
        yesNo(QStringLiteral("vtbordabarra"), QStringLiteral("Borda da Barra"), ofSeries(&ChartSeries::barBorder));
    nextColumn();
    markFields();
    beginGroup(QStringLiteral("Linhas Auxiliares"));
    beginLine();
    onlyBars += check(QStringLiteral("chkminimo"), QStringLiteral("Mínimo"), ofSeries(&ChartSeries::minimumLine));
    onlyBars += check(QStringLiteral("chkmedia"), QStringLiteral("Média"), ofSeries(&ChartSeries::averageLine));
    onlyBars += check(QStringLiteral("chkmaximo"), QStringLiteral("Máximo"), ofSeries(&ChartSeries::maximumLine));
    endLine();
    endGroup();
    endColumns();
    endTab();
}

void TFrmConfigGraph::markFields()
{
    beginGroup(QStringLiteral("Configuração de Mark Point"));
    yesNo(QStringLiteral("vtmarkvisivel"), QStringLiteral("Visivel"), ofSeries(&ChartSeries::marksVisible));
    yesNo(QStringLiteral("vtmarkborda"), QStringLiteral("Borda"), ofSeries(&ChartSeries::markBorder));
    beginLine();
    color(QStringLiteral("btnmarkcor"), QStringLiteral("Cor"), ofSeries(&ChartSeries::markColor));
    typeface(QStringLiteral("btnmarkfonte"), QStringLiteral("Fonte"), ofSeries(&ChartSeries::markFont));
    endLine();
    endGroup();
}

void TFrmConfigGraph::refresh()
{
    for (QWidget *control : onlyManual)
        control->setEnabled(!chart.y.automatic);
    for (const auto &[control, automatic] : limits)
        control->setEnabled(!chart.y.automatic && !*automatic);
    for (QWidget *control : onlyDeep)
        control->setEnabled(chart.threeD);
    for (QWidget *control : onlyBars)
        control->setEnabled(chart.series[size_t(row)].type == ChartSeries::Bar);
    pie->setVisible(row == 0); // one chart is one pie
}

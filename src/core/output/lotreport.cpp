#include "output/lotreport.h"

#include "platform/rounding.h"
#include "render/renderers.h"

namespace {

// In 1/96 inch of an A4 sheet.
constexpr int Margin = 38, Width = 794 - 2 * Margin, Bottom = 1123 - Margin, HeadHeight = 84, LineHeight = 15,
              LotHeight = 22;
constexpr int LongestRun = 99;

// Columns of the form "Pg.Ini  Pg.Fim  Data Início       Data Finalização  Impressora".
QString runLine(const LotRun &run)
{
    const QString text = QStringLiteral("%1  %2  %3  %4  %5")
                             .arg(run.first, 6, 10, QChar(u'0'))
                             .arg(run.last, 6, 10, QChar(u'0'))
                             .arg(run.begun.left(16), 16)
                             .arg(run.ended.left(16), 16)
                             .arg(run.target);
    return QString(9, u' ') + text.left(LongestRun);
}

void write(Canvas &canvas, int left, int top, const QString &text, const char *font, int size, bool bold, int align = 1)
{
    const auto dots = [&canvas](int design) { return int(scaleCeil(design, canvas.dpiX(), 96)); };
    RenderState render;
    render.RenderDpiX = render.RenderDpiY = render.MeasureDpi = canvas.dpiX();
    TobLabel label;
    label.FontName = QLatin1String(font);
    label.FontSize = size;
    label.Bold = bold ? 'S' : 'N';
    label.Alignment = align;
    label.Left = dots(left);
    label.Top = dots(top);
    label.Width = dots(Margin + Width - left);
    label.Height = dots(LineHeight + 8);
    label.Text = text;
    DrawLabel(render, label, canvas);
}

} // namespace

LotReport::LotReport(const LotHistory &history, const QString &project, const QString &document, const QDateTime &now)
    : title(QStringLiteral("Projeto: %1   Documento: %2").arg(project, document)),
      issued(QStringLiteral("Emissão: ") + now.toString(QStringLiteral("dd/MM/yyyy hh:mm:ss")))
{
    pages.emplace_back();
    int top = Margin + HeadHeight;
    const auto add = [&](const QString &text, bool isLot = false) {
        const int height = isLot ? LotHeight : LineHeight;
        if (top + height > Bottom) {
            pages.emplace_back();
            top = Margin + HeadHeight;
        }
        pages.back().push_back({text, isLot});
        top += height;
    };
    const QString gap(5, u' '), indent(9, u' ');
    for (const PrintLot &lot : history.lots()) {
        const std::vector<LotRun> runs = history.runs(lot.name);
        if (top + LotHeight + (runs.empty() ? 0 : 3 * LineHeight) > Bottom) // its name never stands alone
            top = Bottom;
        add(lot.name.leftJustified(8) + gap + QStringLiteral("Pg.Ini:  %1").arg(lot.first, 6, 10, QChar(u'0')) + gap +
                QStringLiteral("Pg.Fim:  %1").arg(lot.last, 6, 10, QChar(u'0')) + gap + QStringLiteral("Status:  ") +
                (lot.isFinished ? QStringLiteral("FINALIZADO") : QStringLiteral("EM ABERTO")),
            true);
        if (runs.empty())
            continue;
        add(indent + QStringLiteral("Pg.Ini  Pg.Fim  Data Início       Data Finalização  Impressora"));
        add(indent + QStringLiteral("------  ------  ----------------  ----------------  ") + QString(37, u'-'));
        for (const LotRun &run : runs)
            add(runLine(run));
        if (top + LineHeight <= Bottom)
            add({});
    }
}

void LotReport::draw(int page, Canvas &canvas) const
{
    write(canvas, Margin, Margin, QStringLiteral("Lumivarta Viewer - Histórico de Impressão dos Lotes"), "Arial", 12,
          true);
    write(canvas, Margin, Margin, issued, "Arial", 9, false, 2);
    write(canvas, Margin, Margin + 26, title, "Arial", 9, false);
    write(canvas, Margin, Margin + 26, QStringLiteral("Pag.: %1").arg(page + 1), "Arial", 9, false, 2);
    write(canvas, Margin, Margin + 48, QString(98, u'='), "Courier New", 9, false);
    int top = Margin + HeadHeight;
    for (const Line &line : pages[size_t(page)]) {
        if (line.isLot)
            write(canvas, Margin, top, line.text, "Arial", 9, true);
        else
            write(canvas, Margin, top, line.text, "Courier New", 9, false);
        top += line.isLot ? LotHeight : LineHeight;
    }
}

PdfSource LotReport::source() const
{
    PdfSource source;
    source.sheet = [this](int page, PdfPage &) { return page < pageCount(); };
    source.draw = [this](int page, Canvas &canvas) -> Result<> { return draw(page, canvas), Result<>(); };
    return source;
}

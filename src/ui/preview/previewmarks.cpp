#include "preview/previewwindow.h"
#include "preview/searchforms.h"

#include <QElapsedTimer>
#include <QScrollArea>
#include <QScrollBar>

constexpr int ScreenDpi = 96, ScrollStep = 32;

QRectF TFrmPreview::onPage(const QRect &mark) const
{
    const double scale = double(ScreenDpi) / drawnDpi;
    return {QPointF(mark.topLeft()) * scale, QSizeF(mark.size()) * scale};
}

void TFrmPreview::markAt(QPoint at)
{
    if (!showsMarks())
        return;
    marks.markRegionAt(at * drawnDpi / ScreenDpi);
    page->update();
}

void TFrmPreview::clearMarks()
{
    marks.clear();
    page->update();
}

Result<> TFrmPreview::stepRegion(bool forward)
{
    const auto step = [this, forward] { return forward ? marks.markNextRegion() : marks.markPreviousRegion(); };
    const int next = CurrentPage + (forward ? 1 : -1);
    if (!step() && next >= 1 && next <= pageCount()) {
        showPage(next);
        (void)step();
    }
    scrollToRegion();
    page->update();
    return {};
}

void TFrmPreview::scrollToRegion()
{
    if (marks.region().isEmpty())
        return;
    const QRect shown = page->toWidget(onPage(marks.region())).toRect();
    QScrollBar *down = fundo->verticalScrollBar(), *across = fundo->horizontalScrollBar();
    const QSize view = fundo->viewport()->size();
    if (shown.top() < down->value())
        down->setValue(shown.top() - ScrollStep);
    else if (shown.top() > down->value() + view.height() - ScrollStep)
        down->setValue(shown.top());
    if (shown.right() < across->value())
        across->setValue(shown.left() - ScrollStep);
    else if (shown.left() > across->value() + view.width() - ScrollStep)
        across->setValue(shown.left());
}

void TFrmPreview::centreHit()
{
    const QPoint middle = page->toWidget(onPage(marks.hit())).center().toPoint();
    const QSize view = fundo->viewport()->size();
    fundo->verticalScrollBar()->setValue(middle.y() - view.height() / 2);
    fundo->horizontalScrollBar()->setValue(middle.x() - view.width() / 2);
    page->update();
}

Result<> TFrmPreview::Localizar()
{
    if (!showsMarks())
        return Error{"Zoom deve ser superior a 70%"};
    TFrmLocTelef1 dialog(query, this);
    if (dialog.exec() != QDialog::Accepted)
        return Error::givenUp();
    query.applyTo(painter->render);
    if (dialog.NewSearch())
        drawPage(); // its places of an earlier text are no places of this one
    return FindText(dialog.NewSearch());
}

Result<> TFrmPreview::FindText(bool NewSearch)
{
    if (!showsMarks())
        return Error{"Zoom deve ser superior a 70%"};
    if (query.text.isEmpty())
        return Error::givenUp();
    if (!NewSearch && marks.markNextHit())
        return centreHit(), Result<>();

    QElapsedTimer running;
    running.start();
    const auto goOn = [&](int number) {
        constexpr int Patience = 200; // most searches end before anybody could read a window
        if (running.elapsed() < Patience)
            return true;
        host.showProgress({.caption = "Procurando ...",
                           .title = QStringLiteral("Página: %1 / %2").arg(number + 1).arg(pageCount()),
                           .minimum = 1,
                           .maximum = pageCount(),
                           .position = number + 1,
                           .cancellable = true});
        return !host.cancelRequested();
    };
    for (int from = NewSearch ? CurrentPage - 1 : CurrentPage;; from = 0) {
        const auto found = findText(document, query, from, goOn);
        host.hideProgress();
        if (!found)
            return found.error();
        if (*found >= 0) {
            showPage(*found + 1);
            if (marks.markFirstHit())
                centreHit();
            return {};
        }
        if (from == 0) { // every page was seen
            host.report(MessageKind::Information,
                        QStringLiteral("\"%1\" não foi encontrado em nenhuma página").arg(query.text));
            return {};
        }
        const QString question = "Fim de Arquivo - Deseja Pesquisar a partir da Primeira Página?";
        if (host.ask({.text = question}) != Answer::Yes)
            return {};
    }
}

Result<> TFrmPreview::choosePage()
{
    if (!locPage)
        locPage = new TFrmLocPage(document, host, this);
    if (const int chosen = locPage->choosePage(CurrentPage); chosen > 0)
        showPage(chosen);
    return {};
}

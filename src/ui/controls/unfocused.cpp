#include "unfocused.h"

#include <QPainter>
#include <QStyle>
#include <QStyleOptionFrame>

void paintUnfocused(QLineEdit &edit, const QString &text)
{
    QStyleOptionFrame panel;
    panel.initFrom(&edit);
    panel.lineWidth = edit.hasFrame() ? edit.style()->pixelMetric(QStyle::PM_DefaultFrameWidth, &panel, &edit) : 0;
    panel.midLineWidth = 0;
    panel.state |= QStyle::State_Sunken;
    if (edit.isReadOnly())
        panel.state |= QStyle::State_ReadOnly;

    QPainter painter(&edit);
    edit.style()->drawPrimitive(QStyle::PE_PanelLineEdit, &panel, &painter, &edit);
    const QRect inside = edit.style()->subElementRect(QStyle::SE_LineEditContents, &panel, &edit);
    const int margin = qMax(2, (inside.height() - edit.fontMetrics().height()) / 2);
    painter.setClipRect(inside);
    painter.setPen(edit.palette().color(edit.isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::Text));
    const Qt::Alignment across = edit.alignment() & Qt::AlignHorizontal_Mask;
    painter.drawText(inside.adjusted(margin, 0, -margin, 0), int(across | Qt::AlignVCenter) | Qt::TextSingleLine, text);
}

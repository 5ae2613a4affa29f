#include "window/about.h"

#include "window/look.h"

#include <QApplication>
#include <QLabel>
#include <QPainter>
#include <QSplashScreen>

TFrmsobre::TFrmsobre(const QString &program, QWidget *owner) : Form("Sobre o Sistema", owner)
{
    setObjectName("frmsobre");
    auto *text =
        new QLabel(QStringLiteral("<h2>%1</h2><p>Versão %2</p>"
                                  "<p>Desenho, preenchimento e impressão de formulários<br>com dados variáveis.</p>")
                       .arg(program.toHtmlEscaped(), QApplication::applicationVersion()),
                   this);
    text->setTextFormat(Qt::RichText);
    field("texto", {}, text);
    confirm("btnok", "&OK", {});
}

std::unique_ptr<QSplashScreen> showSplash(const QString &program)
{
    const QFontMetrics metrics(QApplication::font());
    const QSize size(metrics.averageCharWidth() * 60, metrics.height() * 12);
    QPixmap picture(size * qApp->devicePixelRatio());
    picture.setDevicePixelRatio(qApp->devicePixelRatio());
    picture.fill(QColor(0x1f, 0x3a, 0x5f));
    QPainter painter(&picture);
    painter.setPen(Qt::white);
    QFont font = QApplication::font();
    font.setPointSizeF(font.pointSizeF() * 2.4);
    painter.setFont(font);
    painter.drawText(QRect({}, size), Qt::AlignCenter, program);
    painter.end();
    auto splash = std::make_unique<QSplashScreen>(picture);
    splash->setObjectName("FrmSplash");
    splash->show();
    splash->showMessage("Abrindo ...", Qt::AlignHCenter | Qt::AlignBottom, Qt::white);
    QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    return splash;
}

#include "allforms.h"
#include "window/look.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QScreen>
#include <QScrollBar>
#include <QTabWidget>
#include <QTest>
#include <QToolButton>

// Opens every window of the programs and looks for what its users would stumble over.
class FormsTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase() { prepareWindows(*qApp); }
    void forms_data();
    void forms();
    void cancelling_data() { forms_data(); }
    void cancelling();
};

namespace {

// Parts that the toolkit puts into its own controls.
bool isInnerPart(const QWidget *widget)
{
    for (const QWidget *above = widget->parentWidget(); above && !above->isWindow(); above = above->parentWidget())
        if (qobject_cast<const QComboBox *>(above) || qobject_cast<const QAbstractSpinBox *>(above) ||
            qobject_cast<const QAbstractItemView *>(above) || qobject_cast<const QLineEdit *>(above))
            return true;
    return widget->objectName().startsWith(u"qt_");
}

bool isControl(const QWidget *widget)
{
    const auto *line = qobject_cast<const QLineEdit *>(widget); // without a frame it is a text
    return qobject_cast<const QAbstractButton *>(widget) || qobject_cast<const QComboBox *>(widget) ||
           qobject_cast<const QAbstractSpinBox *>(widget) || (line && line->hasFrame()) ||
           qobject_cast<const QPlainTextEdit *>(widget) || qobject_cast<const QAbstractItemView *>(widget);
}

QChar acceleratorOf(const QString &text)
{
    for (qsizetype i = 0; i + 1 < text.size(); ++i)
        if (text[i] == u'&' && text[++i] != u'&')
            return text[i].toUpper();
    return {};
}

QString textOf(const QWidget *widget)
{
    if (const auto *button = qobject_cast<const QAbstractButton *>(widget))
        return button->text();
    if (const auto *label = qobject_cast<const QLabel *>(widget))
        return label->text();
    if (const auto *box = qobject_cast<const QGroupBox *>(widget))
        return box->title();
    return {};
}

// Labels, buttons and lists that are smaller than what they say.
bool cutsText(const QWidget *widget)
{
    const auto *label = qobject_cast<const QLabel *>(widget);
    const bool shows = (label && !label->wordWrap() && !label->text().isEmpty()) ||
                       qobject_cast<const QAbstractButton *>(widget) || qobject_cast<const QComboBox *>(widget);
    const QSize least = widget->minimumSizeHint().expandedTo(label ? label->sizeHint() : QSize());
    return shows && (widget->width() < least.width() || widget->height() < least.height());
}

QStringList faultsOf(const QWidget &form)
{
    QStringList faults;
    QHash<QString, int> names;
    QHash<QChar, QString> accelerators;
    for (const QWidget *widget : form.findChildren<QWidget *>()) {
        if (!widget->isVisibleTo(&form) || isInnerPart(widget))
            continue;
        const QString said = QStringLiteral("%1 \"%2\"").arg(widget->objectName(), textOf(widget));
        if (isControl(widget)) {
            if (widget->objectName().isEmpty())
                faults += "without a name: " + QString::fromLatin1(widget->metaObject()->className()) + said;
            else if (++names[widget->objectName()] == 2)
                faults += "two have the name " + widget->objectName();
            const auto *button = qobject_cast<const QAbstractButton *>(widget);
            const bool oneOfSeveral = button && button->autoExclusive() && !button->isChecked();
            if (!(widget->focusPolicy() & Qt::TabFocus) && !oneOfSeveral && !qobject_cast<const QToolButton *>(widget))
                faults += "not reached by Tab: " + said;
        }
        if (const QChar key = acceleratorOf(textOf(widget)); !key.isNull()) {
            if (accelerators.contains(key))
                faults += QStringLiteral("Alt+%1 means %2 and %3").arg(key).arg(accelerators[key], said);
            accelerators[key] = said;
        }
        const auto *line = qobject_cast<const QLineEdit *>(widget);
        if (line && line->isReadOnly() && line->hasFrame() &&
            line->palette().color(QPalette::Base) == form.palette().color(QPalette::Base))
            faults += "looks like a place to type: " + said;
        const bool turns = qobject_cast<const QComboBox *>(widget) || qobject_cast<const QAbstractSpinBox *>(widget);
        if (turns && widget->focusPolicy() == Qt::WheelFocus && qobject_cast<const QDialog *>(&form))
            faults += "changed by a wheel that passes: " + said;
        if (textOf(widget) == u"..." && widget->toolTip().isEmpty())
            faults += "doesn't say what it chooses: " + said;
        if (cutsText(widget))
            faults += "cut: " + said;
    }
    if (form.findChild<QWidget *>("campos_rolam"))
        faults += "its fields have to scroll at 1024 x 768";
    const QSize screen = form.screen()->size();
    if (form.width() > screen.width() || form.height() > screen.height())
        faults += QStringLiteral("larger than a small screen: %1 x %2").arg(form.width()).arg(form.height());
    return faults;
}

} // namespace

void FormsTest::forms_data()
{
    QTest::addColumn<int>("place");
    const QList<FormSample> forms = allForms();
    for (qsizetype i = 0; i < forms.size(); ++i)
        QTest::newRow(qPrintable(forms[i].name)) << int(i);
}

void FormsTest::forms()
{
    QFETCH(int, place);
    const std::unique_ptr<QWidget> form(allForms()[place].make());
    form->show();
    QVERIFY(QTest::qWaitForWindowExposed(form.get()));
    const auto *first = qobject_cast<QLineEdit *>(form->focusWidget());
    QVERIFY2(!first || !first->isReadOnly(), "the keyboard begins where nothing can be typed");
    QCOMPARE(faultsOf(*form).join(u'\n'), QString());
    const QSize size = form->size();
    auto *tabs = form->findChild<QTabWidget *>();
    for (int tab = 0; tabs && tab < tabs->count(); ++tab) {
        tabs->setCurrentIndex(tab);
        for (int i = 0; i < 5; ++i) // layouts settle
            QCoreApplication::processEvents();
        QCOMPARE(faultsOf(*form).join(u'\n'), QString());
        QCOMPARE(form->size(), size);
    }
}

// What a form shows, by its controls.
static QStringList valuesOf(const QWidget &form)
{
    QStringList values;
    for (const QWidget *control : form.findChildren<QWidget *>())
        if (const char *shown = qobject_cast<const QComboBox *>(control)         ? "currentText"
                                : qobject_cast<const QAbstractButton *>(control) ? "checked"
                                : qobject_cast<const QPlainTextEdit *>(control)  ? "plainText"
                                : qobject_cast<const QLineEdit *>(control)       ? "text"
                                                                                 : nullptr)
            values += control->objectName() + u'=' + control->property(shown).toString();
    return values;
}

static void changeEverything(const QWidget &form)
{
    for (QWidget *control : form.findChildren<QWidget *>()) {
        if (!control->isEnabled() || isInnerPart(control))
            continue;
        if (auto *list = qobject_cast<QComboBox *>(control))
            QTest::keyClick(list, list->currentIndex() > 0 ? Qt::Key_Up : Qt::Key_Down);
        else if (qobject_cast<QAbstractSpinBox *>(control))
            QTest::keyClick(control, Qt::Key_Up);
        else if (qobject_cast<QLineEdit *>(control) || qobject_cast<QPlainTextEdit *>(control))
            QTest::keyClick(control, '1');
        else if (auto *mark = qobject_cast<QAbstractButton *>(control); mark && mark->isCheckable())
            mark->click();
    }
}

// Whoever opened a form has the same values as before when it was changed and cancelled.
void FormsTest::cancelling()
{
    QFETCH(int, place);
    const FormSample sample = allForms()[place];
    installMessages(std::make_unique<ScriptedMessages>());
    QStringList before;
    for (const bool isFirst : {true, false}) {
        const std::unique_ptr<QWidget> form(sample.make());
        if (!dynamic_cast<Form *>(form.get()) || sample.name == u"Tfrmlocalizarpalavra") // which keeps the word
            return;
        form->show();
        QVERIFY(QTest::qWaitForWindowActive(form.get()));
        if (!isFirst) {
            QCOMPARE(valuesOf(*form), before);
            return;
        }
        before = valuesOf(*form);
        changeEverything(*form);
        QTest::keyClick(form.get(), Qt::Key_Escape);
    }
}

QTEST_MAIN(FormsTest)
#include "forms_test.moc"

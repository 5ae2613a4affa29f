#include "preview/sendforms.h"

#include <algorithm>

PageChoice::PageChoice(const Host &host)
    : pages(host.job.JobPages), even(host.run.PrintEven.value_or(true)), odd(host.run.PrintOdd.value_or(true))
{
}

void PageChoice::refresh(const JobSettings &job)
{
    if (shown == pages)
        return;
    shown = pages;
    const int count = job.DocPageCount;
    const bool asked = pages == 2;
    last = pages == 1 ? job.DocCurrentPage : asked && job.JobLastPage > 0 ? qMin(job.JobLastPage, count) : count;
    first = pages == 1 ? job.DocCurrentPage : asked ? qBound(1, job.JobFirstPage, qMax(1, last)) : 1;
}

Result<> PageChoice::check(const QString &nothing) const
{
    if (last < 1)
        return Error{nothing};
    if (first > last)
        return Error{"Intervalo de páginas incorreto"};
    if ((!even && !odd) || (first == last && !(first % 2 == 0 ? even : odd)))
        return Error{nothing};
    return {};
}

void PageChoice::store(Host &host) const
{
    host.run.PrintEven = even;
    host.run.PrintOdd = odd;
    host.job.JobPages = pages;
    host.job.JobFirstPage = first;
    host.job.JobLastPage = last;
}

PagesForm::PagesForm(const QString &title, Host &programHost, QWidget *owner)
    : Form(title, owner), host(programHost), choice(host)
{
}

void PagesForm::choosePages()
{
    radio("paginas", "Páginas", {"&Todas as Páginas", "Página At&ual", "&Intervalo de Páginas"}, choice.pages);
    paginaini = number("paginaini", "Página I&nicial:", choice.first, 1, host.job.DocPageCount);
    paginafim = number("paginafim", "Página Fina&l:", choice.last, 1, host.job.DocPageCount);
    onLeave(paginafim, [this]() -> Result<> { return choice.last = qMax(choice.first, choice.last), Result<>(); });
}

void PagesForm::chooseParity()
{
    check("even", "Pa&res", choice.even);
    check("odd", "I&mpares", choice.odd);
}

void PagesForm::refresh()
{
    choice.refresh(host.job);
    paginaini->setEnabled(choice.pages == 2);
    paginafim->setEnabled(choice.pages == 2);
}

QPushButton *beside(QLineEdit *box, QPushButton *chooser, int letters)
{
    box->setMinimumWidth(letters * box->fontMetrics().averageCharWidth());
    chooser->setMaximumWidth(chooser->minimumSizeHint().width());
    return chooser;
}

void limitToPdfPassword(QLineEdit *box)
{
    class Rule : public QValidator
    {
    public:
        explicit Rule(QLineEdit *owner) : QValidator(owner), shown(owner) {}
        State validate(QString &text, int &caret) const override
        {
            const bool isField = text.startsWith(u'[') && text.endsWith(u']');
            if (isField || std::ranges::all_of(text, [](QChar c) { return c < QChar(0x80) && c.isLetterOrNumber(); }))
                return Acceptable;
            if (!shown->text().startsWith(u'['))
                return Invalid;
            text.clear();
            caret = 0;
            return Acceptable;
        }

    private:
        const QLineEdit *shown;
    };
    box->setValidator(new Rule(box));
}

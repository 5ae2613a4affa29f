#include "entry/samplelines.h"

#include "formats/datafile.h"
#include "platform/text.h"
#include "store/entrysettings.h"
#include "store/layoutindex.h"

std::vector<DataFileLine> sampleLines(const ProjectContent &project)
{
    const bool formatted = project.project.typeProject == 'F';
    std::vector<DataFileLine> described;
    for (const PageContent &page : project.pages) {
        QStringList subjects; // of the value lines of one label
        for (const FieldRecord &field : page.fields) {
            const QString hint = fillingHint(field.type);
            const bool hasLines = DataFile::valueForm(field.type) == DataFile::ValueForm::Lines;
            for (int line = 1; line <= (hasLines ? field.lines : 1); ++line)
                subjects += page.page.description + u'.' + field.description +
                            (hasLines ? QStringLiteral(" (linha %1)").arg(line) : QString()) +
                            (hint.isEmpty() ? QString() : QStringLiteral(" (%1)").arg(hint));
        }
        qsizetype value = 0;
        for (const QString &line : linesOf(fromAnsi(sampleDataFile({project.project, {page}, {}}))))
            described.push_back({formatted && DataFile::isCommand(toAnsi(line))
                                     ? QString()
                                     : subjects.value(value++ % qMax<qsizetype>(1, subjects.size())),
                                 line});
    }
    return described;
}

#pragma once

#include "controls/form.h"
#include "host/host.h"

#include <optional>

// Asks for the parameters of a conversion script that are marked so, with an editor for each by its type.
class Tfrmgetpar : public Form
{
    Q_OBJECT
public:
    explicit Tfrmgetpar(const ParameterRequest &request, QWidget *owner = nullptr);

    const QStringList &ParamLines() const { return request.lines; } // with the values entered, after Confirm

private:
    // An editor, and how its value gets back into the line.
    struct Editor
    {
        QWidget *control;
        std::function<QString()> value;
    };
    Editor textEditor(const struct ExternalParameter &parameter);
    Editor listEditor(const ExternalParameter &parameter);
    Editor instalmentEditor(const ExternalParameter &parameter);
    Editor dateEditor(const ExternalParameter &parameter);
    Editor numberEditor(const ExternalParameter &parameter, bool whole);
    Editor editorFor(const ExternalParameter &parameter);
    QStringList FillSqlList(const QString &SqlText, bool UpperCase) const;

    ParameterRequest request;
};

// What a main window answers as Host::askParameters.
std::optional<QStringList> askScriptParameters(QWidget *owner, const ParameterRequest &request);

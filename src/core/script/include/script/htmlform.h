#pragma once

#include "script/functionlist.h"

#include <functional>

// A page that asks for the external parameters of a script, as the parameter dialog does, and posts them to the CGI
// program of the family (setting "Html/CgiProgram"). It never holds the password: the run then takes the script's own.
struct HtmlForm
{
    QString title{};
    QString projectFile{}; // its run archive is named in the page
    ScriptSource source = ScriptSource::Text;
    QStringList extPar{};
    QString user{}, database{};                                    // of an SQL script
    std::function<QStringList(const QString &command)> valuesOf{}; // the first column of a query, for "@SQL=" defaults
};
QString htmlPage(const HtmlForm &form); // lines end with CR LF

QString runArchiveOf(const QString &projectFile); // "ficha.a.lvd" -> "ficha.a.lvr"

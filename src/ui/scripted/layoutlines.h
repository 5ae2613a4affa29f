#pragma once

#include "scripted/insertions.h"

// What the layout index of a project ("lvwdefault.idw") says of its pages and their fields.
QList<PageRecords> pagesIn(const QStringList &LayoutLines);
QStringList fieldsOf(const QString &page, const QStringList &LayoutLines); // "NOME       String(40)"

#pragma once

#include "store/records.h"

// A line of a data file, and what it is for: "FICHA.NASCIMENTO (DDMMAAAA)", or the page or label that it begins.
struct DataFileLine
{
    QString subject, text;
};

// The sample data of a project, line by line, for whoever writes a program that makes such files.
std::vector<DataFileLine> sampleLines(const ProjectContent &project);

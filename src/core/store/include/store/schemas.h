#pragma once

#include "platform/schema.h"

#include <span>

// The tables of a project, in the order in which they are created and packed.
enum class ProjectTable { Project, ImageList, ImageItem, Page, Fields, Objects, UndoObjects, ObjectsSelect };
inline constexpr int ProjectTableCount = 8;

const Schema &schemaOf(ProjectTable table);
std::span<const Schema> projectSchemas();

// "Page.db", "Page.XG0" ...: a file of one of the project's tables.
bool isTableFile(const QString &fileName);

#pragma once

#include <QStringList>

class QComboBox;
class QListWidget;

// The items of a list that depends on other values; refresh() calls them. A list that has them already keeps its place.
void setItems(QComboBox *list, const QStringList &items);
void setItems(QListWidget *list, const QStringList &items);

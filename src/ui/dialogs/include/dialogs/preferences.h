#pragma once

#include "controls/form.h"
#include "store/records.h"

// How new objects look, a tab for each kind, and whether the designer shows its editing tool bar. What is confirmed
// holds for every project.
class TFrmPrefObjects : public Form
{
public:
    explicit TFrmPrefObjects(QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    void open();
    void addTab(const struct PreferenceTab &tab);
    Result<> textStyle(ObjectKind kind);
    Result<> boxStyle();
    Result<> lineStyleOf();
    Result<> bubbleStyle();

    Dataset preferences, across, down, charsets;
};

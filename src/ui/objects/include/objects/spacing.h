#pragma once

#include "controls/form.h"
#include "editor/spacing.h"

// Lays the selected objects out beside the canvas, anew with every change, or first creates one for each field that was
// dropped. It stays open while the page is looked at, and deletes itself when it is closed.
class TFrmespacejamento : public Form
{
public:
    TFrmespacejamento(PageEditor &editor, const FieldSpacing &spacing, const QList<int> &fields = {},
                      QWidget *owner = nullptr);

    void done(int result) override;

protected:
    void refresh() override;
    void showEvent(QShowEvent *event) override;

private:
    bool atAnchors() const;
    Result<> apply();

    PageEditor &editor;
    FieldSpacing spacing;
    QList<int> fields; // not placed yet
    const bool arranges;
    std::optional<PageEditor::Step> together; // all that is changed until this closes
    QSpinBox *distance, *left;
    QPushButton *fontHeight, *anchors;
};

// Moves the anchors; what stands on them follows at once.
class TFrmAncoras : public Form
{
public:
    TFrmAncoras(PageEditor &editor, const Handler &follow, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    PageEditor &editor;
    QList<QSpinBox *> boxes;
    std::pair<int, int> moved; // an anchor, and where to
};

#pragma once

#include "controls/progress.h"
#include "host/host.h"
#include "scripted/getpar.h"

// What a test run or a query asks of the dialog that started it.
class DialogHost : public Host
{
public:
    explicit DialogHost(QWidget *owner) : owner(owner) {}

    void showProgress(const Progress &progress) override { showProgressWindow(owner, progress); }
    void hideProgress() override { hideProgressWindow(); }
    bool cancelRequested() override { return progressCancelled(); }
    std::optional<QStringList> askParameters(const ParameterRequest &request) override
    {
        return askScriptParameters(owner, request);
    }
    QWidget *window() override { return owner; }

private:
    QWidget *const owner;
};

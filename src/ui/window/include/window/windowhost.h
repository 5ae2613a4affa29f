#pragma once

#include "host/host.h"

#include <QPointer>
#include <QWidget>

// What the engines ask of a program with windows: progress, messages, the parameters of a script. Each main window has
// one.
class WindowHost : public Host
{
public:
    explicit WindowHost(QWidget *window = nullptr) : owner(window) {}
    void setWindow(QWidget *window) { owner = window; } // the owner of what is shown from now on

    void showProgress(const Progress &progress) override;
    void hideProgress() override;
    bool cancelRequested() override;
    std::optional<QStringList> askParameters(const ParameterRequest &request) override;
    void closeProgram() override;
    QWidget *window() override { return owner; }

private:
    QPointer<QWidget> owner;
};

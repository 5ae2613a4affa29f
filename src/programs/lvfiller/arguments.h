#pragma once

#include <QStringList>

namespace lvfiller {

// What the program is started with: an archive, and a data file or a marker that says how it is filled in.
struct Arguments
{
    enum Mode {
        AsArchived = 0, // an archive may be for reading alone
        Changed = 1,    // to be saved in any case
        Editable = 2
    };

    QString ProjectFile, DataFile; // as they were given
    Mode EntryMode = AsArchived;
};

// Any other number of words than one or two starts the program without a project. The marker, "PWJ.IC1" or "PWJ.IC2" in
// any folder, is used up.
Arguments readArguments(const QStringList &words);

} // namespace lvfiller

#pragma once

#include "platform/result.h"

#include <QList>
#include <QString>

// What the designer remembers beyond a project, in the files that other programs of the family know. Whoever changes
// something stores it at once.
struct DesignerSettings
{
    // "autosave.ini"
    bool AutoSaveEnabled = false;
    int AutoSaveMinutes = 1; // 1 to 60
    bool AutoSaveConfirm = true;
    // "defsavdir.inc": where projects are looked for and stored
    QString DefaultFolder;
    // "tables\editres.ini": the zoom at which texts are typed; 96, 144, 192 or 288
    int LabelEditorDpi = 96;
    // "TABLES\ancora.inc": where columns begin, in 1/96 inch, ascending
    QList<int> AnchorList;
    // "TABLES\espace.inc"
    int SpacingKind = 0; // 0 vertical, 1 horizontal, 2 by anchors
    int SpacingVertical = -1, SpacingHorizontal = -1;

    // For as long as the program runs. A new project takes unit and grid of the one before.
    int MagnifierZoom = 200;                         // percent: 200, 150 or 125
    QString LastFolder, PictureFolder, ObjectFolder; // of the last project, picture, file of objects
    int MeasureUnit = 1;                             // as PROJECT::ESCALA
    bool GridVisible = false;

    bool FormsEdition = false;
    // The edition for ready-made forms saves nothing by itself and has a folder of its own.
    void load(bool formsEdition = false);
    QString projectFolder() const; // where the dialogs for projects begin; it may not exist yet
    Result<> saveAutoSave() const;
    Result<> saveDefaultFolder() const;
    Result<> saveLabelEditorDpi() const;
    Result<> saveAnchors() const;
    Result<> saveSpacing() const;
};

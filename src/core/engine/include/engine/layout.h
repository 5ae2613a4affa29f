#pragma once

#include "formats/bankslips.h"
#include "formats/chartsettings.h"
#include "formats/condition.h"
#include "formats/expression.h"
#include "formats/printmask.h"
#include "formats/readings.h"
#include "platform/font.h"
#include "platform/picture.h"
#include "store/records.h"

#include <QHash>

#include <array>
#include <memory>
#include <optional>

// A project compiled once: masks parsed, expressions compiled, pictures and fonts found. Nothing here changes while
// pages are drawn, so any number of threads may read it.

struct FieldLayout
{
    FieldRecord record;
    FieldType type = FieldType::String;
    int lines = 1;          // of the data file that one value takes; a Memo or Graphic may take none
    bool wholeLine = false; // the values of symbols are never cut
    bool isKey = false;     // its values name the page's document
    PrintMask mask;
    const ImageListRecord *images = nullptr;

    // Of a Numeric or Float, what a line of the data file holds; nothing when it can't be shown as the same number.
    std::optional<QString> numberOf(const QString &line) const;
    QString numberFault(const QString &line) const; // why
    // Of a Date, Time or DateTime, the line with its digits in their places: "2026-12-31 134500" becomes
    // "31122026134500". A line that doesn't begin with a date or time stays, and so do those of other fields.
    QString momentOf(const QString &line) const;
    // What is wrong with a line, or an empty text. A page that prints right has nothing wrong.
    QString faultOf(const QString &line) const;

    // What became of a line in the field's value, and how a log tells that a text is shown as another one.
    Reading readingOf(const QString &line, const QString &value) const;
    QString misreading(Reading reading, const QString &said, const QString &shown) const;
};

struct ObjectLayout
{
    bool isSlip() const { return record.type == ObjectKind::TextBank || record.type == ObjectKind::BarCodeBank; }

    ObjectRecord record;
    int slot = -1;              // the field it shows: position in PageLayout::fields, or -1
    bool isFixed = false;       // looks the same on every page
    bool differsByCopy = false; // looks different on the copies of a page
    bool isNumber = false;      // a date or slip line too: without some of its digits it is another one
    const FontFace *face = nullptr;
    Picture picture; // of an Image
    TextExpression expression;
    Condition condition;
    BankText bank;
    QStringList lines;                          // copies of a ViaText, options of a GroupBox
    QList<int> usedSlots;                       // fields that it shows or works with
    QList<int> calculatedSlots;                 // those whose numbers it calculates with or compares
    QStringList missingFields;                  // that it calculates with and the page doesn't have
    bool singleChoice = false;                  // of a GroupBox
    std::shared_ptr<const ChartSettings> chart; // of a Graphic
    std::array<int, 3> chartLimits{-1, -1, -1}; // the fields that the maximum, minimum and step of its values come from
};

struct PageLayout
{
    PageRecord page;
    std::vector<FieldLayout> fields;
    std::vector<ObjectLayout> objects; // in the order of drawing
    QList<FieldSlot> fieldSlots;       // the fields as expressions see them
    int recordLines = 0;               // value lines of one record
    int keyLine = 0;                   // which of them is the key, from 1; 0 none
    int keySlot = -1;                  // its field
    bool isTurned = false;             // drawn upside down

    int slotOf(QStringView fieldName) const; // -1 when there is none; letter case ignored
    bool isPaid(int slot) const;             // by a slip that somebody gets
};

struct ProjectLayout
{
    explicit ProjectLayout(ProjectContent content, const QString &workFolder = {});
    ProjectLayout(const ProjectLayout &) = delete; // pages point into it

    ProjectRecord project;
    std::vector<PageLayout> pages; // in the order of pages
    std::vector<ImageListRecord> imageLists;
    QHash<QPair<int, int>, Picture> itemPictures; // by list and item
    QString workFolder;
    bool oldSymbols = false; // the data file comes from a host that writes PC-850

    bool isFormatted() const { return project.typeProject == 'F'; } // the data file has page and record markers
    int pageOf(QStringView name) const;                             // -1 when there is none; letter case ignored

    // What a designer has made of a page's objects, from bottom to top. Those whose CODOBJECT was changed, all of them
    // when nothing is named, are compiled again; a picture that is the same stays as it was decoded.
    void setObjects(int page, const std::vector<ObjectRecord> &objects, const QList<int> &changed = {});
};

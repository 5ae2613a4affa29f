#pragma once

#include "formats/fieldtype.h"
#include "store/objectcounters.h"

inline const QString ProjectTextFile = QStringLiteral("project.txt");
// The character that shows a control character: U+240A for a line feed.
inline constexpr char16_t ControlPictures = 0x2400;
// A quote inside a quoted word.
inline constexpr char16_t QuoteInWord = 0x2033;

// The rows of a project text as they are before anything is said of them. The reader starts from them and the writer
// leaves out what equals them, so a text says only what is special.
class TextDefaults
{
public:
    PageRecord page(const ProjectRecord &project);
    FieldRecord field(int page, const QString &type);
    // As the designer creates it: with what it takes from its field.
    ObjectRecord object(int page, ObjectKind kind, const FieldRecord *field);
    ImageListRecord imageList();
    ImageItemRecord imageItem(const ImageListRecord &list);

    // What was said in the end, so that the next numbers are free.
    void count(const PageRecord &page);
    void count(const FieldRecord &field);
    void count(const ObjectRecord &object) { objects.countObject(object); }
    void count(const ImageListRecord &list);

private:
    int nextPage = 1, nextPageOrder = 1;
    int nextField = 1, nextFieldOrder = 1; // of the current page
    int nextList = 1;
    ObjectCounters objects;
};

QSize pictureSize(const QByteArray &picture);  // 0 x 0 when it can't be read
int lineDirectionOf(const ObjectRecord &line); // by its box; a rising line has to be told

QString printedSample(const FieldRecord &field); // what its objects show before there are data
bool isLinesType(const QString &fieldType);      // Memo and Graphic keep their sample in FIELDVALUETEXT

#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QImage>
#include <QSize>

#include <memory>

// A picture as it was given. A JPEG keeps its data, which go into a PDF as they are; it is decoded when pixels are
// asked for. Copies share one content, and equal pictures are recognised, so each goes into a file once. Can be read
// by several threads.
class Picture
{
public:
    Picture() = default;
    explicit Picture(const QImage &image);

    // BMP, GIF (first picture), JPEG, PNG, and WMF drawn at 12 times its size; a clear refusal of what can't be read.
    static Result<Picture> fromBytes(const QByteArray &bytes);
    static Result<Picture> fromFile(const QString &path);
    // Of one that was refused, what can be read; the rest is white.
    static Picture fromDamaged(const QByteArray &bytes);
    // A file that a person chose for a project: BMP, GIF, JPEG, and WMF where it may be. The error is for a message
    // box.
    static Result<Picture> chosen(const QString &path, bool metafiles = true);

    bool isNull() const { return !content; }
    bool isDamaged() const; // or null
    QSize size() const;
    // Black and white in one bit (white is 1), anything else as RGB32; what was transparent is white.
    const QImage &image() const;
    QImage scaled(QSize size) const; // smoothly, as RGB32
    QByteArray jpeg() const;         // empty when it was no JPEG
    int jpegTurn() const; // by which its data stand upright, as QImageIOHandler names it: phones write photos as held
    bool isMonochrome() const;
    Picture turned(int degrees) const; // quarter turns, exact to the pixel

    // For a picture column: a photo as JPEG, also when it was turned, anything else as a bitmap of few bits.
    Result<QByteArray> stored() const;

    QByteArray fingerprint() const; // the same for equal pictures, from whatever files they came

private:
    struct Content;
    std::shared_ptr<const Content> content;
};

Result<QByteArray> bmpBytes(const QImage &image, int dpi = 0);
Result<QByteArray> gifBytes(const QImage &image); // the format knows no resolution

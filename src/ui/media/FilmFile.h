#pragma once

#include <QImage>
#include <QString>

#include <memory>
#include <optional>

/// A film or a recording that is open for reading. For one thread at a time.
class FilmFile {
public:
    /// Nothing for what is neither.
    static std::unique_ptr<FilmFile> open(const QString &file);
    virtual ~FilmFile() = default;

    /// Upright, in its own pixels; empty for a recording.
    virtual QSizeF size() const = 0;
    /// How far its pictures have to be turned clockwise for that, in degrees: telephones film as they are held.
    virtual int turn() const = 0;
    virtual std::optional<double> seconds() const = 0;
    /// A frame from about this second on, upright, scaled to fit into `box`. Null when there is none.
    virtual QImage frame(double second, const QSize &box) = 0;
};

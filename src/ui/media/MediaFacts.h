#pragma once

#include "base/Answer.h"
#include "ui/media/ShownFile.h"
#include "ui/media/SizeMemo.h"

#include <QHash>
#include <QObject>
#include <QStringList>
#include <QThreadPool>

#include <optional>

/// What is known of pictures, PDFs, films and recordings without showing them: their size, duration and pages.
///
/// Nobody waits for a file. What isn't known yet is looked up in the background, and `measured` tells when it is there;
/// most files answer at once all the same. Sizes are kept from one run to the next, so that a note's pictures have their
/// place before they come. A file that changes is measured again.
///
/// For the main thread.
class MediaFacts : public QObject {
    Q_OBJECT
public:
    static MediaFacts &shared();
    /// `memo`: the file that keeps the sizes.
    explicit MediaFacts(const QString &memo, QObject *parent = nullptr);
    ~MediaFacts() override;

    /// The natural size in logical pixels: of a picture, a film, or the first page of a PDF.
    std::optional<QSizeF> size(const QString &file);
    /// Whether the file, as it is now, has no picture to show: it is missing, broken, empty, locked, not what its name says,
    /// or a recording. False while that isn't known.
    bool isUnreadable(const QString &file);
    /// The seconds that a film or a recording lasts.
    std::optional<double> duration(const QString &file);
    /// The pages of a PDF.
    std::optional<int> pageCount(const QString &file);

    /// Looks these files up before they are asked for. Call it when a note is opened.
    void measure(const QStringList &files);
    /// The file's head was sound, but not its picture.
    void setUnreadable(const QString &file, const ShownFile::Version &version);

signals:
    /// The answers for this file are others now.
    void measured(const QString &file);

private:
    struct Known {
        ShownFile::Version version;
        ShownFile::Facts facts;
    };
    /// What is known of the file; of an earlier version of it while the present one is measured.
    const ShownFile::Facts *facts(const QString &file);
    Answer start(const QString &file, const ShownFile::Version &version);

    SizeMemo m_memo;
    QHash<QString, Known> m_known;
    QHash<QString, Answer> m_running;
    QThreadPool m_threads; // last: its threads end before the rest goes
};

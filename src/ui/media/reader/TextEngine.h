#pragma once

#include "core/notes/RecognisedLine.h"

#include <QImage>

#include <memory>
#include <stdexcept>

namespace tesseract {
class TessBaseAPI;
}

/// Reads Japanese and English text in pictures, whichever way up it stands.
class TextEngine {
public:
    /// The engine can't start here: nothing can be said about any picture.
    struct Missing : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    TextEngine();
    ~TextEngine();
    Q_DISABLE_COPY_MOVE(TextEngine)

    QList<RecognisedLine> read(const QImage &picture, int page = 0);

private:
    enum class Layout { Page, Scattered, Line };
    struct Reading {
        QList<RecognisedLine> lines;
        qsizetype letters = 0; ///< also of lines that are too unsure to be kept
        double sureness = 0;   ///< the sum of theirs, from 0 to 1 each
        double size = 0;       ///< in pixels, likewise
    };
    using Engine = std::unique_ptr<tesseract::TessBaseAPI>;
    static Engine start(const QStringList &languages);
    static Reading lines(Engine &engine, const QImage &picture, Layout layout, int page);
    static Reading fittingLines(Engine &engine, const QImage &picture, int page);
    QList<RecognisedLine> missedLines(const QImage &picture, const QList<RecognisedLine> &known, int page);
    Reading pageLines(const QImage &picture, int page);

    Engine m_japanese; ///< reads English, too, though not so well
    Engine m_english;  ///< started for the first page without Japanese
};

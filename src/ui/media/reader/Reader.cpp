#include "ui/media/reader/TextEngine.h"

#include "core/notes/WordReader.h"
#include "ui/media/PictureFile.h"

#include <QCoreApplication>
#include <QFile>

#include <poppler-qt6.h>

#include <csignal>
#include <cstdio>
#include <sys/prctl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

// vantu-reader FILE
//
// Reads the words in a picture or a PDF. A program of its own: a file that makes it crash costs only its own words, and it can be
// ended at any moment.

namespace {

/// Pixels of the longer side: small print can still be read.
constexpr int sharpness = 2400;
/// A long screenshot is as sharp as a page of its width.
constexpr double elongated = 2.5;
constexpr int elongatedWidth = 1400, elongatedLength = 8192;
/// Smaller ones hold no words.
constexpr QSize smallest(48, 24);

/// A page with fewer letters is a scan, perhaps with a page number.
constexpr qsizetype fewLetters = 10;
constexpr int mostScannedPages = 15;
/// A thick book. Its other pages can be read, but not searched.
constexpr qsizetype mostLetters = 1'000'000;

class File {
public:
    explicit File(const QString &path) : m_path(path) {}

    QList<RecognisedLine> read()
    {
        if (m_path.endsWith(u".pdf"_s, Qt::CaseInsensitive))
            readPdf();
        else
            readPicture();
        return m_lines;
    }

private:
    void readPicture()
    {
        const QSize size = PictureFile::pixels(m_path).value_or(QSize());
        const double longSide = std::max(size.width(), size.height()), shortSide = std::min(size.width(), size.height());
        const bool isElongated = longSide > elongated * shortSide;
        const double length = isElongated ? std::clamp(std::min<double>(shortSide, elongatedWidth) / shortSide * longSide, double(sharpness), double(elongatedLength)) : sharpness;
        const QSize box = size.boundedTo(size.scaled(int(length), int(length), Qt::KeepAspectRatio));
        const QImage picture = PictureFile::read(m_path, box);
        if (picture.width() >= smallest.width() && picture.height() >= smallest.height())
            m_lines = engine().read(picture);
    }

    void readPdf()
    {
        const auto document = Poppler::Document::load(m_path);
        if (!document || document->isLocked())
            return;
        document->setRenderHint(Poppler::Document::TextAntialiasing);
        qsizetype letters = 0;
        int scannedPages = 0;
        for (int number = 0; number < document->numPages() && letters < mostLetters; ++number) {
            const auto page = document->page(number);
            if (!page)
                continue;
            QList<RecognisedLine> lines = written(*page, number);
            if (count(lines) < fewLetters && scannedPages++ < mostScannedPages) {
                const double resolution = 72 * sharpness / std::max({page->pageSizeF().width(), page->pageSizeF().height(), 1.0});
                const QImage picture = page->renderToImage(resolution, resolution);
                if (const QList<RecognisedLine> seen = picture.isNull() ? QList<RecognisedLine>() : engine().read(picture, number); !seen.isEmpty())
                    lines = seen;
            }
            letters += count(lines);
            m_lines += lines;
        }
    }

    static qsizetype count(const QList<RecognisedLine> &lines)
    {
        qsizetype letters = 0;
        for (const RecognisedLine &line : lines)
            letters += line.text.size();
        return letters;
    }

    /// Many PDFs take ideographs for the signs of the radicals that look like them, which nobody types.
    static QString usual(char32_t letter)
    {
        const QString text = QString::fromUcs4(&letter, 1);
        return letter >= 0x2E80 && letter <= 0x2FDF ? text.normalized(QString::NormalizationForm_KC) : text;
    }

    /// What a PDF itself knows of its text.
    static QList<RecognisedLine> written(const Poppler::Page &page, int number)
    {
        const QSizeF size = page.pageSizeF();
        QList<RecognisedLine> lines;
        bool isNewLine = true;
        for (const auto &word : page.textList()) {
            if (std::exchange(isNewLine, !word->nextWord()))
                lines.append(RecognisedLine{number});
            const QList<uint> letters = word->text().toUcs4();
            for (qsizetype i = 0; i < letters.size(); ++i) {
                lines.last().append(usual(letters[i]), RecognisedLine::Box::of(word->charBoundingBox(int(i)), size));
            }
            if (word->hasSpaceAfter() && word->nextWord())
                lines.last().append(u" "_s, {});
        }
        return lines;
    }

    /// Started for the first file that needs it: most PDFs don't.
    TextEngine &engine()
    {
        if (!m_engine)
            m_engine = std::make_unique<TextEngine>();
        return *m_engine;
    }

    const QString m_path;
    std::unique_ptr<TextEngine> m_engine;
    QList<RecognisedLine> m_lines;
};

/// Nobody waits for it, and nothing else may suffer from it.
void stayInBackground()
{
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const bool isAwaited = qEnvironmentVariableIsSet("VANTU_READER_AWAITED"); // by the self-test
    [[maybe_unused]] const int priority = nice(isAwaited ? 0 : 19);
    QFile memory(u"/proc/self/oom_score_adj"_s); // the first to go where memory runs out
    if (memory.open(QIODevice::WriteOnly))
        memory.write("1000");
}

} // namespace

int main(int argc, char **argv)
{
    stayInBackground();
    QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() != 2 || !QFile(arguments[1]).open(QIODevice::ReadOnly))
        return WordReader::failed;
    try {
        const QByteArray lines = RecognisedLines::packed(File(arguments[1]).read());
        return fwrite(lines.constData(), 1, size_t(lines.size()), stdout) == size_t(lines.size()) && fflush(stdout) == 0 ? WordReader::read : WordReader::failed;
    } catch (const TextEngine::Missing &missing) {
        fprintf(stderr, "%s\n", missing.what());
        return WordReader::engineMissing;
    }
}

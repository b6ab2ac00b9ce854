#include "ui/media/reader/TextEngine.h"

#include "core/notes/SearchText.h"
#include "ui/media/reader/FlatPage.h"
#include "ui/media/reader/LetterPlaces.h"
#include "ui/media/reader/MissedLines.h"

#include <QPainter>

#include <tesseract/baseapi.h>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// The engine guesses badly what it isn't told.
constexpr int dotsPerInch = 150;
/// Below, it is more likely a pattern than a text; single signs in photographs mostly are.
constexpr double sureOnPages = 0.3, sureInPhotographs = 0.6;
/// Upright text is surer than this, on the whole.
constexpr double sureOfUpright = 0.7;
/// In degrees. Of lines that lean more, the engine may read the letters, but not say where they stand.
constexpr double nearlyLevel = 2;
/// In pixels. The engine has learned from small letters, and mistakes large ones.
constexpr double largeLetters = 50, rightLetters = 32;
/// In usual lines. What is higher may be a title.
constexpr double titleHeight = 1.25;
/// Whatever has more of them is a page.
constexpr qsizetype fewLetters = 150;
constexpr int smallPicture = 1200;

/// In steps of grey. Less isn't writing.
constexpr int leastContrast = 20;

struct Text {
    explicit Text(char *text) : utf8(text) {}
    QString string() const { return QString::fromUtf8(utf8.get()); }
    const std::unique_ptr<char[]> utf8;
};

/// Where a line runs in a picture. Along the line it is as if all lines ran to the right.
class Axis {
public:
    Axis(const tesseract::ResultIterator &word, const QImage &picture) : m_picture(picture)
    {
        tesseract::Orientation orientation;
        tesseract::WritingDirection writing;
        tesseract::TextlineOrder order;
        float slope = 0;
        word.Orientation(&orientation, &writing, &order, &slope);
        const int turns = int(orientation) + (writing == tesseract::WRITING_DIRECTION_TOP_TO_BOTTOM ? 1 : 0);
        m_direction = Direction(turns % 4);
    }

    int length() const { return isLevel() ? m_picture.width() : m_picture.height(); }
    int height() const { return isLevel() ? m_picture.height() : m_picture.width(); }
    QRectF alongLine(const QRectF &place) const
    {
        const QRectF turned = isLevel() ? place : QRectF(place.y(), place.x(), place.height(), place.width());
        return isForward() ? turned : QRectF(length() - turned.right(), turned.y(), turned.width(), turned.height());
    }
    QRectF inPicture(const QRectF &place) const
    {
        const QRectF turned = isForward() ? place : QRectF(length() - place.right(), place.y(), place.width(), place.height());
        return isLevel() ? turned : QRectF(turned.y(), turned.x(), turned.height(), turned.width());
    }
    uchar grey(int along, int across) const
    {
        const int x = isForward() ? along : length() - 1 - along;
        return isLevel() ? m_picture.constScanLine(across)[x] : m_picture.constScanLine(x)[across];
    }

private:
    enum class Direction { Right, Down, Left, Up };
    bool isLevel() const { return m_direction == Direction::Right || m_direction == Direction::Left; }
    bool isForward() const { return m_direction == Direction::Right || m_direction == Direction::Down; }

    const QImage &m_picture;
    Direction m_direction;
};

struct Word {
    QString text;
    QRectF place; ///< along the line
    bool isAfterSpace = false;
};

/// How much of the line's height is written on, for each pixel up to `end`; the first one is that at `start`.
void addInk(std::vector<float> &ink, int start, int end, const Axis &axis, const QRectF &word)
{
    const int top = int(word.top()), bottom = int(word.bottom());
    std::vector<uchar> around, greys; // the paper is what is above and below
    for (int x = int(word.left()); x < int(word.right()); ++x) {
        around.insert(around.end(), {axis.grey(x, std::max(0, top - 3)), axis.grey(x, std::min(axis.height() - 1, bottom + 2))});
        for (int y = top; y < bottom; ++y)
            greys.push_back(axis.grey(x, y));
    }
    const auto share = [](std::vector<uchar> &greys, double part) {
        const auto place = greys.begin() + int(part * double(greys.size()));
        std::ranges::nth_element(greys, place);
        return greys.empty() ? 0 : int(*place);
    };
    const int paper = share(around, 0.5), contrast = std::max({paper - share(greys, 0.02), share(greys, 0.98) - paper, leastContrast});
    for (int x = start + int(ink.size()); x < end; ++x) {
        int written = 0;
        for (int y = top; y < bottom; ++y)
            written += 2 * std::abs(axis.grey(x, y) - paper) > contrast;
        ink.push_back(float(written) / float(std::max(1, bottom - top)));
    }
}

bool isWide(QChar letter) { return letter.unicode() >= 0x2E80; }

/// The engine knows words better than letters, but both only roughly.
QList<LetterPlaces::Letter> letters(const QList<Word> &words, const Axis &axis)
{
    QList<LetterPlaces::Letter> letters;
    QList<double> heights;
    for (const Word &word : words) {
        const double width = word.place.width() / double(word.text.size());
        for (qsizetype at = 0; at < word.text.size(); ++at) {
            const double start = word.place.left() + double(at) * width;
            letters.append({start, start + width, isWide(word.text[at]), at == 0 && word.isAfterSpace && !letters.isEmpty()});
            heights.append(word.place.height());
        }
    }
    if (std::ranges::none_of(letters, &LetterPlaces::Letter::isWide))
        return letters;
    const auto height = heights.begin() + heights.size() / 4; // some words are taken for much higher than they are
    std::ranges::nth_element(heights, height);
    const int start = std::max(0, int(letters.first().start - *height / 2)), end = std::min(axis.length(), int(letters.last().end + *height / 2));
    std::vector<float> ink;
    for (qsizetype i = 0; i < words.size(); ++i)
        addInk(ink, start, i + 1 < words.size() ? int(words[i + 1].place.left()) : end, axis, words[i].place);
    const auto move = [&letters](int by) {
        for (LetterPlaces::Letter &letter : letters) {
            letter.start += by;
            letter.end += by;
        }
    };
    move(-start);
    LetterPlaces::fit(letters, ink, *height);
    move(start);
    return letters;
}

/// Reads the line that the iterator stands on, and leaves it at the next one. False after the last.
bool readLine(tesseract::ResultIterator &word, const QImage &picture, RecognisedLine &line)
{
    const Axis axis(word, picture);
    const QString spaced = Text(word.GetUTF8Text(tesseract::RIL_TEXTLINE)).string(); // only this one knows the spaces
    QList<Word> words;
    qsizetype end = 0;
    bool isLast = false, isMore = true;
    while (isMore && !isLast) {
        const QString text = Text(word.GetUTF8Text(tesseract::RIL_WORD)).string().trimmed();
        const qsizetype at = spaced.indexOf(text, end);
        int left = 0, top = 0, right = 0, bottom = 0;
        word.BoundingBox(tesseract::RIL_WORD, &left, &top, &right, &bottom);
        const QRectF place = axis.alongLine(QRectF(QPointF(left, top), QPointF(right, bottom)));
        if (!words.isEmpty() && place.left() > words.last().place.left()) // some words claim letters of the next ones, too
            words.last().place.setRight(std::min(words.last().place.right(), place.left()));
        words.append({text, place, at > end});
        end = std::max(end, at + text.size());
        isLast = word.IsAtFinalElement(tesseract::RIL_TEXTLINE, tesseract::RIL_WORD);
        isMore = word.Next(tesseract::RIL_WORD);
    }
    const QList<LetterPlaces::Letter> letters = ::letters(words, axis);
    auto letter = letters.begin();
    for (const Word &word : std::as_const(words)) {
        if (word.isAfterSpace && !line.text.isEmpty())
            line.append(u" "_s, {});
        for (const QChar unit : word.text) {
            const QRectF place(letter->start, word.place.top(), letter->end - letter->start, word.place.height());
            line.append(unit, RecognisedLine::Box::of(axis.inPicture(place), picture.size()));
            ++letter;
        }
    }
    return isMore;
}

/// Letters may stand on nothing.
QImage grey(const QImage &picture)
{
    if (!picture.hasAlphaChannel())
        return picture.convertToFormat(QImage::Format_Grayscale8);
    QImage onPaper(picture.size(), QImage::Format_RGB32);
    onPaper.fill(Qt::white);
    QPainter(&onPaper).drawImage(0, 0, picture);
    return onPaper.convertToFormat(QImage::Format_Grayscale8);
}

QRectF frame(const RecognisedLine &line)
{
    QRectF frame;
    for (const RecognisedLine::Box &box : line.boxes) {
        if (!box.isEmpty())
            frame |= QRectF(QPointF(box.left, box.top), QPointF(box.right, box.bottom));
    }
    return frame;
}

/// Leads the places in a picture that was turned around its centre back to where they were.
void turnBack(QList<RecognisedLine> &lines, double degrees, const QSizeF &picture)
{
    const QPointF centre(picture.width() / 2, picture.height() / 2);
    const QTransform back = QTransform::fromTranslate(-centre.x(), -centre.y()) * QTransform().rotate(-degrees) * QTransform::fromTranslate(centre.x(), centre.y());
    for (RecognisedLine &line : lines) {
        for (RecognisedLine::Box &box : line.boxes) {
            if (!box.isEmpty())
                box = RecognisedLine::Box::of(back.mapRect(box.rect(picture)), picture);
        }
    }
}

bool hasJapanese(const QList<RecognisedLine> &lines)
{
    return std::ranges::any_of(lines, [](const RecognisedLine &line) {
        return std::ranges::any_of(line.text, [](QChar unit) { return SearchText::isJapanese(unit.unicode()); });
    });
}

} // namespace

// With English beside them, it would take Japanese words in mixed lines for English ones.
TextEngine::TextEngine() : m_japanese(start({u"jpn"_s, u"jpn_vert"_s})) {}
TextEngine::~TextEngine() = default;

TextEngine::Engine TextEngine::start(const QStringList &languages)
{
    auto engine = std::make_unique<tesseract::TessBaseAPI>();
    std::vector<std::string> loaded;
    if (engine->Init(nullptr, languages.join(u'+').toLatin1(), tesseract::OEM_LSTM_ONLY) == 0)
        engine->GetLoadedLanguagesAsVector(&loaded);
    // It is content with a part of them.
    for (const QString &language : languages) {
        if (std::ranges::find(loaded, language.toStdString()) == loaded.end())
            throw Missing("Text recognition lacks the language " + language.toStdString());
    }
    engine->SetVariable("preserve_interword_spaces", "1"); // else there is one between any two Japanese letters
    return engine;
}

TextEngine::Reading TextEngine::lines(Engine &engine, const QImage &picture, Layout layout, int page)
{
    const QImage grey = ::grey(picture);
    engine->SetPageSegMode(layout == Layout::Page ? tesseract::PSM_AUTO_OSD : layout == Layout::Line ? tesseract::PSM_RAW_LINE : tesseract::PSM_SPARSE_TEXT);
    engine->SetImage(grey.constBits(), grey.width(), grey.height(), 1, int(grey.bytesPerLine()));
    engine->SetSourceResolution(dotsPerInch);
    Reading reading;
    if (engine->Recognize(nullptr) != 0)
        return reading;
    const std::unique_ptr<tesseract::ResultIterator> word(engine->GetIterator());
    for (bool isLeft = word && !word->Empty(tesseract::RIL_WORD); isLeft;) {
        const double sure = word->Confidence(tesseract::RIL_TEXTLINE) / 100.0;
        RecognisedLine line{page};
        isLeft = readLine(*word, grey, line);
        if (line.text.trimmed().isEmpty())
            continue;
        reading.letters += line.text.size();
        reading.sureness += sure * double(line.text.size());
        const QRectF place = frame(line);
        reading.size += std::min(place.width() * grey.width(), place.height() * grey.height()) / 65535 * double(line.text.size());
        if (layout == Layout::Page ? sure >= sureOnPages : sure >= sureInPhotographs && line.text.size() > 1)
            reading.lines.append(line);
    }
    return reading;
}

/// In the size that the engine reads best.
TextEngine::Reading TextEngine::fittingLines(Engine &engine, const QImage &picture, int page)
{
    const Reading reading = lines(engine, picture, Layout::Page, page);
    if (reading.size <= largeLetters * double(reading.letters))
        return reading;
    const QSize size = picture.size() * (rightLetters * double(reading.letters) / reading.size);
    const Reading small = lines(engine, picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), Layout::Page, page);
    return small.sureness > reading.sureness ? small : reading;
}

TextEngine::Reading TextEngine::pageLines(const QImage &picture, int page)
{
    Reading best;
    const auto attempt = [&](const QImage &other, double turn) {
        Reading reading = fittingLines(m_japanese, other, page);
        turnBack(reading.lines, turn, picture.size());
        if (reading.sureness > best.sureness)
            best = reading;
    };
    const FlatPage flat = FlatPage::make(picture);
    const bool isAslant = std::abs(flat.turn) > nearlyLevel;
    isAslant ? attempt(flat.picture, flat.turn) : attempt(picture, 0);
    if (best.sureness <= sureOfUpright * double(best.letters)) // also when there are none
        isAslant ? attempt(picture, 0) : attempt(flat.picture, flat.turn);
    // The engine turns a page by itself when it sees how it stands. Upside down it doesn't always.
    if (best.sureness < sureOfUpright * double(best.letters))
        attempt(picture.mirrored(true, true), 180);
    if (best.letters > 0 && !hasJapanese(best.lines)) {
        if (!m_english)
            m_english = start({u"eng"_s});
        if (const Reading english = fittingLines(m_english, picture, page); english.sureness > best.sureness)
            best = english;
    }
    return best;
}

/// The engine takes some titles, far larger than all else on their page, for pictures, or mistakes their letters. One by one,
/// and smaller, it reads them.
QList<RecognisedLine> TextEngine::missedLines(const QImage &picture, const QList<RecognisedLine> &known, int page)
{
    const QTransform toPixels = QTransform::fromScale(picture.width() / 65535.0, picture.height() / 65535.0);
    QList<QRect> read;
    for (const RecognisedLine &line : known) {
        if (line.text.size() > 1) // else it may be a part of one
            read.append(toPixels.mapRect(frame(line)).toAlignedRect());
    }
    std::ranges::sort(read, {}, &QRect::height);
    const int usual = read.isEmpty() ? 0 : read[read.size() / 2].height();
    const auto title = std::ranges::find_if(read, [usual](const QRect &line) { return line.height() > titleHeight * usual; });
    const QList<QRect> titles(title, read.end());
    read.removeIf([&titles](const QRect &line) { // parts of a letter may have been taken for a line beside the others
        return std::ranges::any_of(titles, [&line](const QRect &title) { return title.adjusted(-title.height(), 0, title.height(), 0).intersects(line); });
    });
    QList<RecognisedLine> missed;
    for (const QRect &place : ::missedLines(picture, read)) {
        const int margin = place.height() / 7; // with more around it, it looks for further lines
        const QRect around = place.adjusted(-margin, -margin, margin, margin) & picture.rect();
        const QImage part = picture.copy(around).scaledToHeight(int(rightLetters * around.height() / place.height()), Qt::SmoothTransformation);
        for (RecognisedLine line : lines(m_japanese, part, Layout::Line, page).lines) {
            for (RecognisedLine::Box &box : line.boxes) {
                if (!box.isEmpty())
                    box = RecognisedLine::Box::of(box.rect(around.size()).translated(around.topLeft()), picture.size());
            }
            if (std::ranges::find(known, line.text, &RecognisedLine::text) == known.end())
                missed.append(line);
        }
    }
    return missed;
}

QList<RecognisedLine> TextEngine::read(const QImage &picture, int page)
{
    const Reading reading = pageLines(picture, page);
    if (reading.letters >= fewLetters)
        return reading.lines + missedLines(picture, reading.lines, page);
    // A photograph isn't laid out like a page. What is written somewhere in it is mostly large, and found when it isn't any more.
    const QSize size = picture.size().boundedTo(picture.size().scaled(smallPicture, smallPicture, Qt::KeepAspectRatio));
    QList<RecognisedLine> all = reading.lines;
    for (const RecognisedLine &line : lines(m_japanese, picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), Layout::Scattered, page).lines) {
        if (std::ranges::none_of(reading.lines, [place = frame(line)](const RecognisedLine &known) { return frame(known).intersects(place); }))
            all.append(line);
    }
    return all + missedLines(picture, all, page);
}

#include "ui/media/reader/TextEngine.h"

#include "base/Characters.h"
#include "core/notes/SearchText.h"
#include "ui/media/reader/FlatPage.h"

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
/// Whatever has more of them is a page.
constexpr qsizetype fewLetters = 150;
constexpr int smallPicture = 1200;

struct Text {
    explicit Text(char *text) : utf8(text) {}
    QString string() const { return QString::fromUtf8(utf8.get()); }
    const std::unique_ptr<char[]> utf8;
};

enum class Direction { Right, Down, Left, Up };

Direction direction(const tesseract::ResultIterator &word)
{
    tesseract::Orientation orientation;
    tesseract::WritingDirection writing;
    tesseract::TextlineOrder order;
    float slope = 0;
    word.Orientation(&orientation, &writing, &order, &slope);
    const int turns = int(orientation) + (writing == tesseract::WRITING_DIRECTION_TOP_TO_BOTTOM ? 1 : 0);
    return Direction(turns % 4);
}

/// Of the letter's place in a word. The engine knows that of words exactly, that of letters only in upright lines, and there
/// badly; but Japanese words are short for it, and their letters equally wide.
QRectF part(const QRectF &word, Direction direction, qreal start, qreal end)
{
    const qreal width = word.width(), height = word.height();
    switch (direction) {
    case Direction::Right: return {word.left() + start * width, word.top(), (end - start) * width, height};
    case Direction::Down: return {word.left(), word.top() + start * height, width, (end - start) * height};
    case Direction::Left: return {word.right() - end * width, word.top(), (end - start) * width, height};
    case Direction::Up: return {word.left(), word.bottom() - end * height, width, (end - start) * height};
    }
    return word;
}

struct Word {
    QString text;
    QRectF place;
    bool isAfterSpace = false;
};

/// Some words claim letters of the next ones, too.
void cutAt(QRectF &word, const QRectF &next, Direction direction)
{
    if (direction == Direction::Right && next.left() > word.left())
        word.setRight(std::min(word.right(), next.left()));
    else if (direction == Direction::Down && next.top() > word.top())
        word.setBottom(std::min(word.bottom(), next.top()));
    else if (direction == Direction::Left && next.right() < word.right())
        word.setLeft(std::max(word.left(), next.right()));
    else if (direction == Direction::Up && next.bottom() < word.bottom())
        word.setTop(std::max(word.top(), next.bottom()));
}

void appendWord(RecognisedLine &line, const Word &word, Direction direction, const QSize &picture)
{
    if (word.isAfterSpace && !line.text.isEmpty())
        line.append(u" "_s, {});
    const qreal length = qreal(word.text.size());
    for (qsizetype at = 0; at < word.text.size();) {
        const qsizetype next = Characters::next(word.text, at);
        line.append(word.text.sliced(at, next - at), RecognisedLine::Box::of(part(word.place, direction, at / length, next / length), picture));
        at = next;
    }
}

/// Reads the line that the iterator stands on, and leaves it at the next one. False after the last.
bool readLine(tesseract::ResultIterator &word, const QSize &picture, RecognisedLine &line)
{
    const Direction direction = ::direction(word);
    const QString spaced = Text(word.GetUTF8Text(tesseract::RIL_TEXTLINE)).string(); // only this one knows the spaces
    QList<Word> words;
    qsizetype end = 0;
    bool isLast = false, isMore = true;
    while (isMore && !isLast) {
        const QString text = Text(word.GetUTF8Text(tesseract::RIL_WORD)).string().trimmed();
        const qsizetype at = spaced.indexOf(text, end);
        int left = 0, top = 0, right = 0, bottom = 0;
        word.BoundingBox(tesseract::RIL_WORD, &left, &top, &right, &bottom);
        words.append({text, QRectF(QPointF(left, top), QPointF(right, bottom)), at > end});
        end = std::max(end, at + text.size());
        isLast = word.IsAtFinalElement(tesseract::RIL_TEXTLINE, tesseract::RIL_WORD);
        isMore = word.Next(tesseract::RIL_WORD);
    }
    for (qsizetype i = 0; i < words.size(); ++i) {
        if (i + 1 < words.size())
            cutAt(words[i].place, words[i + 1].place, direction);
        appendWord(line, words[i], direction, picture);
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
    engine->SetPageSegMode(layout == Layout::Page ? tesseract::PSM_AUTO_OSD : tesseract::PSM_SPARSE_TEXT);
    engine->SetImage(grey.constBits(), grey.width(), grey.height(), 1, int(grey.bytesPerLine()));
    engine->SetSourceResolution(dotsPerInch);
    Reading reading;
    if (engine->Recognize(nullptr) != 0)
        return reading;
    const std::unique_ptr<tesseract::ResultIterator> word(engine->GetIterator());
    for (bool isLeft = word && !word->Empty(tesseract::RIL_WORD); isLeft;) {
        const double sure = word->Confidence(tesseract::RIL_TEXTLINE) / 100.0;
        RecognisedLine line{page};
        isLeft = readLine(*word, grey.size(), line);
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

QList<RecognisedLine> TextEngine::read(const QImage &picture, int page)
{
    const Reading reading = pageLines(picture, page);
    if (reading.letters >= fewLetters)
        return reading.lines;
    // A photograph isn't laid out like a page. What is written somewhere in it is mostly large, and found when it isn't any more.
    const QSize size = picture.size().boundedTo(picture.size().scaled(smallPicture, smallPicture, Qt::KeepAspectRatio));
    QList<RecognisedLine> all = reading.lines;
    for (const RecognisedLine &line : lines(m_japanese, picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), Layout::Scattered, page).lines) {
        if (std::ranges::none_of(reading.lines, [place = frame(line)](const RecognisedLine &known) { return frame(known).intersects(place); }))
            all.append(line);
    }
    return all;
}

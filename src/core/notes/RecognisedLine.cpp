#include "core/notes/RecognisedLine.h"

#include "base/Characters.h"
#include "core/notes/SearchHits.h"

#include <QDataStream>
#include <QIODevice>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// In a searched text.
constexpr qsizetype longestText = 20'000;
/// On one page; nobody steps through more.
constexpr qsizetype mostHits = 500;
/// Of the page's height: what differs by more is on another line.
constexpr qreal sameLine = 0.015;

/// Whether a word goes on in the next line behind a hyphen.
bool isDivided(QStringView line, QStringView next)
{
    return line.size() > 1 && u"-\u00AD\u2010"_s.contains(line.back()) && line[line.size() - 2].isLetter() && !next.isEmpty() && next[0].isLetterOrNumber();
}

/// Words that are divided at the end of a line stand whole there, as people look for them.
QList<RecognisedLine> withWholeWords(QList<RecognisedLine> lines)
{
    for (qsizetype index = 0; index + 1 < lines.size(); ++index) {
        RecognisedLine &line = lines[index];
        RecognisedLine &next = lines[index + 1];
        if (line.page != next.page || !isDivided(line.text, next.text))
            continue;
        const qsizetype length = std::ranges::find_if(std::as_const(next.text), [](QChar unit) { return unit.isSpace(); }) - next.text.cbegin();
        const qsizetype hyphen = next.text[0].isLower() ? 1 : 0; // that of "Meier-Huber" is its own
        line.text = line.text.chopped(hyphen) + next.text.first(length);
        line.boxes = line.boxes.first(line.boxes.size() - hyphen) + next.boxes.first(length);
        next.text.remove(0, length);
        next.boxes.remove(0, length);
    }
    return lines;
}

/// The lines of one page as one text, since words go on from line to line.
struct Page {
    int number = 0;
    QString text;
    QList<RecognisedLine::Box> boxes;

    void append(const RecognisedLine &line)
    {
        text += line.text + u'\n';
        boxes += line.boxes;
        boxes.append(RecognisedLine::Box());
    }
};

/// Words that are read twice have one mark.
void appendOnce(QList<HitBox> &hits, const HitBox &hit)
{
    const auto area = [](const QRectF &rect) { return rect.width() * rect.height(); };
    const QRectF &place = hit.normalizedRect;
    const bool isKnown = std::ranges::any_of(hits, [&](const HitBox &other) {
        const QRectF &known = other.normalizedRect;
        return area(place & known) > 0.5 * std::min(area(place), area(known));
    });
    if (area(place) > 0 && !isKnown)
        hits.append(hit);
}

/// Whether a letter stands in the row of what is marked, or in the column of the letter before it: text may run down, too, and is read
/// as a line for each letter then. Else it begins another line.
bool goesOn(const QRectF &marked, const QRectF &before, const QRectF &letter)
{
    return (letter.top() < marked.bottom() && marked.top() < letter.bottom()) || (letter.left() < before.right() && before.left() < letter.right());
}

QList<HitBox> hitsOn(const Page &page, const QStringList &terms)
{
    QList<HitBox> hits;
    for (const TextRange range : SearchText::ranges(terms, page.text, 0, mostHits, true)) {
        QRectF place, before; // on one line
        for (const RecognisedLine::Box &box : page.boxes.sliced(range.location, range.length)) {
            if (box.isEmpty())
                continue;
            const QRectF letter = box.rect({1, 1});
            if (!place.isNull() && !goesOn(place, before, letter))
                appendOnce(hits, {page.number, std::exchange(place, QRectF())});
            place |= letter;
            before = letter;
        }
        appendOnce(hits, {page.number, place});
    }
    // By height first, then each line by itself: what is nearly as high as its neighbour isn't as high as everything near that one.
    std::ranges::sort(hits, {}, [](const HitBox &hit) { return hit.normalizedRect.center().y(); });
    for (auto line = hits.begin(); line != hits.end();) {
        const qreal height = line->normalizedRect.center().y();
        const auto next = std::find_if(line, hits.end(), [&](const HitBox &hit) { return hit.normalizedRect.center().y() - height > sameLine; });
        std::ranges::sort(line, next, {}, [](const HitBox &hit) { return hit.normalizedRect.left(); });
        line = next;
    }
    return hits;
}

} // namespace

RecognisedLine::Box RecognisedLine::Box::of(const QRectF &rect, const QSizeF &page)
{
    const auto part = [](qreal place, qreal whole) { return quint16(std::clamp(place / whole, 0.0, 1.0) * 65535); };
    return {part(rect.left(), page.width()), part(rect.top(), page.height()), part(rect.right(), page.width()), part(rect.bottom(), page.height())};
}

QRectF RecognisedLine::Box::rect(const QSizeF &page) const
{
    const qreal width = page.width() / 65535, height = page.height() / 65535;
    return QRectF(QPointF(left * width, top * height), QPointF(right * width, bottom * height));
}

void RecognisedLine::append(const QString &letters, const Box &box)
{
    text += letters;
    boxes.insert(boxes.size(), letters.size(), box);
}

QByteArray RecognisedLines::packed(const QList<RecognisedLine> &lines)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_4);
    stream << lines.size();
    for (const RecognisedLine &line : lines) {
        stream << line.page << line.text;
        for (const RecognisedLine::Box &box : line.boxes)
            stream << box.left << box.top << box.right << box.bottom;
    }
    return qCompress(bytes);
}

std::optional<QList<RecognisedLine>> RecognisedLines::unpacked(const QByteArray &packed)
{
    if (packed.isEmpty())
        return {};
    const QByteArray bytes = qUncompress(packed);
    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_6_4);
    qsizetype count = 0;
    stream >> count;
    QList<RecognisedLine> lines;
    while (stream.status() == QDataStream::Ok && lines.size() < count) {
        RecognisedLine line;
        stream >> line.page >> line.text;
        line.boxes.resize(line.text.size());
        for (RecognisedLine::Box &box : line.boxes)
            stream >> box.left >> box.top >> box.right >> box.bottom;
        lines.append(line);
    }
    return stream.status() == QDataStream::Ok ? std::optional(lines) : std::nullopt;
}

QString RecognisedLines::text(const QList<RecognisedLine> &lines)
{
    QString text;
    for (const RecognisedLine &line : withWholeWords(lines)) {
        if (!text.isEmpty())
            text += u'\n';
        text += line.text;
        if (text.size() > longestText)
            return text.first(Characters::range(text, longestText).location);
    }
    return text;
}

QList<HitBox> RecognisedLines::hits(const QList<RecognisedLine> &given, const QStringList &terms)
{
    const QList<RecognisedLine> lines = withWholeWords(given);
    QList<HitBox> hits;
    for (auto line = lines.begin(); line != lines.end();) {
        Page page{line->page};
        for (; line != lines.end() && line->page == page.number; ++line)
            page.append(*line);
        hits += hitsOn(page, terms);
    }
    return hits;
}

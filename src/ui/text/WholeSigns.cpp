#include "ui/text/WholeSigns.h"

#include "base/TextRange.h"

#include <QGlyphRun>
#include <QHash>
#include <QRawFont>

#include <algorithm>
#include <cmath>

namespace {

constexpr QChar keycap = u'\u20e3';
constexpr QChar colourSelector = u'\ufe0f';
/// Without ink and width, and part of the character before it. In a keycap, the font of the emoji passes over it, but not over the
/// sign that asks for colours.
constexpr QChar joiner = u'\u200d';

/// Of a letter with its accents, to choose a face by. Any number of them can stand on one letter.
constexpr qsizetype mostUnits = 16;

bool isAccent(QChar unit) { return unit >= u'\u0300' && unit <= u'\u036f'; }

/// The next letter with accents behind it, from an offset on; empty when there is none.
TextRange accentedLetter(QStringView text, qsizetype from)
{
    const auto accent = std::find_if(text.begin() + std::max<qsizetype>(from, 1), text.end(), isAccent);
    if (accent == text.end())
        return {};
    const qsizetype at = accent - text.begin();
    const bool isPair = at > 1 && text[at - 1].isLowSurrogate() && text[at - 2].isHighSurrogate();
    return TextRange::between(at - (isPair ? 2 : 1), std::find_if_not(accent, text.end(), isAccent) - text.begin());
}

QTextLayout::FormatRange format(TextRange range, const QFont &font)
{
    QTextCharFormat format;
    format.setFont(font);
    return {int(range.location), int(range.length), format};
}

/// Whether a face has a letter and its accents, and puts them upon it: Japanese ones have some accents that stand beside any letter.
bool hasWhole(QFont face, const QString &family, const QString &sign)
{
    static QHash<std::pair<QString, QString>, bool> known;
    if (const auto found = known.constFind({family, sign}); found != known.constEnd())
        return *found;
    if (known.size() > 1000)
        known.clear();
    face.setFamilies({family});
    face.setStyleStrategy(QFont::NoFontMerging);
    QTextLayout layout(sign, face);
    layout.beginLayout();
    layout.createLine();
    layout.endLayout();
    bool isWhole = true;
    QRectF letter;
    for (const QGlyphRun &run : layout.glyphRuns()) {
        const QList<quint32> glyphs = run.glyphIndexes();
        const QList<QPointF> places = run.positions();
        for (qsizetype i = 0; i < glyphs.size(); ++i) {
            const QRectF ink = run.rawFont().boundingRect(glyphs[i]).translated(places[i]);
            if (letter.isNull())
                letter = ink;
            isWhole &= glyphs[i] != 0 && std::abs(ink.center().x() - letter.center().x()) <= letter.width() / 4;
        }
    }
    return *known.insert({family, sign}, isWhole);
}

/// The first face of a font that has all of a sign; nothing where that is the one that is used anyway.
std::optional<QFont> faceWith(const QString &sign, const QFont &font)
{
    const QStringList families = font.families();
    for (qsizetype i = 0; i < families.size(); ++i) {
        if (!hasWhole(font, families[i], sign))
            continue;
        QFont face = font;
        face.setFamilies(families.sliced(i));
        return i == 0 ? std::nullopt : std::optional(face);
    }
    return {};
}

} // namespace

QString WholeSigns::composed(QString text)
{
    for (TextRange sign = accentedLetter(text, 0); !sign.isEmpty(); sign = accentedLetter(text, sign.end())) {
        const QString whole = text.sliced(sign.location, sign.length).normalized(QString::NormalizationForm_C);
        text.replace(sign.location, sign.length, whole);
        sign.length = whole.size();
    }
    return text;
}

QString WholeSigns::joined(QString text)
{
    for (TextRange sign = accentedLetter(text, 0); !sign.isEmpty(); sign = accentedLetter(text, sign.end())) {
        const QString whole = text.sliced(sign.location, sign.length).normalized(QString::NormalizationForm_C);
        if (whole.size() == 1)
            text.replace(sign.location, sign.length, whole.leftJustified(sign.length, joiner));
    }
    for (qsizetype at = text.indexOf(keycap); at >= 0; at = text.indexOf(keycap, at + 1)) {
        if (at > 1 && text[at - 1] == colourSelector)
            text[at - 1] = joiner;
    }
    return text;
}

QList<QTextLayout::FormatRange> WholeSigns::fonts(QStringView joined, const QFont &font, qsizetype start)
{
    QList<QTextLayout::FormatRange> fonts;
    for (TextRange sign = accentedLetter(joined, 0); !sign.isEmpty(); sign = accentedLetter(joined, sign.end())) {
        if (const auto face = faceWith(joined.sliced(sign.location, std::min(sign.length, mostUnits)).toString(), font))
            fonts.append(format(sign.shifted(start), *face));
    }
    // Other fonts have the digit, and nothing to put around it.
    const QStringList emoji = joined.contains(keycap) ? font.families().filter(QLatin1StringView("Emoji")) : QStringList();
    for (qsizetype at = emoji.isEmpty() ? -1 : joined.indexOf(keycap); at >= 0; at = joined.indexOf(keycap, at + 1)) {
        const qsizetype digit = at > 1 && joined[at - 1] == joiner ? at - 2 : at - 1;
        if (digit < 0 || !QStringView(u"0123456789#*").contains(joined[digit]))
            continue;
        QFont face = font;
        face.setFamilies(emoji);
        face.setStyleStrategy(QFont::PreferDefault);
        fonts.append(format(TextRange::between(digit, at + 1).shifted(start), face));
    }
    return fonts;
}

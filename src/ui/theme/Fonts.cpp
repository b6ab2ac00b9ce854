/*
 * Chooses font families by face and interface language, keeps the finished fonts in a shared
 * table, and measures text. A request is rounded to whole pixels and looked up; only a new
 * combination of face, size and weight builds its family list. The order within a list matters,
 * since Qt takes each character from the first family that has it.
 */
#include "ui/theme/Fonts.h"

#include "base/AppIdentity.h"
#include "ui/text/TextMeasure.h"

#include <QFontDatabase>
#include <QGlyphRun>
#include <QMutex>
#include <QRawFont>
#include <QTextLayout>

#include <cmath>
#include <map>

using namespace Qt::StringLiterals;

namespace {

/// How the families of the Noto faces for Chinese, Japanese and Korean end.
QString region()
{
    const QString language = AppIdentity::preferredLanguage();
    // Must come before the test for "zh", which matches "zh-Hant" too and would give the
    // simplified face. Languages other than Chinese and Korean get JP.
    if (language.startsWith("zh-Hant"_L1))
        return u"TC"_s;
    if (language.startsWith("zh"_L1))
        return u"SC"_s;
    return language.startsWith("ko"_L1) ? u"KR"_s : u"JP"_s;
}

/// Ahead of fonts whose emoji are black and white and fall apart where several signs make one; behind those with digits,
/// which it has too.
const QString emoji = u"Noto Color Emoji"_s;

QStringList families(Fonts::Face face)
{
    switch (face) {
    case Fonts::Face::Serif:
        // The Japanese face stands in for kanji that a Chinese one lacks.
        return {u"Noto Serif CJK "_s + region(), u"Noto Serif CJK JP"_s, u"Noto Serif"_s, emoji, u"DejaVu Serif"_s};
    case Fonts::Face::Mono:
        return {u"Noto Sans Mono CJK "_s + region(), u"Noto Sans Mono"_s, emoji, u"DejaVu Sans Mono"_s,
                QFontDatabase::systemFont(QFontDatabase::FixedFont).family()};
    case Fonts::Face::Code:
        // Unlike Mono, Code puts the Latin faces before the CJK one, so letters and digits come
        // from those.
        return {u"Noto Sans Mono"_s, u"DejaVu Sans Mono"_s, u"Noto Sans Mono CJK "_s + region(), emoji,
                QFontDatabase::systemFont(QFontDatabase::FixedFont).family()};
    case Fonts::Face::System:
        break;
    }
    return {u"Noto Sans CJK "_s + region(), u"Noto Sans"_s, emoji, QFontDatabase::systemFont(QFontDatabase::GeneralFont).family(),
            u"DejaVu Sans"_s};
}

QFont::StyleHint styleHint(Fonts::Face face)
{
    return face == Fonts::Face::Serif ? QFont::Serif : face == Fonts::Face::Mono || face == Fonts::Face::Code ? QFont::Monospace : QFont::SansSerif;
}

} // namespace

QFont Fonts::font(Face face, qreal size, QFont::Weight weight)
{
    static QMutex mutex;
    static std::map<std::tuple<Face, int, int>, QFont> fonts;

    // 13.5 becomes 14 and 0.3 becomes 1, as Qt refuses a pixel size of 0.
    const int pixels = std::max(1, int(std::lround(size)));
    const QMutexLocker lock(&mutex);
    const auto [entry, isNew] = fonts.try_emplace({face, pixels, int(weight)});
    QFont &font = entry->second;
    // The families are settled here for as long as the program runs: a font already in the table
    // doesn't follow a later change of language.
    if (isNew) {
        font.setFamilies(families(face));
        font.setStyleHint(styleHint(face));
        font.setPixelSize(pixels);
        font.setWeight(weight);
    }
    return font;
}

qreal Fonts::naturalLineHeight(const QFont &font)
{
    return TextMeasure::heights(font).lineHeight();
}

QRectF Fonts::inkBox(const QString &text, const QFont &font)
{
    QTextLayout layout(text, font);
    layout.beginLayout();
    // Glyph runs exist only for lines that have been laid out, so lines are made until none is
    // left.
    while (layout.createLine().isValid()) { }
    layout.endLayout();

    QRectF ink;
    for (const QGlyphRun &run : layout.glyphRuns()) {
        // The glyphs' positions are left out on purpose, so the boxes overlap at the origin. Each
        // run brings its own raw font, because a fallback family may have supplied its characters.
        for (quint32 glyph : run.glyphIndexes())
            ink |= run.rawFont().boundingRect(glyph);
    }
    if (!ink.isEmpty())
        return ink;
    const auto heights = TextMeasure::heights(font);
    // Ascent 12 and descent 4 give a box from -12 to 4, one font size wide.
    return {0, -heights.ascent, qreal(font.pixelSize()), heights.ascent + heights.descent};
}

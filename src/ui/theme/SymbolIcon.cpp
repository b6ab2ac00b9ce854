/*
 * Draws named symbols as filled vector paths, taken from the symbol font or built here. Painting
 * asks outline() for a path around the origin, made once for a name and then kept, and scales it
 * into the rectangle. Icons go through Engine, which holds only a name and a colour and asks for
 * the colour anew at each paint, so they need no rebuilding when the appearance changes. An
 * unknown name has an empty path, which paints nothing.
 */
#include "ui/theme/SymbolIcon.h"

#include "base/Symbols.h"

#include <QFontDatabase>
#include <QHash>
#include <QIconEngine>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>

#include <cmath>

namespace {

constexpr qreal outlineSize = 240;

const QRawFont &symbolFont()
{
    // Made on the first call and then kept. The font file is loaded only if no family of that name
    // is there yet.
    static const QRawFont font = [] {
        if (!QFontDatabase::hasFamily(Symbols::fontFamily.toString()))
            QFontDatabase::addApplicationFont(Symbols::fontFile.toString());
        QFont font(Symbols::fontFamily.toString());
        font.setPixelSize(int(outlineSize));
        font.setStyleStrategy(QFont::NoFontMerging);
        // Hinting would bend the outlines to the pixels of this one size, but they are drawn at
        // others.
        font.setHintingPreference(QFont::PreferNoHinting);
        return QRawFont::fromFont(font);
    }();
    return font;
}

/// A frame with its right column marked.
QPainterPath rightColumn()
{
    QPainterPath frame, inside, column;
    frame.addRoundedRect(QRectF(-95, -75, 190, 150), 26, 26);
    inside.addRoundedRect(QRectF(-77, -57, 154, 114), 10, 10);
    column.addRect(QRectF(22, -57, 55, 114));
    return frame.subtracted(inside).united(column.intersected(inside));
}

/// An exclamation mark in an octagon, as light as the signs beside it.
QPainterPath octagon()
{
    const auto shape = [](qreal radius) {
        QPolygonF corners;
        // Starting half a step in, at 22.5 degrees, makes the octagon stand on a flat side instead
        // of a corner.
        for (int corner = 0; corner < 8; ++corner)
            corners.append(QPointF(std::cos((corner + 0.5) * M_PI / 4), std::sin((corner + 0.5) * M_PI / 4)) * radius);
        QPainterPath path;
        path.addPolygon(corners);
        path.closeSubpath();
        return path;
    };
    QPainterPath mark;
    mark.addRect(QRectF(-10, -50, 20, 60));
    mark.addRect(QRectF(-10, 30, 20, 20));
    // Between flat sides the ring is (108 - 87) * cos 22.5°, about 19.4 wide, close to the 20 of
    // the mark.
    return shape(108).subtracted(shape(87)).united(mark);
}

/// What the font hasn't, or not in this form.
QPainterPath ownOutline(const QString &name)
{
    if (name == u"sidebar.right")
        return rightColumn();
    return name == u"exclamationmark.octagon" ? octagon() : QPainterPath();
}

/// The symbol's outline in a square of `outlineSize` around the origin. Filling it is sharper than drawing text, which
/// could only stand on whole pixels.
const QPainterPath &outline(const QString &name)
{
    // The returned reference points into this table, so use it before another name is added. Names
    // without a symbol are kept, too, as empty paths.
    static QHash<QString, QPainterPath> outlines;
    auto known = outlines.constFind(name);
    if (known == outlines.constEnd()) {
        const QRawFont &font = symbolFont();
        QPainterPath path = ownOutline(name);
        const auto glyphs = path.isEmpty() ? font.glyphIndexesForString(Symbols::glyph(name)) : QList<quint32>();
        // Glyph 0 is what a font gives for a sign it lacks.
        if (!glyphs.isEmpty() && glyphs.first() != 0) {
            path = font.pathForGlyph(glyphs.first());
            const qreal width = font.advancesForGlyphIndexes(glyphs.first(1)).first().x();
            // A glyph stands on its baseline, with y growing downwards. With ascent 200 and
            // descent 40 it spans -200 to 40, and moving it by 80 centres it at -120 to 120.
            path.translate(-width / 2, (font.ascent() - font.descent()) / 2);
        }
        known = outlines.insert(name, path);
    }
    return *known;
}

class Engine : public QIconEngine {
public:
    Engine(const QString &name, ThemedColor colour) : m_name(name), m_colour(colour) {}

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State) override
    {
        const QColor colour = mode == QIcon::Selected ? Palette::onSelectedContent()
            : mode == QIcon::Disabled ? m_colour.faded(0.45f)() : m_colour();
        SymbolIcon::paint(*painter, rect, m_name, colour);
    }

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        QPixmap pixmap(size);
        // A new pixmap starts with undefined pixels.
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        paint(&painter, pixmap.rect(), mode, state);
        return pixmap;
    }

    QIconEngine *clone() const override { return new Engine(*this); }
    bool isNull() override { return !SymbolIcon::exists(m_name); }

private:
    QString m_name;
    ThemedColor m_colour;
};

} // namespace

bool SymbolIcon::exists(const QString &name)
{
    return !outline(name).isEmpty();
}

void SymbolIcon::paint(QPainter &painter, const QRectF &rect, const QString &name, const QColor &colour)
{
    // The shorter side counts: 24 by 16 gives 16 / 240, so the outline's square becomes 16 wide.
    const qreal scale = std::min(rect.width(), rect.height()) / outlineSize;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(rect.center());
    painter.scale(scale, scale);
    painter.fillPath(outline(name), colour);
    painter.restore();
}

QIcon SymbolIcon::icon(const QString &name, ThemedColor colour)
{
    // QIcon takes over the engine and deletes it.
    return QIcon(new Engine(name, colour));
}

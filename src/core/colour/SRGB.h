#pragma once

#include <QString>

/// A colour of sRGB, always one of the 24-bit colours: two derivations that end on the same one are equal.
class SRGB {
public:
    constexpr SRGB() = default;
    /// Channels of 0...1, each quantised to 8 bits; what lies outside is clamped, what is no number is 0.
    SRGB(double red, double green, double blue);
    static SRGB fromHex(quint32 rrggbb);

    /// The most saturated colour within sRGB of this lightness and hue (degrees), up to the given chroma.
    static SRGB oklch(double lightness, double chroma, double hue);

    struct Lab {
        double l, a, b;
    };
    struct Lch {
        double l, c, h;
    };
    Lab oklab() const;
    Lch oklch() const;
    /// The colour of an OKLab value; channels out of sRGB are cut off.
    static SRGB fromOklab(Lab lab);

    double r() const { return m_r; }
    double g() const { return m_g; }
    double b() const { return m_b; }
    /// 0xRRGGBB
    quint32 hex() const;
    /// "#RRGGBB"
    QString code() const;
    /// Relative luminance as WCAG 2 defines it.
    double luminance() const;

    /// Channel by channel, `amount` (0...1) of the way to the other colour.
    SRGB mixed(SRGB other, double amount) const;

    friend bool operator==(SRGB, SRGB) = default;

private:
    double m_r = 0, m_g = 0, m_b = 0;
};

/// The contrast ratio of WCAG 2, 1 to 21, in either order.
double contrast(SRGB first, SRGB second);

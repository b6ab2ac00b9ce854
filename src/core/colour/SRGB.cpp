/*
 * Converts colours between 8-bit sRGB, linear light and Oklab, and measures their contrast. Every
 * colour passes through the one constructor that rounds its channels to steps of 1/255, so equal
 * hex codes mean equal channels, and the table of decoded values can be indexed by channel.
 * Colours from Oklch are first reduced in chroma until they fit sRGB, then encoded; the way back
 * starts from the rounded channels, so a round trip is only approximate.
 */
#include "core/colour/SRGB.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

struct Linear {
    double r, g, b;

    bool isInGamut() const
    {
        // The margin absorbs rounding errors of the matrix, which could otherwise put a colour on
        // the very edge of the gamut outside it and cost it chroma.
        const auto inside = [](double x) { return x >= -0.000001 && x <= 1.000001; };
        return inside(r) && inside(g) && inside(b);
    }
};

double quantised(double x)
{
    // Any comparison with NaN is false, so it takes the branch for negatives. 0.5 becomes 128/255,
    // as 127.5 rounds up.
    return x >= 0 ? std::round(std::min(x, 1.0) * 255) / 255 : 0; // not a number: 0
}

double decoded(double channel)
{
    return channel <= 0.04045 ? channel / 12.92 : std::pow((channel + 0.055) / 1.055, 2.4);
}

double encoded(double x)
{
    x = x >= 0 ? std::min(x, 1.0) : 0;
    return x <= 0.0031308 ? 12.92 * x : 1.055 * std::pow(x, 1 / 2.4) - 0.055;
}

/// `decoded` of the 256 values that a channel can have: the searches ask for it by the ten thousand.
double decodedChannel(double channel)
{
    static const auto table = [] {
        std::array<double, 256> values;
        for (int i = 0; i < 256; ++i)
            values[i] = decoded(i / 255.0);
        return values;
    }();
    // Holds only for quantised channels: these are whole multiples of 1/255, so rounding merely
    // removes floating-point error and the index stays within 0 to 255.
    return table[std::lround(channel * 255)];
}

Linear linear(SRGB::Lab lab)
{
    const double l = lab.l + 0.3963377774 * lab.a + 0.2158037573 * lab.b;
    const double m = lab.l - 0.1055613458 * lab.a - 0.0638541728 * lab.b;
    const double s = lab.l - 0.0894841775 * lab.a - 1.2914855480 * lab.b;
    const double l3 = l * l * l, m3 = m * m * m, s3 = s * s * s;
    return {4.0767416621 * l3 - 3.3077115913 * m3 + 0.2309699292 * s3,
            -1.2684380046 * l3 + 2.6097574011 * m3 - 0.3413193965 * s3,
            -0.0041960863 * l3 - 0.7034186147 * m3 + 1.7076147010 * s3};
}

} // namespace

SRGB::SRGB(double red, double green, double blue) : m_r(quantised(red)), m_g(quantised(green)), m_b(quantised(blue)) {}

SRGB SRGB::fromHex(quint32 rrggbb)
{
    return {(rrggbb >> 16 & 0xFF) / 255.0, (rrggbb >> 8 & 0xFF) / 255.0, (rrggbb & 0xFF) / 255.0};
}

SRGB SRGB::oklch(double lightness, double chroma, double hue)
{
    const double radians = hue * std::numbers::pi / 180;
    const double cosine = std::cos(radians), sine = std::sin(radians);
    const auto lab = [&](double c) { return Lab{lightness, c * cosine, c * sine}; };
    if (!linear(lab(chroma)).isInGamut()) {
        // Bisects for the largest chroma that fits, with lightness and hue kept. `low` starts at
        // grey, which fits for any lightness from 0 to 1, and only moves to values that fit.
        // Beyond that range nothing fits, so chroma shrinks to almost 0 and `encoded` clamps the
        // rest to black or white.
        double low = 0, high = chroma;
        for (int round = 0; round < 40; ++round) {
            const double mid = (low + high) / 2;
            (linear(lab(mid)).isInGamut() ? low : high) = mid;
        }
        chroma = low;
    }
    return fromOklab(lab(chroma));
}

SRGB SRGB::fromOklab(Lab lab)
{
    const Linear x = linear(lab);
    return {encoded(x.r), encoded(x.g), encoded(x.b)};
}

SRGB::Lab SRGB::oklab() const
{
    const double red = decodedChannel(m_r), green = decodedChannel(m_g), blue = decodedChannel(m_b);
    const double l = std::cbrt(0.4122214708 * red + 0.5363325363 * green + 0.0514459929 * blue);
    const double m = std::cbrt(0.2119034982 * red + 0.6806995451 * green + 0.1073969566 * blue);
    const double s = std::cbrt(0.0883024619 * red + 0.2817188376 * green + 0.6299787005 * blue);
    return {0.2104542553 * l + 0.7936177850 * m - 0.0040720468 * s,
            1.9779984951 * l - 2.4285922050 * m + 0.4505937099 * s,
            0.0259040371 * l + 0.7827717662 * m - 0.8086757660 * s};
}

SRGB::Lch SRGB::oklch() const
{
    const Lab lab = oklab();
    const double degrees = std::atan2(lab.b, lab.a) * 180 / std::numbers::pi;
    // atan2 answers from -180 to 180 degrees; negative hues go up one turn, so -90 becomes 270.
    return {lab.l, std::hypot(lab.a, lab.b), degrees < 0 ? degrees + 360 : degrees};
}

quint32 SRGB::hex() const
{
    const auto byte = [](double channel) { return quint32(std::lround(channel * 255)); };
    return byte(m_r) << 16 | byte(m_g) << 8 | byte(m_b);
}

QString SRGB::code() const
{
    // Padded with zeros to six digits, so pure blue is #0000FF and not #FF.
    return QStringLiteral("#%1").arg(hex(), 6, 16, QLatin1Char('0')).toUpper();
}

double SRGB::luminance() const
{
    return 0.2126 * decodedChannel(m_r) + 0.7152 * decodedChannel(m_g) + 0.0722 * decodedChannel(m_b);
}

SRGB SRGB::mixed(SRGB other, double amount) const
{
    // Mixes the encoded channels, not linear light: black and white at 0.5 give 128 of 255. An
    // amount outside 0 to 1 extrapolates, and the constructor clamps the channels.
    return {m_r + (other.m_r - m_r) * amount, m_g + (other.m_g - m_g) * amount, m_b + (other.m_b - m_b) * amount};
}

double contrast(SRGB first, SRGB second)
{
    // The braces matter: with a list, minmax returns values, while its two-argument form would
    // return references to temporaries that are gone by the next line. Sorting makes the order of
    // the arguments irrelevant.
    const auto [darker, lighter] = std::minmax({first.luminance(), second.luminance()});
    // Ranges from 1 for equal luminance to 1.05 / 0.05 = 21 for black and white; the added 0.05
    // also keeps black from dividing by zero.
    return (lighter + 0.05) / (darker + 0.05);
}

#include "StandIn/services/ColorHistogram.h"

#include <QColor>

namespace Velmora {

ColorHistogram::ColorHistogram(const QImage& picture) {
    constexpr int EdgeLength = 32;
    constexpr double PixelShare = 1.0 / (EdgeLength * EdgeLength);
    const QImage small = picture.scaled(EdgeLength, EdgeLength, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (int y = 0; y < small.height(); ++y)
        for (int x = 0; x < small.width(); ++x) {
            const QColor colour = small.pixelColor(x, y).toHsv();
            const bool isGrey = colour.hsvSaturation() < 40 || colour.value() < 32;
            // Each of the 12 hues covers 30 degrees of the colour circle. Let the first one begin 15 degrees before
            // pure red. Otherwise red would be split between the first and the last one.
            const int hue = (colour.hsvHue() + 180 / Hues) % 360 * Hues / 360;
            const int bin =
                isGrey ? Hues * Shades + colour.value() * Greys / 256 : hue * Shades + colour.value() * Shades / 256;
            shares_[y < EdgeLength / 2 ? 0 : 1][bin] += PixelShare;
            shares_[2][bin] += PixelShare;
        }
}

double ColorHistogram::GetSimilarity(const ColorHistogram& other) const {
    double shared = 0;
    for (size_t part = 0; part < shares_.size(); ++part)
        for (size_t colour = 0; colour < Colours; ++colour)
            shared += std::min(shares_[part][colour], other.shares_[part][colour]);
    return shared / 2;
}

} // namespace Velmora

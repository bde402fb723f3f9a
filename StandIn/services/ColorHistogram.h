#pragma once

#include <QImage>

#include <array>

namespace Velmora {

/// What a picture looks like, as far as its colours tell: how much there is of each in its upper and its lower half.
class ColorHistogram {
public:
    explicit ColorHistogram(const QImage& picture);

    /// From 0 for pictures without a colour in common to 1 for the same.
    double GetSimilarity(const ColorHistogram& other) const;

private:
    static constexpr int Hues = 12, Shades = 3, Greys = 4;
    static constexpr int Colours = Hues * Shades + Greys;

    /// The shares in the upper half, in the lower half, and in the whole.
    std::array<std::array<double, Colours>, 3> shares_ = {};
};

} // namespace Velmora

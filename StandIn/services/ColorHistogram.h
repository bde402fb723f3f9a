#pragma once

#include <QImage>

#include <array>

namespace Velmora {

/// How much of a picture each colour covers: in the whole picture, in its upper half and in its lower half. If two
/// pictures have similar colours in the same halves, they often show similar things.
class ColorHistogram {
public:
    explicit ColorHistogram(const QImage& picture);

    /// Returns a number from 0 to 1. 0 means that the pictures have no colour in common, and 1 that their shares are
    /// equal.
    double GetSimilarity(const ColorHistogram& other) const;

private:
    static constexpr int Hues = 12, Shades = 3, Greys = 4;
    static constexpr int Colours = Hues * Shades + Greys;

    /// The share of each colour: in the upper half, in the lower half, and in the whole picture.
    std::array<std::array<double, Colours>, 3> shares_ = {};
};

} // namespace Velmora

/*
 * Maps colours to vocabulary terms and back, from one fixed table. To find the nearest terms,
 * every pixel is converted to Lab once, and each table colour becomes the standard of a
 * ColorDifference, which adds up its differences to all pixels. The sums are then sorted and cut
 * off by number and by distance. Nothing here changes shared state.
 */
#include "vocabulary/CVColor.h"

#include <QtMath>

#include <algorithm>
#include <array>

namespace Velmora {

namespace {

// The alpha byte is 0 in every entry. Lab reads only red, green and blue, so the alpha of a pixel
// has no influence on the comparison.
constexpr CVColor Colors[] = {
    {0x7FFFD4, 95563},   {0xF5F5DC, 70958},    {0x000000, 62173},    {0x0000FF, 62174},    {0xCD7F32, 240205},
    {0xA52A2A, 62175},   {0xC19A6B, 7230036},  {0xF7E7CE, 240358},   {0x790604, 240645},   {0xFF7F50, 240648},
    {0xFFFDD0, 240649},  {0x50C878, 16041248}, {0xA57C00, 76246},    {0x808080, 62178},    {0x00FF00, 62176},
    {0xFF69B4, 9861930}, {0x00A86B, 7593809},  {0x808000, 7791032},  {0xB57EDC, 240658},   {0xADD8E6, 13908885},
    {0xC8A2C8, 68432},   {0xFF00FF, 124905},   {0x800000, 7055176},  {0x98FF98, 97581},    {0x000080, 7047039},
    {0xFF7F00, 62180},   {0xFADADD, 125842},   {0xFFE5B4, 15377542}, {0xFFC0CB, 62181},    {0x800080, 62183},
    {0xFF0000, 62184},   {0xFF007F, 11227099}, {0x002366, 144729},   {0xB7410E, 165936},   {0xD1AD52, 8130968},
    {0xC0C0C0, 76444},   {0x008080, 15899151}, {0x40E0D0, 65668},    {0x66023C, 12380279}, {0x43B3AE, 98126},
    {0xFFFFFF, 62185},   {0xFFFF00, 62186},
};

constexpr size_t MaxTerms = 5;
/// FindNearestTerms returns the colour that differs least from the pixels, and others whose difference is larger by at
/// most this factor.
constexpr double Tolerance = 2;

/// An sRGB colour, converted to the colour space CIE L*a*b* for daylight.
struct Lab {
    explicit Lab(QRgb color) {
        const auto linear = [](int value) {
            const double intensity = value / 255.0;
            return intensity > 0.04045 ? std::pow((intensity + 0.055) / 1.055, 2.4) : intensity / 12.92;
        };
        // The cube root is too steep near black, so a straight line replaces it for small
        // intensities.
        const auto toPerceived = [](double intensity) {
            return intensity > 0.008856 ? std::cbrt(intensity) : (903.3 * intensity + 16) / 116;
        };
        const double red = linear(qRed(color)), green = linear(qGreen(color)), blue = linear(qBlue(color));
        // The divisors are the sums of the coefficients in each row, so white (1, 1, 1) gives x =
        // y = z = 1, and thus l = 100 and a = b = 0. Any grey likewise ends up with a and b at
        // almost 0.
        const double x = toPerceived((0.4124 * red + 0.3576 * green + 0.1805 * blue) / 0.9505);
        const double y = toPerceived(0.2126 * red + 0.7152 * green + 0.0722 * blue);
        const double z = toPerceived((0.0193 * red + 0.1192 * green + 0.9505 * blue) / 1.089);
        l = 116 * y - 16;
        a = 500 * (x - y);
        b = 200 * (y - z);
        chroma = std::hypot(a, b);
    }

    double l, a, b, chroma;
};

/// Calculates how different a colour looks from a standard colour, by the formula CMC l:c with l = 1 and c = 2.
class ColorDifference {
public:
    explicit ColorDifference(const Lab& standard) : standard_(standard) {
        // atan2 returns -180 to 180 degrees, but the ranges below need 0 to 360. For example, -90
        // becomes 270.
        const double hue = std::fmod(qRadiansToDegrees(std::atan2(standard.b, standard.a)) + 360, 360);
        const double t = hue >= 164 && hue <= 345 ? 0.56 + std::abs(0.2 * std::cos(qDegreesToRadians(hue + 168)))
                                                  : 0.36 + std::abs(0.4 * std::cos(qDegreesToRadians(hue + 35)));
        // For a grey standard, f is almost 0, so hueScale_ is about equal to chromaScale_, and the
        // hue, which means nothing there, has no effect.
        const double f = std::sqrt(std::pow(standard.chroma, 4) / (std::pow(standard.chroma, 4) + 1900));
        lightnessScale_ = standard.l < 16 ? 0.511 : 0.040975 * standard.l / (1 + 0.01765 * standard.l);
        chromaScale_ = 0.0638 * standard.chroma / (1 + 0.0131 * standard.chroma) + 0.638;
        hueScale_ = chromaScale_ * (f * t + 1 - f);
    }

    // The formula isn't symmetric: the scales come from the standard alone, so swapping the two
    // colours can change the result.
    double CalculateTo(const Lab& other) const {
        const double l = (standard_.l - other.l) / lightnessScale_;
        const double a = standard_.a - other.a, b = standard_.b - other.b, c = standard_.chroma - other.chroma;
        // Rounding errors can make this value negative, and then there is no square root.
        const double hueSquared = std::max(0.0, a * a + b * b - c * c);
        // The 4 is the square of c = 2, which makes differences in chroma count less than those in
        // lightness.
        return std::sqrt(l * l + c * c / (4 * chromaScale_ * chromaScale_) + hueSquared / (hueScale_ * hueScale_));
    }

private:
    Lab standard_;
    double lightnessScale_, chromaScale_, hueScale_;
};

} // namespace

std::optional<QRgb> CVColor::FindColorNamedByTerm(qint32 termID) {
    const auto* found = std::ranges::find(Colors, termID, &CVColor::TermID);
    return found == std::end(Colors) ? std::nullopt : std::optional(found->Color);
}

std::vector<qint32> CVColor::FindNearestTerms(const std::vector<QRgb>& pixels) {
    if (pixels.empty())
        return {};
    const std::vector<Lab> samples(pixels.begin(), pixels.end());
    std::vector<std::pair<double, qint32>> distances;
    for (const auto& [color, termID] : Colors) {
        const ColorDifference difference{Lab(color)};
        double sum = 0;
        for (const Lab& sample : samples)
            sum += difference.CalculateTo(sample);
        distances.emplace_back(sum, termID);
    }
    // Colours with equal sums keep their order in the table, so the result is the same on each
    // call.
    std::ranges::stable_sort(distances, {}, &std::pair<double, qint32>::first);
    std::vector<qint32> terms;
    for (const auto& [distance, termID] : distances)
        if (terms.size() < MaxTerms && distance <= Tolerance * distances.front().first)
            terms.push_back(termID);
    return terms;
}

} // namespace Velmora

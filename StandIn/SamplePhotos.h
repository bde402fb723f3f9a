#pragma once

#include <QImage>

#include <span>

namespace Velmora {

/// A real photo, with the texts that a photographer would write about it.
///
/// The simulated agency has more pictures than there are photos. So each photo serves for several pictures: with 24
/// photos, the pictures 0, 24 and 48 are variations of the first one.
struct SamplePhoto {
    /// The path in /usr/share/backgrounds. The packages mate-backgrounds and lomiri-wallpapers-16.04 install the photos
    /// there.
    const char* file;
    const char* title;
    const char* description;
    /// The keywords in lower case, separated by commas.
    const char* keywords;

    static std::span<const SamplePhoto> All();

    /// Reads the photo and scales it to fit a square of this size. Returns a null image if the photo isn't installed.
    QImage ReadImage(int size) const;

    static QString GetTitle(int pictureNumber);

    /// Crops the photo, and sometimes mirrors it. Several sample pictures are made from the same photo, and should look
    /// different.
    static QImage MakeVariation(const QImage& photo, int pictureNumber);
};

/// A place where sample pictures were taken.
struct SampleTrip {
    /// The country's code in Refs::Countries(), such as "NL".
    const char* country;
    const char* city;
    const char* province;

    /// Returns a trip for any number. After the last trip, the list starts again.
    static const SampleTrip& GetByNumber(int number);
};

} // namespace Velmora

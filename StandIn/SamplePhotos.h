#pragma once

#include <QImage>

#include <span>

namespace Velmora {

/// A real photo, and what a photographer would write about it.
struct SamplePhoto {
    /// Under /usr/share/backgrounds, where the packages mate-backgrounds and lomiri-wallpapers-16.04 put it.
    const char* file;
    const char* title;
    const char* description;
    /// In lower case, with commas between.
    const char* keywords;

    static std::span<const SamplePhoto> All();

    /// Null on a machine that lacks it.
    QImage ReadImage(int size) const;

    // Any number of pictures is made of them: number N shows photo N modulo their count.

    static QString GetTitle(int pictureNumber);

    /// A part of the photo, now and then mirrored, so that no two pictures of a series look the same.
    static QImage MakeVariation(const QImage& photo, int pictureNumber);
};

/// A place where photos were taken.
struct SampleTrip {
    /// Its ISO code.
    const char* country;
    const char* city;
    const char* province;

    /// The trips come round again.
    static const SampleTrip& GetByNumber(int number);
};

} // namespace Velmora

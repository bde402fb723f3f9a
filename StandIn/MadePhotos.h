#pragma once

#include <QString>

#include <span>

namespace Velmora {

/// A real photo, and what a photographer would write about it.
struct MadePhoto {
    /// Under /usr/share/backgrounds, where the packages mate-backgrounds and lomiri-wallpapers-16.04 put it.
    const char* file;
    const char* title;
    const char* description;
    /// In lower case, with commas between.
    const char* keywords;

    static std::span<const MadePhoto> All();
};

} // namespace Velmora

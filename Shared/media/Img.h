#pragma once

#include "base/Decimal.h"
#include "runtime/Enum.h"

#include <QString>
#include <QUuid>

#include <stop_token>

namespace Velmora {

/// The sizes of cached pictures. Each has a folder of its name.
enum class ImgSize {
    /// The asset's own file, or a frame of a video.
    Full = 0,
    /// 800 pixels.
    Large = 1,
    /// 300 pixels.
    Small = 2,
    /// A release's document, 1600 pixels or the PDF itself.
    Release = 3,
    /// The data of a royalty statement.
    Statement = 4,
};

template <>
inline constexpr auto EnumMembers<ImgSize> = EnumTable<ImgSize>({
    {ImgSize::Full, u"Full"},
    {ImgSize::Large, u"Large"},
    {ImgSize::Small, u"Small"},
    {ImgSize::Release, u"Release"},
    {ImgSize::Statement, u"Statement"},
});

/// The kinds of cached files. Their names are the files' extensions.
enum class ImgType { jpg = 0, tif = 1, eps = 2, mov = 3, pdf = 4, dat = 5 };

template <>
inline constexpr auto EnumMembers<ImgType> = EnumTable<ImgType>({
    {ImgType::jpg, u"jpg"},
    {ImgType::tif, u"tif"},
    {ImgType::eps, u"eps"},
    {ImgType::mov, u"mov"},
    {ImgType::pdf, u"pdf"},
    {ImgType::dat, u"dat"},
});

/// The cache of pictures on the disk: local copies, video frames, thumbnails, releases and statements, each under the
/// ID of the record that owns it. Any thread may call it. What goes wrong is reported, and thrown only by Copy and
/// CopyAll.
class Img {
public:
    static QString GetFilePathForImgSize(ImgSize size);

    /// Where the file lies, or would lie.
    static QString GetFilePathForImage(ImgSize size, const QUuid& owner, ImgType type);
    static bool ImageExists(ImgSize size, const QUuid& owner, ImgType type);

    /// By the extension. What isn't known counts as a JPEG.
    static ImgType ImgTypeFromPath(const QString& path);

    static void DeleteIfExists(const QString& path);
    static void Delete(ImgSize size, const QUuid& owner, ImgType type);
    static void DeleteAll(const QUuid& owner, ImgType type);
    static void DeleteAll(const QUuid& owner);

    /// Copies a file to its place in the cache, and is through when the copy would outlive a power cut. What was copied
    /// until it failed lies at that place, where DeleteAll finds it. Throws like CopyAll.
    static void Copy(const QString& from, const QString& to, const std::stop_token& stop = {});

    /// Copies what there is to a new owner. Throws Exception when that isn't possible, and TaskCancelled once it was
    /// told to stop, be it in the middle of a long video. What was copied by then is left to the caller.
    static void CopyAll(const QUuid& from, const QUuid& to, const std::stop_token& stop);

    /// Gives another owner all files that there are, in place of its own.
    static void MoveAll(const QUuid& from, const QUuid& to);

    /// Megapixels with two decimals, and as text for the user.
    static Decimal GetMP(qint64 pixels);
    static QString GetMPAsString(qint64 pixels);
};

} // namespace Velmora

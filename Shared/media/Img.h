#pragma once

#include "base/Decimal.h"
#include "runtime/Enum.h"

#include <QString>
#include <QUuid>

#include <stop_token>

namespace Velmora {

/// The kinds of files in the cache. Each kind has a folder with its name.
enum class ImgSize {
    /// A copy of the asset's own file. While the previews of a video are being made, this folder also contains a
    /// temporary picture of one of its frames.
    Full = 0,
    /// A preview of at most 800 x 800 pixels.
    Large = 1,
    /// A preview of at most 300 x 300 pixels.
    Small = 2,
    /// A picture of a release's document, up to 1600 pixels wide. If the document is a PDF file, a copy of the PDF file
    /// itself is stored in the same folder.
    Release = 3,
    /// No picture, but a compressed text file with the lines of a royalty statement that the user has imported.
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

/// The types of files in the cache. The names are the file extensions.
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

/// The cache on the disk. It contains copies of the assets' files, previews, the documents of releases, and the texts
/// of royalty statements. The name of a file contains the ID of the record that owns it.
///
/// Any thread may call these functions. Only Copy and CopyAll throw exceptions. The others report their failures.
class Img {
public:
    static QString GetFilePathForImgSize(ImgSize size);

    /// Returns the path of a file in the cache. The file needn't exist.
    static QString GetFilePathForImage(ImgSize size, const QUuid& owner, ImgType type);
    static bool ImageExists(ImgSize size, const QUuid& owner, ImgType type);

    /// Returns the type for the extension of this path. Unknown extensions count as JPEG.
    static ImgType ImgTypeFromPath(const QString& path);

    static void DeleteIfExists(const QString& path);
    static void Delete(ImgSize size, const QUuid& owner, ImgType type);
    static void DeleteAll(const QUuid& owner, ImgType type);
    static void DeleteAll(const QUuid& owner);

    /// Copies a file to a path in the cache. When this function returns, the whole copy is on the disk, so that a power
    /// cut can't damage it. The copy has the same modification time as the original. If copying fails or is stopped, an
    /// incomplete copy remains, which DeleteAll can delete. Throws the same exceptions as CopyAll.
    static void Copy(const QString& from, const QString& to, const std::stop_token& stop = {});

    /// Copies all files of a record for another record. Throws Exception if this fails, and TaskCancelled if `stop` is
    /// requested, even in the middle of a long video. The caller then deletes the copies.
    static void CopyAll(const QUuid& fromRecordID, const QUuid& toRecordID, const std::stop_token& stop);

    /// Moves all files of a record to another record. If the other record already has a file with the same ImgSize and
    /// ImgType, this file is replaced.
    static void MoveAllFiles(const QUuid& fromRecordID, const QUuid& toRecordID);

    /// Return the number of megapixels with two decimals, as a number or as a text for the user.
    static Decimal GetMP(qint64 pixels);
    static QString GetMPAsString(qint64 pixels);
};

} // namespace Velmora

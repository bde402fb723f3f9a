#pragma once

#include "base/Task.h"
#include "store/Records.h"

#include <stop_token>

namespace Velmora {

/// An asset as version 2 of the program has stored it.
struct V2Asset : PersistableObject {
    static constexpr qint32 FileID = 8;

    enum Flag {
        Editorial = 0x100000,
        HasRelease = 0x1000000,
        Nominated = 0x4000000,
        /// If any of these bits is set, the asset is in Lumbre's better collection, Tallisk.
        BetterCollection = 0x40000 | 0x80000 | 0x200000 | 0x400000 | 0x2000000,
    };

    qint32 ID = 0;
    /// 10, 20 or 40: not submitted. 30, 50, 70 or 120: submitted. 80: active on Lumbre.
    qint32 Status = 0;
    qint32 Flags = 0;
    QString Title;
    QString Description;
    bool IsAdult = false;
    DateTime AddedAt;
    std::optional<DateTime> UpdatedAt;
    QString FileOrigPath;
    /// 0: photo, 2: illustration, 3: video.
    qint32 FileType = 0;
    std::optional<DateTime> ShootDate;
    std::optional<DateTime> UploadedAt;
    Decimal Royalty;
    qint32 Views = 0;
    qint32 Downloads = 0;
    std::optional<DateTime> LastDownloadAt;
    QString EditorialDescription;
    std::optional<DateTime> EditorialShootDate;
    QString CountryCode;
    std::vector<qint32> ReleaseIDs;

    bool UnpersistData(BinaryReader& from);

    bool Is(Flag flag) const { return Flags & flag; }

    /// Returns the asset's number on the site Lumbre, or -1 if it has none.
    qint64 LumbreID() const { return (ID & 0x78000000) == 0 ? ID : -1; }

    // The paths of the asset's files.

    QString FullResPath() const;
    QString FullResEPSPath() const;
    QString ThumbPath() const;

    /// Removes the HTML from a description. Users have added links to their other works, and thumbnails of them.
    static QString StripThumblinks(QString text);
};

/// A release as version 2 of the program has stored it.
struct V2Release : PersistableObject {
    static constexpr qint32 FileID = 10;

    qint32 ID = 0;
    QString Name;
    DateTime AddedAt;
    std::optional<DateTime> UpdatedAt;
    QString FileOrigPath;
    /// 0: model release. Other numbers: property release.
    qint32 Type = 0;

    bool UnpersistData(BinaryReader& from);

    QString FilePath() const;
};

/// The file of terms from version 2. The program doesn't need its content any more, and only reads it to check that it
/// isn't damaged.
struct V2Terms : PersistableObject {
    static constexpr qint32 FileID = 4;

    bool UnpersistData(BinaryReader& from);
};

/// The file of tags from version 2. The program only reads it to check that it isn't damaged.
struct V2Tags : PersistableObject {
    static constexpr qint32 FileID = 6;

    bool UnpersistData(BinaryReader& from);
};

/// The files of version 2, which stored each asset and each release in a file of its own. The program reads these
/// files, but never changes them.
class V2Files {
public:
    static QString DataPathAccount();
    static QString DataPathAccountDbs();
    static QString DataPathAccountAssets();

    static QString GetTermsPath() { return DataPathAccountDbs() + "/Terms.dat"; }

    static QString GetTagsPath() { return DataPathAccountDbs() + "/Tags.dat"; }

    /// True if there is a catalogue of version 2 on this computer.
    static bool Exist();

    static QStringList ListAssetFiles() { return ListNumberedFiles(QStringLiteral("Assets")); }

    static QStringList ListReleaseFiles() { return ListNumberedFiles(QStringLiteral("Releases")); }

    /// Reads a record from its file. Throws Exception if the file is damaged or contains another kind of record. Any
    /// thread may call this function.
    template <typename R>
    static R Read(const QString& path) {
        const QByteArray bytes = ReadWhole(path);
        BinaryReader from(bytes, {});
        ThrowIfWrongTypeOrVersion({from.ReadInt32()}, R::FileID);
        R record;
        const auto length = from.ReadInt32();
        auto inner = from.MakeSubReader(length < 0 ? from.BytesLeft() : length);
        record.UnpersistData(inner);
        return record;
    }

private:
    /// Returns the files in this folder whose names are numbers.
    static QStringList ListNumberedFiles(const QString& folder);
    static QByteArray ReadWhole(const QString& path);
    static void ThrowIfWrongTypeOrVersion(PersistID storedFormat, qint32 expectedFormat);
};

} // namespace Velmora

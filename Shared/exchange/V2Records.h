#pragma once

#include "base/Task.h"
#include "store/Records.h"

#include <stop_token>

namespace Velmora {

/// An asset as the program's second version kept it.
struct V2Asset : PersistableObject {
    static constexpr qint32 FileID = 8;

    enum Flag {
        Editorial = 0x100000,
        HasRelease = 0x1000000,
        Nominated = 0x4000000,
        /// Any of them: it is in the second brand's better collection.
        BetterCollection = 0x40000 | 0x80000 | 0x200000 | 0x400000 | 0x2000000,
    };

    qint32 ID = 0;
    /// 10, 20 and 40 on this computer, 30, 50, 70 and 120 sent, 80 active.
    qint32 Status = 0;
    qint32 Flags = 0;
    QString Title;
    QString Description;
    bool IsAdult = false;
    DateTime AddedAt;
    std::optional<DateTime> UpdatedAt;
    QString FileOrigPath;
    /// 0 photo, 2 illustration, 3 video.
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

    /// The number on the second brand's site, or -1.
    qint64 LumbreID() const { return (ID & 0x78000000) == 0 ? ID : -1; }

    // Its files.

    QString FullResPath() const;
    QString FullResEPSPath() const;
    QString ThumbPath() const;

    /// The text without the links and thumbnails of other works that people put into it.
    static QString StripThumblinks(QString text);
};

/// A release as the program's second version kept it.
struct V2Release : PersistableObject {
    static constexpr qint32 FileID = 10;

    qint32 ID = 0;
    QString Name;
    DateTime AddedAt;
    std::optional<DateTime> UpdatedAt;
    QString FileOrigPath;
    /// 0 model, else property.
    qint32 Type = 0;

    bool UnpersistData(BinaryReader& from);

    QString FilePath() const;
};

/// The second version's file of terms. Nothing in it is of use any more: it is read to learn whether it is whole.
struct V2Terms : PersistableObject {
    static constexpr qint32 FileID = 4;

    bool UnpersistData(BinaryReader& from);
};

/// The second version's file of tags, read to learn whether it is whole.
struct V2Tags : PersistableObject {
    static constexpr qint32 FileID = 6;

    bool UnpersistData(BinaryReader& from);
};

/// The folders of the second version, which kept each record in a file of its own. They are read, never written.
class V2Files {
public:
    static QString DataPathAccount();
    static QString DataPathAccountDbs();
    static QString DataPathAccountAssets();

    static QString GetTermsPath() { return DataPathAccountDbs() + "/Terms.dat"; }

    static QString GetTagsPath() { return DataPathAccountDbs() + "/Tags.dat"; }

    /// Whether the second version left a catalogue on this computer.
    static bool Exist();

    static QStringList ListAssetFiles() { return ListNumberedFiles(QStringLiteral("Assets")); }

    static QStringList ListReleaseFiles() { return ListNumberedFiles(QStringLiteral("Releases")); }

    /// Throws Exception when it is no such file. Any thread may call it.
    template <typename R>
    static R Read(const QString& path) {
        const QByteArray bytes = ReadWhole(path);
        BinaryReader from(bytes, {});
        CheckFormat({from.ReadInt32()}, R::FileID);
        R record;
        const auto length = from.ReadInt32();
        auto inner = from.MakeSubReader(length < 0 ? from.BytesLeft() : length);
        record.UnpersistData(inner);
        return record;
    }

private:
    /// The files that are called by a number.
    static QStringList ListNumberedFiles(const QString& folder);
    static QByteArray ReadWhole(const QString& path);
    static void CheckFormat(PersistID stored, qint32 fileID);
};

} // namespace Velmora

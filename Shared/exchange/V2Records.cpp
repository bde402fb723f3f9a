#include "exchange/V2Records.h"

#include "runtime/Env.h"
#include "runtime/VL.h"
#include "store/RootFiles.h"

#include <QDir>
#include <QRegularExpression>

namespace Velmora {

namespace {

/// Passes over a record that nobody needs any more.
void SkipRecord(BinaryReader& from) {
    from.Take(from.ReadCount(1));
}

template <size_t N>
void SkipNumbers(BinaryReader& from) {
    from.Take(4 * N);
}

/// A member that cannot be read is reported and passed over.
void CheckMembers(BinaryReader& from, void (*readMember)(BinaryReader&)) {
    const qint32 count = from.ReadCount(4);
    for (qint32 index = 0; index < count; ++index) {
        auto member = from.Inner(from.ReadCount(1));
        try {
            readMember(member);
        } catch (const RecordException&) {
            VL::ReportAppEvent(AppEvent::OldRecordDamaged, std::current_exception(),
                               QStringLiteral("Member %1 of %2").arg(index).arg(count));
        }
    }
}

QString FileOf(const QString& folder, qint32 id, const QString& extension) {
    return QStringLiteral("%1/%2/%3%4").arg(V2Files::DataPathAccountAssets(), folder).arg(id).arg(extension);
}

} // namespace

bool V2Asset::UnpersistData(BinaryReader& from) {
    ID = from.ReadInt32();
    Status = from.ReadInt32();
    Flags = from.ReadInt32();
    Title = from.ReadString();
    Description = from.ReadString();
    IsAdult = from.ReadInt32() == 1;
    AddedAt = from.ReadDateTime();
    UpdatedAt = from.ReadNullableDateTime();
    FileOrigPath = from.ReadString();
    SkipNumbers<1>(from);
    SkipRecord(from); // tags
    SkipRecord(from); // categories
    FileType = from.ReadInt32();
    SkipNumbers<1>(from);
    ShootDate = from.ReadNullableDateTime();
    SkipNumbers<1>(from);
    from.ReadBool();
    UploadedAt = from.ReadNullableDateTime();
    Royalty = from.ReadDecimal();
    Views = from.ReadInt32();
    Downloads = from.ReadInt32();
    LastDownloadAt = from.ReadNullableDateTime();
    SkipNumbers<1>(from);
    from.ReadDecimal();
    SkipNumbers<2>(from);
    EditorialDescription = from.ReadString();
    EditorialShootDate = from.ReadNullableDateTime();
    CountryCode = from.ReadString();
    SkipRecord(from); // ratings
    auto releases = from.Inner(from.ReadCount(1));
    for (qint32 count = releases.ReadCount(8); count > 0; --count)
        ReleaseIDs.push_back(releases.Inner(releases.ReadCount(1)).ReadInt32());
    return true;
}

QString V2Asset::FullResPath() const {
    return FileOf(QStringLiteral("Full"), ID, QStringLiteral(".jpg"));
}

QString V2Asset::FullResEPSPath() const {
    return FileOf(QStringLiteral("Full"), ID, QStringLiteral(".eps"));
}

QString V2Asset::ThumbPath() const {
    return FileOf(QStringLiteral("Thumbs"), ID, QStringLiteral(".jpg"));
}

QString V2Asset::StripThumblinks(QString text) {
    using enum QRegularExpression::PatternOption;
    static const QRegularExpression Thumbnails(QStringLiteral(R"(<a\b[^>]*>\s*<img\b[^>]*>\s*</a>|<img\b[^>]*>)"),
                                               CaseInsensitiveOption);
    static const QRegularExpression Markup(QStringLiteral(R"(<br\s*/?>|</?(a|p|div|span|b|i|center)\b[^>]*>|&nbsp;)"),
                                           CaseInsensitiveOption);
    return text.remove(Thumbnails).replace(Markup, QStringLiteral(" ")).simplified();
}

bool V2Release::UnpersistData(BinaryReader& from) {
    ID = from.ReadInt32();
    SkipNumbers<2>(from);
    Name = from.ReadString();
    from.ReadString();
    SkipNumbers<1>(from);
    AddedAt = from.ReadDateTime();
    UpdatedAt = from.ReadNullableDateTime();
    FileOrigPath = from.ReadString();
    SkipNumbers<1>(from);
    SkipRecord(from); // tags
    SkipRecord(from); // categories
    Type = from.ReadInt32();
    from.ReadNullableDateTime();
    return true;
}

QString V2Release::FilePath() const {
    return FileOf(QStringLiteral("Releases"), ID, QStringLiteral(".jpg"));
}

bool V2Terms::UnpersistData(BinaryReader& from) {
    CheckMembers(from, [](BinaryReader& term) {
        term.ReadString();
        term.ReadString();
        SkipNumbers<1>(term);
        term.ReadString();
    });
    return true;
}

bool V2Tags::UnpersistData(BinaryReader& from) {
    CheckMembers(from, [](BinaryReader& tag) {
        tag.ReadGuid();
        SkipNumbers<1>(tag);
        tag.ReadString();
        SkipRecord(tag); // terms
    });
    return true;
}

bool V2Files::Exist() {
    return QFile::exists(Terms());
}

QString V2Files::DataPathAccount() {
    return Env::DataPath() + QStringLiteral("/Account");
}

QString V2Files::DataPathAccountDbs() {
    return DataPathAccount() + QStringLiteral("/Dbs");
}

QString V2Files::DataPathAccountAssets() {
    return DataPathAccount() + QStringLiteral("/Assets");
}

QStringList V2Files::List(const QString& folder) {
    QStringList files;
    for (const QFileInfo& file : QDir(DataPathAccountDbs() + '/' + folder).entryInfoList({"*.dat"}, QDir::Files)) {
        bool isNumber = false;
        file.completeBaseName().toInt(&isNumber);
        if (isNumber)
            files << file.filePath();
    }
    return files;
}

QByteArray V2Files::ReadWhole(const QString& path) {
    return ReadFileWhole(path);
}

void V2Files::CheckFormat(PersistID stored, qint32 fileID) {
    if (!stored.IsReadableBy(PersistID::Of(fileID)))
        throw RecordException(QStringLiteral("The file is of another kind or comes from a newer version"));
}

} // namespace Velmora

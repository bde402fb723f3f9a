/*
 * Decodes the binary records of version 2 and finds their files. The format has no field names:
 * values follow each other in a fixed order, so each UnpersistData must also read the values that
 * nobody needs. Nested records begin with their length and lists with their count, which
 * ReadRecord and ReadMembers handle. V2Files::Read first checks the kind of file, then passes a
 * reader for the body to UnpersistData.
 */
#include "exchange/V2Records.h"

#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/VL.h"
#include "store/RootFiles.h"

#include <QDir>
#include <QRegularExpression>

namespace Velmora {

namespace {

using ReadMember = std::function<void(BinaryReader&)>;

// Each number takes 4 bytes, so SkipNumbers<2> skips 8.
template <size_t N>
void SkipNumbers(BinaryReader& from) {
    from.ReadRawBytes(4 * N);
}

/// Calls `read` for the next record, which begins with its length. If the length is negative, it is unknown, and the
/// record ends where `read` stops.
void ReadRecord(BinaryReader& from, const ReadMember& read) {
    const qint32 length = from.ReadInt32();
    // With a length of 12, `read` gets a reader of its own for 12 bytes. With -1, it gets `from`
    // itself, and the inner reader made here stays empty and unused.
    auto inner = from.MakeSubReader(std::max(length, 0));
    read(length < 0 ? from : inner);
}

/// Calls `read` for each member of a list. A damaged member is reported and skipped.
void ReadMembers(BinaryReader& from, const ReadMember& read) {
    const qint32 count = from.ReadCount(4);
    for (qint32 index = 0; index < count; ++index)
        ReadRecord(from, [&](BinaryReader& member) {
            // The try block is inside the record, so it only covers the content of one member. An
            // exception from reading the count or a member's length reaches the caller.
            try {
                read(member);
            } catch (const RecordException&) {
                VL::ReportAppEvent(AppEvent::OldRecordDamaged, std::current_exception(),
                                   QStringLiteral("Member %1 of %2").arg(index).arg(count));
            }
        });
}

// A list is itself a record: its length comes first, then the count and the members. V2Terms and
// V2Tags call ReadMembers directly, because their list has no length of its own.
void ReadList(BinaryReader& from, const ReadMember& read) {
    ReadRecord(from, [&](BinaryReader& list) { ReadMembers(list, read); });
}

// The program doesn't need the data that the following functions skip.

void SkipTagRef(BinaryReader& from) {
    from.ReadGuid();
    SkipNumbers<1>(from);
    // The terms are a nested record with a length of its own.
    ReadRecord(from, [](BinaryReader& terms) { terms.ReadString(); });
}

/// Skips a reference to a category or a term.
void SkipRef(BinaryReader& from) {
    from.ReadString();
    SkipNumbers<1>(from);
}

void SkipRating(BinaryReader& from) {
    SkipNumbers<1>(from);
    from.ReadDecimal();
    from.ReadString();
    from.ReadDateTime();
    SkipNumbers<1>(from);
}

// For the folder "Full", the number 123 and ".jpg", the path ends with "/Full/123.jpg".
QString BuildFilePath(const QString& folder, qint32 id, const QString& extension) {
    return QStringLiteral("%1/%2/%3%4").arg(V2Files::DataPathAccountAssets(), folder).arg(id).arg(extension);
}

} // namespace

// The order of these lines is the file format. Removing or moving one, even one whose result is
// ignored, would shift all values after it.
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
    ReadList(from, SkipTagRef);
    ReadList(from, SkipRef);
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
    ReadList(from, SkipRating);
    // ReadMembers skips a damaged member, so the list can be shorter than the stored one.
    ReadList(from, [this](BinaryReader& release) { ReleaseIDs.push_back(release.ReadInt32()); });
    return true;
}

QString V2Asset::FullResPath() const {
    return BuildFilePath(QStringLiteral("Full"), ID, QStringLiteral(".jpg"));
}

QString V2Asset::FullResEPSPath() const {
    return BuildFilePath(QStringLiteral("Full"), ID, QStringLiteral(".eps"));
}

QString V2Asset::ThumbPath() const {
    return BuildFilePath(QStringLiteral("Thumbs"), ID, QStringLiteral(".jpg"));
}

// Thumbnails vanish together with the link around them, while the text of other links stays.
// Markup becomes a space so that words don't run together, and simplified() then merges the
// spaces: "Red<br>barn &nbsp;" becomes "Red barn". Tags that neither expression names are kept.
QString V2Asset::StripThumblinks(QString text) {
    using enum QRegularExpression::PatternOption;
    static const QRegularExpression Thumbnails(QStringLiteral(R"(<a\b[^>]*>\s*<img\b[^>]*>\s*</a>|<img\b[^>]*>)"),
                                               CaseInsensitiveOption);
    static const QRegularExpression Markup(QStringLiteral(R"(<br\s*/?>|</?(a|p|div|span|b|i|center)\b[^>]*>|&nbsp;)"),
                                           CaseInsensitiveOption);
    return text.remove(Thumbnails).replace(Markup, QStringLiteral(" ")).simplified();
}

// As in V2Asset, the order of the reads is the file format, including the values that are dropped.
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
    ReadList(from, SkipTagRef);
    ReadList(from, SkipRef);
    Type = from.ReadInt32();
    from.ReadNullableDateTime();
    return true;
}

QString V2Release::FilePath() const {
    return BuildFilePath(QStringLiteral("Releases"), ID, QStringLiteral(".jpg"));
}

// Damage within a single term is only reported by ReadMembers and doesn't end the reading.
bool V2Terms::UnpersistData(BinaryReader& from) {
    ReadMembers(from, [](BinaryReader& term) {
        term.ReadString();
        term.ReadString();
        SkipNumbers<1>(term);
        term.ReadString();
    });
    return true;
}

bool V2Tags::UnpersistData(BinaryReader& from) {
    ReadMembers(from, [](BinaryReader& tag) {
        tag.ReadGuid();
        SkipNumbers<1>(tag);
        tag.ReadString();
        ReadList(tag, SkipRef);
    });
    return true;
}

// The file with the terms stands for the whole catalogue; the other files aren't checked.
bool V2Files::Exist() {
    return QFile::exists(GetTermsPath());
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

QStringList V2Files::ListNumberedFiles(const QString& folder) {
    QStringList files;
    for (const QFileInfo& file : QDir(DataPathAccountDbs() + '/' + folder).entryInfoList({"*.dat"}, QDir::Files)) {
        bool isNumber = false;
        // Keeps "123.dat", but not "Index.dat" or "1.2.dat", since the whole name before the
        // extension must be a 32-bit number. A missing folder gives an empty list.
        file.completeBaseName().toInt(&isNumber);
        if (isNumber)
            files << file.filePath();
    }
    return files;
}

QByteArray V2Files::ReadWhole(const QString& path) {
    return ReadWholeFile(path);
}

// Must run before the body is decoded. The values carry no types, so a record of another kind
// would be read as meaningless numbers and texts.
void V2Files::ThrowIfWrongTypeOrVersion(PersistID storedFormat, qint32 expectedFormat) {
    if (!storedFormat.IsFileReadableByProgram(PersistID::Make(expectedFormat)))
        throw RecordException(QStringLiteral("The file is of another kind or comes from a newer version"));
}

} // namespace Velmora

#include "exchange/NamedReleases.h"

#include "catalogue/Asset.h"
#include "exchange/CSV_Metadata.h"
#include "media/FileKind.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "submission/Releases.h"

#include <QCryptographicHash>
#include <QFileInfo>

#include <cstdio>
#include <filesystem>

namespace Velmora {

namespace {

using Item = Releases::Item;

/// A name may have commas of its own ("Doe, Jane"): the longest run of pieces that is a release's name counts as one.
QStringList SplitNames(const QString& names) {
    const QStringList pieces = names.split(',');
    QStringList result;
    for (qsizetype begin = 0, end = 0; begin < pieces.size(); begin = end) {
        QString name;
        for (end = pieces.size(); end > begin; --end) {
            name = pieces.sliced(begin, end - begin).join(',').trimmed();
            if (end == begin + 1 || Dbs::Releases().GetForName(name))
                break;
        }
        if (!name.isEmpty())
            result << name;
    }
    return result;
}

/// Whether both files lay in one folder when they were added.
bool AreInSameFolder(const QString& path, const QString& other) {
    return !path.isEmpty() && QFileInfo(path).path() == QFileInfo(other).path();
}

/// Whether a file of that name beside the asset's is a photo and no document, as cameras number both alike: the asset
/// itself, or one with a line of its own.
bool IsPhotoName(const QString& name, const Asset& asset, const CSV_MetadataGroup& sheets) {
    if (GetFileKind(name) != FileKind::Photo)
        return false;
    for (const QString& path : {asset.FileOrigPath(), asset.RasterOrigPath()})
        if (Util::StringEquals(Util::NormalizeForComparison(QFileInfo(path).fileName()),
                               Util::NormalizeForComparison(name)))
            return true;
    const QString assetPath = asset.FileOrRasterOrigPath();
    const CSV_Metadata* row = sheets.GetForFilePath(QFileInfo(assetPath).path() + '/' + name);
    // Without a suffix, a line beside a clip may be about another clip.
    return row && row->FileName() != "*"
           && (GetFileKind(assetPath) != FileKind::Video || GetFileKind(row->FileName()) == FileKind::Photo);
}

/// Returns the digest of a file whose name may not be valid UTF-8, or an empty one if the file can't be read.
QByteArray ComputeHash(const std::filesystem::path& path) {
    // Qt would turn the name into a QString, and then find no such file.
    std::FILE* stream = std::fopen(path.c_str(), "rb");
    QFile file;
    QCryptographicHash hash(QCryptographicHash::Md5);
    if (stream && file.open(stream, QFile::ReadOnly, QFile::AutoCloseHandle) && hash.addData(&file))
        return hash.result();
    VL::ReportAppEvent(AppEvent::FileNotHashed, std::make_exception_ptr(Exception(qt_error_string())));
    return {};
}

/// The digest of the document of that name that lies beside the file by now, empty if it can't be read.
std::optional<QByteArray> FindDocumentHash(const QString& filePath, const QString& name) {
    const QString normalizedName = Util::NormalizeForComparison(name);
    const QString folder = QFileInfo(filePath).path();
    std::filesystem::path found;
    // From Qt 6.8 on, Qt's list of a folder ends at the first name that is no UTF-8, such as those of old archives.
    std::error_code error;
    for (std::filesystem::directory_iterator files(QFileInfo(folder).filesystemFilePath(), error), end; files != end;
         files.increment(error)) {
        const QString fileName = Util::DecodeText(files->path().filename().native());
        const QFileInfo file(Util::NormalizeForComparison(fileName));
        // What else has the name without an ending may be the photo itself.
        const bool isMatch =
            Util::StringEquals(file.fileName(), normalizedName)
            || (GetFileKind(fileName) == FileKind::Pdf && Util::StringEquals(file.completeBaseName(), normalizedName));
        // Sıla's may lie beside Sila's.
        if (isMatch && files->is_regular_file(error) && (found.empty() || Releases::MatchesSpelling(fileName, name)))
            found = files->path();
    }
    return found.empty() ? std::nullopt : std::optional(ComputeHash(found));
}

/// None when several documents come from different folders.
Item SelectIfUnambiguous(const std::vector<Item>& candidates) {
    const auto isSameAsFirst = [&](const Item& release) {
        const QByteArray& document = release->Data().FileHash;
        return release == candidates.front() || AreInSameFolder(release->FilePath(), candidates.front()->FilePath())
               || (!document.isEmpty() && document == candidates.front()->Data().FileHash);
    };
    return !candidates.empty() && std::ranges::all_of(candidates, isSameAsFirst) ? candidates.front() : Item();
}

/// Whether somebody has called this one of the releases of that name so. Else it has the name of a document.
bool WasNamedByUser(const Item& release, const QString& name) {
    return GetFileKind(release->Name()) == FileKind::Other && !Releases::MatchesName(release->FileName(), name);
}

/// Leaves the reason when there is none.
Task<Item> FindReleaseAsync(QString name, QString filePath, bool isPhoto, Phrase* problem) {
    auto candidates = Dbs::Releases().GetAllForName(name);
    const auto isInSameFolder = [&](const Item& release) { return AreInSameFolder(release->FilePath(), filePath); };
    const auto found = std::ranges::find_if(candidates, isInSameFolder);
    Item releaseInFolder = found == candidates.end() ? Item() : *found;
    if (!releaseInFolder && !isPhoto) {
        const auto documentHash = co_await OnPool([=] { return FindDocumentHash(filePath, name); });
        if (documentHash)
            releaseInFolder = Dbs::Releases().GetForHash(*documentHash);
        if (documentHash && !releaseInFolder) {
            *problem = Phrase::ReleaseNotAddedYet;
            co_return Item();
        }
        candidates = Dbs::Releases().GetAllForName(name);
    }
    *problem = candidates.empty() ? Phrase::ReleaseNotFound : Phrase::ReleaseNameAmbiguous;
    if (std::ranges::any_of(candidates, [&](const Item& release) { return WasNamedByUser(release, name); })) {
        // So a document of that name may be another model's.
        const auto hasOtherName = [&](const Item& release) { return !Releases::MatchesName(release->Name(), name); };
        if (releaseInFolder && hasOtherName(releaseInFolder))
            co_return Item();
        std::erase_if(candidates, hasOtherName);
    }
    if (!candidates.empty() && Releases::MatchesSpelling(*candidates.front(), name))
        std::erase_if(candidates, [&](const Item& release) { return !Releases::MatchesSpelling(*release, name); });
    co_return releaseInFolder ? releaseInFolder : SelectIfUnambiguous(candidates);
}

} // namespace

Task<QStringList> AddNamedReleases(std::shared_ptr<Asset> asset, QString names, const CSV_MetadataGroup* sheets) {
    QStringList problems;
    for (const QString& name : SplitNames(names)) {
        Phrase problem = {};
        const bool isPhoto = IsPhotoName(name, *asset, *sheets);
        if (const Item release = co_await FindReleaseAsync(name, asset->FileOrRasterOrigPath(), isPhoto, &problem))
            asset->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(release->ID()); });
        else
            problems << Env::rsc(problem, name);
    }
    co_return problems;
}

} // namespace Velmora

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

/// Splits a list of names at its commas. A name may contain commas itself, such as "Doe, Jane". So the longest possible
/// text that is the name of an existing release counts as one name.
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

/// True if both files were in the same folder when they were added.
bool AreInSameFolder(const QString& path, const QString& other) {
    return !path.isEmpty() && QFileInfo(path).path() == QFileInfo(other).path();
}

/// True if the asset's folder contains a photo for sale with this name: the asset's own file, or a photo with a row in
/// a metadata sheet. Other pictures may be releases, since users also photograph the signed documents.
bool IsPhotoName(const QString& name, const Asset& asset, const CSV_MetadataGroup& sheets) {
    if (GetFileKind(name) != FileKind::Photo)
        return false;
    for (const QString& path : {asset.FileOrigPath(), asset.RasterOrigPath()})
        if (Util::StringEquals(Util::NormalizeForComparison(QFileInfo(path).fileName()),
                               Util::NormalizeForComparison(name)))
            return true;
    const QString assetPath = asset.FileOrRasterOrigPath();
    const CSV_Metadata* row = sheets.GetForFilePath(QFileInfo(assetPath).path() + '/' + name);
    // The picture is for sale if this row describes it. But a row may omit the extension: if the asset is the video
    // "1.mov", a row for "1" describes the video, and the picture "1.jpg" may be a release. So if the asset is a video,
    // the row must have the extension of a photo.
    return row && row->FileName() != "*"
           && (GetFileKind(assetPath) != FileKind::Video || GetFileKind(row->FileName()) == FileKind::Photo);
}

/// Returns the MD5 digest of a file, or an empty one if the file can't be read. The file's name may not be valid UTF-8.
QByteArray ComputeHash(const std::filesystem::path& path) {
    // Qt can't open a file whose name isn't valid UTF-8, because it converts the name to a QString.
    std::FILE* stream = std::fopen(path.c_str(), "rb");
    QFile file;
    QCryptographicHash hash(QCryptographicHash::Md5);
    if (stream && file.open(stream, QFile::ReadOnly, QFile::AutoCloseHandle) && hash.addData(&file))
        return hash.result();
    VL::ReportAppEvent(AppEvent::FileNotHashed, std::make_exception_ptr(Exception(qt_error_string())));
    return {};
}

/// Searches the folder of the asset's file for a document with this name. Returns its digest, which is empty if the
/// document can't be read. Returns nothing if there is no such document.
std::optional<QByteArray> FindDocumentHash(const QString& filePath, const QString& name) {
    const QString normalizedName = Util::NormalizeForComparison(name);
    const QString folder = QFileInfo(filePath).path();
    std::filesystem::path found;
    // Don't list the folder with Qt. Since version 6.8, its list ends at the first name that isn't valid UTF-8. Files
    // from old archives may have such names.
    std::error_code error;
    for (std::filesystem::directory_iterator files(QFileInfo(folder).filesystemFilePath(), error), end; files != end;
         files.increment(error)) {
        const QString fileName = Util::DecodeText(files->path().filename().native());
        const QFileInfo file(Util::NormalizeForComparison(fileName));
        // The metadata sheet may omit the extension of a release that is a PDF file. A release that is a picture needs
        // its extension, because a picture with the same name could be the asset itself.
        const bool isMatch =
            Util::StringEquals(file.fileName(), normalizedName)
            || (GetFileKind(fileName) == FileKind::Pdf && Util::StringEquals(file.completeBaseName(), normalizedName));
        // The folder may contain documents of two models called Sıla and Sila, so prefer the exact spelling.
        if (isMatch && files->is_regular_file(error)
            && (found.empty() || Releases::MatchesNameDistinguishingTurkishI(fileName, name)))
            found = files->path();
    }
    return found.empty() ? std::nullopt : std::optional(ComputeHash(found));
}

/// All candidates match the name in the metadata sheet. Returns the first one if they are probably the same release,
/// added several times: their documents are equal, or come from the same folder. Otherwise, returns null.
Item SelectIfUnambiguous(const std::vector<Item>& candidates) {
    const auto isSameAsFirst = [&](const Item& release) {
        const QByteArray& document = release->Data().FileHash;
        return release == candidates.front() || AreInSameFolder(release->FilePath(), candidates.front()->FilePath())
               || (!document.isEmpty() && document == candidates.front()->Data().FileHash);
    };
    return !candidates.empty() && std::ranges::all_of(candidates, isSameAsFirst) ? candidates.front() : Item();
}

/// True if the user has certainly given this name to the release. False if the name may come from the release's
/// document.
bool WasNamedByUser(const Item& release, const QString& name) {
    return GetFileKind(release->Name()) == FileKind::Other && !Releases::MatchesName(release->FileName(), name);
}

/// Searches for the release that a metadata sheet calls `name` in the row for the media file at `filePath`. If there is
/// none, or if several releases could be meant, returns null, and sets `problem` to the message for the user.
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
        // Example: the sheet says "Ana". The user has named one release "Ana", and another one, called "Eva", has the
        // document "Ana.pdf". Use the release "Ana". But if "Eva" comes from the asset's folder, the sheet could mean
        // either, so use none.
        const auto hasOtherName = [&](const Item& release) { return !Releases::MatchesName(release->Name(), name); };
        if (releaseInFolder && hasOtherName(releaseInFolder))
            co_return Item();
        std::erase_if(candidates, hasOtherName);
    }
    if (!candidates.empty() && Releases::MatchesNameDistinguishingTurkishI(*candidates.front(), name))
        std::erase_if(candidates, [&](const Item& release) {
            return !Releases::MatchesNameDistinguishingTurkishI(*release, name);
        });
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

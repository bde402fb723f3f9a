#include "operations/PartnerTracker.h"

#include "base/PathCheck.h"
#include "catalogue/Asset.h"
#include "media/FileKind.h"
#include "operations/FileGroup.h"

#include <QDir>

namespace Velmora {

namespace {

QString GetPath(const Asset& asset, bool isRaster) {
    return isRaster ? asset.RasterOrigPath() : asset.FileOrigPath();
}

/// Returns an empty fingerprint if the file can't be read.
FileFingerprint ReadIfPossible(const QString& path) {
    try {
        return FileFingerprint::Read(path);
    } catch (const Exception&) {
        return {};
    }
}

/// Finds the files that may be the partner of `path` in a new version of an illustration: the JPEG files for a vector
/// file, or the reverse. Finds the same files as an import of the whole folder.
std::vector<PartnerFacts::File> FindFilesWithSameName(const QString& path, const QString& currentPartner) {
    const QDir folder = QFileInfo(path).dir();
    // CreateListFromPaths returns one group for each name, in the order of the paths. So put `path` first. If there are
    // two vector files of one name, such as bee.eps and bee.EPS, the group gets the first one. So put `currentPartner`
    // second.
    QStringList paths{path};
    for (const QString& name : folder.entryList(QDir::Files))
        if (IsOneOf(GetFileKind(name), {FileKind::Vector, FileKind::Photo}))
            paths << folder.filePath(name);
    if (const qsizetype current = paths.indexOf(currentPartner); current > 0)
        paths.move(current, 1);
    const FileGroup group = FileGroup::CreateListFromPaths(paths, BatchType::Illustration).front();
    std::vector<PartnerFacts::File> files;
    for (const QString& partner :
         group.MainPath == path ? QStringList(group.RasterPath) + group.OtherRasterPaths : QStringList(group.MainPath))
        if (!partner.isEmpty())
            files.push_back({partner, ReadIfPossible(partner), QFileInfo(partner).lastModified()});
    return files;
}

} // namespace

Task<PartnerDecision> PartnerTracker::DecideAsync(std::shared_ptr<const Asset> asset, QString chosenPath, bool isRaster,
                                                  std::stop_token stop) const {
    // An illustration that has only a JPEG file gets no vector file, even if there is one beside the new JPEG file.
    if (isRaster && !asset->IsEPSIllustration())
        co_return PartnerDecision();
    PartnerFacts facts{.currentPath = GetPath(*asset, !isRaster),
                       .addedPartner = asset->GetAddedFile(!isRaster),
                       .replacedDigests = GetDigestsOfOldPartners(*asset, isRaster)};
    const QString& currentPath = facts.currentPath;
    facts.files = co_await OnPool([=] { return FindFilesWithSameName(chosenPath, currentPath); });
    const bool hasSameName = std::ranges::count(facts.files, currentPath, &PartnerFacts::File::path) > 0;
    facts.isCurrentInPlace = hasSameName || chosenPath == GetPath(*asset, isRaster);
    // The path of an asset that comes from the portal is only a file name.
    if (!hasSameName && QDir::isAbsolutePath(currentPath)) {
        try {
            const FileFingerprint current = co_await FileFingerprint::ReadAsync(currentPath, stop);
            const auto getTime = [currentPath] { return QFileInfo(currentPath).lastModified(); };
            facts.files.push_back({currentPath, current, co_await AccessFileAsync(currentPath, getTime, stop)});
        } catch (const TaskCancelled&) {
            throw;
        } catch (const Exception&) {
            // The current partner may be on another drive, which doesn't respond. Let it count as missing, so that the
            // chosen file can still be used.
        }
    }
    co_return DecideWhatBecomesOfPartner(facts);
}

QList<QByteArray> PartnerTracker::GetDigestsOfOldPartners(const Asset& asset, bool isRaster) const {
    const auto last = lastReplacements_.constFind(asset.ID());
    const bool wasPartnerReplaced =
        last != lastReplacements_.cend() && last->isRaster != isRaster && last->uploadOrder == asset.UploadOrder();
    return wasPartnerReplaced ? last->oldDigests : QList<QByteArray>();
}

void PartnerTracker::RememberReplacement(const Asset& before, bool isRaster, PartnerAction action) {
    const bool wasPartnerReplaced = !GetDigestsOfOldPartners(before, isRaster).isEmpty();
    // If both files were replaced, together or one after the other, the illustration is complete. The next replacement
    // begins a new version.
    if (action == PartnerAction::Take || (wasPartnerReplaced && action == PartnerAction::Keep)) {
        lastReplacements_.remove(before.ID());
        return;
    }
    Replacement& last = lastReplacements_[before.ID()];
    if (last.isRaster != isRaster)
        last.oldDigests.clear();
    last.isRaster = isRaster;
    last.uploadOrder = before.UploadOrder();
    const FileFingerprint& replaced = before.GetAddedFile(isRaster);
    last.oldDigests << replaced.Digest << replaced.PictureDigest;
}

} // namespace Velmora

#include "operations/IllustrationPartner.h"

#include <algorithm>

namespace Velmora {

namespace {

bool IsReadable(const PartnerFacts::File& file) {
    return !file.version.Digest.isEmpty();
}

} // namespace

PartnerDecision DecideOnPartner(const PartnerFacts& facts) {
    const auto& files = facts.files;
    // Other programs may write keywords or ratings into a JPEG file. That makes no new version.
    const auto hasCurrentPicture = [&](const PartnerFacts::File& file) {
        return IsReadable(file)
               && (file.version.Digest == facts.currentVersion.Digest
                   || file.version.PictureDigest == facts.currentVersion.PictureDigest);
    };
    const auto wasReplaced = [&](const PartnerFacts::File& file) {
        return facts.replacedDigests.contains(file.version.Digest)
               || facts.replacedDigests.contains(file.version.PictureDigest);
    };
    const auto current = std::ranges::find_if(
        files, [&](const PartnerFacts::File& file) { return file.path == facts.currentPath && IsReadable(file); });
    const bool wasExportedAgain = current != files.end() && !hasCurrentPicture(*current);

    // The current partner, if its place shows that it belongs to the chosen file.
    auto match = facts.isCurrentInPlace ? current : files.end();
    // The user may have moved or copied the partner to the folder of the chosen file.
    if (match == files.end())
        match = std::ranges::find_if(files, [&](const PartnerFacts::File& file) {
            return file.path != facts.currentPath && hasCurrentPicture(file);
        });

    // A picture such as lynx.jpeg beside lynx.jpg may be the new version or an old one. Only its time tells.
    const auto mayBeNewVersion = [&](const PartnerFacts::File& file) {
        return file.path != facts.currentPath && !hasCurrentPicture(file) && !wasReplaced(file)
               && (match == files.end() || file.changedAt > match->changedAt);
    };
    const bool isPartnerUnknown = match == files.end() && !wasExportedAgain && facts.replacedDigests.isEmpty();
    // An illustration from a sync may have no partner on this computer. Then there is no file to ask about.
    if (!facts.currentPath.isEmpty() && (isPartnerUnknown || std::ranges::any_of(files, mayBeNewVersion)))
        return {PartnerAction::Ask};
    if (wasExportedAgain)
        return {PartnerAction::Take, facts.currentPath};
    // Store the path of an unchanged copy, so that the asset knows it when the user exports both files to this folder
    // later.
    if (match != files.end() && match != current)
        return {PartnerAction::Keep, match->path};
    // The current file may have other metadata now, or a newer picture that the user knows of. Then read it again:
    // without a copy, the upload sends this file, and refuses it if it has another digest.
    if (current != files.end() && current->version.Digest != facts.currentVersion.Digest)
        return {PartnerAction::Keep, facts.currentPath};
    return {PartnerAction::Keep};
}

} // namespace Velmora

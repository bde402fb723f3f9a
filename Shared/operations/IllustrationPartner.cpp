#include "operations/IllustrationPartner.h"

#include <algorithm>

namespace Velmora {

namespace {

bool IsReadable(const PartnerFacts::File& file) {
    return !file.fingerprint.Digest.isEmpty();
}

} // namespace

PartnerDecision DecideWhatBecomesOfPartner(const PartnerFacts& facts) {
    const auto& files = facts.files;
    // Other programs may write keywords or ratings into a JPEG file. That makes no new version.
    const auto hasCurrentPicture = [&](const PartnerFacts::File& file) {
        return IsReadable(file)
               && (file.fingerprint.Digest == facts.addedPartner.Digest
                   || file.fingerprint.PictureDigest == facts.addedPartner.PictureDigest);
    };
    const auto wasReplaced = [&](const PartnerFacts::File& file) {
        return facts.replacedDigests.contains(file.fingerprint.Digest)
               || facts.replacedDigests.contains(file.fingerprint.PictureDigest);
    };
    const auto current = std::ranges::find_if(
        files, [&](const PartnerFacts::File& file) { return file.path == facts.currentPath && IsReadable(file); });
    const bool wasExportedAgain = current != files.end() && !hasCurrentPicture(*current);
    // The user has exported the partner to its old place, but the chosen file to another folder. These may be two
    // different versions. For example, the user may have exported both files to new folders after that, so that the
    // partner in the old place is out of date.
    if (wasExportedAgain && !facts.isCurrentInPlace)
        return {PartnerAction::Ask};

    // The current partner, if its folder and its name match those of the chosen file.
    auto match = facts.isCurrentInPlace ? current : files.end();
    // The user may have moved or copied the partner to the folder of the chosen file.
    if (match == files.end())
        match = std::ranges::find_if(files, [&](const PartnerFacts::File& file) {
            return file.path != facts.currentPath && hasCurrentPicture(file);
        });

    // A file such as lynx.jpeg beside lynx.jpg may be the new version or an old one. Only its time tells.
    const auto mayBeNewVersion = [&](const PartnerFacts::File& file) {
        return file.path != facts.currentPath && !hasCurrentPicture(file) && !wasReplaced(file)
               && (match == files.end() || file.modifiedAt > match->modifiedAt);
    };
    const bool isPartnerUnknown = match == files.end() && facts.replacedDigests.isEmpty();
    // An illustration from a sync may have no partner on this computer. Then there is no file to ask about.
    if (!facts.currentPath.isEmpty() && (isPartnerUnknown || std::ranges::any_of(files, mayBeNewVersion)))
        return {PartnerAction::Ask};
    if (wasExportedAgain)
        return {PartnerAction::Take, facts.currentPath};
    // The illustration keeps its partner. Its file has to be read again only in two cases: its metadata have changed,
    // or the same picture is also beside the chosen file. In the second case, the asset gets the path of that file,
    // because the user may export both files to this folder from now on.
    const auto kept = match == files.end() ? current : match;
    const bool isKnown = kept == files.end()
                         || (kept->path == facts.currentPath && kept->fingerprint.Digest == facts.addedPartner.Digest);
    return {PartnerAction::Keep, isKnown ? QString() : kept->path};
}

} // namespace Velmora

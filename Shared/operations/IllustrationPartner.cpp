#include "operations/IllustrationPartner.h"

#include <algorithm>

namespace Velmora {

PartnerDecision DecideOnPartner(const PartnerFacts& facts) {
    const auto& files = facts.files;
    const auto hasCurrentContent = [&](const PartnerFacts::File& file) {
        return !file.digest.isEmpty() && file.digest == facts.currentDigest;
    };
    const auto current = std::ranges::find(files, facts.currentPath, &PartnerFacts::File::path);
    const bool wasExportedAgain = current != files.end() && !hasCurrentContent(*current);

    // The current partner, if its place shows that it belongs to the chosen file.
    auto match = facts.isCurrentInPlace ? current : files.end();
    // The user may have moved or copied the partner to the folder of the chosen file.
    if (match == files.end())
        match = std::ranges::find_if(files, [&](const PartnerFacts::File& file) {
            return file.path != facts.currentPath && hasCurrentContent(file);
        });

    // A picture such as lynx.jpeg beside lynx.jpg may be the new version or an old one. Only its time tells.
    const auto mayBeNewVersion = [&](const PartnerFacts::File& file) {
        return file.path != facts.currentPath && !hasCurrentContent(file)
               && !facts.replacedDigests.contains(file.digest)
               && (match == files.end() || file.changedAt > match->changedAt);
    };
    const bool isPartnerUnknown = match == files.end() && !wasExportedAgain && facts.replacedDigests.isEmpty();
    // An illustration from a sync may have no partner on this computer. Then there is no file to ask about.
    if (!facts.currentPath.isEmpty() && (isPartnerUnknown || std::ranges::any_of(files, mayBeNewVersion)))
        return {PartnerAction::Ask};
    if (wasExportedAgain)
        return {PartnerAction::Take, facts.currentPath};
    // Take an unchanged copy, too, so that the asset knows its path when the user exports both files to this folder
    // later.
    if (match != files.end() && match != current)
        return {PartnerAction::Take, match->path};
    return {PartnerAction::Keep};
}

} // namespace Velmora

#include "operations/IllustrationPartner.h"

#include <algorithm>

namespace Velmora {

PartnerDecision DecideOnPartner(const PartnerFacts& facts) {
    const auto& files = facts.filesWithSameName;
    const auto hasCurrentContent = [&](const PartnerFacts::File& file) {
        return !file.digest.isEmpty() && file.digest == facts.currentDigest;
    };
    auto current = std::ranges::find(files, facts.currentPath, &PartnerFacts::File::path);
    // The user may have moved or copied the partner to the folder of the chosen file.
    if (current == files.end())
        current = std::ranges::find_if(files, hasCurrentContent);
    const bool isBesideChosenFile = current != files.end();

    // A picture such as lynx.jpeg beside lynx.jpg may be the new version or an old one. Only its time tells.
    const auto mayBeNewVersion = [&](const PartnerFacts::File& file) {
        return file.path != facts.currentPath && !hasCurrentContent(file)
               && !facts.replacedDigests.contains(file.digest)
               && (!isBesideChosenFile || file.changedAt > current->changedAt);
    };
    const bool mayBeOutdated =
        std::ranges::any_of(files, mayBeNewVersion) || (!isBesideChosenFile && facts.replacedDigests.isEmpty());
    // An illustration from a sync may have no partner on this computer. Then there is no file to ask about.
    if (mayBeOutdated && !facts.currentPath.isEmpty())
        return {PartnerAction::Ask};
    if (!isBesideChosenFile)
        return {PartnerAction::Keep};
    if (current->path == facts.currentPath && hasCurrentContent(*current))
        return {PartnerAction::Keep};
    // The partner was exported again, or an unchanged copy of it is beside the chosen file. Take the copy, too, so that
    // the asset knows its path when the user exports both files to this folder later.
    return {PartnerAction::Take, current->path};
}

} // namespace Velmora

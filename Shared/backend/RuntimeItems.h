#pragma once

#include "backend/AZU.h"
#include "backend/RuntimeItem.h"
#include "media/VideoTools.h"

namespace Velmora {

/// Everything that the program downloads while it runs: the video tools, a vocabulary per keyword language and the
/// phrases of each interface language. Reach it through Singleton<RuntimeItems>.
class RuntimeItems {
public:
    RuntimeItems();

    /// Finds the newest version of each item in the run-time folder and deletes the older ones. Once, at start-up.
    void ScanFolder();

    const RuntimeItem& GetExeItem(RuntimeExe tool) const;

    FFMpeg CreateFFMpeg() const { return FFMpeg(GetExeItem(RuntimeExe::FFMpeg).FullActivePath()); }

    FFProbe CreateFFProbe() const { return FFProbe(GetExeItem(RuntimeExe::FFProbe).FullActivePath()); }

    /// The vocabulary of a keyword language, by its index. Throws Exception when there is no such language.
    const RuntimeItem& GetTermDataItem(int language) const;

    /// Whether there is such a vocabulary, and none of its versions has come yet.
    bool NeedsTermDataDownload(int language) const;

    /// The phrases of an interface language. Empty when there is no such language.
    QString GetRscItemPath(const QString& language) const;

    /// Waits up to 30 seconds for a tool, or until it is told to stop. False when the tool hasn't come.
    Task<bool> TestIfValidAsync(RuntimeExe tool, std::stop_token stop = {}) const;

    /// Whether the store has told in this run what it has.
    bool HasStoreIndex() const { return storeIndex_.has_value(); }

    /// Downloads every item that is wanted and of which the store has a newer version. Reports its failures.
    Task<> DownloadMissingItemsAsync(std::stop_token stop);

    /// All items, in the order in which they are downloaded.
    const std::vector<RuntimeItem>& Items() const { return items_; }

private:
    Task<> DownloadAsync(RuntimeItem* item, AZU::RuntimeItem storeItem);

    std::vector<RuntimeItem> items_;
    /// Read once a run.
    std::optional<AZU::RuntimeItems> storeIndex_;
};

} // namespace Velmora

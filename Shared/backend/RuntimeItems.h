#pragma once

#include "backend/AZU.h"
#include "backend/RuntimeItem.h"
#include "media/VideoTools.h"

namespace Velmora {

/// The files that the program downloads after its installation: video tools, a vocabulary for each keyword language,
/// and texts for each interface language. Use `Singleton<RuntimeItems>::Instance()`.
class RuntimeItems {
public:
    RuntimeItems();

    /// Finds the latest installed version of each file, and deletes older versions. Runs once, when the program starts.
    void ScanFolder();

    const RuntimeItem& GetExeItem(RuntimeExe tool) const;

    FFMpeg CreateFFMpeg() const { return FFMpeg(GetExeItem(RuntimeExe::FFMpeg).FullActivePath()); }

    FFProbe CreateFFProbe() const { return FFProbe(GetExeItem(RuntimeExe::FFProbe).FullActivePath()); }

    /// Returns the vocabulary of the keyword language with this index. Throws Exception if there is no such language.
    const RuntimeItem& GetVocabularyFile(int languageIndex) const;

    /// True if our file store offers this vocabulary, but no version of it is installed.
    bool NeedsVocabularyDownload(int languageIndex) const;

    /// Returns the path of the file with the texts of this interface language. The file may not exist. Returns an empty
    /// text if the program doesn't support the language.
    QString GetRscItemPath(const QString& language) const;

    /// Waits up to 30 seconds until the tool is installed. Returns false if it isn't installed by then, or if a stop is
    /// requested.
    Task<bool> TestIfValidAsync(RuntimeExe tool, std::stop_token stop = {}) const;

    /// True if the index of our file store has been downloaded since the program started.
    bool HasStoreIndex() const { return storeIndex_.has_value(); }

    /// Downloads each file that the user needs and of which our file store has a newer version than the installed one.
    /// Reports failures, but doesn't throw them.
    Task<> DownloadMissingItemsAsync(std::stop_token stop);

    /// Returns all files in the order in which they are downloaded.
    const std::vector<RuntimeItem>& Items() const { return items_; }

private:
    Task<> DownloadAsync(RuntimeItem* item, AZU::RuntimeItem storeItem);

    std::vector<RuntimeItem> items_;
    /// The index of our file store, which is downloaded once in each run of the program.
    std::optional<AZU::RuntimeItems> storeIndex_;
};

} // namespace Velmora

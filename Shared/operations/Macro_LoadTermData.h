#pragma once

#include "operations/Macro.h"

namespace Velmora {

struct Language;

/// Loads the vocabulary from its files. There is one file in the default language, which also contains the category and
/// popularity of each term, and one in the keyword language.
class Macro_LoadTermData final : public Macro {
public:
    /// Loads the files that are not loaded yet or have a newer version, and updates the texts of the catalogue's terms.
    /// If a run is active, that run checks the files once more, and this call returns immediately.
    Task<> LoadAsync();

    /// Waits until the vocabulary of the keyword language is loaded, or until it is clear that it can't be loaded now.
    /// Without the vocabulary, the program knows only the name that the portal last used for a term. That name may be
    /// in another language, and several terms may share it.
    Task<> WaitForVocabularyAsync(std::stop_token stop);

    /// Sends our backend a list of the catalogue's terms that are missing in the vocabulary.
    void SendMissingTermData();

private:
    Task<> LoadNewVocabularyVersionsAsync();

    /// The version of the file that was loaded for each language.
    QHash<const Language*, int> loadedVersions_;
    bool needsAnotherLoad_ = false;
    /// If a vocabulary didn't arrive, WaitForVocabularyAsync doesn't wait for it again before this time. Otherwise, a
    /// server that doesn't answer would delay every submission. The key is the index of the language, and the time is
    /// that of Clock::MonotonicMs.
    QHash<int, qint64> noWaitUntil_;
};

} // namespace Velmora

#pragma once

#include "operations/Macro.h"

namespace Velmora {

struct Language;

/// Loads the vocabulary from its files: in the default language, which tells category and popularity too, and in the
/// keyword language.
class Macro_LoadTermData final : public Macro {
public:
    /// Loads what isn't loaded yet, or has come in a newer version since, and gives the catalogue's terms their texts.
    /// Ends at once when it runs already, which then looks once more.
    Task<> LoadAsync();

    /// Ends once the vocabulary of the keyword language is there, or can't be had now. Without it, a term goes by the
    /// name that the portal has used last, in whatever language, and that may be the bare word of one of several
    /// meanings.
    Task<> WaitForVocabularyAsync(std::stop_token stop);

    /// Reports the terms here that the vocabulary lacks.
    void SendMissingTermData();

private:
    Task<> LoadOnceAsync();

    /// Of what was loaded.
    QHash<const Language*, int> loadedVersions_;
    bool needsAnotherLoad_ = false;
    /// By the index of the language, and by Clock::Elapsed. Until then nobody waits for its vocabulary, or a store that
    /// doesn't answer would hold up each photo.
    QHash<int, qint64> noWaitUntil_;
};

} // namespace Velmora

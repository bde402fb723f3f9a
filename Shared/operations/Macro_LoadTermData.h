#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// Loads the vocabulary from its files: in the default language, which tells category and popularity too, and in the
/// keyword language.
class Macro_LoadTermData final : public Macro {
public:
    /// Loads what isn't loaded yet and gives the catalogue's terms their texts. Ends at once when it runs already.
    Task<> LoadAsync();

    /// Reports the terms here that the vocabulary lacks.
    void SendMissingTermData();
};

} // namespace Velmora

#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// Brings the run-time items up to date: video tools, vocabularies and phrases. Then it loads the vocabulary.
class Macro_UpdateRuntime final : public Macro {
public:
    /// Starts it. While it runs, it goes on with one more round then: the settings may ask for other items by now.
    void Request();

private:
    Task<> RequestAsync();

    bool requested_ = false;
};

} // namespace Velmora

#pragma once

#include "base/Task.h"
#include "operations/Macro.h"

namespace Velmora {

/// Sends the upload dates of assets from version 2 of the program to our backend, once for each account. This begins a
/// minute after the program has started.
class Macro_ImportV2Dates final : public Macro {
public:
    void SendOldUploadDatesToBackend();

private:
    Task<> ImportAsync();
};

} // namespace Velmora

#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// Downloads and unpacks a newer version of the program, if it has a valid signature.
class Macro_DownloadSoftUpdate final : public Macro {
public:
    /// Asks the backend which versions of the program are the latest, and stores the answer in Env::Current(). The
    /// program calls this when it starts.
    static Task<> CheckForProgramUpdateAsync();

    /// Starts the download, and raises VL::LatestSoftVersionChanged when it ends. Does nothing if no newer version is
    /// known, or if an earlier call has already started the download.
    void Request();

private:
    Task<> RequestAsync();

    bool requested_ = false;
};

} // namespace Velmora

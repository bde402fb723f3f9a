#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// Downloads and unpacks a newer version of the program, if its maker has signed it.
class Macro_DownloadSoftUpdate final : public Macro {
public:
    /// Asks the backend which versions are the newest. For the program's start.
    static Task<> FetchLatestVersionsAsync();

    /// Once in a run of the program, if a newer version is known. VL::LatestSoftVersionChanged tells of its end.
    void Request();

private:
    Task<> RequestAsync();

    bool requested_ = false;
};

} // namespace Velmora

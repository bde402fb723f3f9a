#pragma once

#include "runtime/AppEvent.h"
#include "sync/ThumbMacro.h"

namespace Velmora {

/// Downloads releases from the portal's storage, and makes pictures of them. Releases are signed documents that allow
/// the use of an asset. Only GetReleasesAsync requests these downloads, and no sync calls that function yet.
class Macro_DownloadReleaseThumbs final : public ThumbMacro {
public:
    /// Raised for each release whose pictures have been made.
    Event<> ThumbsChanged;

    Macro_DownloadReleaseThumbs() : ThumbMacro(AppEvent::ReleaseThumbNotDownloaded) {}

protected:
    Task<> HandleAsync(QUuid releaseID) override;
};

} // namespace Velmora

#pragma once

#include "runtime/AppEvent.h"
#include "sync/ThumbMacro.h"

namespace Velmora {

/// Fetches the documents of releases from the portal's storage, by their StorageURL, and makes their pictures. It
/// stands ready for GetReleasesAsync.
class Macro_DownloadReleaseThumbs final : public ThumbMacro {
public:
    /// After each release that got its pictures.
    Event<> ThumbsChanged;

    Macro_DownloadReleaseThumbs() : ThumbMacro(AppEvent::ReleaseThumbNotDownloaded) {}

protected:
    Task<> HandleAsync(QUuid releaseID) override;
};

} // namespace Velmora

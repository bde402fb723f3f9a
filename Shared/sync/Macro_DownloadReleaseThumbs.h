#pragma once

#include "runtime/AppEvent.h"
#include "sync/ThumbMacro.h"

namespace Velmora {

/// Fetches the documents of releases from the portal's storage, and makes their pictures. It stands ready for
/// GetReleasesAsync.
class Macro_DownloadReleaseThumbs final : public ThumbMacro {
public:
    /// After each release that got its pictures.
    Event<> ThumbsChanged;

    Macro_DownloadReleaseThumbs() : ThumbMacro(AppEvent::ThumbNotDownloaded) {}

    /// For a release that knows its StorageURL.
    void Request(const QUuid& releaseID);

protected:
    Task<> HandleAsync(QUuid releaseID) override;
};

} // namespace Velmora

#pragma once

#include "runtime/AppEvent.h"
#include "sync/ThumbMacro.h"

namespace Velmora {

/// Downloads the pictures of briefs. The sync requests them.
class Macro_DownloadBriefThumbs final : public ThumbMacro {
public:
    /// Raised for each brief whose pictures have been downloaded.
    Event<> ThumbsChanged;

    Macro_DownloadBriefThumbs() : ThumbMacro(AppEvent::BriefThumbNotDownloaded) {}

protected:
    Task<> HandleAsync(QUuid briefID) override;
};

} // namespace Velmora

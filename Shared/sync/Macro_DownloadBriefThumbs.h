#pragma once

#include "runtime/AppEvent.h"
#include "sync/ThumbMacro.h"

namespace Velmora {

/// Fetches the pictures of creative briefs.
class Macro_DownloadBriefThumbs final : public ThumbMacro {
public:
    /// After each brief that got its pictures.
    Event<> ThumbsChanged;

    Macro_DownloadBriefThumbs() : ThumbMacro(AppEvent::BriefThumbNotDownloaded) {}

protected:
    Task<> HandleAsync(QUuid briefID) override;
};

} // namespace Velmora

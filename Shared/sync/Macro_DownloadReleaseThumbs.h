#pragma once

#include "sync/ThumbMacro.h"

#include <QHash>

namespace Velmora {

/// Fetches the documents of releases from the portal's storage, and makes their pictures.
class Macro_DownloadReleaseThumbs final : public ThumbMacro {
public:
    /// After each release that got its pictures.
    Event<> ThumbsChanged;

    Macro_DownloadReleaseThumbs() : ThumbMacro(AppEvent::ThumbNotDownloaded) {}

    void Request(const QUuid& releaseID, const QString& storageUrl);

protected:
    Task<> HandleAsync(QUuid releaseID) override;

private:
    QHash<QUuid, QString> storageUrls_;
};

} // namespace Velmora

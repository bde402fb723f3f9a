#pragma once

#include "portal/KRT_Release.h"
#include "upload/UploadStep.h"

namespace Velmora {

/// Brings the releases of an asset into its batch on the portal, and links them to its contribution. A release has no
/// portal ID here: it is known there by its file name.
class ReleaseUpload : public UploadStep {
public:
    explicit ReleaseUpload(const Context& context) : UploadStep(context) {}

    /// What the portal calls the releases of an asset. One that is corrected gets another name.
    static QSet<QString> NamesOf(const Asset& asset);

    /// The name of a release that is still linked although the asset has lost it, or has it in a corrected form.
    static std::optional<QString> StaleLinkOf(const Context& context);

    /// As a step of its own, which moves the asset on, or out of the queue.
    Task<> UploadReleasesAsync();

    /// Those that it gets or that are corrected meanwhile are linked too, and stale links are taken away. What was
    /// linked before a failure stays.
    Task<> LinkReleasesAsync();

private:
    Task<> LinkEachAsync();
    Task<> UnlinkAsync(QString name);
    Task<QString> UploadReleaseWithRetriesAsync(Release release);
    Task<QString> FindOrUploadAsync(Release release);
    Task<> UploadFileAsync(QString path, QString releaseID);

    KRT_Releases onPortal_;
    /// Whether the history tells of the failure already.
    bool isTold_ = false;
};

} // namespace Velmora

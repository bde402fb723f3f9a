#pragma once

#include "portal/KRT_Release.h"
#include "upload/UploadStep.h"

namespace Velmora {

/// Brings the releases of an asset into its batch on the portal, and links them to its contribution. A release has no
/// portal ID here: it is known there by its file name.
class ReleaseUpload : public UploadStep {
public:
    explicit ReleaseUpload(const Context& context) : UploadStep(context) {}

    /// What the releases of an asset are called here: by what the portal calls them, and by what that doesn't tell. One
    /// that is corrected gets another name.
    static QStringList GetReleaseKeys(const Asset& asset);

    /// Whether the contribution has exactly the releases of the asset, as far as this program linked them.
    static bool AreLinked(const Context& context);

    /// Whether the asset has other releases than its contribution was linked to, by whichever run of the program.
    static bool HaveChanged(const Asset& asset);

    /// LinkReleasesAsync as a step of its own, which moves the asset on, or out of the queue.
    Task<> UploadReleasesAsync();

    /// Links the asset's releases, also those that it gets or that are corrected meanwhile, and takes stale links away.
    /// What was linked before a failure stays.
    Task<> LinkReleasesAsync();

private:
    /// A release that may still be linked although the asset has lost it, or has it in a corrected form.
    static std::optional<QString> FindStaleLink(const Asset& asset);
    std::shared_ptr<Release> FindUnlinkedRelease() const;
    Task<> UpdateLinksAsync();
    Task<> LinkAsync(Release release);
    bool ForgetIfFileMissing(const QString& key, const QString& id);
    Task<> SaveLinkAsync(QString key);
    /// Takes all of that name away but this one.
    Task<> UnlinkAsync(QString key, QString exceptID);
    Task<QString> UploadReleaseWithRetriesAsync(Release release);
    Task<QString> FindOrUploadAsync(Release release);
    Task<QString> FindUploadedAsync(QString key);
    Task<> DeleteIncompleteAsync(QString key);
    Task<> CreateReleaseAsync(Release release, QString* id);
    /// What the batch notes of it in its BegunReleases.
    std::optional<QString> GetBegunReleaseID(const QString& key) const;
    void SetBegunReleaseID(const QString& key, const std::optional<QString>& id) const;
    Task<> UploadFileAsync(QString path, QString releaseID);

    KRT_Releases releasesOnPortal_;
    /// Whether the history tells of the failure already.
    bool isFailureInHistory_ = false;
};

} // namespace Velmora

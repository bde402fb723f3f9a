#pragma once

#include "portal/KRT_Release.h"
#include "upload/UploadStep.h"

namespace Velmora {

/// Uploads the releases of an asset, which are documents that permit the use of a picture, and links them to the
/// asset's contribution on the portal. Macro_UploadAssets runs this step after AssetUpload. AssetSubmission uses it
/// too, in case the releases have changed. For each release, it works in this order:
///
/// 1. Look for the release in the asset's batch on the portal. Upload it if it isn't there.
/// 2. Remove the contribution's links to other copies of the release.
/// 3. Link the release to the contribution.
///
/// At the end, it removes the links to releases that the asset no longer has.
class ReleaseUpload : public UploadStep {
public:
    explicit ReleaseUpload(const Context& context) : UploadStep(context) {}

    /// Returns a key for each of the asset's releases, by which the program finds the release on the portal. The key
    /// contains the release's file name there and depends on its data. So after the user has corrected a release, it
    /// isn't found, and is uploaded again.
    static QStringList GetKeysToFindReleasesOnPortal(const Asset& asset);

    /// True if this run of the upload has linked all of the asset's releases to its contribution, and no link to
    /// another release is left.
    static bool AreReleasesLinkedToContribution(const Context& context);

    /// True if the asset's releases differ from those that this upload or an earlier one has linked to its
    /// contribution.
    static bool HaveReleasesChanged(const Asset& asset);

    /// Runs LinkReleasesAsync as a separate step of the upload. Then queues the asset for its submission, or takes it
    /// out of the queue after a failure.
    Task<> UploadReleasesAsync();

    /// Uploads and links the asset's releases, including those that the user adds or corrects meanwhile. Then removes
    /// the links to releases that the asset no longer has. After a failure, the links that were already made stay.
    Task<> LinkReleasesAsync();

private:
    /// Returns the key of a release whose link has to be removed, because the user has removed the release from the
    /// asset or corrected it. Returns nullopt if there is none.
    static std::optional<QString> FindReleaseToUnlinkFromContribution(const Asset& asset);
    /// Returns a release of the asset that this run hasn't linked yet. Null if it has linked them all.
    std::shared_ptr<Release> FindReleaseToLinkToContribution() const;
    Task<> LinkAndUnlinkReleasesAsync();
    Task<> LinkReleaseToContributionAsync(Release release);
    Task<bool> ForgetUploadIfPortalLostFileAsync(QString releaseKey, QString idOnPortal);
    Task<> SaveReleaseKeyBeforeLinkingAsync(QString key);
    /// Removes the contribution's links to releases with this key, except to the release with the ID `exceptID`. The
    /// batch may contain several copies of a release, which all have the same key.
    Task<> UnlinkReleasesFromContributionAsync(QString key, QString exceptID);
    Task<QString> UploadReleaseWithRetriesAsync(Release release);
    Task<QString> FindOrUploadReleaseAsync(Release release);
    Task<QString> FindUploadedReleaseAsync(QString key);
    Task<> DeleteIncompleteReleasesAsync(QString key);
    Task<> CreateReleaseAsync(Release release, QString* id);
    /// Returns how far this program has come with the upload of a release, as stored in the batch's BegunReleases:
    ///
    /// - nullopt: no upload has begun, or the portal already lists the document.
    /// - an empty text: the upload has begun, but may be incomplete.
    /// - the portal's ID of the release: the upload is complete, but the portal hasn't listed the document yet.
    std::optional<QString> GetBegunReleaseID(const QString& key) const;
    void SetBegunReleaseID(const QString& key, const std::optional<QString>& id) const;
    Task<> UploadFileAsync(Release release, QString releaseID);

    /// The releases of the batch, as the portal last listed them, and those that this object has uploaded since.
    KRT_Releases releasesOnPortal_;
    /// True if the history already shows why a release could not be uploaded. UploadReleasesAsync then doesn't add the
    /// same failure again.
    bool isFailureInHistory_ = false;
};

} // namespace Velmora

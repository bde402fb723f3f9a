#pragma once

#include "catalogue/Asset.h"
#include "portal/KRT_Contribution.h"

namespace Velmora {

/// Sends the fields and keywords of an asset to its contribution, which is the portal's record of the asset.
/// AssetUpload, AssetSubmission and the sync use this class. WriteToPortalAsync works in this order:
///
/// 1. Wait until earlier writes of the same asset have finished, so that the latest edits arrive last.
/// 2. Check the keywords with the portal.
/// 3. Get the changes that others have made on the portal, and merge them into the asset.
/// 4. Send the user's edits, up to three times if the portal refuses some of them.
/// 5. Merge the portal's answer into the asset.
class AssetMetadataWriter {
public:
    AssetMetadataWriter(std::shared_ptr<Asset> asset, std::stop_token stop)
        : asset_(std::move(asset)), stop_(std::move(stop)) {}

    /// Copies changes from the portal into the asset. Somebody may have made them on the portal's web site or on
    /// another computer. Fields with edits that the portal doesn't have yet keep the user's values.
    ///
    /// If the portal has replaced the texts of a video with those of its camera, the asset keeps its own texts, and the
    /// next write sends all fields.
    static void MergePortalChanges(Asset& asset, const KRT_Contribution& contribution);

    /// True if the user has edited the asset, and the portal doesn't have these edits yet. Changes of files and
    /// releases count too.
    static bool HasUnsentEdits(const Asset& asset);
    /// True if some of the asset's keywords still have to be looked up in the vocabulary. They can't be sent before
    /// that.
    static bool HasKeywordsToLookUp(const Asset& asset);
    /// Returns the keywords that match none of the asset's terms, and so aren't sent to the portal. Unlike
    /// GetUnknownOrAmbiguousKeywords, includes keywords that the program hasn't looked up in the vocabulary yet.
    static QStringList KeywordsWithoutTerm(const Asset& asset);
    /// Returns the keywords that the program has looked up in the vocabulary, but can't assign to a term. The agency
    /// doesn't know them, or they have several meanings and the user has to choose one. They can't be sent.
    static QStringList GetUnknownOrAmbiguousKeywords(const Asset& asset);

    /// True if the asset has changed in a way that matters to the portal. Ignores values that the program also updates
    /// in the background: the time of the last change, whether the thumbnail has a watermark, the keywords that the
    /// agency suggests for the thumbnail, the statistics, and the copies of the asset as the portal had it
    /// (AssetPortalState).
    static bool HasChanged(const AssetFields& before, const AssetFields& now);

    /// Throws if the program doesn't have the agency's field rules for this type of asset. Without these rules, a write
    /// would leave out most fields, and the portal's empty values would then replace those in the catalogue.
    static void ThrowIfNoPortalRulesForType(const Asset& asset);

    /// Sends the user's unsent edits of an asset that is already uploaded.
    static Task<> PushToPortalAsync(std::shared_ptr<Asset> asset, std::stop_token stop);

    /// True while the asset's metadata is being sent to the portal. A sync skips the asset meanwhile: it can't tell
    /// whether the data that it has fetched is newer than the portal's answer to this write.
    static bool IsBeingWrittenToPortal(const QUuid& assetID);

    /// Waits until no write of this asset is running.
    static Task<> WaitForWritesToPortalAsync(QUuid assetID, std::stop_token stop);

    /// Gets the asset's contribution while no write of this asset is running. Otherwise, a sync could send an edit
    /// before the answer arrives. The answer would still have the old value, and MergePortalChanges would undo the
    /// edit.
    static Task<KRT_Contribution> GetContributionBetweenWritesAsync(std::shared_ptr<Asset> asset, std::stop_token stop);

    /// Sends all fields and keywords that the portal doesn't have yet. Returns the contribution as the portal has it
    /// afterwards. Throws MetadataRefused if the portal doesn't accept everything even after further attempts, and
    /// UnusableFile if the portal can't read the asset's file.
    Task<KRT_Contribution> WriteToPortalAsync();

    /// True if the last write included all edits that the user has made so far.
    bool HasSentAllEdits() const { return sentFields_ == asset_->SharedData(); }

    /// Returns the asset's terms and the keywords that were sent, as text for a report to the backend.
    QString AsLogStr() const;

private:
    Task<> ValidateAndStoreKeywordsToSendAsync(TermRefs terms);
    Task<KRT_Contribution> AttemptWriteToPortalAsync(bool isFirstAttempt);
    QString GetRefusalReason(const KRT_Contribution& answer) const;

    const std::shared_ptr<Asset> asset_;
    const std::stop_token stop_;
    /// The terms that the program has last checked with the portal, and the keywords that the portal accepts for them.
    std::optional<TermRefs> checkedTerms_;
    std::vector<KRT_SubmissionTermUpdate> validKeywords_;
    /// False if `validKeywords_` lacks some of the terms, because the program doesn't know their texts in the current
    /// keyword language.
    bool areKeywordsComplete_ = true;
    /// True if the portal read the asset's file during the last write, and overwrote fields with metadata from the
    /// file. These fields have to be sent again.
    bool wasOverwrittenByPortal_ = false;
    /// The asset's fields after the last write. Not updated if the user edited the asset during that write, so that
    /// HasSentAllEdits returns false.
    std::shared_ptr<const AssetFields> sentFields_;
};

} // namespace Velmora

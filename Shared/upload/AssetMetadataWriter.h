#pragma once

#include "catalogue/Asset.h"
#include "portal/KRT_Contribution.h"

namespace Velmora {

/// Writes the fields and keywords of an asset of the catalogue to its contribution on the portal. Writes of one asset
/// wait for each other, so that the latest arrives last. Each answer brings what is new there, and so agrees on what
/// the asset is from then on.
class AssetMetadataWriter {
public:
    AssetMetadataWriter(std::shared_ptr<Asset> asset, std::stop_token stop)
        : asset_(std::move(asset)), stop_(std::move(stop)) {}

    /// Takes over what was changed on the portal, be it by somebody on its web site or from another computer.
    static void MergePortalChanges(Asset& asset, const KRT_Contribution& contribution);

    /// Whether the user has changed something that the portal lacks.
    static bool HasUnsentEdits(const Asset& asset);
    /// Whether keywords of it have yet to be looked up, and so can't be sent.
    static bool HasKeywordsToLookUp(const Asset& asset);
    /// Its free keywords for which it has no term: neither one of their meanings nor the keyword itself.
    static QStringList KeywordsWithoutTerm(const Asset& asset);
    /// Those of them that were looked up. They can't be sent, since the agency doesn't know them, or they have several
    /// meanings and the user has chosen none.
    static QStringList KeywordsAwaitingChoice(const Asset& asset);

    /// Whether an asset has changed in more than its picture, with what follows from that, and its figures. Those come
    /// by themselves, and the portal is neither told nor asked about them.
    static bool HasChanged(const AssetFields& before, const AssetFields& now);

    /// Throws when the agency's rules for assets of its kind are missing. A write would leave out most fields, and the
    /// answer would empty them here.
    static void RequireFieldRules(const Asset& asset);

    /// For an asset that was edited after its upload.
    static Task<> PushAsync(std::shared_ptr<Asset> asset, std::stop_token stop);

    /// Whether a write of the asset is on its way. What anybody reads on the portal by then may be newer than its
    /// answer.
    static bool IsBeingWritten(const QUuid& assetID);

    /// Ends when no write of the asset is on its way any more.
    static Task<> WaitForWritesAsync(QUuid assetID, std::stop_token stop);

    /// Writes what the portal lacks of the asset as it is now. Keywords are checked with the portal first, unless they
    /// were before. Throws MetadataRefused when the portal doesn't take all of it at the second attempt either, and
    /// UnusableFile.
    Task<KRT_Contribution> WriteAsync();

    /// Whether the portal has all edits so far.
    bool HasSentAllEdits() const { return sentFields_ == asset_->SharedData(); }

    /// The keywords, as they are and as they were written, for an event.
    QString AsLogStr() const;

private:
    Task<> CheckKeywordsAsync(TermRefs terms);
    Task<KRT_Contribution> AttemptWriteAsync(bool isFirstAttempt);
    QString GetRefusalReason(const KRT_Contribution& answer) const;

    const std::shared_ptr<Asset> asset_;
    const std::stop_token stop_;
    std::optional<TermRefs> checkedTerms_;
    std::vector<KRT_SubmissionTermUpdate> validKeywords_;
    /// Whether those are all of them.
    bool areKeywordsComplete_ = true;
    /// Whether the portal has read the file between the latest write and its answer, and the asset is not as written
    /// there.
    bool wasOverwrittenByPortal_ = false;
    std::shared_ptr<const AssetFields> sentFields_;
};

} // namespace Velmora

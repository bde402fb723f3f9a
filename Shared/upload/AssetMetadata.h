#pragma once

#include "catalogue/Asset.h"
#include "portal/KRT_Contribution.h"

namespace Velmora {

/// Writes the fields and keywords of an asset of the catalogue to its contribution on the portal. Writes of one asset
/// wait for each other, so that the latest arrives last. The asset counts as sent only if nobody changed it while they
/// were on their way.
class AssetMetadata {
public:
    /// What becomes of the keywords when the text of one is not known.
    enum class UnknownTerms { LeaveOut, KeepThePortals };

    AssetMetadata(std::shared_ptr<Asset> asset, std::stop_token stop, UnknownTerms unknown = UnknownTerms::LeaveOut)
        : asset_(std::move(asset)), stop_(std::move(stop)), unknown_(unknown) {}

    /// Whether the portal has all that the user has entered, though the asset may still count as unsent.
    static bool IsSent(const Asset& asset, const KRT_Contribution& contribution);

    /// Whether it was submitted without something that the user has changed since.
    static bool HasLateEdits(const Asset& asset);

    /// For an asset that was edited after its upload.
    static Task<KRT_Contribution> PushAsync(std::shared_ptr<Asset> asset, std::stop_token stop);

    /// Writes the asset as it is now. Its keywords are checked with the portal first, unless they were before.
    Task<KRT_Contribution> WriteAsync();

    /// Whether the portal has all edits so far.
    bool IsCurrent() const { return sent_ == asset_->Shared(); }

    /// The keywords, as they are and as they were written, for an event.
    QString AsLogStr() const;

private:
    const std::shared_ptr<Asset> asset_;
    const std::stop_token stop_;
    const UnknownTerms unknown_;
    std::optional<TermRefs> checked_;
    std::optional<std::vector<KRT_SubmissionTermUpdate>> keywords_;
    std::shared_ptr<const AssetFields> sent_;
};

} // namespace Velmora

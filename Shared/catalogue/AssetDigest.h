#pragma once

#include "base/Task.h"
#include "catalogue/Asset.h"
#include "catalogue/DigestMulti.h"

#include <functional>
#include <map>

namespace Velmora {

/// Summarises the selected assets for the asset form, which shows them together: the values that they have in common,
/// and where they differ.
///
/// Create a new digest for each selection. It doesn't follow later changes of the assets. Fields, keywords and releases
/// are summarised when they are first needed. Use the digest on the main thread. Only CreateAsync does a part of its
/// work on the thread pool.
class AssetDigest {
public:
    using AssetList = std::vector<std::shared_ptr<Asset>>;
    using Predicate = std::function<bool(const Asset&)>;

    AssetDigest() : AssetDigest(AssetList()) {}

    explicit AssetDigest(const AssetList& selection);

    /// Creates a digest of a large selection without blocking the main thread: the thread pool summarises the releases,
    /// the fields and the keywords. If `fields` or `keywords` is false, the main thread summarises these when they are
    /// first needed.
    static Task<std::shared_ptr<AssetDigest>> CreateAsync(AssetList selection, bool fields, bool keywords);

    // The selected assets. Those that can't be edited, for example because they are submitted, count as ignored: the
    // asset form doesn't change them.

    const AssetList& EditableAssets() const { return editable_; }

    const AssetList& IgnoredAssets() const { return ignored_; }

    int EditableAssetCount() const { return int(editable_.size()); }

    int IgnoredAssetCount() const { return int(ignored_.size()); }

    int TotalAssetCount() const { return EditableAssetCount() + IgnoredAssetCount(); }

    bool IsMulti() const { return editable_.size() > 1; }

    /// These functions return the only selected asset that can be edited, and the only one that can't. Null if there is
    /// none, or more than one.
    std::shared_ptr<Asset> EditableAsset() const { return editable_.size() == 1 ? editable_.front() : nullptr; }

    std::shared_ptr<Asset> IgnoredAsset() const { return ignored_.size() == 1 ? ignored_.front() : nullptr; }

    /// Returns how many editable assets have this type.
    int TypeCount(AssetType type) const { return typeCounts_.value(type); }

    /// True if `predicate` is true for any selected asset.
    bool AnyFieldIs(const Predicate& predicate) const;

    /// A faster AnyFieldIs for conditions that depend only on the asset's type on the portal (AssetAPIType) and on
    /// whether it has a main file. The portal's rules for fields are such conditions.
    bool AnyAssetTypeMatches(const Predicate& predicate) const;

    /// True if `predicate` is true for all editable assets.
    bool AllFieldsAre(const Predicate& predicate) const {
        return std::ranges::all_of(editable_, [&](const auto& asset) { return predicate(*asset); });
    }

    /// Returns the editable assets for which `predicate` is true.
    AssetList Filter(const Predicate& predicate) const;

    // Returns the values of a field in the selected assets, as in `digest.Field<QString>(FieldDef::Title)`. T is
    // QString, qint32, DateTime, const Country* or bool. If the account's site doesn't have the field, the result is
    // empty.

    template <typename T>
    const auto& Field(FieldDef field) const {
        return std::get<std::conditional_t<std::same_as<T, bool>, DigestBool, DigestMulti<T>>>(GetFieldSummary(field));
    }

    /// Returns a text with each error of a field, and how many of the editable assets have it. `errors` returns the
    /// errors of one asset.
    QString GetFieldErrors(const std::function<QString(const Asset&)>& errors) const;

    // Keywords.

    /// Returns the IDs of all terms that the selected assets have, and how many assets have each term. Only editable
    /// assets are counted, unless there are none.
    const DigestMulti<qint32>& Terms() const;
    /// Returns the keywords of the selected assets for which no term was found or chosen yet.
    const DigestMulti<QString>& Keywords() const;

    AssetList EditableAssetsWithTag(const QString& keyword) const;
    AssetList EditableAssetsWithTerm(qint32 id) const;
    AssetList EditableAssetsWithCandidate(const QString& text) const;

    /// Returns the number of the group in which the keyword pane shows a term. `assetCount` is the number of editable
    /// assets that have the term. Groups with lower numbers come first.
    int GetTermSortOrder(qint32 termID, int assetCount) const;

    /// The agency suggests keywords for a title, or for the picture of an asset. These functions return the first title
    /// and the ID of the first asset in the selection. Only editable assets count. Empty if there is none.
    QString TitleForTextualSuggestions() const;
    QString IDForVisualSuggestions() const;

    // Releases.

    /// Returns how many selected assets have the release.
    int GetReleaseCount(const QUuid& releaseID) const;
    /// Returns true if all editable assets have the release, false if none has it, and nullopt if some have it. Without
    /// editable assets, all selected ones count.
    std::optional<bool> GetReleaseSelection(const QUuid& releaseID) const;

    /// Returns the batches of the selected assets.
    const QSet<QUuid>& BatchIDs() const { return GetReleaseSummary().batches; }

    /// True if any asset in the batches of the selected assets has the release.
    bool ReleaseIsInBatch(const QUuid& releaseID) const;
    /// Returns how many releases of the selected assets have errors.
    int GetReleaseErrorCount() const;

private:
    using FieldDigest = std::variant<DigestMulti<QString>, DigestMulti<qint32>, DigestMulti<DateTime>,
                                     DigestMulti<const Country*>, DigestBool>;

    struct KeywordCounts {
        DigestMulti<qint32> terms;
        DigestMulti<QString> keywords;
    };

    struct ReleaseCount {
        int editable = 0;
        int all = 0;
    };

    struct ReleaseSummary {
        QHash<QUuid, ReleaseCount> counts;
        QSet<QUuid> batches;
        QSet<QUuid> releasesInBatches;
    };

    template <typename Action>
    void ForEachAsset(Action action) const {
        for (const AssetList* list : {&editable_, &ignored_})
            for (const auto& asset : *list)
                action(*asset);
    }

    void Add(const std::shared_ptr<Asset>& asset);
    void CacheDistinctFieldValues(bool withFieldsOfQuarrinSite) const;
    const FieldDigest& GetFieldSummary(FieldDef field) const;
    const KeywordCounts& GetKeywordCounts() const;
    const ReleaseSummary& GetReleaseSummary() const;

    AssetList editable_;
    AssetList ignored_;
    QHash<AssetType, int> typeCounts_;
    std::map<std::pair<AssetAPIType, bool>, std::shared_ptr<Asset>> examplesByType_;
    mutable std::optional<std::map<FieldDef, FieldDigest>> fields_;
    mutable std::optional<KeywordCounts> keywords_;
    mutable std::optional<ReleaseSummary> releases_;
};

} // namespace Velmora

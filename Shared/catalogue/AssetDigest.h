#pragma once

#include "base/Task.h"
#include "catalogue/Asset.h"
#include "catalogue/DigestMulti.h"

#include <functional>
#include <map>

namespace Velmora {

/// What the selected assets have in common and where they differ, for editors that show them as one.
///
/// It is made anew for each selection, and doesn't follow what happens to the assets later. Each of its three parts is
/// worked out when it is first asked for. Main thread only.
class AssetDigest {
public:
    using AssetList = std::vector<std::shared_ptr<Asset>>;
    using Predicate = std::function<bool(const Asset&)>;

    AssetDigest() : AssetDigest(AssetList()) {}

    explicit AssetDigest(const AssetList& selection);

    /// For a selection that is too large to wait for: reads it in turns, and has the pool work out the fields, the
    /// keywords or both.
    static Task<std::shared_ptr<AssetDigest>> CreateAsync(AssetList selection, bool fields, bool keywords);

    // The selection. Editors change only those that may be edited, and tell about the others.

    const AssetList& EditableAssets() const { return editable_; }

    const AssetList& IgnoredAssets() const { return ignored_; }

    int EditableAssetCount() const { return int(editable_.size()); }

    int IgnoredAssetCount() const { return int(ignored_.size()); }

    int TotalAssetCount() const { return EditableAssetCount() + IgnoredAssetCount(); }

    bool IsMulti() const { return editable_.size() > 1; }

    /// None unless there is exactly one.
    std::shared_ptr<Asset> EditableAsset() const { return editable_.size() == 1 ? editable_.front() : nullptr; }

    std::shared_ptr<Asset> IgnoredAsset() const { return ignored_.size() == 1 ? ignored_.front() : nullptr; }

    /// The editable ones of a kind.
    int TypeCount(AssetType type) const { return typeCounts_.value(type); }

    /// Whether it holds for any asset of the selection.
    bool AnyFieldIs(const Predicate& predicate) const;

    /// AnyFieldIs for what depends only on an asset's kind at the portal and on its having a file, as the rules of
    /// fields do. A selection has few such kinds.
    bool AnyTypeIs(const Predicate& predicate) const;

    /// Whether it holds for all editable assets.
    bool AllFieldsAre(const Predicate& predicate) const {
        return std::ranges::all_of(editable_, [&](const auto& asset) { return predicate(*asset); });
    }

    /// The editable assets that it holds for.
    AssetList Filter(const Predicate& predicate) const;

    // The fields, of all selected assets. `digest.Field<QString>(FieldDef::Title)`. Texts, numbers, DateTime, Country
    // pointers and bool are there. Fields that only the agency's own site has are empty on the other one.

    template <typename T>
    const auto& Field(FieldDef field) const {
        return std::get<std::conditional_t<std::same_as<T, bool>, DigestBool, DigestMulti<T>>>(GetFieldDigest(field));
    }

    /// What is wrong in a field, and with how many of the editable assets. `errors` tells it for one.
    QString GetFieldErrors(const std::function<QString(const Asset&)>& errors) const;

    // The keywords.

    /// The terms, by ID, of all selected assets. Where some may be edited, only those are counted.
    const DigestMulti<qint32>& Terms() const;
    /// The free keywords of all of them.
    const DigestMulti<QString>& Keywords() const;

    AssetList EditableAssetsWithTag(const QString& keyword) const;
    AssetList EditableAssetsWithTerm(qint32 id) const;
    AssetList EditableAssetsWithCandidate(const QString& text) const;

    /// Where the keyword pane puts a term that so many editable assets have: lower ones come first.
    int GetTermSortOrder(qint32 termID, int assetCount) const;

    /// What to ask for suggestions with. Empty when there is nothing.
    QString TitleForTextualSuggestions() const;
    QString IDForVisualSuggestions() const;

    // The releases.

    /// The selected assets that have the release.
    int GetReleaseCount(const QUuid& releaseID) const;
    /// Whether the editable assets have it, or all where none is editable. None when only some do.
    std::optional<bool> GetReleaseSelection(const QUuid& releaseID) const;

    /// The batches of the selected assets.
    const QSet<QUuid>& BatchIDs() const { return GetReleaseSummary().batches; }

    /// Whether any asset in the batches of the selected ones has it.
    bool ReleaseIsInBatch(const QUuid& releaseID) const;
    /// The releases with errors that the selected assets have.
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
    void BuildFieldDigests(bool withQuarrinFields) const;
    const FieldDigest& GetFieldDigest(FieldDef field) const;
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

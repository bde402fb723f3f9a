/*
 * Sorts the selected assets into editable and ignored ones and answers the asset form's questions
 * from these two lists. Summaries of fields, keywords and releases sit in three optional caches,
 * which the private getters fill on first use. A small selection goes through the constructor and
 * leaves these caches empty. CreateAsync instead fills the lists in time slices on the main
 * thread, then lets a second digest on the thread pool compute the summaries from the assets'
 * shared data and moves them over. Code that runs on the pool must therefore not reach the
 * getters' calls to Dbs.
 */
#include "catalogue/AssetDigest.h"

#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/Release.h"
#include "submission/Releases.h"

namespace Velmora {

namespace {

// These fields are summarised whatever the account's site is.
constexpr FieldDef CommonFields[] = {
    FieldDef::Title,   FieldDef::Description,    FieldDef::CameraShotDate, FieldDef::ShootCountry,
    FieldDef::EventID, FieldDef::TPlusNominated, FieldDef::VisualColor,    FieldDef::ShotSpeed,
};

/// Fields that only accounts of Quarrin have, not those of Lumbre.
constexpr FieldDef QuarrinOnlyFields[] = {
    FieldDef::ProvinceState,
    FieldDef::City,
    FieldDef::PreferredLicenseModel,
    FieldDef::Copyright,
    FieldDef::AlternateId,
    FieldDef::SiteDestination,
    FieldDef::ContentProviderTitle,
    FieldDef::ContentProviderName,
    FieldDef::ParentSource,
    FieldDef::CreditLine,
    FieldDef::Rank,
    FieldDef::PulledReason,
    FieldDef::Collection,
    FieldDef::RiskCategory,
    FieldDef::IptcCategory,
    FieldDef::Source,
    FieldDef::EditorialUseOnly,
    FieldDef::ExclusiveToQuarrin,
    FieldDef::ReadyForSale,
};

// Adapts a predicate on assets to the lists' shared pointers. The result refers to `predicate`, so
// it must not outlive it.
auto AcceptPointer(const AssetDigest::Predicate& predicate) {
    return [&predicate](const std::shared_ptr<Asset>& asset) { return predicate(*asset); };
}

// Adds to `counts`, which should be empty at the start. It reads the digest's lists directly, so
// it works before any cache is filled.
void CountReleases(auto& counts, const AssetDigest& digest) {
    for (const auto* assets : {&digest.EditableAssets(), &digest.IgnoredAssets()})
        for (const auto& asset : *assets)
            for (const ReleaseRef& ref : asset->ReleaseRefs().Refs) {
                auto& count = counts[ref.ReleaseID];
                ++count.all;
                // The comparison adds 1 for the editable list and 0 for the ignored one. A release
                // on two editable assets and one ignored asset ends with editable = 2 and all = 3.
                count.editable += assets == &digest.EditableAssets();
            }
}

QSet<QUuid> CollectBatchIDs(const AssetDigest& digest) {
    QSet<QUuid> ids;
    for (const auto* assets : {&digest.EditableAssets(), &digest.IgnoredAssets()})
        for (const auto& asset : *assets)
            ids.insert(asset->BatchID());
    return ids;
}

// Finds the releases in one pass over the catalogue's plain records. Unlike GetReleaseSummary, it
// needs no batch objects from Dbs, so the thread pool can run it.
QSet<QUuid> CollectReleaseIDs(const QSet<QUuid>& batches, const RecordTable<AssetFields>& catalogue) {
    QSet<QUuid> ids;
    catalogue.ForEach([&](const auto& asset) {
        if (batches.contains(asset->BatchID))
            for (const ReleaseRef& ref : asset->ReleaseRefs->Refs)
                ids.insert(ref.ReleaseID);
    });
    return ids;
}

} // namespace

AssetDigest::AssetDigest(const AssetList& selection) {
    for (const auto& asset : selection)
        Add(asset);
}

// Both lists keep the order of the selection, on which the functions for suggestions rely.
void AssetDigest::Add(const std::shared_ptr<Asset>& asset) {
    if (asset->AllowEdit()) {
        editable_.push_back(asset);
        ++typeCounts_[asset->Type()];
    } else {
        ignored_.push_back(asset);
    }
    // Keeps the first asset of each combination of portal type and missing main file. The pointer
    // is null only if the lookup has just inserted the key.
    if (auto& example = examplesByType_[{asset->APIType(), asset->FileOrigPath().isEmpty()}]; !example)
        example = asset;
}

// Calls the predicate at most once per kind: for 1000 photos of one type that all have a main
// file, once instead of 1000 times. Ignored assets have examples here too.
bool AssetDigest::AnyAssetTypeMatches(const Predicate& predicate) const {
    return std::ranges::any_of(examplesByType_, [&](const auto& kind) { return predicate(*kind.second); });
}

bool AssetDigest::AnyFieldIs(const Predicate& predicate) const {
    return std::ranges::any_of(editable_, AcceptPointer(predicate))
           || std::ranges::any_of(ignored_, AcceptPointer(predicate));
}

auto AssetDigest::Filter(const Predicate& predicate) const -> AssetList {
    AssetList found;
    std::ranges::copy_if(editable_, std::back_inserter(found), AcceptPointer(predicate));
    return found;
}

// Takes the selection by value, because the coroutine still needs it after it has been suspended.
Task<std::shared_ptr<AssetDigest>> AssetDigest::CreateAsync(AssetList selection, bool fields, bool keywords) {
    const auto digest = std::make_shared<AssetDigest>();
    std::vector<std::shared_ptr<const AssetFields>> values;
    values.reserve(selection.size());
    // Selecting many assets has just kept the main thread busy, so let it handle input first.
    co_await Yield();
    TimeSlice timeSlice;
    for (auto& asset : selection) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        // Take the data before the next line, which leaves a null pointer in `selection`.
        values.push_back(asset->SharedData());
        digest->Add(std::exchange(asset, {}));
    }
    // Read the site here, on the main thread, and pass the pool just the result.
    const bool withQuarrinFields = Dbs::Admin().DomainIsQUARRIN();
    auto parts = co_await OnPool([values = std::move(values), catalogue = Dbs::Assets().Values(), fields, keywords,
                                  withQuarrinFields]() mutable {
        // Don't call Add here: it asks for the account's site, which only the main thread may do.
        AssetDigest poolDigest;
        // The pool works on its own Asset objects, built from the shared data. Its digest gets no
        // type counts or examples, so use it for nothing but the summaries.
        for (auto& value : values) {
            const auto copy = std::make_shared<Asset>(std::move(value));
            (copy->AllowEdit() ? poolDigest.editable_ : poolDigest.ignored_).push_back(copy);
        }
        if (fields)
            poolDigest.CacheDistinctFieldValues(withQuarrinFields);
        if (keywords) {
            // The results are ignored. The calls are made for their effect on the cache, which is
            // moved out below.
            poolDigest.Terms().Values();
            poolDigest.Keywords().Values();
        }
        // Built by hand, since GetReleaseSummary would ask Dbs for the batches. The batch IDs must
        // be complete before the next line uses them.
        ReleaseSummary releases = {.counts = {}, .batches = CollectBatchIDs(poolDigest), .releasesInBatches = {}};
        releases.releasesInBatches = CollectReleaseIDs(releases.batches, catalogue);
        CountReleases(releases.counts, poolDigest);
        // Summaries that weren't requested stay nullopt here, which makes the getters compute them
        // later.
        return std::tuple(std::move(poolDigest.fields_), std::move(poolDigest.keywords_), std::move(releases));
    });
    std::tie(digest->fields_, digest->keywords_, digest->releases_) = std::move(parts);
    co_return digest;
}

void AssetDigest::CacheDistinctFieldValues(bool withFieldsOfQuarrinSite) const {
    fields_.emplace();
    // An empty asset is enough to learn which type GetField returns for a field.
    const Asset example;
    const auto buildDigest = [&](FieldDef def, bool isOnSite) {
        std::visit(
            [&]<typename T>(const T&) {
                // The digest stores DateTime instead of std::optional<DateTime>, so an empty date stands for a missing
                // one.
                constexpr bool IsDate = std::same_as<T, std::optional<DateTime>>;
                using ValueType = std::conditional_t<IsDate, DateTime, T>;
                std::conditional_t<std::same_as<T, bool>, DigestBool, DigestMulti<ValueType>> digest;
                // A field that the site lacks still gets an empty digest, so that GetFieldSummary
                // finds an entry.
                if (isOnSite)
                    ForEachAsset([&](const Asset& asset) {
                        // GetField must return the same type for a field whatever the asset, or
                        // std::get throws.
                        const FieldValue value = asset.GetField(def);
                        if constexpr (IsDate)
                            digest.Add(std::get<T>(value).value_or(DateTime()).AtMidnight());
                        else
                            digest.Add(std::get<T>(value));
                    });
                fields_->emplace(def, std::move(digest));
            },
            example.GetField(def));
    };
    for (const FieldDef def : CommonFields)
        buildDigest(def, true);
    for (const FieldDef def : QuarrinOnlyFields)
        buildDigest(def, withFieldsOfQuarrinSite);
}

auto AssetDigest::GetFieldSummary(FieldDef field) const -> const FieldDigest& {
    if (!fields_)
        CacheDistinctFieldValues(Dbs::Admin().DomainIsQUARRIN());
    // CreatedDate has no digest of its own and shares that of CameraShotDate. A field in neither
    // list, such as Keywords, makes at() throw std::out_of_range.
    return fields_->at(field == FieldDef::CreatedDate ? FieldDef::CameraShotDate : field);
}

QString AssetDigest::GetFieldErrors(const std::function<QString(const Asset&)>& errors) const {
    DigestMulti<QString> texts;
    for (const auto& asset : editable_)
        texts.Add(errors(*asset));
    // If the only text is the empty one, no asset has an error. Otherwise assets without errors
    // get a line too, marked as OK.
    if (texts.Value().isEmpty() && !texts.Multiple())
        return {};
    QStringList lines;
    for (const auto& [text, count] : texts.Values())
        lines << Env::rsc(Phrase::NumberAndNoun, count, Env::rsc(count == 1 ? Phrase::Asset : Phrase::Assets)) + ": "
                     + (text.isEmpty() ? Env::rsc(Phrase::OK) : text);
    return lines.join('\n');
}

auto AssetDigest::GetKeywordCounts() const -> const KeywordCounts& {
    if (!keywords_) {
        keywords_.emplace();
        ForEachAsset([&](const Asset& asset) {
            // Terms found only on ignored assets stay in the list with a count of 0 if there are
            // editable assets. Keywords are counted for both lists regardless.
            const bool isCounted = editable_.empty() || asset.AllowEdit();
            for (const qint32 id : asset.TermRefs().IDs)
                isCounted ? keywords_->terms.Add(id) : keywords_->terms.AddZero(id);
            for (const QString& keyword : asset.Keywords().Texts)
                keywords_->keywords.Add(keyword);
        });
    }
    return *keywords_;
}

const DigestMulti<qint32>& AssetDigest::Terms() const {
    return GetKeywordCounts().terms;
}

const DigestMulti<QString>& AssetDigest::Keywords() const {
    return GetKeywordCounts().keywords;
}

auto AssetDigest::EditableAssetsWithTag(const QString& keyword) const -> AssetList {
    return Filter([&](const Asset& asset) { return asset.Keywords().Exists(keyword); });
}

auto AssetDigest::EditableAssetsWithTerm(qint32 id) const -> AssetList {
    return Filter([&](const Asset& asset) { return asset.TermRefs().Exists(id); });
}

auto AssetDigest::EditableAssetsWithCandidate(const QString& text) const -> AssetList {
    return Filter([&](const Asset& asset) { return asset.TermRefs().CandidateExists(text); });
}

// With five editable assets, a term on all five gets 0, on three 2 and on none 4. A negative ID
// adds 1, which puts the term just behind its group. Without editable assets, a count of 0 gives
// 0, because the first comparison wins.
int AssetDigest::GetTermSortOrder(qint32 termID, int assetCount) const {
    const int order = assetCount == EditableAssetCount() ? 0 : assetCount == 0 ? 4 : 2;
    return termID < 0 ? order + 1 : order;
}

// Skips untitled assets, so the title may belong to another asset than the one
// IDForVisualSuggestions returns.
QString AssetDigest::TitleForTextualSuggestions() const {
    for (const auto& asset : editable_)
        if (const QString title = asset->Title(); !title.isEmpty())
            return title;
    return {};
}

QString AssetDigest::IDForVisualSuggestions() const {
    return editable_.empty() ? QString() : editable_.front()->ID().toString(QUuid::WithoutBraces);
}

auto AssetDigest::GetReleaseSummary() const -> const ReleaseSummary& {
    if (!releases_) {
        releases_.emplace();
        CountReleases(releases_->counts, *this);
        releases_->batches = CollectBatchIDs(*this);
        // Batches that Dbs doesn't find contribute no releases, but their IDs stay in `batches`.
        for (const QUuid& id : releases_->batches)
            if (const auto batch = Dbs::Batches()[id])
                for (const auto& release : batch->Releases())
                    releases_->releasesInBatches.insert(release->ID());
    }
    return *releases_;
}

int AssetDigest::GetReleaseCount(const QUuid& releaseID) const {
    // For a release that no selected asset has, value() returns zero counts and inserts nothing.
    return GetReleaseSummary().counts.value(releaseID).all;
}

std::optional<bool> AssetDigest::GetReleaseSelection(const QUuid& releaseID) const {
    const ReleaseCount counts = GetReleaseSummary().counts.value(releaseID);
    const bool canEdit = EditableAssetCount() > 0;
    const int count = canEdit ? counts.editable : counts.all;
    // Must come before the comparison below: in an empty selection, 0 == 0 would otherwise report
    // the release as selected.
    if (count == 0)
        return false;
    // With three editable assets, a count of 3 gives true and a count of 2 gives nullopt.
    return count == (canEdit ? EditableAssetCount() : IgnoredAssetCount()) ? std::optional(true) : std::nullopt;
}

bool AssetDigest::ReleaseIsInBatch(const QUuid& releaseID) const {
    return GetReleaseSummary().releasesInBatches.contains(releaseID);
}

int AssetDigest::GetReleaseErrorCount() const {
    const auto& counts = GetReleaseSummary().counts;
    // Goes through the distinct IDs, so a release on ten assets counts once. Errors are looked up
    // at each call, not cached, and releases that Dbs doesn't find are left out.
    return int(std::count_if(counts.keyBegin(), counts.keyEnd(), [](const QUuid& id) {
        const auto release = Dbs::Releases()[id];
        return release && release->ErrorCount() > 0;
    }));
}

} // namespace Velmora

/*
 * Builds the cards for the assets that wait for a review, the latest reviews, and the latest views
 * or interactions. FindFirstAssets does the search for the first and last of these: the caller
 * gives each asset a sort key or leaves it out, and gets a limited list together with the full
 * count. Searching and sorting run on the pool with values taken beforehand, and the cards are
 * built after that from the sorted results.
 */
#include "agency/Sale.h"
#include "catalogue/Assets.h"
#include "grids/Icons.h"
#include "previews/AssetPreview.h"
#include "previews/SyncPreview.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Reviews.h"

namespace Velmora {

namespace {

// The review queue has its own limit. The heading still tells the full number of waiting assets.
constexpr size_t MaxWaitingCards = 150;
constexpr size_t MaxCards = 100;

// The assets to show, in order, and the number of all matches. With 400 matches and a limit of
// 150, `first` has 150 entries and `count` is 400.
struct FoundAssets {
    std::vector<std::shared_ptr<const AssetFields>> first;
    size_t count = 0;
};

/// Returns up to `maxCount` assets with the smallest keys, and the number of all assets for which `getKey` returns a
/// key. Assets with equal keys stay in the order of the catalogue.
Task<FoundAssets> FindFirstAssets(std::function<std::optional<qint64>(const Asset&)> getKey, size_t maxCount) {
    // The captures are evaluated before the work is passed to the pool, so the code there doesn't
    // access Dbs. getKey runs on the pool as well and must not use anything that belongs to the
    // main thread.
    return OnPool([assets = Dbs::Assets().Values(), getKey = std::move(getKey), maxCount] {
        std::vector<std::pair<qint64, std::shared_ptr<const AssetFields>>> all;
        assets.ForEach([&](const auto& fields) {
            if (const auto key = getKey(Asset(fields)))
                all.emplace_back(*key, fields);
        });
        // Compares only the keys. The stable sort is what keeps assets with equal keys in the
        // order of the catalogue.
        std::ranges::stable_sort(all, {}, [](const auto& entry) { return entry.first; });
        FoundAssets found = {{}, all.size()};
        for (size_t i = 0; i < std::min(maxCount, all.size()); ++i)
            found.first.push_back(all[i].second);
        return found;
    });
}

Html InfoPanel(Phrase text) {
    Html panel;
    Preview::AppendInfoPanel(panel, text);
    return panel;
}

Html Snippet(QStringView icon, Phrase label, const QString& value, const Html& toolTip = {}) {
    return Preview::ConstructGenericSnippet(icon, Html::Format("{}: {}", label, value), toolTip, true);
}

Html UploadSnippet(const Asset& asset) {
    return Snippet(u"Upload", Phrase::Uploaded, Preview::ConstructDate(asset.UploadedAt()), Phrase::UploadDate);
}

// The upload date is always the first line. Lines about a site appear only if the user has a
// portfolio there, and the collection is checked separately from the publication, so a card can
// show one without the other.
std::vector<Html> PublicationSnippets(const Asset& asset) {
    std::vector lines = {UploadSnippet(asset)};
    const auto add = [&](QStringView icon, const QString& text) {
        lines.push_back(Preview::ConstructGenericSnippet(icon, text, {}, true));
    };
    if (asset.TPlusAccepted())
        add(Icons::ForNomination(asset.Nomination()), asset.NominationStr());
    if (Dbs::Admin().UserHasLumbrePortfolio()) {
        if (asset.PublishedLUMBRE())
            add(u"LBR", Env::rsc(Phrase::PublishedOn, Sale::SiteAsStr(SaleSite::Lumbre)));
        if (asset.LumbreCollection() != AssetLumbreCollection::None)
            lines.push_back(Snippet(u"LBR", Phrase::CollectionName, asset.LumbreCollectionStr()));
    }
    if (Dbs::Admin().UserHasQuarrinPortfolio()) {
        if (asset.PublishedQUARRIN())
            add(u"QRN", Env::rsc(Phrase::PublishedOn, Sale::SiteAsStr(SaleSite::Quarrin)));
        if (!asset.CollectionCode().isEmpty())
            lines.push_back(Snippet(u"QRN", Phrase::QuarrinCollection, asset.QuarrinCollectionName()));
    }
    return lines;
}

/// Returns the style and the icon of a card's badge.
std::pair<QStringView, QStringView> GetReviewBadge(ReviewStatus status) {
    // A status without a verdict gets the plain badge.
    switch (status) {
    case ReviewStatus::Accepted:
        return {u"good", u"FieldCorrect"};
    case ReviewStatus::ToRevise:
        return {u"warning", u"Warning"};
    case ReviewStatus::Rejected:
        return {u"bad", u"Critical"};
    default:
        return {u"plain", u"Reviews"};
    }
}

// The review queue shows only assets for which this is true, and the latest reviews leave them
// out. An asset that was rejected and then submitted again therefore doesn't appear with its old
// verdict.
bool WaitsForReview(const Asset& asset) {
    return asset.Status() == AssetStatus::Submitted || asset.Status() == AssetStatus::Resubmitted;
}

// Holds everything that differs between the pages of views and interactions, so one function can
// build both. The member pointers select the date, the total and the change in the statistics of
// an asset.
struct ActivityKind {
    std::optional<DateTime> AssetStatistics::* date;
    qint32 AssetStatistics::* count;
    qint32 AssetStatistics::* change;
    QStringView icon;
    Phrase noActivityText, explanation, heading, countLabel, changeLabel, changeToolTip;
};

constexpr ActivityKind Views = {&AssetStatistics::LastViewDate,
                                &AssetStatistics::RecentViews,
                                &AssetStatistics::ViewChanges,
                                u"Views",
                                Phrase::NoRecentViews,
                                Phrase::ViewsExplained,
                                Phrase::LatestViews,
                                Phrase::RecentViews,
                                Phrase::ViewsChange,
                                Phrase::ViewsChangeInfo};

constexpr ActivityKind Interactions = {&AssetStatistics::LastInteractionDate,
                                       &AssetStatistics::RecentInteractions,
                                       &AssetStatistics::InteractionChanges,
                                       u"Interactions",
                                       Phrase::NoRecentInteractions,
                                       Phrase::InteractionsExplained,
                                       Phrase::LatestInteractionsHeading,
                                       Phrase::RecentInteractions,
                                       Phrase::InteractionsChange,
                                       Phrase::InteractionsChangeInfo};

} // namespace

// Measures the time up to the last sync and not up to now. Without an upload date, it returns the
// text for a missing value. An upload at or after the time of the sync gives an empty text.
QString SyncPreview::TimeInQueue(const DateTime& lastSync, const std::optional<DateTime>& uploaded) {
    if (!uploaded)
        return Literals::MissingValue.toString();
    // Both times must be in UTC before they are subtracted, or the result would be wrong by the
    // offset of the time zone. A sync at 12:00 local time in UTC+2 is at 10:00 UTC, so an upload
    // at 09:00 UTC has waited one hour and not three.
    const auto toUtc = [](const DateTime& time) {
        return time.GetKind() == DateTime::Kind::Local ? time.ToUtc() : time;
    };
    const qint64 waited = toUtc(lastSync).MillisecondsSince(toUtc(*uploaded));
    // Whole minutes, rounded down. 1,563 minutes become 1 day (1563 / 1440), 2 hours (26 % 24) and
    // 3 minutes (1563 % 60).
    const qint64 minutes = waited / 60'000;
    return waited > 0 ? Env::rsc(Phrase::WaitingForDuration, minutes / 1440, minutes / 60 % 24, minutes % 60)
                      : QString();
}

Task<Html> SyncPreview::ListAssetsAwaitingAgencyReview(DateTime lastSync) {
    const FoundAssets waiting = co_await FindFirstAssets(
        [](const Asset& asset) {
            // The upload time is the key, so the assets that have waited longest come first. An
            // asset without an upload date gets the ticks of a default DateTime, so it is still
            // listed and counted.
            const qint64 uploaded = asset.RawUploadedAt().value_or(DateTime()).Ticks();
            return WaitsForReview(asset) && asset.IsOnKRT() ? std::optional(uploaded) : std::nullopt;
        },
        MaxWaitingCards);
    if (waiting.count == 0)
        co_return InfoPanel(Phrase::NoAssetsWaitForReview);
    Html cards;
    for (const auto& fields : waiting.first) {
        const Asset asset(fields);
        std::vector lines = {UploadSnippet(asset)};
        if (asset.HasLocalReleases())
            lines.push_back(Snippet(u"Releases", Phrase::ReleasesSection, Preview::FormatNumber(asset.ReleaseCount()),
                                    Phrase::ReleaseCountInfo));
        AssetPreview::AppendCard(cards, asset, u"accent", u"History", TimeInQueue(lastSync, asset.UploadedAt()), lines);
    }
    co_return CardSection(Html::Format("{} <small>{}</small>", Phrase::ReviewQueue,
                                       Env::rsc(Phrase::AssetsWithCount, Preview::FormatNumber(qint64(waiting.count)))),
                          cards, waiting.count, MaxWaitingCards);
}

// Shows each asset once, with its newest review. The reviews are sorted from new to old, so the
// first review that names an asset is the one that counts. If an asset was rejected on Monday and
// accepted on Friday, only the card for Friday appears.
Task<Html> SyncPreview::BuildLatestReviews() {
    const auto reviews = co_await OnPool([all = Dbs::Reviews().Values()] {
        std::vector<std::shared_ptr<const ReviewFields>> sorted;
        all.ForEach([&](const auto& review) { sorted.push_back(review); });
        std::ranges::stable_sort(sorted, std::greater(), &ReviewFields::UpdatedAt);
        return sorted;
    });
    Html cards;
    QSet<QUuid> shownIDs;
    // One review can cover several assets, so the limit applies to cards and not to reviews. Once
    // it is reached, the inner loop ends at once for all remaining reviews.
    for (const auto& review : reviews)
        for (auto id = review->AssetIDs.begin(); id != review->AssetIDs.end() && size_t(shownIDs.size()) < MaxCards;
             ++id) {
            const auto asset = Dbs::Assets()[*id];
            // A review can name an asset that is no longer in the catalogue, so check for null
            // before the other conditions. Skipped assets don't count towards the limit.
            if (!asset || WaitsForReview(*asset) || asset->IsDeleted() || shownIDs.contains(*id))
                continue;
            shownIDs.insert(*id);
            const auto [style, icon] = GetReviewBadge(review->Status);
            AssetPreview::AppendCard(cards, *asset, style, icon, Review(review).StatusStr(),
                                     PublicationSnippets(*asset));
        }
    co_return CardSection(Env::rsc(Phrase::LatestReviews, shownIDs.size()), cards, size_t(shownIDs.size()), MaxCards);
}

Task<Html> SyncPreview::BuildLatestCustomerViewsOrInteractions(bool views) {
    const ActivityKind kind = views ? Views : Interactions;
    const FoundAssets latest = co_await FindFirstAssets(
        [kind](const Asset& asset) {
            // The ticks are negated because FindFirstAssets puts the smallest key first, and here
            // the latest date has to come first. Assets without a date are left out. The member
            // pointer applies to the dereferenced statistics, because * binds more tightly than .*
            // does.
            const auto& date = *asset.Data().Statistics.*kind.date;
            return date ? std::optional(-date->Ticks()) : std::nullopt;
        },
        MaxCards);
    if (latest.count == 0)
        co_return InfoPanel(kind.noActivityText);
    Html cards;
    for (const auto& fields : latest.first) {
        const AssetStatistics& statistics = *fields->Statistics;
        std::vector lines = {Snippet(kind.icon, kind.countLabel, Preview::FormatNumber(statistics.*kind.count))};
        // Only an increase gets a line. A change of 4 shows "+4", while 0 or a decrease shows
        // nothing.
        if (statistics.*kind.change > 0)
            lines.push_back(Snippet(kind.icon, kind.changeLabel, '+' + Preview::FormatNumber(statistics.*kind.change),
                                    kind.changeToolTip));
        AssetPreview::AppendCard(cards, Asset(fields), u"accent", kind.icon,
                                 Preview::ConstructDateOnly(statistics.*kind.date), lines);
    }
    co_return InfoPanel(kind.explanation) << CardSection(kind.heading, cards, latest.count, MaxCards);
}

} // namespace Velmora

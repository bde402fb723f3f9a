/*
 * Builds the information and statistics pages for one or several batches. The pages get their
 * assets from CollectAssets, which joins the batches into one list. The information pages count
 * this list by status group and add thumbnails, and the statistics pages add it up in a
 * SalesSummary. The walks through the assets are coroutines that can pause between time slices, so
 * what they use must stay alive until they end.
 */
#include "previews/BatchPreview.h"

#include "agency/Brief.h"
#include "catalogue/Assets.h"
#include "grids/BatchGrid.h"
#include "previews/AssetPreview.h"
#include "previews/BriefPreview.h"
#include "previews/SalesSummary.h"
#include "submission/Batch.h"

namespace Velmora {

namespace {

Html ActionBar(const BatchGrid::Selection& batches) {
    using enum BatchGridCommand;
    return Preview::ActionBar(Preview::ActionButton<BatchGrid>(Edit, batches, Phrase::Edit)
                              << Preview::ActionButton<BatchGrid>(ViewFiles, batches, Phrase::ViewFiles)
                              << Preview::PortalButton<BatchGrid>(ViewOnKRTSite, batches)
                              << Preview::ActionButton<BatchGrid>(Delete, batches, Phrase::Delete));
}

/// Returns a bar that shows how many assets are in each status group, and a legend with the numbers.
Task<Html> StatusSummary(SharedList<Asset> assets) {
    // The position in this list is the asset's status group, from 0 to 4, and must match the order
    // in GetStatusGroupStyle. `counts` takes its size from here and is indexed by StatusGroup(),
    // which must stay within it.
    static constexpr std::array names{Phrase::New, Phrase::Ready, Phrase::InReview, Phrase::Active, Phrase::Other};
    std::array<int, names.size()> counts{};
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) { ++counts[asset->StatusGroup()]; });
    Html bar, legend;
    // With the counts 3, 0, 1, 0 and 0, the bar gets two pieces with the grow factors 3 and 1,
    // while the legend gets five entries, three of them with the class "none".
    for (int group = 0; group < std::ssize(names); ++group) {
        const QStringView style = AssetPreview::GetStatusGroupStyle(group);
        if (counts[group] > 0)
            bar << Html::Format(R"(<span class="{}" style="flex-grow:{}"></span>)", style, counts[group]);
        legend << Html::Format(R"(<li class="{}{}">{} <b>{}</b></li>)", style,
                               QStringView(counts[group] ? u"" : u" none"), names[group],
                               Preview::FormatNumber(counts[group]));
    }
    co_return Html::Format(R"(<div class="progress"><div class="bar">{}</div><ul class="legend">{}</ul></div>)", bar,
                           legend);
}

Html Details(const Batch& batch) {
    Html detailRows;
    if (!batch.Note().isEmpty())
        detailRows << Preview::DetailRow(Phrase::Note, Preview::Paragraph(batch.Note()));
    if (batch.AllowEventType())
        detailRows << Preview::DetailRow(Phrase::EventType, batch.EventTypeStr());
    Html details = Preview::DetailList(detailRows);
    if (batch.BriefOrEventID().isEmpty())
        return details;
    const auto brief = batch.Brief();
    Html code =
        Preview::DetailList(AssetPreview::BriefCodeWithLink(batch.IsEditorial(), batch.BriefOrEventID(), brief));
    if (brief)
        code << BriefPreview::ConstructRewardSnippet(*brief);
    // The heading names the brief's type if the batch is locked to its brief and the brief was
    // found. Otherwise the heading is empty.
    return details << Preview::Section(batch.LockedToBrief() && brief ? brief->TypeLongStr() : QString(), code);
}

// A status that isn't listed here, such as one added later, gets "plain".
QStringView GetStatusStyle(BatchStatus status) {
    return status == BatchStatus::Active     ? QStringView(u"good")
           : status == BatchStatus::ToRevise ? QStringView(u"warning")
           : status == BatchStatus::Ready    ? QStringView(u"accent")
                                             : QStringView(u"plain");
}

/// Returns the assets that were added first, at most MaxThumbs. The IDs of a batch's assets have no fixed order, so
/// without sorting, each update of the page could show other thumbnails.
Task<std::vector<std::shared_ptr<Asset>>> FindEarliestAssets(SharedList<Asset> assets) {
    // The key sorts by time and then by ID. Without the ID, two assets added at the same tick
    // would share a key, and emplace would drop the second.
    std::map<std::pair<qint64, QUuid>, std::shared_ptr<Asset>> earliest;
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) {
        earliest.emplace(std::pair(asset->AddedAt().Ticks(), asset->ID()), asset);
        // Removing the latest entry as soon as there is one too many keeps the map small, however
        // many assets the batches have.
        if (std::ssize(earliest) > Preview::MaxThumbs)
            earliest.erase(std::prev(earliest.end()));
    });
    std::vector<std::shared_ptr<Asset>> sorted;
    for (const auto& [key, asset] : earliest)
        sorted.push_back(asset);
    co_return sorted;
}

Task<Html> BuildStatsPage(Html title, SharedList<Batch> batches) {
    SalesSummary summary;
    co_await ForEachInTimeSlices(co_await BatchPreview::CollectAssets(batches),
                                 [&](const auto& asset) { summary.Add(*asset); });
    co_return co_await SalesSummary::BuildPage(title, std::move(summary), SalesSummary::Rates::PerDownloadAndAsset);
}

} // namespace

Task<SharedList<Asset>> BatchPreview::CollectAssets(SharedList<Batch> batches) {
    std::vector<std::shared_ptr<Asset>> assets;
    TimeSlice timeSlice;
    // `ids` is the loop's own set, so a change to the batch during a pause doesn't disturb the
    // iteration.
    for (const auto& batch : *batches)
        for (const QSet<QUuid> ids = batch->AssetIDs(); const QUuid& id : ids) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            // An ID without an asset in the table is skipped, so the result can have fewer entries
            // than the batches have IDs.
            if (auto asset = Dbs::Assets()[id])
                assets.push_back(std::move(asset));
        }
    co_return MakeSharedList(std::move(assets));
}

Task<Html> BatchPreview::SingleInfo(std::shared_ptr<Batch> batch) {
    const auto assets = co_await CollectAssets(MakeSharedList<Batch>({batch}));
    const Html summary = co_await StatusSummary(assets);
    Html thumbs;
    Preview::AppendThumbs(thumbs, co_await FindEarliestAssets(assets), true, Preview::MaxThumbs);
    // This is the batch's own count, while the summary and the thumbnails come from the assets
    // found above.
    const int count = batch->LocalAssetCount();
    co_return Preview::Title(batch->Name())
        << ActionBar({batch}) << summary
        << Preview::StatusLine(
               batch->KRTID(),
               Preview::Labeled(Phrase::Status, Preview::Badge(GetStatusStyle(batch->Status()), batch->StatusStr())))
        << Details(*batch)
        << Preview::Section(Html(Env::rsc(Phrase::AssetsInBatch, count)) << Preview::OnlyFirstXShown(count), thumbs);
}

Task<Html> BatchPreview::MultiInfo(SharedList<Batch> batches) {
    const Html summary = co_await StatusSummary(co_await CollectAssets(batches));
    std::vector<std::shared_ptr<Asset>> covers;
    // Here one picture stands for a whole batch. A batch without a first asset adds none.
    for (const auto& batch : *batches)
        if (auto cover = batch->FirstAsset())
            covers.push_back(std::move(cover));
    Html page = ActionBar(*batches) << summary;
    Preview::AppendThumbs(page, covers, true, Preview::MaxThumbs, false);
    co_return page;
}

Task<Html> BatchPreview::SingleStats(std::shared_ptr<Batch> batch) {
    return BuildStatsPage(batch->Name(), MakeSharedList<Batch>({batch}));
}

Task<Html> BatchPreview::MultiStats(SharedList<Batch> batches) {
    return BuildStatsPage({}, batches);
}

} // namespace Velmora

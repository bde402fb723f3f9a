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

/// How far the assets have come: a bar in the colors of their groups, and the count of each.
Task<Html> StatusSummary(Selected<Asset> assets) {
    static constexpr std::array names{Phrase::New, Phrase::Ready, Phrase::InReview, Phrase::Active, Phrase::Other};
    std::array<int, names.size()> counts{};
    co_await ForEachInTurns(assets, [&](const auto& asset) { ++counts[asset->StatusGroup()]; });
    Html bar, legend;
    for (int group = 0; group < std::ssize(names); ++group) {
        const QStringView style = AssetPreview::StyleOfStatusGroup(group);
        if (counts[group] > 0)
            bar << Html::Of(R"(<span class="{}" style="flex-grow:{}"></span>)", style, counts[group]);
        legend << Html::Of(R"(<li class="{}{}">{} <b>{}</b></li>)", style, QStringView(counts[group] ? u"" : u" none"),
                           names[group], Preview::Count(counts[group]));
    }
    co_return Html::Of(R"(<div class="progress"><div class="bar">{}</div><ul class="legend">{}</ul></div>)", bar,
                       legend);
}

Html Details(const Batch& batch) {
    Html facts;
    if (!batch.Note().isEmpty())
        facts << Preview::Fact(Phrase::Note, Preview::Paragraph(batch.Note()));
    if (batch.AllowEventType())
        facts << Preview::Fact(Phrase::EventType, batch.EventTypeStr());
    Html details = Preview::Facts(facts);
    if (batch.BriefOrEventID().isEmpty())
        return details;
    const auto brief = batch.Brief();
    Html code = Preview::Facts(AssetPreview::BriefCodeWithLink(batch.IsEditorial(), batch.BriefOrEventID(), brief));
    if (brief)
        code << BriefPreview::ConstructRewardSnippet(*brief);
    return details << Preview::Section(batch.LockedToBrief() && brief ? brief->TypeLongStr() : QString(), code);
}

QStringView StyleOf(BatchStatus status) {
    return status == BatchStatus::Active     ? QStringView(u"good")
           : status == BatchStatus::ToRevise ? QStringView(u"warning")
           : status == BatchStatus::Ready    ? QStringView(u"accent")
                                             : QStringView(u"plain");
}

/// The assets that were added first. A batch keeps them in no order, and they must not dance from page to page.
Task<std::vector<std::shared_ptr<Asset>>> Earliest(Selected<Asset> assets) {
    std::map<std::pair<qint64, QUuid>, std::shared_ptr<Asset>> earliest;
    co_await ForEachInTurns(assets, [&](const auto& asset) {
        earliest.emplace(std::pair(asset->AddedAt().Ticks(), asset->ID()), asset);
        if (std::ssize(earliest) > Preview::MaxThumbs)
            earliest.erase(std::prev(earliest.end()));
    });
    std::vector<std::shared_ptr<Asset>> sorted;
    for (const auto& [key, asset] : earliest)
        sorted.push_back(asset);
    co_return sorted;
}

Task<Html> Stats(Html title, Selected<Batch> batches) {
    SalesSummary summary;
    co_await ForEachInTurns(co_await BatchPreview::AssetsOf(batches), [&](const auto& asset) { summary.Add(*asset); });
    co_return co_await SalesSummary::Page(title, std::move(summary), SalesSummary::Rates::PerAssetToo);
}

} // namespace

Task<Selected<Asset>> BatchPreview::AssetsOf(Selected<Batch> batches) {
    std::vector<std::shared_ptr<Asset>> assets;
    Turns turns;
    for (const auto& batch : *batches)
        for (const QSet<QUuid> ids = batch->AssetIDs(); const QUuid& id : ids) {
            if (turns.IsOver())
                co_await turns.Next();
            if (auto asset = Dbs::Assets()[id])
                assets.push_back(std::move(asset));
        }
    co_return Select(std::move(assets));
}

Task<Html> BatchPreview::SingleInfo(std::shared_ptr<Batch> batch) {
    const auto assets = co_await AssetsOf(Select<Batch>({batch}));
    const Html summary = co_await StatusSummary(assets);
    Html thumbs;
    Preview::AppendThumbs(thumbs, co_await Earliest(assets), true, Preview::MaxThumbs);
    const int count = batch->LocalAssetCount();
    co_return Preview::Title(batch->Name())
        << ActionBar({batch}) << summary
        << Preview::StatusLine(batch->KRTID(), Preview::Labeled(Phrase::Status, Preview::Badge(StyleOf(batch->Status()),
                                                                                               batch->StatusStr())))
        << Details(*batch)
        << Preview::Section(Html(Env::rsc(Phrase::AssetsInBatch, count)) << Preview::OnlyFirstXShown(count), thumbs);
}

Task<Html> BatchPreview::MultiInfo(Selected<Batch> batches) {
    const Html summary = co_await StatusSummary(co_await AssetsOf(batches));
    std::vector<std::shared_ptr<Asset>> covers;
    for (const auto& batch : *batches)
        if (auto cover = batch->FirstAsset())
            covers.push_back(std::move(cover));
    Html page = ActionBar(*batches) << summary;
    Preview::AppendThumbs(page, covers, true, Preview::MaxThumbs, false);
    co_return page;
}

Task<Html> BatchPreview::SingleStats(std::shared_ptr<Batch> batch) {
    return Stats(batch->Name(), Select<Batch>({batch}));
}

Task<Html> BatchPreview::MultiStats(Selected<Batch> batches) {
    return Stats({}, batches);
}

} // namespace Velmora

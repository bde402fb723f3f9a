#include "previews/ActivityPreview.h"

#include "base/Json.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "grids/Icons.h"
#include "previews/ChartPage.h"
#include "previews/Preview.h"
#include "previews/SaleBuckets.h"
#include "previews/UploadPreview.h"
#include "previews/YearChart.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <cmath>

namespace Velmora {

namespace {

constexpr size_t MaxActivityRows = 2500;
constexpr size_t MaxKeywords = 50;

using Entries = std::vector<ActivityFields>;
using F = ActivityFields;

constexpr struct {
    MediaType media;
    AssetType type;
    Phrase name;
    qint32 F::* downloads;
    qint32 F::* views;
    qint32 F::* interactions;
} MediaTypeFields[] = {
    {MediaType::Photo, AssetType::Photo, Phrase::Photos, &F::ImageDownloads, &F::ImageViews, &F::ImageInteractions},
    {MediaType::Illustration, AssetType::Illustration, Phrase::Illustrations, &F::IllustrationDownloads,
     &F::IllustrationViews, &F::IllustrationInteractions},
    {MediaType::Video, AssetType::Video, Phrase::Videos, &F::VideoDownloads, &F::VideoViews, &F::VideoInteractions},
};

Html AppendCharts(int size, const DateTime& date) {
    Entries entries;
    if (ActivityPreview::DemoStatistics)
        entries = ActivityPreview::FakeStatsForDemo(false);
    else
        for (const auto& entry : Dbs::Activities().GetForYear(date.Year(), false, false))
            entries.push_back(entry->Data());
    const int height = int(std::nearbyint(250 + 2.5 * size));
    const Admin& admin = Dbs::Admin();
    Html charts;
    for (const auto& kind : MediaTypeFields) {
        if (!admin.Data().Roles.UserCanUploadToLumbre(kind.media))
            continue;
        YearChart chart(entries, date, kind.media, admin.Data().Roles);
        chart.colour = SaleBuckets::GetTypeIndex(kind.type) - 1;
        charts << Preview::Section(Html::Format("{} {} {} <small>{}</small>", Preview::Icon(Icons::ForType(kind.type)),
                                                kind.name, date.Year(), admin.GetLumbreUploadStatus(kind.media)),
                                   ChartPage::TrendChart(u"year", Json::Write(chart), height));
    }
    Html page = Html::Format(R"(<div class="columns">{}</div>)", charts);
    Preview::AppendSmallPrint(page,
                              Html::Format("{}<br>{}", Phrase::ProjectionExplained, Phrase::TargetLinesExplained));
    return page << ChartPage::TrendScripts();
}

Entries GetEntriesNewestFirst() {
    if (ActivityPreview::DemoStatistics)
        return ActivityPreview::FakeStatsForDemo(true);
    Entries entries;
    Dbs::Activities().Values().ForEach([&](const auto& entry) {
        if (!entry->IsSpurious())
            entries.push_back(*entry);
    });
    std::ranges::stable_sort(entries, std::greater(), &F::Date);
    return entries;
}

Html ActivityRows(const Entries& entries) {
    const auto formatChange = [](qint64 change) { return (change > 0 ? "+" : "") + Preview::FormatNumber(change); };
    Html rows;
    for (size_t i = 0; i < std::min(entries.size(), MaxActivityRows); ++i) {
        const F& entry = entries[i];
        const F& previous = entries[std::min(i + 1, entries.size() - 1)];
        const auto createCountCell = [&](qint32 F::* count) {
            return Preview::NumberCell(Html::Format("<small>{}</small> {}",
                                                    formatChange(qint64(entry.*count) - previous.*count),
                                                    Preview::FormatNumber(entry.*count)));
        };
        Html cells = Preview::Cell(Preview::ConstructDateOnly(entry.Date));
        for (const auto& kind : MediaTypeFields) {
            // Downloads are counted from January 1, so the first entry of a year is compared with 0.
            const qint32 previousDownloads = previous.Date.Year() == entry.Date.Year() ? previous.*kind.downloads : 0;
            cells << Preview::NumberCell(Preview::FormatNumber(entry.*kind.downloads))
                  << Preview::NumberCell(formatChange(qint64(entry.*kind.downloads) - previousDownloads))
                  << createCountCell(kind.views) << createCountCell(kind.interactions);
        }
        rows << Preview::Row({cells});
    }
    return rows;
}

Html ActivityTable(const DateTime& date, const Html& rows) {
    const Html views = Preview::Icon(u"Views", Phrase::RecentViews);
    const Html interactions = Preview::Icon(u"Interactions", Phrase::RecentInteractions);
    Html groupHeaders =
        Html::Format(R"(<th title="{}">{}</th>)", Phrase::DateWhenFiguresWereRecorded, Phrase::DateLabel);
    Html headers = Html::Format("<th></th>");
    for (const auto& kind : MediaTypeFields) {
        const Html toolTip = kind.media == MediaType::Photo
                                 ? Html::Format("{}, {}", Phrase::Photo, Phrase::EditorialPhoto)
                                 : Html(kind.name);
        groupHeaders << Html::Format(R"(<th colspan="4" title="{}">{}</th>)", toolTip, kind.name);
        for (const Html& header : {Html::Format("{} {}", Phrase::DownloadsPage, date.Year()),
                                   Html(Phrase::NewLowerCase), views, interactions})
            headers << Html::Format(R"(<th class="number">{}</th>)", header);
    }
    const Html heading = Html::Format(
        "{} {} · {} <small>{} – {}</small>", Preview::Icon(u"Statistics"), Phrase::DownloadsPage, Phrase::YearToDate,
        Preview::ConstructDateOnly(DateTime(date.Year(), 1, 1)), Preview::ConstructDateOnly(date));
    Html content;
    Preview::AppendSmallPrint(content, Html::Format("{} {}<br>{} {}<br>{}: {} – {}", Phrase::ViewsExplained, views,
                                                    Phrase::InteractionsExplained, interactions, Phrase::Attention,
                                                    Phrase::DownloadsPage, Phrase::NewLowerCase));
    content << Html::Format(R"(<div class="table activity"><table><thead><tr>{}</tr><tr>{}</tr></thead>)"
                            "<tbody>{}</tbody></table></div>",
                            groupHeaders, headers, rows);
    return Preview::Section(heading, content);
}

struct KeywordScores {
    /// The IDs of terms, each with the sum of the recent views and interactions of its assets. The highest sums come
    /// first.
    std::vector<std::pair<qint32, qint64>> best;
    /// The sum for all terms, including those that are not in `best`.
    qint64 total = 0;
};

KeywordScores ScoreKeywords(const RecordTable<AssetFields>& assets) {
    KeywordScores scores;
    QHash<qint32, size_t> indexes;
    assets.ForEach([&](const auto& asset) {
        const qint64 weight = qint64(asset->Statistics->RecentViews) + asset->Statistics->RecentInteractions;
        if (weight == 0)
            return;
        for (const qint32 id : asset->TermRefs.IDs) {
            auto index = indexes.constFind(id);
            if (index == indexes.cend()) {
                index = indexes.insert(id, scores.best.size());
                scores.best.emplace_back(id, 0);
            }
            scores.best[*index].second += weight;
            scores.total += weight;
        }
    });
    std::ranges::stable_sort(scores.best, std::greater(), &std::pair<qint32, qint64>::second);
    scores.best.resize(std::min(scores.best.size(), MaxKeywords));
    return scores;
}

Html KeywordTable(const KeywordScores& scores) {
    Html rows;
    for (const auto& [id, score] : scores.best)
        rows << Preview::Row(
            {Preview::Cell(Dbs::Terms()[id]->Text()), UploadPreview::PercentCell(score, scores.total)});
    Html content;
    Preview::AppendSmallPrint(content, Env::rsc(Phrase::TopKeywordsExplained, MaxKeywords));
    content << Preview::Table({{Phrase::Keywords, Phrase::Keywords}, {Html::Format("%"), {}, true}}, rows);
    return Html::Format(R"(<div class="columns">{}<div></div></div>)", Preview::Section(Phrase::TopKeywords, content));
}

} // namespace

Task<Html> ActivityPreview::AppendHTML(int size, DateTime date) {
    Html page;
    try {
        if (date.GetKind() == DateTime::Kind::Utc)
            date = date.ToLocal();
        page << UploadPreview::DataSourceLine(Dbs::Admin().Data().ActivityFetchedOn, Phrase::SalesAndActivity);
        if (Dbs::Options().Is(Switch::HideYTDDownloadCharts))
            Preview::AppendInfoPanel(page, Phrase::DownloadChartsAreTurnedOff);
        else
            page << AppendCharts(size, date);
        page << ActivityTable(date,
                              co_await OnPool([entries = GetEntriesNewestFirst()] { return ActivityRows(entries); }));
        page << KeywordTable(co_await OnPool([assets = Dbs::Assets().Values()] { return ScoreKeywords(assets); }));
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::StatsPreviewFailed, std::current_exception(),
                           QStringLiteral("Statistics, size %1").arg(size));
    }
    co_return page;
}

std::vector<ActivityFields> ActivityPreview::FakeStatsForDemo(bool newestFirst) {
    // Each row has the month and the day, then the downloads, views and interactions of photos, of illustrations and of
    // videos.
    constexpr int Rows[][11] = {
        {2, 1, 375, 1620, 174, 50, 164, 26, 20, 46, 7},     {3, 3, 750, 1578, 200, 120, 184, 43, 39, 36, 9},
        {4, 6, 1129, 1623, 163, 170, 201, 19, 61, 30, 11},  {5, 1, 1564, 1785, 170, 200, 158, 37, 72, 42, 5},
        {6, 4, 2301, 1479, 183, 250, 194, 53, 85, 28, 7},   {7, 3, 2795, 1720, 156, 300, 148, 35, 97, 35, 12},
        {8, 15, 3563, 1640, 179, 350, 203, 29, 115, 41, 7},
    };
    Entries entries;
    for (const auto& row : Rows) {
        F& entry = entries.emplace_back();
        entry.Date = DateTime(DateTime::UtcNow().Year(), row[0], row[1]);
        for (const int* value = row + 2; const auto& kind : MediaTypeFields)
            for (const auto count : {kind.downloads, kind.views, kind.interactions})
                entry.*count = *value++;
    }
    if (newestFirst)
        std::ranges::reverse(entries);
    return entries;
}

} // namespace Velmora

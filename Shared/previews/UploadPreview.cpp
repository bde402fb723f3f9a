/*
 * Builds the page that summarizes the catalogue. AppendHTML has UploadCounts count the assets on
 * the pool, then turns the numbers into a chart and several tables. Most tables pass through
 * GroupTable, which adds a row with the total, while the portfolio tables come from SiteTable.
 * Both rely on CountRow and CountTable, which must agree on the columns.
 */
#include "previews/UploadPreview.h"

#include "agency/Sale.h"
#include "agency/SitePages.h"
#include "base/Json.h"
#include "catalogue/Assets.h"
#include "grids/Icons.h"
#include "previews/ChartPage.h"
#include "previews/Preview.h"
#include "previews/SaleBuckets.h"
#include "previews/UploadCounts.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

using Groups = UploadCounts::NamedCounts;

/// What the last column of a table shows, after the column with the total.
enum class LastColumn { None, Active, Share };

// Sets the order of the rows in the table of statuses. A status that is missing here is counted in
// the row for unknown ones.
constexpr AssetStatus ListedStatuses[] = {
    AssetStatus::New,    AssetStatus::ReadySubmit,    AssetStatus::Ready,         AssetStatus::ReadyReleases,
    AssetStatus::Queued, AssetStatus::QueuedReleases, AssetStatus::QueuedSubmit,  AssetStatus::Submitted,
    AssetStatus::Revise, AssetStatus::Resubmitted,    AssetStatus::ReadyResubmit, AssetStatus::QueuedResubmit,
    AssetStatus::Active, AssetStatus::Rejected,       AssetStatus::Deleted,
};

/// True if tables have a column for this type. Types that the account's site doesn't accept have none, but their assets
/// are still part of the total.
bool HasColumn(AssetType type) {
    return type == AssetType::Illustration     ? Dbs::Admin().DomainIsLUMBRE()
           : type == AssetType::EditorialVideo ? Dbs::Admin().DomainIsQUARRIN()
                                               : true;
}

// The columns are an empty heading for the labels, the types, the total and the optional last
// column. CountRow must write its cells in the same order and get the same `last`, or the numbers
// end up under the wrong headings.
Html CountTable(LastColumn last, const Html& rows) {
    std::vector<Preview::TableColumn> columns(1);
    for (const AssetType type : CountsPerType::Types)
        if (HasColumn(type))
            columns.push_back({Preview::Icon(Icons::ForType(type)), Asset::TypeAsStr(type), true});
    columns.push_back({Phrase::Total, Phrase::Total, true});
    if (last == LastColumn::Active)
        columns.push_back({Phrase::ActiveColumn, Phrase::ActiveColumn, true});
    if (last == LastColumn::Share)
        columns.push_back({Html::Format("%"), {}, true});
    return Preview::Table(columns, rows);
}

Html CountCell(int count) {
    // A zero gets an extra class, so that the page can style it differently.
    return Html::Format(R"(<td class="number{}">{}</td>)", QStringView(count ? u"" : u" zero"),
                        Preview::FormatNumber(count));
}

// The parameter `total` is the whole for the percentage and is used only with LastColumn::Share.
Html CountRow(const QString& label, const CountsPerType& counts, LastColumn last, int total, QStringView style = {}) {
    Html cells = Preview::Cell(label);
    for (size_t i = 0; i < counts.ByType.size(); ++i)
        if (HasColumn(CountsPerType::Types[i]))
            cells << CountCell(counts.ByType[i]);
    cells << CountCell(counts.Total);
    if (last == LastColumn::Active)
        cells << CountCell(counts.Active);
    if (last == LastColumn::Share)
        cells << UploadPreview::PercentCell(counts.Total, total);
    return Html::Format(R"(<tr class="{}">{}</tr>)", style, cells);
}

Html GroupTable(Phrase heading, const Groups& groups, LastColumn last = LastColumn::Share) {
    // The sum must be complete before the first row is written, because each share is a part of
    // it. Groups of 30 and 10 give 40, so their rows show 75 and 25 percent and the last row 100.
    CountsPerType total;
    for (const auto& [label, counts] : groups)
        total += counts;
    Html rows;
    for (const auto& [label, counts] : groups)
        rows << CountRow(label.isEmpty() ? Env::rsc(Phrase::None) : label, counts, last, total.Total);
    rows << CountRow(QLocale().toUpper(Env::rsc(Phrase::Total)), total, last, total.Total, u"total");
    return Preview::Section(heading, CountTable(last, rows));
}

// The lists `names`, `counts` and `colours` run in parallel, with one element for each asset type.
// Each inner list of `counts` has one number for each element of `months`.
struct UploadChart {
    std::vector<std::vector<int>> months = {};
    QStringList names = {};
    /// One list for each name, with the number of uploads in each month.
    std::vector<std::vector<int>> counts = {};
    std::vector<int> colours = {};

    template <class V>
    void Fields(V& v) {
        v("months", months)("names", names)("counts", counts)("colours", colours);
    }
};

Html AppendUploadChart(const UploadCounts& counts, int size) {
    UploadChart chart;
    for (const auto& [month, uploads] : counts.Months)
        chart.months.push_back(ChartPage::DateToJSON(Util::DateSince2000(month)));
    // The index `i` follows the position in Types, which is also the position in ByType. All types
    // get a series here, even those for which HasColumn is false.
    for (size_t i = 0; const AssetType type : CountsPerType::Types) {
        chart.names << Asset::TypeAsStr(type);
        // Give the type the same color as in the charts of sales.
        chart.colours.push_back(SaleBuckets::GetTypeIndex(type) - 1);
        auto& series = chart.counts.emplace_back();
        // This walks the same map in the same order as the loop that filled `months`, so each
        // number belongs to the date at the same position.
        for (const auto& [month, uploads] : counts.Months)
            series.push_back(uploads.ByType[i]);
        ++i;
    }
    // Sizes from 0 to 100 give heights from 190 to 290.
    return Preview::Section(Phrase::Uploads, ChartPage::TrendChart(u"uploads", Json::Write(chart), 190 + size));
}

Html AppendUploadDateTable(const UploadCounts& counts) {
    Groups groups;
    // Goes backwards through the map, so the newest month comes first.
    for (auto month = counts.Months.rbegin(); month != counts.Months.rend(); ++month) {
        // Month 0 is January 2000, which also includes all earlier uploads.
        const QString prefix = month->first == 0 ? QStringLiteral("≤ ") : QString();
        groups.emplace_back(prefix + Util::DateSince2000(month->first).Date().toString(u"MM/yyyy"), month->second);
    }
    // The last column can show active assets here because the counts in Months are the ones that
    // have Active filled in.
    return GroupTable(Phrase::UploadDate, groups, LastColumn::Active);
}

// The map is taken by value because the function uses it up. Listed statuses are removed once they
// have a row, and whatever is left is added up as unknown. With 5 active assets and 2 of an
// unlisted status, the row for Active shows 5 and the last row 2.
Html AppendStatusTable(std::map<AssetStatus, CountsPerType> counts) {
    Groups groups;
    for (const AssetStatus status : ListedStatuses) {
        // The operator creates a zero count for a status that no asset has, so every listed status
        // gets a row.
        groups.emplace_back(Asset::StatusAsStr(status, false), counts[status]);
        counts.erase(status);
    }
    CountsPerType others;
    for (const auto& [status, other] : counts)
        others += other;
    groups.emplace_back(Env::rsc(Phrase::Unknown), others);
    return GroupTable(Phrase::Status, groups);
}

Html AppendLumbreCollectionTable(std::map<AssetLumbreCollection, CountsPerType> counts) {
    using enum AssetLumbreCollection;
    Groups groups;
    // None gets a row only if an active asset has this value. The other three always get one, with
    // zeros if need be, and for this the map is a copy that may grow.
    for (const auto collection : {None, Brisel, Tallisk, TalliskPlus})
        if (collection != None || counts.contains(None))
            groups.emplace_back(Asset::LumbreCollectionAsStr(collection), counts[collection]);
    return GroupTable(Phrase::CollectionName, groups);
}

// Replaces the codes with readable names. The empty label stays as it is, because GroupTable
// recognizes the assets without a collection by it.
Html AppendQuarrinCollectionTable(Groups groups) {
    for (auto& [label, counts] : groups)
        if (!label.isEmpty())
            label = ControlledValues::GetKeyValue(FieldDef::Collection, label);
    return GroupTable(Phrase::QuarrinCollection, groups);
}

// The table has one row of counts and, below it, one row of links to the site's pages for each
// type. A type without a web address gets an empty cell, so that the later links stay under their
// own columns.
Html SiteTable(const QString& site, const CountsPerType& counts, QString (*getPageURL)(AssetType)) {
    Html links = Preview::Cell(Phrase::ViewOnSite);
    for (const AssetType type : CountsPerType::Types)
        if (const QString page = PageLinks::GetIfWebAddress(getPageURL(type)); HasColumn(type))
            links << Preview::NumberCell(page.isEmpty()
                                             ? Html()
                                             : Html::Format(R"(<a href="{}" title="{}">{}</a>)", page,
                                                            Asset::TypeAsStr(type), Preview::Icon(u"Globe")));
    Html rows = CountRow(Env::rsc(Phrase::PublishedOn, site), counts, LastColumn::None, 0);
    // The extra empty cell fills the column with the total, which has no link.
    return CountTable(LastColumn::None, rows << Preview::Row({links, Preview::Cell({})}));
}

Html AppendPortfolioTable(const UploadCounts& counts) {
    Html tables;
    if (Dbs::Admin().UserHasLumbrePortfolio())
        tables << SiteTable(Sale::SiteAsStr(SaleSite::Lumbre), counts.OnLumbre, SitePages::GetLumbrePortfolioURL);
    if (Dbs::Admin().UserHasQuarrinPortfolio())
        tables << SiteTable(Sale::SiteAsStr(SaleSite::Quarrin), counts.OnQuarrin, SitePages::GetQuarrinPortfolioURL);
    return Preview::Section(Phrase::Portfolio, tables);
}

} // namespace

Html UploadPreview::DataSourceLine(const std::optional<DateTime>& date, Phrase source) {
    return Html::Format(R"(<p class="note">{}: {} · {}</p>)", Phrase::LastSync, Preview::ConstructDate(date),
                        Env::rsc(Phrase::SourceNamed, Env::rsc(source)));
}

Html UploadPreview::PercentCell(qint64 part, qint64 total) {
    // A total of zero gives 0 instead of a division by zero. Otherwise the result has one decimal:
    // 1 of 3 becomes 33.3, written in the user's number format.
    return Preview::NumberCell(QLocale().toString(total ? 100.0 * double(part) / double(total) : 0, 'f', 1));
}

Task<Html> UploadPreview::AppendHTML(int size) {
    // The table of assets is fetched before the work moves to the pool. Only the counting runs
    // there; the tables are built afterwards, since HasColumn and the checks below read the
    // account's settings.
    const auto counts = co_await OnPool([assets = Dbs::Assets().Values()] { return UploadCounts(assets); });
    const Admin& admin = Dbs::Admin();
    Html notes = DataSourceLine(admin.Data().PortfolioImportedOn, Phrase::PortfolioImportSummary);
    Preview::AppendSmallPrint(notes, Phrase::FiguresCoverCatalogOnly);

    Html tables = AppendStatusTable(counts.Statuses);
    if (admin.UserHasLumbrePortfolio())
        tables << AppendLumbreCollectionTable(counts.LumbreCollections);
    if (admin.UserHasQuarrinPortfolio())
        tables << AppendQuarrinCollectionTable(counts.QuarrinCollections);
    tables << AppendPortfolioTable(counts) << GroupTable(Phrase::ArtistName, counts.Artists)
           << GroupTable(Phrase::CountryColumn, counts.Countries);

    // The chart comes first, then the notes, then the table of months beside a stack of all other
    // tables. The chart's scripts end the page.
    co_return Html::Format(R"({}<div>{}</div><div class="columns">{}<div class="stack">{}</div></div>{})",
                           AppendUploadChart(counts, size), notes, AppendUploadDateTable(counts), tables,
                           ChartPage::TrendScripts());
}

} // namespace Velmora

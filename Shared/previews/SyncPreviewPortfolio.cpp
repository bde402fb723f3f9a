/*
 * Shows what the last portfolio import changed. PortfolioComparison joins the import's map, which
 * holds the state before, with the catalogue's assets, which hold the state now, and sorts each
 * matched asset into totals and lists. BuildPortfolioImportResults runs this on the pool, then
 * writes a table of totals and one section of cards for each list that has assets and suits the
 * account. It dereferences the import map without a check, so HasPortfolioImportResults must be
 * true before it is called.
 */
#include "agency/Sale.h"
#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "operations/Macros.h"
#include "previews/AssetPreview.h"
#include "previews/SyncPreview.h"
#include "previews/SyncPreviewVM.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "services/QRN_AssetMasterIDToQRNMap.h"
#include "settings/Admin.h"
#include "sync/Macro_GetPortfolio.h"

namespace Velmora {

namespace {

/// Compares what was published on the agency's sites before and after the last portfolio import.
struct PortfolioComparison {
    struct List {
        std::vector<std::shared_ptr<const AssetFields>> assets;

        void AddIf(bool condition, const std::shared_ptr<const AssetFields>& asset) {
            if (condition)
                assets.push_back(asset);
        }
    };

    int Matched = 0, MatchedBefore = 0, LumbreBefore = 0, QuarrinBefore = 0, LumbreNow = 0, QuarrinNow = 0;
    List Discovered, StateNewlyKnown, NewOnLumbre, NewOnQuarrin, GoneFromLumbre, GoneFromQuarrin, NotOnLumbre,
        NotOnQuarrin, OnQuarrin;

    // The hash keys are views of the assets' own MasterID strings, so the assets must outlive the
    // hash. If two assets share a master ID, the later one replaces the earlier.
    PortfolioComparison(const QRN_AssetMasterIDToQRNMap& map, const RecordTable<AssetFields>& assets) {
        QHash<QStringView, std::shared_ptr<const AssetFields>> byMasterID;
        assets.ForEach([&](const auto& asset) { byMasterID.insert(asset->MasterID, asset); });
        // Entries whose master ID isn't in the catalogue are skipped, so they appear in no total
        // and no list.
        for (const bool videos : {false, true})
            for (const QRN_AssetForKey& entry : map.Entries(videos))
                if (const auto asset = byMasterID.value(entry.MasterID))
                    ProcessMapItem(entry, asset);
    }

    // The entry tells the old state and the asset's flags the new one. Example: an entry that was
    // valid and only on LUMBRE, whose asset is now valid and only on QUARRIN, adds 1 to
    // LumbreBefore and QuarrinNow. It goes into GoneFromLumbre, NewOnQuarrin, NotOnLumbre and
    // OnQuarrin.
    void ProcessMapItem(const QRN_AssetForKey& entry, const std::shared_ptr<const AssetFields>& asset) {
        const bool isValid = asset->Has(AssetFlag::PublishedValid);
        const bool onLumbre = asset->Has(AssetFlag::PublishedLUMBRE);
        const bool onQuarrin = asset->Has(AssetFlag::PublishedQUARRIN);
        ++Matched;
        MatchedBefore += !entry.DiscoveredByArtistSearch;
        LumbreBefore += entry.WasValid && entry.WasOnLUMBRE;
        QuarrinBefore += entry.WasValid && entry.WasOnQUARRIN;
        LumbreNow += isValid && onLumbre;
        QuarrinNow += isValid && onQuarrin;
        Discovered.AddIf(entry.DiscoveredByArtistSearch, asset);
        // A newly found asset is listed only under Discovered, because it has no earlier state to
        // compare with. Without a valid current state, a missing site flag doesn't prove that the
        // asset is off the site.
        if (entry.DiscoveredByArtistSearch || !isValid)
            return;
        // The next five lists depend on WasValid, so an asset whose state was unknown before
        // counts as newly known, not as newly published.
        StateNewlyKnown.AddIf(!entry.WasValid, asset);
        NewOnLumbre.AddIf(entry.WasValid && !entry.WasOnLUMBRE && onLumbre, asset);
        NewOnQuarrin.AddIf(entry.WasValid && !entry.WasOnQUARRIN && onQuarrin, asset);
        GoneFromLumbre.AddIf(entry.WasValid && entry.WasOnLUMBRE && !onLumbre, asset);
        GoneFromQuarrin.AddIf(entry.WasValid && entry.WasOnQUARRIN && !onQuarrin, asset);
        NotOnLumbre.AddIf(!onLumbre, asset);
        NotOnQuarrin.AddIf(!onQuarrin, asset);
        OnQuarrin.AddIf(onQuarrin, asset);
    }
};

Html BuildPortfolioResultTable(const PortfolioComparison& comparison, const std::optional<DateTime>& previous) {
    const auto row = [&](const Html& label, int before, int now) {
        // Only an increase gets a plus sign: 120 before and 135 now give "+15". Without a previous
        // import, this text isn't used and the old number is shown as missing.
        const QString change = (now > before ? "+" : "") + Preview::FormatNumber(now - before);
        return Preview::Row(
            {Preview::Cell(label),
             Preview::NumberCell(previous ? Preview::FormatNumber(before) : Literals::MissingValue.toString()),
             Preview::NumberCell(Preview::FormatNumber(now)), Preview::NumberCell(previous ? change : QString())});
    };
    const auto publishedOn = [](SaleSite site) { return Env::rsc(Phrase::PublishedOn, Sale::SiteAsStr(site)); };
    Html rows = row(Phrase::AssetsFound, comparison.MatchedBefore, comparison.Matched);
    rows << row(publishedOn(SaleSite::Lumbre), comparison.LumbreBefore, comparison.LumbreNow)
         << row(publishedOn(SaleSite::Quarrin), comparison.QuarrinBefore, comparison.QuarrinNow);
    const Html before = previous ? Html(Preview::ConstructDate(previous)) : Html(Phrase::Before);
    Html content = Preview::Table(
        {{}, {before, Phrase::LastSync, true}, {Phrase::Now, {}, true}, {Html::Format("+/-"), {}, true}}, rows);
    content << Html::Format(R"(<p class="note"><a href="{}">{}</a></p>)",
                            PageLinks::GetActionLink(SyncPreviewVM::StatisticsAction), Phrase::MoreInformation);
    return Preview::Section(Env::rsc(Phrase::PortfolioCount, Env::rsc(Phrase::ImportResult)), content);
}

} // namespace

bool SyncPreview::HasPortfolioImportResults() {
    return Macros::GetPortfolio().LastImportMap() != nullptr;
}

Task<Html> SyncPreview::BuildPortfolioImportResults() {
    const auto previous = Macros::GetPortfolio().PreviousImportAt();
    // The captures are evaluated before the work moves to the pool, so the pool itself reads
    // neither Macros nor Dbs.
    const auto comparison =
        co_await OnPool([map = Macros::GetPortfolio().LastImportMap(), assets = Dbs::Assets().Values()] {
            return PortfolioComparison(*map, assets);
        });
    const bool hasLumbre = Dbs::Admin().UserHasLumbrePortfolio();
    const bool hasQuarrin = Dbs::Admin().UserHasQuarrinPortfolio();
    // This decides which of the last three lists can appear: NotOnLumbre and OnQuarrin if true,
    // otherwise NotOnQuarrin.
    const bool isLumbre = Dbs::Admin().DomainIsLUMBRE();

    // The rows stand in the order of the sections on the page. Each refers to a list inside
    // `comparison`, which must therefore live until the loop has ended.
    const struct {
        const PortfolioComparison::List& list;
        Phrase caption;
        size_t limit;
        bool isShown;
    } lists[] = {
        {comparison.Discovered, Phrase::NewlyFound, 250, true},
        {comparison.StateNewlyKnown, Phrase::PublishingStatusNowKnown, 250, true},
        {comparison.NewOnLumbre, Phrase::NewlyPublishedOnLumbre, 500, hasLumbre},
        {comparison.NewOnQuarrin, Phrase::NewlyPublishedOnQuarrin, 500, hasQuarrin},
        {comparison.GoneFromLumbre, Phrase::NoLongerPublishedOnLumbre, 500, hasLumbre},
        {comparison.GoneFromQuarrin, Phrase::NoLongerPublishedOnQuarrin, 500, hasQuarrin},
        {comparison.NotOnLumbre, Phrase::NotPublishedOnLumbre, 500, isLumbre},
        {comparison.OnQuarrin, Phrase::PublishedOnQuarrin, 500, isLumbre},
        {comparison.NotOnQuarrin, Phrase::NotPublishedOnQuarrin, 500, !isLumbre},
    };

    Html page = BuildPortfolioResultTable(comparison, previous);
    // One time slice serves all lists, so many short lists together also give way to other work.
    TimeSlice timeSlice;
    for (const auto& [list, caption, limit, isShown] : lists) {
        const size_t count = list.assets.size();
        if (!isShown || count == 0)
            continue;
        Html cards;
        // The limit cuts the cards but not the number in the caption: 620 assets with a limit of
        // 500 give 500 cards under a caption that says 620.
        for (size_t i = 0; i < std::min(count, limit); ++i) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            AssetPreview::AppendCard(cards, Asset(list.assets[i]), {}, {}, {});
        }
        page << CardSection(Env::rsc(caption, Preview::FormatNumber(qint64(count))), cards, count, limit);
    }
    Preview::AppendSmallPrint(page, Phrase::FiguresCoverCatalogOnly);
    co_return page;
}

} // namespace Velmora

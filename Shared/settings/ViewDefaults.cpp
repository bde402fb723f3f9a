/*
 * Fills the gaps in the settings of the panes after loading, so that each pane has its built-in
 * views and, where it shows charts, a chart preset. A table defines the views. For each pane, the
 * code first appends the views that are missing; if there are none, it adds newer columns to the
 * first stored view. What the user has stored is otherwise kept. The Quarrin panes come last,
 * because they start as copies of the completed panes.
 */
#include "settings/ViewSections.h"

namespace Velmora {

namespace {

using ID = ColumnID;
using enum ViewSectionID;

// One built-in view. Its position among the rows for the same pane matters: it gives the view its
// name and decides whether a stored pane already has it. A new view therefore belongs behind the
// existing ones of its pane.
struct BuiltInView {
    ViewSectionID pane;
    qint32 rowHeight;
    ColumnID sortColumn;
    qint32 sort;
    // The list doesn't own its elements. They live as long as BuiltInViews because the table is
    // initialized directly with braces. A BuiltInView returned from a function would refer to
    // columns that no longer exist.
    std::initializer_list<ColumnID> columns;
};

// The views of each pane are in the order in which the user sees them.
const BuiltInView BuiltInViews[] = {
    {Batches,
     40,
     ID::BatchCreatedAt,
     -1,
     {ID::BatchThumb, ID::BatchKRTID, ID::BatchTypeImg, ID::BatchName, ID::BatchStatusStr, ID::BatchCreatedAt,
      ID::BatchUpdatedAt, ID::BatchAssetCount, ID::BatchLocalAssetCount, ID::BatchPendingCount, ID::BatchReviewedCount,
      ID::BatchRevisableCount}},
    {Batches,
     40,
     ID::BatchRecentViewsStr,
     -1,
     {ID::BatchThumb, ID::BatchKRTID, ID::BatchName, ID::BatchRecentViewsStr, ID::BatchViewChangesStr,
      ID::BatchLastViewDate, ID::BatchRecentInteractionsStr, ID::BatchInteractionChangesStr,
      ID::BatchLastInteractionDate}},
    {Batches,
     40,
     ID::BatchDownloads,
     -1,
     {ID::BatchThumb,
      ID::BatchKRTID,
      ID::BatchName,
      ID::BatchActiveCount,
      ID::BatchDownloads,
      ID::BatchRoyaltyStr,
      ID::BatchLastDownloadedAt,
      ID::BatchRPDStr,
      ID::BatchRPIStr,
      ID::BatchSTRStr,
      ID::BatchDownloadsUS,
      ID::BatchRoyaltyUSStr,
      ID::BatchDownloadsNonUS,
      ID::BatchRoyaltyNonUSStr,
      ID::BatchDownloadsCredits,
      ID::BatchRoyaltyCreditsStr,
      ID::BatchDownloadsSubscription,
      ID::BatchRoyaltySubscriptionStr,
      ID::BatchDownloadsPremium,
      ID::BatchRoyaltyPremiumStr}},
    {Assets,
     40,
     ID::AssetAddedAt,
     -1,
     {ID::AssetThumb, ID::AssetBatchName, ID::AssetMasterID, ID::AssetTypeImg, ID::AssetTitle, ID::AssetAddedAt,
      ID::AssetShootDateStr, ID::AssetUploadedAt, ID::AssetNominationImg, ID::AssetLumbreCollectionImg,
      ID::AssetErrorCountImg, ID::AssetStatusStr}},
    {Assets,
     40,
     ID::AssetRecentViewsStr,
     -1,
     {ID::AssetThumb, ID::AssetBatchName, ID::AssetMasterID, ID::AssetTitle, ID::AssetRecentViewsStr,
      ID::AssetViewChangesStr, ID::AssetLastViewDate, ID::AssetRecentInteractionsStr, ID::AssetInteractionChangesStr,
      ID::AssetLastInteractionDate}},
    {Assets,
     40,
     ID::AssetDownloads,
     -1,
     {ID::AssetThumb, ID::AssetBatchName, ID::AssetMasterID, ID::AssetTitle, ID::AssetDownloads, ID::AssetRoyaltyStr,
      ID::AssetLastDownloadedAt, ID::AssetRPDStr, ID::AssetDownloadsUS, ID::AssetRoyaltyUSStr, ID::AssetDownloadsNonUS,
      ID::AssetRoyaltyNonUSStr, ID::AssetDownloadsCredits, ID::AssetRoyaltyCreditsStr, ID::AssetDownloadsSubscription,
      ID::AssetRoyaltySubscriptionStr, ID::AssetDownloadsPremium, ID::AssetRoyaltyPremiumStr}},
    {Releases,
     40,
     ID::ReleaseAddedAt,
     -1,
     {ID::ReleaseThumb, ID::ReleaseName, ID::ReleaseTypeImg, ID::ReleaseErrorCountImg, ID::ReleaseAddedAt,
      ID::ReleaseLiveUseCount}},
    {UploadNew,
     40,
     ID::AssetStatusStr,
     1,
     {ID::AssetThumb, ID::AssetTypeImg, ID::AssetBatchName, ID::AssetTitle, ID::AssetErrorCountImg, ID::AssetStatusStr,
      ID::AssetReleaseCount}},
    {UploadQueue,
     40,
     ID::None,
     0,
     {ID::AssetThumb, ID::AssetTypeImg, ID::AssetBatchName, ID::AssetTitle, ID::AssetStatusStr, ID::AssetReleaseCount}},
    {History,
     20,
     ID::HistorySequenceNr,
     -1,
     {ID::HistorySequenceNr, ID::HistoryStartedAtStr, ID::HistoryDurationStr, ID::HistoryAction, ID::HistoryResult}},
    {AssetsWindowReleases,
     40,
     ID::ReleaseAddedAt,
     -1,
     {ID::ReleaseSelectedImg, ID::ReleaseThumb, ID::ReleaseTypeImg, ID::ReleaseName, ID::ReleaseBirthDate,
      ID::ReleaseErrorCountImg, ID::ReleaseAddedAt}},
    {UploadHistory,
     20,
     ID::HistorySequenceNr,
     -1,
     {ID::HistorySequenceNr, ID::HistoryStartedAtStr, ID::HistoryDurationStr, ID::HistoryAction, ID::HistoryResult}},
    {Reviews,
     40,
     ID::ReviewUpdatedAt,
     -1,
     {ID::ReviewUpdatedAt, ID::ReviewBatchName, ID::ReviewThumb, ID::ReviewStatusStr, ID::ReviewNote}},
    {Sales,
     20,
     ID::SaleSalesDate,
     -1,
     {ID::SaleThumb, ID::SaleTypeStr, ID::SaleRoyaltyMonthStr, ID::SaleSalesDate, ID::SaleUploadDate,
      ID::SaleAssetMasterID, ID::SaleInvoiceNumber, ID::SaleGrossRoyaltyStr, ID::SaleRoyaltyRateStr,
      ID::SaleLicenseFeeStr, ID::SaleAssetTypeStr, ID::SaleCollectionStr, ID::SaleProductTypeStr, ID::SaleRegionStr,
      ID::SaleTerritory}},
    {Statements,
     20,
     ID::StatementPeriodStr,
     -1,
     {ID::StatementPeriodStr, ID::StatementTypeStr, ID::StatementStatusStr, ID::StatementContractID,
      ID::StatementItemCount, ID::StatementAddedAt, ID::StatementRoyaltyPayDate, ID::StatementActual_GrossRoyaltyStr,
      ID::StatementContributorsNetPaymentStr, ID::StatementTotals_GrossStr, ID::StatementTotals_NetEarningsStr,
      ID::StatementTotals_NetPaymentStr}},
    {Terms,
     20,
     ID::TermDownloads,
     -1,
     {ID::TermText, ID::TermUseCount, ID::TermDownloads, ID::TermRoyaltyStr, ID::TermLastDownloadedAt, ID::TermRPDStr,
      ID::TermRPIStr, ID::TermSTRStr, ID::TermDownloadsCredits, ID::TermRoyaltyCreditsStr,
      ID::TermDownloadsSubscription, ID::TermRoyaltySubscriptionStr, ID::TermDownloadsPremium,
      ID::TermRoyaltyPremiumStr}},
    {Boards,
     40,
     ID::BoardSourceStr,
     -1,
     {ID::BoardThumb, ID::BoardSourceStr, ID::BoardTypeStr, ID::BoardName, ID::BoardDescription,
      ID::BoardLocalAssetCount, ID::BoardAPIDateCreated, ID::BoardAddedAt, ID::BoardUpdatedAt}},
    {Boards,
     40,
     ID::BoardDownloads,
     -1,
     {ID::BoardThumb, ID::BoardName, ID::BoardLocalAssetCount, ID::BoardDownloads, ID::BoardRoyaltyStr,
      ID::BoardLastDownloadedAt, ID::BoardRPDStr, ID::BoardRPIStr, ID::BoardSTRStr, ID::BoardDownloadsCredits,
      ID::BoardRoyaltyCreditsStr, ID::BoardDownloadsSubscription, ID::BoardRoyaltySubscriptionStr,
      ID::BoardDownloadsPremium, ID::BoardRoyaltyPremiumStr}},
    {SyncHistory,
     20,
     ID::HistorySequenceNr,
     -1,
     {ID::HistorySequenceNr, ID::HistoryStartedAtStr, ID::HistoryDurationStr, ID::HistoryAction, ID::HistoryResult}},
    {AssetListReleases,
     40,
     ID::ReleaseAddedAt,
     -1,
     {ID::ReleaseSelectedImg, ID::ReleaseThumb, ID::ReleaseTypeImg, ID::ReleaseName, ID::ReleaseBirthDate,
      ID::ReleaseErrorCountImg, ID::ReleaseAddedAt}},
    {MoveBatches,
     40,
     ID::BatchCreatedAt,
     -1,
     {ID::BatchThumb, ID::BatchKRTID, ID::BatchTypeImg, ID::BatchName, ID::BatchStatusStr, ID::BatchCreatedAt}},
    {Briefs,
     40,
     ID::BriefExpiresAt,
     -1,
     {ID::BriefThumb, ID::BriefMEID, ID::BriefAlwaysNeededImg, ID::BriefExpiresAt, ID::BriefExclusivesOnlyImg,
      ID::BriefTypeStr, ID::BriefStatusStr, ID::BriefIsStillsImg, ID::BriefIsVideoImg, ID::BriefIsIllustrationImg,
      ID::BriefTitle, ID::BriefModelsRequiredImg, ID::BriefRegions, ID::BriefInterestedImg}},
};

// The names go by position within a pane, so a pane can't have more than three built-in views
// unless a name is added here.
constexpr QStringView ViewNames[] = {u"Standard", u"Activity", u"Sales"};

// StatsOptions::Active() needs a preset, and only the panes in this list get one by default. Stats
// is here although it has no row in BuiltInViews.
constexpr ViewSectionID PanesWithCharts[] = {Batches, Assets, Sales, Statements, Terms, Stats, Boards};

// Only the sort column gets the sort value of the definition, and the others get 0. In the first
// view of Batches, that is -1 for BatchCreatedAt and 0 for the other eleven columns. UploadQueue
// names None, which isn't among its columns, so all of them get 0.
ViewSetting MakeView(const BuiltInView& definition, QStringView name) {
    ViewSetting view;
    view.Name = name.toString();
    view.RowHeight = definition.rowHeight;
    for (const ColumnID id : definition.columns)
        view.Columns.Columns.emplace_back(id, id == definition.sortColumn ? definition.sort : 0);
    return view;
}

/// Adds the remaining built-in views if the pane has only the first few of them. Returns true if it has added any.
bool AddMissingViews(ViewSection& pane) {
    auto& views = pane.Settings.Views;
    // The size is taken before the loop because push_back changes it. The loop counts only the
    // rows of this pane and skips as many as there are stored views. If Batches has one view, its
    // first row is skipped, and the other two are added as Activity and Sales.
    const size_t storedCount = views.size();
    size_t viewCount = 0;
    for (const BuiltInView& definition : BuiltInViews)
        if (definition.pane == pane.ID && viewCount++ >= storedCount)
            views.push_back(MakeView(definition, ViewNames[viewCount - 1]));
    return views.size() > storedCount;
}

/// Adds columns that the pane's first view lacks because an older version of the program has stored it.
void UpgradeFirstView(ViewSection& pane, const QVersionNumber& writtenBy) {
    // A pane without built-in views, such as Stats, can still be empty here.
    if (pane.Settings.Views.empty())
        return;
    auto& columns = pane.Settings.Views.front().Columns;
    if (pane.ID == AssetsWindowReleases || pane.ID == AssetListReleases) {
        // This doesn't depend on the version: whenever the column is missing, it is put back at
        // the front.
        if (!columns.ColumnExists(ID::ReleaseSelectedImg))
            columns.Insert(0, ViewColumn(ID::ReleaseSelectedImg));
    } else if (pane.ID == Statements && writtenBy < QVersionNumber(0, 0, 1)) {
        // Position 7 is the column's place in the built-in view. A stored view with only 4 columns
        // gets it at the end, at position 4. Due to the version check, a newer file in which the
        // column is missing stays as it is.
        if (!columns.ColumnExists(ID::StatementActual_GrossRoyaltyStr))
            columns.Insert(std::min<qsizetype>(7, std::ssize(columns.Columns)),
                           ViewColumn(ID::StatementActual_GrossRoyaltyStr));
    }
}

StatsOption MakeChartPreset(ViewSectionID pane) {
    StatsOption preset;
    preset.name = ViewNames[0].toString();
    preset.CreateDefaults(pane == Stats);
    // These changes must follow CreateDefaults, which overwrites the charts. They swap one visible
    // chart for another, so that five are visible, as in the other panes except Stats, which has
    // seven.
    if (pane == Statements || pane == Sales) {
        preset.charts[ChartID::DownloadsOverTime].xMetricID = ChartMetricID::PayoutMonth;
        preset.charts[ChartID::BestValues].xMetricID = ChartMetricID::CountryOrState;
        preset.charts[ChartID::SeveralLines].show = false;
        preset.charts[ChartID::AssetTable].show = true;
    }
    return preset;
}

} // namespace

void ViewSections::LoadDefaultsWhereNeeded(const QVersionNumber& writtenBy) {
    // This visits each number from Batches to Briefs. A pane with a number outside this range gets
    // no defaults here.
    for (int number = int(ViewSectionID::Batches); number <= int(ViewSectionID::Briefs); ++number) {
        const auto id = ViewSectionID(number);
        // Creates the pane only if it is missing; a stored one is left as it is.
        ViewSection& pane = Sections.try_emplace(id, id).first->second;
        // New views already have all columns, so only stored ones need the upgrade. Skipping it
        // after an addition is right as long as the panes that UpgradeFirstView changes have one
        // built-in view each: then an added view means that none was stored.
        if (!AddMissingViews(pane))
            UpgradeFirstView(pane, writtenBy);
        if (pane.StatsOptions.Presets.empty() && std::ranges::count(PanesWithCharts, id) > 0)
            pane.StatsOptions.Presets.push_back(MakeChartPreset(id));
    }
    // A Quarrin pane is copied only once and has its own settings from then on. Its ID must be
    // outside the range of the loop above, or it would already exist here, while the ID of its
    // source must be inside, because at() throws if there is no such pane.
    for (const auto& [id, quarrinID] : QuarrinSectionIDs) {
        if (Sections.contains(quarrinID))
            continue;
        ViewSection& pane = Sections[quarrinID] = Sections.at(id);
        // The copy still has the ID of its source.
        pane.ID = quarrinID;
        for (ViewSetting& view : pane.Settings.Views)
            view.Columns.AdaptToQRN();
    }
}

} // namespace Velmora

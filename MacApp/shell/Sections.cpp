/*
 * Holds one table with what the main window needs to show its sections, and tells which sections
 * depend on the active batch. Each row pairs a section's texts, icon and usage event with a
 * function that builds its pane, so listing the sections creates no controller. A pane comes into
 * being when a caller runs `makePane`.
 */
#include "shell/Sections.h"

#include "lists/AssetListController.h"
#include "lists/BatchListController.h"
#include "lists/BoardListController.h"
#include "lists/BriefListController.h"
#include "lists/HistoryListController.h"
#include "lists/ReleaseListController.h"
#include "lists/ReviewListController.h"
#include "lists/SaleListController.h"
#include "lists/StatementListController.h"
#include "lists/SyncPaneController.h"
#include "lists/TermListController.h"
#include "lists/UploadPaneController.h"
#include "previews/StatsPanelController.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

constexpr Phrase NoSearch = Phrase::NoText;

// Each instantiation is a plain function, so its address fits `Section::makePane`. The caller owns
// the new pane and can delete it through the base class, which has a virtual destructor.
template <typename Pane>
std::unique_ptr<NSVLViewController> MakePane() {
    return std::make_unique<Pane>();
}

// Rows of the same group stand together. History uses one phrase for both its group and its
// section, so a sidebar group built from this row gets a gap instead of a heading (see HasHeading
// in SourceList.cpp).
const Section sections[] = {
    {UISection::Batches, Phrase::Catalog, Phrase::Batches, "Batches", UIEvent::GoToBatches, Phrase::SearchBatches,
     MakePane<BatchListController>},
    {UISection::Assets, Phrase::Catalog, Phrase::AssetsSection, "Assets", UIEvent::GoToAssets, Phrase::SearchAssets,
     MakePane<AssetListController>},
    {UISection::Releases, Phrase::Catalog, Phrase::ReleasesSection, "Releases", UIEvent::GoToReleases,
     Phrase::SearchReleases, MakePane<ReleaseListController>},
    {UISection::Reviews, Phrase::Catalog, Phrase::Reviews, "Reviews", UIEvent::GoToReviews, Phrase::SearchReviews,
     MakePane<ReviewListController>},
    {UISection::Briefs, Phrase::Catalog, Phrase::Briefs, "Briefs", UIEvent::GoToBriefs, Phrase::SearchBriefs,
     MakePane<BriefListController>},
    {UISection::Terms, Phrase::Catalog, Phrase::Keywords, "Keywords", UIEvent::GoToKeywords, Phrase::SearchKeywords,
     MakePane<TermListController>},
    {UISection::Boards, Phrase::Catalog, Phrase::Boards, "Boards", UIEvent::GoToBoards, Phrase::SearchBoards,
     MakePane<BoardListController>},
    {UISection::Sync, Phrase::Transfer, Phrase::Sync, "Sync", UIEvent::GoToSync, NoSearch,
     MakePane<SyncPaneController>},
    {UISection::Upload, Phrase::Transfer, Phrase::Upload, "Upload", UIEvent::GoToUpload, NoSearch,
     MakePane<UploadPaneController>},
    {UISection::Statements, Phrase::Information, Phrase::Statements, "Statements", UIEvent::GoToStatements,
     Phrase::SearchTypeOrStatus, MakePane<StatementListController>},
    {UISection::Sales, Phrase::Information, Phrase::Sales, "Sales", UIEvent::GoToSales, Phrase::SearchSales,
     MakePane<SaleListController>},
    {UISection::Stats, Phrase::Information, Phrase::Statistics, "Statistics", UIEvent::GoToStatistics, NoSearch,
     MakePane<StatsPanelController>},
    {UISection::History, Phrase::History, Phrase::History, "History", UIEvent::GoToHistory, Phrase::SearchHistory,
     MakePane<HistoryListController>},
};

} // namespace

std::span<const Section> Sections() {
    return sections;
}

bool IsShowingOnlyActiveBatch(UISection section) {
    return IsOneOf(section, {UISection::Assets, UISection::Reviews, UISection::Upload}) && Dbs::Admin().ActiveBatch();
}

// With an active batch, Assets gives true in both functions, Terms only in this one, and Sales in
// neither. Without one, both return false for every section.
bool IsAffectedByActiveBatch(UISection section) {
    return IsShowingOnlyActiveBatch(section) || (section == UISection::Terms && Dbs::Admin().ActiveBatch());
}

} // namespace Velmora

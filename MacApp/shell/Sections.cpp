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
#include "lists/TermListController.h"
#include "shell/EmptyPane.h"

namespace Velmora {

namespace {

constexpr int Catalog = 420;
constexpr int Transfer = 529;
constexpr int Information = 530;
constexpr int HistoryGroup = 218;
constexpr int NoSearch = 0;

template <UISection S>
std::unique_ptr<NSVLViewController> MakeEmptyPane() {
    return std::make_unique<EmptyPane>(S);
}

template <typename Pane>
std::unique_ptr<NSVLViewController> Make() {
    return std::make_unique<Pane>();
}

const Section sections[] = {
    {UISection::Batches, Catalog, 252, "Batches", UIEvent::GoToBatches, 435, Make<BatchListController>},
    {UISection::Assets, Catalog, 179, "Assets", UIEvent::GoToAssets, 436, Make<AssetListController>},
    {UISection::Releases, Catalog, 180, "Releases", UIEvent::GoToReleases, 437, Make<ReleaseListController>},
    {UISection::Reviews, Catalog, 516, "Reviews", UIEvent::GoToReviews, 587, Make<ReviewListController>},
    {UISection::Briefs, Catalog, 1205, "Briefs", UIEvent::GoToBriefs, 1204, Make<BriefListController>},
    {UISection::Terms, Catalog, 13, "Keywords", UIEvent::GoToKeywords, 931, Make<TermListController>},
    {UISection::Boards, Catalog, 932, "Boards", UIEvent::GoToBoards, 930, Make<BoardListController>},
    {UISection::Sync, Transfer, 513, "Sync", UIEvent::GoToSync, NoSearch, MakeEmptyPane<UISection::Sync>},
    {UISection::Upload, Transfer, 181, "Upload", UIEvent::GoToUpload, NoSearch, MakeEmptyPane<UISection::Upload>},
    {UISection::Statements, Information, 525, "Statements", UIEvent::GoToStatements, 588,
     Make<StatementListController>},
    {UISection::Sales, Information, 526, "Sales", UIEvent::GoToSales, 589, Make<SaleListController>},
    {UISection::Stats, Information, 527, "Statistics", UIEvent::GoToStatistics, NoSearch,
     MakeEmptyPane<UISection::Stats>},
    {UISection::History, HistoryGroup, 218, "History", UIEvent::GoToHistory, 438, Make<HistoryListController>},
};

} // namespace

std::span<const Section> Sections() {
    return sections;
}

} // namespace Velmora

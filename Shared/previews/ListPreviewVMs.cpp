#include "previews/ListPreviewVMs.h"

#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/LookAt.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "grids/AssetGrid.h"
#include "grids/BatchGrid.h"
#include "grids/BoardGrid.h"
#include "grids/BriefGrid.h"
#include "grids/ReleaseGrid.h"
#include "grids/ReviewGrid.h"
#include "grids/SaleGrid.h"
#include "grids/StatementGrid.h"
#include "grids/TermGrid.h"
#include "previews/BatchPreview.h"
#include "previews/ListPages.h"
#include "previews/PageActions.h"
#include "previews/SaleStats.h"
#include "runtime/AppEvent.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"

namespace Velmora {

namespace {

using Scope = SaleStats::Scope;

Task<Scope> SalesOfMasterIDs(QStringList ids) {
    return OnPool([ids = std::move(ids)] {
        QSet<QString> set(ids.begin(), ids.end());
        // Sales that name no asset are not those of an asset that has no name yet.
        set.remove(QString());
        return Scope{.assetSet = std::move(set)};
    });
}

Task<Scope> SalesOf(Selected<Asset> assets) {
    QStringList ids;
    co_await ForEachInTurns(assets, [&](const auto& asset) { ids << asset->MasterID(); });
    co_return co_await SalesOfMasterIDs(std::move(ids));
}

Task<Scope> SalesOf(Selected<Batch> batches) {
    co_return co_await SalesOf(co_await BatchPreview::AssetsOf(batches));
}

Task<Scope> SalesOf(Selected<Board> boards) {
    QStringList ids;
    for (const auto& board : *boards)
        ids << board->Data().AssetMasterIDs;
    return SalesOfMasterIDs(std::move(ids));
}

Task<Scope> SalesOf(Selected<Term> terms) {
    QSet<qint32> ids;
    for (const auto& term : *terms)
        ids << term->ID();
    co_return co_await SalesOfMasterIDs(co_await Dbs::Sales().MasterIDsOfTerms(ids));
}

Task<Scope> SalesOf(Selected<Sale> sales) {
    std::vector<std::shared_ptr<const SaleFields>> values;
    values.reserve(sales->size());
    co_await ForEachInTurns(sales, [&](const auto& sale) { values.push_back(sale->Shared()); });
    co_return Scope{.sales = std::move(values), .includeConnect = true};
}

Task<Scope> SalesOf(Selected<Statement> statements) {
    QSet<QUuid> ids;
    for (const auto& statement : *statements)
        ids << statement->ID();
    co_return Scope{.statements = ids, .includeConnect = true};
}

Task<QByteArray> ChartsOf(ViewSectionID section, Task<Scope> scope) {
    co_return co_await SaleStats::Create(section, co_await std::move(scope));
}

/// A list's section, its commands, and the collections whose changes show on its pages.
template <ViewSectionID Id, typename G, typename C, auto... Collections>
struct List {
    static constexpr ViewSectionID Section = Id;
    using Grid = G;
    using Command = C;

    static void ForEachFollowed([[maybe_unused]] auto follow) { (follow(Collections().CollectionChanged), ...); }
};

template <typename T>
struct ListOf;

using Id = ViewSectionID;

// clang-format off
template <> struct ListOf<Asset> : List<Id::Assets, AssetGrid, AssetGridCommand, Dbs::Assets, Dbs::Reviews, Dbs::Terms> {};
template <> struct ListOf<Batch> : List<Id::Batches, BatchGrid, BatchGridCommand, Dbs::Assets, Dbs::Batches> {};
template <> struct ListOf<Board> : List<Id::Boards, BoardGrid, BoardGridCommand, Dbs::Assets, Dbs::Boards> {};
template <> struct ListOf<Brief> : List<Id::Briefs, BriefGrid, BriefGridCommand, Dbs::Briefs> {};
template <> struct ListOf<const HistoryItem> : List<Id::History, void, void> {};
template <> struct ListOf<Release> : List<Id::Releases, ReleaseGrid, ReleaseGridCommand, Dbs::Releases> {};
template <> struct ListOf<Review> : List<Id::Reviews, ReviewGrid, ReviewGridCommand, Dbs::Batches, Dbs::Reviews> {};
template <> struct ListOf<Sale> : List<Id::Sales, SaleGrid, SaleGridCommand, Dbs::Sales> {};
template <> struct ListOf<Statement> : List<Id::Statements, StatementGrid, StatementGridCommand, Dbs::Statements> {};
template <> struct ListOf<Term> : List<Id::Terms, TermGrid, TermGridCommand, Dbs::Assets, Dbs::Terms> {};

// clang-format on

} // namespace

template <typename T>
ListPreviewVM<T>::ListPreviewVM(const PreviewPaneVM::Controls& controls) : PreviewVM<T>(ListOf<T>::Section, controls) {}

template <typename T>
Task<Html> ListPreviewVM<T>::CreateHTML() {
    return CreateListHTML(this->Selection(), this->Section(), this->Mode());
}

template <typename T>
Task<QByteArray> ListPreviewVM<T>::GetChartsString() {
    if constexpr (requires { SalesOf(this->Selection()); })
        return ChartsOf(this->Section(), SalesOf(this->Selection()));
    else
        return PreviewPaneVM::GetChartsString();
}

template <typename T>
void ListPreviewVM<T>::ExecAction(const QString& action, const QString& argument) {
    if constexpr (!std::is_void_v<typename ListOf<T>::Grid>)
        ExecPageAction<typename ListOf<T>::Grid, typename ListOf<T>::Command>(action, argument, this->Selection());
}

template <typename T>
void ListPreviewVM<T>::OnFollow() {
    ListOf<T>::ForEachFollowed([this](auto& changed) { this->Follow(changed); });
    // Their pages lead to files.
    if constexpr (std::same_as<T, Asset> || std::same_as<T, Release>)
        this->Follow(Glance::Changed);
}

template <typename T>
AppEvent ListPreviewVM<T>::PageFailure() const {
    return this->Section() == ViewSectionID::History ? AppEvent::HistoryPreviewFailed : AppEvent::PreviewFailed;
}

template class ListPreviewVM<Asset>;
template class ListPreviewVM<Batch>;
template class ListPreviewVM<Board>;
template class ListPreviewVM<Brief>;
template class ListPreviewVM<const HistoryItem>;
template class ListPreviewVM<Release>;
template class ListPreviewVM<Review>;
template class ListPreviewVM<Sale>;
template class ListPreviewVM<Statement>;
template class ListPreviewVM<Term>;

} // namespace Velmora

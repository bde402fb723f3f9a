/*
 * Supplies the pane beside a list with its page, its charts, its link commands and its update
 * triggers. CreateHTML hands the selection to CreateListHTML. GetChartsString takes another path:
 * a MakeScope overload chosen by record type reduces the selection to a SaleStats::Scope, and
 * CreateChartsAsync awaits it before it calls SaleStats::Create. ListTraits ties a record type to
 * its section, grid, commands and collections at compile time, so the class itself needs no switch
 * over list types.
 */
#include "previews/ListPreviewVMs.h"

#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/PathCheck.h"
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

Task<Scope> MakeScopeOfMasterIDs(QStringList ids) {
    // The lambda owns the IDs, so the work on the pool doesn't depend on a list in the caller. The
    // set also drops duplicates: an asset on two selected boards counts once.
    return OnPool([ids = std::move(ids)] {
        QSet<QString> set(ids.begin(), ids.end());
        // Some sales name no asset, and new assets have no master ID yet. Remove the empty ID, or these sales would
        // count for the new assets.
        set.remove(QString());
        return Scope{.assetSet = std::move(set)};
    });
}

// The parameter is a copy in the coroutine's frame, so the list stays available while the loop
// pauses between time slices.
Task<Scope> MakeScope(SharedList<Asset> assets) {
    QStringList ids;
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) { ids << asset->MasterID(); });
    co_return co_await MakeScopeOfMasterIDs(std::move(ids));
}

Task<Scope> MakeScope(SharedList<Batch> batches) {
    // Batches count through their assets, so the collected assets go through the overload for
    // assets.
    co_return co_await MakeScope(co_await BatchPreview::CollectAssets(batches));
}

// Boards store master IDs themselves, so no asset lookup is needed. This isn't a coroutine: the
// loop runs at once, and the caller gets the helper's task.
Task<Scope> MakeScope(SharedList<Board> boards) {
    QStringList ids;
    for (const auto& board : *boards)
        ids << board->Data().AssetMasterIDs;
    return MakeScopeOfMasterIDs(std::move(ids));
}

// Sales are matched by asset, not by term, so the term IDs are first exchanged for the master IDs
// of the assets that have these terms.
Task<Scope> MakeScope(SharedList<Term> terms) {
    QSet<qint32> ids;
    for (const auto& term : *terms)
        ids << term->ID();
    co_return co_await MakeScopeOfMasterIDs(co_await Dbs::Sales().GetMasterIDsOfAssetsWithTerms(ids));
}

// Selected sales go into the scope directly, without a detour through assets. The vector shares
// the field objects instead of copying them.
Task<Scope> MakeScope(SharedList<Sale> sales) {
    std::vector<std::shared_ptr<const SaleFields>> values;
    values.reserve(sales->size());
    co_await ForEachInTimeSlices(sales, [&](const auto& sale) { values.push_back(sale->SharedData()); });
    co_return Scope{.sales = std::move(values), .includeConnect = true};
}

Task<Scope> MakeScope(SharedList<Statement> statements) {
    QSet<QUuid> ids;
    for (const auto& statement : *statements)
        ids << statement->ID();
    co_return Scope{.statements = ids, .includeConnect = true};
}

// Takes the scope as a task, so GetChartsString can return without waiting for it. A task must be
// moved into the co_await here, because the frame owns it.
Task<QByteArray> CreateChartsAsync(ViewSectionID section, Task<Scope> scope) {
    co_return co_await SaleStats::Create(section, co_await std::move(scope));
}

/// What a preview pane needs to know about its list: the section, the commands, and the collections whose changes
/// update the page.
template <ViewSectionID Id, typename G, typename C, auto... Collections>
struct ListTraitsBase {
    static constexpr ViewSectionID Section = Id;
    using Grid = G;
    using Command = C;

    // Collections are passed as functions and called here, so they are first looked up when the
    // pane connects. With an empty pack the fold does nothing, and `connect` stays unused.
    static void ForEachChangeEvent([[maybe_unused]] auto connect) { (connect(Collections().CollectionChanged), ...); }
};

// Has no general definition, so a ListPreviewVM for a type without a specialization fails to
// compile.
template <typename T>
struct ListTraits;

using Id = ViewSectionID;

// clang-format off
template <> struct ListTraits<Asset> : ListTraitsBase<Id::Assets, AssetGrid, AssetGridCommand, Dbs::Assets, Dbs::Reviews, Dbs::Terms> {};
template <> struct ListTraits<Batch> : ListTraitsBase<Id::Batches, BatchGrid, BatchGridCommand, Dbs::Assets, Dbs::Batches> {};
template <> struct ListTraits<Board> : ListTraitsBase<Id::Boards, BoardGrid, BoardGridCommand, Dbs::Assets, Dbs::Boards> {};
template <> struct ListTraits<Brief> : ListTraitsBase<Id::Briefs, BriefGrid, BriefGridCommand, Dbs::Briefs> {};
// History has neither a grid nor collections: ExecAction becomes empty, and ForEachChangeEvent
// connects nothing.
template <> struct ListTraits<const HistoryItem> : ListTraitsBase<Id::History, void, void> {};
template <> struct ListTraits<Release> : ListTraitsBase<Id::Releases, ReleaseGrid, ReleaseGridCommand, Dbs::Releases> {};
template <> struct ListTraits<Review> : ListTraitsBase<Id::Reviews, ReviewGrid, ReviewGridCommand, Dbs::Batches, Dbs::Reviews> {};
template <> struct ListTraits<Sale> : ListTraitsBase<Id::Sales, SaleGrid, SaleGridCommand, Dbs::Sales> {};
template <> struct ListTraits<Statement> : ListTraitsBase<Id::Statements, StatementGrid, StatementGridCommand, Dbs::Statements> {};
template <> struct ListTraits<Term> : ListTraitsBase<Id::Terms, TermGrid, TermGridCommand, Dbs::Assets, Dbs::Terms> {};

// clang-format on

} // namespace

template <typename T>
ListPreviewVM<T>::ListPreviewVM(const PreviewPaneVM::Controls& controls)
    : PreviewVM<T>(ListTraits<T>::Section, controls) {}

template <typename T>
Task<Html> ListPreviewVM<T>::CreateHTML() {
    return CreateListHTML(this->Selection(), this->Section(), this->Mode());
}

template <typename T>
Task<QByteArray> ListPreviewVM<T>::GetChartsString() {
    // Tests at compile time whether a MakeScope overload accepts this selection. Lists without
    // one, such as briefs, get the result of the base class. Declare new overloads above this
    // template: one in the unnamed namespace further down wouldn't be found, and the condition
    // would quietly be false.
    if constexpr (requires { MakeScope(this->Selection()); })
        return CreateChartsAsync(this->Section(), MakeScope(this->Selection()));
    else
        return PreviewPaneVM::GetChartsString();
}

template <typename T>
void ListPreviewVM<T>::ExecAction(const QString& action, const QString& argument) {
    // ExecPageAction calls static functions of the grid, so it must not be instantiated with void.
    if constexpr (!std::is_void_v<typename ListTraits<T>::Grid>)
        ExecPageAction<typename ListTraits<T>::Grid, typename ListTraits<T>::Command>(action, argument,
                                                                                      this->Selection());
}

template <typename T>
void ListPreviewVM<T>::ConnectToChanges() {
    ListTraits<T>::ForEachChangeEvent([this](auto& event) { this->UpdateOn(event); });
    // The pages of assets and releases link to files, so update them when a file appears or disappears.
    if constexpr (std::same_as<T, Asset> || std::same_as<T, Release>)
        this->UpdateOn(CachedPathCheck::Changed);
}

template <typename T>
AppEvent ListPreviewVM<T>::GetPageFailureEvent() const {
    return this->Section() == ViewSectionID::History ? AppEvent::HistoryPreviewFailed : AppEvent::PreviewFailed;
}

// The member bodies are visible in this file alone, so a new record type needs a line here as well
// as its ListTraits. Otherwise its users fail to link.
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

#include "lists/CatalogueGrids.h"

#include "catalogue/UploadingAssets.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macros.h"
#include "runtime/IPlatform.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

/// Reduces the indent of the HTML list, which Qt makes much too wide for a tooltip.
QString FormatListForToolTip(QString list) {
    return list.replace(QStringLiteral("<ul>"), QStringLiteral("<ul style='margin-left: 12px; -qt-list-indent: 0'>"));
}

} // namespace

BatchGridVM::BatchGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter,
                         std::function<void()> confirmChoice)
    : CommandGridVM(table, section, std::move(filter), !confirmChoice), confirmChoice_(std::move(confirmChoice)) {
    SetRecordSource(Dbs::Batches());
}

bool BatchGridVM::PassesFilter(const Batch& batch, const Velmora::FilterData& filter) const {
    return filter.BatchPredicate ? filter.BatchPredicate(batch) : batch.PassesFilter(filter);
}

void BatchGridVM::DoubleAction(const Item& batch) {
    if (confirmChoice_)
        confirmChoice_();
    else
        BatchGrid::CommandExec(BatchGridCommand::ViewFiles, {batch});
}

AssetGridVM::AssetGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter)
    : CommandGridVM(table, section, std::move(filter)) {
    onActiveBatch_ = Dbs::Admin().ActiveBatchChanged.connect([this] { UpdateContent(); });
    onProgress_ = UploadProgressed().connect([this](const QUuid& assetID) { UpdateProgressBar(assetID); });
    onMoveBegun_ = Macros::MoveAssets().Begun.connect([this](const auto& assets) {
        std::vector<const Asset*> selected;
        std::ranges::transform(*CachedSelection(), std::back_inserter(selected), &Item::get);
        std::ranges::sort(selected);
        if (std::ranges::all_of(assets,
                                [&](const Item& asset) { return std::ranges::binary_search(selected, asset.get()); }))
            movingItems_ = assets;
    });
    onMoveEnded_ = Macros::MoveAssets().Ended.connect([this](const auto& assets, const auto& currentAssets) {
        // Keep the selection if the user has changed it since the move began, or if this is the end of another move.
        // Several moves can run at the same time.
        if (movingItems_.empty() || assets != movingItems_)
            return;
        // For each asset that was already uploaded, the move has created a copy in the new batch. Select these copies
        // instead of the originals, so that the next command acts on all moved assets.
        movingItems_.clear();
        SelectItemsOnceListed(currentAssets);
    });
    onSelectionChanged_ = SelectionChanged.connect([this] {
        if (WasSelectedByUser())
            movingItems_.clear();
    });
    SetRecordSource(Dbs::Assets());
    Opened(*this);
}

int AssetGridVM::ImportCount() const {
    return Macros::AddAssets().StartCount();
}

int AssetGridVM::ProgressAt(int row, ColumnID column) const {
    // Each upload step starts with 1 %, even if it has no file to send. So 1 % shows no progress bar.
    const int percentage = column == ColumnID::AssetStatusStr ? ItemAt(row)->UploadPercentage() : 0;
    return percentage > 1 ? percentage : 0;
}

QString AssetGridVM::ToolTipAt(int row, ColumnID column) const {
    const auto& asset = *ItemAt(row);
    return column == ColumnID::AssetErrorCountImg && asset.HasErrors() ? FormatListForToolTip(asset.ErrorStringHtml())
                                                                       : QString();
}

void AssetGridVM::UpdateProgressBar(const QUuid& assetID) {
    const int viewHeight = Table().viewport()->height();
    for (int row = Table().rowAt(0); ItemAt(row) && Table().rowViewportPosition(row) < viewHeight; ++row)
        if (ItemAt(row)->ID() == assetID)
            Model().NotifyRowChanged(row);
}

bool AssetGridVM::PassesFilter(const Asset& asset, const Velmora::FilterData& filter) const {
    return filter.AssetPredicate ? filter.AssetPredicate(asset) : asset.PassesFilter(filter);
}

bool AssetGridVM::StaysWhileSelected(const Asset& asset) const {
    // The upload section uses this class for two lists: new assets and queued ones. An asset must leave such a list as
    // soon as its status changes, even if it is selected.
    if (GetViewSectionID() != ViewSectionID::Assets)
        return false;
    // Keep the asset while the user is editing it, even if it no longer matches the search or the filters. But if it
    // was deleted, queued, submitted or moved out of the active batch, it must still pass all filters except the
    // search.
    auto withoutSearch = FilterData();
    withoutSearch.SetRawText({});
    return asset.MayAppearInUploadNewList() || PassesFilter(asset, withoutSearch);
}

std::optional<Phrase> AssetGridVM::EmptyPhrase() const {
    const auto batch = FilterData().ActiveBatch;
    return batch && batch->AllowEdit() && batch->LocalAssetCount() == 0 ? Phrase::DropFilesAdvice
                                                                        : CommandGridVM::EmptyPhrase();
}

void AssetGridVM::DoubleAction(const Item& asset) {
    Env::Platform().DoAssets({asset}, GetWeakPointer());
}

void AssetGridVM::ExecCommand(int command) {
    if (AssetGridCommand(command) == AssetGridCommand::Edit)
        AssetGrid::ExecEdit(SelectedItems(), GetWeakPointer());
    else
        CommandGridVM::ExecCommand(command);
}

ReleaseGridVM::ReleaseGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter,
                             ISelectionHandler<Release>* selection)
    : CommandGridVM(table, section, std::move(filter)), selection_(selection) {
    SetRecordSource(Dbs::Releases());
}

bool ReleaseGridVM::PassesFilter(const Release& release, const Velmora::FilterData& filter) const {
    return filter.ReleasePredicate ? filter.ReleasePredicate(release) : release.PassesFilter(filter);
}

int ReleaseGridVM::ImportCount() const {
    return Macros::AddReleases().StartCount();
}

Qt::CheckState ReleaseGridVM::CheckStateAt(int row) const {
    const auto selected = selection_ ? selection_->IsSelected(*ItemAt(row)) : false;
    return !selected ? Qt::PartiallyChecked : *selected ? Qt::Checked : Qt::Unchecked;
}

QString ReleaseGridVM::ToolTipAt(int row, ColumnID column) const {
    const auto errors = ItemAt(row)->Errors();
    return column == ColumnID::ReleaseErrorCountImg && errors.HasErrors()
               ? FormatListForToolTip(errors.ErrorStringHtml())
               : QString();
}

ReviewGridVM::ReviewGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter)
    : CommandGridVM(table, section, std::move(filter)) {
    onActiveBatch_ = Dbs::Admin().ActiveBatchChanged.connect([this] { UpdateContent(); });
    SetRecordSource(Dbs::Reviews());
}

HistoryGridVM::HistoryGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter)
    : CommandGridVM(table, section, std::move(filter)) {
    onHistory_ = Dbs::History().CollectionChanged.connect(
        [this](const Item& item) { QueueChange({item ? Change::Added : Change::Reset, item, {}}); });
    SetRecordSource([] {
        return [all = Dbs::History().AsList(), next = size_t(0)]() mutable {
            return next < all.size() ? all[next++] : Item();
        };
    });
}

} // namespace Velmora

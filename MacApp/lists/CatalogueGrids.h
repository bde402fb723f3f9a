#pragma once

#include "catalogue/Assets.h"
#include "grids/AssetGrid.h"
#include "grids/BatchGrid.h"
#include "grids/HistoryGrid.h"
#include "grids/ReleaseGrid.h"
#include "grids/ReviewGrid.h"
#include "grids/Sorts.h"
#include "lists/CommandGridVM.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"

namespace Velmora {

class BatchGridVM final : public CommandGridVM<Batch, BatchGrid, BatchGridCommand, BatchSort> {
public:
    /// `confirmChoice` is for dialogs in which the user chooses a batch. A double click then calls it instead of
    /// opening the batch, and the list has no context menu.
    BatchGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter,
                std::function<void()> confirmChoice = {});

protected:
    bool PassesFilter(const Batch& batch, const Velmora::FilterData& filter) const override;
    void DoubleAction(const Item& batch) override;

private:
    const std::function<void()> confirmChoice_;
};

class AssetGridVM final : public CommandGridVM<Asset, AssetGrid, AssetGridCommand, AssetSort> {
public:
    AssetGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter);

    /// Raised when a list of assets has been created, because the user has opened its section. The window for editing
    /// assets may still be open from an earlier visit to this section. It then continues with the new list.
    static inline Event<AssetGridVM&> Opened;

protected:
    bool PassesFilter(const Asset& asset, const Velmora::FilterData& filter) const override;
    bool StaysWhileSelected(const Asset& asset) const override;
    int ImportCount() const override;
    std::optional<Phrase> EmptyPhrase() const override;
    void DoubleAction(const Item& asset) override;
    void ExecCommand(int command) override;
    int ProgressAt(int row, ColumnID column) const override;
    QString ToolTipAt(int row, ColumnID column) const override;

private:
    void UpdateProgressBar(const QUuid& assetID);

    /// The selected assets that are being moved to another batch. After the move, the list selects them again, or the
    /// copies that replace them. Empty if the move includes other assets, or if the user has selected something else
    /// since.
    std::vector<Item> movingItems_;
    Connection onActiveBatch_;
    Connection onProgress_;
    Connection onMoveBegun_;
    Connection onMoveEnded_;
    Connection onSelectionChanged_;
};

class ReleaseGridVM final : public CommandGridVM<Release, ReleaseGrid, ReleaseGridCommand, ReleaseSort> {
public:
    /// `selection` is for a list with a column of check boxes. It decides which of them are checked, and whether the
    /// user may change them.
    ReleaseGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter,
                  ISelectionHandler<Release>* selection = nullptr);

protected:
    bool PassesFilter(const Release& release, const Velmora::FilterData& filter) const override;
    int ImportCount() const override;

    void DoubleAction(const Item&) override { RunIfAllowed(ReleaseGridCommand::Edit); }

    Sort Sorter(int direction, const QString& property) const override {
        return ReleaseSort(direction, property, selection_);
    }

    Qt::CheckState CheckStateAt(int row) const override;
    QString ToolTipAt(int row, ColumnID column) const override;

    void ToggleCheck(int row) override { selection_->ToggleSelection(ItemAt(row)); }

    bool CanUserToggleCheckBoxes() const override { return selection_ && selection_->CanUserToggleCheckBoxes(); }

private:
    ISelectionHandler<Release>* const selection_;
};

class ReviewGridVM final : public CommandGridVM<Review, ReviewGrid, ReviewGridCommand, ReviewSort> {
public:
    ReviewGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter);

protected:
    bool PassesFilter(const Review& review, const Velmora::FilterData& filter) const override {
        return review.PassesFilter(filter);
    }

    bool IsFailure(int row, ColumnID column) const override {
        return column == ColumnID::ReviewStatusStr && ItemAt(row)->Status() == ReviewStatus::Rejected;
    }

    bool IsWarning(int row, ColumnID column) const override {
        return column == ColumnID::ReviewStatusStr && ItemAt(row)->Status() == ReviewStatus::ToRevise;
    }

private:
    Connection onActiveBatch_;
};

class HistoryGridVM final : public CommandGridVM<const HistoryItem, HistoryGrid, HistoryGridCommand, HistorySort> {
public:
    HistoryGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter);

protected:
    bool PassesFilter(const HistoryItem& item, const Velmora::FilterData& filter) const override {
        return item.PassesFilter(filter);
    }

    bool IsFailure(int row, ColumnID column) const override {
        return column == ColumnID::HistoryResult && ItemAt(row)->Failed;
    }

    /// New entries appear at the top. Since the user is waiting for them, a list that is scrolled to its top stays
    /// there.
    bool StaysAtTop() const override { return true; }

private:
    Connection onHistory_;
};

} // namespace Velmora

#include "viewmodels/MainToolbarVM.h"

#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

#include <QCollator>

namespace Velmora {

namespace {

QString GetBatchLabel(const Batch& batch) {
    return batch.IsPortfolio() ? batch.Name() : batch.NameWithCount();
}

} // namespace

MainToolbarVM::MainToolbarVM(IButtonVM& createBatch, IChoiceVM& batches, IButtonVM& showAllBatches)
    : createBatch_(createBatch),
      batches_(batches),
      showAllBatches_(showAllBatches),
      refreshThrottler_([this](auto&&...) { RefreshBatches(); }, 1000) {}

void MainToolbarVM::OnLoad() {
    const auto listen = [this](auto& event, auto action) { listeners_.push_back(event.connect(action)); };
    listen(createBatch_.Clicked, [] {
        Dbs::Admin().CountUse(UIEvent::ToolbarCreateBatch);
        Env::Platform().DoBatch();
    });
    listen(showAllBatches_.Clicked, [] {
        Dbs::Admin().CountUse(UIEvent::ToolbarShowAllBatches);
        Dbs::Admin().SetActiveBatch(nullptr);
    });
    listen(batches_.Control().SelectionChanged, [this] { OnBatchChosen(); });
    listen(Dbs::Admin().ActiveBatchChanged, [this] { SelectActiveBatchInDropDown(); });
    listen(Dbs::Batches().CollectionChangedUnthrottled, [this](const Batches::Change& change) {
        // Each new or deleted batch is reported separately. The timer runs after all of them, so the list is updated
        // only once. Otherwise screen readers would get so many events during a first sync that they drop the message
        // at its end.
        if (IsOneOf(change.action, {Batches::Change::Added, Batches::Change::Removed}))
            refreshTimer_.Start(0);
        else if (change.action != Batches::Change::Changed || Dbs::Batches().HaveBatchNamesChanged())
            RefreshBatches();
        // If an asset moves to another batch, the collection of assets reports it neither as added nor as removed. So
        // compare the batch's number of assets with the one on the screen.
        else if (change.item && change.item->LocalAssetCount() != shownAssetCounts_.value(change.item->ID()))
            refreshThrottler_.EventOccurred(ThrottleReason::DataChanged);
    });
    listen(Dbs::Assets().CollectionChanged, [this](const Assets::Change& change) {
        if (change.action != Assets::Change::Changed)
            refreshThrottler_.EventOccurred(ThrottleReason::DataChanged);
    });
    RefreshBatches();
}

void MainToolbarVM::OnUnload() {
    listeners_.clear();
}

void MainToolbarVM::RefreshBatches() {
    if (!IsLoaded())
        return;
    auto all = Dbs::Batches().AsList();
    shownAssetCounts_.clear();
    for (const auto& batch : all)
        shownAssetCounts_.insert(batch->ID(), batch->LocalAssetCount());
    std::erase_if(all, [](const auto& batch) { return !batch->AllowShowInList(); });
    QCollator collator;
    collator.setCaseSensitivity(Qt::CaseInsensitive);
    std::ranges::stable_sort(all, [&](const auto& a, const auto& b) { return collator(a->Name(), b->Name()); });
    std::vector<QUuid> ids(1);
    std::ranges::transform(all, std::back_inserter(ids), &Batch::ID);
    // Build the list again only if the batches themselves have changed, not just their numbers of assets. Building it
    // interrupts a user who is typing letters to find a batch in the open list.
    if (ids != batches_.Values()) {
        batches_.Clear();
        for (const QUuid& id : ids)
            batches_.AddItem({}, id);
    }
    for (size_t i = 0; i < all.size(); ++i)
        batches_.Control().SetText(int(i) + 1, GetBatchLabel(*all[i]));
    Localize();
    SelectActiveBatchInDropDown();
}

void MainToolbarVM::Localize() {
    batches_.Control().SetText(0, Env::rsc(Phrase::AllBatches));
    showAllBatches_.SetToolTip(Env::rsc(Phrase::AllBatches));
}

void MainToolbarVM::SelectActiveBatchInDropDown() {
    const auto active = Dbs::Admin().ActiveBatch();
    batches_.SetSelectedValue(active ? active->ID() : QUuid());
    // The active batch may be hidden by the filters of the batch list. Show its name anyway, because imported files are
    // still added to it.
    const bool isHidden = active && batches_.Control().SelectedIndex() < 0;
    batches_.Control().SetPlaceholder(isHidden ? GetBatchLabel(*active) : QString());
    if (isHidden)
        unlistedBatchID_ = active->ID();
    showAllBatches_.SetEnabled(active != nullptr);
}

void MainToolbarVM::OnBatchChosen() {
    Dbs::Admin().CountUse(UIEvent::ToolbarChooseBatch);
    // Each letter that the user types into the list activates a matching batch. If none matches, the list returns to
    // the item from before the typing. If filters hid the active batch, there was no such item. Then activate the
    // hidden batch again.
    const bool isUnlisted = batches_.Control().SelectedIndex() < 0;
    Dbs::Admin().SetActiveBatchID(isUnlisted ? unlistedBatchID_ : batches_.SelectedValue());
}

} // namespace Velmora

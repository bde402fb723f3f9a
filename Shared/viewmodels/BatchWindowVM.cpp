#include "viewmodels/BatchWindowVM.h"

#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

namespace Velmora {

void BatchWindowVM::OnLoad() {
    controls_.form.Load();
    onForm_ = controls_.form.Changed.connect([this] { FormChanged(); });
    onOk_ = controls_.ok.Clicked.connect([this] { OkClicked(); });
}

void BatchWindowVM::OnUnload() {
    onForm_.disconnect();
    onOk_.disconnect();
    controls_.form.Unload();
}

void BatchWindowVM::ModelToView(std::shared_ptr<Batch> batch) {
    batch_ = std::move(batch);
    controls_.cancel.SetText(Env::rsc(Phrase::Cancel));
    controls_.ok.SetText(Env::rsc(Phrase::OK));
    controls_.form.ModelToView(*batch_);
}

void BatchWindowVM::FormChanged() {
    // The stored one knows its assets, a copy does not.
    const auto stored = Dbs::Batches()[batch_->ID()];
    const QString error = stored ? stored->CanMoveToBatchTypeStr(controls_.form.SelectedBatchType()) : QString();
    controls_.errors.SetText(error);
    controls_.errors.SetVisible(!error.isEmpty());
    controls_.ok.SetEnabled(error.isEmpty() && controls_.form.EventIDIsValid());
    controls_.window.SetText(controls_.form.SuggestedPanelTitle());
}

void BatchWindowVM::OkClicked() {
    std::exception_ptr failure;
    try {
        Save();
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure) {
        VL::ReportAppEvent(AppEvent::BatchFormFailed, failure);
        Env::Platform().ShowAlertDialog(MessageOf(failure), AlertStyle::Warning);
    }
    Done();
}

void BatchWindowVM::Save() {
    const BatchFields before = batch_->Data();
    controls_.form.ViewToModel(*batch_);
    const BatchFields after = batch_->Data();
    const bool isRenamed = after.Name != before.Name;
    const bool hasOtherType = after.Type != before.Type;
    if (batch_->IsOnKRT() && (isRenamed || after.Note != before.Note || after.EventType != before.EventType))
        batch_->SetStockDirtyAndFailCount(true);
    if (batch_->Status() == BatchStatus::New)
        batch_->Change([](BatchFields& f) { f.Status = BatchStatus::Ready; });

    const auto stored = Dbs::Batches().AddOrUpdate(batch_);
    for (const auto& asset : stored->Assets()) {
        if (hasOtherType)
            Forget(Asset::MoveToBatch(asset->ID(), stored->ID()));
        else if (isRenamed)
            Dbs::Assets().NotifyItemChanged(asset, false);
    }
    Dbs::Admin().SetActiveBatch(stored);
}

} // namespace Velmora

#include "viewmodels/BatchWindowVM.h"

#include "base/Failure.h"
#include "catalogue/Assets.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "upload/Macro_UpdateBatches.h"

namespace Velmora {

namespace {

void CopyBriefOrEventIDToAssets(const Batch& batch) {
    for (const auto& asset : batch.Assets()) {
        if (!asset->AllowEdit())
            continue;
        const auto copy = std::make_shared<Asset>(*asset);
        copy->UpdateEventIDFromBatchIfAllowed();
        const bool isChanged = copy->EventID() != asset->EventID();
        if (isChanged) {
            copy->TrackEditForPortal(*asset);
            Dbs::Assets().AddOrUpdate(copy, false);
        }
        // Also update the status of assets with unsent edits (StockDirty) if their ID stays the same. The user may have
        // entered the batch's new brief or event ID there before. Until now, this was an error, because the batch had
        // another ID.
        if (isChanged || asset->StockDirty())
            asset->UpdateStatusAfterEdit(false);
    }
}

} // namespace

void BatchWindowVM::OnLoad() {
    controls_.form.Load();
    onForm_ = controls_.form.Changed.connect([this] { OnFormChanged(); });
    onMove_ = controls_.move.Clicked.connect([this] { OnMoveClicked(); });
    onOk_ = controls_.ok.Clicked.connect([this] { OnOkClicked(); });
}

void BatchWindowVM::OnUnload() {
    onForm_.disconnect();
    onMove_.disconnect();
    onOk_.disconnect();
    controls_.form.Unload();
}

void BatchWindowVM::ModelToView(std::shared_ptr<Batch> batch) {
    batch_ = std::move(batch);
    controls_.move.SetText(Env::rsc(Phrase::MoveAssetsButton));
    controls_.cancel.SetText(Env::rsc(Phrase::Cancel));
    controls_.ok.SetText(Env::rsc(Phrase::OK));
    controls_.form.ModelToView(*batch_);
}

QString BatchWindowVM::GetBatchTypeError() const {
    // The form's error says that the account may not upload this type. But if the account has no roles at all, the
    // program doesn't know yet what it may upload. Then ask the user to sign in.
    if (const QString error = controls_.form.GetBatchTypeError(); !error.isEmpty())
        return Dbs::Admin().Data().Roles == Roles() ? Env::rsc(Phrase::SignInToCreateBatch) : error;
    // Use the stored batch, because batch_ is a copy from before the dialog was opened. Since then, an upload may have
    // created the batch on the portal.
    const auto stored = Dbs::Batches()[batch_->ID()];
    return stored ? stored->CanMoveToBatchTypeStr(controls_.form.SelectedBatchType()) : QString();
}

void BatchWindowVM::ShowError(const QString& error) {
    controls_.errors.SetText(error);
    controls_.errors.SetVisible(!error.isEmpty());
}

void BatchWindowVM::OnFormChanged() {
    const QString error = GetBatchTypeError();
    ShowError(error);
    controls_.ok.SetEnabled(error.isEmpty() && controls_.form.EventIDIsValid());
    controls_.move.SetVisible(CanOfferToMoveAssets());
    controls_.window.SetText(controls_.form.SuggestedPanelTitle());
    controls_.form.SetTypeStatusStr(error);
}

bool BatchWindowVM::CanOfferToMoveAssets() const {
    const auto stored = Dbs::Batches()[batch_->ID()];
    const BatchType type = controls_.form.SelectedBatchType();
    return stored && stored->IsOnKRT() && !stored->CanMoveToBatchTypeStr(type).isEmpty()
           && std::ranges::any_of(stored->Assets(), [type](const auto& asset) {
                  return asset->AllowMove() && asset->AllowMoveToBatchType(type);
              });
}

void BatchWindowVM::OnMoveClicked() {
    // Open the dialog for moving assets only after this one has closed.
    if (const auto stored = Dbs::Batches()[batch_->ID()])
        PostToMainThread([assets = stored->Assets()] { Env::Platform().DoMove(assets); });
    Done();
}

void BatchWindowVM::OnOkClicked() {
    // While the dialog was open, an upload may have created the batch on the portal. Then its type can't be changed any
    // more.
    if (!GetBatchTypeError().isEmpty())
        return OnFormChanged();
    try {
        Save();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::BatchFormFailed, std::current_exception());
        return ShowError(GetUserReason(std::current_exception()));
    }
    Done();
}

/// Returns the stored batch with the user's changes. Fields that the user hasn't changed keep their stored values,
/// because an upload or a sync may have updated them while the dialog was open.
std::shared_ptr<Batch> BatchWindowVM::BuildEditedBatch() const {
    const auto stored = Dbs::Batches()[batch_->ID()];
    const auto edited = std::make_shared<Batch>(stored ? *stored : *batch_);
    controls_.form.ViewToModel(*edited, batch_.get());
    if (stored && stored->IsOnKRT())
        edited->TrackEditForPortal(*stored);
    if (edited->Status() == BatchStatus::New)
        edited->Change([](BatchFields& f) { f.Status = BatchStatus::Ready; });
    return edited;
}

void BatchWindowVM::Save() {
    const auto stored = Dbs::Batches().AddOrUpdate(BuildEditedBatch());
    if (stored->StockDirty())
        Macros::UpdateBatches().Request(stored->ID());
    // An asset has the type of its batch, and MoveAsync gives it the new one. If only the name has changed, update the
    // lists of assets, which show the batch's name.
    if (stored->Type() != batch_->Type())
        Forget(Macros::MoveAssets().MoveAsync(stored->Assets(), stored));
    else if (stored->Name() != batch_->Name())
        for (const auto& asset : stored->Assets())
            Dbs::Assets().NotifyItemChanged(asset, false);
    if (stored->BriefOrEventID() != batch_->BriefOrEventID())
        CopyBriefOrEventIDToAssets(*stored);
    Dbs::Admin().SetActiveBatch(stored);
}

} // namespace Velmora

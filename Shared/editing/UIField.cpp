#include "editing/UIField.h"

#include "base/FailureHandler.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/FieldRestrictions.h"
#include "undo/UndoHandler.h"

#include <QScopedValueRollback>
#include <QStringBuilder>

namespace Velmora {

namespace {

constexpr int SaveDelayMs = 1000;

const FieldRestrictions& Restrictions() {
    return Dbs::Admin().Data().FieldRestrictions;
}

/// Returns the longest pause within one edit. If the user waits longer, the next change can be undone separately. With
/// an input method, the user needs more time to choose between spellings.
qint64 GetMaxPauseInEditMs(const IControlVM& control) {
    return control.IsComposing() ? 60'000 : 5000;
}

} // namespace

void FieldControls::SetVisible(bool visible) const {
    control.SetVisible(visible);
    if (label)
        label->SetVisible(visible);
    if (status)
        status->SetVisible(visible);
    if (info)
        info->SetVisible(visible);
}

UIField::UIField(FieldDef field, const FieldControls& controls)
    : field_(field), controls_(controls), saveDelay_(SaveDelayMs, [this] { OnTypingPaused(); }) {}

void UIField::OnLoad() {
    onCommitRequested_ = Dbs::UndoHandler().CommitRequested.connect([this] { CommitPendingEdit(); });
    onTextFinished_ = Dbs::UndoHandler().TextFinished.connect([this] { LostFocus(); });
    onEditQueried_ = Dbs::UndoHandler().EditQueried.connect([this](const QUuid& asset, bool& isBeingEdited) {
        if ((isBeingTyped_ || HasPendingEdit())
            && std::ranges::count(digest_->EditableAssets(), Dbs::Assets()[asset]) > 0)
            isBeingEdited |= IsBeingEdited();
    });
    SetLabelText(FieldRestriction::FieldLabel(field_));
    if (controls_.status) {
        controls_.status->SetRevealError(Restrictions().FieldNeedsRevealErrors(field_));
        onStatus_ = controls_.status->Clicked.connect([this] {
            if (AllowCopyToClipboard())
                Env::Platform().StoreToClipboard(TextForClipboard());
        });
    }
}

void UIField::OnUnload() {
    LostFocus();
    onStatus_.disconnect();
    onCommitRequested_.disconnect();
    onTextFinished_.disconnect();
    onEditQueried_.disconnect();
}

void UIField::ModelToView(ThrottleReason reason, std::shared_ptr<const AssetDigest> digest, bool withErrors) {
    if (reason != ThrottleReason::DataChanged)
        LostFocus();
    digest_ = std::move(digest);
    controls_.SetVisible(digest_->AnyAssetTypeMatches(
        [&](const Asset& asset) { return Restrictions().FieldIsUIAllowed(asset, field_); }));
    if (controls_.status)
        controls_.status->SetObliged(digest_->AnyAssetTypeMatches(
            [&](const Asset& asset) { return Restrictions().FieldIsUIRequired(asset, field_); }));
    const QScopedValueRollback errors(showsErrors_, withErrors);
    Init(reason);
}

void UIField::Enable(bool enabled) {
    controls_.control.SetEnabled(enabled);
    if (controls_.label)
        controls_.label->SetEnabled(enabled);
    if (controls_.info)
        controls_.info->SetEnabled(enabled);
    if (!controls_.status)
        return;
    if (AllowCopyToClipboard())
        controls_.status->SetCopy(!enabled);
    else
        controls_.status->SetEnabled(enabled);
}

void UIField::SetLabelText(const QString& text) {
    if (controls_.label)
        controls_.label->SetText(text);
}

void UIField::Changed() {
    const qint64 now = Clock::Current().MonotonicMs();
    if (now - std::exchange(changedAt_, now) > GetMaxPauseInEditMs(controls_.control))
        Dbs::UndoHandler().StartNewEntryWithNextEdit();
    UpdateUI();
    saveDelay_.Start();
}

void UIField::OnTextEdited() {
    isBeingTyped_ = true;
    Changed();
}

bool UIField::IsBeingEdited() {
    if (Clock::Current().MonotonicMs() - changedAt_ < MaxTypingPauseMs)
        return true;
    LostFocus();
    return false;
}

bool UIField::IsUserStillTyping() const {
    return Clock::Current().MonotonicMs() - changedAt_ < GetMaxPauseInEditMs(controls_.control);
}

bool UIField::WouldUnqueueAssets() const {
    return !Multiple() && std::ranges::any_of(*GetAffectedAssets(), [&, entered = GenericValue()](const auto& asset) {
        return asset->IsInQueue() && !asset->ErrorStrings(field_, entered).isEmpty();
    });
}

void UIField::OnTypingPaused() {
    // To replace a title, the user may have deleted the old one first. Don't store the empty title yet, because an
    // asset without a title is removed from the upload queue.
    if (controls_.control.IsComposing() || (IsUserStillTyping() && (IsHalfTyped() || WouldUnqueueAssets())))
        saveDelay_.Start();
    else
        CommitValue();
}

void UIField::CommitPendingEdit() {
    controls_.control.InsertInputMethodText();
    if (HasPendingEdit())
        RunAndReportFailure([this] { CommitValue(); });
}

void UIField::LostFocus() {
    controls_.control.InsertInputMethodText();
    CompleteValue();
    CommitPendingEdit();
    isBeingTyped_ = false;
}

void UIField::CommitValue() {
    saveDelay_.Cancel();
    if (const auto assets = GetAffectedAssets(); !assets->empty())
        SaveChange(*assets);
}

SharedList<Asset> UIField::GetAffectedAssets() const {
    const auto hasField = [&](const Asset& asset) { return Restrictions().FieldIsUIAllowed(asset, field_); };
    // Usually all editable assets have the field. Then share their list, which may be too long to copy.
    if (digest_->AllFieldsAre(hasField))
        return {digest_, &digest_->EditableAssets()};
    return MakeSharedList(digest_->Filter(hasField));
}

bool UIField::AllAffectedAssetsHave(const FieldValue& value) const {
    const auto assets = GetAffectedAssets();
    return !assets->empty()
           && std::ranges::all_of(*assets, [&](const auto& asset) { return asset->GetField(field_) == value; });
}

void UIField::UpdateUI() {
    // While an input method composes a text, the control doesn't contain it yet. The value would seem to be missing, so
    // show no error now.
    if (controls_.control.IsComposing())
        return;
    const bool isMultiple = Multiple();
    SetPlaceholder(isMultiple ? '<' % Env::rsc(Phrase::MultipleValues) % '>' : QString());
    controls_.control.SetBackgroundColor((isMultiple ? ColorName::Mixed : ColorName::Plain).toString());
    if (controls_.status)
        controls_.status->SetError(showsErrors_ ? FieldErrors() : QString());
    SetInfoText();
}

QString UIField::FieldErrors() const {
    if (Multiple())
        return digest_->GetFieldErrors([this](const Asset& asset) { return asset.ErrorStrings(field_).join(' '); });
    // Check the entered value, which isn't stored yet, for each asset. The result depends only on the batch, type and
    // status, so compute it once for successive assets that have these in common. This code runs at every key press.
    const FieldValue entered = GenericValue();
    std::optional<std::tuple<QUuid, AssetType, AssetStatus>> lastKind;
    QString errors;
    return digest_->GetFieldErrors([&](const Asset& asset) {
        if (const std::tuple kind(asset.BatchID(), asset.Type(), asset.Status()); std::exchange(lastKind, kind) != kind)
            errors = asset.ErrorStrings(field_, entered).join(' ');
        return errors;
    });
}

} // namespace Velmora

#include "editing/UIField.h"

#include "base/Contained.h"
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

/// Who goes on after a longer one has thought of something else. But who composes a text has to choose between
/// spellings.
qint64 LongestPause(const IControlVM& control) {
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
    : field_(field), controls_(controls), saveDelay_(SaveDelayMs, [this] { Paused(); }) {}

void UIField::OnLoad() {
    onEditsDue_ = Dbs::UndoHandler().EditsDue.connect([this] { StoreNow(); });
    onTextLeft_ = Dbs::UndoHandler().TextLeft.connect([this] { LostFocus(); });
    onEditAskedFor_ = Dbs::UndoHandler().EditAskedFor.connect([this](const QUuid& asset, bool& isHeldBack) {
        if ((isBeingTyped_ || IsEditWaiting())
            && std::ranges::count(digest_->EditableAssets(), Dbs::Assets()[asset]) > 0)
            isHeldBack |= IsBeingEdited();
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
    onEditsDue_.disconnect();
    onTextLeft_.disconnect();
    onEditAskedFor_.disconnect();
}

void UIField::ModelToView(ThrottleReason reason, std::shared_ptr<const AssetDigest> digest, bool withErrors) {
    if (reason != ThrottleReason::DataChanged)
        LostFocus();
    digest_ = std::move(digest);
    controls_.SetVisible(
        digest_->AnyKindIs([&](const Asset& asset) { return Restrictions().FieldIsUIAllowed(asset, field_); }));
    if (controls_.status)
        controls_.status->SetObliged(
            digest_->AnyKindIs([&](const Asset& asset) { return Restrictions().FieldIsUIRequired(asset, field_); }));
    const QScopedValueRollback errors(withErrors_, withErrors);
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
    const qint64 now = Clock::Current().Elapsed();
    if (now - std::exchange(changedAt_, now) > LongestPause(controls_.control))
        Dbs::UndoHandler().EndEntry();
    UpdateUI();
    saveDelay_.Start();
}

void UIField::Typed() {
    isBeingTyped_ = true;
    Changed();
}

bool UIField::IsBeingEdited() {
    if (Clock::Current().Elapsed() - changedAt_ < LongestThought)
        return true;
    LostFocus();
    return false;
}

bool UIField::MayGoOn() const {
    return Clock::Current().Elapsed() - changedAt_ < LongestPause(controls_.control);
}

bool UIField::IsErrorInQueue() const {
    return !Multiple() && std::ranges::any_of(*EditedAssets(), [&, entered = GenericValue()](const auto& asset) {
        return asset->IsInQueue() && !asset->ErrorStrings(field_, entered).isEmpty();
    });
}

void UIField::Paused() {
    // Whoever writes another title has taken the old one away already, and without one an asset leaves the queue.
    if (controls_.control.IsComposing() || (MayGoOn() && (IsHalfTyped() || IsErrorInQueue())))
        saveDelay_.Start();
    else
        Store();
}

void UIField::StoreNow() {
    controls_.control.EndComposing();
    if (IsEditWaiting())
        RunContained([this] { Store(); });
}

void UIField::LostFocus() {
    StoreNow();
    isBeingTyped_ = false;
}

void UIField::Store() {
    saveDelay_.Cancel();
    if (const auto assets = EditedAssets(); !assets->empty())
        SaveChange(*assets);
}

Selected<Asset> UIField::EditedAssets() const {
    const auto hasField = [&](const Asset& asset) { return Restrictions().FieldIsUIAllowed(asset, field_); };
    // Mostly that is all of them, which may be too many to copy.
    if (digest_->AllFieldsAre(hasField))
        return {digest_, &digest_->EditableAssets()};
    return Select(digest_->Filter(hasField));
}

bool UIField::AllEditedHave(const FieldValue& value) const {
    const auto assets = EditedAssets();
    return !assets->empty()
           && std::ranges::all_of(*assets, [&](const auto& asset) { return asset->GetField(field_) == value; });
}

void UIField::UpdateUI() {
    // The value that is missing then is just being written.
    if (controls_.control.IsComposing())
        return;
    const bool isMultiple = Multiple();
    SetPlaceholder(isMultiple ? '<' % Env::rsc(Phrase::MultipleValues) % '>' : QString());
    controls_.control.SetBackgroundColor((isMultiple ? ColorName::Mixed : ColorName::Plain).toString());
    if (controls_.status)
        controls_.status->SetError(withErrors_ ? FieldErrors() : QString());
    SetInfoText();
}

QString UIField::FieldErrors() const {
    if (Multiple())
        return digest_->GetFieldErrors([this](const Asset& asset) { return asset.ErrorStrings(field_).join(' '); });
    // What is entered counts for all of the assets, before it is stored. It is as right or as wrong for all of one kind
    // in a batch, and this is asked with each key pressed.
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

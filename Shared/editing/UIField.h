#pragma once

#include "catalogue/AssetDigest.h"
#include "grids/SharedList.h"
#include "runtime/Throttles.h"
#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// In milliseconds. Nothing can be changed after a submission, so it waits while somebody thinks in the midst of a
/// text. After a longer pause, nobody does.
constexpr qint64 MaxTypingPauseMs = 120'000;

/// The controls of one field in the asset form. Only the first is always there.
struct FieldControls {
    IControlVM& control;
    ILabelVM* label = nullptr;
    IFieldStatusVM* status = nullptr;
    /// For a remark on the value.
    ILabelVM* info = nullptr;

    void SetVisible(bool visible) const;
};

/// Edits one metadata field of all selected assets at once: shows the value that they share or that they differ, tells
/// what is wrong with it, and stores what the user enters once typing pauses. One of its kind for each kind of value.
class UIField {
public:
    UIField(FieldDef field, const FieldControls& controls);
    virtual ~UIField() = default;
    Q_DISABLE_COPY_MOVE(UIField)

    /// Prepares the controls and listens to them.
    virtual void OnLoad();

    /// Stores what waits to be stored. To be called while the controls are still there.
    virtual void OnUnload();

    /// Shows a selection. What was typed for the one before is stored first. When only the data of the same assets
    /// changed, a value that the user is typing stays. To find the errors takes a look at each asset.
    void ModelToView(ThrottleReason reason, std::shared_ptr<const AssetDigest> digest, bool withErrors = true);

    void Enable(bool enabled);

    FieldDef GetFieldDef() const { return field_; }

protected:
    using AssetList = AssetDigest::AssetList;

    /// Puts the value that the assets share into the control, without an event.
    virtual void Init(ThrottleReason reason) = 0;

    /// Whether the assets differ, and the user has entered nothing in place of their values.
    virtual bool Multiple() const = 0;

    /// What the control shows now.
    virtual FieldValue GenericValue() const = 0;

    /// Whether what the control shows stands for no value yet.
    virtual bool IsHalfTyped() const { return false; }

    virtual void SaveChange(const AssetList& assets) = 0;

    virtual QString TextForClipboard() const { return {}; }

    virtual bool AllowCopyToClipboard() const { return true; }

    virtual void SetLabelText(const QString& text);

    virtual void SetPlaceholder(const QString& text) { controls_.control.SetPlaceholder(text); }

    virtual void SetInfoText() {}

    /// The user edited the value.
    virtual void Changed();

    /// The user edited a text. Until it is left, it may be half of one.
    void OnTextEdited();

    /// The user is done with the value. What waits is stored, with what is still being composed.
    void LostFocus();

    /// Stores the value. The user may go on with it.
    void CommitValue();

    /// The user has edited the value, and it isn't stored yet.
    bool HasPendingEdit() const { return saveDelay_.IsWaiting(); }

    void UpdateUI();

    /// Those of the editable assets that have the field.
    SharedList<Asset> GetAffectedAssets() const;

    /// Whether an asset would leave the queue for what is entered.
    bool WouldUnqueueAssets() const;

    /// Whether the assets that edits go to have this value. The others of the selection may differ.
    bool AllAffectedAssetsHave(const FieldValue& value) const;

    const FieldControls& Controls() const { return controls_; }

    const AssetDigest& Digest() const { return *digest_; }

private:
    /// Whether the latest key was hit so recently that more may follow.
    bool MayContinueTyping() const;
    void OnTypingPaused();
    /// Stores what waits to be stored, with what is still being composed.
    void CommitPendingEdit();
    /// Whether a submission has to wait. What was left half typed for long is stored, and doesn't count any more.
    bool IsBeingEdited();
    QString FieldErrors() const;

    const FieldDef field_;
    const FieldControls controls_;
    std::shared_ptr<const AssetDigest> digest_ = std::make_shared<AssetDigest>();
    bool showsErrors_ = true;
    SmartDelay saveDelay_;
    qint64 changedAt_ = 0;
    /// Whether the user is in the midst of a text, stored or not.
    bool isBeingTyped_ = false;
    Connection onStatus_;
    Connection onCommitRequested_;
    Connection onTextFinished_;
    Connection onEditQueried_;
};

} // namespace Velmora

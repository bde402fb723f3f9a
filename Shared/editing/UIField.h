#pragma once

#include "catalogue/AssetDigest.h"
#include "grids/SharedList.h"
#include "runtime/Throttles.h"
#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// An asset that was submitted can't be edited any more. So while the user pauses in the middle of a text, the asset
/// isn't submitted. After this many milliseconds without a key press, the text counts as finished.
constexpr qint64 MaxTypingPauseMs = 120'000;

/// The controls of one field in the asset form. All except the first may be missing.
struct FieldControls {
    IControlVM& control;
    ILabelVM* label = nullptr;
    IFieldStatusVM* status = nullptr;
    /// Shows additional information about the value, such as its length.
    ILabelVM* info = nullptr;

    void SetVisible(bool visible) const;
};

/// Edits one metadata field of all selected assets together. Shows their common value, or that they have different
/// ones, and any errors. Stores the user's entry when typing pauses. There is a derived class for each kind of value.
class UIField {
public:
    UIField(FieldDef field, const FieldControls& controls);
    virtual ~UIField() = default;
    Q_DISABLE_COPY_MOVE(UIField)

    /// Sets the texts of the controls and connects their events.
    virtual void OnLoad();

    /// Stores what the user has typed, if that hasn't happened yet, and disconnects the events. Call this function
    /// while the controls still exist.
    virtual void OnUnload();

    /// Shows the field's value in the selected assets. If other assets were selected before, first stores what the user
    /// has typed for them. If only the data of the same assets have changed, keeps what the user is typing. Pass
    /// `withErrors` = false if there isn't enough time to check every asset for errors.
    void ModelToView(ThrottleReason reason, std::shared_ptr<const AssetDigest> digest, bool withErrors = true);

    void Enable(bool enabled);

    FieldDef GetFieldDef() const { return field_; }

protected:
    using AssetList = AssetDigest::AssetList;

    /// Puts the common value of the assets into the control, without raising an event.
    virtual void Init(ThrottleReason reason) = 0;

    /// True if the assets have different values and the user hasn't entered a new one.
    virtual bool Multiple() const = 0;

    /// Returns the value that the control contains.
    virtual FieldValue GenericValue() const = 0;

    /// True if the control contains an incomplete value, such as half a date.
    virtual bool IsHalfTyped() const { return false; }

    virtual void SaveChange(const AssetList& assets) = 0;

    virtual QString TextForClipboard() const { return {}; }

    virtual bool AllowCopyToClipboard() const { return true; }

    virtual void SetLabelText(const QString& text);

    virtual void SetPlaceholder(const QString& text) { controls_.control.SetPlaceholder(text); }

    virtual void SetInfoText() {}

    /// Called when the user has edited the value.
    virtual void Changed();

    /// Called when the user has edited a text. Until the user leaves the field, the text counts as unfinished, and the
    /// assets aren't submitted.
    void OnTextEdited();

    /// Called when the user has finished the value. Stores it, even if an input method is still composing a part of the
    /// text.
    void LostFocus();

    /// Completes a value that the user has abbreviated, such as a date with only two digits of the year. Called when
    /// the user has finished the value, for example by leaving the field.
    virtual void CompleteValue() {}

    /// Stores the value. The user may continue to edit it.
    void CommitValue();

    /// True if the user has edited the value and it isn't stored yet.
    bool HasPendingEdit() const { return saveDelay_.IsWaiting(); }

    void UpdateUI();

    /// Returns those of the selected assets that can be edited and have this field.
    SharedList<Asset> GetAffectedAssets() const;

    /// True if the entered value has errors that would remove an asset from the upload queue.
    bool WouldUnqueueAssets() const;

    /// True if all assets to which edits apply have this value. Other selected assets may have another one.
    bool AllAffectedAssetsHave(const FieldValue& value) const;

    const FieldControls& Controls() const { return controls_; }

    const AssetDigest& Digest() const { return *digest_; }

private:
    /// True if the user has pressed a key so recently that more may follow.
    bool IsUserStillTyping() const;
    void OnTypingPaused();
    /// Stores what the user has typed, if that hasn't happened yet. This includes text that an input method is still
    /// composing.
    void CommitPendingEdit();
    /// True if a submission must wait, because the user is still typing. If the user hasn't typed for a long time,
    /// stores the text and returns false.
    bool IsBeingEdited();
    QString FieldErrors() const;

    const FieldDef field_;
    const FieldControls controls_;
    std::shared_ptr<const AssetDigest> digest_ = std::make_shared<AssetDigest>();
    bool showsErrors_ = true;
    SmartDelay saveDelay_;
    qint64 changedAt_ = 0;
    /// True from the first key press in a text field until the user leaves the field, even if the text is already
    /// stored.
    bool isBeingTyped_ = false;
    Connection onStatus_;
    Connection onCommitRequested_;
    Connection onTextFinished_;
    Connection onEditQueried_;
};

} // namespace Velmora

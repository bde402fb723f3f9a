#pragma once

#include "editing/UIField.h"
#include "runtime/Dbs.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoHandler.h"

namespace Velmora {

/// The base class for editors of texts, dates and choices. T() means that there is no value.
template <typename T>
class UIValueField : public UIField {
public:
    using UIField::UIField;

protected:
    /// Returns the value that the control contains.
    virtual T Value() const = 0;

    /// Puts a value into the control without raising an event. If the control has a list of suggestions, fills it with
    /// the values of the assets.
    virtual void Show(const T& value) = 0;

    virtual std::unique_ptr<UndoEntry> MakeEdit(const AssetList& assets, const T& value) const {
        return std::make_unique<UndoAssetField>(assets, GetFieldDef(), value);
    }

    bool Multiple() const final { return Value() == T() && AssetsDiffer(); }

    /// True if the assets have different values, or had them before the user's current edit. In the second case,
    /// emptying the field restores these values.
    bool AssetsDiffer() const {
        if (lastValue_ == T())
            return DigestField().Multiple();
        const auto edit = editOfMixedAssets_.lock();
        return edit && edit == Dbs::UndoHandler().GetOpenEdit();
    }

    FieldValue GenericValue() const final { return Value(); }

    void Init(ThrottleReason reason) override {
        const T common = CommonValue();
        if (reason != ThrottleReason::DataChanged || (common != lastValue_ && !AllAffectedAssetsHave(lastValue_))) {
            // While the user is typing, keep the text in the control, even if a sync has changed the assets. When this
            // text is stored, it replaces the values from the sync.
            if (!HasPendingEdit()) {
                Show(common);
                editOfMixedAssets_.reset();
            }
            lastValue_ = common;
        }
        UpdateUI();
    }

    void SaveChange(const AssetList& assets) override {
        // Compare with `lastValue_`, not with CommonValue(). After an edit, CommonValue() returns the old value until
        // the form has been updated.
        const T value = Value();
        if (value == lastValue_)
            return;
        const bool didDiffer = AssetsDiffer();
        lastValue_ = value;
        if (didDiffer && value == T())
            return Dbs::UndoHandler().RevertOpenEdit();
        // Successive changes of a field become one edit, so that one undo reverts them all. But if a sync has given the
        // assets different values in between, start a new edit. Its undo then restores these values.
        if (didDiffer && editOfMixedAssets_.lock() != Dbs::UndoHandler().GetOpenEdit())
            Dbs::UndoHandler().StartNewEntryWithNextEdit();
        Dbs::UndoHandler().PushAndDo(MakeEdit(assets, value));
        editOfMixedAssets_ = didDiffer ? Dbs::UndoHandler().GetOpenEdit() : nullptr;
    }

    const auto& DigestField() const {
        if constexpr (std::same_as<T, std::optional<DateTime>>)
            return Digest().template Field<DateTime>(GetFieldDef());
        else
            return Digest().template Field<T>(GetFieldDef());
    }

private:
    T CommonValue() const {
        if constexpr (std::same_as<T, std::optional<DateTime>>)
            return DigestField().DateValue();
        else
            return DigestField().Value();
    }

    /// The value that all assets had at the latest update, or the one that the user has entered since. T() if the
    /// assets had different values.
    T lastValue_ = {};
    /// The edit that replaced the different values of the assets by a single one. If the user empties the field while
    /// this edit is still open, SaveChange restores the old values.
    std::weak_ptr<const UndoEntry> editOfMixedAssets_;
};

} // namespace Velmora

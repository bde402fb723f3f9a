#pragma once

#include "editing/UIField.h"
#include "runtime/Dbs.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoHandler.h"

namespace Velmora {

/// What the editors share whose value is entered at leisure: a text, a date or one of a list. T's default is no value.
template <typename T>
class UIValueField : public UIField {
public:
    using UIField::UIField;

protected:
    /// What the control holds now.
    virtual T Value() const = 0;

    /// Puts a value into the control without an event, and offers those that the assets have.
    virtual void Show(const T& value) = 0;

    virtual std::unique_ptr<UndoEntry> MakeEdit(const AssetList& assets, const T& value) const {
        return std::make_unique<UndoAssetField>(assets, GetFieldDef(), value);
    }

    bool Multiple() const final { return Value() == T() && AssetsDiffer(); }

    /// Whether the assets differ, or did before the edit that the user is in the midst of. While the field is empty,
    /// they keep what they have, or get it back.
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
            // What the user is typing is about to replace it, too.
            if (!HasPendingEdit()) {
                Show(common);
                editOfMixedAssets_.reset();
            }
            lastValue_ = common;
        }
        UpdateUI();
    }

    void SaveChange(const AssetList& assets) override {
        // The digest may be older than the latest value stored.
        const T value = Value();
        if (value == lastValue_)
            return;
        const bool didDiffer = AssetsDiffer();
        lastValue_ = value;
        if (didDiffer && value == T())
            return Dbs::UndoHandler().RevertOpenEdit();
        // The latest edit was of assets that a sync has made differ since.
        if (didDiffer && editOfMixedAssets_.lock() != Dbs::UndoHandler().GetOpenEdit())
            Dbs::UndoHandler().CloseOpenEdit();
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

    /// What the assets had when they were last looked at, or were given since. Where they differ, none.
    T lastValue_ = {};
    /// The latest edit of assets that differed when it began.
    std::weak_ptr<const UndoEntry> editOfMixedAssets_;
};

} // namespace Velmora

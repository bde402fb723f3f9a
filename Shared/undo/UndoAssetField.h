#pragma once

#include "undo/UndoEntry.h"

namespace Velmora {

/// Gives one metadata field of some assets the same value. Assets whose kind doesn't have the field keep theirs.
class UndoAssetField : public UndoAssetsEntry {
public:
    UndoAssetField(const AssetList& assets, FieldDef field, FieldValue value)
        : UndoAssetsEntry(assets), field_(field), value_(std::move(value)) {}

    /// The next edit of the same field of the same assets.
    bool IsEqual(const UndoEntry& next) const override;
    void Update(const UndoEntry& next) override;

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString DescribeEdit(bool undone) const override;

    const FieldValue& Value() const { return value_; }

    bool SetIfAllowed(Asset& copy, const FieldValue& value) const;

private:
    bool IsFieldAllowed(const Asset& asset) const;

    const FieldDef field_;
    FieldValue value_;
    bool hasEditorialAsset_ = false;
};

/// Puts a text behind the descriptions of some assets, or in their place.
class UndoAssetDescription final : public UndoAssetField {
public:
    UndoAssetDescription(const AssetList& assets, const QString& text, bool replaceText)
        : UndoAssetField(assets, FieldDef::Description, text), replaceText_(replaceText) {}

    bool IsEqual(const UndoEntry&) const override { return false; }

protected:
    bool Apply(Asset& copy) override;

private:
    const bool replaceText_;
};

/// The country that assets were made in. New assets get the one that was chosen last, if the account wants that.
class UndoAssetShootCountry final : public UndoAssetField {
public:
    UndoAssetShootCountry(const AssetList& assets, const Country* country);

protected:
    void PostDo(const Asset& asset) override;
    void PostUndo(const Asset& asset) override;

private:
    const Country* const previousDefaultCountry_;
};

} // namespace Velmora

#pragma once

#include "undo/UndoEntry.h"

namespace Velmora {

/// Sets a metadata field of several assets to the same value. Assets whose type doesn't have the field stay unchanged.
class UndoAssetField : public UndoAssetsEntry {
public:
    UndoAssetField(const AssetList& assets, FieldDef field, FieldValue value)
        : UndoAssetsEntry(assets), field_(field), value_(std::move(value)) {}

    /// True if `next` changes the same field of the same assets.
    bool IsEqual(const UndoEntry& next) const override;
    void Update(const UndoEntry& next) override;

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString DescribeEdit(bool undone) const override;

    const FieldValue& Value() const { return value_; }

    bool SetIfAllowed(Asset& copy, const FieldValue& value) const;

private:
    bool IsFieldEditableForAssetType(const Asset& asset) const;

    const FieldDef field_;
    FieldValue value_;
    bool hasEditorialAsset_ = false;
};

/// Adds a text to the end of the assets' descriptions, or replaces the descriptions.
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

/// Sets the country in which the assets were created. New assets then get the same country if the user has chosen "last
/// used" as the default country.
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

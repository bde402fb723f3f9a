#pragma once

#include "catalogue/AssetEnums.h"
#include "store/Records.h"

#include <map>
#include <optional>
#include <vector>

namespace Velmora {

class Asset;

/// What the portal demands of one field of one kind of asset.
struct FieldRestriction {
    enum Flag { Required = 0x1, Hidden = 0x2, ReadOnly = 0x4, HasDefault = 0x8 };

    qint32 Flags = 0;
    QString DefaultText = {};

    bool Is(Flag flag) const { return Flags & flag; }

    void Set(Flag flag, bool on) { Flags = on ? Flags | flag : Flags & ~flag; }

    // The default, in the form that the field has. None where there is none of that form.

    std::optional<QString> DefaultAsString() const;
    std::optional<qint32> DefaultAsInt() const;
    bool DefaultAsBool() const;
    /// Throws JsonException for a default that is no list of texts.
    std::optional<std::vector<QString>> DefaultAsStrings() const;

    /// Whether the user may fill it in.
    bool IsUIAllowed() const { return !Is(Hidden) && !Is(ReadOnly); }

    /// Whether the user must fill it in.
    bool IsUIRequired() const { return Is(Required) && !Is(HasDefault); }

    /// What editors and messages call a field. Empty for one that they never name.
    static QString FieldLabel(FieldDef field);

    bool operator==(const FieldRestriction&) const = default;
};

struct FieldRestrictionsForType {
    qint32 MaxBatchSize = 100;
    std::map<FieldDef, FieldRestriction> Fields = {};

    /// The fields that the user must fill in, and those of them that the editor has no input for.
    std::vector<FieldDef> DefsRequiringUI() const;
    std::vector<FieldDef> DefsMissingUI() const;

    bool operator==(const FieldRestrictionsForType&) const = default;
};

/// The portal's rules for each kind of asset that the account may upload.
struct FieldRestrictions {
    std::map<AssetAPIType, FieldRestrictionsForType> ByType = {};

    /// None when the kind or the field has no rule.
    const FieldRestriction* GetForTypeAndDef(AssetAPIType type, FieldDef field) const;

    /// Whether any kind of asset has the field.
    bool FieldExists(FieldDef field) const;

    bool FieldExists(AssetAPIType type, FieldDef field) const { return GetForTypeAndDef(type, field) != nullptr; }

    /// Whether no kind of asset shows the field, or this one doesn't.
    bool FieldIsNullOrHidden(FieldDef field) const;
    bool FieldIsNullOrHidden(AssetAPIType type, FieldDef field) const;

    /// Whether any kind of asset needs the field.
    bool FieldIsRequired(FieldDef field) const;

    /// Whether editors always tell if the field is right.
    bool FieldNeedsRevealErrors(FieldDef field) const;

    /// Whether the editor offers the field for this asset.
    bool FieldIsUIAllowed(const Asset& asset, FieldDef field) const;

    /// Whether the user must fill it in for this asset. The three dates are one field to the user.
    bool FieldIsUIRequired(const Asset& asset, FieldDef field) const;

    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);
    bool operator==(const FieldRestrictions&) const = default;
};

} // namespace Velmora

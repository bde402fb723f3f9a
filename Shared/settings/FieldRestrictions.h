#pragma once

#include "catalogue/AssetEnums.h"
#include "store/Records.h"

#include <map>
#include <optional>
#include <vector>

namespace Velmora {

class Asset;

/// The portal's rule for one field of one type of asset.
struct FieldRestriction {
    enum Flag { Required = 0x1, Hidden = 0x2, ReadOnly = 0x4, HasDefault = 0x8 };

    qint32 Flags = 0;
    QString DefaultText = {};

    bool Is(Flag flag) const { return Flags & flag; }

    void Set(Flag flag, bool on) { Flags = on ? Flags | flag : Flags & ~flag; }

    // These functions return the field's default value. Call the one for the field's type. If there is no default, they
    // return no value or false.

    std::optional<QString> DefaultAsString() const;
    std::optional<qint32> DefaultAsInt() const;
    bool DefaultAsBool() const;
    /// Throws JsonException if there is a default, but it isn't a list of texts.
    std::optional<std::vector<QString>> DefaultAsStrings() const;

    /// True if the user may fill in the field.
    bool IsUIAllowed() const { return !Is(Hidden) && !Is(ReadOnly); }

    /// True if the user must fill in the field.
    bool IsUIRequired() const { return Is(Required) && !Is(HasDefault); }

    /// Returns the field's name for the user. Empty if the table LabelPhrases has no name for the field.
    static QString FieldLabel(FieldDef field);

    bool operator==(const FieldRestriction&) const = default;
};

struct FieldRestrictionsForType {
    qint32 MaxBatchSize = 100;
    std::map<FieldDef, FieldRestriction> Fields = {};

    /// Returns the fields that the user must fill in. DefsMissingUI returns only those that the asset form doesn't
    /// contain.
    std::vector<FieldDef> DefsRequiringUI() const;
    std::vector<FieldDef> DefsMissingUI() const;

    bool operator==(const FieldRestrictionsForType&) const = default;
};

/// The portal's rules for each type of asset that the account may upload.
struct FieldRestrictions {
    std::map<AssetAPIType, FieldRestrictionsForType> ByType = {};

    /// Returns null if there is no rule for the type or the field.
    const FieldRestriction* GetForTypeAndDef(AssetAPIType type, FieldDef field) const;

    /// True if at least one type of asset has the field.
    bool FieldExists(FieldDef field) const;

    bool FieldExists(AssetAPIType type, FieldDef field) const { return GetForTypeAndDef(type, field) != nullptr; }

    /// True if the field is missing or hidden, either for all types of assets or for the given one.
    bool FieldIsNullOrHidden(FieldDef field) const;
    bool FieldIsNullOrHidden(AssetAPIType type, FieldDef field) const;

    /// True if the field is required for at least one type of asset.
    bool FieldIsRequired(FieldDef field) const;

    /// True if an icon beside the field shows whether its value is correct.
    bool FieldNeedsRevealErrors(FieldDef field) const;

    /// True if the user can edit the field of this asset.
    bool FieldIsUIAllowed(const Asset& asset, FieldDef field) const;

    /// True if the user must fill in the field for this asset. The portal has three fields for the date, but the user
    /// sees only one. This one is required if at least one of the three is.
    bool FieldIsUIRequired(const Asset& asset, FieldDef field) const;

    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);
    bool operator==(const FieldRestrictions&) const = default;
};

} // namespace Velmora

#pragma once

#include "catalogue/AssetFields.h"

#include <span>

namespace Velmora {

/// A field of an asset that both the user and the portal can change.
struct PortalField {
    /// How messages to and from the portal contain the value.
    enum class MessageFormat {
        /// In a format that only this field has.
        Custom,
        Text,
        Number,
        Flag,
        /// An entry of a value list (see ControlledValues), sent as its text.
        ControlledValue,
        /// An entry of a value list, sent as its key.
        ControlledKey,
    };

    FieldDef Def;
    MessageFormat Format;
    /// True for fields that are only on or off. They are never empty, because off is a value, too. The portal fills
    /// other fields, if they are empty, with metadata from the asset's file.
    bool IsFlag;
    /// True if both of the agency's sites have the field. The others exist only on Quarrin, not on Lumbre.
    bool IsOnBothSites;
    bool (*IsEmpty)(const AssetFields&);
    bool (*IsSame)(const AssetFields&, const AssetFields&);
    void (*Copy)(const AssetFields& from, AssetFields& to);

    /// True if the account's site has the field, at least for some types of assets.
    bool IsSupportedByAgencySite() const;

    /// Returns all fields that a message to the portal can contain, except the files. The portal has three dates, but
    /// an asset has only one, so three of these fields share one value.
    static std::span<const PortalField> All();
};

} // namespace Velmora

#pragma once

#include "catalogue/AssetFields.h"

#include <span>

namespace Velmora {

/// A field of an asset that both the user and the portal can change.
struct PortalField {
    /// How the portal's messages have the value.
    enum class MessageFormat {
        /// In a way of its own.
        Custom,
        Text,
        Number,
        Flag,
        /// Out of a list, by the text that is shown.
        ControlledValue,
        /// Out of a list, by a key.
        ControlledKey,
    };

    FieldDef Def;
    MessageFormat Format;
    /// A switch. The portal finds none in a file.
    bool IsFlag;
    /// The second brand's site lacks the others.
    bool IsOnBothSites;
    bool (*IsEmpty)(const AssetFields&);
    bool (*IsSame)(const AssetFields&, const AssetFields&);
    void (*Copy)(const AssetFields& from, AssetFields& to);

    /// Whether the account's site has the field, if only for other kinds of assets.
    bool IsOnAccountSite() const;

    /// All that a message to the portal can name, but for the files. Its three dates are one value here.
    static std::span<const PortalField> All();
};

} // namespace Velmora

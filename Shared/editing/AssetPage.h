#pragma once

#include "base/Task.h"

#include <QStringList>

namespace Velmora {

/// The web page of a published asset on one of the agency's sites, Quarrin or Lumbre. If the user pastes its address
/// into the keyword field, the program fetches the asset's keywords.
struct AssetPage {
    bool IsOnLumbre = false;
    bool IsVideo = false;
    /// Contains only digits.
    QString ID;

    /// Returns nullopt if the text isn't the address of an asset's page.
    static std::optional<AssetPage> ParseAddress(const QString& text);

    /// Returns the asset's keywords in the language that the user has chosen for keywords. Throws Exception if there is
    /// no such asset, and the exceptions of QRNCmd.
    static Task<QStringList> FetchKeywordsAsync(AssetPage page);

    bool operator==(const AssetPage&) const = default;
};

} // namespace Velmora

#pragma once

#include "base/Task.h"

#include <QStringList>

namespace Velmora {

/// The page of a published asset on one of the agency's two sites, whose address somebody pasted for its keywords.
struct AssetPage {
    bool IsOnLumbre = false;
    bool IsVideo = false;
    /// Only digits.
    QString ID;

    /// None for any other text.
    static std::optional<AssetPage> ParseAddress(const QString& text);

    /// In the keyword language. Throws Exception when there is no such asset, and as the image API does.
    static Task<QStringList> FetchKeywordsAsync(AssetPage page);

    bool operator==(const AssetPage&) const = default;
};

} // namespace Velmora

#pragma once

#include "StandIn/services/Library.h"

/// Creates the JSON objects that the image API returns. They contain all fields that the API knows. Fields without a
/// value are null.
namespace Velmora::ImageAnswers {

QJsonObject MakeHit(Library& library, const PublishedWork& work, AgencySite brand);

/// Returns a board. `withAssets` adds its works, and `onlyOnSale` skips those that are no longer on sale. `asset_count`
/// always counts all works.
QJsonObject MakeBoard(Library& library, const LibraryBoard& board, bool withAssets, bool onlyOnSale = false);

} // namespace Velmora::ImageAnswers

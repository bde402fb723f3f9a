#pragma once

#include "StandIn/services/SimulatedLibrary.h"

/// Creates the JSON objects that describe works and boards in the answers of the image API. They contain all fields
/// that the API offers, even those that a request doesn't ask for.
namespace Velmora::ImageAnswers {

QJsonObject MakeHit(SimulatedLibrary& library, const PublishedWork& work, AgencySite brand);

/// Returns a board. `withAssets` adds its works, and `onlyOnSale` skips those that are no longer on sale. `asset_count`
/// always counts all works.
QJsonObject MakeBoard(SimulatedLibrary& library, const LibraryBoard& board, bool withAssets, bool onlyOnSale = false);

} // namespace Velmora::ImageAnswers

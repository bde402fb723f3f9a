#pragma once

#include "StandIn/services/Library.h"

/// The records of the image API, each with all the members that it can have. Those without a value are null.
namespace Velmora::ImageAnswers {

QJsonObject Hit(Library& library, const Published& work, AgencySite brand);

QJsonObject Board(Library& library, const LibraryBoard& board, bool withAssets);

} // namespace Velmora::ImageAnswers

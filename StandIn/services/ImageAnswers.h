#pragma once

#include "StandIn/services/Library.h"

/// The records of the image API, each with all the members that it can have. Those without a value are null.
namespace Velmora::ImageAnswers {

QJsonObject MakeHit(Library& library, const PublishedWork& work, AgencySite brand);

/// With all its assets, or only with those that are still on sale. It counts them all.
QJsonObject MakeBoard(Library& library, const LibraryBoard& board, bool withAssets, bool onlyOnSale = false);

} // namespace Velmora::ImageAnswers

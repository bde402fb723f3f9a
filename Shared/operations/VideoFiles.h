#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

struct MediaInfo;

/// Takes over what the probe tool says of a video: its length, size, rate and codecs. What it doesn't say stays. Throws
/// Exception when the tool is missing or can't read the file; nothing has changed then.
Task<> ExtractVideoInfo(std::shared_ptr<Asset> asset, QString path);

/// The same with what the tool said. Of several pictures the one with the lowest rate counts: the others are previews.
void TakeVideoInfo(AssetFields& f, const MediaInfo& info);

} // namespace Velmora

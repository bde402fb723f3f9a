#pragma once

#include "media/VLImage.h"
#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// A picture field of a record, which can't load pictures. The desktop doesn't need it, because it reads pictures from
/// the files of the image cache.
class MacVLImage final : public VLImage {
public:
    void LoadFromStream(QIODevice&) override { throw NotImplemented("LoadFromStream"); }
};

} // namespace Velmora

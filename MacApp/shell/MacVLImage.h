#pragma once

#include "media/VLImage.h"
#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// The desktop doesn't support VLImage, a picture that is stored in a record: no record stores one, and the windows
/// read all pictures from the files of the image cache. So loading a VLImage throws an exception.
class MacVLImage final : public VLImage {
public:
    void LoadFromStream(QIODevice&) override { throw NotImplemented("LoadFromStream"); }
};

} // namespace Velmora

#pragma once

#include "media/VLImage.h"
#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// The desktop's version of VLImage, a picture that is stored in a record. Loading a picture throws an exception, but
/// the desktop never does this: it reads all pictures from the files of the image cache.
class MacVLImage final : public VLImage {
public:
    void LoadFromStream(QIODevice&) override { throw NotImplemented("LoadFromStream"); }
};

} // namespace Velmora

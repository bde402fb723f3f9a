#pragma once

#include "media/VLImage.h"
#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// A VLImage is a picture that a record can store. So far, no record does, because the program reads all pictures from
/// the image cache. So loading a VLImage isn't implemented, and throws an exception.
class MacVLImage final : public VLImage {
public:
    void LoadFromStream(QIODevice&) override { throw NotImplemented("LoadFromStream"); }
};

} // namespace Velmora

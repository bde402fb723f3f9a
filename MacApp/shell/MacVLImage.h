#pragma once

#include "media/VLImage.h"
#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// The desktop shows pictures from the files of the image cache alone, and refuses to take one into a record.
class MacVLImage final : public VLImage {
public:
    void LoadFromStream(QIODevice&) override { throw NotImplemented("LoadFromStream"); }
};

} // namespace Velmora

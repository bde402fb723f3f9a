#pragma once

#include "operations/Macros.h"
#include "upload/Macro_UploadAssets.h"
#include "viewmodels/ImportStatusStripVM.h"

namespace Velmora {

/// Shows how far the upload has come.
class UploadStatusStripVM final : public ImportStatusStripVM {
public:
    UploadStatusStripVM(IControlVM& strip, IProgressBarVM& progress, ILabelVM& action)
        : ImportStatusStripVM(strip, progress, action, {&Macros::UploadAssets()}) {}
};

} // namespace Velmora

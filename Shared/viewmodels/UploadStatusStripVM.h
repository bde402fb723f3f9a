#pragma once

#include "operations/Macros.h"
#include "upload/Macro_UploadAssets.h"
#include "viewmodels/ImportStatusStripVM.h"

namespace Velmora {

/// The same strip for the upload.
class UploadStatusStripVM final : public ImportStatusStripVM {
public:
    UploadStatusStripVM(IControlVM& strip, IProgressBarVM& progress, ILabelVM& action)
        : ImportStatusStripVM(strip, progress, action, {&Macros::UploadAssets()}) {}
};

} // namespace Velmora

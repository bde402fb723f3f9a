#pragma once

#include "operations/Macros.h"
#include "upload/Macro_UploadAssets.h"
#include "viewmodels/ImportStatusStripVM.h"

namespace Velmora {

/// Shows the progress of the upload. The strip is visible while an upload is running.
class UploadStatusStripVM final : public ImportStatusStripVM {
public:
    UploadStatusStripVM(IControlVM& strip, IProgressBarVM& progress, ILabelVM& action)
        : ImportStatusStripVM(strip, progress, action, {&Macros::UploadAssets()}) {}
};

} // namespace Velmora

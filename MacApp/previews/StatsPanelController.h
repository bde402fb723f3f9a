#pragma once

#include "controls/SegmentsVMs.h"
#include "previews/StatsPreviewVM.h"
#include "shell/NSVLViewController.h"

namespace Velmora {

/// The pane with statistics of the whole catalogue: its uploads, and charts of its sales.
class StatsPanelController final : public NSVLViewController {
public:
    /// Does nothing, because the page updates itself when the data or the language change.
    void Refresh() override {}

    void Localize() override {}

    void SetPreviewMode(PreviewMode mode) override { preview_->SetPreviewMode(mode); }

private:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;

    std::unique_ptr<SegmentsMultiVM> types_;
    std::unique_ptr<StatsPreviewVM> preview_;
};

} // namespace Velmora

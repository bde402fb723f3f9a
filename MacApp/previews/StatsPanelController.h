#pragma once

#include "controls/SegmentsVMs.h"
#include "previews/StatsPreviewVM.h"
#include "shell/NSVLViewController.h"

namespace Velmora {

/// The statistics of the whole catalogue: its uploads, and the charts of its sales.
class StatsPanelController final : public NSVLViewController {
public:
    /// The page follows the data and the language by itself.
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

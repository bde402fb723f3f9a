#pragma once

#include "shell/NSVLViewController.h"

namespace Velmora {

class EmptyState;

/// What covers the main window while files are dragged over it: it says where they would go.
class FileDropController final : public NSVLViewController {
public:
    void Refresh() override {}

    void Localize() override;

protected:
    QWidget* MakeView() override;

    void OnLoad() override { Localize(); }

    void OnUnload() override {}

private:
    EmptyState* state_ = nullptr;
};

} // namespace Velmora

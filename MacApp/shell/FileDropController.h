#pragma once

#include "shell/NSVLViewController.h"

#include <QStringList>

namespace Velmora {

class EmptyState;

/// What covers the main window while files are dragged over it: it says where they would go.
class FileDropController final : public NSVLViewController {
public:
    explicit FileDropController(const QStringList& paths);

    void Refresh() override {}

    void Localize() override;

protected:
    QWidget* MakeView() override;

    void OnLoad() override { Localize(); }

    void OnUnload() override {}

private:
    /// Statements go into no batch.
    bool areStatements_;
    EmptyState* emptyState_ = nullptr;
};

} // namespace Velmora

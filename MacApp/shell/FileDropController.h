#pragma once

#include "shell/NSVLViewController.h"

#include <QStringList>

namespace Velmora {

class EmptyState;

/// The view that covers the main window while the user drags files over it. It shows where the files will be added.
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
    /// True if all dragged files are royalty statements, which don't belong to a batch.
    bool areStatements_;
    EmptyState* emptyState_ = nullptr;
};

} // namespace Velmora

#pragma once

#include "editing/AssetsReleasePaneVM.h"

#include <QWidget>

#include <memory>

namespace Ui {
class AssetReleasePane;
}

namespace Velmora {

/// The release pane of the asset form, wherever that is shown. Its host loads the view-model and tells it what to show.
class AssetReleasePane final : public QWidget {
public:
    /// The section says where its list keeps its layout. Only in the asset editor are there buttons that add documents.
    explicit AssetReleasePane(ViewSectionID section, QWidget* parent = nullptr);
    ~AssetReleasePane() override;

    AssetsReleasePaneVM& ViewModel();

    QWidget& List() const { return *findChild<QWidget*>(QStringLiteral("releaseGrid")); }

private:
    struct Adapters;
    class ReleaseListPaneVM;

    std::unique_ptr<Ui::AssetReleasePane> ui_;
    std::unique_ptr<Adapters> adapters_;
    std::unique_ptr<ReleaseListPaneVM> viewModel_;
};

} // namespace Velmora

#pragma once

#include "editing/AssetsReleasePaneVM.h"

#include <QWidget>

#include <memory>

namespace Ui {
class AssetReleasePane;
}

namespace Velmora {

/// The pane of the asset form with the releases. AssetsFormVM loads the pane's view-model and tells it which assets to
/// show.
class AssetReleasePane final : public QWidget {
public:
    /// The list stores its layout under `section`. The editor window passes ViewSectionID::AssetsWindowReleases, and
    /// only there the pane has buttons that add releases.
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

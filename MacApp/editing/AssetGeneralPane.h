#pragma once

#include "editing/AssetsGeneralPaneVM.h"

#include <QWidget>

#include <memory>

namespace Ui {
class AssetGeneralPane;
}

namespace Velmora {

/// The pane of the asset form with the general fields, such as title, date and country. AssetsFormVM loads the pane's
/// view-model and tells it which assets to show.
class AssetGeneralPane final : public QWidget {
public:
    explicit AssetGeneralPane(QWidget* parent = nullptr);
    /// Stores what the user has typed in the fields.
    ~AssetGeneralPane() override;

    AssetsGeneralPaneVM& ViewModel() { return *viewModel_; }

    QWidget& TitleField() const { return *findChild<QWidget*>(QStringLiteral("title")); }

    /// Scrolls to the title and puts its cursor at the end.
    void ShowTitleFieldWithCursorAtEnd();

    /// Sets the font size of the description, in pixels.
    void SetDescriptionFontSize(int size);

protected:
    bool eventFilter(QObject* field, QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    struct Adapters;

    std::unique_ptr<Ui::AssetGeneralPane> ui_;
    std::unique_ptr<Adapters> adapters_;
    std::unique_ptr<AssetsGeneralPaneVM> viewModel_;
};

} // namespace Velmora

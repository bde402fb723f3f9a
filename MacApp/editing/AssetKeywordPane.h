#pragma once

#include "editing/AssetsKeywordPaneVM.h"

#include <QWidget>

namespace Ui {
class AssetKeywordPane;
}

namespace Velmora {

/// The pane of the asset form with the keywords. AssetsFormVM loads the pane's view-model and tells it which assets to
/// show.
class AssetKeywordPane final : public QWidget {
public:
    /// `host` is the name of the form around the pane. The pane saves the position of its divider under this name.
    explicit AssetKeywordPane(const QString& host, QWidget* parent = nullptr);
    ~AssetKeywordPane() override;

    AssetsKeywordPaneVM& ViewModel();

    /// Returns the field in which the user types keywords.
    QWidget& Field() const { return *findChild<QWidget*>(QStringLiteral("keywordField")); }

    /// Sets the font size of the keywords and suggestions in this pane, in pixels.
    void SetFontSize(double size);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Adapters;

    std::unique_ptr<Ui::AssetKeywordPane> ui_;
    std::unique_ptr<Adapters> adapters_;
    Connection onLanguage_;
};

} // namespace Velmora

#pragma once

#include "editing/AssetsKeywordPaneVM.h"

#include <QWidget>

namespace Ui {
class AssetKeywordPane;
}

namespace Velmora {

/// The keyword pane of the asset form, wherever that is shown. Its host loads the view-model and tells it what to show.
class AssetKeywordPane final : public QWidget {
public:
    /// The pane keeps the place of its divider under its host's name.
    explicit AssetKeywordPane(const QString& host, QWidget* parent = nullptr);
    ~AssetKeywordPane() override;

    AssetsKeywordPaneVM& ViewModel();

    /// Where keywords are typed.
    QWidget& Field() const { return *findChild<QWidget*>(QStringLiteral("keywordField")); }

    /// Of the two panels, in pixels.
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

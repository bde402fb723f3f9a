#pragma once

#include <QPointer>
#include <QUuid>
#include <QWidget>

namespace Velmora {

enum class PreviewMode;

/// The controller of one pane of the main window. It lives as long as its section is shown: a new one is made each
/// time.
class NSVLViewController {
public:
    NSVLViewController() = default;
    NSVLViewController(const NSVLViewController&) = delete;
    NSVLViewController& operator=(const NSVLViewController&) = delete;
    virtual ~NSVLViewController();

    /// The pane's view, made at its first use. The controller owns it.
    QWidget* View();

    void Load();
    void Unload();

    /// Filters, sorts and draws the pane's list again.
    virtual void Refresh() = 0;

    /// Shows and selects a record.
    virtual void SelectItem(const QUuid&) {}

    virtual void SetPreviewMode(PreviewMode) {}

    /// Takes all texts from the phrases of the current language.
    virtual void Localize() = 0;

protected:
    /// Builds the view with its view-models and adapters.
    virtual QWidget* MakeView() = 0;
    /// Attaches the pane to the data.
    virtual void OnLoad() = 0;
    virtual void OnUnload() = 0;

private:
    QPointer<QWidget> view_;
    bool loaded_ = false;
};

} // namespace Velmora

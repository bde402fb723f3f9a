#pragma once

#include <QPointer>
#include <QUuid>
#include <QWidget>

#include <memory>

namespace Velmora {

enum class PreviewMode;

/// Controls one pane of the main window. Each time the user opens a section, a new object is created. It is destroyed
/// when the user leaves the section.
class NSVLViewController {
public:
    NSVLViewController() = default;
    NSVLViewController(const NSVLViewController&) = delete;
    NSVLViewController& operator=(const NSVLViewController&) = delete;
    virtual ~NSVLViewController();

    /// Returns the pane's widget, which the first call creates. The controller owns the widget.
    QWidget* View();

    void Load();
    void Unload();

    /// Filters, sorts and repaints the pane's list.
    virtual void Refresh() = 0;

    /// Selects a record and scrolls to it.
    virtual void SelectItem(const QUuid&) {}

    virtual void SetPreviewMode(PreviewMode) {}

    /// Updates all texts after a change of the language.
    virtual void Localize() = 0;

    /// The selection and the scroll position of the pane's list. Load restores them, and Unload stores them here for
    /// the section's next pane. Null if the pane doesn't have such a list.
    std::shared_ptr<const void> ListState;

protected:
    /// Creates the pane's widget, with its view-models and adapters.
    virtual QWidget* MakeView() = 0;
    /// Fills the pane and starts following changes of its data.
    virtual void OnLoad() = 0;
    virtual void OnUnload() = 0;

private:
    QPointer<QWidget> view_;
    bool loaded_ = false;
};

} // namespace Velmora

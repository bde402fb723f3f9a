#pragma once

#include "previews/Html.h"
#include "previews/PreviewModeSelectorVM.h"
#include "previews/WebBrowserVM.h"
#include "runtime/Throttles.h"

namespace Velmora {

enum class AppEvent;
enum class PreviewSizeID;

/// Controls a preview pane, the area beside a list. Updates its page or charts when the mode, the size, the language or
/// the data change, and runs the commands of clicked links. Derived classes decide what the pane shows and what the
/// commands do.
class PreviewPaneVM : public VM {
public:
    struct Controls {
        IChoiceVM& ModeChoice;
        ISliderVM& Slider;
        WebBrowserVM& WebBrowser;
        WebBrowserVM& StatsBrowser;
        /// Contains the page, the charts and the form, in this order.
        ITabContainerVM& TabContainer;
    };

    /// Updates the pane now, and then whenever the data or the language change. OnDeactivate stops these updates.
    void OnActivate();

    void OnDeactivate() { changeConnections_.clear(); }

    PreviewMode Mode() const { return modeSelector_.Mode(); }

    void SetPreviewMode(PreviewMode mode) { modeSelector_.SetMode(mode); }

    void SetEditMode() { modeSelector_.SetEditMode(); }

    void ToggleEditMode() { modeSelector_.ToggleEditMode(); }

    /// Updates the pane at once.
    void Refresh() { UpdatePreview(); }

    /// Updates the pane when no further request has come for a moment. So a series of changes causes one update.
    void UpdatePreviewThrottled(ThrottleReason reason = ThrottleReason::DataChanged) {
        throttler_.EventOccurred(reason);
    }

protected:
    PreviewPaneVM(ViewSectionID section, const Controls& controls);

    void OnLoad() override;
    void OnUnload() override;

    ViewSectionID Section() const { return section_; }

    /// Updates the pane after each event of this kind. Call this only in ConnectToChanges, because OnActivate removes
    /// all connections that were made before.
    template <typename... Args>
    void UpdateOn(Event<Args...>& event) {
        changeConnections_.emplace_back(event.connect([this](const auto&...) { UpdatePreviewThrottled(); }));
    }

    /// Updates the pane after those events for which `isRelevant` returns true. Call this only in ConnectToChanges,
    /// because OnActivate removes all connections that were made before.
    template <typename... Args, typename Condition>
    void UpdateOn(Event<Args...>& event, Condition isRelevant) {
        changeConnections_.emplace_back(event.connect([this, isRelevant](const auto&... args) {
            if (isRelevant(args...))
                UpdatePreviewThrottled();
        }));
    }

    void OnSelectionChanged();

    /// Returns how many records are selected. Returns nothing for panes that don't depend on a selection.
    virtual std::optional<size_t> SelectedCount() const { return {}; }

    /// Returns the body of the page. The pane may be destroyed before the task has finished, so the task must not use
    /// the pane after a co_await.
    virtual Task<Html> CreateHTML() = 0;

    /// Returns the data of the charts as JSON text. As in CreateHTML, the task must not use the pane after a co_await.
    virtual Task<QByteArray> GetChartsString() { throw NotImplemented("Charts"); }

    /// Runs the command of a clicked link. The command may open another section, which destroys this pane.
    virtual void ExecAction(const QString& action, const QString& argument) = 0;

    virtual void ConnectToChanges() {}

    virtual void OnModeChanged() {}

    // Only the pane with a form overrides these functions.

    virtual void OnEditSelectionChanged() {}

    virtual void OnSliderChanged(int) {}

    /// Returns the number of the event that is reported to the backend if building the page fails.
    virtual AppEvent GetPageFailureEvent() const;

private:
    enum class Tab { Page, Charts, Form };

    /// The state of the pane's updates. Only one update runs at a time. If more updates are requested meanwhile, they
    /// are combined into a single one.
    struct UpdateState {
        bool isRunning = false;
        bool isRequested = false;
        /// True if the selection or the mode has changed since the running update began. The result of this update must
        /// not be shown.
        bool isOutdated = false;
        /// True while a command is running that the user has started with a link on the page. Further clicks on links
        /// are ignored meanwhile.
        bool isRunningCommand = false;
    };

    static Task<> RunUpdatesAsync(PreviewPaneVM* pane, std::weak_ptr<UpdateState> state);

    Tab CurrentTab() const;
    PreviewSizeID SizeID() const;
    int SliderValue() const;

    void SetMode();
    void UpdatePreview(bool isOutdated = false);
    void UpdatePreviewSlider();
    void ShowPage(const Html& body);
    void OnSizeSliderChanged();
    void OnActionClicked(const QString& target);
    void StoreChartOptions(const QString& json);

    const ViewSectionID section_;
    const Controls controls_;
    PreviewModeSelectorVM modeSelector_;
    EventThrottler throttler_;
    QString shownHtml_;
    /// Exists only while the pane is loaded. RunUpdatesAsync has a weak pointer to it, and stops when this object no
    /// longer exists.
    std::shared_ptr<UpdateState> updateState_;
    std::vector<Connection> controlConnections_;
    std::vector<Connection> changeConnections_;
};

} // namespace Velmora

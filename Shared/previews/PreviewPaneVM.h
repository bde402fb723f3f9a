#pragma once

#include "previews/Html.h"
#include "previews/PreviewModeSelectorVM.h"
#include "previews/WebBrowserVM.h"
#include "runtime/Throttles.h"

namespace Velmora {

enum class AppEvent;
enum class PreviewSizeID;

/// Drives a preview pane: keeps its page or its charts in step with the mode, the size, the language and the data, and
/// runs the commands of its links. What is shown, and what a command does, is the business of each section's own.
class PreviewPaneVM : public VM {
public:
    struct Controls {
        IChoiceVM& ModeChoice;
        ISliderVM& Slider;
        WebBrowserVM& WebBrowser;
        WebBrowserVM& StatsBrowser;
        /// The page, the charts and the form, in this order.
        ITabContainerVM& TabContainer;
    };

    /// While the pane is active it follows the data and the language.
    void OnActivate();

    void OnDeactivate() { changeConnections_.clear(); }

    PreviewMode Mode() const { return modeSelector_.Mode(); }

    void SetPreviewMode(PreviewMode mode) { modeSelector_.SetMode(mode); }

    void SetEditMode() { modeSelector_.SetEditMode(); }

    void ToggleEditMode() { modeSelector_.ToggleEditMode(); }

    /// Shows the pane anew at once.
    void Refresh() { UpdatePreview(); }

    /// Shows the pane anew once no such request has come for a while.
    void UpdatePreviewThrottled(ThrottleReason reason = ThrottleReason::DataChanged) {
        throttler_.EventOccurred(reason);
    }

protected:
    PreviewPaneVM(ViewSectionID section, const Controls& controls);

    void OnLoad() override;
    void OnUnload() override;

    ViewSectionID Section() const { return section_; }

    /// Has every event of this kind show the pane anew. For ConnectToChanges.
    template <typename... Args>
    void UpdateOn(Event<Args...>& event) {
        changeConnections_.emplace_back(event.connect([this](const auto&...) { UpdatePreviewThrottled(); }));
    }

    /// UpdateOn for only those events for which `isRelevant` returns true.
    template <typename... Args, typename Condition>
    void UpdateOn(Event<Args...>& event, Condition isRelevant) {
        changeConnections_.emplace_back(event.connect([this, isRelevant](const auto&... args) {
            if (isRelevant(args...))
                UpdatePreviewThrottled();
        }));
    }

    void OnSelectionChanged();

    /// None for a pane that shows no selection.
    virtual std::optional<size_t> SelectedCount() const { return {}; }

    /// The body of the page, and the JSON text for the charts. The pane may be gone before their tasks end.
    virtual Task<Html> CreateHTML() = 0;

    virtual Task<QByteArray> GetChartsString() { throw NotImplemented("Charts"); }

    /// A command may lead to another section, and so end the pane.
    virtual void ExecAction(const QString& action, const QString& argument) = 0;

    virtual void ConnectToChanges() {}

    virtual void OnModeChanged() {}

    // For the pane that has a form.

    virtual void OnEditSelectionChanged() {}

    virtual void OnSliderChanged(int) {}

    /// What a page is reported by that could not be made at all.
    virtual AppEvent GetPageFailureEvent() const;

private:
    enum class Tab { Page, Charts, Form };

    /// Pages and charts are made one at a time. Of the requests that come meanwhile one is kept.
    struct UpdateState {
        bool isRunning = false;
        bool isRequested = false;
        /// What is being made is of another selection or mode, and must not be shown.
        bool isOutdated = false;
        /// The command of a link is running, or asking the user.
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
    /// While the pane is loaded. The task that does the work holds it weakly, and so knows when to stop.
    std::shared_ptr<UpdateState> updateState_;
    std::vector<Connection> controlConnections_;
    std::vector<Connection> changeConnections_;
};

} // namespace Velmora

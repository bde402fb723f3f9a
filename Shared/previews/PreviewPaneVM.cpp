/*
 * Turns changes of mode, selection, size, language and data into updates that build a page or
 * chart data asynchronously and hand it to the matching browser. Requests meet in UpdatePreview,
 * which sets flags in updateState_ and starts RunUpdatesAsync unless it's already running. Clicks
 * on links take the opposite way, through OnActionClicked to a setup step or to the derived class.
 * The state object is created by OnLoad and released by OnUnload, and its end tells suspended work
 * to leave the pane alone.
 */
#include "previews/PreviewPaneVM.h"

#include "base/Json.h"
#include "catalogue/Refs.h"
#include "previews/ChartPage.h"
#include "previews/Preview.h"
#include "previews/SetupStep.h"
#include "previews/StatsOptionJson.h"
#include "runtime/AppEvent.h"
#include "runtime/VL.h"
#include "settings/Options.h"

#include <QScopeGuard>
#include <QUrl>

#include <cmath>

namespace Velmora {

namespace {

constexpr int UpdateDelayMs = 100;
/// The pane of the sync section is updated less often. A sync may make the program download thumbnails for minutes, one
/// after the other, and each of them requests an update.
constexpr int SyncUpdateDelayMs = 2500;

} // namespace

// The throttler requests updates without marking the running one as outdated. So a result that is
// almost ready is still shown, and the next one replaces it.
PreviewPaneVM::PreviewPaneVM(ViewSectionID section, const Controls& controls)
    : section_(section),
      controls_(controls),
      modeSelector_(section, controls.ModeChoice),
      throttler_([this](auto...) { UpdatePreview(); },
                 section == ViewSectionID::SyncHistory ? SyncUpdateDelayMs : UpdateDelayMs) {}

void PreviewPaneVM::OnLoad() {
    // Each load gets a new object. An update left over from an earlier load holds a weak pointer
    // to the old one, so it stops even if the pane is loaded again.
    updateState_ = std::make_shared<UpdateState>();
    shownHtml_.clear();
    modeSelector_.Load();
    controls_.WebBrowser.Load();
    controls_.StatsBrowser.Load();
    controlConnections_.emplace_back(modeSelector_.Changed.connect([this] { SetMode(); }));
    controlConnections_.emplace_back(controls_.Slider.Changed.connect([this] { OnSizeSliderChanged(); }));
    for (WebBrowserVM* browser : {&controls_.WebBrowser, &controls_.StatsBrowser})
        controlConnections_.emplace_back(
            browser->Navigating.connect([this](const QString& target) { OnActionClicked(target); }));
    controlConnections_.emplace_back(
        controls_.StatsBrowser.ScriptEvent.connect([this](const QString& kind, const QString& payload) {
            if (kind == "options")
                StoreChartOptions(payload);
        }));
}

void PreviewPaneVM::OnUnload() {
    // From here on, UpdatePreview does nothing, and a suspended update ends without using the
    // pane.
    updateState_.reset();
    controlConnections_.clear();
    modeSelector_.Unload();
    controls_.WebBrowser.Unload();
    controls_.StatsBrowser.Unload();
}

void PreviewPaneVM::OnActivate() {
    // Without this, a second activation would connect each handler twice.
    changeConnections_.clear();
    changeConnections_.emplace_back(Refs::Phrases().LanguageChanged.connect([this] {
        // The page of charts contains translated texts, so load it again.
        if (CurrentTab() == Tab::Charts)
            SetMode();
        else
            UpdatePreview();
    }));
    ConnectToChanges();
    SetMode();
}

PreviewPaneVM::Tab PreviewPaneVM::CurrentTab() const {
    if (IsOneOf(Mode(), {PreviewMode::Charts, PreviewMode::StatsCharts}))
        return Tab::Charts;
    return Mode() == PreviewMode::Edit ? Tab::Form : Tab::Page;
}

PreviewSizeID PreviewPaneVM::SizeID() const {
    if (CurrentTab() != Tab::Page)
        return CurrentTab() == Tab::Charts ? PreviewSizeID::Charts : PreviewSizeID::Edit;
    // An empty count compares as less than 1, so panes without a selection use the sizes for a
    // single record.
    const bool isMulti = SelectedCount() > 1u;
    if (Mode() == PreviewMode::Stats)
        return isMulti ? PreviewSizeID::StatsMulti : PreviewSizeID::StatsSingle;
    return isMulti ? PreviewSizeID::InfoMulti : PreviewSizeID::InfoSingle;
}

// Rounds instead of cutting off the fraction: 119.9 gives 120, not 119.
int PreviewPaneVM::SliderValue() const {
    return int(std::nearbyint(controls_.Slider.Value()));
}

AppEvent PreviewPaneVM::GetPageFailureEvent() const {
    return AppEvent::PreviewFailed;
}

void PreviewPaneVM::SetMode() {
    const Tab tab = CurrentTab();
    if (tab != Tab::Page) {
        // Hide the old page now. When the user returns to this tab, other records may be selected.
        controls_.WebBrowser.ClearPage();
        // If the old text stayed here, ShowPage would take an identical page for the one on
        // display and leave the browser empty.
        shownHtml_.clear();
    }
    // Must come before the calls of SliderValue below, which would otherwise read the size of the
    // previous mode.
    UpdatePreviewSlider();
    if (tab == Tab::Charts) {
        controls_.StatsBrowser.ClearPage();
        // This page comes without data. RunUpdatesAsync passes the data to it later with setData.
        controls_.StatsBrowser.NavigateToString(ChartPage::GetChartHTML(section_));
        controls_.StatsBrowser.InvokeScript(QStringLiteral("setSize"), QByteArray::number(SliderValue()));
    }
    OnModeChanged();
    // The values of Tab serve as indices, so their order must match the order in the container.
    controls_.TabContainer.SetSelectedIndex(int(tab));
    if (tab == Tab::Form)
        OnSliderChanged(SliderValue());
    UpdatePreview(true);
}

void PreviewPaneVM::OnSelectionChanged() {
    // The size depends on the number of records: going from one to two selected records on the
    // information page switches from InfoSingle to InfoMulti, which has its own stored size.
    UpdatePreviewSlider();
    if (CurrentTab() == Tab::Form)
        OnEditSelectionChanged();
    UpdatePreview(true);
}

void PreviewPaneVM::UpdatePreviewSlider() {
    // An empty count differs from 0, so the slider stays visible in panes that don't depend on a
    // selection.
    controls_.Slider.SetVisible(SelectedCount() != 0u);
    controls_.Slider.SetSilentValue(Dbs::Options().View(section_).GetPreviewSize(SizeID()));
}

void PreviewPaneVM::UpdatePreview(bool isOutdated) {
    if (!updateState_)
        return;
    // A later request without the flag must not cancel an earlier one that had it. Only the start
    // of the next update clears it.
    updateState_->isOutdated |= isOutdated;
    // The form updates itself when the catalogue changes.
    updateState_->isRequested = CurrentTab() != Tab::Form;
    // If an update is running, its loop finds isRequested when it finishes. Three requests during
    // one update thus cause one more update, not three.
    if (updateState_->isRequested && !std::exchange(updateState_->isRunning, true))
        Forget(RunUpdatesAsync(this, updateState_));
}

// The pane may be gone after a co_await. So the function is static, and it checks the weak pointer
// before it uses the pane again.
Task<> PreviewPaneVM::RunUpdatesAsync(PreviewPaneVM* pane, std::weak_ptr<UpdateState> state) {
    while (std::exchange(state.lock()->isRequested, false)) {
        state.lock()->isOutdated = false;
        const bool isCharts = pane->CurrentTab() == Tab::Charts;
        // Must be determined before the co_await, because the catch block runs before the check
        // whether the pane still exists.
        const AppEvent failureEvent = isCharts ? AppEvent::ChartsPreviewFailed : pane->GetPageFailureEvent();
        std::optional<Html> body;
        QByteArray charts;
        // An exception must not leave the loop. isRunning would stay true, and no later update
        // could start.
        try {
            if (isCharts)
                charts = co_await pane->GetChartsString();
            else
                body = co_await pane->CreateHTML();
        } catch (...) {
            VL::ReportAppEvent(failureEvent, std::current_exception());
        }
        if (state.expired())
            co_return;
        // If the user selects another record meanwhile, both isOutdated and isRequested are set:
        // this result is dropped, and the loop builds the page again. After a switch to the form,
        // nothing is requested, and the loop ends.
        if (state.lock()->isOutdated)
            continue;
        if (isCharts)
            pane->controls_.StatsBrowser.InvokeScript(QStringLiteral("setData"), charts);
        else if (body)
            pane->ShowPage(*body);
    }
    state.lock()->isRunning = false;
}

void PreviewPaneVM::ShowPage(const Html& body) {
    const QString page = Preview::WrapInHtmlBody(modeSelector_.Label(), body, section_, SizeID());
    // Loads the page only if its text differs, so a change of data that doesn't affect it leaves
    // the browser alone.
    if (std::exchange(shownHtml_, page) != page)
        controls_.WebBrowser.NavigateToString(page);
}

void PreviewPaneVM::OnSizeSliderChanged() {
    const int size = SliderValue();
    Dbs::Options().EditViewSettings(section_, [&](ViewSection& view) { view.SetPreviewSize(SizeID(), size); });
    // The page is built for a certain size and must be created again. The charts stay loaded and
    // only receive the new size.
    switch (CurrentTab()) {
    case Tab::Page:
        return UpdatePreview();
    case Tab::Charts:
        return controls_.StatsBrowser.InvokeScript(QStringLiteral("setSize"), QByteArray::number(size));
    case Tab::Form:
        return OnSliderChanged(size);
    }
}

void PreviewPaneVM::OnActionClicked(const QString& target) {
    // Ignore the click: the page still shows the previously selected records, but the command would change those that
    // are selected now.
    if (updateState_->isRunning && updateState_->isOutdated)
        return;
    // Ignore the second click of a double click. It may arrive while the dialog that the first one opened is still
    // open.
    if (std::exchange(updateState_->isRunningCommand, true))
        return;
    // The command may destroy this pane. So the guard and the check at the end use this weak
    // pointer instead of the member.
    const std::weak_ptr<UpdateState> weakState = updateState_;
    const auto resetOnExit = qScopeGuard([&] {
        if (const auto state = weakState.lock())
            state->isRunningCommand = false;
    });
    // The target has the form "action:argument". For example, "open:a%20b" gives the action "open"
    // and the argument "a b". Only the text up to a second colon is used, so a colon within the
    // argument must be written as %3A.
    const QString action = target.section(u':', 0, 0);
    const auto step = std::ranges::find(EnumMembers<SetupStep>, action, &std::pair<SetupStep, QStringView>::second);
    if (step != EnumMembers<SetupStep>.end())
        StartSetupStep(step->first);
    else
        ExecAction(action, QUrl::fromPercentEncoding(target.section(u':', 1, 1).toUtf8()));
    if (!weakState.expired())
        UpdatePreviewThrottled(ThrottleReason::ViewChanged);
}

void PreviewPaneVM::StoreChartOptions(const QString& json) {
    try {
        // The text is converted completely before the settings are opened for editing. If it can't
        // be read, the stored options stay unchanged.
        const StatsOption chosen = Json::Read<StatsOptionJson>(json.toUtf8()).ToOption();
        Dbs::Options().EditViewSettings(section_, [&](ViewSection& view) { view.StatsOptions.Active() = chosen; });
    } catch (...) {
        VL::ReportAppEvent(AppEvent::ChartOptionsRefused, std::current_exception());
    }
}

} // namespace Velmora

#pragma once

#include "appkit/Guard.h"
#include "controls/SegmentsVMs.h"
#include "interface/ui_RecordList.h"
#include "previews/ListPreviewVMs.h"
#include "previews/PreviewPane.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/RunAndReportAs.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "shell/EmptySection.h"
#include "shell/MainWindowController.h"
#include "shell/NSVLViewController.h"
#include "viewmodels/ListFilterVM.h"
#include "viewmodels/ViewSelectorVM.h"

#include <QLocale>

namespace Velmora {

enum class AppEvent;

/// Sets the icons of a filter with four segments, one for each type of media. The fourth type depends on the agency's
/// site that the account belongs to.
void SetMediaTypeIcons(NSSegmentedControl& control);

/// The event numbers under which the program reports a list's failures to the backend.
struct ListFailureEvents {
    AppEvent load;
    AppEvent unload;
    AppEvent refresh;
    AppEvent changeView;
    AppEvent localize;
};

/// Adds the preview beside the list. The divider between them is where the user last left it.
PreviewPane& AddPreviewPane(NSVLSplitView& splitter, ViewSectionID section);

/// True if the list may hide records, because the user has switched off a status or type in the filters above it, or
/// because it shows only the records of the active batch.
bool IsFiltered(const Ui::RecordList& list, UISection section);

/// Shows the "More Information" button in an empty section, or removes it if there is no help page for new users. The
/// preview beside the list has the same link, but it is hidden while there are no records.
void UpdateHelpButton(EmptyState& state, ViewSectionID section);

/// A section of the main window with a list of records. Above the list are its filters, the number of records and the
/// view selector. Beside it is the preview of the selected records. The derived classes add their filters and buttons
/// in MakeView.
template <typename Grid, typename PreviewModel = ListPreviewVM<typename Grid::Item::element_type>>
class ListController : public NSVLViewController {
public:
    struct Traits {
        UISection section;
        ViewSectionID view;
        /// The texts above the list for one record, and for any other number of records. {0} is the number.
        Phrase singular;
        Phrase plural;
        ListFailureEvents events;
    };

    explicit ListController(const Traits& traits) : traits_(traits) {}

    ~ListController() override { previewStop_.request_stop(); }

    void Refresh() override {
        RunAndReportAs(traits_.events.refresh, [&] {
            if (grid_)
                grid_->UpdateContent();
            if (preview_)
                preview_->UpdatePreviewThrottled(ThrottleReason::ViewChanged);
        });
    }

    void Localize() override {
        RunAndReportAs(traits_.events.localize, [&] {
            if (grid_)
                grid_->LocalizeColumns();
            if (viewSelectorVM_)
                widgets_.viewSelector->SetLabel(0, Env::rsc(Phrase::NumberedView, 1));
            UpdateCountAndEmptyState();
        });
    }

    /// Returns the list, or null if the section isn't loaded.
    Grid* List() { return grid_.get(); }

protected:
    Ui::RecordList& Widgets() { return widgets_; }

    PreviewPane& PreviewView() { return *previewPane_; }

    PreviewModel& PreviewPaneVM() { return *preview_; }

    QWidget* MakeView() override {
        auto* view = new QWidget;
        widgets_.setupUi(view);
        for (auto* control : {widgets_.status, widgets_.type, widgets_.viewSelector})
            control->hide();
        previewPane_ = &AddPreviewPane(*widgets_.mainSplitter, traits_.view);
        emptySection_ = std::make_unique<EmptySection>(*widgets_.nothing, traits_.section);
        preview_ = std::make_unique<PreviewModel>(previewPane_->Controls());
        return view;
    }

    void OnLoad() override {
        RunAndReportAs(traits_.events.load, [&] {
            grid_ = std::make_unique<Grid>(*widgets_.grid, traits_.view,
                                           [] { return MainWindowController::Instance()->GetFilterData(); });
            grid_->SetAllowMultiSelect(true);
            grid_->ReportFailedReloadsToBackendAs(traits_.events.refresh);
            grid_->SetEmptyPhrase(Phrase::FiltersHideAll);
            grid_->HasFilter = [this] { return IsFiltered(widgets_, traits_.section); };
            widgets_.grid->KeyDown = [this](const QKeyEvent& event) { return KeyDown(event); };
            widgets_.grid->LetTabReachHeader();
            onChanged_ = grid_->Changed.connect([this] { UpdateCountAndEmptyState(); });
            onSelection_ = grid_->SelectionChanged.connect([this] {
                std::exchange(previewStop_, {}).request_stop();
                Forget(PreviewSelection(previewStop_.get_token()));
                OnSelectionChanged();
            });
            grid_->RestoreWhenComplete(std::static_pointer_cast<const typename Grid::State>(std::move(ListState)));
            preview_->Load();
            preview_->OnActivate();
            LoadFilters();
            Refresh();
        });
    }

    void OnUnload() override {
        RunAndReportAs(traits_.events.unload, [&] {
            onChanged_.disconnect();
            onSelection_.disconnect();
            previewStop_.request_stop();
            widgets_.grid->KeyDown = nullptr;
            if (grid_)
                ListState = grid_->TakeState();
            grid_.reset();
            DisconnectFilters();
            preview_->Unload();
            preview_->OnDeactivate();
        });
    }

    /// Shows a filter above the list. `Filter` is its view-model, which sets the texts of the segments and stores which
    /// of them are on.
    template <typename Filter>
    void AddFilter(NSSegmentedControl& control, int segments) {
        control.SetSegmentCount(segments);
        control.show();
        filterControls_.push_back(std::make_unique<SegmentsMultiVM>(control));
        filters_.push_back(std::make_unique<Filter>(*filterControls_.back()));
    }

    /// Shows the control above the list that switches between its views. Each view is a set of columns and has a
    /// number. The program counts under `event` how often the user switches.
    template <typename Selector>
    void AddViewSelector(int count, UIEvent event) {
        auto& control = *widgets_.viewSelector;
        control.SetSegmentCount(count);
        for (int i = 0; i < count; ++i)
            control.SetLabel(i, QString::number(i + 1));
        control.SetLabel(0, Env::rsc(Phrase::NumberedView, 1));
        control.show();
        viewSelectorControl_ = std::make_unique<SegmentsSingleVM>(control);
        viewSelectorVM_ = std::make_unique<Selector>(*viewSelectorControl_);
        viewChosenEvent_ = event;
    }

    /// Adds buttons above the list, on the right. While there are no records at all, the buttons are in the middle of
    /// the section instead. The last one is then highlighted, because it adds the first records.
    void AddButtons(std::initializer_list<QWidget*> buttons) {
        buttons_ = new QWidget;
        auto* row = new QHBoxLayout(buttons_);
        row->setContentsMargins({});
        row->setSpacing(Theme::Spacing);
        for (auto* button : buttons)
            row->addWidget(button);
        widgets_.stripLayout->addWidget(buttons_);
    }

    virtual void OnSelectionChanged() {}

    /// Handles a key that was pressed in the list. If this returns false, the table handles the key.
    virtual bool KeyDown(const QKeyEvent& event) { return List()->KeyDown(event); }

    /// Returns the number of records without any filter. If it is 0, the section explains how to get the first ones
    /// instead of showing the list.
    virtual qsizetype RecordCount() const = 0;

private:
    Task<> PreviewSelection(std::stop_token stop) {
        preview_->SelectionChanged(co_await grid_->ReadSelectionAsync(stop));
    }

    void LoadFilters() {
        for (const auto& filter : filters_) {
            filter->Load();
            filter->ModelToView();
        }
        // Connect these listeners after `filter->Load`, which connects the filter's own listener. That one must run
        // first: it stores the user's choice, which UpdateContent then reads.
        for (const auto& control : filterControls_)
            onFilters_.push_back(control->SelectionChanged.connect([this] { grid_->UpdateContent(); }));
        if (!viewSelectorVM_)
            return;
        viewSelectorVM_->Load();
        viewSelectorVM_->Activate();
        onView_ = viewSelectorVM_->Changed.connect([this] { OnColumnPresetChosen(); });
    }

    void DisconnectFilters() {
        onFilters_.clear();
        onView_.disconnect();
        if (viewSelectorVM_)
            viewSelectorVM_->Unload();
        for (const auto& filter : filters_)
            filter->Unload();
    }

    void OnColumnPresetChosen() {
        RunAndReportAs(traits_.events.changeView, [&] {
            Dbs::Admin().CountUse(viewChosenEvent_);
            grid_->AddTableViewColumns();
            grid_->InitSorting();
        });
    }

    void UpdateCountAndEmptyState() {
        if (!grid_)
            return;
        const int count = grid_->ItemCount();
        widgets_.itemCount->setText(
            Env::rsc(Util::PlurifyRscIndex(count, traits_.singular, traits_.plural), QLocale().toString(count)));
        const bool isEmpty = RecordCount() == 0;
        if (isEmpty) {
            emptySection_->Update();
            UpdateHelpButton(*widgets_.nothing, traits_.view);
        }
        auto* page = isEmpty ? static_cast<QWidget*>(widgets_.nothing) : widgets_.mainSplitter;
        const auto* focused = widgets_.pages->window()->focusWidget();
        const bool losesFocus = page != widgets_.pages->currentWidget() && widgets_.pages->isAncestorOf(focused);
        // Choose here which widget gets the focus next. Qt would focus the page itself or a column header, and screen
        // readers would not say where the focus is.
        if (losesFocus && isEmpty)
            MainWindowController::Instance()->FocusSidebar();
        widgets_.pages->setCurrentWidget(page);
        if (losesFocus && !isEmpty)
            widgets_.grid->setFocus();
        widgets_.strip->setVisible(!isEmpty);
        if (buttons_ && isEmpty != (buttons_->parentWidget() == widgets_.nothing)) {
            if (isEmpty)
                widgets_.nothing->AddActions(buttons_);
            else
                widgets_.stripLayout->addWidget(buttons_);
            buttons_->layout()->itemAt(buttons_->layout()->count() - 1)->widget()->setProperty("accent", isEmpty);
        }
    }

    const Traits traits_;
    Ui::RecordList widgets_;
    std::vector<std::unique_ptr<SegmentsMultiVM>> filterControls_;
    std::vector<std::unique_ptr<ListFilterVM>> filters_;
    std::vector<Connection> onFilters_;
    std::unique_ptr<SegmentsSingleVM> viewSelectorControl_;
    std::unique_ptr<ViewSelectorVM> viewSelectorVM_;
    UIEvent viewChosenEvent_ = {};
    Connection onView_;
    QWidget* buttons_ = nullptr;
    std::unique_ptr<EmptySection> emptySection_;
    PreviewPane* previewPane_ = nullptr;
    std::unique_ptr<PreviewModel> preview_;
    std::unique_ptr<Grid> grid_;
    Connection onChanged_;
    Connection onSelection_;
    std::stop_source previewStop_;
};

} // namespace Velmora

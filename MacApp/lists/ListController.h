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

/// Gives the segments of a filter by kind of media their icons. The fourth kind differs from site to site.
void SetMediaTypeIcons(NSSegmentedControl& control);

/// The numbers of events that a list's failures are reported by.
struct ListFailureEvents {
    AppEvent load;
    AppEvent unload;
    AppEvent refresh;
    AppEvent changeView;
    AppEvent localize;
};

/// Puts a list's preview beside it, with the divider where the user left it.
PreviewPane& AddPreviewPane(NSVLSplitView& splitter, ViewSectionID section);

/// Whether a segment of the list's filters is off, or the chosen batch limits the list.
bool IsFiltered(const Ui::RecordList& list, UISection section);

/// A list without records has no preview, so it shows the link itself that the preview would have for a newcomer.
void UpdateHelpButton(EmptyState& state, ViewSectionID section);

/// The pane of a list: above the records its filters, their count and the chooser of its views, and beside them their
/// preview. Concrete lists build what they have of the first in MakeView.
template <typename Grid, typename PreviewModel = ListPreviewVM<typename Grid::Item::element_type>>
class ListController : public NSVLViewController {
public:
    struct Traits {
        UISection section;
        ViewSectionID view;
        /// How the list tells of one record, and of any other number. {0} is the number.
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
            UpdateCountAndPage();
        });
    }

    /// The list itself, while the pane is loaded.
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
            grid_->SetReloadFailureEvent(traits_.events.refresh);
            grid_->SetEmptyPhrase(Phrase::FiltersHideAll);
            grid_->HasFilter = [this] { return IsFiltered(widgets_, traits_.section); };
            widgets_.grid->KeyDown = [this](const QKeyEvent& event) { return KeyDown(event); };
            widgets_.grid->LetTabReachHeader();
            onChanged_ = grid_->Changed.connect([this] { UpdateCountAndPage(); });
            onSelection_ = grid_->SelectionChanged.connect([this] {
                std::exchange(previewStop_, {}).request_stop();
                Forget(PreviewSelection(previewStop_.get_token()));
                OnSelectionChanged();
            });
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
            grid_.reset();
            UnloadFilters();
            preview_->Unload();
            preview_->OnDeactivate();
        });
    }

    /// Gives the list a row of filters. Segments of a filter by kind have icons, those of one by state their texts.
    template <typename Filter>
    void AddFilter(NSSegmentedControl& control, int segments) {
        control.SetSegmentCount(segments);
        control.show();
        filterControls_.push_back(std::make_unique<SegmentsMultiVM>(control));
        filters_.push_back(std::make_unique<Filter>(*filterControls_.back()));
    }

    /// Gives the list a chooser of its views, which have numbers.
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

    /// Gives the list buttons at the end of its strip. While there is no record at all they stand in the middle, and
    /// the last one is what the user needs.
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

    /// A key that was pressed in the list. False leaves it to the list itself.
    virtual bool KeyDown(const QKeyEvent& event) { return List()->KeyDown(event); }

    /// How many records there are at all, whatever the filters.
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
        // After the filters, which store the choice. What they hide goes even if it is selected.
        for (const auto& control : filterControls_)
            onFilters_.push_back(control->SelectionChanged.connect([this] { grid_->UpdateContent(); }));
        if (!viewSelectorVM_)
            return;
        viewSelectorVM_->Load();
        viewSelectorVM_->Activate();
        onView_ = viewSelectorVM_->Changed.connect([this] { OnViewChanged(); });
    }

    void UnloadFilters() {
        onFilters_.clear();
        onView_.disconnect();
        if (viewSelectorVM_)
            viewSelectorVM_->Unload();
        for (const auto& filter : filters_)
            filter->Unload();
    }

    void OnViewChanged() {
        RunAndReportAs(traits_.events.changeView, [&] {
            Dbs::Admin().CountUse(viewChosenEvent_);
            grid_->AddTableViewColumns();
            grid_->InitSorting();
        });
    }

    void UpdateCountAndPage() {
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
        // Qt would choose the page itself or a column header, and then screen readers don't say where the focus is.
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

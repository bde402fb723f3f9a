#pragma once

#include "appkit/Guard.h"
#include "controls/SegmentsVMs.h"
#include "interface/ui_RecordList.h"
#include "previews/ListPreviewVMs.h"
#include "previews/PreviewPane.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/Reporting.h"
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
void ShowMediaKinds(NSSegmentedControl& control);

/// The numbers of events that a list's failures are reported by.
struct ListEvents {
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
void OfferHelp(EmptyState& state, ViewSectionID section);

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
        ListEvents events;
    };

    explicit ListController(const Traits& traits) : traits_(traits) {}

    ~ListController() override { previewing_.request_stop(); }

    void Refresh() override {
        Reporting(traits_.events.refresh, [&] {
            if (grid_)
                grid_->UpdateContent();
            if (preview_)
                preview_->UpdatePreviewThrottled(ThrottleReason::ViewChanged);
        });
    }

    void Localize() override {
        Reporting(traits_.events.localize, [&] {
            if (grid_)
                grid_->LocalizeColumns();
            if (views_)
                outlets_.viewSelector->SetLabel(0, Env::rsc(Phrase::NumberedView, 1));
            ShowCount();
        });
    }

    /// The list itself, while the pane is loaded.
    Grid* List() { return grid_.get(); }

protected:
    Ui::RecordList& Outlets() { return outlets_; }

    PreviewPane& PreviewView() { return *previewPane_; }

    PreviewModel& PreviewPaneVM() { return *preview_; }

    QWidget* MakeView() override {
        auto* view = new QWidget;
        outlets_.setupUi(view);
        for (auto* optional : {outlets_.status, outlets_.type, outlets_.viewSelector})
            optional->hide();
        previewPane_ = &AddPreviewPane(*outlets_.mainSplitter, traits_.view);
        nothing_ = std::make_unique<EmptySection>(*outlets_.nothing, traits_.section);
        preview_ = std::make_unique<PreviewModel>(previewPane_->Controls());
        return view;
    }

    void OnLoad() override {
        Reporting(traits_.events.load, [&] {
            grid_ = std::make_unique<Grid>(*outlets_.grid, traits_.view,
                                           [] { return MainWindowController::Instance()->GetFilterData(); });
            grid_->SetAllowMultiSelect(true);
            grid_->SetRefreshEvent(traits_.events.refresh);
            grid_->SetEmptyPhrase(Phrase::FiltersHideAll);
            grid_->HasFilter = [this] { return IsFiltered(outlets_, traits_.section); };
            outlets_.grid->KeyDown = [this](const QKeyEvent& event) { return KeyDown(event); };
            outlets_.grid->LetTabReachHeader();
            onChanged_ = grid_->Changed.connect([this] { ShowCount(); });
            onSelection_ = grid_->SelectionChanged.connect([this] {
                std::exchange(previewing_, {}).request_stop();
                Forget(PreviewSelection(previewing_.get_token()));
                SelectionChanged();
            });
            preview_->Load();
            preview_->OnActivate();
            LoadFilters();
            Refresh();
        });
    }

    void OnUnload() override {
        Reporting(traits_.events.unload, [&] {
            onChanged_.disconnect();
            onSelection_.disconnect();
            previewing_.request_stop();
            outlets_.grid->KeyDown = nullptr;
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
    void AddViews(int count, UIEvent chosen) {
        auto& control = *outlets_.viewSelector;
        control.SetSegmentCount(count);
        for (int i = 0; i < count; ++i)
            control.SetLabel(i, QString::number(i + 1));
        control.SetLabel(0, Env::rsc(Phrase::NumberedView, 1));
        control.show();
        viewControl_ = std::make_unique<SegmentsSingleVM>(control);
        views_ = std::make_unique<Selector>(*viewControl_);
        viewChosen_ = chosen;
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
        outlets_.stripLayout->addWidget(buttons_);
    }

    virtual void SelectionChanged() {}

    /// A key that was pressed in the list. False leaves it to the list itself.
    virtual bool KeyDown(const QKeyEvent& event) { return List()->KeyDown(event); }

    /// How many records there are at all, whatever the filters.
    virtual qsizetype RecordCount() const = 0;

private:
    Task<> PreviewSelection(std::stop_token stop) {
        preview_->SelectionChanged(co_await grid_->TakeSelectedAsync(stop));
    }

    void LoadFilters() {
        for (const auto& filter : filters_) {
            filter->Load();
            filter->ModelToView();
        }
        // After the filters, which store the choice. What they hide goes even if it is selected.
        for (const auto& control : filterControls_)
            onFilters_.push_back(control->SelectionChanged.connect([this] { grid_->UpdateContent(); }));
        if (!views_)
            return;
        views_->Load();
        views_->Activate();
        onView_ = views_->Changed.connect([this] { ViewChanged(); });
    }

    void UnloadFilters() {
        onFilters_.clear();
        onView_.disconnect();
        if (views_)
            views_->Unload();
        for (const auto& filter : filters_)
            filter->Unload();
    }

    void ViewChanged() {
        Reporting(traits_.events.changeView, [&] {
            Dbs::Admin().CountUse(viewChosen_);
            grid_->AddTableViewColumns();
            grid_->InitSorting();
        });
    }

    void ShowCount() {
        if (!grid_)
            return;
        const int count = grid_->ItemCount();
        outlets_.itemCount->setText(
            Env::rsc(Util::PlurifyRscIndex(count, traits_.singular, traits_.plural), QLocale().toString(count)));
        const bool isEmpty = RecordCount() == 0;
        if (isEmpty) {
            nothing_->Update();
            OfferHelp(*outlets_.nothing, traits_.view);
        }
        auto* page = isEmpty ? static_cast<QWidget*>(outlets_.nothing) : outlets_.mainSplitter;
        const auto* focused = outlets_.pages->window()->focusWidget();
        const bool losesFocus = page != outlets_.pages->currentWidget() && outlets_.pages->isAncestorOf(focused);
        // Qt would choose the page itself or a column header, and then screen readers don't say where the focus is.
        if (losesFocus && isEmpty)
            MainWindowController::Instance()->FocusSidebar();
        outlets_.pages->setCurrentWidget(page);
        if (losesFocus && !isEmpty)
            outlets_.grid->setFocus();
        outlets_.strip->setVisible(!isEmpty);
        if (buttons_ && isEmpty != (buttons_->parentWidget() == outlets_.nothing)) {
            if (isEmpty)
                outlets_.nothing->AddActions(buttons_);
            else
                outlets_.stripLayout->addWidget(buttons_);
            buttons_->layout()->itemAt(buttons_->layout()->count() - 1)->widget()->setProperty("accent", isEmpty);
        }
    }

    const Traits traits_;
    Ui::RecordList outlets_;
    std::vector<std::unique_ptr<SegmentsMultiVM>> filterControls_;
    std::vector<std::unique_ptr<ListFilterVM>> filters_;
    std::vector<Connection> onFilters_;
    std::unique_ptr<SegmentsSingleVM> viewControl_;
    std::unique_ptr<ViewSelectorVM> views_;
    UIEvent viewChosen_ = {};
    Connection onView_;
    QWidget* buttons_ = nullptr;
    std::unique_ptr<EmptySection> nothing_;
    PreviewPane* previewPane_ = nullptr;
    std::unique_ptr<PreviewModel> preview_;
    std::unique_ptr<Grid> grid_;
    Connection onChanged_;
    Connection onSelection_;
    std::stop_source previewing_;
};

} // namespace Velmora

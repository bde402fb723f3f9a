/*
 * Builds the release pane and fills in the parts of its view-model that need a real list. The base
 * class calls the overrides of the nested class, which owns the list and answers with its own
 * filter. The list exists only between OnLoad and OnUnload, and the other overrides use it without
 * a check, so they must run between these two. Keys travel from the table to the view-model, which
 * handles the space bar and leaves the others to the list.
 */
#include "editing/AssetReleasePane.h"

#include "appkit/AccessibleParts.h"
#include "controls/ButtonVM.h"
#include "controls/CheckBoxVM.h"
#include "controls/FieldStatusVM.h"
#include "controls/TextFieldVM.h"
#include "interface/ui_AssetReleasePane.h"
#include "lists/CatalogueGrids.h"
#include "runtime/Phrase.h"

namespace Velmora {

// These adapters must outlive the view-model, which gets them as its controls. The header ensures
// this by declaring adapters_ before viewModel_.
struct AssetReleasePane::Adapters {
    explicit Adapters(Ui::AssetReleasePane& ui)
        : showAll(*ui.showAllReleases),
          status(*ui.releaseStatus, *ui.releaseGrid),
          search(*ui.searchRelease),
          addModelReleases(*ui.addModelReleases),
          addPropertyReleases(*ui.addPropertyReleases) {}

    CheckBoxVM showAll;
    FieldStatusVM status;
    TextFieldVM search;
    ButtonVM addModelReleases, addPropertyReleases;
};

class AssetReleasePane::ReleaseListPaneVM final : public AssetsReleasePaneVM {
public:
    ReleaseListPaneVM(NSVLTableView& table, ViewSectionID section, const Controls& controls)
        : AssetsReleasePaneVM(section, controls), table_(table) {}

protected:
    void OnLoad() override {
        AssetsReleasePaneVM::OnLoad();
        list_ = std::make_unique<ReleaseGridVM>(
            table_, Section(),
            [this] {
                FilterData filter;
                // The predicate asks the view-model anew on each call, so it follows the current
                // state and not the state at loading.
                filter.ReleasePredicate = [this](const Release& release) { return ReleaseMayShowInList(release); };
                return filter;
            },
            this);
        // With a single selection, it is clear which release the space bar adds or removes in
        // OnKeyDown.
        list_->SetAllowMultiSelect(false);
        list_->SetAlwaysVisibleColumn(ColumnID::ReleaseErrorCountImg);
        table_.KeyDown = [this](const QKeyEvent& event) { return OnKeyDown(event); };
    }

    void OnUnload() override {
        // Undo the steps of OnLoad in reverse. The handler goes first, because a key that arrives
        // after the list is destroyed would use a null pointer.
        table_.KeyDown = nullptr;
        list_.reset();
        AssetsReleasePaneVM::OnUnload();
    }

    void RefreshList() override {
        // An empty list shows a text that advises the user to tick the check box "Show All". Leave the text out if this
        // box is ticked already, or if it is hidden because the assets are locked.
        const bool canShowMore = CanUserToggleCheckBoxes() && !IsShowingAll();
        list_->SetEmptyPhrase(canShowMore ? std::optional(Phrase::NoReleasesInBatch) : std::nullopt);
        list_->UpdateContent();
    }

    void ShowNewlyAssignedReleases() override {
        // Everything but a plain false passes this test. An empty optional would pass, too.
        list_->AddMissingRecords([this](const Release& release) { return IsSelected(release) != false; });
    }

private:
    bool OnKeyDown(const QKeyEvent& event) {
        if (event.key() != Qt::Key_Space)
            return list_->KeyDown(event);
        const auto release = list_->SelectedItem();
        // Don't let a held key add and remove the release in turn.
        if (release && !event.isAutoRepeat()) {
            ToggleSelection(release);
            // The cells are painted on the viewport, so this is the widget to repaint.
            table_.viewport()->update();
            ReportNameChangesToScreenReader(table_);
        }
        // A held space bar counts as handled although it changes nothing. Without a selected
        // release, the key counts as unhandled.
        return release != nullptr;
    }

    NSVLTableView& table_;
    std::unique_ptr<ReleaseGridVM> list_;
};

AssetReleasePane::AssetReleasePane(ViewSectionID section, QWidget* parent)
    : QWidget(parent), ui_(std::make_unique<Ui::AssetReleasePane>()) {
    ui_->setupUi(this);
    adapters_ = std::make_unique<Adapters>(*ui_);
    adapters_->addModelReleases.SetName(QStringLiteral("AddModelRelease"));
    adapters_->addPropertyReleases.SetName(QStringLiteral("AddPropertyRelease"));
    // One flag decides both things: where the buttons are hidden, the view-model gets null in
    // place of their adapters.
    const bool canAdd = section == ViewSectionID::AssetsWindowReleases;
    for (auto* button : {ui_->addModelReleases, ui_->addPropertyReleases})
        button->setVisible(canAdd);
    viewModel_ = std::make_unique<ReleaseListPaneVM>(
        *ui_->releaseGrid, section,
        AssetsReleasePaneVM::Controls{.showAll = adapters_->showAll,
                                      .status = adapters_->status,
                                      .search = adapters_->search,
                                      .addModelReleases = canAdd ? &adapters_->addModelReleases : nullptr,
                                      .addPropertyReleases = canAdd ? &adapters_->addPropertyReleases : nullptr});
}

AssetReleasePane::~AssetReleasePane() {
    // Unload while the table and the adapters still exist, since OnUnload accesses the table.
    viewModel_->Unload();
}

AssetsReleasePaneVM& AssetReleasePane::ViewModel() {
    return *viewModel_;
}

} // namespace Velmora

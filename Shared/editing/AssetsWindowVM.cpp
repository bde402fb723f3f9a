/*
 * Links the asset form in a window to the list from which the assets came, so that two buttons can
 * step through that list. EditAssets first connects the list and then fills the form, whose
 * AssetsChanged event updates the title. The list is held by a weak pointer, while `section_`
 * outlives it and lets ReconnectAndGetAssetToSelect recognise its successor. Connections to the
 * list are kept apart from the others, since SetList replaces them each time.
 */
#include "editing/AssetsWindowVM.h"

#include "catalogue/Refs.h"
#include "grids/AssetGrid.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"

#include <QKeySequence>

namespace Velmora {

namespace {

/// How many assets the window title names. There is no space for more.
constexpr qsizetype MaxNames = 5;

// The settings section that stores the picture size of this window. `section_` is something else:
// the section of the connected list.
constexpr auto Section = ViewSectionID::AssetsWindowReleases;

} // namespace

void AssetsWindowVM::OnLoad() {
    controls_.form.Load();
    Localize();
    connections_.emplace_back(Refs::Phrases().LanguageChanged.connect([this] { Localize(); }));
    connections_.emplace_back(controls_.form.AssetsChanged.connect([this] { ShowTitle(); }));
    connections_.emplace_back(controls_.sizeSlider.Changed.connect([this] { OnPictureSizeSliderMoved(); }));
    connections_.emplace_back(
        controls_.selectPrevious.Clicked.connect([this] { EditNeighbor(&IDataGridVM<Asset>::SelectPreviousItem); }));
    connections_.emplace_back(
        controls_.selectNext.Clicked.connect([this] { EditNeighbor(&IDataGridVM<Asset>::SelectNextItem); }));
    // The form gets the stored size directly, so this doesn't depend on an event from the slider.
    const int size = Dbs::Options().View(Section).GetPreviewSize(PreviewSizeID::Edit);
    controls_.sizeSlider.SetSilentValue(size);
    controls_.form.OnSliderChanged(size);
}

void AssetsWindowVM::OnUnload() {
    // Disconnect before the form unloads, so that no event it raises meanwhile is handled here.
    listConnections_.clear();
    connections_.clear();
    controls_.form.Unload();
}

void AssetsWindowVM::Localize() {
    const auto withKeys = [](Phrase text, QKeySequence::StandardKey keys) {
        return Env::rsc(text) + " (" + QKeySequence(keys).toString(QKeySequence::NativeText) + ')';
    };
    controls_.selectPrevious.SetToolTip(withKeys(Phrase::PreviousAsset, QKeySequence::Back));
    controls_.selectNext.SetToolTip(withKeys(Phrase::NextAsset, QKeySequence::Forward));
}

void AssetsWindowVM::EditAssets(AssetList assets, std::weak_ptr<IDataGridVM<Asset>> list) {
    SetList(std::move(list));
    controls_.form.SetAssets(std::move(assets));
}

// Connects only if the old list is gone and the new one belongs to the same section. If no list
// was ever connected, `section_` is empty and matches nothing. With several assets in the form,
// the list is connected but null is returned.
std::shared_ptr<Asset> AssetsWindowVM::ReconnectAndGetAssetToSelect(IDataGridVM<Asset>& reopenedList) {
    if (!list_.expired() || section_ != reopenedList.GetViewSectionID())
        return {};
    SetList(reopenedList.GetWeakPointer());
    const auto& assets = controls_.form.SelectedAssets();
    return assets.size() == 1 ? assets.front() : nullptr;
}

void AssetsWindowVM::SetList(std::weak_ptr<IDataGridVM<Asset>> list) {
    list_ = std::move(list);
    listConnections_.clear();
    if (const auto newList = list_.lock()) {
        // Not reached if the list is already gone. Then `section_` keeps its last value, by which
        // a later list can be recognised.
        section_ = newList->GetViewSectionID();
        for (auto* event : {&newList->Changed, &newList->SelectionChanged})
            listConnections_.emplace_back(event->connect([this] { UpdateButtonStates(); }));
    }
    // Also needed without a list, because it disables both buttons.
    UpdateButtonStates();
}

void AssetsWindowVM::CopyMetadataToClipboard() const {
    if (const auto& assets = controls_.form.SelectedAssets(); !assets.empty())
        AssetGrid::CommandExec(AssetGridCommand::Copy, assets, ViewSectionID::Assets);
}

void AssetsWindowVM::ShowTitle() {
    const auto& assets = controls_.form.SelectedAssets();
    QStringList names;
    for (const auto& asset : assets)
        if (names.size() < MaxNames)
            names << asset->FileNameOrTitle();
    // Five assets are all named without an ellipsis. With seven, five names and the ellipsis
    // appear.
    const bool hasMore = qsizetype(assets.size()) > MaxNames;
    controls_.window.SetText(names.join(QStringLiteral(", ")) + (hasMore ? QStringLiteral(", …") : QString()));
}

void AssetsWindowVM::UpdateButtonStates() {
    const auto list = list_.lock();
    // False if there is no list, which keeps the calls below from dereferencing null. In a list of
    // 10 items, index 0 disables only the previous button and index 9 only the next one.
    const bool isSingle = list && list->SelectedItemCount() == 1;
    controls_.selectPrevious.SetEnabled(isSingle && list->SelectedIndex() > 0);
    controls_.selectNext.SetEnabled(isSingle && list->SelectedIndex() < list->ItemCount() - 1);
}

void AssetsWindowVM::EditNeighbor(std::shared_ptr<Asset> (IDataGridVM<Asset>::*select)()) {
    const auto list = list_.lock();
    // Passing `list_` again makes SetList renew the connections and the button states. If the list
    // is gone or has returned no asset, the form keeps its assets and only the buttons are
    // updated.
    if (const auto asset = list ? ((*list).*select)() : nullptr)
        EditAssets({asset}, list_);
    else
        UpdateButtonStates();
}

void AssetsWindowVM::OnPictureSizeSliderMoved() {
    const int size = int(controls_.sizeSlider.Value());
    Dbs::Options().EditViewSettings(Section,
                                    [&](ViewSection& section) { section.SetPreviewSize(PreviewSizeID::Edit, size); });
    controls_.form.OnSliderChanged(size);
}

} // namespace Velmora

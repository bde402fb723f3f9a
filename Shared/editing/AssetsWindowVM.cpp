#include "editing/AssetsWindowVM.h"

#include "catalogue/Assets.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// The title has room for no more.
constexpr qsizetype MostNames = 5;

constexpr auto Section = ViewSectionID::AssetsWindowReleases;

} // namespace

AssetsWindowVM::AssetsWindowVM(const Controls& controls)
    : controls_(controls), refreshSoon_([this](ThrottleReason reason, auto) { UpdateAssets(reason); }, 100) {}

void AssetsWindowVM::OnLoad() {
    controls_.form.Load();
    controls_.selectPrevious.SetToolTip(Env::rsc(Phrase::PreviousAsset));
    controls_.selectNext.SetToolTip(Env::rsc(Phrase::NextAsset));
    connections_.emplace_back(Dbs::Assets().CollectionChanged.connect(
        [this](const CollectionChange<Asset>& change) { CatalogueChanged(change); }));
    connections_.emplace_back(controls_.sizeSlider.Changed.connect([this] { SizeChanged(); }));
    connections_.emplace_back(
        controls_.selectPrevious.Clicked.connect([this] { Step(&IDataGridVM<Asset>::SelectPreviousItem); }));
    connections_.emplace_back(
        controls_.selectNext.Clicked.connect([this] { Step(&IDataGridVM<Asset>::SelectNextItem); }));
    const int size = Dbs::Options().View(Section).GetPreviewSize(PreviewSizeID::Edit);
    controls_.sizeSlider.SetSilentValue(size);
    controls_.sliderHandler.OnSliderChanged(size);
}

void AssetsWindowVM::OnUnload() {
    connections_.clear();
    controls_.form.Unload();
}

void AssetsWindowVM::EditAssets(AssetList assets, std::weak_ptr<IDataGridVM<Asset>> list) {
    assets_ = std::move(assets);
    list_ = std::move(list);
    UpdateAssets(ThrottleReason::OtherItems);
}

void AssetsWindowVM::UpdateAssets(ThrottleReason reason) {
    if (!IsLoaded())
        return;
    if (reason == ThrottleReason::OtherItems)
        ShowTitle();
    controls_.form.ModelToView(reason, assets_);
    UpdateButtonStates();
}

void AssetsWindowVM::ShowTitle() {
    QStringList names;
    for (const auto& asset : assets_)
        if (names.size() < MostNames)
            names << asset->FileOrRasterOrigName();
    const bool areMore = qsizetype(assets_.size()) > MostNames;
    controls_.window.SetText(names.join(QStringLiteral(", ")) + (areMore ? QStringLiteral(", …") : QString()));
}

void AssetsWindowVM::UpdateButtonStates() {
    const auto list = list_.lock();
    const bool isSingle = list && list->SelectedItemCount() == 1;
    controls_.selectPrevious.SetEnabled(isSingle && list->SelectedIndex() > 0);
    controls_.selectNext.SetEnabled(isSingle && list->SelectedIndex() < list->ItemCount() - 1);
}

void AssetsWindowVM::Step(std::shared_ptr<Asset> (IDataGridVM<Asset>::*select)()) {
    const auto list = list_.lock();
    if (const auto asset = list ? ((*list).*select)() : nullptr)
        EditAssets({asset}, list_);
    else
        UpdateButtonStates();
}

void AssetsWindowVM::SizeChanged() {
    const int size = int(controls_.sizeSlider.Value());
    Dbs::Options().ChangeView(Section,
                              [&](ViewSection& section) { section.SetPreviewSize(PreviewSizeID::Edit, size); });
    controls_.sliderHandler.OnSliderChanged(size);
}

void AssetsWindowVM::CatalogueChanged(const CollectionChange<Asset>& change) {
    switch (change.action) {
    case CollectionChange<Asset>::Added:
        return;
    case CollectionChange<Asset>::Changed:
        if (std::ranges::find(assets_, change.item) != assets_.end())
            refreshSoon_.EventOccurred(ThrottleReason::DataChanged);
        return;
    case CollectionChange<Asset>::Removed:
    case CollectionChange<Asset>::Reset:
        if (std::erase_if(assets_, [](const auto& asset) { return !Dbs::Assets().ContainsKey(asset->ID()); }) > 0)
            refreshSoon_.EventOccurred(ThrottleReason::OtherItems);
        return;
    }
}

} // namespace Velmora

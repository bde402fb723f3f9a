#include "dialogs/AssetsWindowController.h"

#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "controls/SliderVM.h"
#include "controls/ToolbarItemVM.h"
#include "editing/AssetReleasePane.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"
#include "ui_AssetsWindow.h"

namespace Velmora {

namespace {

std::unique_ptr<AssetsWindowController> instance;

} // namespace

struct AssetsWindowController::Adapters {
    Adapters(Ui::AssetsWindow& ui, AssetReleasePane& releasePane, QWidget& widget)
        : window(widget),
          formOrEmpty(*ui.formOrEmpty),
          noSelectHelpText(*ui.noSelectHelpText),
          selectedCount(*ui.selectedFileCount),
          creativeImages(*ui.creativeImageCount),
          editorialImages(*ui.editorialImageCount),
          creativeVideos(*ui.creativeVideoCount),
          editorialVideos(*ui.editorialVideoCount),
          illustrations(*ui.creativeIllustrationCount),
          notEditable(*ui.notShownCount),
          selectPrevious(*ui.selectPrevious),
          selectNext(*ui.selectNext),
          sizeSlider(*ui.sizeSlider),
          form({.formOrEmpty = formOrEmpty,
                .noSelectHelpText = noSelectHelpText,
                .selectedCount = selectedCount,
                .counters = {{AssetType::Photo, Phrase::Photo, creativeImages},
                             {AssetType::EditorialPhoto, Phrase::EditorialPhoto, editorialImages},
                             {AssetType::Video, Phrase::Video, creativeVideos},
                             {AssetType::EditorialVideo, Phrase::EditorialVideo, editorialVideos},
                             {AssetType::Illustration, Phrase::Illustration, illustrations}},
                .notEditableCount = notEditable,
                .thumbSelector = ui.thumbnails->Selector(),
                .thumbnail = ui.thumbnails->Thumbnail(),
                .thumbWall = ui.thumbnails->Wall(),
                .sliderHandler = ui.thumbnails->SliderHandler(),
                .generalPane = ui.generalPane->ViewModel(),
                .releasePane = releasePane.ViewModel()}),
          editor({.window = window,
                  .sizeSlider = sizeSlider,
                  .selectPrevious = selectPrevious,
                  .selectNext = selectNext,
                  .form = form,
                  .sliderHandler = ui.thumbnails->SliderHandler()}) {
        creativeImages.SetName(QStringLiteral("TypeCreativeStill"));
        editorialImages.SetName(QStringLiteral("TypeEditorialStill"));
        creativeVideos.SetName(QStringLiteral("TypeCreativeVideo"));
        editorialVideos.SetName(QStringLiteral("TypeEditorialVideo"));
        illustrations.SetName(QStringLiteral("TypeCreativeIllustration"));
    }

    WindowVM window;
    PagesVM formOrEmpty;
    LabelVM noSelectHelpText, selectedCount;
    ButtonVM creativeImages, editorialImages, creativeVideos, editorialVideos, illustrations, notEditable;
    ToolbarItemVM selectPrevious, selectNext;
    SliderVM sizeSlider;
    AssetsFormVM form;
    AssetsWindowVM editor;
};

AssetsWindowController& AssetsWindowController::Instance() {
    if (!instance)
        instance = std::make_unique<AssetsWindowController>();
    return *instance;
}

void AssetsWindowController::Close() {
    instance.reset();
}

AssetsWindowController::AssetsWindowController() : ui_(std::make_unique<Ui::AssetsWindow>()) {
    ui_->setupUi(&window_);
    releasePane_ = new AssetReleasePane(ViewSectionID::AssetsWindowReleases, ui_->mainSplitter);
    ui_->selectPrevious->SetImage(QStringLiteral("Previous"));
    ui_->selectNext->SetImage(QStringLiteral("Next"));
    ui_->mainSplitter->setStretchFactor(0, 1);
    ui_->mainSplitter->setSizes({640, 540});
    ui_->editSplitter->setStretchFactor(1, 1);
    ui_->editSplitter->setSizes({280, 400});
    for (auto* count : {ui_->creativeImageCount, ui_->editorialImageCount, ui_->creativeVideoCount,
                        ui_->editorialVideoCount, ui_->creativeIllustrationCount, ui_->notShownCount})
        count->setAttribute(Qt::WA_TransparentForMouseEvents);
    ui_->close->setText(Env::rsc(Phrase::Close));
    ShowReleasePane();
    adapters_ = std::make_unique<Adapters>(*ui_, *releasePane_, window_);
    adapters_->editor.Load();
    connections_.emplace_back(ui_->close->Activated.connect([this] { window_.close(); }));
    connections_.emplace_back(ui_->toggleReleases->Activated.connect([this] {
        constexpr auto hide = MiscFlag::HideAssetsWindowReleases;
        Dbs::Options().Set(hide, !Dbs::Options().Is(hide));
        ShowReleasePane();
    }));
}

AssetsWindowController::~AssetsWindowController() {
    adapters_->editor.Unload();
}

void AssetsWindowController::Edit(const std::vector<std::shared_ptr<Asset>>& assets,
                                  const std::weak_ptr<IDataGridVM<Asset>>& list) {
    adapters_->editor.EditAssets(assets, list);
    ui_->generalPane->setFocus();
    window_.show();
    window_.raise();
    window_.activateWindow();
}

void AssetsWindowController::ShowReleasePane() {
    const bool isHidden = Dbs::Options().Is(MiscFlag::HideAssetsWindowReleases);
    releasePane_->setVisible(!isHidden);
    ui_->toggleReleases->setText(Env::rsc(isHidden ? Phrase::ShowReleases : Phrase::HideReleases));
}

} // namespace Velmora

/*
 * Runs the one window in which assets are edited: Instance() creates it on first use, EditAssets()
 * fills and shows it, and Close() destroys it. Buttons, shortcuts and events of lists lead to the
 * view-model in the adapters or to the form. An option stores whether the release pane is hidden,
 * and both the pane and the title of its button are updated from it. The constructor needs the
 * form before the adapters, which take its view-model.
 */
#include "dialogs/AssetsWindowController.h"

#include "appkit/Announcement.h"
#include "appkit/Guard.h"
#include "catalogue/Refs.h"
#include "controls/ContainerVMs.h"
#include "controls/SliderVM.h"
#include "controls/ToolbarItemVM.h"
#include "dialogs/DialogController.h"
#include "editing/AssetForm.h"
#include "interface/ui_AssetsWindow.h"
#include "lists/CatalogueGrids.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"

#include <QShortcut>

namespace Velmora {

namespace {

constexpr QSize DefaultSize(1320, 820);

std::unique_ptr<AssetsWindowController> instance;

} // namespace

struct AssetsWindowController::Adapters {
    Adapters(Ui::AssetsWindow& ui, AssetForm& form, QWidget& widget)
        : window(widget),
          selectPrevious(*ui.selectPrevious),
          selectNext(*ui.selectNext),
          sizeSlider(*ui.sizeSlider),
          editor({.window = window,
                  .sizeSlider = sizeSlider,
                  .selectPrevious = selectPrevious,
                  .selectNext = selectNext,
                  .form = form.ViewModel()}) {}

    WindowVM window;
    ToolbarItemVM selectPrevious, selectNext;
    SliderVM sizeSlider;
    // Must remain the last member, because its initializer uses the adapters above.
    AssetsWindowVM editor;
};

AssetsWindowController& AssetsWindowController::Instance() {
    if (!instance)
        instance = std::make_unique<AssetsWindowController>();
    return *instance;
}

// Does nothing if there is no window. Otherwise, references from Instance() become invalid, and
// its next call creates a new window.
void AssetsWindowController::Close() {
    instance.reset();
}

AssetsWindowController::AssetsWindowController() : ui_(std::make_unique<Ui::AssetsWindow>()) {
    ui_->setupUi(&window_);
    form_ = new AssetForm(AssetForm::Arrangement::SideBySide);
    ui_->all->insertWidget(1, form_, 1);
    ui_->toolbarLayout->insertWidget(2, &form_->CountsRow());
    ui_->selectPrevious->SetImage(QStringLiteral("Previous"));
    ui_->selectNext->SetImage(QStringLiteral("Next"));
    // Limits width and height separately: if at most 1200 x 900 is allowed, the window gets 1200 x
    // 820.
    window_.resize(DefaultSize.boundedTo(DialogController::GetMaxWindowSize(window_)));
    adapters_ = std::make_unique<Adapters>(*ui_, *form_, window_);
    Localize();

    connections_.emplace_back(Refs::Phrases().LanguageChanged.connect([this] { Localize(); }));
    connections_.emplace_back(AssetGridVM::Opened.connect([this](AssetGridVM& list) {
        // While the window isn't visible, the editor isn't asked, and so doesn't reconnect to the
        // list.
        if (const auto asset = window_.isVisible() ? adapters_->editor.ReconnectAndGetAssetToSelect(list) : nullptr)
            list.SelectItem(asset);
    }));
    // This closes the window but keeps the controller, so EditAssets() can show the same window
    // again.
    connections_.emplace_back(ui_->close->Activated.connect([this] { window_.close(); }));
    connections_.emplace_back(
        ui_->toggleReleases->Activated.connect([this] { SetReleasePaneVisible(IsReleasePaneHidden()); }));
    // Moving the divider can collapse the release pane without a change of the option, so the
    // button's title must follow here too.
    connections_.emplace_back(form_->DividerMoved.connect([this] { UpdateReleasesButtonTitle(); }));
    // These shortcuts apply only if the focused field doesn't handle the key itself. For example, Copy in a text field
    // copies the selected text, not the assets.
    const auto addShortcut = [this](const QKeySequence& key, auto action) {
        ConnectCatchingExceptions(new QShortcut(key, &window_), &QShortcut::activated, &window_, action);
    };
    addShortcut(QKeySequence::Copy, [this] { adapters_->editor.CopyMetadataToClipboard(); });
    addShortcut(QKeyCombination(Qt::ControlModifier, Qt::Key_K), [this] { form_->ShowKeywordSuggestions(); });
    // The place of a key in TabKeys is also the number of its pane. The inner lambda copies this
    // number, because the loop variable is gone when the key is pressed.
    for (int pane = 0; pane < int(std::size(AssetForm::TabKeys)); ++pane)
        addShortcut(AssetForm::TabKeys[pane], [this, pane] { ShowAndFocusPane(pane); });
    addShortcut(QKeySequence::Back, [this] { ui_->selectPrevious->click(); });
    addShortcut(QKeySequence::Forward, [this] { ui_->selectNext->click(); });
    try {
        adapters_->editor.Load();
    } catch (...) {
        // A failure is only reported, so the constructor finishes and Instance() still returns a
        // window.
        VL::ReportAppEvent(AppEvent::AssetEditorFailed, std::current_exception());
    }
    // When other assets are shown, wait until the fields have their new texts, and change the window's name afterwards.
    // Otherwise these texts would interrupt a screen reader while it reads the name aloud.
    nameTimer_.setSingleShot(true);
    nameTimer_.callOnTimeout([this] { UpdateAccessibleName(); });
    // A change of assets can raise both events. Each one restarts the timer, which fires once
    // control is back in the event loop, so the name is then updated and announced once and not
    // twice.
    for (auto* event : {&form_->ViewModel().AssetsChanged, &form_->ViewModel().MessageChanged})
        connections_.emplace_back(event->connect([this] { nameTimer_.start(0); }));
}

AssetsWindowController::~AssetsWindowController() {
    // Unload the editor here, while its adapters, the form and the window still exist.
    adapters_->editor.Unload();
}

void AssetsWindowController::EditAssets(const std::vector<std::shared_ptr<Asset>>& assets,
                                        const std::weak_ptr<IDataGridVM<Asset>>& list) {
    adapters_->editor.EditAssets(assets, list);
    form_->FocusTitle();
    // Removes only the minimized state, so a maximized window remains maximized. If the window is
    // already open behind others, the calls below bring it to the front.
    window_.setWindowState(window_.windowState() & ~Qt::WindowMinimized);
    window_.show();
    window_.raise();
    window_.activateWindow();
}

// For a single asset with the title Harbor and the message Saved, the name is "Harbor. Saved". For
// several assets, none, or one without a title, the window's own title takes the place of the
// asset's.
void AssetsWindowController::UpdateAccessibleName() {
    const auto& assets = form_->ViewModel().SelectedAssets();
    const QString title = assets.size() == 1 ? assets.front()->Title() : QString();
    QString name = title.isEmpty() ? window_.windowTitle() : title;
    if (const QString& message = form_->ViewModel().Message(); !message.isEmpty())
        name += QStringLiteral(". ") + message;
    window_.setAccessibleName(name);
    // A window in the background gets its new name silently, so that it doesn't interrupt what the
    // user is doing elsewhere.
    if (window_.isActiveWindow())
        AnnounceLatestToScreenReader(name);
}

// Runs in the constructor and again after each change of language, so texts set here follow the
// language. The title of the release button is set through UpdateReleasePane().
void AssetsWindowController::Localize() {
    ui_->close->setText(Env::rsc(Phrase::Close));
    ui_->close->setToolTip(QKeySequence(QKeyCombination(Qt::CTRL, Qt::Key_W)).toString(QKeySequence::NativeText));
    ui_->undoStrip->Localize();
    ui_->sizeSlider->setAccessibleName(Env::rsc(Phrase::PreviewSize));
    UpdateReleasePane();
}

void AssetsWindowController::ShowAndFocusPane(int pane) {
    constexpr int Releases = 2;
    // The release pane is the one that can be hidden, so show it before the form switches to it.
    if (pane == Releases && IsReleasePaneHidden())
        SetReleasePaneVisible(true);
    form_->SetEditMode(pane);
}

void AssetsWindowController::SetReleasePaneVisible(bool visible) {
    // The option states the opposite of the argument. Store it first, because UpdateReleasePane()
    // reads it.
    Dbs::Options().Set(MiscFlag::HideAssetsWindowReleases, !visible);
    UpdateReleasePane();
}

void AssetsWindowController::UpdateReleasePane() {
    form_->SetReleasesVisible(!Dbs::Options().Is(MiscFlag::HideAssetsWindowReleases));
    UpdateReleasesButtonTitle();
}

// The pane can be hidden by the option or collapsed with the divider. Both count, so for a
// collapsed pane the button offers to show it, although the option doesn't hide it.
bool AssetsWindowController::IsReleasePaneHidden() const {
    return Dbs::Options().Is(MiscFlag::HideAssetsWindowReleases) || form_->AreReleasesCollapsed();
}

void AssetsWindowController::UpdateReleasesButtonTitle() {
    ui_->toggleReleases->setText(Env::rsc(IsReleasePaneHidden() ? Phrase::ShowReleases : Phrase::HideReleases));
}

} // namespace Velmora

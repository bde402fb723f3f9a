/*
 * Builds the settings dialog from a generated form and connects each part of it with view-models,
 * which load, show and save the values. The constructor does nearly all the work in a fixed order:
 * create the widgets, wrap them in adapters, set the fixed texts, load the view-model, and then
 * show its values. ShowWindow runs the dialog modally and saves afterwards. While it runs, a
 * file-level pointer lets the static functions reach the open dialog. The state of the sign-in
 * decides which button Return presses and where the keyboard focus goes when a sign-in ends.
 */
#include "dialogs/PreferencesController.h"

#include "appkit/Announcement.h"
#include "appkit/NSImage.h"
#include "catalogue/Country.h"
#include "controls/ButtonVM.h"
#include "controls/CheckBoxVM.h"
#include "controls/ContainerVMs.h"
#include "controls/DropDownVM.h"
#include "controls/LabelVM.h"
#include "dialogs/AccountsBox.h"
#include "interface/ui_Preferences.h"
#include "operations/Macro_FormLogin.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "viewmodels/PreferencesVM.h"

#include <QScopedValueRollback>
#include <QStyle>

namespace Velmora {

namespace {

// In pixels, measured with the label's own font. An explanation that needs 400 pixels is cut to at
// most 280, including the ellipsis, while one of 200 pixels stays whole.
constexpr int MaxExamplesWidth = 280;

// Set only while ShowWindow runs, and null otherwise. It doesn't own the controller.
PreferencesController* openController = nullptr;

} // namespace

/// Connects the widgets of the dialog with their view-models. MakeAdapter creates the adapters and stores them in one
/// list, because there are too many for a member each.
struct PreferencesController::Adapters {
    // Only the two references are set here. The other members use their default initializers,
    // which already dereference widgets of the form, so setupUi must have run before.
    Adapters(Ui::Preferences& form, AccountSelectVM& chooser) : ui(form), accounts(chooser) {}

    template <typename Adapter>
    Adapter& MakeAdapter(auto* control) {
        // Each adapter has its own heap allocation, so the returned reference stays valid when the
        // vector grows. The list stores base pointers, hence the cast back to the concrete type.
        return static_cast<Adapter&>(*adapters.emplace_back(std::make_unique<Adapter>(*control)));
    }

    // Creates one check box with its explanation and returns the adapter through which the
    // view-model uses the box. The widgets start without a parent and get one when they are added
    // to a layout. The accessible description always has the full explanation, even where the
    // visible label is cut off.
    ICheckBoxVM& AddSuggestionRow(SuggestionChoicesVM::Group group, const QString& title, const QString& explanation) {
        using enum SuggestionChoicesVM::Group;
        auto* box = new QCheckBox(EscapeAmpersands(title));
        box->setAccessibleDescription(explanation);
        auto* label = new NSLabel;
        label->setText(explanation);
        label->SetSecondary(true);
        if (group == CueCards) {
            // A cue card is a fixed list of keywords for a topic, and its explanation names some of them. Cut off a
            // long explanation, so that it doesn't widen the window.
            label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
            label->setText(label->fontMetrics().elidedText(explanation, Qt::ElideRight, MaxExamplesWidth));
            // The tooltip has the whole text again. Qt may treat a tooltip as rich text, so the
            // explanation is escaped first.
            label->setToolTip(EscapeToolTip(explanation));
            ui.cueCardRows->addRow(box, label);
        } else {
            label->setWordWrap(true);
            // Aligns the explanation with the title of the check box instead of its indicator.
            // With an indicator of 14 pixels and a spacing of 6, the indent is 20.
            label->setIndent(box->style()->pixelMetric(QStyle::PM_IndicatorWidth)
                             + box->style()->pixelMetric(QStyle::PM_CheckBoxLabelSpacing));
            QVBoxLayout* rows = group == Sources ? ui.sourceRows : ui.optionRows;
            // The gap separates a row from the one before, so a layout that is still empty gets a
            // gap of 0.
            rows->addSpacing(rows->isEmpty() ? 0 : Theme::Spacing);
            rows->addWidget(box);
            rows->addWidget(label);
        }
        return MakeAdapter<CheckBoxVM>(box);
    }

    // The order of the members matters. The initializers below call MakeAdapter, which needs the
    // form and the list, so these come first. Destruction runs the other way round: the
    // view-models go first, while the adapters they refer to still exist.
    Ui::Preferences& ui;
    AccountSelectVM& accounts;
    std::vector<std::unique_ptr<VM>> adapters;

    PortalSignInVM signIn{{.signInOrOut = MakeAdapter<ButtonVM>(ui.verifyCredentialsKRT),
                           .cancel = MakeAdapter<ButtonVM>(ui.cancelButtonKRT),
                           .help = MakeAdapter<ButtonVM>(ui.helpKRT),
                           .signedInMark = MakeAdapter<ControlAdapter<QWidget>>(ui.loginStatusImgKRT),
                           .status = MakeAdapter<LabelVM>(ui.loginStatusTextKRT),
                           .progress = MakeAdapter<ProgressBarVM>(ui.loginProgressKRT),
                           .result = MakeAdapter<LabelVM>(ui.loginResultKRT)}};
    MaintenanceVM maintenance{{.systemInfo = MakeAdapter<LabelVM>(ui.netVersion),
                               .dataFolder = MakeAdapter<LabelVM>(ui.localDbsDir),
                               .openDataFolder = MakeAdapter<ButtonVM>(ui.openLocalDbsDir),
                               .clearPreferences = MakeAdapter<ButtonVM>(ui.clearPreferences),
                               .clearLocalDbs = MakeAdapter<ButtonVM>(ui.clearLocalDbs),
                               .portfolioImported = MakeAdapter<LabelVM>(ui.portfolioImported),
                               .importPortfolio = MakeAdapter<ButtonVM>(ui.importPortfolio)}};
    // The callback keeps the address of this object, so Adapters must not be copied or moved. The
    // controller holds it by unique_ptr, which keeps the address stable.
    SuggestionChoicesVM suggestions{std::bind_front(&Adapters::AddSuggestionRow, this)};
    UpdateStatusVM updates{{.status = MakeAdapter<LabelVM>(ui.updateStatus),
                            .details = MakeAdapter<LabelVM>(ui.updateDetails),
                            .checkBeta = MakeAdapter<CheckBoxVM>(ui.updateCheckBeta),
                            .update = MakeAdapter<ButtonVM>(ui.updateOpenDownloadPage)}};
    // Comes last because it refers to the four view-models above.
    PreferencesVM preferences{{.signIn = signIn,
                               .maintenance = maintenance,
                               .suggestions = suggestions,
                               .updates = updates,
                               .accounts = accounts,
                               .keywordLanguage = MakeAdapter<DropDownVM>(ui.keywordLanguage),
                               .uiLanguage = MakeAdapter<DropDownVM>(ui.uiLanguage),
                               .defaultCountry = MakeAdapter<DropDownVM>(ui.defaultCountry),
                               .uploadRegion = MakeAdapter<DropDownVM>(ui.uploadRegion),
                               .copyImages = MakeAdapter<CheckBoxVM>(ui.copyImages),
                               .copyIllustrations = MakeAdapter<CheckBoxVM>(ui.copyIllustrations),
                               .copyVideo = MakeAdapter<CheckBoxVM>(ui.copyVideo),
                               .submit = MakeAdapter<CheckBoxVM>(ui.submit),
                               .darkTheme = MakeAdapter<CheckBoxVM>(ui.darkTheme),
                               .ok = MakeAdapter<ButtonVM>(ui.ok)}};
};

PreferencesController::PreferencesController(PreferencesTab tab, QWidget* parent)
    : DialogController(parent), ui_(std::make_unique<Ui::Preferences>()) {
    ui_->setupUi(&Window());
    // Has no parent until the next line adds it to the form. Adapters keeps a reference to its
    // view-model, so the box must exist before Adapters is created.
    auto* accounts = new AccountsBox(AccountSelectVM::Mode::InPreferences);
    ui_->accountsPlace->addWidget(accounts);
    ui_->loginStatusImgKRT->SetImage(NSImage::Named(QStringLiteral("FieldCorrect"), NSImage::Color::Success));
    ui_->defaultCountry->ResolveAlias = Country::FindListedName;
    adapters_ = std::make_unique<Adapters>(*ui_, accounts->ViewModel());
    // Tab visits widgets in the order in which they were added to the window. Add this button again, so that it comes
    // last.
    ui_->ok->setParent(nullptr);
    // Between these two calls the button has no owner. Its address doesn't change, so the adapter
    // that was made for it remains usable.
    ui_->buttons->addWidget(ui_->ok);
    Localize();

    // Connect this before the view-model is loaded. The view-model hides the Cancel button after a sign-in, and
    // OnSigningInFinished must first check whether that button has the keyboard focus.
    onSignIn_ = Macros::FormLogin().StatusChanged.connect([this](bool running) {
        if (!running)
            OnSigningInFinished();
    });
    CloseOn(adapters_->preferences.Done);
    adapters_->preferences.Load();
    // Connect this after the view-model is loaded, which first has to show the result. Screen readers would say only
    // the name of the button that OnSigningInFinished focuses.
    onSignInResult_ = Macros::FormLogin().StatusChanged.connect([this](bool running) {
        if (!running)
            AnnounceToScreenReader(ui_->loginStatusTextKRT->text() + ui_->loginResultKRT->text());
    });
    adapters_->preferences.ModelToView();
    // Connected after ModelToView, so that a value set there doesn't call Theme::SetDark. From now
    // on, each toggle calls it at once, without waiting for the dialog to close.
    QObject::connect(ui_->darkTheme, &QCheckBox::toggled, &Theme::SetDark);
    // The values of PreferencesTab must match the positions of the tabs in the form.
    ui_->tabControl->setCurrentIndex(int(tab));
    // Needed even though the next line reacts to tab changes: that connection doesn't exist yet
    // when the first tab is selected, and Qt sends no signal if the tab was already current.
    ChooseDefaultButton();
    QObject::connect(ui_->tabControl, &QTabWidget::currentChanged, &Window(), [this] { ChooseDefaultButton(); });
}

// Defined here because unique_ptr can delete Adapters and Ui::Preferences only where both types
// are complete. The adapters are destroyed before ui_, which is declared earlier.
PreferencesController::~PreferencesController() = default;

void PreferencesController::ShowWindow() {
    // Restores the previous pointer at the end of the function, even after an exception. Save
    // still runs before that, so IsOpen returns true during it.
    const QScopedValueRollback restorePointer(openController, this);
    RunModal();
    adapters_->preferences.Save();
}

// A controller that was constructed but isn't being shown doesn't count as open.
bool PreferencesController::IsOpen() {
    return openController != nullptr;
}

void PreferencesController::SaveSettingsIfDialogIsOpen() {
    // The same settings are saved again when the dialog closes, so Save can run several times for
    // one dialog.
    if (openController)
        openController->adapters_->preferences.Save();
}

void PreferencesController::ChooseDefaultButton() {
    const bool signedIn = Dbs::Admin().Data().LoginData.LoginIsOk();
    // A dialog has one default button, so setDefault(true) on one button takes that role from the
    // other.
    const bool showsSignIn = ui_->tabControl->currentIndex() == int(PreferencesTab::General);
    (!signedIn && showsSignIn ? ui_->verifyCredentialsKRT : ui_->ok)->setDefault(true);
}

/// Moves the keyboard focus away from the Cancel button, which is about to be hidden. Otherwise Qt would focus the Help
/// button, and the next Return would open the browser.
void PreferencesController::OnSigningInFinished() {
    // The sign-in may have succeeded or failed, so the default button is chosen anew in both
    // cases, wherever the focus is.
    ChooseDefaultButton();
    if (!ui_->cancelButtonKRT->hasFocus())
        return;
    const bool signedIn = Dbs::Admin().Data().LoginData.LoginIsOk();
    NSButton& nextButton = signedIn ? *ui_->ok : *ui_->verifyCredentialsKRT;
    // A button must be visible to take the focus at once, so show it before the next line.
    nextButton.show();
    nextButton.setFocus();
}

// Tabs, boxes and buttons treat a single ampersand as the mark of a shortcut key, so their phrases
// are escaped. The window title and the labels get the plain phrase. Inside this function, names
// such as Country mean phrases, not classes.
void PreferencesController::Localize() {
    using enum Phrase;
    const auto text = [](Phrase phrase) { return EscapeAmpersands(Env::rsc(phrase)); };
    const auto joinTexts = [&](Phrase first, Phrase second) { return text(first) + " · " + text(second); };
    this->Window().setWindowTitle(Env::rsc(Preferences));
    // The phrases must be in the order of the tabs in the form, because the index simply counts up
    // from 0.
    for (int index = 0; const Phrase tab : {General, Advanced, Keywords, Updates})
        ui_->tabControl->setTabText(index++, text(tab));

    // Holds finished strings rather than phrases, because some titles join two texts, as in "A ·
    // B".
    const std::pair<QGroupBox*, QString> boxes[] = {
        {ui_->credentialsBox, text(PortalSignIn)},
        {ui_->languageBox, text(Language)},
        {ui_->countryBox, joinTexts(Country, UploadRegion)},
        {ui_->fileHandlingBox, text(CopyFilesUntilAgencyHasThem)},
        {ui_->uploadBox, text(UploadLabel)},
        {ui_->systemBox, text(System)},
        {ui_->portfolioBox, text(PortfolioImport)},
        {ui_->appearanceBox, text(Appearance)},
        {ui_->sourcesBox, text(Suggestions)},
        {ui_->cueCardsBox, joinTexts(Suggestions, CueCards)},
        {ui_->optionsBox, joinTexts(Suggestions, Preferences)},
        {ui_->updatesBox, Env::SoftName() + " · " + text(Updates)},
    };
    for (const auto& [box, title] : boxes)
        box->setTitle(title);

    const std::pair<QLabel*, Phrase> labels[] = {
        {ui_->descriptionKRT, SignInAdvice},       {ui_->keywordLanguageLabel, KeywordLanguage},
        {ui_->uiLanguageLabel, InterfaceLanguage}, {ui_->defaultCountryLabel, DefaultCountry},
        {ui_->uploadRegionLabel, UploadRegion},    {ui_->netVersionLabel, Version},
        {ui_->localDbsDirLabel, DataFolder},       {ui_->portfolioImportedLabel, ImportResult},
        {ui_->cueCardIntro, CueCardsExplained},
    };
    for (const auto& [label, phrase] : labels)
        label->setText(Env::rsc(phrase));

    // Buttons that aren't in this table, such as verifyCredentialsKRT, get no text here.
    const std::pair<QAbstractButton*, Phrase> buttons[] = {
        {ui_->copyImages, Photos},        {ui_->copyIllustrations, Illustrations},
        {ui_->copyVideo, Videos},         {ui_->submit, SubmitRightAfterUpload},
        {ui_->darkTheme, DarkAppearance}, {ui_->ok, OK},
    };
    for (const auto& [button, phrase] : buttons)
        button->setText(text(phrase));
}

} // namespace Velmora

#include "viewmodels/PreferencesVM.h"

#include "catalogue/Refs.h"
#include "operations/Macro_MatchKeywords.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "portal/KRTAuth.h"
#include "portal/KRTCmd.h"
#include "portal/KRTUIAuth.h"
#include "runtime/Dbs.h"
#include "runtime/InterfaceLanguages.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// The list of default countries begins with two other choices, "none" and "last used". These are the indexes of both
/// choices and of the first country.
constexpr int NoCountryIndex = 0, LastUsedCountryIndex = 1, FirstCountryIndex = 2;

int GetDefaultCountryIndex(const AdminFields& account) {
    if (account.ShootCountryMode == ShootCountryMode::LastUsed)
        return LastUsedCountryIndex;
    const bool isFixed = account.ShootCountryMode == ShootCountryMode::Fixed && account.ShootCountry;
    return isFixed ? FirstCountryIndex + account.ShootCountry->Index : NoCountryIndex;
}

Task<> SendKeywordLanguage(const Language* language) {
    try {
        co_await KRTCmd::SetKeywordsLocaleAsync(*language, {});
    } catch (const Exception&) {
        // Ignore the failure, which KRTCmd has already reported. The program sends the language again after each
        // sign-in.
        co_return;
    }
}

} // namespace

void PreferencesVM::OnLoad() {
    activeKeywordLanguage_ = &Dbs::Options().KeywordLanguage();
    activeUILanguage_ = Dbs::Options().Data().UILanguage;
    FillChoices();
    for (VM* section : Sections())
        section->Load();
    listeners_.emplace_back(ui_.ok.Clicked.connect([this] { Done(); }));
    // Store this option immediately, not only in Save. An upload may be running, and could submit the next photo before
    // the window closes.
    listeners_.emplace_back(
        ui_.submit.Changed.connect([this] { Dbs::Options().Set(MiscFlag::SubmitAfterUpload, ui_.submit.Checked()); }));
    listeners_.emplace_back(ui_.maintenance.Done.connect([this] { Done(); }));
    // After a reset, show the default values. Otherwise Save would store the old ones again. Don't call
    // accounts.ModelToView here, because the user may have just selected another account in the list.
    listeners_.emplace_back(ui_.maintenance.WasReset.connect([this] {
        FillControlsWithStoredSettings();
        ui_.accounts.UpdateShowAtStartup();
    }));
}

void PreferencesVM::OnUnload() {
    listeners_.clear();
    for (VM* section : Sections())
        section->Unload();
}

void PreferencesVM::FillChoices() {
    for (const Language& language : Refs::Languages().List())
        ui_.keywordLanguage.AddItem(language.DisplayName);
    for (const InterfaceLanguage& language : InterfaceLanguages)
        ui_.uiLanguage.AddItem(language.name.toString());
    for (const Phrase choice : {Phrase::None, Phrase::LastUsed})
        ui_.defaultCountry.AddItem(u'(' + Env::rsc(choice) + u')');
    for (const Country& country : Refs::Countries().List())
        ui_.defaultCountry.AddItem(country.Name);
    for (const QString& region : Options::UploadRegions())
        ui_.uploadRegion.AddItem(region);
}

void PreferencesVM::ModelToView() {
    ui_.accounts.ModelToView();
    FillControlsWithStoredSettings();
}

void PreferencesVM::FillControlsWithStoredSettings() {
    const Options& options = Dbs::Options();
    const Admin& account = Dbs::Admin();
    ui_.signIn.ModelToView();
    ui_.maintenance.ModelToView();
    ui_.suggestions.ModelToView();
    ui_.updates.ModelToView();
    ui_.keywordLanguage.SetSelectedIndex(options.KeywordLanguage().Index);
    ui_.uiLanguage.SetSelectedIndex(int(&GetInterfaceLanguage(options.Data().UILanguage) - InterfaceLanguages));
    ui_.defaultCountry.SetSelectedIndex(GetDefaultCountryIndex(account.Data()));
    ui_.uploadRegion.SetSelectedIndex(int(options.Data().UploadRegion));
    ui_.copyImages.SetChecked(account.CopyFileOnImport(BatchType::Photo));
    ui_.copyIllustrations.SetChecked(account.CopyFileOnImport(BatchType::Illustration));
    ui_.copyVideo.SetChecked(account.CopyFileOnImport(BatchType::Video));
    ui_.submit.SetChecked(options.Is(MiscFlag::SubmitAfterUpload));
    ui_.darkTheme.SetChecked(options.Is(MiscFlag::DarkTheme));
}

void PreferencesVM::Save() {
    // The user may have signed in as another contributor. So forget the token and the cookies, and let the next
    // requests to the portal get new ones.
    KRTAuth::InvalidateAuthToken();
    KRTUIAuth::ClearCookies();

    Options& options = Dbs::Options();
    options.Change([&](OptionsFields& f) {
        f.UploadRegion = Enum<UploadRegion>::CastOrDefault(ui_.uploadRegion.SelectedIndex(), UploadRegion::Virginia);
    });
    options.Set(MiscFlag::DarkTheme, ui_.darkTheme.Checked());
    SaveAccount();
    SaveLanguages();
    ui_.accounts.OK_Clicked();
}

void PreferencesVM::SaveAccount() {
    Admin& account = Dbs::Admin();
    for (const auto& [type, name] : EnumMembers<BatchType>) {
        const MediaType media = Batch::MediaTypeFromType(type);
        const ICheckBoxVM& copy = media == MediaType::Video          ? ui_.copyVideo
                                  : media == MediaType::Illustration ? ui_.copyIllustrations
                                                                     : ui_.copyImages;
        account.SetCopyFileOnImport(type, copy.Checked());
    }

    if (const int choice = ui_.defaultCountry.SelectedIndex(); choice >= FirstCountryIndex)
        account.SetFixedShootCountry(Refs::Countries()[choice - FirstCountryIndex]);
    else
        account.Change([&](AdminFields& f) {
            f.ShootCountryMode = choice == LastUsedCountryIndex ? ShootCountryMode::LastUsed : ShootCountryMode::None;
        });

    if (const KeywordSuggestions chosen = ui_.suggestions.GetChoices(); chosen != account.Data().KeywordSuggestions) {
        account.Change([&](AdminFields& f) { f.KeywordSuggestions = chosen; });
        account.KeywordingChanged();
    }
}

void PreferencesVM::SaveLanguages() {
    const Language* keywordLanguage = &Refs::Languages()[ui_.keywordLanguage.SelectedIndex()];
    const QString uiLanguage = InterfaceLanguages[std::max(0, ui_.uiLanguage.SelectedIndex())].code.toString();
    Dbs::Options().Change([&](OptionsFields& f) {
        f.KeywordLanguage = keywordLanguage;
        f.UILanguage = uiLanguage;
    });
    if (std::exchange(activeKeywordLanguage_, keywordLanguage) != keywordLanguage) {
        Forget(SendKeywordLanguage(keywordLanguage));
        Macros::UpdateRuntime().Request();
        // In the new language, keywords without a meaning no longer count as looked up, and the Upload page doesn't
        // warn about them. So look them up again.
        Macros::MatchKeywords().Request();
    }
    if (std::exchange(activeUILanguage_, uiLanguage) != uiLanguage)
        Refs::Phrases().Reset(uiLanguage);
}

} // namespace Velmora

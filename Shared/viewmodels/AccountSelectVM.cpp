#include "viewmodels/AccountSelectVM.h"

#include "operations/Macro_FormLogin.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/RunAndReportAs.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <QFile>
#include <QStringBuilder>

namespace Velmora {

namespace {

bool IsOpenAccount(const QString& dirName) {
    return Dbs::Admin().FileLoaded() && dirName == Env::Current().AccountDirName;
}

Task<QString> ReadLabel(QString dirName) {
    Admin account;
    const QString path = Admin::GetPathInAccount(dirName);
    if (!QFile::exists(path))
        co_return QString();
    co_return co_await account.ReadFromFile(path) ? account.GetLabel() : Env::rsc(Phrase::AccountUnreadable);
}

} // namespace

QString AccountSelectVM::GetOpenAccountName() {
    const QString label = Dbs::Admin().GetLabel().trimmed();
    // Several accounts may have no name yet, so add the name of the account's folder.
    return label.isEmpty() ? Env::rsc(Phrase::NotSetUpYet) % Literals::OpeningBracket % Env::Current().AccountDirName
                                 % Literals::ClosingBracket
                           : label;
}

void AccountSelectVM::OnLoad() {
    ui_.accountsBox.SetText(Env::rsc(Phrase::Accounts));
    ui_.addAccount.SetText(Env::rsc(Phrase::AddAccount));
    ui_.restart.SetText(
        Env::rsc(mode_ == Mode::InPreferences ? Phrase::RestartWithThisAccount : Phrase::OpenThisAccount));
    ui_.showAtStartup.SetText(Env::rsc(Phrase::ChooseAccountAtStart));
    for (size_t row = 0; row < MaxAccounts; ++row)
        listeners_.emplace_back(ui_.accountButtons[row]->Clicked.connect([this, row] {
            activeDirName_ = accounts_.at(row).DirName;
            ShowAccountButtons();
        }));
    listeners_.emplace_back(ui_.addAccount.Clicked.connect(
        [this] { RunAndReportAs(AppEvent::AccountChooserNotRefreshed, [this] { AddAccount_Clicked(); }); }));
    listeners_.emplace_back(ui_.restart.Clicked.connect(
        [this] { RunAndReportAs(AppEvent::AccountNotChosen, [this] { Restart_Clicked(); }); }));
    listeners_.emplace_back(Macros::FormLogin().StatusChanged.connect([this](bool) { UpdateLabelOfOpenAccount(); }));
}

void AccountSelectVM::ModelToView() {
    RunAndReportAs(AppEvent::AccountChooserFailed, [this] {
        activeDirName_ = Dbs::Options().Data().ActiveAccountDirName;
        newDirName_.clear();
        accounts_.clear();
        for (const QString& name : Env::ListAccountDirNames().mid(0, MaxAccounts))
            accounts_.push_back({name, {}});
        UpdateLabelOfOpenAccount();
        UpdateShowAtStartup();
        std::exchange(readLabelsStop_, {}).request_stop();
        Forget(ReadAccountLabelsFromFiles(readLabelsStop_.get_token()));
    });
}

Task<> AccountSelectVM::ReadAccountLabelsFromFiles(std::stop_token stop) {
    for (size_t row = 0; row < accounts_.size(); ++row) {
        if (accounts_[row].ConfiguredLabel)
            continue;
        const QString label = co_await ReadLabel(accounts_[row].DirName);
        ThrowIfStopped(stop);
        accounts_[row].ConfiguredLabel = label;
        ShowAccountButtons();
    }
}

void AccountSelectVM::UpdateLabelOfOpenAccount() {
    // The open account may have changed since its file was saved, so use the data in memory.
    for (AccountData& account : accounts_)
        if (IsOpenAccount(account.DirName))
            account.ConfiguredLabel = Dbs::Admin().GetLabel();
    ShowAccountButtons();
}

void AccountSelectVM::ShowAccountButtons() {
    bool allConfigured = true;
    for (size_t row = 0; row < MaxAccounts; ++row) {
        IButtonVM& button = *ui_.accountButtons[row];
        button.SetVisible(row < accounts_.size());
        if (row >= accounts_.size())
            continue;
        const auto& [dirName, label] = accounts_[row];
        allConfigured &= label && !label->isEmpty();
        button.SetText(label && label->isEmpty() ? Env::rsc(Phrase::NotSetUpYet) : label.value_or(QString()));
        button.SetBackgroundColor((dirName == activeDirName_ ? ColorName::Active : ColorName::Plain).toString());
    }
    ui_.addAccount.SetEnabled(allConfigured && accounts_.size() < MaxAccounts);
    // This button opens the selected account. At startup, enable it even if only one account is listed. The account
    // that was open last may be on a disk that isn't connected. Then the list contains only the other account.
    ui_.restart.SetEnabled(accounts_.size() > 1 || mode_ == Mode::AtStartup);
}

void AccountSelectVM::UpdateShowAtStartup() {
    const bool hasChoice = accounts_.size() > 1;
    ui_.showAtStartup.SetChecked(hasChoice && Dbs::Options().Is(MiscFlag::ShowAccountSelectAtStartup));
    ui_.showAtStartup.SetEnabled(hasChoice);
}

void AccountSelectVM::AddAccount_Clicked() {
    if (accounts_.size() < MaxAccounts) {
        activeDirName_ = newDirName_ = Env::FindNextFreeAccountDirName();
        accounts_.push_back({newDirName_, QString()});
    }
    ShowAccountButtons();
    UpdateShowAtStartup();
}

void AccountSelectVM::StoreChoice() {
    // With only one account, the check box is disabled and unchecked. Keep the stored setting then, because another
    // account may be on a disk that isn't connected now.
    if (accounts_.size() > 1)
        Dbs::Options().Set(MiscFlag::ShowAccountSelectAtStartup, ui_.showAtStartup.Checked());
    Dbs::Options().Change([&](OptionsFields& f) { f.ActiveAccountDirName = activeDirName_; });
}

void AccountSelectVM::Restart_Clicked() {
    Dbs::Admin().CountUse(UIEvent::RestartWithAccount);
    if (!newDirName_.isEmpty() && newDirName_ == activeDirName_)
        Env::CreateAccountDir(newDirName_);
    StoreChoice();
    if (mode_ == Mode::InPreferences)
        Env::Platform().RestartApplication();
    else
        Done();
}

void AccountSelectVM::OK_Clicked() {
    StoreChoice();
    if (!newDirName_.isEmpty())
        Env::CreateAccountDir(newDirName_);
}

} // namespace Velmora

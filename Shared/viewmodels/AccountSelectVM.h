#pragma once

#include "base/Task.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// Lets the user choose the account that the program opens, or add one. Each account has its own data folder. Only one
/// account is open at a time.
class AccountSelectVM final : public VM {
public:
    static constexpr size_t MaxAccounts = 8;

    enum class Mode {
        /// The program is starting, and no account is open yet.
        AtStartup = 0,
        /// The preferences list the accounts while one of them is open. To open another one, the program must restart.
        InPreferences = 1,
    };

    struct Controls {
        ILabelVM& accountsBox;
        std::vector<IButtonVM*> accountButtons;
        IButtonVM& addAccount;
        IButtonVM& restart;
        ICheckBoxVM& showAtStartup;
    };

    /// Returns the name of the open account. A question such as whether to delete its data must name it, since the user
    /// may have selected another account in the list.
    static QString GetOpenAccountName();

    /// Raised when the user has chosen an account at startup.
    Event<> Done;

    AccountSelectVM(Mode mode, Controls controls) : mode_(mode), ui_(std::move(controls)) {}

    ~AccountSelectVM() override { readLabelsStop_.request_stop(); }

    void ModelToView();
    void UpdateShowAtStartup();

    /// Stores which account the next start of the program opens.
    void OK_Clicked();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    struct AccountData {
        QString DirName;
        /// The user's name and site. Empty if nobody has signed in to this account yet, and nullopt until the account's
        /// file has been read.
        std::optional<QString> ConfiguredLabel;
    };

    Task<> ReadAccountLabelsFromFiles(std::stop_token stop);
    void UpdateLabelOfOpenAccount();
    void ShowAccountButtons();
    void AddAccount_Clicked();
    void Restart_Clicked();
    void StoreChoice();

    const Mode mode_;
    Controls ui_;
    std::vector<AccountData> accounts_;
    /// The name of the folder for an account that the user has added. The folder doesn't exist yet.
    QString newDirName_;
    QString activeDirName_;
    std::stop_source readLabelsStop_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora

#pragma once

#include "base/Task.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// Chooses the account that the program opens, or adds one. Each has a folder of its own, and a run has one open.
class AccountSelectVM final : public VM {
public:
    static constexpr size_t MaxAccounts = 8;

    enum class Mode {
        /// No account is open yet.
        AtStartup = 0,
        /// Another account takes a restart.
        InPreferences = 1,
    };

    struct Controls {
        ILabelVM& accountsBox;
        std::vector<IButtonVM*> accountButtons;
        IButtonVM& addAccount;
        IButtonVM& restart;
        ICheckBoxVM& showAtStartup;
    };

    /// For what concerns the open account while another one may be chosen.
    static QString GetOpenAccountName();

    /// At the start: the choice is stored.
    Event<> Done;

    AccountSelectVM(Mode mode, Controls controls) : mode_(mode), ui_(std::move(controls)) {}

    ~AccountSelectVM() override { readLabelsStop_.request_stop(); }

    void ModelToView();
    void UpdateShowAtStartup();

    /// Stores the choice for the next start.
    void OK_Clicked();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    struct AccountData {
        QString DirName;
        /// Who it is. Empty for an account that nobody has signed in to, and none until its file is read.
        std::optional<QString> ConfiguredLabel;
    };

    Task<> ReadLabels(std::stop_token stop);
    void UpdateOpenAccountLabel();
    void ShowRows();
    void AddAccount_Clicked();
    void Restart_Clicked();
    void StoreChoice();

    const Mode mode_;
    Controls ui_;
    std::vector<AccountData> accounts_;
    /// The added one, which has no folder yet.
    QString newDirName_;
    QString activeDirName_;
    std::stop_source readLabelsStop_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora

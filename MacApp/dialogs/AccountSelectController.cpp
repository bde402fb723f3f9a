#include "dialogs/AccountSelectController.h"

#include "dialogs/AccountsBox.h"
#include "runtime/Env.h"

#include <QVBoxLayout>

namespace Velmora {

AccountSelectController::AccountSelectController() : DialogController(nullptr) {
    Window().setObjectName(QStringLiteral("AccountSelect"));
    Window().setWindowTitle(Env::SoftName());
    auto* accounts = new AccountsBox(AccountSelectVM::Mode::AtStartup);
    (new QVBoxLayout(&Window()))->addWidget(accounts);
    FitToContent();
    CloseOn(accounts->ViewModel().Done);
    accounts->ViewModel().Load();
    accounts->ViewModel().ModelToView();
    // Focus the button that opens an account, so that Return opens the account that was used last.
    accounts->findChild<QWidget*>(QStringLiteral("restart"))->setFocus();
}

} // namespace Velmora

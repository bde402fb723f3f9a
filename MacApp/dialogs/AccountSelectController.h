#pragma once

#include "dialogs/DialogController.h"

namespace Velmora {

/// The dialog that asks at the program's start which account to open. If the user closes it without a choice, the
/// program opens the same account as last time.
class AccountSelectController : public DialogController {
public:
    AccountSelectController();
};

} // namespace Velmora

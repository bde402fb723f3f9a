#pragma once

#include "dialogs/DialogController.h"

namespace Velmora {

/// Asks at the program's start which account to open. Closed without a choice, it leaves it at the last one.
class AccountSelectController : public DialogController {
public:
    AccountSelectController();
};

} // namespace Velmora

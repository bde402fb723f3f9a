#pragma once

#include "dialogs/DialogController.h"

namespace Velmora {

/// The dialog in which the user chooses an account while none is open: at the program's start, or because an account
/// can't be read. If the user closes it without a choice, the last account remains selected.
class AccountSelectController : public DialogController {
public:
    AccountSelectController();
};

} // namespace Velmora

#pragma once

#include "viewmodels/AccountSelectVM.h"

#include <QWidget>

#include <memory>

namespace Ui {
class AccountsBox;
}

namespace Velmora {

/// The widgets with which the user chooses or adds an account. They appear in a dialog at the program's start, and in
/// the preferences.
class AccountsBox : public QWidget {
public:
    explicit AccountsBox(AccountSelectVM::Mode mode, QWidget* parent = nullptr);
    ~AccountsBox() override;

    AccountSelectVM& ViewModel();

private:
    struct Adapters;

    std::unique_ptr<Ui::AccountsBox> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora

#pragma once

#include "viewmodels/AccountSelectVM.h"

#include <QWidget>

#include <memory>

namespace Ui {
class AccountsBox;
}

namespace Velmora {

/// The account chooser's controls, for its own window and for the preferences.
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

#include "dialogs/AccountsBox.h"

#include "appkit/NSImage.h"
#include "controls/ButtonVM.h"
#include "controls/CheckBoxVM.h"
#include "controls/ContainerVMs.h"
#include "interface/ui_AccountsBox.h"

#include <deque>

namespace Velmora {

struct AccountsBox::Adapters {
    Adapters(Ui::AccountsBox& ui, AccountSelectVM::Mode mode)
        : box(*ui.accountsBox),
          add(*ui.addAccount),
          restart(*ui.restart),
          showAtStartup(*ui.showAtStartup),
          chooser(mode, {box, MakeAccountButtons(ui, mode == AccountSelectVM::Mode::AtStartup ? 2 : 4), add, restart,
                         showAtStartup}) {}

    std::vector<IButtonVM*> MakeAccountButtons(Ui::AccountsBox& ui, int columns) {
        std::vector<IButtonVM*> buttons;
        QWidget* lastWidget = nullptr;
        for (int index = 0; index < int(AccountSelectVM::MaxAccounts); ++index) {
            auto* button = new NSButton(ui.accountsBox);
            button->setObjectName(QStringLiteral("account%1").arg(index));
            // A click must not focus this button. Return would then press it again, instead of the button that opens
            // the account.
            button->setFocusPolicy(Qt::TabFocus);
            button->setIcon(NSImage::Named(QStringLiteral("Account")));
            button->setMinimumHeight(Theme::ControlHeight + Theme::Spacing);
            ui.rows->addWidget(button, index / columns, index % columns);
            ui.rows->setColumnStretch(index % columns, 1);
            lastWidget = button;
            buttons.push_back(&accountButtons.emplace_back(*button));
        }
        // Let Tab begin with the account buttons, although the other three widgets were created earlier. The tab order
        // is a circle, in which these three already follow the last account button. Qt wouldn't move them there, so
        // first move each of them elsewhere, behind the first account button.
        for (QWidget* otherWidget : std::initializer_list<QWidget*>{ui.showAtStartup, ui.addAccount, ui.restart}) {
            QWidget::setTabOrder(ui.rows->itemAt(0)->widget(), otherWidget);
            QWidget::setTabOrder(std::exchange(lastWidget, otherWidget), otherWidget);
        }
        return buttons;
    }

    std::deque<ButtonVM> accountButtons;
    BoxVM box;
    ButtonVM add, restart;
    CheckBoxVM showAtStartup;
    AccountSelectVM chooser;
};

AccountsBox::AccountsBox(AccountSelectVM::Mode mode, QWidget* parent)
    : QWidget(parent), ui_(std::make_unique<Ui::AccountsBox>()) {
    ui_->setupUi(this);
    ui_->restart->setDefault(mode == AccountSelectVM::Mode::AtStartup);
    adapters_ = std::make_unique<Adapters>(*ui_, mode);
}

AccountsBox::~AccountsBox() = default;

AccountSelectVM& AccountsBox::ViewModel() {
    return adapters_->chooser;
}

} // namespace Velmora

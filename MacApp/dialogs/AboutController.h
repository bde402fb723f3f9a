#pragma once

#include "dialogs/DialogController.h"

#include <memory>

namespace Ui {
class About;
}

namespace Velmora {

/// The dialog that shows the program's version and copyright.
class AboutController : public DialogController {
public:
    explicit AboutController(QWidget* parent = nullptr);
    ~AboutController() override;

private:
    struct Adapters;

    std::unique_ptr<Ui::About> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora

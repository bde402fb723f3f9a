#pragma once

#include "catalogue/Asset.h"
#include "dialogs/DialogController.h"

#include <memory>

namespace Ui {
class MoveForm;
}

namespace Velmora {

/// The dialog that moves assets to another batch.
class MoveFormController : public DialogController {
public:
    explicit MoveFormController(const std::vector<std::shared_ptr<Asset>>& assets, QWidget* parent = nullptr);
    ~MoveFormController() override;

private:
    struct Adapters;

    std::unique_ptr<Ui::MoveForm> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora

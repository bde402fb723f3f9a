#pragma once

#include "catalogue/Asset.h"
#include "dialogs/DialogController.h"

#include <memory>

namespace Ui {
class PasteForm;
}

namespace Velmora {

/// The dialog that copies metadata from one asset to others.
class PasteFormController : public DialogController {
public:
    PasteFormController(const std::shared_ptr<Asset>& source, const std::vector<std::shared_ptr<Asset>>& targets,
                        QWidget* parent = nullptr);
    ~PasteFormController() override;

private:
    struct Adapters;

    std::unique_ptr<Ui::PasteForm> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora

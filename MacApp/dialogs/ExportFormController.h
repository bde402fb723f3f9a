#pragma once

#include "dialogs/DialogController.h"
#include "export/ExportItems.h"

#include <memory>

namespace Ui {
class ExportForm;
}

namespace Velmora {

/// The dialog that exports records to files for spreadsheets.
class ExportFormController : public DialogController {
public:
    explicit ExportFormController(const ExportItems& items, QWidget* parent = nullptr);
    ~ExportFormController() override;

private:
    struct Adapters;

    std::unique_ptr<Ui::ExportForm> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora

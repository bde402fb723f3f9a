#pragma once

#include "dialogs/DialogController.h"

#include <memory>

namespace Ui {
class ReleaseForm;
}

namespace Velmora {

class Release;

/// The dialog in which the user edits a release, with its document beside the form.
class ReleaseFormController : public DialogController {
public:
    explicit ReleaseFormController(const std::shared_ptr<Release>& release, QWidget* parent = nullptr);
    ~ReleaseFormController() override;

private:
    struct Adapters;

    std::unique_ptr<Ui::ReleaseForm> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora

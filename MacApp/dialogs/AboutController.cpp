/*
 * Builds the dialog's widgets, wraps them in adapters, and lets a view-model fill them. The
 * widgets must exist before the adapters, which refer to them. CloseOn() is connected before the
 * view-model loads its data and writes it to the view.
 */
#include "dialogs/AboutController.h"

#include "appkit/NSImage.h"
#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "interface/ui_About.h"
#include "runtime/Env.h"
#include "viewmodels/AboutVM.h"

namespace Velmora {

// The order of these members matters, because C++ initializes them as declared: the adapters need
// ui, and the view-model needs the adapters. In reverse order, the view-model is destroyed first,
// while its adapters still exist.
struct AboutController::Adapters {
    Ui::About& ui;
    WindowVM window;
    LabelVM version{*ui.version}, company{*ui.companyName}, copyright{*ui.copyright}, lumbreLegal{*ui.lumbreLegal},
        vlLegal{*ui.vlLegal};
    ButtonVM goToVLSite{*ui.goToVLSite}, close{*ui.close};
    AboutVM about{{.window = window,
                   .version = version,
                   .company = company,
                   .copyright = copyright,
                   .lumbreLegal = lumbreLegal,
                   .vlLegal = vlLegal,
                   .goToVLSite = goToVLSite,
                   .close = close}};

    Adapters(Ui::About& widgets, QDialog& dialog) : ui(widgets), window(dialog) {}
};

AboutController::AboutController(QWidget* parent) : DialogController(parent), ui_(std::make_unique<Ui::About>()) {
    ui_->setupUi(&Window());
    FitToContent();
    ui_->icon->SetImage(NSImage::Named(QStringLiteral("Velmora")));
    ui_->name->setText(Env::SoftName());
    adapters_ = std::make_unique<Adapters>(*ui_, Window());
    CloseOn(adapters_->about.Done);
    adapters_->about.Load();
    adapters_->about.ModelToView();
    ui_->close->setFocus();
}

AboutController::~AboutController() = default;

} // namespace Velmora

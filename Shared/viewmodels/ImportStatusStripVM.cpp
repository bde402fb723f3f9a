/*
 * Forwards the signals of several macros to one strip with a shared bar and label, so the latest
 * report is the one that shows. The connections exist only between OnLoad and OnUnload.
 */
#include "viewmodels/ImportStatusStripVM.h"

#include "operations/Macro.h"

namespace Velmora {

ImportStatusStripVM::ImportStatusStripVM(IControlVM& strip, IProgressBarVM& progress, ILabelVM& action,
                                         std::vector<Macro*> imports)
    : strip_(strip), progress_(progress), action_(action), imports_(std::move(imports)) {}

void ImportStatusStripVM::OnLoad() {
    // A macro may already be running when the strip loads, and its StatusChanged signal would then
    // have come too early.
    UpdateVisibility();
    for (Macro* import : imports_) {
        listeners_.push_back(import->StatusChanged.connect([this](bool running) {
            // Reset the bar, which still shows the end of the previous import.
            if (running)
                progress_.SetValue(0);
            UpdateVisibility();
        }));
        listeners_.push_back(import->ActionChanged.connect([this](const QString& text) { action_.SetText(text); }));
        listeners_.push_back(import->Progressed.connect([this](int percentage) { progress_.SetValue(percentage); }));
    }
}

void ImportStatusStripVM::OnUnload() {
    listeners_.clear();
}

void ImportStatusStripVM::UpdateVisibility() {
    strip_.SetVisible(std::ranges::any_of(imports_, &Macro::Running));
}

} // namespace Velmora

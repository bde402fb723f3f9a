#pragma once

#include "export/ExportKinds.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <stop_token>

namespace Velmora {

/// The dialog that writes records to text files for spreadsheets, one for each kind. The account keeps its choices.
class ExportFormVM final : public VM {
public:
    struct KindControls {
        const ExportKind* kind;
        ICheckBoxVM* box;
        /// None for a kind without groups.
        IControlVM* icon = nullptr;
        /// One for each of the kind's groups.
        std::vector<ICheckBoxVM*> groups = {};
    };

    struct Controls {
        IViewVM& window;
        ILabelVM& whatToExport;
        /// The records that were handed in, or all.
        IChoiceVM& what;
        std::vector<KindControls> kinds;
        ILabelVM& formatLabel;
        IChoiceVM& format;
        ILabelVM& filesWritten;
        IControlVM& progress;
        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit ExportFormVM(Controls controls) : controls_(std::move(controls)) {}

    ~ExportFormVM() override { alive_.request_stop(); }

    /// The export has ended, or the user chose no file for it.
    Event<> Done;

    void ModelToView(ExportItems items);

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    bool HasItems() const { return items_.Type() != ExportType::None; }

    bool ExportsOnlySelection() const { return controls_.what.SelectedIndex() == 0; }

    ExportFormat SelectedFormat() const;
    std::vector<const ExportKind*> CheckedKinds() const;
    void Localize();
    void UpdateEnableStates();
    void StoreChoices() const;
    Task<> WriteExportFiles();

    Controls controls_;
    ExportItems items_;
    bool isCheckingFiles_ = false;
    bool isWriting_ = false;
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora

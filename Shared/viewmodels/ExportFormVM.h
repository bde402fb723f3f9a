#pragma once

#include "export/ExportKinds.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <stop_token>

namespace Velmora {

/// The dialog that exports records to text files for spreadsheets, one file for each kind of record. The program stores
/// the user's choices for the next export.
class ExportFormVM final : public VM {
public:
    struct KindControls {
        const ExportKind* kind;
        ICheckBoxVM* box;
        /// A picture beside the check boxes in `groups`. Null if there are none.
        IControlVM* icon = nullptr;
        /// One check box for each group of fields.
        std::vector<ICheckBoxVM*> groups = {};
    };

    struct Controls {
        IViewVM& window;
        ILabelVM& whatToExport;
        /// Chooses between the records that were passed to ModelToView and all records of the account.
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

    /// Raised when the dialog should close: after the export, or if the user has chosen no file name.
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

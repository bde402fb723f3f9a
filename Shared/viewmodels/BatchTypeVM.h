#pragma once

#include "submission/Batch.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The choice of a batch's type, among the four that the account's site takes. The window gives them their icons.
class BatchTypeVM final : public VM {
public:
    BatchTypeVM(IChoiceVM& choice, ILabelVM& selectedType) : choice_(choice), selectedType_(selectedType) {}

    /// The user chose another one.
    Event<> SelectionChanged;

    BatchType SelectedBatchType() const { return TypeAt(choice_.SelectedIndex()); }

    void SetEnabled(bool enabled) { choice_.SetEnabled(enabled); }

    void ModelToView(BatchType type);
    void Localize();

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    static BatchType TypeAt(int index);

    void ShowSelectedType() { selectedType_.SetText(Batch::TypeAsStr(SelectedBatchType())); }

    IChoiceVM& choice_;
    ILabelVM& selectedType_;
    Connection onSelection_;
};

} // namespace Velmora

#include "viewmodels/BatchTypeVM.h"

#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

BatchType BatchTypeVM::TypeAt(int index) {
    switch (index) {
    case 1:
        return BatchType::EditorialPhoto;
    case 2:
        return BatchType::Video;
    case 3:
        return Dbs::Admin().DomainIsQUARRIN() ? BatchType::EditorialVideo : BatchType::Illustration;
    default:
        return BatchType::Photo;
    }
}

void BatchTypeVM::ModelToView(BatchType type) {
    int index = 3;
    while (index > 0 && TypeAt(index) != type)
        --index;
    choice_.SetSilentSelectedIndex(index);
    ShowSelectedType();
}

void BatchTypeVM::Localize() {
    ShowSelectedType();
    for (int i = 0; i < 4; ++i)
        choice_.SetTooltip(i, Batch::TypeAsStr(TypeAt(i)));
}

void BatchTypeVM::OnLoad() {
    onSelection_ = choice_.SelectionChanged.connect([this] {
        ShowSelectedType();
        SelectionChanged();
    });
}

void BatchTypeVM::OnUnload() {
    onSelection_.disconnect();
}

} // namespace Velmora

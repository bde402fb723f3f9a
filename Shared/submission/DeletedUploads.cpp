#include "submission/DeletedUploads.h"

namespace Velmora {

void DeletedUploads::Note(const QString& krtID) {
    if (krtID.isEmpty() || ContainsKey(krtID))
        return;
    const auto fields = std::make_shared<DeletedUploadFields>();
    fields->KRTID = krtID;
    Put(fields);
    NotifyChanged();
}

bool DeletedUploads::Forget(const QString& krtID) {
    const bool wasDeleted = Take(krtID) != nullptr;
    if (wasDeleted)
        NotifyChanged();
    return wasDeleted;
}

} // namespace Velmora

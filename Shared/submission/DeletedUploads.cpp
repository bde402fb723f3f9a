#include "submission/DeletedUploads.h"

namespace Velmora {

void DeletedUploads::Note(const QString& krtID, const QUuid& origin) {
    if (krtID.isEmpty() || ContainsKey(krtID))
        return;
    const auto fields = std::make_shared<DeletedUploadFields>();
    fields->KRTID = krtID;
    fields->Origin = origin;
    Put(fields);
    NotifyChanged();
}

DeletedUploads::Item DeletedUploads::Forget(const QString& krtID) {
    Item deleted = Take(krtID);
    if (deleted)
        NotifyChanged();
    return deleted;
}

} // namespace Velmora

#include "submission/DeletedUploads.h"

namespace Velmora {

void DeletedUploads::Note(const QString& krtID, const QByteArray& leftBehindHash) {
    if (krtID.isEmpty() || ContainsKey(krtID))
        return;
    const auto fields = std::make_shared<DeletedUploadFields>();
    fields->KRTID = krtID;
    fields->LeftBehindHash = leftBehindHash;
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

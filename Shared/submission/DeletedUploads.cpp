/*
 * Maintains the entries by KRTID, and a set of origins that is built on the first query. Each
 * change or load drops the set.
 */
#include "submission/DeletedUploads.h"

namespace Velmora {

void DeletedUploads::Add(const DeletedUploadFields& upload) {
    // The first entry for a KRTID wins, even if a later one has other values.
    if (upload.KRTID.isEmpty() || ContainsKey(upload.KRTID))
        return;
    Put(std::make_shared<DeletedUploadFields>(upload));
    originsOfMovedCopies_.reset();
    NotifyChanged();
}

bool DeletedUploads::HasDeletedCopyInOtherBatch(const QUuid& originalAssetID) const {
    if (!originsOfMovedCopies_) {
        // Even an empty set counts as built, so the entries aren't searched again.
        originsOfMovedCopies_.emplace();
        Values().ForEach([this](const auto& upload) {
            if (!upload->LeftBehind && !upload->Origin.isNull())
                originsOfMovedCopies_->insert(upload->Origin);
        });
    }
    return originsOfMovedCopies_->contains(originalAssetID);
}

DeletedUploads::Item DeletedUploads::Remove(const QString& krtID) {
    Item deleted = Take(krtID);
    if (deleted) {
        originsOfMovedCopies_.reset();
        NotifyChanged();
    }
    return deleted;
}

Task<> DeletedUploads::OnLoaded() {
    originsOfMovedCopies_.reset();
    co_return;
}

} // namespace Velmora

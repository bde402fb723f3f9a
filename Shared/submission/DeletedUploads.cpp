#include "submission/DeletedUploads.h"

namespace Velmora {

void DeletedUploads::Note(const DeletedUploadFields& upload) {
    if (upload.KRTID.isEmpty() || ContainsKey(upload.KRTID))
        return;
    Put(std::make_shared<DeletedUploadFields>(upload));
    successors_.reset();
    NotifyChanged();
}

bool DeletedUploads::HasSuccessorOf(const QUuid& origin) const {
    if (!successors_) {
        successors_.emplace();
        Values().ForEach([this](const auto& upload) {
            if (!upload->LeftBehind && !upload->Origin.isNull())
                successors_->insert(upload->Origin);
        });
    }
    return successors_->contains(origin);
}

DeletedUploads::Item DeletedUploads::Forget(const QString& krtID) {
    Item deleted = Take(krtID);
    if (deleted) {
        successors_.reset();
        NotifyChanged();
    }
    return deleted;
}

Task<> DeletedUploads::Loaded() {
    successors_.reset();
    co_return;
}

} // namespace Velmora

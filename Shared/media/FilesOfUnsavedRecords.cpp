#include "media/FilesOfUnsavedRecords.h"

#include "base/Task.h"
#include "media/Img.h"
#include "runtime/Env.h"
#include "store/GuidTools.h"

#include <QDir>

namespace Velmora {

namespace {

const QString MarkerExtension = QStringLiteral(".unowned");

QStringList finishedMarkers;

} // namespace

FilesOfUnsavedRecords::FilesOfUnsavedRecords(const QUuid& owner)
    : markerPath_(Env::DataPathAccountAssets() + '/' + GuidTools::ToBase64(owner) + MarkerExtension) {
    // Ignore a failure. If the disk is too full for this empty file, the files of the record can't be written either,
    // so there will be nothing to mark.
    QFile(markerPath_).open(QFile::WriteOnly);
}

FilesOfUnsavedRecords::~FilesOfUnsavedRecords() {
    finishedMarkers << markerPath_;
}

QStringList FilesOfUnsavedRecords::TakeMarkersToDeleteAfterSave() {
    return std::exchange(finishedMarkers, {});
}

void FilesOfUnsavedRecords::DeleteLeftovers(const std::function<bool(const QUuid& owner)>& isStored) {
    for (const QFileInfo& marker :
         QDir(Env::DataPathAccountAssets()).entryInfoList({'*' + MarkerExtension}, QDir::Files)) {
        const QUuid owner = GuidTools::GuidFromBase64(marker.completeBaseName());
        Forget(OnPool([path = marker.filePath(), owner, isOwned = isStored(owner)] {
            if (!isOwned)
                Img::DeleteAll(owner);
            QFile::remove(path);
        }));
    }
}

} // namespace Velmora

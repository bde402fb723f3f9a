/*
 * Puts an empty file named after the owner's ID on the disk, and lists its path in `ended` when
 * the object is destroyed. TakeEnded hands this list over and empties it.
 */
#include "media/UnownedFiles.h"

#include "base/Task.h"
#include "media/Img.h"
#include "runtime/Env.h"
#include "store/GuidTools.h"

#include <QDir>

namespace Velmora {

namespace {

const QString Extension = QStringLiteral(".unowned");

QStringList ended;

} // namespace

UnownedFiles::UnownedFiles(const QUuid& owner)
    : mark_(Env::DataPathAccountAssets() + '/' + GuidTools::ToBase64(owner) + Extension) {
    // Without room for it there is none for the files either.
    QFile(mark_).open(QFile::WriteOnly);
}

UnownedFiles::~UnownedFiles() {
    ended << mark_;
}

QStringList UnownedFiles::TakeEnded() {
    return std::exchange(ended, {});
}

void UnownedFiles::DeleteLeft(const std::function<bool(const QUuid& owner)>& isStored) {
    for (const QFileInfo& mark : QDir(Env::DataPathAccountAssets()).entryInfoList({'*' + Extension}, QDir::Files)) {
        const QUuid owner = GuidTools::GuidFromBase64(mark.completeBaseName());
        // isStored runs here, in the calling thread, and only its answer goes to the pool.
        Forget(OnPool([path = mark.filePath(), owner, isOwned = isStored(owner)] {
            if (!isOwned)
                Img::DeleteAll(owner);
            // Remove the mark last, so that an interrupted deletion can be repeated.
            QFile::remove(path);
        }));
    }
}

} // namespace Velmora

/*
 * Downloads a release's file and makes scaled pictures from it, then notifies listeners. A failed
 * download or conversion isn't caught here, so it skips the notifications and reaches the caller.
 */
#include "sync/Macro_DownloadReleaseThumbs.h"

#include "media/ImageFiles.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "submission/Releases.h"

#include <QScopeGuard>

namespace Velmora {

namespace {

void MakePictures(const QString& download, const QUuid& releaseID, ReleaseType type) {
    QFile file(download);
    // CreateScaledReleaseFromOrig recognizes a PDF file only by its extension, so add the extension.
    if (file.open(QFile::ReadOnly) && file.read(5) == "%PDF-")
        file.rename(download + ".pdf");
    // After a successful rename, `file` holds the new name. So the guard removes the download
    // under its current name, even if the conversion throws.
    const auto cleanup = qScopeGuard([&file] { file.remove(); });
    if (ImageFiles::CreateScaledReleaseFromOrig(file.fileName(), releaseID, type == ReleaseType::Model) == 0)
        throw Exception(Env::rsc(Phrase::InvalidFile));
}

} // namespace

Task<> Macro_DownloadReleaseThumbs::HandleAsync(QUuid releaseID) {
    const auto release = Dbs::Releases()[releaseID];
    if (!release)
        co_return;
    co_await FetchAsync(releaseID, release->StorageURL, [releaseID, type = release->Type()](const QString& file) {
        MakePictures(file, releaseID, type);
    });
    if (release->IsStored())
        Dbs::Releases().NotifyItemChanged(release, false);
    ThumbsChanged();
}

} // namespace Velmora

/*
 * Downloads one picture file to a temporary path, lets a callback turn it into pictures on a pool
 * thread, and then calls the platform's invalidation for the record. If a step throws, the later
 * steps don't run.
 */
#include "sync/ThumbMacro.h"

#include "base/HttpClient.h"
#include "media/ImageFiles.h"
#include "media/Img.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"

#include <QScopeGuard>

namespace Velmora {

void ThumbMacro::Cancel() {
    ClearQueue();
    QueueMacro::Cancel();
}

Task<> ThumbMacro::FetchAsync(QUuid recordID, QString address, std::function<void(const QString&)> makePictures) {
    const std::stop_token stop = NewStopToken();
    const QString file = Img::GetFilePathForImage(ImgSize::Large, recordID, ImgType::jpg) + ".download";
    const HttpClient client({.timeout = 100'000});
    const HttpResponse response = co_await client.Send({.address = address, .saveTo = file}, stop);
    response.RequireSuccess();
    co_await OnPool([file, makePictures] {
        // Deletes the file even if `makePictures` throws.
        const auto cleanup = qScopeGuard([&file] { Img::DeleteIfExists(file); });
        makePictures(file);
    });
    // A stop that arrives while the pictures are being made takes effect only here, when they are
    // already written.
    ThrowIfStopped(stop);
    Env::Platform().InvalidateForAssetID(recordID);
}

void ThumbMacro::MakePreviews(const QString& file, const QUuid& recordID, bool makeLarge) {
    const auto result =
        ImageFiles::CreateAllFilesFromOrig(file, recordID, {.MakeLarge = makeLarge, .CheckFormat = false});
    if (!result.Error.isEmpty())
        throw Exception(result.Error);
}

} // namespace Velmora

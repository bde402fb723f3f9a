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

Task<> ThumbMacro::FetchAsync(QUuid owner, QString address, std::function<void(const QString&)> makePictures) {
    const std::stop_token stop = NewStopToken();
    const QString file = Img::GetFilePathForImage(ImgSize::Large, owner, ImgType::jpg) + ".download";
    const HttpClient client({.timeout = 100'000});
    const HttpResponse answer = co_await client.Send({.address = address, .saveTo = file}, stop);
    answer.RequireSuccess();
    co_await OnPool([file, makePictures] {
        const auto tidy = qScopeGuard([&file] { Img::DeleteIfExists(file); });
        makePictures(file);
    });
    ThrowIfStopped(stop);
    Env::Platform().InvalidateForAssetID(owner);
}

void ThumbMacro::MakePreviews(const QString& file, const QUuid& owner, bool large) {
    const auto made = ImageFiles::CreateAllFilesFromOrig(file, owner, {.MakeLarge = large, .CheckFormat = false});
    if (!made.Error.isEmpty())
        throw Exception(made.Error);
}

} // namespace Velmora

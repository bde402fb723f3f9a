#include "lists/Thumbnails.h"

#include "base/Clock.h"
#include "base/Task.h"
#include "media/Img.h"

#include <QCache>
#include <QImageReader>
#include <QSet>

#include <deque>

namespace Velmora {

Event<> Thumbnails::Changed;

namespace {

constexpr QSize MaxSize(300, 300);
constexpr int MaxCacheKilobytes = 256 * 1024;
constexpr int MaxReaders = 3;
/// How many thumbnails may wait to be read. If there are more, the oldest request is dropped, because its row has
/// probably been scrolled out of view.
constexpr size_t MaxWaitingCount = 200;
/// If a thumbnail's file is missing, Get doesn't try to read it again during this time.
constexpr qint64 MissingRetryMs = 1000;

QImage ReadThumbnail(const QUuid& owner) {
    QImageReader reader(Img::GetFilePathForImage(ImgSize::Small, owner, ImgType::jpg));
    const QSize size = reader.size();
    if (size.width() > MaxSize.width() || size.height() > MaxSize.height())
        reader.setScaledSize(size.scaled(MaxSize, Qt::KeepAspectRatio));
    return reader.read().convertToFormat(QImage::Format_RGB32);
}

struct Picture {
    QImage original;
    /// The picture in the size that was last requested. The lists could also scale the original while they paint it,
    /// but QPainter then skips most of its pixels, which looks worse.
    QPixmap scaled = {};
    QSize requestedSize = {};
};

struct Cache {
    QCache<QUuid, Picture> pictures{MaxCacheKilobytes};
    /// The thumbnails whose files are missing, each with the time of the latest attempt to read it.
    QHash<QUuid, qint64> missing;
    /// The thumbnails that must still be read, the latest request first.
    std::deque<QUuid> waiting;
    /// The thumbnails that the thread pool is reading now.
    QSet<QUuid> reading;
    Timer changedTimer{[] { Thumbnails::Changed(); }};

    static Cache& GetInstance() {
        // Never delete the cache. As a static object, it would be destroyed after the QApplication, but Qt doesn't
        // allow pixmaps that exist longer than the QApplication.
        static Cache& cache = *new Cache;
        return cache;
    }

    void StartReaders() {
        while (reading.size() < MaxReaders && !waiting.empty()) {
            const QUuid owner = waiting.front();
            waiting.pop_front();
            reading.insert(owner);
            Forget(ReadAndCacheAsync(owner));
        }
    }

    Task<> ReadAndCacheAsync(QUuid owner) {
        const QImage image = co_await OnPool([owner] { return ReadThumbnail(owner); });
        // If Invalidate was called meanwhile, it has removed the ID from `reading`. The image may then come from the
        // old file, so drop it.
        if (reading.remove(owner)) {
            if (image.isNull())
                missing.insert(owner, Clock::Current().MonotonicMs());
            else
                pictures.insert(owner, new Picture{image}, int(image.sizeInBytes() / 1024));
        }
        if (!changedTimer.IsActive())
            changedTimer.Start(30);
        StartReaders();
    }
};

} // namespace

QPixmap Thumbnails::Get(const QUuid& owner, QSize size) {
    auto& cache = Cache::GetInstance();
    if (auto* picture = cache.pictures.object(owner)) {
        if (std::exchange(picture->requestedSize, size) != size)
            picture->scaled =
                QPixmap::fromImage(picture->original.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation));
        return picture->scaled;
    }
    const auto missing = cache.missing.constFind(owner);
    if (missing != cache.missing.cend() && Clock::Current().MonotonicMs() - *missing < MissingRetryMs)
        return {};
    if (!cache.reading.contains(owner)) {
        std::erase(cache.waiting, owner);
        cache.waiting.push_front(owner);
        if (cache.waiting.size() > MaxWaitingCount)
            cache.waiting.pop_back();
        cache.StartReaders();
    }
    return {};
}

bool Thumbnails::IsMissing(const QUuid& owner) {
    const auto& cache = Cache::GetInstance();
    return cache.missing.contains(owner) && !cache.pictures.contains(owner);
}

void Thumbnails::Invalidate(const QUuid& owner) {
    auto& cache = Cache::GetInstance();
    cache.pictures.remove(owner);
    cache.missing.remove(owner);
    cache.reading.remove(owner);
    if (!cache.changedTimer.IsActive())
        cache.changedTimer.Start(30);
}

} // namespace Velmora

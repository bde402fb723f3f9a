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

constexpr QSize Largest(300, 300);
constexpr int KeptKilobytes = 256 * 1024;
constexpr int ReadersAtOnce = 3;
/// Rows that have scrolled by long ago need no picture any more.
constexpr size_t MostWaiting = 200;
/// How long a missing file is not looked for again.
constexpr qint64 MissingFor = 1000;

QImage Read(const QUuid& owner) {
    QImageReader reader(Img::GetFilePathForImage(ImgSize::Small, owner, ImgType::jpg));
    const QSize size = reader.size();
    if (size.width() > Largest.width() || size.height() > Largest.height())
        reader.setScaledSize(size.scaled(Largest, Qt::KeepAspectRatio));
    return reader.read().convertToFormat(QImage::Format_RGB32);
}

struct Picture {
    QImage whole;
    /// As it was last asked for. Scaling while painting would be quicker to write, but drops most of the pixels.
    QPixmap scaled = {};
    QSize room = {};
};

struct Cache {
    QCache<QUuid, Picture> pictures{KeptKilobytes};
    QHash<QUuid, qint64> missing;
    std::deque<QUuid> waiting;
    QSet<QUuid> reading;
    Timer tell{[] { Thumbnails::Changed(); }};

    static Cache& The() {
        // Never destroyed: no picture may outlive the application object, and none needs to be freed at the end.
        static Cache& cache = *new Cache;
        return cache;
    }

    void StartReaders() {
        while (reading.size() < ReadersAtOnce && !waiting.empty()) {
            const QUuid owner = waiting.front();
            waiting.pop_front();
            reading.insert(owner);
            Forget(ReadOne(owner));
        }
    }

    Task<> ReadOne(QUuid owner) {
        const QImage image = co_await OnPool([owner] { return Read(owner); });
        // Invalidated meanwhile: what was read may be the old file.
        if (reading.remove(owner)) {
            if (image.isNull())
                missing.insert(owner, Clock::Current().Elapsed());
            else
                pictures.insert(owner, new Picture{image}, int(image.sizeInBytes() / 1024));
        }
        if (!tell.IsActive())
            tell.Start(30);
        StartReaders();
    }
};

} // namespace

QPixmap Thumbnails::Get(const QUuid& owner, QSize room) {
    auto& cache = Cache::The();
    if (auto* picture = cache.pictures.object(owner)) {
        if (std::exchange(picture->room, room) != room)
            picture->scaled =
                QPixmap::fromImage(picture->whole.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation));
        return picture->scaled;
    }
    const auto missing = cache.missing.constFind(owner);
    if (missing != cache.missing.cend() && Clock::Current().Elapsed() - *missing < MissingFor)
        return {};
    if (!cache.reading.contains(owner)) {
        std::erase(cache.waiting, owner);
        cache.waiting.push_front(owner);
        if (cache.waiting.size() > MostWaiting)
            cache.waiting.pop_back();
        cache.StartReaders();
    }
    return {};
}

bool Thumbnails::IsMissing(const QUuid& owner) {
    const auto& cache = Cache::The();
    return cache.missing.contains(owner) && !cache.pictures.contains(owner);
}

void Thumbnails::Invalidate(const QUuid& owner) {
    auto& cache = Cache::The();
    cache.pictures.remove(owner);
    cache.missing.remove(owner);
    cache.reading.remove(owner);
    if (!cache.tell.IsActive())
        cache.tell.Start(30);
}

} // namespace Velmora

/*
 * Makes JPEG thumbnails from files and paints substitutes for assets without one. MakeFromFile
 * lets Qt read the file as a picture and hands what Qt can't read to ffmpeg, which takes it for a
 * video. A file that neither can read gives empty data. GetPlaceholder paints one of a few
 * landscapes and keeps the encoded result for the rest of the run.
 */
#include "StandIn/portal/Thumbnails.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>
#include <QProcess>

#include <cmath>
#include <map>
#include <mutex>

namespace Velmora::Thumbnails {

namespace {

QByteArray EncodeJpeg(const QImage& image) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "JPEG", 85);
    return buffer.data();
}

/// Returns a video's frame at a timecode such as 00:00:09:12, whose last part counts frames.
QByteArray ExtractFrame(const QString& path, int size, const QString& timecode) {
    QProcess ffmpeg;
    // For 00:00:09:12, ffmpeg seeks to 00:00:09, and then the filter drops frames until number 12,
    // counted from 0. Without a timecode both are 0, which gives the first frame. The comma is
    // escaped because it would otherwise end the filter.
    ffmpeg.start("ffmpeg", {"-v", "quiet", "-nostdin", "-ss", timecode.isEmpty() ? "0" : timecode.section(':', 0, 2),
                            "-f", "mov", "-i", path, "-frames:v", "1", "-vf",
                            QStringLiteral("select=gte(n\\,%1),scale=%2:%2:force_original_aspect_ratio=decrease")
                                .arg(timecode.section(':', 3).toInt())
                                .arg(size),
                            "-f", "mjpeg", "-"});
    return ffmpeg.waitForFinished() && ffmpeg.exitCode() == 0 ? ffmpeg.readAllStandardOutput() : QByteArray();
}

QImage PaintLandscape(int variant, int size) {
    QImage image(size, size * 2 / 3, QImage::Format_RGB32);
    const double width = image.width(), height = image.height();
    // Steps of 137 degrees give neighbouring variants very different hues: 0, 137, 274, 51.
    const int hue = variant * 137 % 360;
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    QLinearGradient sky(0, 0, 0, height * 0.7);
    sky.setStops({{0, QColor::fromHsl(hue, 110, 130)}, {1, QColor::fromHsl((hue + 40) % 360, 200, 220)}});
    painter.fillRect(image.rect(), sky);
    painter.setBrush(QColor(255, 250, 235));
    painter.drawEllipse(QPointF(width * (0.2 + variant % 5 * 0.15), height * 0.3), height * 0.07, height * 0.07);
    // Paint from back to front: each ridge lies lower, is darker and covers part of what is behind
    // it.
    for (int ridge = 0; ridge < 4; ++ridge) {
        QPolygonF outline{{width, height}, {0, height}};
        for (int step = 0; step <= 64; ++step) {
            const double x = step / 64.0, phase = variant + ridge * 2.1;
            const double y = 0.5 + ridge * 0.12 + 0.06 * std::sin(x * 6 + phase) + 0.02 * std::sin(x * 17 + phase * 3);
            outline << QPointF(x * width, y * height);
        }
        painter.setBrush(QColor::fromHsl(hue, 70, 150 - ridge * 35));
        painter.drawPolygon(outline);
    }
    return image;
}

} // namespace

QByteArray MakeFromFile(const QString& path, int size, const QString& posterTimecode) {
    QImageReader reader(path);
    if (!reader.canRead())
        return ExtractFrame(path, size, posterTimecode);
    reader.setAutoTransform(true);
    // Only shrink, never enlarge. At size 100, a picture of 10000 by 5 pixels would get a height
    // of 0, so keep at least 1 pixel.
    if (const QSize fullSize = reader.size(); fullSize.width() > size || fullSize.height() > size)
        reader.setScaledSize(fullSize.scaled(size, size, Qt::KeepAspectRatio).expandedTo({1, 1}));
    const QImage image = reader.read();
    return image.isNull() ? QByteArray() : EncodeJpeg(image);
}

// The numbers 1, 25 and 49 all give variant 1. The lock also covers the painting, so two threads
// never fill the same entry at once.
QByteArray GetPlaceholder(int number, int size) {
    static std::mutex mutex;
    static std::map<std::pair<int, int>, QByteArray> cache;
    const std::scoped_lock lock(mutex);
    const int variant = number % 24;
    QByteArray& picture = cache[{variant, size}];
    if (picture.isEmpty())
        picture = EncodeJpeg(PaintLandscape(variant, size));
    return picture;
}

} // namespace Velmora::Thumbnails

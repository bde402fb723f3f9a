#include "media/ImageFiles.h"

#include "media/Img.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "store/RootFiles.h"

#include <QBuffer>
#include <QColorSpace>
#include <QImageReader>
#include <QImageWriter>
#include <QtEndian>

#include <cmath>
#include <poppler/qt6/poppler-qt6.h>

namespace Velmora {

namespace {

constexpr int LargeEdge = 800;
constexpr int SmallEdge = 300;
constexpr int ReleaseEdge = 1600;
constexpr qint64 MinReleasePixels = 10'000;

/// Details of a JPEG file that Qt's decoder doesn't provide.
struct JpegDetails {
    bool IsJpeg = false;
    /// The number of colour channels. 0 for other files than JPEG.
    int Channels = 0;
    bool IsComplete = true;
    /// True if the EXIF block says that the colours are Adobe RGB. Cameras write this mark instead of a colour profile.
    bool IsAdobeRgb = false;
};

/// True if the EXIF block contains the interoperability index "R03", which means Adobe RGB. The block may be big-endian
/// or little-endian.
bool IsMarkedAdobeRgb(const QByteArray& exif) {
    return exif.contains(QByteArrayView("\1\0\2\0\4\0\0\0R03", 11))
           || exif.contains(QByteArrayView("\0\1\0\2\0\0\0\4R03", 11));
}

/// True if the marker at the end of a JPEG picture follows after the current position of the file. If it is missing,
/// the file is truncated.
bool HasEndMarker(QFile& file) {
    constexpr char EndMarker[] = "\xFF\xD9";
    const qint64 start = file.pos();
    // Check the end of the file first, because searching a whole photo takes long. But some programs and cameras add
    // other data after the picture.
    if (file.seek(std::max(start, file.size() - 2)) && file.read(2) == EndMarker)
        return true;
    file.seek(start);
    for (QByteArray data = file.read(1 << 20); data.size() > 1; data = data.last(1) + file.read(1 << 20))
        if (data.contains(EndMarker))
            return true;
    return false;
}

JpegDetails InspectJpeg(QFile& file) {
    JpegDetails details;
    if (file.read(2) == QByteArray("\xFF\xD8")) {
        details.IsJpeg = true;
        details.IsComplete = false;
        for (QByteArray head = file.read(4); head.size() == 4 && head[0] == '\xFF'; head = file.read(4)) {
            const int marker = quint8(head[1]);
            if (marker == 0xDA)
                break;
            // There may be any number of fill bytes before a marker. Skip them.
            if (marker == 0xFF) {
                file.seek(file.pos() - 3);
                continue;
            }
            const QByteArray segment = file.read(qFromBigEndian<quint16>(head.constData() + 2) - 2);
            const bool isFrame = marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
            if (isFrame && segment.size() > 5)
                details.Channels = segment[5];
            details.IsAdobeRgb |= marker == 0xE1 && IsMarkedAdobeRgb(segment);
        }
        details.IsComplete = HasEndMarker(file);
    }
    file.seek(0);
    return details;
}

/// The formats of pictures that the program reads. The content of the file decides, and not its extension: a file named
/// ".jpg" may be an SVG file, which could show other files from the user's disk.
constexpr QByteArrayView AllowedFormats[] = {"jpeg", "png", "tiff"};
/// The max size of a picture. Its pixels need 2 GB of memory. For some JPEG files, the decoder needs all of them, even
/// if only a small picture is requested.
constexpr qint64 MaxPixels = 512 << 20;

struct Picture {
    QImage Image;
    /// The size of the original in pixels, after it was rotated upright.
    QSize Size;
};

qint64 CountPixels(QSize size) {
    return qint64(size.width()) * size.height();
}

/// True if the picture has more than one page. Small pictures don't count, because scanners also store a thumbnail of
/// the first page.
bool HasSeveralPages(QImageReader& reader) {
    const int pictures = reader.imageCount();
    const qint64 first = CountPixels(reader.size());
    for (int i = 1; i < pictures && reader.jumpToImage(i); ++i)
        if (2 * CountPixels(reader.size()) > first)
            return true;
    reader.jumpToImage(0);
    return false;
}

/// Reads a picture and rotates it upright. If `targetEdge` isn't 0, a larger picture may be reduced until its long edge
/// has this length. Returns no picture if the file is damaged or has another format. Throws Exception if the picture is
/// too large or has several pages.
Picture ReadPicture(QFile& file, int targetEdge) {
    static const bool limitIsSet = (QImageReader::setAllocationLimit(2048), true);
    Q_UNUSED(limitIsSet);
    QImageReader reader(&file);
    if (std::ranges::count(AllowedFormats, reader.format()) == 0)
        return {};
    if (HasSeveralPages(reader))
        throw Exception(Env::rsc(Phrase::PictureHasSeveralPages));
    reader.setAutoTransform(true);
    const QSize storedSize = reader.size();
    if (CountPixels(storedSize) > MaxPixels)
        throw Exception(
            Env::rsc(Phrase::FileTooLarge, Img::GetMPAsString(CountPixels(storedSize)), Img::GetMPAsString(MaxPixels)));
    // Before Qt 6.8, a black-and-white scan loses its thin lines if it is reduced in this format. So read it in its
    // full size, and convert it to RGB below.
    const bool isBitmap = reader.imageFormat() == QImage::Format_Mono || reader.imageFormat() == QImage::Format_MonoLSB;
    // Let the decoder reduce the picture. This is much faster than decoding every detail.
    if (const int longEdge = std::max(storedSize.width(), storedSize.height());
        targetEdge > 0 && longEdge > targetEdge && !isBitmap)
        reader.setScaledSize(storedSize.scaled(targetEdge, targetEdge, Qt::KeepAspectRatio).expandedTo({1, 1}));
    QImage image = reader.read();
    if (isBitmap)
        image.convertTo(QImage::Format_RGB32);
    const bool isRotated = reader.transformation().testFlag(QImageIOHandler::TransformationRotate90);
    return {image, !storedSize.isValid() ? image.size() : isRotated ? storedSize.transposed() : storedSize};
}

/// Reads the first page of a PDF file, on white paper and with the contents of its form fields.
///
/// This function uses Poppler because Qt's own PDF module leaves out what was filled into a form. The package
/// `poppler-data` must be installed, too. Without it, Japanese and Chinese documents lose their text.
Picture ReadPdf(const QString& path) {
    const auto document = Poppler::Document::load(path);
    if (document && document->isLocked())
        throw Exception(Env::rsc(Phrase::PdfNeedsPassword));
    const auto page = document ? document->page(0) : nullptr;
    const QSizeF points = page ? page->pageSizeF() : QSizeF();
    if (points.isEmpty())
        return {};
    document->setRenderHint(Poppler::Document::Antialiasing);
    document->setRenderHint(Poppler::Document::TextAntialiasing);
    const QSize size(ReleaseEdge, std::clamp(int(ReleaseEdge * points.height() / points.width()), 1, 10 * ReleaseEdge));
    constexpr double PointsPerInch = 72;
    return {page->renderToImage(PointsPerInch * size.width() / points.width(),
                                PointsPerInch * size.height() / points.height(), 0, 0, size.width(), size.height()),
            size};
}

void SaveAsJpeg(QImage image, QSize size, const QString& path, int quality) {
    if (image.size() != size)
        image = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    if (image.colorSpace().isValid())
        image.convertToColorSpace(QColorSpace::SRgb);
    // Since version 6.8, Qt would save a picture with CMYK colours as a CMYK file. So convert it to RGB first.
    if (image.pixelFormat().colorModel() == QPixelFormat::CMYK)
        image.convertTo(QImage::Format_RGB32);
    QBuffer bytes;
    QImageWriter writer(&bytes, "jpeg");
    writer.setQuality(quality);
    if (!writer.write(image))
        throw Exception(writer.errorString());
    WriteFileAtomically(path, bytes.data());
}

/// Returns the size whose longer edge has this length. It may be larger than the original.
QSize ScaleToLongEdge(QSize size, int edge) {
    const int width = size.width() > size.height() ? edge : size.width() * edge / size.height();
    const int height = size.width() > size.height() ? size.height() * edge / size.width() : edge;
    return QSize(width, height).expandedTo({1, 1});
}

/// Returns the size that fits into a square with this edge. It is never larger than the original.
QSize ShrinkToBox(QSize size, int edge) {
    const double ratio = std::max({double(size.width()) / edge, double(size.height()) / edge, 1.0});
    return QSize(int(std::nearbyint(size.width() / ratio)), int(std::nearbyint(size.height() / ratio)))
        .expandedTo({1, 1});
}

QString GetUnsupportedColorFormat(const JpegDetails& details) {
    return details.Channels == 4   ? QStringLiteral("CMYK")
           : details.Channels == 1 ? QStringLiteral("Grayscale")
                                   : QString();
}

} // namespace

ImageFiles::Result ImageFiles::CreateAllFilesFromOrig(const QString& path, const QUuid& assetID,
                                                      PreviewOptions options) {
    Result result;
    try {
        QFile file(path);
        if (!file.open(QFile::ReadOnly))
            throw Exception(file.errorString());
        const JpegDetails details = InspectJpeg(file);
        if (options.CheckFormat && !details.IsJpeg)
            throw Exception(Env::rsc(Phrase::NotAJpegFile));
        if (!details.IsComplete)
            throw Exception(Env::rsc(Phrase::FileIncompleteOrBeingWritten));
        Picture picture = ReadPicture(file, options.MakeLarge ? LargeEdge : SmallEdge);
        if (picture.Image.isNull())
            throw Exception(Env::rsc(Phrase::InvalidFile));
        if (const QString colour = GetUnsupportedColorFormat(details); options.CheckFormat && !colour.isEmpty())
            throw Exception(Env::rsc(Phrase::ColorFormatNotSupported, colour));
        if (details.IsAdobeRgb && !picture.Image.colorSpace().isValid())
            picture.Image.setColorSpace(QColorSpace::AdobeRgb);
        result.Width = picture.Size.width();
        result.Height = picture.Size.height();
        if (CountPixels(picture.Size) < options.MinPixels)
            throw Exception(Env::rsc(Phrase::ImageTooSmall, Img::GetMPAsString(options.MinPixels)));
        if (options.MakeLarge)
            SaveAsJpeg(picture.Image, ScaleToLongEdge(picture.Size, LargeEdge),
                       Img::GetFilePathForImage(ImgSize::Large, assetID, ImgType::jpg), 75);
        SaveAsJpeg(picture.Image, ScaleToLongEdge(picture.Size, SmallEdge),
                   Img::GetFilePathForImage(ImgSize::Small, assetID, ImgType::jpg), 75);
    } catch (const std::exception&) {
        result.Error = GetMessage(std::current_exception());
    }
    return result;
}

Task<std::optional<ImageFiles::Result>> ImageFiles::ExtractVideoThumb(FFMpeg tool, QString path, QUuid assetID,
                                                                      std::optional<qint64> positionMs) {
    const QString frame = Img::GetFilePathForImage(ImgSize::Full, assetID, ImgType::jpg);
    try {
        const auto seconds = positionMs ? std::optional(double(*positionMs) / 1000) : std::nullopt;
        co_await tool.GetVideoThumbnail(path, frame, seconds);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::VideoThumbNotMade, std::current_exception(), path);
        co_return std::nullopt;
    }
    co_return co_await OnPool([frame, assetID] {
        const Result result = CreateAllFilesFromOrig(frame, assetID, {.CheckFormat = false});
        Img::DeleteIfExists(frame);
        return result;
    });
}

qint64 ImageFiles::CreateScaledReleaseFromOrig(const QString& path, const QUuid& releaseID, bool showPortrait) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return 0;
    const bool isPdf = Util::FilePathIsPDF(path);
    const auto pathFor = [&](ImgSize size) { return Img::GetFilePathForImage(size, releaseID, ImgType::jpg); };
    if (!isPdf && !InspectJpeg(file).IsComplete)
        throw Exception(Env::rsc(Phrase::FileIncompleteOrBeingWritten));
    const Picture page = isPdf ? ReadPdf(path) : ReadPicture(file, ReleaseEdge);
    const qint64 pixels = page.Image.isNull() ? 0 : CountPixels(page.Size);
    if (pixels < MinReleasePixels)
        return pixels;
    try {
        if (isPdf)
            Img::Copy(path, Img::GetFilePathForImage(ImgSize::Release, releaseID, ImgType::pdf));
        SaveAsJpeg(page.Image, isPdf ? page.Size : ShrinkToBox(page.Size, ReleaseEdge), pathFor(ImgSize::Release), 95);
        SaveAsJpeg(page.Image, ShrinkToBox(page.Size, LargeEdge), pathFor(ImgSize::Large), 95);
        const QSize size = page.Image.size();
        // Release forms have the portrait of the model at the upper right.
        const QRect portrait(size.width() * 65 / 100, size.height() / 10, size.width() / 4, size.height() / 4);
        SaveAsJpeg(showPortrait ? page.Image.copy(portrait) : page.Image, ShrinkToBox(page.Size, SmallEdge),
                   pathFor(ImgSize::Small), 95);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::ReleaseImageFailed, std::current_exception());
        throw;
    }
    return pixels;
}

std::vector<QRgb> ImageFiles::GetPixelsForImagePath(const QString& path) {
    QFile file(path);
    std::vector<QRgb> samples;
    if (!file.open(QFile::ReadOnly))
        return samples;
    const QImage image = ReadPicture(file, 0).Image.convertToFormat(QImage::Format_RGB32);
    const qsizetype pixels = qsizetype(image.width()) * image.height();
    samples.reserve(size_t(pixels / 3 + 1));
    for (qsizetype i = 0; i < pixels; i += 3)
        samples.push_back(
            reinterpret_cast<const QRgb*>(image.constScanLine(int(i / image.width())))[i % image.width()]);
    return samples;
}

} // namespace Velmora

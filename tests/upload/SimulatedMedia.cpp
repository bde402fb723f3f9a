#include "upload/SimulatedMedia.h"

#include "StandIn/portal/SimulatedObjectStorage.h"
#include "support/SampleUploads.h"

#include <QBuffer>
#include <QColorSpace>
#include <QImage>
#include <QtEndian>

#include <exiv2/exiv2.hpp>

namespace Velmora::SimulatedMedia {

namespace {

/// Stands before the label at the end of each file.
constexpr QByteArrayView LabelMark = "\nThis file shows ";

/// Changes the metadata of a JPEG file. The picture stays the same.
QByteArray EditJpeg(const QByteArray& file, const std::function<void(Exiv2::Image&)>& edit) {
    const auto image =
        Exiv2::ImageFactory::open(reinterpret_cast<const Exiv2::byte*>(file.data()), size_t(file.size()));
    image->readMetadata();
    edit(*image);
    image->writeMetadata();
    return {reinterpret_cast<const char*>(image->io().mmap()), qsizetype(image->io().size())};
}

/// Returns a blue picture in this color space.
QByteArray Paint(QColorSpace::NamedColorSpace colors) {
    QImage image(2000, 1500, QImage::Format_RGB32);
    image.fill(Qt::blue);
    image.setColorSpace(colors);
    QBuffer buffer;
    image.save(&buffer, "JPEG");
    return buffer.data();
}

/// Returns a JPEG file with another picture for each number. Some of them differ only in their color profiles.
QByteArray MakePicture(int number) {
    static const QByteArray pictures[] = {Paint(QColorSpace::SRgb), Paint(QColorSpace::AdobeRgb),
                                          Paint(QColorSpace::DisplayP3)};
    QByteArray picture = pictures[size_t(number) % std::size(pictures)];
    // This table of a JPEG file decides how bright the picture is. Changing it is much faster than painting.
    const qsizetype table = picture.indexOf("\xFF\xDB") + 5;
    picture[table] = char(1 + number / int(std::size(pictures)) % 255);
    return picture;
}

/// Returns a part of a video file. Each part begins with its length and its type.
QByteArray MakeBox(QByteArrayView type, const QByteArray& content) {
    QByteArray length(4, '\0');
    qToBigEndian(quint32(length.size() + type.size() + content.size()), length.data());
    return length + type.toByteArray() + content;
}

/// The first part of each video file.
QByteArray MakeFileTypeBox() {
    return MakeBox("ftyp", "qt  ");
}

} // namespace

QByteArray MakeFile(Format format, const QString& label, const Details& details) {
    static const QByteArray firstPart = SampleUploads::MakeRandomBytes(SimulatedObjectStorage::PartSize);
    const QByteArray end = (details.hasTwoParts ? firstPart : QByteArray()) + LabelMark.toByteArray() + label.toUtf8();
    switch (format) {
    case Format::Photo: {
        const QByteArray picture = MakePicture(label.section('-', -1).toInt());
        return (details.takenAt.isValid() ? SetTimeTaken(picture, details.takenAt) : picture) + details.texts + end;
    }
    case Format::Clip:
        return MakeFileTypeBox() + MakeBox("udta", details.texts) + MakeBox("mdat", end);
    default:
        return "%!PS-Adobe-3.0 EPSF-3.0\n" + details.texts + end;
    }
}

QString GetPictureLabel(const QByteArray& file) {
    const qsizetype mark = file.lastIndexOf(LabelMark);
    if (mark < 0)
        return file.isEmpty() ? "" : "?";
    return QString(file.mid(mark + LabelMark.size()));
}

QByteArray EditMetadata(const QByteArray& file, Format format, int number) {
    if (format == Format::Clip)
        return MakeFileTypeBox() + MakeBox("free", QByteArray::number(number)) + file.mid(MakeFileTypeBox().size());
    return EditJpeg(file, [number](Exiv2::Image& image) {
        if (number % 2)
            image.exifData()["Exif.Image.Rating"] = std::to_string(1 + number % 5);
        else
            image.iptcData()["Iptc.Application2.Keywords"] = "keyword " + std::to_string(number);
    });
}

QByteArray SetTimeTaken(const QByteArray& photo, const QDateTime& time) {
    return EditJpeg(photo, [time](Exiv2::Image& image) {
        image.exifData()["Exif.Photo.DateTimeOriginal"] = time.toString(u"yyyy:MM:dd HH:mm:ss").toStdString();
    });
}

} // namespace Velmora::SimulatedMedia

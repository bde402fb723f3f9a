/*
 * Keeps the bytes of a picture file without decoding them. Files and records both load through
 * LoadFromStream, so an override receives either.
 */
#include "media/VLImage.h"

#include <QBuffer>
#include <QFile>

namespace Velmora {

void VLImage::LoadFromStream(QIODevice& stream) {
    bytes_ = stream.readAll();
}

void VLImage::LoadFromFile(const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        throw Exception(path + ": " + file.errorString());
    LoadFromStream(file);
}

void VLImage::PersistData(BinaryWriter& to) const {
    // A loaded file without content passes this check and is stored with length 0.
    if (!bytes_)
        throw RecordException(QStringLiteral("There is no picture to store"));
    to.WriteInt32(qint32(bytes_->size()));
    to.WriteRawBytes(*bytes_);
}

void VLImage::UnpersistData(BinaryReader& from) {
    QByteArray bytes = from.ReadRawBytes(from.ReadCount(1)).toByteArray();
    QBuffer stream(&bytes);
    stream.open(QBuffer::ReadOnly);
    LoadFromStream(stream);
}

} // namespace Velmora

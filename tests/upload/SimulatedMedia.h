#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

/// Makes small photos, clips and drawings, and changes them as cameras and other programs do.
///
/// Each file ends with a label that stands for its picture, such as "p3-027". So two files with the same label differ
/// only in their metadata.
namespace Velmora::SimulatedMedia {

enum class Format { Photo, Clip, VectorFile };

/// What a new file contains besides its picture.
struct Details {
    /// When the photo was taken. Other files don't contain this time.
    QDateTime takenAt = {};
    /// An XMP packet with texts, which the portal reads. May be empty.
    QByteArray texts = {};
    /// True if the file is so long that an upload sends it in two parts.
    bool hasTwoParts = false;
};

/// Returns a file with the picture that belongs to this label.
QByteArray MakeFile(Format format, const QString& label, const Details& details);

/// Returns the label of a file. Empty if the file is empty, and "?" if the end of the file is missing.
QString GetPictureLabel(const QByteArray& file);

/// Returns the photo or clip with other metadata: a new rating, or a new keyword.
QByteArray EditMetadata(const QByteArray& file, Format format, int number);

/// Returns the photo with another time at which it was taken.
QByteArray SetTimeTaken(const QByteArray& photo, const QDateTime& time);

} // namespace Velmora::SimulatedMedia

#pragma once

#include <QByteArray>
#include <QHash>

namespace Velmora {

/// The tags of a video file. MP4 and QuickTime files have the same structure: nested blocks, which are called atoms.
struct QuickTimeTags {
    /// False if a part of the pictures and sound or their index is missing, for example because another program is
    /// still writing the file.
    bool IsComplete = true;
    /// The position of the frame that was chosen to represent the video, in milliseconds. 0 if there is none.
    qint64 PosterTime = 0;
    QString Title;
    QString Description;
    QString Keywords;
    /// The XMP packet. Empty if there is none.
    QByteArray Xmp;
    /// All tags with a title, a description or keywords, for the report to our backend. A file can have several titles,
    /// for example. The keys are the names of the tags in the file.
    QHash<QString, QString> Texts;
    /// True if the file has a text tag that isn't empty, even one that is neither title, description nor keywords.
    bool HasTexts = false;

    /// Reads the tags of a video file. Throws Exception if the file can't be opened. Damaged parts are left out.
    static QuickTimeTags Read(const QString& path);
};

} // namespace Velmora

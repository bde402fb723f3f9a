#pragma once

#include <QByteArray>
#include <QHash>

namespace Velmora {

/// What a video says about itself: MP4 and QuickTime files are built of the same atoms.
struct QuickTimeTags {
    /// Whether it has all of its pictures and sounds. A download or a copy that broke off may lack some.
    bool IsComplete = true;
    /// The milliseconds at which the picture stands that was chosen for the video. 0: none.
    qint64 PosterTime = 0;
    QString Title;
    QString Description;
    QString Keywords;
    /// The XMP packet, if there is one.
    QByteArray Xmp;
    /// The titles, descriptions and keywords by the names that the file gives them.
    QHash<QString, QString> Texts;
    /// True if the file has texts of any kind.
    bool HasTexts = false;

    /// Throws Exception when the file cannot be read. What makes no sense in it is left out.
    static QuickTimeTags Read(const QString& path);
};

} // namespace Velmora

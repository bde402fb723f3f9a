/*
 * Walks the atoms of a video to collect its texts, XMP packet and poster time, and judges whether
 * the file is complete. Read goes through the top level on the disk and loads only the index into
 * memory. Reader then descends through these bytes with ForEachAtom and gathers the results in
 * `tags`. The views passed along point into the loaded buffer, so values that are kept must be
 * copied.
 */
#include "media/QuickTimeTags.h"

#include "base/Exception.h"

#include <QFile>
#include <QtEndian>

namespace Velmora {

namespace {

// The size comes from the file, so this limits the memory that Read takes. The tags of a larger
// index are skipped, but the index still counts as present.
constexpr qint64 MaxMovieAtomSize = 64 << 20;

// Returns 0 if the bytes end too early, so callers needn't check the length first.
template <typename T>
T ReadNumber(QByteArrayView bytes, qsizetype offset) {
    return bytes.size() < offset + qsizetype(sizeof(T)) ? T() : qFromBigEndian<T>(bytes.data() + offset);
}

/// Calls `action` with the name and the content of each atom.
template <typename Action>
void ForEachAtom(QByteArrayView bytes, Action action) {
    while (bytes.size() >= 8) {
        const qint64 size = ReadNumber<quint32>(bytes, 0);
        // The size includes the 8 bytes of size and name: 20 means 12 bytes of content. A size of
        // 0 would repeat the same atom forever.
        if (size < 8 || size > bytes.size())
            return;
        action(bytes.sliced(4, 4), bytes.sliced(8, size - 8));
        bytes = bytes.sliced(size);
    }
}

class Reader {
public:
    QuickTimeTags tags;

    void ReadMovie(QByteArrayView movie) {
        ForEachAtom(movie, [&](QByteArrayView name, QByteArrayView body) {
            if (name == "mvhd")
                ReadHeader(body);
            else if (name == "udta")
                ReadUserData(body);
            else if (name == "meta")
                ReadMeta(body);
        });
    }

private:
    void ReadHeader(QByteArrayView header) {
        // In version 1 of this atom, times have 64 bits instead of 32. So the other values have other positions.
        const bool isLong = !header.isEmpty() && header[0] == 1;
        const qint64 timeScale = ReadNumber<quint32>(header, isLong ? 20 : 12);
        const qint64 poster = ReadNumber<qint32>(header, isLong ? 92 : 80);
        // With 600 units per second, a poster time of 1500 gives 2500 ms.
        if (timeScale > 0 && poster > 0)
            tags.PosterTime = poster * 1000 / timeScale;
    }

    void ReadUserData(QByteArrayView data) {
        ForEachAtom(data, [&](QByteArrayView name, QByteArrayView body) {
            // Atoms with © hold a 16-bit length, two more bytes and the text. The length is cut to
            // what the atom really contains.
            if (name == "meta")
                ReadMeta(body);
            else if (name == "XMP_")
                tags.Xmp = body.toByteArray();
            else if (name[0] == '\xA9' && body.size() >= 4)
                AddText(QString::fromLatin1(name),
                        body.sliced(4).first(std::min<qsizetype>(ReadNumber<quint16>(body, 0), body.size() - 4)));
        });
    }

    void ReadMeta(QByteArrayView meta) {
        // In MP4 files, this atom begins with a version number. Skip it.
        if (meta.size() >= 8 && meta.sliced(4, 4) != "hdlr")
            meta = meta.sliced(4);
        QStringList keys;
        ForEachAtom(meta, [&](QByteArrayView name, QByteArrayView body) {
            if (name == "keys" && body.size() > 8)
                ForEachAtom(body.sliced(8),
                            [&](QByteArrayView, QByteArrayView key) { keys << QString::fromUtf8(key); });
            if (name == "ilst")
                ForEachAtom(body, [&](QByteArrayView item, QByteArrayView value) {
                    // Items are numbered from 1, so item 2 takes the second key. A number without
                    // a key gives an empty name, which AddText doesn't store.
                    const QString key = keys.isEmpty() ? QString::fromLatin1(item)
                                                       : keys.value(qsizetype(ReadNumber<quint32>(item, 0)) - 1);
                    ForEachAtom(value, [&](QByteArrayView kind, QByteArrayView text) {
                        constexpr quint32 Utf8 = 1;
                        if (kind == "data" && text.size() > 8 && ReadNumber<quint32>(text, 0) == Utf8)
                            AddText(key, text.sliced(8));
                    });
                });
        });
    }

    void AddText(const QString& name, QByteArrayView utf8) {
        const QString text = QString::fromUtf8(utf8).trimmed();
        if (text.isEmpty())
            return;
        tags.HasTexts = true;
        // "a.b.title" becomes "title". Without a dot, lastIndexOf returns -1, and the whole name
        // remains.
        const QString key = name.mid(name.lastIndexOf('.') + 1);
        if (key == QStringLiteral("©nam") || key == "title" || key == "displayname")
            tags.Title = text;
        else if (key == QStringLiteral("©des") || key == "desc" || key == "description")
            tags.Description = text;
        else if (key == QStringLiteral("©key") || key == "keyw" || key == "keywords")
            tags.Keywords = text;
        else
            return;
        tags.Texts[name] = text;
    }
};

} // namespace

QuickTimeTags QuickTimeTags::Read(const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        throw Exception(file.errorString());
    Reader reader;
    // The atom "mdat" contains the pictures and sound, and "moov" their index. Many programs write the index last, so
    // it is missing until the file is finished.
    bool hasMedia = false, hasIndex = false;
    for (QByteArray head = file.read(16); head.size() >= 8; head = file.read(16)) {
        const qint64 start = file.pos() - head.size();
        const bool isLarge = ReadNumber<quint32>(head, 0) == 1;
        const qint64 headSize = isLarge ? 16 : 8;
        // If the first size is 1, the real one follows the name in 64 bits. If the file ends
        // before that, it reads as 0 and the loop ends.
        const qint64 size = isLarge ? ReadNumber<qint64>(head, 8) : ReadNumber<quint32>(head, 0);
        const bool isMedia = head.sliced(4, 4) == "mdat", isIndex = head.sliced(4, 4) == "moov";
        hasMedia |= isMedia;
        hasIndex |= isIndex;
        if (size < headSize)
            break;
        if (isIndex && size < MaxMovieAtomSize && file.seek(start + headSize))
            reader.ReadMovie(file.read(size - headSize));
        // Subtract here, because start + size could overflow. With 3000 bytes left, an atom of
        // 5000 is cut off, which matters only for the media and the index.
        if (size > file.size() - start) {
            reader.tags.IsComplete = !isMedia && !isIndex;
            break;
        }
        if (!file.seek(start + size))
            break;
    }
    if (hasMedia && !hasIndex)
        reader.tags.IsComplete = false;
    return reader.tags;
}

} // namespace Velmora

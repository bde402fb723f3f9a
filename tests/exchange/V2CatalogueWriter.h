/*
 * Builds the small version 2 data folder that a test then imports. Assets and releases are
 * serialised field by field into a buffer, wrapped by WriteRecord with the ID of their file kind,
 * and saved by Write; terms build that wrapping themselves, and pictures go through QImage
 * instead. All methods are static and share no state, so they can be called in any order. A failed
 * write fails the test but doesn't stop it.
 */
#pragma once

#include "exchange/V2Records.h"

#include <QDir>
#include <QImage>
#include <gtest/gtest.h>

namespace Velmora {

/// Writes files in the format of version 2 of the program.
class V2CatalogueWriter {
public:
    static void Write(const QString& path, const QByteArray& bytes) {
        // QFile::open doesn't create missing folders.
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size()) << path.toStdString();
    }

    static void WriteRecord(const QString& folder, qint32 id, qint32 fileID, const QByteArray& record) {
        BinaryWriter to;
        // The reader recognises the kind of a file by this value, not by its folder, so a test can
        // pass another `fileID` to get a mismatch.
        to.WriteInt32(PersistID::Make(fileID, 1, 0).value);
        to.WriteBytes(record);
        Write(QStringLiteral("%1/%2/%3.dat").arg(V2Files::DataPathAccountDbs(), folder).arg(id), to.Bytes());
    }

    static void WritePicture(const QString& path, QSize size, Qt::GlobalColor colour) {
        QDir().mkpath(QFileInfo(path).path());
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(colour);
        EXPECT_TRUE(picture.save(path));
    }

    /// `tags` contains the bytes of the asset's tags, including their length.
    static void WriteAsset(const V2Asset& old, const QByteArray& tags = QByteArray::fromHex("0400000000000000")) {
        // A list with a count of 0. WriteBytes puts the length 4 before it, which gives the same
        // eight bytes as the default `tags`.
        const QByteArray none(4, 0);
        BinaryWriter to;
        // The fields have no names in the file, so their order and widths must stay as they are.
        // Constants fill the places of values that `old` doesn't supply.
        to.WriteInt32(old.ID);
        to.WriteInt32(old.Status);
        to.WriteInt32(old.Flags);
        to.WriteString(old.Title);
        to.WriteString(old.Description);
        to.WriteInt32(0);
        to.WriteDateTime(DateTime(2010, 1, 1));
        to.WriteNullableDateTime({});
        to.WriteString(u"/old/picture.jpg");
        to.WriteInt32(0);
        // Raw, because `tags` brings its own length, which tests can falsify.
        to.WriteRawBytes(tags);
        to.WriteBytes(none);
        to.WriteInt32(old.FileType);
        to.WriteInt32(0);
        to.WriteNullableDateTime(old.ShootDate);
        to.WriteInt32(0);
        to.WriteBool(true);
        to.WriteNullableDateTime(old.UploadedAt);
        to.WriteDecimal(old.Royalty);
        to.WriteInt32(old.Views);
        to.WriteInt32(old.Downloads);
        to.WriteNullableDateTime({});
        to.WriteInt32(0);
        to.WriteDecimal({});
        to.WriteInt32(0);
        to.WriteInt32(0);
        to.WriteString(old.EditorialDescription);
        to.WriteNullableDateTime({});
        to.WriteString(old.CountryCode);
        to.WriteBytes(none);
        BinaryWriter releases;
        releases.WriteInt32(qint32(old.ReleaseIDs.size()));
        for (const qint32 id : old.ReleaseIDs) {
            // Each ID is preceded by its size in bytes. Two releases thus take 4 + 2 * 8 = 20
            // bytes.
            releases.WriteInt32(4);
            releases.WriteInt32(id);
        }
        to.WriteBytes(releases.Bytes());
        WriteRecord("Assets", old.ID, V2Asset::FileID, to.Bytes());
    }

    static void WriteRelease(qint32 id) {
        BinaryWriter to;
        for (const qint32 number : {id, 0, 0})
            to.WriteInt32(number);
        to.WriteString(u"Ada");
        to.WriteString(u"");
        to.WriteInt32(0);
        to.WriteDateTime(DateTime(2010, 1, 1));
        to.WriteNullableDateTime({});
        to.WriteString(u"/old/release.jpg");
        to.WriteInt32(0);
        to.WriteBytes(QByteArray(4, 0));
        to.WriteBytes(QByteArray(4, 0));
        to.WriteInt32(0);
        to.WriteNullableDateTime({});
        WriteRecord("Releases", id, V2Release::FileID, to.Bytes());
    }

    /// Writes a file with one term. Unless `isComplete` is true, its last bytes are missing.
    static void WriteTerms(bool isComplete = true) {
        BinaryWriter term, list, to;
        for (const char16_t* text : {u"sea", u""})
            term.WriteString(text);
        term.WriteInt32(0);
        term.WriteString(u"sea");
        list.WriteInt32(1);
        list.WriteBytes(term.Bytes());
        to.WriteInt32(PersistID::Make(V2Terms::FileID, 1, 0).value);
        to.WriteBytes(list.Bytes());
        // Cutting two bytes leaves only the "s" of the last "sea", while the lengths written
        // before still count the whole text.
        Write(V2Files::GetTermsPath(), to.Bytes().chopped(isComplete ? 0 : 2));
    }
};

} // namespace Velmora

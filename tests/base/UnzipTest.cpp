#include "base/Unzip.h"

#include "StandIn/SimulatedBlobStore.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace Velmora {

namespace {

class UnzipTest : public testing::Test {
protected:
    UnzipTest() { QDir(folder_.path()).mkdir("in"); }

    /// Unpacks an archive into the folder "in/out". Returns the message of the exception, or an empty text if there is
    /// none. Also checks that nothing was written to "in" beside that folder.
    QString UnpackAndGetError(const QByteArray& archive) {
        QFile file(folder_.filePath("a.zip"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(archive);
        file.close();
        QString error;
        try {
            Unzip(file.fileName(), folder_.filePath("in/out"));
        } catch (const Exception& e) {
            error = e.Message();
        }
        EXPECT_EQ(QDir(folder_.filePath("in")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot).size(),
                  QFile::exists(folder_.filePath("in/out")) ? 1 : 0)
            << "A file was written outside the folder";
        return error;
    }

    /// Returns a file or folder that was unpacked.
    QFileInfo GetUnpacked(const QString& name) const { return QFileInfo(folder_.filePath("in/out/" + name)); }

private:
    QTemporaryDir folder_;
};

} // namespace

TEST_F(UnzipTest, FilesAreUnpackedWithTheirFoldersAndContents) {
    const QByteArray large(1'000'000, 'x');
    EXPECT_EQ(UnpackAndGetError(MakeZip({{"large", large}, {"a/b/größe.txt", "12"}})), "");
    QFile unpacked(GetUnpacked("large").filePath());
    ASSERT_TRUE(unpacked.open(QIODevice::ReadOnly));
    EXPECT_EQ(unpacked.readAll(), large);
    EXPECT_EQ(GetUnpacked(QString::fromUtf8("a/b/größe.txt")).size(), 2);
}

TEST_F(UnzipTest, AnEmptyFolderIsUnpacked) {
    EXPECT_EQ(UnpackAndGetError(MakeZip({{"empty/"}})), "");
    EXPECT_TRUE(GetUnpacked("empty").isDir());
}

TEST_F(UnzipTest, OnlyProgramsAreExecutableAfterUnpacking) {
    // The archive stores the type and the permissions of a file, as Unix does.
    constexpr quint32 ExecutableFile = 0100755, OtherFile = 0100644;
    EXPECT_EQ(UnpackAndGetError(MakeZip({{"tool", "x", ExecutableFile}, {"text", "x", OtherFile}})), "");
    EXPECT_TRUE(GetUnpacked("tool").isExecutable());
    EXPECT_FALSE(GetUnpacked("text").isExecutable());
}

TEST_F(UnzipTest, AnArchiveThatWouldWriteOutsideTheFolderIsRefused) {
    // UnpackAndGetError also checks that no file was written there.
    for (const QByteArray name : {"../evil", "a/../../evil", "..\\evil", "/tmp/velmora-evil", "C:/evil"})
        EXPECT_TRUE(UnpackAndGetError(MakeZip({{name, "x"}}))
                        .endsWith(" has an entry that is not allowed: " + QString::fromUtf8(name).replace('\\', '/')))
            << name.constData();
}

TEST_F(UnzipTest, AnArchiveWithALinkOrAPipeIsRefused) {
    // The archive stores the type and the permissions of a file, as Unix does.
    constexpr quint32 Link = 0120777, Pipe = 0010644;
    EXPECT_TRUE(UnpackAndGetError(MakeZip({{"link", "/etc/passwd", Link}}))
                    .endsWith(" has an entry that is not allowed: link"));
    EXPECT_TRUE(UnpackAndGetError(MakeZip({{"pipe", "", Pipe}})).endsWith(" has an entry that is not allowed: pipe"));
}

TEST_F(UnzipTest, ADamagedArchiveIsRefused) {
    auto archive = MakeZip({{"text", QByteArray("Sea and sky. ").repeated(1'000)}});
    EXPECT_NE(UnpackAndGetError(archive.first(archive.size() / 2)), "") << "Half of the archive was accepted";
    constexpr qsizetype InsideCompressedText = 60;
    archive[InsideCompressedText] = char(archive[InsideCompressedText] ^ 0x55);
    EXPECT_NE(UnpackAndGetError(archive), "") << "A changed byte was accepted";
    EXPECT_NE(UnpackAndGetError("<html>"), "") << "A web page was accepted";
}

} // namespace Velmora

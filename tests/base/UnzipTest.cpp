#include "base/Unzip.h"

#include "StandIn/BlobStore.h"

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
    QString GetFailureMessage(const QByteArray& archive) {
        QFile file(folder_.filePath("a.zip"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(archive);
        file.close();
        QString failure;
        try {
            Unzip(file.fileName(), folder_.filePath("in/out"));
        } catch (const Exception& e) {
            failure = e.Message();
        }
        EXPECT_EQ(QDir(folder_.filePath("in")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot).size(),
                  QFile::exists(folder_.filePath("in/out")) ? 1 : 0)
            << "A file was written outside the folder";
        return failure;
    }

    QTemporaryDir folder_;
};

} // namespace

TEST_F(UnzipTest, FilesAndFoldersAreUnpackedWithTheirPermissions) {
    const QByteArray large(1'000'000, 'x');
    EXPECT_EQ(GetFailureMessage(MakeZip({{"tool", large, 0100755}, {"empty/"}, {"a/b/größe.txt", "12"}})), "");
    QFile tool(folder_.filePath("in/out/tool"));
    ASSERT_TRUE(tool.open(QIODevice::ReadOnly));
    EXPECT_EQ(tool.readAll(), large);
    EXPECT_TRUE(tool.permissions() & QFile::ExeOwner);
    EXPECT_TRUE(QFileInfo(folder_.filePath("in/out/empty")).isDir());
    const QFileInfo text(folder_.filePath(QString::fromUtf8("in/out/a/b/größe.txt")));
    EXPECT_EQ(text.size(), 2);
    EXPECT_FALSE(text.isExecutable());
}

TEST_F(UnzipTest, LinksAndEntriesOutsideTheFolderAreRefused) {
    // The numbers are Unix types with permissions: a link and a pipe.
    for (const auto& entry : {ZipEntry{"../evil", "x"}, ZipEntry{"a/../../evil", "x"}, ZipEntry{"..\\evil", "x"},
                              ZipEntry{"/tmp/velmora-evil", "x"}, ZipEntry{"C:/evil", "x"},
                              ZipEntry{"link", "/etc/passwd", 0120777}, ZipEntry{"pipe", "", 0010644}})
        EXPECT_TRUE(
            GetFailureMessage(MakeZip({entry}))
                .endsWith(" has an entry that is not allowed: " + QString::fromUtf8(entry.name).replace('\\', '/')))
            << entry.name.constData();
}

TEST_F(UnzipTest, ADamagedArchiveThrowsAnException) {
    auto archive = MakeZip({{"text", QByteArray("Sea and sky. ").repeated(1'000)}});
    EXPECT_NE(GetFailureMessage(archive.first(archive.size() / 2)), "") << "Half of the archive was accepted";
    constexpr qsizetype InsideCompressedText = 60;
    archive[InsideCompressedText] = char(archive[InsideCompressedText] ^ 0x55);
    EXPECT_NE(GetFailureMessage(archive), "") << "A changed byte was accepted";
    EXPECT_NE(GetFailureMessage("<html>"), "") << "A web page was accepted";
}

} // namespace Velmora

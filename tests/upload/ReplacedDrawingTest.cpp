#include "operations/Macro_AddAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "support/HungDrive.h"
#include "upload/UploadTest.h"

#include <QBuffer>
#include <QDir>
#include <QImage>

namespace Velmora {
namespace {

enum class Moment { BeforeUpload, AfterReview };

/// Tests the command Replace File with an illustration that has two files, old/elk.eps and old/elk.jpg. The user
/// chooses a new version of one file, and the program decides about the other one:
/// - If the user has exported the other file again, too, the program replaces both.
/// - If the other file is clearly up to date, it stays. For example, the user may have replaced it just before.
/// - If this isn't clear, the other file stays, but an alert says that it may not match the chosen one.
///
/// Each test runs twice: with a new illustration, and with one that the reviewers have sent back. After a review, the
/// program has no copies of the files any more.
class ReplacedDrawingTest : public UploadTest, public testing::WithParamInterface<Moment> {
protected:
    ReplacedDrawingTest() {
        Export({"old/elk.eps", "old/elk.jpg"}, 1);
        const auto batch = AddBatch("Elks", BatchType::Illustration);
        WaitFor(Macros::AddAssets().ImportAsync(batch, {GetTempPath("old/elk.eps"), GetTempPath("old/elk.jpg")}));
        elk_ = Dbs::Assets()[*batch->AssetIDs().begin()];
        FillInMetadata(elk_, "Elk");
        if (GetParam() == Moment::AfterReview) {
            Upload({elk_});
            GetPortal()->Review(elk_->KRTID(), Verdict::Revise);
            Sync();
            EXPECT_EQ(elk_->Status(), AssetStatus::Revise) << GetHistoryText();
        }
    }

    /// Writes this version of each file, as the user's drawing program does.
    void Export(const QStringList& files, int version) {
        for (const QString& file : files) {
            const QString path = GetTempPath(file);
            EXPECT_TRUE(QDir().mkpath(QFileInfo(path).path()));
            WriteFile(path, MakeFile(path.endsWith(".eps"), version));
        }
    }

    /// Writes a rating into the metadata of a JPEG file. Its picture stays the same.
    void Rate(const QString& jpegFile) {
        constexpr int JpegStartSize = 2;
        WriteFile(GetTempPath(jpegFile), ReadFile(GetTempPath(jpegFile)).insert(JpegStartSize, Rating));
    }

    /// Lets a file look as if it had been exported yesterday.
    void DateBack(const QString& path) {
        QFile file(GetTempPath(path));
        EXPECT_TRUE(file.open(QFile::ReadWrite)
                    && file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime));
    }

    /// Lets all attempts to read a file fail.
    void DamageFile(const QString& path) {
        ASSERT_TRUE(QFile::remove(GetTempPath(path)) && QFile::link("/proc/self/mem", GetTempPath(path)));
    }

    /// Returns the alert that this file was not replaced, and may not match the chosen one.
    QString AlertToCheck(const QString& otherFile) {
        return Env::rsc(Phrase::PartnerFileNotReplaced, GetTempPath(otherFile));
    }

    /// Chooses a new file for the illustration, and checks which alert appears.
    void ReplaceFileBy(const QString& chosenFile, const QString& expectedAlert) {
        SCOPED_TRACE("chosen: " + chosenFile.toStdString());
        Macros::ReImportAsset().Request(elk_->ID(), GetTempPath(chosenFile));
        EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
        EXPECT_EQ(std::exchange(Platform().alerts, {}).join('\n'), expectedAlert);
        if (expectedAlert != NoAlert)
            EXPECT_EQ(Platform().notes.last(), "File replaced with " + QFileInfo(chosenFile).fileName());
    }

    /// Exports version 2 of both files, and chooses first the vector file and then the JPEG file.
    void ReplaceBothOneByOne(const QString& vectorFile, const QString& jpegFile) {
        Export({vectorFile, jpegFile}, 2);
        ReplaceFileBy(vectorFile, AlertToCheck("old/elk.jpg"));
        ReplaceFileBy(jpegFile, NoAlert);
    }

    /// The Upload page names a newer JPEG file, but the user starts the upload nevertheless. Stores this consent like
    /// the upload.
    void AgreeToOldJpegFile() {
        const auto changes = FindChangedFiles({elk_});
        ASSERT_EQ(changes.size(), 1);
        elk_->SetAddedFileAndNotify({elk_->GetAddedFile(true), changes[0].File.PictureDigest}, true);
    }

    struct Versions {
        int vectorFile, jpegFile;
    };

    /// Uploads the illustration, and checks which versions of its files the agency gets.
    void ExpectAgencyGets(const Versions& expected) {
        Upload({elk_});
        EXPECT_EQ(GetVersionOnPortal(true), expected.vectorFile) << "the agency has another version of the vector file";
        EXPECT_EQ(GetVersionOnPortal(false), expected.jpegFile) << "the agency has another version of the JPEG file";
    }

    /// Checks which versions the illustration has in the catalogue.
    void ExpectIllustrationHas(const Versions& expected) {
        EXPECT_EQ(elk_->FileHash(), ComputeDigest(MakeFile(true, expected.vectorFile)));
        EXPECT_EQ(elk_->RasterHash(), ComputeDigest(MakeFile(false, expected.jpegFile)));
    }

    static inline const QString NoAlert = "";

    std::shared_ptr<Asset> elk_;

private:
    static QByteArray MakeFile(bool isVector, int version) {
        if (isVector)
            return "%!PS version " + QByteArray::number(version);
        QImage picture(2800 + 100 * version, 1900, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        QBuffer file;
        picture.save(&file, "JPEG");
        return file.data();
    }

    int GetVersionOnPortal(bool isVector) {
        const QByteArray content = GetFileOnPortal(*elk_, !isVector).replace(Rating, "");
        for (int version = 1; version < 10; ++version)
            if (content == MakeFile(isVector, version))
                return version;
        return 0;
    }

    /// A comment in a JPEG file. It follows the two bytes with which each JPEG file starts.
    static constexpr QByteArrayView Rating{"\xFF\xFE\0\7*****", 9};
};

INSTANTIATE_TEST_SUITE_P(, ReplacedDrawingTest, testing::Values(Moment::BeforeUpload, Moment::AfterReview),
                         [](const auto& info) {
                             return info.param == Moment::BeforeUpload ? "BeforeTheUpload" : "AfterAReview";
                         });

// The user exports both files again, and chooses one of them.

TEST_P(ReplacedDrawingTest, BothFilesAreReplacedIfBothWereExportedAgain) {
    Export({"old/elk.eps", "old/elk.jpg"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, BothFilesAreReplacedEvenIfTheirNamesDiffer) {
    Export({"old/elk.eps"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    Export({"old/elk_final.jpg"}, 2);
    ReplaceFileBy("old/elk_final.jpg", NoAlert);
    // Now the illustration has these two files.
    Export({"old/elk.eps", "old/elk_final.jpg"}, 3);
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 3});
}

TEST_P(ReplacedDrawingTest, ANewJpegFileWithAnotherNameBringsTheNewVectorFile) {
    Export({"old/elk.eps"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    Export({"old/elk.eps", "old/elk_final.jpg"}, 3);
    ReplaceFileBy("old/elk_final.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 3});
}

TEST_P(ReplacedDrawingTest, ANewJpegFileInAnotherFolderBringsTheNewVectorFile) {
    Export({"old/elk.eps"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    Export({"old/elk.eps"}, 3);
    Export({"new/elk.jpg"}, 3);
    ReplaceFileBy("new/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 3});
}

TEST_P(ReplacedDrawingTest, BothFilesAreReplacedIfTheUserHasCopiedTheOldOneToTheNewFolderBefore) {
    Export({"new/elk.eps"}, 2);
    Export({"new/elk.jpg"}, 1);
    ReplaceFileBy("new/elk.eps", NoAlert);
    Export({"new/elk.eps", "new/elk.jpg"}, 3);
    ReplaceFileBy("new/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 3});
}

// The user exports only one file again, and the other one is still up to date.

TEST_P(ReplacedDrawingTest, TheVectorFileStaysIfOnlyTheJpegFileIsExportedAgain) {
    Export({"old/elk.jpg"}, 2);
    ReplaceFileBy("old/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 1, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, TheJpegFileStaysIfOnlyTheVectorFileIsExportedAgainAndTheirNamesDiffer) {
    Export({"old/elk.eps"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    Export({"old/elk_final.jpg"}, 2);
    ReplaceFileBy("old/elk_final.jpg", NoAlert);
    Export({"old/elk.eps"}, 3);
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, AnOlderJpegFileWithAnotherExtensionIsIgnored) {
    Export({"old/elk.jpeg"}, 4);
    DateBack("old/elk.jpeg");
    Export({"old/elk.eps"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 1});
}

// The user has just replaced one file, and now replaces the other one. An old version of the first file may still be
// beside the chosen one, but the agency mustn't get it.

TEST_P(ReplacedDrawingTest, TheVectorFileThatTheUserHasJustReplacedIsNotReplacedByAnOldOne) {
    Export({"new/elk.eps"}, 2);
    ReplaceFileBy("new/elk.eps", AlertToCheck("old/elk.jpg"));
    Export({"old/elk.jpg"}, 2);
    ReplaceFileBy("old/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, TheJpegFileThatTheUserHasJustReplacedIsNotReplacedByAnOldOneWithANewRating) {
    Export({"new/elk.jpg"}, 2);
    ReplaceFileBy("new/elk.jpg", AlertToCheck("old/elk.eps"));
    Rate("old/elk.jpg");
    Export({"old/elk.eps"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, AfterANewVectorFileTheUserCanReplaceARatedJpegFileWithoutAnAlert) {
    Rate("old/elk.jpg");
    Export({"old/elk.eps"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    Export({"old/elk_final.jpg"}, 2);
    ReplaceFileBy("old/elk_final.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

// The program can't know whether the other file matches the chosen one. So this file stays, and an alert asks the user
// to check it.

TEST_P(ReplacedDrawingTest, AfterAnExportToANewFolderTheUserReplacesBothFilesOneByOne) {
    ReplaceBothOneByOne("new/elk.eps", "new/elk.jpg");
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, AfterAnExportUnderANewNameTheUserReplacesBothFilesOneByOne) {
    ReplaceBothOneByOne("old/moose.eps", "old/moose.jpg");
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, AfterAnExportWithANewExtensionTheUserReplacesBothFilesOneByOne) {
    ReplaceBothOneByOne("old/elk.eps", "old/elk.jpeg");
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, AnOldVectorFileIsNotTakenOnlyBecauseItIsBesideTheChosenJpegFile) {
    ReplaceBothOneByOne("new/elk.eps", "new/elk.jpg");
    Export({"old/elk.jpg"}, 3);
    ReplaceFileBy("old/elk.jpg", AlertToCheck("new/elk.eps"));
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 3});
}

TEST_P(ReplacedDrawingTest, AnOldJpegFileIsNotTakenOnlyBecauseItIsBesideTheChosenVectorFile) {
    ReplaceBothOneByOne("new/elk.eps", "new/elk.jpg");
    Export({"old/elk.eps"}, 3);
    ReplaceFileBy("old/elk.eps", AlertToCheck("new/elk.jpg"));
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, AfterBothFilesWereReplacedTheNextReplacementOfOneFileAsksAboutTheOther) {
    Export({"old/elk.eps", "old/elk.jpg"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    Export({"new/elk.jpg"}, 3);
    ReplaceFileBy("new/elk.jpg", AlertToCheck("old/elk.eps"));
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 3});
}

TEST_P(ReplacedDrawingTest, AfterTheAlertTheUserCanChooseTheOldJpegFileAgain) {
    Rate("old/elk.jpg");
    Export({"new/elk.eps"}, 2);
    ReplaceFileBy("new/elk.eps", AlertToCheck("old/elk.jpg"));
    ReplaceFileBy("old/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 1});
}

TEST_P(ReplacedDrawingTest, TheVectorFileIsReplacedEvenIfTheDriveWithTheJpegFileDoesNotRespond) {
    Export({"new/elk.eps"}, 2);
    const HungDrive drive(GetTempPath("old"));
    Macros::ReImportAsset().Request(elk_->ID(), GetTempPath("new/elk.eps"));
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    EXPECT_TRUE(RunUntil([&] {
        clock_.RunTimeouts();
        return !Macros::ReImportAsset().Running();
    })) << "the replacement still waits for the drive";
    EXPECT_EQ(elk_->FileOrigPath(), GetTempPath("new/elk.eps")) << GetHistoryText();
    EXPECT_EQ(Platform().alerts, QStringList(AlertToCheck("old/elk.jpg")));
}

TEST_P(ReplacedDrawingTest, TheVectorFileIsReplacedEvenIfTheJpegFileIsDamaged) {
    DamageFile("old/elk.jpg");
    Export({"old/elk.eps"}, 2);
    ReplaceFileBy("old/elk.eps", AlertToCheck("old/elk.jpg"));
    ExpectIllustrationHas({.vectorFile = 2, .jpegFile = 1});
}

TEST_P(ReplacedDrawingTest, TheVectorFileIsReplacedByOneInAnotherFolderEvenIfTheJpegFileIsDamaged) {
    DamageFile("old/elk.jpg");
    Export({"new/elk.eps"}, 2);
    ReplaceFileBy("new/elk.eps", AlertToCheck("old/elk.jpg"));
    ExpectIllustrationHas({.vectorFile = 2, .jpegFile = 1});
}

// The user has exported the JPEG file again, but has agreed to send the old one.

TEST_P(ReplacedDrawingTest, ANewVectorFileBringsANewJpegFileThatTheUserHasNotSentBefore) {
    Export({"old/elk.jpg"}, 2);
    AgreeToOldJpegFile();
    Export({"old/elk.eps"}, 2);
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, ANewVectorFileInAnotherFolderLeavesTheJpegFileThatTheUserHasAgreedTo) {
    Export({"old/elk.jpg"}, 2);
    AgreeToOldJpegFile();
    Export({"new/elk.eps"}, 2);
    ReplaceFileBy("new/elk.eps", AlertToCheck("old/elk.jpg"));
    ExpectIllustrationHas({.vectorFile = 2, .jpegFile = 1});
}

} // namespace
} // namespace Velmora

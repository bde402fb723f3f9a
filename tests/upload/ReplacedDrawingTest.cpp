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

/// Tests the command Replace File with an illustration that has two files, old/elk.eps and old/elk.jpg. Both begin with
/// version 1. The user chooses a new version of one file, and the program decides about the other one:
/// - If the user has exported the other file again, too, the program replaces both.
/// - If the other file is clearly up to date, it stays. For example, the user may have replaced it just before.
/// - If this isn't clear, the other file stays, but an alert says that it may not match the chosen one.
///
/// Each test runs twice: with a new illustration, and with one that the reviewers have sent back. After a review, the
/// program has no copies of the files any more.
class ReplacedDrawingTest : public UploadTest, public testing::WithParamInterface<Moment> {
protected:
    ReplacedDrawingTest() {
        ExportVersion(1, {"old/elk.eps", "old/elk.jpg"});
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
    void ExportVersion(int version, const QStringList& files) {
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
        ExportVersion(2, {vectorFile, jpegFile});
        ReplaceFileBy(vectorFile, AlertToCheck("old/elk.jpg"));
        ReplaceFileBy(jpegFile, NoAlert);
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
        EXPECT_EQ(elk_->FileHash(), ComputeDigest(MakeFile(true, expected.vectorFile)))
            << "the vector file is another version";
        EXPECT_EQ(elk_->RasterHash(), ComputeDigest(MakeFile(false, expected.jpegFile)))
            << "the JPEG file is another version";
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
    ExportVersion(2, {"old/elk.eps", "old/elk.jpg"});
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, BothFilesAreReplacedEvenIfTheirNamesDiffer) {
    ExportVersion(2, {"old/elk.eps"});
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExportVersion(2, {"old/elk_final.jpg"});
    ReplaceFileBy("old/elk_final.jpg", NoAlert);
    // Now the illustration has these two files. If the user chooses one of them, the program also replaces the other.
    ExportVersion(3, {"old/elk.eps", "old/elk_final.jpg"});
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 3});
}

TEST_P(ReplacedDrawingTest, AfterTheUserHasCopiedTheJpegFileToTheNewFolderBothFilesCanBeExportedThere) {
    ExportVersion(2, {"new/elk.eps"});
    ExportVersion(1, {"new/elk.jpg"});
    ReplaceFileBy("new/elk.eps", NoAlert);
    // Now the illustration has the two files in the new folder.
    ExportVersion(3, {"new/elk.eps", "new/elk.jpg"});
    ReplaceFileBy("new/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 3});
}

// The user exports only one file again, and the other one is still up to date.

TEST_P(ReplacedDrawingTest, TheVectorFileStaysIfOnlyTheJpegFileIsExportedAgain) {
    ExportVersion(2, {"old/elk.jpg"});
    ReplaceFileBy("old/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 1, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, TheJpegFileStaysIfOnlyTheVectorFileIsExportedAgainAndTheirNamesDiffer) {
    ExportVersion(2, {"old/elk.eps"});
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExportVersion(2, {"old/elk_final.jpg"});
    ReplaceFileBy("old/elk_final.jpg", NoAlert);
    ExportVersion(3, {"old/elk.eps"});
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, AnOlderJpegFileWithAnotherExtensionIsIgnored) {
    ExportVersion(0, {"old/elk.jpeg"});
    DateBack("old/elk.jpeg");
    ExportVersion(2, {"old/elk.eps"});
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 1});
}

// The user has just replaced one file, and now replaces the other one. An old version of the first file may still be
// beside the chosen one, but the agency mustn't get it.

TEST_P(ReplacedDrawingTest, TheVectorFileThatTheUserHasJustReplacedIsNotReplacedByAnOldOne) {
    ExportVersion(2, {"new/elk.eps"});
    ReplaceFileBy("new/elk.eps", AlertToCheck("old/elk.jpg"));
    // Version 1 of the vector file is beside this JPEG file.
    ExportVersion(2, {"old/elk.jpg"});
    ReplaceFileBy("old/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, TheJpegFileThatTheUserHasJustReplacedIsNotReplacedByAnOldOneWithANewRating) {
    ExportVersion(2, {"new/elk.jpg"});
    ReplaceFileBy("new/elk.jpg", AlertToCheck("old/elk.eps"));
    // Version 1 of the JPEG file, now with a rating, is beside this vector file.
    Rate("old/elk.jpg");
    ExportVersion(2, {"old/elk.eps"});
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, AfterANewVectorFileTheUserCanReplaceARatedJpegFileWithoutAnAlert) {
    Rate("old/elk.jpg");
    ExportVersion(2, {"old/elk.eps"});
    // The program now reads the JPEG file again, too, because of its rating. But its picture is still the old one. So
    // when the user replaces it, too, this completes version 2, and no alert may ask about the vector file.
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExportVersion(2, {"old/elk_final.jpg"});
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

TEST_P(ReplacedDrawingTest, AVersionBetweenTheOldAndTheNewOneIsNotTaken) {
    ExportVersion(2, {"old/elk.eps", "old/elk.jpg"});
    ExportVersion(3, {"new/eps/elk.eps", "new/jpg/elk.jpg"});
    // The program could take old/elk.jpg for the new JPEG file, but this is only version 2.
    ReplaceFileBy("new/eps/elk.eps", AlertToCheck("old/elk.jpg"));
    ReplaceFileBy("new/jpg/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 3});
}

TEST_P(ReplacedDrawingTest, AVersionBetweenTheOldAndTheNewOneIsNotTakenEvenIfTheUserHasReplacedTheVectorFileBefore) {
    ExportVersion(2, {"old/elk.eps"});
    ReplaceFileBy("old/elk.eps", NoAlert);
    // The folder "old" now has a newer vector file than the illustration, but not the newest one.
    ExportVersion(3, {"old/elk.eps", "old/elk.jpg"});
    ExportVersion(4, {"new/eps/elk.eps", "new/jpg/elk.jpg"});
    ReplaceFileBy("new/jpg/elk.jpg", AlertToCheck("old/elk.eps"));
    ReplaceFileBy("new/eps/elk.eps", NoAlert);
    ExpectAgencyGets({.vectorFile = 4, .jpegFile = 4});
}

TEST_P(ReplacedDrawingTest, AnOldVectorFileIsNotTakenOnlyBecauseItIsBesideTheChosenJpegFile) {
    ReplaceBothOneByOne("new/elk.eps", "new/elk.jpg");
    // Version 1 of the vector file is beside this JPEG file.
    ExportVersion(3, {"old/elk.jpg"});
    ReplaceFileBy("old/elk.jpg", AlertToCheck("new/elk.eps"));
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 3});
}

TEST_P(ReplacedDrawingTest, AnOldJpegFileIsNotTakenOnlyBecauseItIsBesideTheChosenVectorFile) {
    ReplaceBothOneByOne("new/elk.eps", "new/elk.jpg");
    // Version 1 of the JPEG file is beside this vector file.
    ExportVersion(3, {"old/elk.eps"});
    ReplaceFileBy("old/elk.eps", AlertToCheck("new/elk.jpg"));
    ExpectAgencyGets({.vectorFile = 3, .jpegFile = 2});
}

TEST_P(ReplacedDrawingTest, AfterBothFilesWereReplacedTheNextReplacementOfOneFileAsksAboutTheOther) {
    ExportVersion(2, {"old/elk.eps", "old/elk.jpg"});
    ReplaceFileBy("old/elk.eps", NoAlert);
    ExportVersion(3, {"new/elk.jpg"});
    ReplaceFileBy("new/elk.jpg", AlertToCheck("old/elk.eps"));
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 3});
}

TEST_P(ReplacedDrawingTest, AfterTheAlertTheUserCanConfirmTheOldJpegFileByChoosingItAgain) {
    Rate("old/elk.jpg");
    ExportVersion(2, {"new/elk.eps"});
    ReplaceFileBy("new/elk.eps", AlertToCheck("old/elk.jpg"));
    ReplaceFileBy("old/elk.jpg", NoAlert);
    ExpectAgencyGets({.vectorFile = 2, .jpegFile = 1});
}

TEST_P(ReplacedDrawingTest, TheVectorFileIsReplacedEvenIfTheDriveWithTheJpegFileDoesNotRespond) {
    ExportVersion(2, {"new/elk.eps"});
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
    ExportVersion(2, {"old/elk.eps"});
    ReplaceFileBy("old/elk.eps", AlertToCheck("old/elk.jpg"));
    ExpectIllustrationHas({.vectorFile = 2, .jpegFile = 1});
}

TEST_P(ReplacedDrawingTest, TheVectorFileIsReplacedByOneInAnotherFolderEvenIfTheJpegFileIsDamaged) {
    DamageFile("old/elk.jpg");
    ExportVersion(2, {"new/elk.eps"});
    // The program can't tell whether the damaged file belongs to version 2. So it keeps what it knows of version 1.
    ReplaceFileBy("new/elk.eps", AlertToCheck("old/elk.jpg"));
    ExpectIllustrationHas({.vectorFile = 2, .jpegFile = 1});
}

} // namespace
} // namespace Velmora

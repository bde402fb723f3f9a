#include "operations/IllustrationPartner.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

/// An illustration has the files old/lynx.eps and old/lynx.jpg. The user chooses a new vector file, and the program
/// decides about the JPEG file:
/// - If the user has exported the JPEG file again, too, the illustration gets this new version.
/// - If the current JPEG file surely matches the new vector file, it stays.
/// - Otherwise it also stays, but the user is asked to check it.
struct Case {
    struct JpegFile {
        const char* path;
        /// The name of the picture in the file. The illustration has the picture "current". "current, rated" is the
        /// same picture with other metadata.
        QByteArray content;
        /// The illustration's JPEG file was saved at 12:00.
        int savedAtHour;
    };

    const char* label = "";
    const char* newVectorFile = "old/lynx.eps";
    /// The JPEG files that the program finds when the user chooses the new vector file.
    std::vector<JpegFile> jpegFiles = {};
    /// True if the user has replaced the JPEG file just before. Until then, the illustration had the picture
    /// "previous".
    bool wasJpegFileJustReplaced = false;
};

PartnerDecision DecideOnJpegFile(const Case& c) {
    PartnerFacts facts;
    facts.currentPath = "old/lynx.jpg";
    facts.addedPartner = {.Digest = "current", .PictureDigest = "current"};
    facts.isCurrentInPlace = c.newVectorFile == QStringLiteral("old/lynx.eps");
    if (c.wasJpegFileJustReplaced)
        facts.replacedDigests = {"previous"};
    for (const auto& [path, content, savedAtHour] : c.jpegFiles)
        facts.files.push_back({path,
                               {.Digest = content, .PictureDigest = content.split(',').first()},
                               QDateTime({2026, 5, 31}, {savedAtHour, 0})});
    return DecideWhatBecomesOfPartner(facts);
}

TEST(IllustrationPartner, AJpegFileThatTheUserHasExportedAgainReplacesTheOldOne) {
    const Case cases[] = {
        {.label = "both files were exported again", .jpegFiles = {{"old/lynx.jpg", "new", 13}}},
        {.label = "the new JPEG file has an old time, because it was unzipped",
         .jpegFiles = {{"old/lynx.jpg", "new", 9}}},
        {.label = "the JPEG file was exported once more after the user had replaced it",
         .jpegFiles = {{"old/lynx.jpg", "new", 13}},
         .wasJpegFileJustReplaced = true},
    };

    for (const Case& c : cases) {
        const PartnerDecision decision = DecideOnJpegFile(c);
        EXPECT_EQ(decision.action, PartnerAction::Take) << c.label;
        EXPECT_EQ(decision.fileToRead, "old/lynx.jpg") << c.label;
    }
}

TEST(IllustrationPartner, TheJpegFileStaysIfOnlyTheVectorFileHasChanged) {
    const Case cases[] = {
        {.label = "there is no other JPEG file", .jpegFiles = {{"old/lynx.jpg", "current", 12}}},
        {.label = "the folder has an older JPEG file with another extension",
         .jpegFiles = {{"old/lynx.jpeg", "older", 11}, {"old/lynx.jpg", "current", 12}}},
        {.label = "the folder has a copy of the JPEG file with another extension",
         .jpegFiles = {{"old/lynx.jpeg", "current", 13}, {"old/lynx.jpg", "current", 12}}},
    };

    for (const Case& c : cases) {
        const PartnerDecision decision = DecideOnJpegFile(c);
        EXPECT_EQ(decision.action, PartnerAction::Keep) << c.label;
        EXPECT_EQ(decision.fileToRead, "") << c.label << ": the program reads a file that it knows already";
    }
}

TEST(IllustrationPartner, AJpegFileThatTheUserHasJustChosenStays) {
    // The user replaces both files, first the JPEG file and then the vector file. The previous JPEG file may still be
    // beside the new vector file.
    const Case cases[] = {
        {.label = "the previous JPEG file has another extension",
         .jpegFiles = {{"old/lynx.jpg", "current", 12}, {"old/lynx.jpeg", "previous", 13}}},
        {.label = "the vector file comes from a folder without a JPEG file",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"old/lynx.jpg", "current", 12}}},
        {.label = "the vector file comes from the folder of the previous JPEG file",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"new/lynx.jpg", "previous", 13}, {"old/lynx.jpg", "current", 12}}},
        {.label = "the previous JPEG file has got other metadata",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"new/lynx.jpg", "previous, rated", 13}, {"old/lynx.jpg", "current", 12}}},
    };

    for (Case c : cases) {
        c.wasJpegFileJustReplaced = true;
        const PartnerDecision decision = DecideOnJpegFile(c);
        EXPECT_EQ(decision.action, PartnerAction::Keep) << c.label;
        EXPECT_EQ(decision.fileToRead, "") << c.label << ": the program reads a file that it knows already";
    }
}

TEST(IllustrationPartner, AJpegFileWithNewMetadataIsReadAgain) {
    const auto decision = DecideOnJpegFile({.jpegFiles = {{"old/lynx.jpg", "current, rated", 13}}});
    EXPECT_EQ(decision.action, PartnerAction::Keep);
    EXPECT_EQ(decision.fileToRead, "old/lynx.jpg");
}

TEST(IllustrationPartner, IfTheUserHasCopiedTheJpegFileToTheNewFolderTheIllustrationGetsThisCopy) {
    // The user may export both files to the new folder from now on.
    const auto decision =
        DecideOnJpegFile({.newVectorFile = "new/lynx.eps",
                          .jpegFiles = {{"new/lynx.jpg", "current", 12}, {"old/lynx.jpg", "current", 12}}});
    EXPECT_EQ(decision.action, PartnerAction::Keep);
    EXPECT_EQ(decision.fileToRead, "new/lynx.jpg");
}

TEST(IllustrationPartner, TheUserIsAskedIfTheJpegFileMayNotMatchTheNewVectorFile) {
    const Case cases[] = {
        {.label = "the JPEG file can't be read, so it may have been exported again",
         .jpegFiles = {{"old/lynx.jpg", "", 12}}},
        {.label = "the JPEG file is missing, so it may have been exported to another folder", .jpegFiles = {}},
        {.label = "a newer JPEG file has another extension",
         .jpegFiles = {{"old/lynx.jpg", "current", 12}, {"old/lynx.jpeg", "new", 13}}},
        {.label = "the JPEG file was exported again, and then once more with another extension",
         .jpegFiles = {{"old/lynx.jpg", "new", 13}, {"old/lynx.jpeg", "newer", 14}}},
        {.label = "the vector file comes from a folder without a JPEG file",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"old/lynx.jpg", "current", 12}}},
        {.label = "the vector file comes from a folder without a JPEG file, and the current JPEG file was rated",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"old/lynx.jpg", "current, rated", 13}}},
        {.label = "the vector file comes from a folder with another JPEG file, which may be an old version",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"new/lynx.jpg", "other", 13}, {"old/lynx.jpg", "current", 12}}},
        {.label = "the vector file is beside another JPEG file, and the user has just replaced the current one",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"new/lynx.jpg", "other", 13}, {"old/lynx.jpg", "current", 12}},
         .wasJpegFileJustReplaced = true},
        {.label = "the vector file is beside another JPEG file, and the current one was exported again",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"new/lynx.jpg", "other", 9}, {"old/lynx.jpg", "new", 13}}},
        {.label = "the JPEG file was exported again, but the vector file is in another folder, so it may be newer",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"old/lynx.jpg", "new", 13}}},
        {.label = "the JPEG file was replaced and then exported again, but the vector file is in another folder",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"old/lynx.jpg", "new", 13}},
         .wasJpegFileJustReplaced = true},
        {.label = "the JPEG file was exported again, but the vector file is beside a copy of its old version",
         .newVectorFile = "new/lynx.eps",
         .jpegFiles = {{"new/lynx.jpg", "current", 12}, {"old/lynx.jpg", "new", 13}}},
        {.label = "both files were exported under a new name, and have old times because they were unzipped",
         .newVectorFile = "old/lynx_final.eps",
         .jpegFiles = {{"old/lynx_final.jpg", "new", 9}, {"old/lynx.jpg", "current", 12}}},
    };

    for (const Case& c : cases)
        EXPECT_EQ(DecideOnJpegFile(c).action, PartnerAction::Ask) << c.label;
}

} // namespace

} // namespace Velmora

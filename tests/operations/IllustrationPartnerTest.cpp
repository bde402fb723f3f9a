#include "operations/IllustrationPartner.h"

#include <gtest/gtest.h>

#include <map>

namespace Velmora {

namespace {

/// Returns a text such as "take old/lynx.jpg", or only "keep" or "ask" if the program needn't read a file.
std::string Describe(const PartnerDecision& decision) {
    static const std::map<PartnerAction, const char*> names{
        {PartnerAction::Keep, "keep"}, {PartnerAction::Ask, "ask"}, {PartnerAction::Take, "take"}};
    return (names.at(decision.action) + (' ' + decision.fileToRead)).trimmed().toStdString();
}

TEST(IllustrationPartner, TheOtherFileOfAnIllustrationIsReplacedOnlyIfItIsCertainlyTheNewVersion) {
    // The user replaces the vector file of an illustration, old/lynx.eps. Its JPEG file, old/lynx.jpg, was saved at
    // 12:00. Each case lists the JPEG files that the program finds then.
    struct JpegFile {
        const char* path;
        /// "current, rated" is the same picture as "current", but with other metadata.
        QByteArray content;
        int hour;
    };

    const struct {
        const char* label;
        std::vector<JpegFile> jpegFiles;
        /// The contents of the JPEG files that the user has replaced just before.
        QList<QByteArray> replaced = {};
        /// False if the new vector file has another name or folder than old/lynx.jpg.
        bool isInPlace = true;
        const char* expected;
    } cases[] = {
        {.label = "only the vector file has changed",
         .jpegFiles = {{"old/lynx.jpg", "current", 12}},
         .expected = "keep"},
        {.label = "both files were exported again",
         .jpegFiles = {{"old/lynx.jpg", "new", 13}},
         .expected = "take old/lynx.jpg"},
        {.label = "the new JPEG file keeps an old time, because it was unzipped",
         .jpegFiles = {{"old/lynx.jpg", "new", 9}},
         .expected = "take old/lynx.jpg"},
        {.label = "the JPEG file can't be read, so it may have been exported again",
         .jpegFiles = {{"old/lynx.jpg", "", 12}},
         .expected = "ask"},
        {.label = "the vector file has changed, and the metadata of the JPEG file",
         .jpegFiles = {{"old/lynx.jpg", "current, rated", 13}},
         .expected = "keep old/lynx.jpg"},
        {.label = "the JPEG file was exported again under another extension",
         .jpegFiles = {{"old/lynx.jpg", "current", 12}, {"old/lynx.jpeg", "new", 13}},
         .expected = "ask"},
        {.label = "both JPEG files have changed, and the one with the other extension is newer",
         .jpegFiles = {{"old/lynx.jpg", "new", 13}, {"old/lynx.jpeg", "newer", 14}},
         .expected = "ask"},
        {.label = "the JPEG file with the other extension is older",
         .jpegFiles = {{"old/lynx.jpeg", "older", 11}, {"old/lynx.jpg", "current", 12}},
         .expected = "keep"},
        {.label = "the JPEG file with the other extension is a copy",
         .jpegFiles = {{"old/lynx.jpeg", "current", 13}, {"old/lynx.jpg", "current", 12}},
         .expected = "keep"},
        {.label = "the user has just replaced the JPEG file with the other extension",
         .jpegFiles = {{"old/lynx.jpg", "current", 12}, {"old/lynx.jpeg", "replaced", 13}},
         .replaced = {"replaced"},
         .expected = "keep"},
        {.label = "the new folder has no JPEG file",
         .jpegFiles = {{"old/lynx.jpg", "current", 12}},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the new folder has no JPEG file, and the metadata of the current one have changed",
         .jpegFiles = {{"old/lynx.jpg", "current, rated", 13}},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the new folder has no JPEG file, but the user has just replaced the JPEG file",
         .jpegFiles = {{"old/lynx.jpg", "current", 12}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "keep"},
        {.label = "the new folder has a copy of the JPEG file",
         .jpegFiles = {{"new/lynx.jpg", "current", 12}, {"old/lynx.jpg", "current", 12}},
         .isInPlace = false,
         .expected = "keep new/lynx.jpg"},
        {.label = "the new folder has another JPEG file, which may be an old version",
         .jpegFiles = {{"new/lynx.jpg", "other", 13}, {"old/lynx.jpg", "current", 12}},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the new folder has the JPEG file that the user has just replaced",
         .jpegFiles = {{"new/lynx.jpg", "replaced", 13}, {"old/lynx.jpg", "current", 12}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "keep"},
        {.label = "the new folder has the JPEG file that the user has just replaced, with other metadata",
         .jpegFiles = {{"new/lynx.jpg", "replaced, rated", 13}, {"old/lynx.jpg", "current", 12}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "keep"},
        {.label = "the user has just replaced the JPEG file, but the new folder has yet another one",
         .jpegFiles = {{"new/lynx.jpg", "other", 13}, {"old/lynx.jpg", "current", 12}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the new folder has no JPEG file, but the current one was exported again",
         .jpegFiles = {{"old/lynx.jpg", "new", 13}},
         .isInPlace = false,
         .expected = "take old/lynx.jpg"},
        {.label = "the new folder has no JPEG file, and the one that the user has just replaced was exported again",
         .jpegFiles = {{"old/lynx.jpg", "new", 13}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "take old/lynx.jpg"},
        {.label = "both files were exported under a new name and keep old times, because they were unzipped",
         .jpegFiles = {{"old/lynx_final.jpg", "new", 9}, {"old/lynx.jpg", "current", 12}},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the current JPEG file is missing, so it may have been exported to another place",
         .jpegFiles = {},
         .expected = "ask"},
        {.label = "the current JPEG file was exported again, but the new folder has another one",
         .jpegFiles = {{"new/lynx.jpg", "other", 9}, {"old/lynx.jpg", "new", 13}},
         .isInPlace = false,
         .expected = "ask"},
    };

    for (const auto& test : cases) {
        PartnerFacts facts{.currentPath = "old/lynx.jpg",
                           .addedPartner = {.Digest = "current", .PictureDigest = "current"},
                           .replacedDigests = test.replaced,
                           .isCurrentInPlace = test.isInPlace};
        for (const auto& [path, content, hour] : test.jpegFiles)
            facts.files.push_back({path,
                                   {.Digest = content, .PictureDigest = content.split(',').first()},
                                   QDateTime({2026, 5, 31}, {hour, 0})});
        EXPECT_EQ(Describe(DecideWhatBecomesOfPartner(facts)), test.expected) << test.label;
    }
}

} // namespace

} // namespace Velmora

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
    // The illustration has the files old/lynx.eps and old/lynx.jpg, which was saved at 12:00. The user replaces the
    // vector file. These pictures may belong to the new one.
    struct Picture {
        const char* path;
        /// "current, rated" is the same picture as "current", but with other metadata.
        QByteArray content;
        int hour;
    };

    const struct {
        const char* label;
        std::vector<Picture> pictures;
        /// The contents of the pictures that the user has replaced just before.
        QList<QByteArray> replaced = {};
        /// False if the new vector file has another name or folder than old/lynx.jpg.
        bool isInPlace = true;
        const char* expected;
    } cases[] = {
        {.label = "only the vector file has changed",
         .pictures = {{"old/lynx.jpg", "current", 12}},
         .expected = "keep"},
        {.label = "both files were exported again",
         .pictures = {{"old/lynx.jpg", "new", 13}},
         .expected = "take old/lynx.jpg"},
        {.label = "the new picture keeps an old time, because it was unzipped",
         .pictures = {{"old/lynx.jpg", "new", 9}},
         .expected = "take old/lynx.jpg"},
        {.label = "the picture can't be read, so it may have been exported again",
         .pictures = {{"old/lynx.jpg", "", 12}},
         .expected = "ask"},
        {.label = "the vector file has changed, and the metadata of the picture",
         .pictures = {{"old/lynx.jpg", "current, rated", 13}},
         .expected = "keep old/lynx.jpg"},
        {.label = "the picture was exported again under another extension",
         .pictures = {{"old/lynx.jpg", "current", 12}, {"old/lynx.jpeg", "new", 13}},
         .expected = "ask"},
        {.label = "both pictures have changed, and the one with the other extension is newer",
         .pictures = {{"old/lynx.jpg", "new", 13}, {"old/lynx.jpeg", "newer", 14}},
         .expected = "ask"},
        {.label = "the picture with the other extension is older",
         .pictures = {{"old/lynx.jpeg", "older", 11}, {"old/lynx.jpg", "current", 12}},
         .expected = "keep"},
        {.label = "the picture with the other extension is a copy",
         .pictures = {{"old/lynx.jpeg", "current", 13}, {"old/lynx.jpg", "current", 12}},
         .expected = "keep"},
        {.label = "the user has just replaced the picture with the other extension",
         .pictures = {{"old/lynx.jpg", "current", 12}, {"old/lynx.jpeg", "replaced", 13}},
         .replaced = {"replaced"},
         .expected = "keep"},
        {.label = "the new folder has no picture",
         .pictures = {{"old/lynx.jpg", "current", 12}},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the new folder has no picture, and the metadata of the current one have changed",
         .pictures = {{"old/lynx.jpg", "current, rated", 13}},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the new folder has no picture, but the user has just replaced the picture",
         .pictures = {{"old/lynx.jpg", "current", 12}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "keep"},
        {.label = "the new folder has a copy of the picture",
         .pictures = {{"new/lynx.jpg", "current", 12}, {"old/lynx.jpg", "current", 12}},
         .isInPlace = false,
         .expected = "keep new/lynx.jpg"},
        {.label = "the new folder has another picture, which may be an old version",
         .pictures = {{"new/lynx.jpg", "other", 13}, {"old/lynx.jpg", "current", 12}},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the new folder has the picture that the user has just replaced",
         .pictures = {{"new/lynx.jpg", "replaced", 13}, {"old/lynx.jpg", "current", 12}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "keep"},
        {.label = "the new folder has the picture that the user has just replaced, with other metadata",
         .pictures = {{"new/lynx.jpg", "replaced, rated", 13}, {"old/lynx.jpg", "current", 12}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "keep"},
        {.label = "the user has just replaced the picture, but the new folder has yet another one",
         .pictures = {{"new/lynx.jpg", "other", 13}, {"old/lynx.jpg", "current", 12}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the new folder has no picture, but the current one was exported again",
         .pictures = {{"old/lynx.jpg", "new", 13}},
         .isInPlace = false,
         .expected = "take old/lynx.jpg"},
        {.label = "the new folder has no picture, and the one that the user has just replaced was exported again",
         .pictures = {{"old/lynx.jpg", "new", 13}},
         .replaced = {"replaced"},
         .isInPlace = false,
         .expected = "take old/lynx.jpg"},
        {.label = "both files were exported under a new name and keep old times, because they were unzipped",
         .pictures = {{"old/lynx_final.jpg", "new", 9}, {"old/lynx.jpg", "current", 12}},
         .isInPlace = false,
         .expected = "ask"},
        {.label = "the current picture is missing, so it may have been exported to another place",
         .pictures = {},
         .expected = "ask"},
        {.label = "the current picture was exported again, but the new folder has another one",
         .pictures = {{"new/lynx.jpg", "other", 9}, {"old/lynx.jpg", "new", 13}},
         .isInPlace = false,
         .expected = "ask"},
    };

    for (const auto& test : cases) {
        PartnerFacts facts{.currentPath = "old/lynx.jpg",
                           .currentVersion = {.Digest = "current", .PictureDigest = "current"},
                           .replacedDigests = test.replaced,
                           .files = {},
                           .isCurrentInPlace = test.isInPlace};
        for (const auto& [path, content, hour] : test.pictures)
            facts.files.push_back({path,
                                   {.Digest = content, .PictureDigest = content.split(',').first()},
                                   QDateTime({2026, 5, 31}, {hour, 0})});
        EXPECT_EQ(Describe(DecideOnPartner(facts)), test.expected) << test.label;
    }
}

} // namespace

} // namespace Velmora

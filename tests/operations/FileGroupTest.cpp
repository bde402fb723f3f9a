/*
 * Checks how chosen paths are combined into groups, for photos and for illustrations. Each test
 * passes a list of paths to DescribeGroups, which turns the resulting groups into short texts, so
 * a whole result can be compared with a list of strings. These comparisons also cover the order of
 * the groups. The paths are plain strings, and no test here creates a file for them.
 */
#include "operations/FileGroup.h"

#include "support/TestWorld.h"

namespace Velmora {

namespace {

/// Returns a text for each group, such as "sun.eps with sun.jpg".
QStringList DescribeGroups(const QStringList& paths, BatchType type) {
    QStringList texts;
    for (const FileGroup& group : FileGroup::CreateListFromPaths(paths, type)) {
        QString text = group.MainPath;
        // Without a main path, the text is still empty here, so a JPEG file without a vector file
        // becomes "JPEG /a/moon.jpg".
        if (!group.RasterPath.isEmpty())
            text += (text.isEmpty() ? "JPEG " : " with ") + group.RasterPath;
        // These are further JPEG files that match as well as RasterPath does. They are listed so
        // that a test shows between which files the choice was unclear.
        if (!group.OtherRasterPaths.isEmpty())
            text += " or " + group.OtherRasterPaths.join(" or ");
        // A vector file without a JPEG file, or with several equally good ones, is expected to end
        // in ", refused".
        texts << (group.IsValid() ? text : text + ", refused");
    }
    return texts;
}

TEST(FileGroup, EachPhotoIsAGroupOfItsOwnEvenIfTheNamesAreSimilar) {
    // The names differ only in extension, case or folder. An illustration's files would be paired
    // by such names, but photos must come back unchanged and in this order.
    const QStringList photos = {"/a/sea.jpg", "/a/sea.jpeg", "/a/SEA.jpg", "/b/sea.jpg"};
    EXPECT_EQ(DescribeGroups(photos, BatchType::Photo), photos);
}

TEST(FileGroup, AMetadataFileIsInNoGroup) {
    // The extension is in capitals, so this also checks that its case doesn't matter.
    EXPECT_EQ(DescribeGroups({"/a/sea.jpg", "/a/sea.CSV"}, BatchType::Photo), QStringList("/a/sea.jpg"));
}

TEST(FileGroup, AVectorFileAndTheJpegFileWithItsNameAreOneGroup) {
    // If several JPEG files have the name of a vector file, the one with the most similar name belongs to it.
    const struct {
        const char* label;
        QStringList paths;
        // The expected texts in the format of DescribeGroups, in the order of the groups.
        QStringList groups;
    } cases[] = {
        {.label = "one illustration", .paths = {"/a/sun.eps", "/a/sun.jpg"}, .groups = {"/a/sun.eps with /a/sun.jpg"}},
        {.label = "the names differ in case, and another JPEG file has no vector file",
         .paths = {"/a/moon.jpg", "/a/sun.jpg", "/a/Sun.EPS"},
         .groups = {"JPEG /a/moon.jpg", "/a/Sun.EPS with /a/sun.jpg"}},
        {.label = "the folders differ",
         .paths = {"/a/sun.eps", "/b/sun.jpg"},
         .groups = {"/a/sun.eps, refused", "JPEG /b/sun.jpg"}},
        {.label = "the names of two illustrations differ only in case",
         .paths = {"/a/Sun.eps", "/a/sun.eps", "/a/sun.jpg", "/a/Sun.jpg"},
         .groups = {"/a/Sun.eps with /a/Sun.jpg", "/a/sun.eps with /a/sun.jpg"}},
        {.label = "of two JPEG files, one has exactly the same name",
         .paths = {"/a/sun.jpg", "/a/Sun.eps", "/a/Sun.jpeg"},
         .groups = {"JPEG /a/sun.jpg", "/a/Sun.eps with /a/Sun.jpeg"}},
        {.label = "an umlaut consists of two characters in one of the names, as on a Mac, and the case differs",
         .paths = {u"/a/Bu\u0308ro.eps"_qs, "/a/büro.jpg"},
         .groups = {u"/a/Bu\u0308ro.eps with /a/büro.jpg"_qs}},
        {.label = "such umlauts, and the names of two illustrations differ only in case",
         .paths = {u"/a/Bu\u0308ro.eps"_qs, u"/a/bu\u0308ro.eps"_qs, "/a/büro.jpg", "/a/Büro.jpg"},
         .groups = {u"/a/Bu\u0308ro.eps with /a/Büro.jpg"_qs, u"/a/bu\u0308ro.eps with /a/büro.jpg"_qs}},
        {.label = "there are more vector files than JPEG files",
         .paths = {"/a/SUN.eps", "/a/sun.jpg", "/a/sun.eps"},
         .groups = {"/a/SUN.eps, refused", "/a/sun.eps with /a/sun.jpg"}},
        {.label = "two JPEG files have exactly the same name",
         .paths = {"/a/moon.jpg", "/a/sun.jpeg", "/a/sun.eps", "/a/sun.jpg"},
         .groups = {"JPEG /a/moon.jpg", "/a/sun.eps with /a/sun.jpeg or /a/sun.jpg, refused"}},
        {.label = "the names of two JPEG files differ from the vector file only in case",
         .paths = {"/a/Sun.eps", "/a/sun.jpg", "/a/SUN.jpg"},
         .groups = {"/a/Sun.eps with /a/sun.jpg or /a/SUN.jpg, refused"}},
    };

    // EXPECT_EQ doesn't end the test, so the remaining cases still run after a failure, and the
    // label tells which one failed.
    for (const auto& test : cases)
        EXPECT_EQ(DescribeGroups(test.paths, BatchType::Illustration), test.groups)
            << "wrong groups for this case: " << test.label;
}

} // namespace

} // namespace Velmora

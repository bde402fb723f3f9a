#include "operations/FileGroup.h"

#include "support/TestWorld.h"

namespace Velmora {

namespace {

/// Describes each group as "main file|picture".
QStringList DescribeGroups(const QStringList& paths, BatchType type) {
    QStringList texts;
    for (const FileGroup& group : FileGroup::CreateListFromPaths(paths, type))
        texts << group.MainPath + '|' + group.RasterPath + (group.IsValid() ? "" : " invalid");
    return texts;
}

TEST(FileGroup, EachPhotoIsAGroupOfItsOwn) {
    EXPECT_EQ(
        DescribeGroups({"/a/sea.jpg", "/a/sea.jpeg", "/a/SEA.jpg", "/b/sea.jpg", "/a/texts.CSV"}, BatchType::Photo),
        (QStringList{"/a/sea.jpg|", "/a/sea.jpeg|", "/a/SEA.jpg|", "/b/sea.jpg|"}));
}

TEST(FileGroup, AVectorFileAndThePictureWithItsNameAreOneGroup) {
    const struct {
        const char* name;
        QStringList paths;
        QStringList groups;
    } cases[] = {
        {.name = "one illustration", .paths = {"/a/sun.eps", "/a/sun.jpg"}, .groups = {"/a/sun.eps|/a/sun.jpg"}},
        {.name = "the names differ in case",
         .paths = {"/a/moon.jpg", "/a/sun.jpg", "/a/Sun.EPS"},
         .groups = {"|/a/moon.jpg", "/a/Sun.EPS|/a/sun.jpg"}},
        {.name = "the folders differ",
         .paths = {"/a/sun.eps", "/b/sun.jpg"},
         .groups = {"/a/sun.eps| invalid", "|/b/sun.jpg"}},
        {.name = "the names of two illustrations differ only in case",
         .paths = {"/a/Sun.eps", "/a/sun.eps", "/a/sun.jpg", "/a/Sun.jpg"},
         .groups = {"/a/Sun.eps|/a/Sun.jpg", "/a/sun.eps|/a/sun.jpg"}},
        {.name = "of two pictures, one has exactly the same name",
         .paths = {"/a/sun.jpg", "/a/Sun.eps", "/a/Sun.jpeg"},
         .groups = {"|/a/sun.jpg", "/a/Sun.eps|/a/Sun.jpeg"}},
        {.name = "decomposed umlauts, and names that differ only in case",
         .paths = {u"/a/Bu\u0308ro.eps"_qs, u"/a/bu\u0308ro.eps"_qs, "/a/büro.jpg", "/a/Büro.jpg"},
         .groups = {u"/a/Bu\u0308ro.eps|/a/Büro.jpg"_qs, u"/a/bu\u0308ro.eps|/a/büro.jpg"_qs}},
        {.name = "a decomposed umlaut in one of the names, and another case",
         .paths = {u"/a/Bu\u0308ro.eps"_qs, "/a/büro.jpg"},
         .groups = {u"/a/Bu\u0308ro.eps|/a/büro.jpg"_qs}},
        {.name = "more vector files than pictures, so that one is left",
         .paths = {"/a/sun.jpg", "/a/sun.jpeg", "/a/sun.eps", "/a/SUN.eps", "/a/Sun.eps"},
         .groups = {"/a/sun.eps|/a/sun.jpg", "/a/SUN.eps|/a/sun.jpeg", "/a/Sun.eps| invalid"}},
    };

    for (const auto& test : cases)
        EXPECT_EQ(DescribeGroups(test.paths, BatchType::Illustration), test.groups)
            << "wrong groups for this case: " << test.name;
}

} // namespace

} // namespace Velmora

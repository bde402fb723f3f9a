#include "operations/FileGroup.h"

#include "support/TestWorld.h"

namespace Velmora {

namespace {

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
        QStringList paths, groups;
    } cases[] = {
        {{"/a/sun.eps", "/a/sun.jpg"}, {"/a/sun.eps|/a/sun.jpg"}},
        {{"/a/moon.jpg", "/a/sun.jpg", "/a/Sun.EPS"}, {"|/a/moon.jpg", "/a/Sun.EPS|/a/sun.jpg"}},
        {{"/a/sun.eps", "/b/sun.jpg"}, {"/a/sun.eps| invalid", "|/b/sun.jpg"}},
        {{"/a/Sun.eps", "/a/sun.eps", "/a/sun.jpg", "/a/Sun.jpg"}, {"/a/Sun.eps|/a/Sun.jpg", "/a/sun.eps|/a/sun.jpg"}},
        {{"/a/sun.jpg", "/a/Sun.eps", "/a/Sun.jpeg"}, {"|/a/sun.jpg", "/a/Sun.eps|/a/Sun.jpeg"}},
        {{u"/a/Bu\u0308ro.eps"_qs, u"/a/bu\u0308ro.eps"_qs, "/a/büro.jpg", "/a/Büro.jpg"},
         {u"/a/Bu\u0308ro.eps|/a/Büro.jpg"_qs, u"/a/bu\u0308ro.eps|/a/büro.jpg"_qs}},
        {{u"/a/Bu\u0308ro.eps"_qs, "/a/büro.jpg"}, {u"/a/Bu\u0308ro.eps|/a/büro.jpg"_qs}},
        // Nothing that was dropped is lost, whatever the names.
        {{"/a/sun.jpg", "/a/sun.jpeg", "/a/sun.eps", "/a/SUN.eps", "/a/Sun.eps"},
         {"/a/sun.eps|/a/sun.jpg", "/a/SUN.eps|/a/sun.jpeg", "/a/Sun.eps| invalid"}},
    };

    for (const auto& test : cases)
        EXPECT_EQ(DescribeGroups(test.paths, BatchType::Illustration), test.groups);
}

} // namespace

} // namespace Velmora

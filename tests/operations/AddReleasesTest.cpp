#include "operations/Macro_AddReleases.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "submission/History.h"
#include "submission/Releases.h"
#include "support/TestWorld.h"

#include <QImage>

namespace Velmora {

namespace {

class AddReleasesTest : public TestWorld {
protected:
    AddReleasesTest() {
        Env::Init(Env::Current().AccountDirName);
        Await(Dbs::UnpersistFromFileAsync());
        Macros::Init();
    }

    ~AddReleasesTest() override { Macros::Close(); }

    QString Paint(const QString& name, int width = 200, int height = 100) {
        QImage page(width, height, QImage::Format_RGB32);
        page.fill(Qt::white);
        EXPECT_TRUE(page.save(Folder(name), "JPEG"));
        return Folder(name);
    }
};

TEST_F(AddReleasesTest, DocumentsComeInOneByOneAndTheOthersSayWhyNot) {
    const auto assetID = QUuid::createUuid();
    std::vector<std::optional<QUuid>> meantFor;
    const Connection listening = Dbs::Releases().CollectionChangedUnthrottled.connect(
        [&](const auto& change) { meantFor.push_back(change.guid); });
    const QStringList paths = {Paint("anna.jpg"), Paint("tiny.jpg", 99, 100), Folder("gone.jpg"), Paint("otto.jpg")};
    Await(Macros::AddReleases().ImportAsync(paths, ReleaseType::Property, assetID));
    ASSERT_EQ(Dbs::Releases().Count(), 2);
    const auto anna = Dbs::Releases().GetForName("anna.jpg");
    ASSERT_TRUE(anna);
    EXPECT_EQ(anna->Type(), ReleaseType::Property);
    EXPECT_EQ(anna->Data().FileHash.size(), 16);
    EXPECT_EQ(anna->Data().ScaledFileHash.size(), 16);
    EXPECT_TRUE(anna->ThumbsExist());
    EXPECT_EQ(meantFor, (std::vector<std::optional<QUuid>>{assetID, assetID}));

    const auto& history = Dbs::History().AsList();
    ASSERT_EQ(history.size(), 4u);
    EXPECT_EQ(history[0]->Result, "OK");
    EXPECT_EQ(history[1]->Result, "Error: The image is too small. It needs at least 0.01 MP.");
    EXPECT_EQ(history[2]->Result, "Error: No such file or directory");
    EXPECT_TRUE(history[3]->Result.startsWith("OK Possible duplicate of anna.jpg")) << "the same white page";
    EXPECT_EQ(Platform().alerts.size(), 1);
}

TEST_F(AddReleasesTest, DocumentsThatComeMeanwhileFollow) {
    auto running = Macros::AddReleases().ImportAsync({Paint("anna.jpg")}, ReleaseType::Model);
    Await(Macros::AddReleases().ImportAsync({Paint("house.jpg")}, ReleaseType::Property));
    Await(std::move(running));
    EXPECT_EQ(Dbs::Releases().GetForName("house.jpg")->Type(), ReleaseType::Property);
    EXPECT_EQ(Dbs::Releases().GetForName("anna.jpg")->Type(), ReleaseType::Model);
}

} // namespace

} // namespace Velmora

#include "StandIn/SamplePhotos.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "StandInTest.h"
#include "runtime/Deployment.h"

#include <QBuffer>
#include <QRegularExpression>

namespace Velmora {

namespace {

/// Tests the stand-in's versions of the agency's other services. The image API returns published photos and videos.
class SimulatedServicesTest : public StandInTest {
protected:
    Reply CallImageAPI(const QString& path, QJsonObject headers = {}, const QByteArray& upload = {}) {
        const QJsonObject usual{{"Api-Key", keys_.Lumbre.ApiKey}, {"Accept-Language", "en"}};
        for (const QString& name : usual.keys())
            if (!headers.contains(name))
                headers[name] = usual[name];
        return Send(upload.isEmpty() ? "GET" : "PUT", agency_->Address("images/" + path), upload, headers);
    }

    QString RequestToken(const Deployment::Client& client, const QString& password) {
        const auto form = HttpBody::Form({{"client_id", client.ID},
                                          {"client_secret", client.Secret},
                                          {"grant_type", "password"},
                                          {"username", SimulatedTokenService::User},
                                          {"password", password}});
        return Send("POST", agency_->Address("auth/oauth2/token"), form.bytes,
                    {{"Content-Type", QString(form.type)}})["access_token"]
            .toString();
    }

    const Deployment::Keys keys_ = Deployment::Current().keys;
};

TEST_F(SimulatedServicesTest, ASearchByImageFindsAPhotoEvenIfItsCopyIsCroppedAndMirrored) {
    // The agency's real service finds a photo by any copy of it. The simulated one must do the same.
    const auto photos = SamplePhoto::All();
    const int count = int(photos.size());
    std::vector<QImage> images;
    for (const SamplePhoto& photo : photos)
        agency_->GetService<SimulatedLibrary>()->Publish(
            {.title = photo.title, .pixels = images.emplace_back(photo.ReadImage(160))});
    // MakeVariation changes a photo in another way each time that the list of photos begins again. The fourth time, it
    // crops and mirrors the photo.
    const int croppedAndMirrored = 4 * count;
    for (int i = 0; i < count; ++i) {
        QBuffer jpeg;
        ASSERT_TRUE(SamplePhoto::MakeVariation(images[i], croppedAndMirrored).save(&jpeg, "JPG")) << photos[i].file;
        // Upload the copy, and then search for it by its address.
        ASSERT_EQ(CallImageAPI("search/uploads/a.jpg", {{"Content-Type", "image/jpeg"}}, jpeg.data()).status, 200);
        const QString address = QUrl::toPercentEncoding(agency_->Address("images/search/uploads/a.jpg"));
        const QJsonArray hits = CallImageAPI("search/by-image?fields=title&image_url=" + address)["images"].toArray();
        EXPECT_EQ(hits.at(0)["title"].toString(), photos[i].title) << "the original photo isn't the first hit";
        EXPECT_LT(hits.size(), count / 2) << "the search also found photos that aren't similar";
    }
}

TEST_F(SimulatedServicesTest, TheImageAPIHasThePhotosThatTheReviewersHaveAccepted) {
    // The reviewers accept five of these seven photos.
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, /*batches*/ 1, /*contributionsEach*/ 7);
    QStringList masterIDs;
    for (const PortalContribution& contribution : GetPortal()->Contributions())
        masterIDs << contribution.masterID;
    const Reply answer = CallImageAPI("images?fields=artist&ids=" + masterIDs.join(','));
    EXPECT_EQ(answer["images"].toArray().size(), 5);
    EXPECT_EQ(answer["images_not_found"].toArray().size(), 2);
    EXPECT_EQ(answer["images"][0].toObject().keys(), QStringList({"artist", "id"}))
        << "the answer must contain the ID and the requested fields";
}

TEST_F(SimulatedServicesTest, TheImageAPIListsThePhotosOfAnArtistInPages) {
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, /*batches*/ 1, /*contributionsEach*/ 5, Verdict::Accept);
    const auto photos = GetPortal()->Contributions();
    const QString artist =
        CallImageAPI("images?fields=artist&ids=" + photos[0].masterID)["images"][0]["artist"].toString();
    const Reply secondPage =
        CallImageAPI("artists/images?fields=display_sizes&page=2&page_size=3&artist_name=" + artist);
    EXPECT_EQ(secondPage["result_count"], 5);
    const QJsonValue fourthPhoto = secondPage["images"][0];
    EXPECT_EQ(fourthPhoto["id"].toString(), photos[3].masterID);
    const QByteArray picture = Send("GET", fourthPhoto["display_sizes"][0]["uri"].toString()).body;
    EXPECT_FALSE(QImage::fromData(picture).isNull()) << "the address of the picture is wrong";
}

TEST_F(SimulatedServicesTest, TheImageAPIRejectsInvalidRequests) {
    // The simulated API must be as strict as the agency's real one. Otherwise, tests of the program would not notice
    // that it sends invalid requests.
    const QString id = agency_->GetService<SimulatedLibrary>()->Publish({.isVideo = true});
    const QString token = "Bearer " + RequestToken(keys_.Lumbre, SimulatedTokenService::Password);
    const QString tokenOfOtherBrand = "Bearer " + RequestToken(keys_.Quarrin, SimulatedTokenService::Password);

    const struct {
        const char* label;
        QString path;
        QJsonObject headers = {};
        int status;
    } cases[] = {
        {.label = "a valid request", .path = "videos?ids=" + id, .status = 200},
        {.label = "a wrong API key", .path = "videos?ids=" + id, .headers = {{"Api-Key", "guess"}}, .status = 403},
        {.label = "a field that videos don't have", .path = "videos?fields=graphical_style&ids=" + id, .status = 400},
        {.label = "an ID with a slash", .path = "videos?ids=" + id + ",a%2Fb", .status = 400},
        {.label = "101 IDs", .path = "videos?ids=1" + QString(",1").repeated(100), .status = 400},
        {.label = "the last public page", .path = "artists/images?artist_name=x&page=100", .status = 200},
        {.label = "a later page without a token", .path = "artists/images?artist_name=x&page=101", .status = 401},
        {.label = "an image that wasn't uploaded", .path = "search/by-image?image_url=nowhere", .status = 400},
        {.label = "boards with a token", .path = "boards", .headers = {{"Authorization", token}}, .status = 200},
        {.label = "boards with the other brand's token",
         .path = "boards",
         .headers = {{"Authorization", tokenOfOtherBrand}},
         .status = 401},
        {.label = "an unknown board", .path = "boards/b1", .headers = {{"Authorization", token}}, .status = 404},
    };

    for (const auto& [label, path, headers, status] : cases)
        EXPECT_EQ(CallImageAPI(path, headers).status, status) << label;
}

TEST_F(SimulatedServicesTest, AUserWithAWrongPasswordGetsNoToken) {
    EXPECT_EQ(RequestToken(keys_.Lumbre, "wrong"), "");
    EXPECT_NE(RequestToken(keys_.Lumbre, SimulatedTokenService::Password), "");
}

TEST_F(SimulatedServicesTest, TheHelpPagesHaveTheTextsAndAnchorsToWhichTheProgramLinks) {
    const QString firstSteps = Send("GET", agency_->Address("site/getting-started")).body;
    EXPECT_TRUE(firstSteps.contains("<ol><li>")) << "the page doesn't list the first steps";
    EXPECT_FALSE(firstSteps.contains("<h2")) << "the page also has other sections";

    const QString help = Send("GET", agency_->Address("site/help")).body;
    for (const QString id : {"statements", "digitally-enhanced"})
        EXPECT_TRUE(help.contains("<a id=\"" + id + "\">")) << id.toStdString();
    for (const auto& link : QRegularExpression("href=\"#([^\"]+)\"").globalMatch(help))
        EXPECT_TRUE(help.contains("id=\"" + link.captured(1) + '"')) << link.captured().toStdString();
    EXPECT_TRUE(help.contains("<code>Country</code> <td>")) << "the table of metadata sheets has no cells";
}

} // namespace

} // namespace Velmora

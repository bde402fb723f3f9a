/*
 * Sends requests to the simulated agency's services and checks their replies. The tests put
 * pictures or contributions straight into the library or portal, and then look at them from
 * outside, as a client of the image API would. Requests to that API go through one helper that
 * fills in the usual headers, so a test names only what differs. Calls that need a user first
 * fetch a token with a brand's client ID and secret.
 */
#include "StandIn/SamplePhotos.h"
#include "StandIn/services/Library.h"
#include "StandIn/services/TokenService.h"
#include "StandInTest.h"
#include "runtime/Deployment.h"

#include <QBuffer>

namespace Velmora {

namespace {

class ServicesTest : public StandInTest {
protected:
    // An empty upload makes this a GET, any other a PUT. Headers from the caller win over the
    // usual ones.
    Reply CallImageAPI(const QString& path, QJsonObject headers = {}, const QByteArray& upload = {}) {
        const QJsonObject usual{{"Api-Key", keys_.Lumbre.ApiKey}, {"Accept-Language", "en"}};
        // The name comparison is case-sensitive, so a test that replaces the key must write
        // "Api-Key" exactly like this.
        for (const QString& name : usual.keys())
            if (!headers.contains(name))
                headers[name] = usual[name];
        return Send(upload.isEmpty() ? "GET" : "PUT", agency_->Address("images/" + path), upload, headers);
    }

    // Returns an empty string if the reply has no access token, as after a wrong password.
    QString RequestToken(const Deployment::Client& client, const QString& password) {
        const auto form = HttpBody::Form({{"client_id", client.ID},
                                          {"client_secret", client.Secret},
                                          {"grant_type", "password"},
                                          {"username", TokenService::User},
                                          {"password", password}});
        return Send("POST", agency_->Address("auth/oauth2/token"), form.bytes,
                    {{"Content-Type", QString(form.type)}})["access_token"]
            .toString();
    }

    const Deployment::Keys keys_ = Deployment::Current().keys;
};

TEST_F(ServicesTest, ASearchByImageFindsThePhotoOfAVariationFirst) {
    const auto photos = SamplePhoto::All();
    const int count = int(photos.size());
    // Keeps the order of the photos, so images[i] is the picture of photos[i] in the loop below.
    std::vector<QImage> images;
    for (const SamplePhoto& photo : photos)
        agency_->GetService<Library>()->Publish(
            {.title = photo.title, .pixels = images.emplace_back(photo.ReadImage(160))});
    // This picture number leads to a variation that is cropped and mirrored.
    const int variation = 4 * count;
    for (int i = 0; i < count; ++i) {
        // A new buffer for each photo, so that no bytes of the previous JPEG remain.
        QBuffer jpeg;
        ASSERT_TRUE(SamplePhoto::MakeVariation(images[i], variation).save(&jpeg, "JPG")) << photos[i].file;
        ASSERT_EQ(CallImageAPI("search/uploads/a.jpg", {{"Content-Type", "image/jpeg"}}, jpeg.data()).status, 200);
        // This must be the address of the upload above, including the "images/" that CallImageAPI
        // adds itself. It is encoded because it is a URL inside the query of another URL.
        const QString address = QUrl::toPercentEncoding(agency_->Address("images/search/uploads/a.jpg"));
        const QJsonArray hits = CallImageAPI("search/by-image?fields=title&image_url=" + address)["images"].toArray();
        EXPECT_EQ(hits.at(0)["title"].toString(), photos[i].title);
        // The division rounds down: with 9 photos, at most 3 hits pass.
        EXPECT_LT(hits.size(), count / 2) << "the search also found photos that aren't similar";
    }
}

TEST_F(ServicesTest, ContributionsThatThePortalAcceptsGoOnSale) {
    // The reviewers accept five of these seven contributions.
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, 1, 7);
    QStringList all, accepted;
    for (const PortalContribution& contribution : GetPortal()->Contributions()) {
        all << contribution.masterID;
        if (contribution.state == PortalContribution::State::Published)
            accepted << contribution.masterID;
    }
    // Asks for all seven IDs: the five accepted ones come back as images, the other two as not
    // found.
    const Reply byIDs = CallImageAPI("images?fields=artist&ids=" + all.join(','));
    EXPECT_EQ(byIDs["images"].toArray().size(), accepted.size());
    EXPECT_EQ(byIDs["images_not_found"].toArray().size(), 2);
    // QJsonObject sorts its keys, so the order here doesn't depend on the reply.
    EXPECT_EQ(byIDs["images"][0].toObject().keys(), QStringList({"artist", "id"}))
        << "the answer must contain the ID and the requested fields";

    const QString artist = byIDs["images"][0]["artist"].toString();
    const Reply page = CallImageAPI("artists/images?fields=display_sizes&page=2&page_size=3&artist_name=" + artist);
    EXPECT_EQ(page["result_count"].toInt(), accepted.size());
    // Page 2 with three images per page skips accepted[0] to accepted[2]. The result count above
    // still covers all pages.
    EXPECT_EQ(page["images"][0]["id"].toString(), accepted[3]);
    // The reply holds a complete address, so this bypasses CallImageAPI and sends no API key.
    EXPECT_FALSE(QImage::fromData(Send("GET", page["images"][0]["display_sizes"][0]["uri"].toString()).body).isNull());
}

TEST_F(ServicesTest, TheImageAPIRejectsInvalidRequests) {
    const QString id = agency_->GetService<Library>()->Publish({.isVideo = true});
    EXPECT_EQ(RequestToken(keys_.Lumbre, "wrong"), "");
    const QString token = "Bearer " + RequestToken(keys_.Lumbre, TokenService::Password);
    const QString tokenOfOtherBrand = "Bearer " + RequestToken(keys_.Quarrin, TokenService::Password);

    // Each case changes one thing and otherwise has the usual headers, so even the other brand's
    // token travels with the Lumbre key. The 101 IDs are "1" plus 100 times ",1".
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

    // The names bind by position and must keep the order of the struct's members.
    for (const auto& [label, path, headers, status] : cases)
        EXPECT_EQ(CallImageAPI(path, headers).status, status) << label;
}

} // namespace

} // namespace Velmora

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
    std::vector<QImage> read;
    for (const SamplePhoto& photo : photos)
        agency_->GetService<Library>()->Publish(
            {.title = photo.title, .pixels = read.emplace_back(photo.ReadImage(160))});
    for (int motif = 0; motif < count; ++motif) {
        QBuffer jpeg;
        ASSERT_TRUE(SamplePhoto::MakeVariation(read[motif], 4 * count).save(&jpeg, "JPG")) << photos[motif].file;
        ASSERT_EQ(CallImageAPI("search/uploads/a.jpg", {{"Content-Type", "image/jpeg"}}, jpeg.data()).status, 200);
        const QString address = QUrl::toPercentEncoding(agency_->Address("images/search/uploads/a.jpg"));
        const QJsonArray hits = CallImageAPI("search/by-image?fields=title&image_url=" + address)["images"].toArray();
        EXPECT_EQ(hits.at(0)["title"].toString(), photos[motif].title);
        EXPECT_LT(hits.size(), count / 2);
    }
}

TEST_F(ServicesTest, ContributionsThatThePortalAcceptsGoOnSale) {
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, 1, 7);
    QStringList all, accepted;
    for (const PortalContribution& contribution : GetPortal()->Contributions()) {
        all << contribution.masterID;
        if (contribution.state == PortalContribution::State::Published)
            accepted << contribution.masterID;
    }
    const Reply byIDs = CallImageAPI("images?fields=artist&ids=" + all.join(','));
    EXPECT_EQ(byIDs["images"].toArray().size(), accepted.size());
    EXPECT_EQ(byIDs["images_not_found"].toArray().size(), 2);
    EXPECT_EQ(byIDs["images"][0].toObject().keys(), QStringList({"artist", "id"}));

    const QString artist = byIDs["images"][0]["artist"].toString();
    const Reply page = CallImageAPI("artists/images?fields=display_sizes&page=2&page_size=3&artist_name=" + artist);
    EXPECT_EQ(page["result_count"].toInt(), accepted.size());
    EXPECT_EQ(page["images"][0]["id"].toString(), accepted[3]);
    EXPECT_FALSE(QImage::fromData(Send("GET", page["images"][0]["display_sizes"][0]["uri"].toString()).body).isNull());
}

TEST_F(ServicesTest, TheImageAPIRejectsInvalidRequests) {
    const QString id = agency_->GetService<Library>()->Publish({.isVideo = true});
    EXPECT_EQ(RequestToken(keys_.Lumbre, "wrong"), "");
    const QString own = "Bearer " + RequestToken(keys_.Lumbre, TokenService::Password);
    const QString foreign = "Bearer " + RequestToken(keys_.Quarrin, TokenService::Password);
    const std::tuple<QString, QJsonObject, int> cases[] = {
        {"videos?ids=" + id, {}, 200},
        {"videos?ids=" + id, {{"Api-Key", "guess"}}, 403},
        {"videos?fields=graphical_style&ids=" + id, {}, 400},
        {"videos?ids=" + id + ",a%2Fb", {}, 400},
        {"videos?ids=1" + QString(",1").repeated(100), {}, 400},
        {"artists/images?artist_name=x&page=100", {}, 200},
        {"artists/images?artist_name=x&page=101", {}, 401},
        {"search/by-image?image_url=nowhere", {}, 400},
        {"boards", {{"Authorization", own}}, 200},
        {"boards", {{"Authorization", foreign}}, 401},
        {"boards/b1", {{"Authorization", own}}, 404},
    };
    for (const auto& [path, headers, status] : cases)
        EXPECT_EQ(CallImageAPI(path, headers).status, status) << path.toStdString();
}

} // namespace

} // namespace Velmora

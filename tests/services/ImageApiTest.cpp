#include "catalogue/Term.h"
#include "media/Img.h"
#include "runtime/AppEvent.h"
#include "services/QRN.h"
#include "services/QRNAuth.h"
#include "services/QRNCmd.h"
#include "services/QRN_AssetMasterIDToQRNMap.h"
#include "settings/Admin.h"
#include "support/ScriptedServiceTest.h"

#include <QDir>

namespace Velmora {

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const Language& English() {
    return Refs::Languages().DefaultLanguage();
}

class ImageApiTest : public ScriptedServiceTest {
protected:
    ImageApiTest() {
        SetJsonAnswer("images/", R"({"images":[]})");
        AnswerTokenRequests();
    }

    static Task<QByteArray> RequestAsset(QRNKey key = QRNKey::AccountSite, std::stop_token stop = {}) {
        return QRNCmd::GetAssetsAsync(key, false, {"1"}, "id", English(), std::move(stop));
    }

    static Task<QByteArray> RequestBoards(QRNKey key = QRNKey::Agency, QRNAuthenticate mode = QRNAuthenticate::User) {
        return QRNCmd::GetBoardsAsync(key, 1, English(), {}, mode);
    }

    QByteArray GetLastAuthorization() const { return GetLastRequest("images/").headers.Get("Authorization"); }

    static QRN_Image ParseImage(const QByteArray& members) {
        return Json::Read<QRN_Image>(QByteArray('{' + members + '}'));
    }
};

} // namespace

TEST_F(ImageApiTest, ValuesAreEncodedSoThatTheyCannotChangeTheAddress) {
    const auto key = QRNKey::Agency;
    WaitForSkippingPauses(QRNCmd::GetAssetsAsync(key, true, {"1", "2&fields=x", "a,b+c d"}, "id", English(), {}));
    EXPECT_EQ(GetLastAddress("images/"), "images/videos?ids=1,2%26fields%3Dx,a%2Cb%2Bc+d&fields=id");
    WaitForSkippingPauses(QRNCmd::GetArtistsAsync(key, "Ä & B", false, "id", 3, English(), {}));
    EXPECT_EQ(GetLastAddress("images/"),
              "images/artists/images?fields=id&artist_name=%C3%84+%26+B&page=3&page_size=100");
    WaitForSkippingPauses(QRNCmd::GetSearchIDsAsync(key, "videos/editorial", {"7", "8"}, {}));
    EXPECT_EQ(GetLastAddress("images/"), "images/search/videos/editorial?ids=7,8&fields=id&page_size=100");
    WaitForSkippingPauses(QRNCmd::GetSearchPhraseAsync(key, "red #1", English(), "id", {}));
    EXPECT_EQ(GetLastAddress("images/"), "images/search/images?phrase=red+%231&fields=id");
    WaitForSkippingPauses(QRNCmd::GetKeywordsAsync(key, true, {"7"}, English(), {}));
    EXPECT_EQ(GetLastAddress("images/"), "images/videos?ids=7&fields=id,keywords");
    // The server sees this path only after decoding it: the slash and the question mark of the ID were encoded.
    WaitForSkippingPauses(QRNCmd::GetBoardAsync(key, "../x?y", English(), {}, QRNAuthenticate::ApiKeyOnly));
    EXPECT_EQ(GetLastRequest("images/").path, "images/boards/../x?y");

    WaitForSkippingPauses(QRNCmd::GetDetailedSearchAsync(key, "videos/creative", "", "Ann B", "newest", 2, 30, {}));
    const QUrlQuery detailed = GetLastRequest("images/").query;
    EXPECT_FALSE(detailed.hasQueryItem("phrase"));
    EXPECT_EQ(detailed.queryItemValue("artists"), "Ann+B");
    EXPECT_EQ(detailed.queryItemValue("fields"), QRNCmd::FieldsDetailedVideos);

    const int sent = agency_.CountRequests("images/");
    EXPECT_THROW(WaitForSkippingPauses(QRNCmd::GetArtistsAsync(key, "", false, "id", 1, English(), {})), Exception);
    EXPECT_EQ(agency_.CountRequests("images/"), sent);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::GetArtistsFailed));
}

TEST_F(ImageApiTest, EachBrandHasItsOwnApiKey) {
    const auto keys = Deployment::Current().keys;
    for (const auto& [domain, key, apiKey] : {
             std::tuple{Literals::QuarrinDomain, QRNKey::AccountSite, keys.Quarrin.ApiKey},
             {Literals::QuarrinDomain, QRNKey::SecondBrand, keys.Lumbre.ApiKey},
             {Literals::LumbreDomain, QRNKey::AccountSite, keys.Lumbre.ApiKey},
             {Literals::LumbreDomain, QRNKey::Agency, keys.Quarrin.ApiKey},
         }) {
        SetDomain(domain);
        WaitForSkippingPauses(RequestAsset(key));
        EXPECT_EQ(GetLastRequest("images/").headers.Get("Api-Key"), apiKey.toUtf8());
    }
    EXPECT_EQ(GetLastRequest("images/").headers.Get("Accept-Language"), English().Locale.toUtf8());
    EXPECT_EQ(agency_.CountRequests("auth/"), 0);
}

TEST_F(ImageApiTest, OnlyTemporaryErrorStatusesAreRetried) {
    struct Case {
        AgencyAnswer answer;
        int attempts;
        qint64 pausesMs;
        std::optional<int> status;
    };

    constexpr qint64 AllPausesMs = 2'000 + 10'000 + 30'000;
    for (const Case& c :
         {Case{.answer = AgencyAnswer::Unavailable(), .attempts = 4, .pausesMs = AllPausesMs, .status = 503},
          {.answer = AgencyAnswer::Unauthorized(), .attempts = 4, .pausesMs = AllPausesMs, .status = 401},
          {.answer = AgencyAnswer::Json("{}", 400), .attempts = 1, .pausesMs = 0, .status = 400},
          {.answer = AgencyAnswer::CutOff(), .attempts = 1, .pausesMs = 0, .status = {}}}) {
        agency_.SetAnswer("images/", c.answer);
        const int before = agency_.CountRequests("images/");
        const qint64 start = clock_.MonotonicMs();
        const auto failure = CatchFailure<APIHttpException>(RequestAsset());
        ASSERT_TRUE(failure);
        EXPECT_EQ(failure->Status(), c.status);
        EXPECT_EQ(agency_.CountRequests("images/") - before, c.attempts);
        EXPECT_EQ(clock_.MonotonicMs() - start, c.pausesMs);
    }
    EXPECT_EQ(CountEvents(AppEvent::ImageApiCallFailed), 4);
    EXPECT_EQ(CountEvents(AppEvent::GetImagesFailed), 4);

    SetJsonAnswer("images/", "good");
    agency_.SetAnswer("images/", AgencyAnswer::Unavailable(), 3);
    EXPECT_EQ(WaitForSkippingPauses(RequestAsset()), "good");
}

TEST_F(ImageApiTest, ACancelledRequestAndATimeoutThrowDifferentExceptions) {
    agency_.SetAnswer("images/", AgencyAnswer::Unavailable());
    std::stop_source stop;
    auto waiting = RequestAsset(QRNKey::Agency, stop.get_token());
    ASSERT_TRUE(RunUntil([&] { return clock_.GetMsUntilNextAlarm() == 2000; }));
    stop.request_stop();
    EXPECT_THROW(WaitFor(std::move(waiting)), TaskCancelled);
    EXPECT_EQ(agency_.CountRequests("images/"), 1);

    agency_.SetAnswer("images/", AgencyAnswer::Stall());
    EXPECT_THROW(WaitForSkippingPauses(RequestAsset(), 180'000), APITimeoutException);
}

TEST_F(ImageApiTest, ATokenIsUsedUntilItExpiresOrIsRefusedOrTheUserChanges) {
    Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, "anna", "p&w");
    constexpr qint64 TokenUseMs = (3600 - 60) * 1000;
    // Some services send the lifetime as a text.
    AnswerTokenRequests(R"("3600")");
    WaitForSkippingPauses(RequestBoards());
    const auto& client = Deployment::Current().keys.Quarrin;
    EXPECT_EQ(GetLastRequest("auth/").body, "client_id=" + client.ID.toUtf8()
                                                + "&client_secret=" + client.Secret.toUtf8()
                                                + "&grant_type=password&username=anna&password=p%26w");
    clock_.Advance(TokenUseMs);
    WaitForSkippingPauses(RequestBoards(QRNKey::AccountSite));
    EXPECT_EQ(GetLastAuthorization(), "Bearer token-1");
    clock_.Advance(1);
    WaitForSkippingPauses(RequestBoards());
    EXPECT_EQ(GetLastAuthorization(), "Bearer token-2");

    agency_.SetAnswer("images/", AgencyAnswer::Unauthorized(), 1);
    WaitForSkippingPauses(RequestBoards());
    EXPECT_EQ(GetLastAuthorization(), "Bearer token-3");

    // Each brand has its own token.
    WaitForSkippingPauses(RequestBoards(QRNKey::SecondBrand));
    EXPECT_EQ(GetLastAuthorization(), "Bearer token-4");

    Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, "bert", "other");
    WaitForSkippingPauses(RequestBoards());
    EXPECT_EQ(GetLastAuthorization(), "Bearer token-5");

    // Carl's sign-in finishes after Dora has replaced his credentials. His token must not be used for her boards.
    Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, "carl", "other");
    auto late = RequestBoards();
    Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, "dora", "other");
    WaitForSkippingPauses(std::move(late));
    WaitForSkippingPauses(RequestBoards());
    EXPECT_EQ(GetLastAuthorization(), "Bearer token-7");
}

TEST_F(ImageApiTest, ASearchForAnArtistSignsInFromPage101On) {
    WaitForSkippingPauses(QRNCmd::GetArtistsAsync(QRNKey::Agency, "Ann", false, "id", 100, English(), {}));
    EXPECT_TRUE(GetLastAuthorization().isNull());
    WaitForSkippingPauses(QRNCmd::GetArtistsAsync(QRNKey::Agency, "Ann", false, "id", 101, English(), {}));
    EXPECT_EQ(GetLastAuthorization(), "Bearer token-1");
    EXPECT_TRUE(GetLastRequest("auth/").body.contains("username=" + Deployment::Current().keys.FallbackUser.toUtf8()));
}

TEST_F(ImageApiTest, AfterARefusedSignInTheRequestIsNotSentAndTheNextOneSignsInAgain) {
    SetJsonAnswer("auth/", R"({"error":"invalid_grant","error_description":"Wrong password"})", 400, 2);
    const QRN_AuthToken answer = WaitForSkippingPauses(QRNAuth::GetLoginAsync(QRNKey::Agency, {"anna", "x"}, {}));
    EXPECT_EQ(answer.error_description, "Wrong password");
    EXPECT_EQ(answer.Token(), "");
    EXPECT_THAT(Events(), ElementsAre());

    const auto failure = CatchFailure<APIQRNAuthException>(RequestBoards());
    ASSERT_TRUE(failure);
    EXPECT_THAT(failure->what(), HasSubstr("quarrin.example"));
    EXPECT_EQ(agency_.CountRequests("images/"), 0);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::ImageApiAuthorizationFailed, AppEvent::ImageApiCallFailed,
                                      AppEvent::GetBoardsFailed));
    EXPECT_NO_THROW(WaitForSkippingPauses(RequestBoards()));

    // An answer that can't be parsed is reported with the user name, but without the password.
    agency_.SetAnswer("auth/", AgencyAnswer::Nonsense());
    QString reported;
    const Connection onReport = VL::Reported.connect([&](AppEvent, auto&&, const QString& text) { reported += text; });
    EXPECT_THROW(WaitForSkippingPauses(QRNAuth::GetLoginAsync(QRNKey::Agency, {"anna", "hunter2"}, {})), Exception);
    EXPECT_EQ(CountEvents(AppEvent::ImageApiSignInFailed), 1);
    EXPECT_TRUE(reported.contains("anna") && !reported.contains("hunter2"));
}

TEST_F(ImageApiTest, TheSearchByImageUsesTheAddressOfTheUploadedThumbnail) {
    const QUuid asset = QUuid::createUuid();
    EXPECT_THROW(WaitForSkippingPauses(QRN::UploadThumb(asset, {})), Exception);
    EXPECT_EQ(agency_.CountRequests("images/"), 0);

    QDir().mkpath(Img::GetFilePathForImgSize(ImgSize::Large));
    QFile file(Img::GetFilePathForImage(ImgSize::Large, asset, ImgType::jpg));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("picture") > 0 && file.flush());
    const QString address = WaitForSkippingPauses(QRN::UploadThumb(asset, {}));
    const AgencyRequest put = GetLastRequest("images/");
    EXPECT_EQ(put.method + ' ' + put.headers.Get("Content-Type") + ' ' + put.body, "PUT image/jpeg picture");
    EXPECT_EQ(agency_.Address(put.path), address);
    WaitForSkippingPauses(QRNCmd::GetSearchByImageAsync(QRNKey::AccountSite, address, English(), {}));
    EXPECT_EQ(GetLastRequest("images/").query.queryItemValue("image_url", QUrl::FullyDecoded), address);

    agency_.SetAnswer("images/", AgencyAnswer::Unavailable());
    EXPECT_THROW(WaitForSkippingPauses(QRN::UploadThumb(asset, {})), HttpException);
}

TEST_F(ImageApiTest, AnAnswerWithoutAListOfAssetsIsAnError) {
    for (const char* text : {"{}", "null", R"({"message":"Later"})", R"({"result_count":3})", "<html>"})
        EXPECT_THROW(WaitForSkippingPauses(QRNCmd::ReadAssetsAsync(text)), Exception) << text;
    EXPECT_TRUE(WaitForSkippingPauses(QRNCmd::ReadAssetsAsync(R"({"result_count":0})")).assets(true)->empty());
    EXPECT_EQ(WaitForSkippingPauses(QRNCmd::ReadAssetsAsync(R"({"videos_not_found":["1"]})")).assetsNotFound(true),
              QStringList{"1"});
    const QRN_Assets videos = WaitForSkippingPauses(QRNCmd::ReadAssetsAsync(R"({"images":[],"videos":[{"id":"1"}]})"));
    EXPECT_TRUE(videos.assets(false)->empty());
    EXPECT_EQ(videos.assets(true)->size(), 1);
}

TEST_F(ImageApiTest, TheTypeOfAnAssetDependsOnItsStyleAndFamily) {
    using enum AssetType;
    SetDomain(Literals::LumbreDomain);
    for (const auto& [members, type] : {
             std::pair{R"("graphical_style":"photo","asset_family":"creative")", Photo},
             {R"("graphical_style":"photo","asset_family":"editorial")", EditorialPhoto},
             {R"("graphical_style":"illustration")", Illustration},
             {R"("graphical_style":"photo")", Photo},
             {R"("graphical_style":"hologram","asset_family":"editorial")", Photo},
         })
        EXPECT_EQ(ParseImage(members).AssetType(), type) << members;
    EXPECT_THAT(Events(), ElementsAre(AppEvent::UnknownAssetFamily, AppEvent::UnknownGraphicalStyle));
    SetDomain(Literals::QuarrinDomain);
    EXPECT_EQ(ParseImage(R"("graphical_style":"illustration")").AssetType(), Photo);
    EXPECT_EQ(Json::Read<QRN_Video>(R"({"asset_family":"editorial"})").AssetType(), EditorialVideo);
}

TEST_F(ImageApiTest, AnImportThatFindsNoArtistNamesKeepsTheStoredOnes) {
    Dbs::Admin().AddQuarrinArtistName("Ann");
    QRN_AssetMasterIDToQRNMap map;
    map.TryAddID(false, {.MasterID = "1", .OnKRT = true});
    map.UpdateQRNArtistNamesToAdmin();
    EXPECT_EQ(Dbs::Admin().QuarrinArtistNamesAsString(), "Ann");
    map.SetForID(QRNKey::Agency, false, "1", std::make_shared<QRN_Image>(ParseImage(R"("artist":"Bea")")));
    map.UpdateQRNArtistNamesToAdmin();
    EXPECT_EQ(Dbs::Admin().QuarrinArtistNamesAsString(), "Bea");
}

TEST_F(ImageApiTest, AFoundAssetIsConvertedForTheCatalogue) {
    const QRN_Image hit = ParseImage(R"(
        "alternative_ids":{"LumbrePhoto":"12x"}, "color_type":"color", "date_created":"2020-05-01T01:00:00+02:00",
        "allowed_use":{"release_info":"Model NOT Released","how_can_i_use_it":"Editorial use only"},
        "keywords":[{"keyword_id":"5","text":"Sea"},{"keyword_id":"6","text":""},{"keyword_id":"x"}],
        "download_sizes":[{"frame_size":"1920X1080"},{"frame_size":"720 x 1280"},{"frame_size":"large"}],
        "display_sizes":[{"name":"comp","uri":"clean"},{"name":"comp","is_watermarked":true,"uri":"marked"},
                         {"name":"poster","uri":"poster"}])");
    EXPECT_EQ(hit.LumbreID(), -1);
    EXPECT_EQ(hit.VisualColor(), "Color");
    EXPECT_EQ(hit.DateCreated()->Date(), QDate(2020, 5, 1));
    EXPECT_FALSE(hit.HasRelease());
    EXPECT_TRUE(hit.EditorialUse());
    EXPECT_EQ(hit.ValidKeywordCount(), 2);
    EXPECT_EQ(hit.Terms().size(), 1);
    EXPECT_EQ(QSize(hit.LargestDownloadWidth(), hit.LargestDownloadHeight()), QSize(1920, 1280));
    EXPECT_EQ(hit.Thumb612Url(), "marked");
    EXPECT_EQ(hit.NonWatermarkedThumbUrl(false), "clean");
    EXPECT_EQ(hit.NonWatermarkedThumbUrl(true), "poster");
    EXPECT_EQ(hit.LumbreCollection(), AssetLumbreCollection::None);
    EXPECT_EQ(CountEvents(AppEvent::UnknownImageCollection), 1);
}

} // namespace Velmora

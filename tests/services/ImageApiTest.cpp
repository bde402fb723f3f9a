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
using testing::IsEmpty;

namespace {

/// For parameters that say which kind of assets a request is about.
constexpr bool Photos = false, Videos = true;

const Language& English() {
    return Refs::Languages().DefaultLanguage();
}

/// Tests the client of the agency's image API. All requests have an API key of one of the agency's brands, Quarrin or
/// Lumbre. Some also need an access token, for which the client signs in.
class ImageApiTest : public ScriptedServiceTest {
protected:
    ImageApiTest() {
        SetJsonAnswer("images/", R"({"images":[]})");
        AnswerTokenRequests();
    }

    /// Sends a request that needs no token.
    static Task<QByteArray> RequestAsset(QRNKey key = QRNKey::AccountSite, std::stop_token stop = {}) {
        return QRNCmd::GetAssetsAsync(key, Photos, {"1"}, "id", English(), std::move(stop));
    }

    /// Sends a request that needs a token.
    static Task<QByteArray> RequestBoards(QRNKey key = QRNKey::Agency) {
        return QRNCmd::GetBoardsAsync(key, 1, English(), {}, QRNAuthenticate::User);
    }

    static void SetUser(const QString& name, const QString& password) {
        Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, name, password);
    }

    /// Returns the token of the last request. The stand-in calls the tokens "token-1", "token-2" and so on.
    QByteArray GetLastToken() const {
        return GetLastRequest("images/").headers.Get("Authorization").replace("Bearer ", "");
    }

    /// Creates the preview of an asset, a file that contains just the text "picture".
    static void WritePreview(const QUuid& assetID) {
        QDir().mkpath(Img::GetFilePathForImgSize(ImgSize::Large));
        QFile file(Img::GetFilePathForImage(ImgSize::Large, assetID, ImgType::jpg));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("picture") > 0);
    }

    /// Reads a photo with these JSON members from an answer.
    static QRN_Image ParseImage(const QByteArray& members) {
        return Json::Read<QRN_Image>(QByteArray('{' + members + '}'));
    }

    static QRN_Assets ReadAssets(const char* answer) { return WaitFor(QRNCmd::ParseAssetsFromAnswerAsync(answer)); }
};

} // namespace

TEST_F(ImageApiTest, SpecialCharactersInValuesAreEncodedInTheAddress) {
    // Otherwise, a character such as "&" would begin another parameter.
    const auto key = QRNKey::Agency;
    WaitForSkippingPauses(QRNCmd::GetAssetsAsync(key, Videos, {"1", "2&fields=x", "a,b+c d"}, "id", English(), {}));
    EXPECT_EQ(GetLastAddress("images/"), "images/videos?ids=1,2%26fields%3Dx,a%2Cb%2Bc+d&fields=id");
    constexpr int Page = 3;
    WaitForSkippingPauses(QRNCmd::GetArtistsAsync(key, "Ä & B", Photos, "id", Page, English(), {}));
    EXPECT_EQ(GetLastAddress("images/"),
              "images/artists/images?fields=id&artist_name=%C3%84+%26+B&page=3&page_size=100");
    WaitForSkippingPauses(QRNCmd::GetSearchPhraseAsync(key, "red #1", English(), "id", {}));
    EXPECT_EQ(GetLastAddress("images/"), "images/search/images?phrase=red+%231&fields=id");
}

TEST_F(ImageApiTest, EachKindOfRequestHasItsOwnAddress) {
    const auto key = QRNKey::Agency;
    WaitForSkippingPauses(QRNCmd::GetSearchIDsAsync(key, "videos/editorial", {"7", "8"}, {}));
    EXPECT_EQ(GetLastAddress("images/"), "images/search/videos/editorial?ids=7,8&fields=id&page_size=100");
    WaitForSkippingPauses(QRNCmd::GetKeywordsAsync(key, Videos, {"7"}, English(), {}));
    EXPECT_EQ(GetLastAddress("images/"), "images/videos?ids=7&fields=id,keywords");
}

TEST_F(ImageApiTest, TheIDOfABoardCannotLeadToAnotherAddress) {
    // The server sees this path only after decoding it. If the program hadn't encoded the ID, ".." would have removed
    // a part of the path, and the question mark would have ended it.
    WaitForSkippingPauses(QRNCmd::GetBoardAsync(QRNKey::Agency, "../x?y", English(), {}, QRNAuthenticate::ApiKeyOnly));
    EXPECT_EQ(GetLastRequest("images/").path, "images/boards/../x?y");
}

TEST_F(ImageApiTest, ASearchWithoutAPhraseHasOnlyTheOtherConditions) {
    const QString noPhrase;
    constexpr int Page = 2, PageSize = 30;
    WaitForSkippingPauses(QRNCmd::GetDetailedSearchAsync(QRNKey::Agency, "videos/creative", noPhrase, "Ann B", "newest",
                                                         Page, PageSize, {}));
    const QUrlQuery query = GetLastRequest("images/").query;
    EXPECT_FALSE(query.hasQueryItem("phrase"));
    EXPECT_EQ(query.queryItemValue("artists"), "Ann+B");
    EXPECT_EQ(query.queryItemValue("fields"), QRNCmd::FieldsDetailedVideos);
}

TEST_F(ImageApiTest, ASearchForAnArtistWithoutANameIsNotSent) {
    const QString noName;
    EXPECT_THROW(WaitForSkippingPauses(QRNCmd::GetArtistsAsync(QRNKey::Agency, noName, Photos, "id", 1, English(), {})),
                 Exception);
    EXPECT_EQ(agency_.CountRequests("images/"), 0);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::GetArtistsFailed));
}

TEST_F(ImageApiTest, EachBrandHasItsOwnApiKey) {
    // The agency's first brand is Quarrin, and its second one is Lumbre. AccountSite means the brand to which the
    // account belongs.
    const auto keys = Deployment::Current().keys;

    const struct {
        QStringView accountSite;
        QRNKey brand;
        QString expectedKey;
    } cases[] = {
        {.accountSite = Literals::QuarrinDomain, .brand = QRNKey::AccountSite, .expectedKey = keys.Quarrin.ApiKey},
        {.accountSite = Literals::QuarrinDomain, .brand = QRNKey::SecondBrand, .expectedKey = keys.Lumbre.ApiKey},
        {.accountSite = Literals::LumbreDomain, .brand = QRNKey::AccountSite, .expectedKey = keys.Lumbre.ApiKey},
        {.accountSite = Literals::LumbreDomain, .brand = QRNKey::Agency, .expectedKey = keys.Quarrin.ApiKey},
    };

    for (const auto& test : cases) {
        SetDomain(test.accountSite);
        WaitForSkippingPauses(RequestAsset(test.brand));
        EXPECT_EQ(GetLastRequest("images/").headers.Get("Api-Key"), test.expectedKey.toUtf8())
            << "account at " << test.accountSite.toString().toStdString();
    }
}

TEST_F(ImageApiTest, ARequestForPublicDataNeedsNoSignIn) {
    WaitForSkippingPauses(RequestAsset());
    EXPECT_EQ(agency_.CountRequests("auth/"), 0) << "the client has signed in";
    EXPECT_EQ(GetLastRequest("images/").headers.Get("Accept-Language"), English().Locale.toUtf8());
}

TEST_F(ImageApiTest, ARequestIsRepeatedOnlyAfterAnAnswerThatMayBeAnotherOneNextTime) {
    // If the API refuses the sign-in, the client discards its access token and gets a new one for the next attempt. If
    // the connection is lost, there is no answer, and so no other attempt.
    constexpr qint64 AllPausesMs = 2'000 + 10'000 + 30'000;

    const struct {
        const char* label;
        AgencyAnswer answer;
        int attempts;
        qint64 pausesMs;
        std::optional<int> status;
    } cases[] = {
        {.label = "the API is unavailable",
         .answer = AgencyAnswer::Unavailable(),
         .attempts = 4,
         .pausesMs = AllPausesMs,
         .status = 503},
        {.label = "the API refuses the sign-in",
         .answer = AgencyAnswer::Unauthorized(),
         .attempts = 4,
         .pausesMs = AllPausesMs,
         .status = 401},
        {.label = "the request is wrong",
         .answer = AgencyAnswer::Json("{}", 400),
         .attempts = 1,
         .pausesMs = 0,
         .status = 400},
        {.label = "the connection is lost",
         .answer = AgencyAnswer::CutOff(),
         .attempts = 1,
         .pausesMs = 0,
         .status = {}},
    };

    for (const auto& test : cases) {
        SCOPED_TRACE(test.label);
        agency_.SetAnswer("images/", test.answer);
        const int requestsBefore = agency_.CountRequests("images/");
        const qint64 start = clock_.MonotonicMs();
        const auto failure = CatchFailure<APIHttpException>(RequestAsset());
        ASSERT_TRUE(failure);
        EXPECT_EQ(failure->Status(), test.status);
        EXPECT_EQ(agency_.CountRequests("images/") - requestsBefore, test.attempts);
        EXPECT_EQ(clock_.MonotonicMs() - start, test.pausesMs);
    }
    EXPECT_EQ(CountEvents(AppEvent::ImageApiCallFailed), std::ssize(cases));
    EXPECT_EQ(CountEvents(AppEvent::GetImagesFailed), std::ssize(cases));
}

TEST_F(ImageApiTest, TheFourthAttemptCanStillSucceed) {
    SetJsonAnswer("images/", "good");
    agency_.SetAnswer("images/", AgencyAnswer::Unavailable(), 3);
    EXPECT_EQ(WaitForSkippingPauses(RequestAsset()), "good");
}

TEST_F(ImageApiTest, ARequestThatIsCancelledDuringAPauseIsNotRepeated) {
    agency_.SetAnswer("images/", AgencyAnswer::Unavailable());
    std::stop_source stop;
    auto request = RequestAsset(QRNKey::Agency, stop.get_token());
    constexpr qint64 FirstPauseMs = 2'000;
    ASSERT_TRUE(RunUntil([&] { return clock_.GetMsUntilNextAlarm() == FirstPauseMs; }));
    stop.request_stop();
    EXPECT_THROW(WaitFor(std::move(request)), TaskCancelled);
    EXPECT_EQ(agency_.CountRequests("images/"), 1);
}

TEST_F(ImageApiTest, ARequestTimesOutIfTheAPINeverAnswers) {
    agency_.SetAnswer("images/", AgencyAnswer::Stall());
    constexpr qint64 MaxTimeoutMs = 180'000;
    EXPECT_THROW(WaitForSkippingPauses(RequestAsset(), MaxTimeoutMs), APITimeoutException);
}

TEST_F(ImageApiTest, TheClientSignsInWithTheCredentialsThatTheUserHasEntered) {
    SetUser("anna", "p&w");
    WaitForSkippingPauses(RequestBoards());
    const auto& client = Deployment::Current().keys.Quarrin;
    EXPECT_EQ(GetLastRequest("auth/").body, "client_id=" + client.ID.toUtf8()
                                                + "&client_secret=" + client.Secret.toUtf8()
                                                + "&grant_type=password&username=anna&password=p%26w");
    EXPECT_EQ(GetLastToken(), "token-1");
}

TEST_F(ImageApiTest, ATokenIsUsedUntilAMinuteBeforeItExpires) {
    SetUser("anna", "secret");
    // Some services send the lifetime in seconds as a text, not as a number.
    AnswerTokenRequests(R"("3600")");
    constexpr qint64 UseMs = (3600 - 60) * 1000;
    WaitForSkippingPauses(RequestBoards());
    clock_.Advance(UseMs);
    WaitForSkippingPauses(RequestBoards());
    EXPECT_EQ(GetLastToken(), "token-1");
    clock_.Advance(1);
    WaitForSkippingPauses(RequestBoards());
    EXPECT_EQ(GetLastToken(), "token-2");
}

TEST_F(ImageApiTest, ATokenThatTheAPIRefusesIsReplaced) {
    SetUser("anna", "secret");
    WaitForSkippingPauses(RequestBoards());
    agency_.SetAnswer("images/", AgencyAnswer::Unauthorized(), 1);
    WaitForSkippingPauses(RequestBoards());
    EXPECT_EQ(GetLastToken(), "token-2");
}

TEST_F(ImageApiTest, EachBrandHasItsOwnToken) {
    // This account belongs to Quarrin, the agency's main brand. So the first two requests use the same token.
    SetUser("anna", "secret");
    WaitForSkippingPauses(RequestBoards(QRNKey::Agency));
    WaitForSkippingPauses(RequestBoards(QRNKey::AccountSite));
    EXPECT_EQ(GetLastToken(), "token-1");
    WaitForSkippingPauses(RequestBoards(QRNKey::SecondBrand));
    EXPECT_EQ(GetLastToken(), "token-2");
}

TEST_F(ImageApiTest, AnotherUserGetsAnotherToken) {
    SetUser("anna", "secret");
    WaitForSkippingPauses(RequestBoards());
    SetUser("bert", "other");
    WaitForSkippingPauses(RequestBoards());
    EXPECT_EQ(GetLastToken(), "token-2");
}

TEST_F(ImageApiTest, ATokenThatArrivesAfterAChangeOfTheUserIsNotUsedForTheNewUser) {
    SetUser("carl", "secret");
    auto requestOfCarl = RequestBoards();
    // Now the client is waiting for Carl's token.
    SetUser("dora", "other");
    WaitForSkippingPauses(std::move(requestOfCarl));
    WaitForSkippingPauses(RequestBoards());
    EXPECT_EQ(GetLastToken(), "token-2") << "the client used Carl's token for Dora";
}

TEST_F(ImageApiTest, ASearchForAnArtistSignsInFromPage101On) {
    // The API shows these pages only to signed-in users. Since the user has entered no credentials, the program uses
    // its own.
    WaitForSkippingPauses(QRNCmd::GetArtistsAsync(QRNKey::Agency, "Ann", Photos, "id", 100, English(), {}));
    EXPECT_EQ(GetLastToken(), "");
    WaitForSkippingPauses(QRNCmd::GetArtistsAsync(QRNKey::Agency, "Ann", Photos, "id", 101, English(), {}));
    EXPECT_EQ(GetLastToken(), "token-1");
    EXPECT_TRUE(GetLastRequest("auth/").body.contains("username=" + Deployment::Current().keys.FallbackUser.toUtf8()));
}

TEST_F(ImageApiTest, ARefusedSignInReturnsTheReasonAndNoToken) {
    SetJsonAnswer("auth/", R"({"error":"invalid_grant","error_description":"Wrong password"})", 400);
    const QRN_AuthToken answer = WaitForSkippingPauses(QRNAuth::GetLoginAsync(QRNKey::Agency, {"anna", "x"}, {}));
    EXPECT_EQ(answer.error_description, "Wrong password");
    EXPECT_EQ(answer.Token(), "");
    EXPECT_THAT(Events(), IsEmpty()) << "a wrong password is reported as a failure of the program";
}

TEST_F(ImageApiTest, AfterARefusedSignInTheRequestIsNotSentAndTheNextOneSignsInAgain) {
    SetJsonAnswer("auth/", R"({"error":"invalid_grant","error_description":"Wrong password"})", 400, 1);
    const auto failure = CatchFailure<APIQRNAuthException>(RequestBoards());
    ASSERT_TRUE(failure);
    EXPECT_THAT(failure->what(), HasSubstr("quarrin.example"));
    EXPECT_EQ(agency_.CountRequests("images/"), 0);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::ImageApiAuthorizationFailed, AppEvent::ImageApiCallFailed,
                                      AppEvent::GetBoardsFailed));
    EXPECT_NO_THROW(WaitForSkippingPauses(RequestBoards()));
}

TEST_F(ImageApiTest, AnUnreadableAnswerToASignInIsReportedWithTheUserNameButWithoutThePassword) {
    agency_.SetAnswer("auth/", AgencyAnswer::Nonsense());
    QString reported;
    const Connection onReport = VL::Reported.connect([&](AppEvent, auto&&, const QString& text) { reported += text; });
    EXPECT_THROW(WaitForSkippingPauses(QRNAuth::GetLoginAsync(QRNKey::Agency, {"anna", "hunter2"}, {})), Exception);
    EXPECT_EQ(CountEvents(AppEvent::ImageApiSignInFailed), 1);
    EXPECT_TRUE(reported.contains("anna"));
    EXPECT_FALSE(reported.contains("hunter2"));
}

TEST_F(ImageApiTest, ASearchByImageUploadsThePreviewAndThenSendsItsAddress) {
    const QUuid assetID = QUuid::createUuid();
    WritePreview(assetID);
    const QString address = WaitForSkippingPauses(QRN::UploadThumb(assetID, {}));
    const AgencyRequest upload = GetLastRequest("images/");
    EXPECT_EQ(upload.method, "PUT");
    EXPECT_EQ(upload.headers.Get("Content-Type"), "image/jpeg");
    EXPECT_EQ(upload.body, "picture");
    EXPECT_EQ(agency_.Address(upload.path), address);

    WaitForSkippingPauses(QRNCmd::GetSearchByImageAsync(QRNKey::AccountSite, address, English(), {}));
    EXPECT_EQ(GetLastRequest("images/").query.queryItemValue("image_url", QUrl::FullyDecoded), address);
}

TEST_F(ImageApiTest, AMissingPreviewIsNotUploaded) {
    const QUuid assetWithoutPreview = QUuid::createUuid();
    EXPECT_THROW(WaitForSkippingPauses(QRN::UploadThumb(assetWithoutPreview, {})), Exception);
    EXPECT_EQ(agency_.CountRequests("images/"), 0);
}

TEST_F(ImageApiTest, TheUploadOfAPreviewFailsIfTheAPIIsUnavailable) {
    const QUuid assetID = QUuid::createUuid();
    WritePreview(assetID);
    agency_.SetAnswer("images/", AgencyAnswer::Unavailable());
    EXPECT_THROW(WaitForSkippingPauses(QRN::UploadThumb(assetID, {})), HttpException);
}

TEST_F(ImageApiTest, AnAnswerWithoutAListOfAssetsIsAnError) {
    for (const char* answer : {"{}", "null", R"({"message":"Later"})", R"({"result_count":3})", "<html>"})
        EXPECT_THROW(ReadAssets(answer), Exception) << answer;
}

TEST_F(ImageApiTest, AnAnswerThatCountsNoResultsNeedsNoList) {
    EXPECT_TRUE(ReadAssets(R"({"result_count":0})").assets(Videos)->empty());
}

TEST_F(ImageApiTest, PhotosAndVideosAndMissingIDsAreReadFromTheirOwnLists) {
    const QRN_Assets found = ReadAssets(R"({"images":[],"videos":[{"id":"1"}]})");
    EXPECT_TRUE(found.assets(Photos)->empty());
    EXPECT_EQ(found.assets(Videos)->size(), 1);
    EXPECT_EQ(ReadAssets(R"({"videos_not_found":["1"]})").assetsNotFound(Videos), QStringList{"1"});
}

TEST_F(ImageApiTest, TheTypeOfAnAssetDependsOnItsStyleAndFamily) {
    SetDomain(Literals::LumbreDomain);
    EXPECT_EQ(ParseImage(R"("graphical_style":"photo","asset_family":"creative")").AssetType(), AssetType::Photo);
    EXPECT_EQ(ParseImage(R"("graphical_style":"photo","asset_family":"editorial")").AssetType(),
              AssetType::EditorialPhoto);
    EXPECT_EQ(ParseImage(R"("graphical_style":"illustration")").AssetType(), AssetType::Illustration);
    EXPECT_EQ(Json::Read<QRN_Video>(R"({"asset_family":"editorial"})").AssetType(), AssetType::EditorialVideo);
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(ImageApiTest, AnAssetOfAnUnknownStyleOrFamilyCountsAsAPhotoAndIsReported) {
    EXPECT_EQ(ParseImage(R"("graphical_style":"photo")").AssetType(), AssetType::Photo);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::UnknownAssetFamily));
    EXPECT_EQ(ParseImage(R"("graphical_style":"hologram","asset_family":"editorial")").AssetType(), AssetType::Photo);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::UnknownAssetFamily, AppEvent::UnknownGraphicalStyle));
}

TEST_F(ImageApiTest, AnIllustrationCountsAsAPhotoOnQuarrin) {
    // Quarrin has no illustrations of its own.
    SetDomain(Literals::QuarrinDomain);
    EXPECT_EQ(ParseImage(R"("graphical_style":"illustration")").AssetType(), AssetType::Photo);
}

TEST_F(ImageApiTest, AnImportThatFindsNoArtistNamesKeepsTheStoredOnes) {
    Dbs::Admin().AddQuarrinArtistName("Ann");
    // The import has an asset of the user, but the API hasn't described it yet.
    QRN_AssetMasterIDToQRNMap importedAssets;
    importedAssets.TryAddID(Photos, {.MasterID = "1", .OnKRT = true});
    importedAssets.UpdateQRNArtistNamesToAdmin();
    EXPECT_EQ(Dbs::Admin().QuarrinArtistNamesAsString(), "Ann");

    const auto asset = std::make_shared<QRN_Image>(ParseImage(R"("artist":"Bea")"));
    importedAssets.SetForID(QRNKey::Agency, Photos, "1", asset);
    importedAssets.UpdateQRNArtistNamesToAdmin();
    EXPECT_EQ(Dbs::Admin().QuarrinArtistNamesAsString(), "Bea");
}

TEST_F(ImageApiTest, ALumbreIDThatIsNoNumberIsIgnored) {
    constexpr qint64 NoLumbreID = -1;
    EXPECT_EQ(ParseImage(R"("alternative_ids":{"LumbrePhoto":"12x"})").LumbreID(), NoLumbreID);
}

TEST_F(ImageApiTest, TheDateOfAPhotoDoesNotDependOnItsTimeZone) {
    // In UTC, this moment is still in April.
    EXPECT_EQ(ParseImage(R"("date_created":"2020-05-01T01:00:00+02:00")").DateCreated()->Date(), QDate(2020, 5, 1));
}

TEST_F(ImageApiTest, ColorAndAllowedUseAreReadFromTheTextsOfTheAPI) {
    const QRN_Image photo = ParseImage(R"("color_type":"color",
        "allowed_use":{"release_info":"Model NOT Released","how_can_i_use_it":"Editorial use only"})");
    EXPECT_EQ(photo.VisualColor(), "Color");
    EXPECT_FALSE(photo.HasRelease());
    EXPECT_TRUE(photo.EditorialUse());
}

TEST_F(ImageApiTest, AKeywordWithoutATextOrAValidIDBecomesNoTerm) {
    // The second keyword has an empty text. The third one has no valid ID, and the answer lacks its text.
    const QRN_Image photo =
        ParseImage(R"("keywords":[{"keyword_id":"5","text":"Sea"},{"keyword_id":"6","text":""},{"keyword_id":"x"}])");
    ASSERT_EQ(photo.Terms().size(), 1);
    EXPECT_EQ(photo.Terms().front()->ID(), 5);
}

TEST_F(ImageApiTest, KeywordsWithAnEmptyTextAreNotCounted) {
    // If this number differs from that of the terms in the catalogue, the sync copies all keywords of the asset. It may
    // be too high, since it also counts a keyword whose text is missing in the answer.
    const QRN_Image photo =
        ParseImage(R"("keywords":[{"keyword_id":"5","text":"Sea"},{"keyword_id":"6","text":""},{"keyword_id":"x"}])");
    EXPECT_EQ(photo.ValidKeywordCount(), 2);
}

TEST_F(ImageApiTest, TheLargestWidthAndHeightMayComeFromDifferentSizes) {
    const QRN_Image photo = ParseImage(
        R"("download_sizes":[{"frame_size":"1920X1080"},{"frame_size":"720 x 1280"},{"frame_size":"large"}])");
    EXPECT_EQ(photo.LargestDownloadWidth(), 1920);
    EXPECT_EQ(photo.LargestDownloadHeight(), 1280);
}

TEST_F(ImageApiTest, APreviewIsFoundByItsSizeAndWatermark) {
    // The preview of a photo is called "comp", and that of a video "poster".
    const QRN_Image photo = ParseImage(R"("display_sizes":[
        {"name":"comp","uri":"clean"}, {"name":"comp","is_watermarked":true,"uri":"marked"},
        {"name":"poster","uri":"poster"}])");
    EXPECT_EQ(photo.Thumb612Url(), "marked");
    EXPECT_EQ(photo.NonWatermarkedThumbUrl(Photos), "clean");
    EXPECT_EQ(photo.NonWatermarkedThumbUrl(Videos), "poster");
}

TEST_F(ImageApiTest, AMissingCollectionIsReported) {
    EXPECT_EQ(ParseImage("").LumbreCollection(), AssetLumbreCollection::None);
    EXPECT_EQ(CountEvents(AppEvent::UnknownImageCollection), 1);
}

} // namespace Velmora

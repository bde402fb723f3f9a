#include "StandIn/SimulatedSignInRelay.h"
#include "StandIn/services/SimulatedAccounting.h"
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "portal/KRTUI.h"
#include "runtime/AppEvent.h"
#include "services/BriefFeeds.h"
#include "services/CONTCmd.h"
#include "services/LBRCmd.h"
#include "services/QRNCmd.h"
#include "services/QRNW.h"
#include "services/TRUAuth.h"
#include "services/TRUCmd.h"
#include "services/WEX.h"
#include "support/ScriptedServiceTest.h"

namespace Velmora {

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// For parameters that say which kind of assets a request is about.
constexpr bool Photos = false, Videos = true;

/// Tests the clients of the agency's services against the stand-in, which simulates these services. "Published" assets
/// are those that the agency sells.
class SitesTest : public ScriptedServiceTest {
protected:
    SitesTest() { agency_.GetService<SimulatedSignInRelay>()->SignInWithoutWebPage(AgencySite::Quarrin); }

    /// Publishes an asset and returns its ID.
    QString Publish(const PublishedWork& work) { return agency_.GetService<SimulatedLibrary>()->Publish(work); }

    /// Makes the services treat the client as signed out, as after the end of a session.
    static void DeleteSessionCookies() { KRTUI::GetPortalSiteCookies()->Clear("127.0.0.1"); }

    /// Returns how often the program signed in at the portal's web site. Other services accept its session.
    int CountWebSignIns() const { return agency_.CountRequests("portal/ui/sessions"); }

    /// Returns the IDs of the assets in an answer of the image API.
    static QStringList GetIDs(const QRN_Assets& answer, bool videos) {
        QStringList ids;
        const auto assets = answer.assets(videos).value();
        for (const QRN_Asset* asset : assets)
            ids << asset->id;
        return ids;
    }

    static QRN_Assets ReadAnswer(Task<QByteArray> answer) {
        return WaitFor(QRNCmd::ParseAssetsFromAnswerAsync(WaitFor(std::move(answer))));
    }

    /// Returns an ID that no published asset has.
    static QString GetUnknownID() { return "1"; }

    static const Language& English() { return Refs::Languages().DefaultLanguage(); }

    /// Makes the portal's web site unavailable. The accounting service then can't accept its session, so the user must
    /// sign in there with a password.
    void MakePortalSessionUnavailable() { agency_.SetAnswer("portal/ui/", AgencyAnswer::Unavailable()); }

    /// Stores the user's password for the accounting service in the settings.
    static void SetAccountingPassword(const QString& password) {
        Dbs::Admin().SetCredentials(&AdminFields::TRU, "", password);
    }

    static void SetWexUser(const QString& name, const QString& password) {
        Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, name, password);
    }

    /// The agency's two brands. The image API has a key for each of them, and returns different data.
    static constexpr QRNKey BothBrands[] = {QRNKey::Agency, QRNKey::SecondBrand};
};

} // namespace

TEST_F(SitesTest, ARequestForThePortfolioOfAnArtistEncodesSpecialCharactersInTheName) {
    // The stand-in counts the assets of the artist that it finds in the request. With "&" in the address, that would
    // only be "Ä".
    Publish({.artist = "Ä & B"});
    constexpr int FirstPage = 1;
    const QByteArray page = WaitFor(QRNWCmd::GetPortfolioAsync("Ä & B", FirstPage, Photos, {}));
    EXPECT_TRUE(page.contains(R"(data-result-count="1")")) << page.data();
}

TEST_F(SitesTest, ABoardOnQuarrinListsItsAssets) {
    const QString video = Publish({.isVideo = true});
    const QString board =
        agency_.GetService<SimulatedLibrary>()->Add({.brand = AgencySite::Quarrin, .masterIDs = {video}}).id;
    // In spite of its name, BoardID returns the ID of the asset.
    EXPECT_EQ(WaitFor(QRNWCmd::GetBoardAsync(board, {})).assets.at(0).BoardID(), video);
}

TEST_F(SitesTest, TheDetailsOfAssetsOnABoardContainTheirPreviews) {
    const auto details = WaitFor(QRNWCmd::GetBoardAssetsAsync({Publish({}), Publish({.isVideo = true})}, {}));
    ASSERT_EQ(details.size(), 2);
    const auto &photo = details[0], &video = details[1];
    // The agency calls a preview with a watermark "comp". The stand-in has such pictures at these addresses.
    EXPECT_TRUE(photo.CompUrl().endsWith("/marked.jpg")) << photo.CompUrl().toStdString();
    EXPECT_EQ(photo.CompUrl(), photo.delivery_urls.comp_watermarked);
    EXPECT_TRUE(photo.VideoThumbUrl().isEmpty()) << "a photo has the preview of a video";
    EXPECT_FALSE(video.VideoThumbUrl().isEmpty()) << "a video has no preview";
}

TEST_F(SitesTest, TheHeightOfTheLargestSizeIsFoundEvenIfTheAnswerDoesNotSayWhichSizeThatIs) {
    // The stand-in offers each photo in two sizes. The larger one has this height.
    constexpr int LargeHeight = 4000;
    auto details = WaitFor(QRNWCmd::GetBoardAssetsAsync({Publish({})}, {}));
    ASSERT_EQ(details.size(), 1);
    details[0].largest_size.reset();
    EXPECT_EQ(details[0].LargestHeight(), LargeHeight);
}

TEST_F(SitesTest, ThePageOfAnAssetOnLumbreContainsItsMasterID) {
    const QString photo = Publish({.lumbreID = "3000000000"});
    EXPECT_TRUE(
        WaitFor(LBRCmd::GetADPAsync(LBRCmd::Kind::Photo, 3'000'000'000, English(), {})).contains(photo.toUtf8()));
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(SitesTest, ARequestToAnUnavailableSiteIsSentThreeTimesAndReported) {
    agency_.SetAnswer("quarrin/", AgencyAnswer::Unavailable());
    EXPECT_THROW(WaitFor(QRNWCmd::GetPortfolioAsync("Ann", 1, Videos, {})), APIHttpException);
    EXPECT_EQ(agency_.CountRequests("quarrin/"), 3);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::SiteCallFailed, AppEvent::GetSitePortfolioFailed));
}

TEST_F(SitesTest, ARequestForAnAssetThatLumbreDoesNotHaveIsReported) {
    constexpr qint64 UnknownID = 1;
    EXPECT_THROW(WaitFor(LBRCmd::GetADPAsync(LBRCmd::Kind::Video, UnknownID, English(), {})), APIHttpException);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::SecondBrandCallFailed, AppEvent::GetSecondBrandAssetFailed));
}

TEST_F(SitesTest, TheImageApiFindsAPhotoByAPhrase) {
    // The program sends the phrase in an address, where "&" has another meaning if it isn't encoded.
    Publish({.title = "Red boat", .keywords = {{"5", "sea & sky"}}});
    for (const QRNKey brand : BothBrands) {
        const QByteArray answer = WaitFor(QRNCmd::GetSearchPhraseAsync(brand, "red sea &", English(), "title", {}));
        EXPECT_EQ(Json::Read<QRN_Images>(answer).images.at(0).title, "Red boat");
    }
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(SitesTest, TheImageApiFindsIDsOnlyAmongAssetsOfTheRequestedKind) {
    const QString photo = Publish({});
    const QString editorialVideo = Publish({.isVideo = true, .isEditorial = true});
    const QString creativeVideo = Publish({.isVideo = true});
    const QStringList videos = {editorialVideo, creativeVideo};
    for (const QRNKey brand : BothBrands) {
        EXPECT_EQ(GetIDs(ReadAnswer(QRNCmd::GetSearchIDsAsync(brand, "images", {photo, GetUnknownID()}, {})), Photos),
                  QStringList{photo});
        EXPECT_EQ(GetIDs(ReadAnswer(QRNCmd::GetSearchIDsAsync(brand, "videos/editorial", videos, {})), Videos),
                  QStringList{editorialVideo});
        EXPECT_EQ(GetIDs(ReadAnswer(QRNCmd::GetSearchIDsAsync(brand, "videos/creative", videos, {})), Videos),
                  QStringList{creativeVideo});
    }
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(SitesTest, ADetailedSearchFindsAPhotoByAPhraseAndReturnsItsSize) {
    // The stand-in gives all photos this width.
    constexpr int PhotoWidth = 6000;
    Publish({.title = "Red boat"});
    constexpr int Page = 1, PageSize = 30;
    const QString anyArtist = "";
    for (const QRNKey brand : BothBrands) {
        const QRN_Assets photos =
            WaitFor(QRNCmd::GetDetailedSearchAsync(brand, "images", "boat", anyArtist, "newest", Page, PageSize, {}));
        EXPECT_EQ(photos.images.value().at(0).max_dimensions.value().width, PhotoWidth);
    }
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(SitesTest, ADetailedSearchFindsAVideoByItsArtistAndReturnsItsSize) {
    // The stand-in gives all videos this width.
    constexpr int VideoWidth = 3840;
    const QString artistWithSpecialCharacters = "Ä & B", anyPhrase = "";
    const QString video = Publish({.artist = artistWithSpecialCharacters, .isVideo = true});
    constexpr int Page = 1, PageSize = 30;
    for (const QRNKey brand : BothBrands) {
        const QRN_Assets videos = WaitFor(QRNCmd::GetDetailedSearchAsync(
            brand, "videos", anyPhrase, artistWithSpecialCharacters, "newest", Page, PageSize, {}));
        EXPECT_EQ(GetIDs(videos, Videos), QStringList{video});
        EXPECT_EQ(videos.videos.value().at(0).LargestDownloadWidth(), VideoWidth);
    }
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(SitesTest, TheImageApiReturnsTheKeywordsOfAPhotoAndOfAVideo) {
    const QString photo = Publish({.keywords = {{"5", "sea & sky"}}});
    const QString video = Publish({.isVideo = true, .keywords = {{"5", "sea & sky"}}});
    for (const QRNKey brand : BothBrands) {
        const QRN_Assets photos = ReadAnswer(QRNCmd::GetKeywordsAsync(brand, Photos, {photo}, English(), {}));
        EXPECT_EQ(photos.assets(Photos).value().at(0)->keywords.at(0).text, "sea & sky");
        const QRN_Assets videos = ReadAnswer(QRNCmd::GetKeywordsAsync(brand, Videos, {video}, English(), {}));
        EXPECT_EQ(videos.assets(Videos).value().at(0)->keywords.at(0).text, "sea & sky");
    }
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(SitesTest, TheClientOfTheImageApiReadsPreviewsAndUnknownIDsFromAnAnswer) {
    // The client requests two IDs, and only one of them belongs to an asset.
    const QString photo = Publish({}), video = Publish({.isVideo = true});
    for (const QRNKey brand : BothBrands)
        for (const auto& [isVideo, id] : {std::pair(Photos, photo), {Videos, video}}) {
            const QRN_Assets answer = WaitFor(
                QRNCmd::GetAssetsByIDAsync(brand, isVideo, {id, GetUnknownID()}, QRNCmd::FieldsThumbs, English(), {}));
            EXPECT_EQ(answer.assetsNotFound(isVideo), QStringList{GetUnknownID()});
            const QRN_Asset* asset = answer.assets(isVideo).value().at(0);
            EXPECT_EQ(asset->IsVideo(), isVideo);
            EXPECT_TRUE(WaitFor(HttpClient({}).Send({.address = asset->Thumb612Url()})).IsSuccess())
                << "the preview can't be downloaded";
        }
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(SitesTest, ForPagesAfterThe100thTheProgramSignsInAtTheImageApiWithItsOwnCredentials) {
    // The API refuses to show these pages to visitors who aren't signed in, and the user has entered no credentials.
    Publish({.artist = "Ä & B", .isVideo = true});
    constexpr int Page = 101;
    for (const QRNKey brand : BothBrands) {
        const QByteArray answer = WaitFor(QRNCmd::GetArtistsAsync(brand, "Ä & B", Videos, "id", Page, English(), {}));
        EXPECT_EQ(Json::Read<QRN_Videos>(answer).result_count, 1) << "this should count the videos of all pages";
    }
    EXPECT_THAT(Events(), IsEmpty()) << "a failure was reported";
}

TEST_F(SitesTest, BothFeedsOfBriefsSupplyTheSameBrief) {
    // A brief is the agency's request for certain pictures. Two services list them, in different formats.
    const QString example = Publish({});
    agency_.GetService<SimulatedBriefFeeds>()->Add(
        {.title = "Coasts", .regions = {"Peru", "Asia"}, .examples = {example}});
    for (const FIR_Brief& message :
         {WaitFor(FIRCmd::GetBriefs({})).at(0), WaitFor(DOCmd::GetBriefsAsync({})).asList().at(0)}) {
        BriefFields brief;
        ReadFromKRT(brief, message);
        EXPECT_EQ(brief.Title, "Coasts");
        EXPECT_EQ(brief.Regions, "Peru, Asia");
        EXPECT_TRUE(brief.ExampleImages.contains(example));
        EXPECT_TRUE(brief.ThumbUrl.contains(example));
        EXPECT_TRUE(brief.StartsAt);
    }
}

TEST_F(SitesTest, TheAccountingServiceSuppliesTheLastStatementOfAContract) {
    agency_.GetService<SimulatedAccounting>()->GetContributorData(AgencySite::Quarrin).statements = {
        {{2020, 11, 1}, "November\n"}, {{2020, 3, 1}, "March\n"}};
    const DateTime lastMonth = WaitFor(TRUCmd::GetAvailableStatementPeriod({})).GetLastPeriodDate().value();
    EXPECT_EQ(lastMonth, DateTime(2020, 11, 1));
    const QString contract = WaitFor(TRUCmd::GetAvailableContracts(lastMonth, {})).contracts.at(0).id;
    EXPECT_EQ(WaitFor(TRUCmd::CreateReportsExport(lastMonth, contract, false, {})), "November\n");
}

TEST_F(SitesTest, TheSummaryOfAStatementCountsItsSales) {
    // The program requests this summary from the accounting service, which is simulated here. In a statement, the first
    // line has the names of the columns. The second one is a sale.
    agency_.GetService<SimulatedAccounting>()->GetContributorData(AgencySite::Quarrin).statements = {
        {{2020, 11, 1}, "columns\nsale\n"}};
    const DateTime month(2020, 11, 1);
    const QString contract = WaitFor(TRUCmd::GetAvailableContracts(month, {})).contracts.at(0).id;
    EXPECT_TRUE(WaitFor(TRUCmd::GetReportsSummary(month, contract, {})).contains("Licences: 1"));
}

TEST_F(SitesTest, TheAccountingClientUsesTheSessionOfThePortalsWebSite) {
    // The accounting service accepts visitors who are signed in at the portal's web site. So the client signs in there,
    // once for all requests, and the user needs no password for the accounting service.
    WaitFor(TRUCmd::GetProfileAsync({}));
    WaitFor(TRUCmd::GetProfileAsync({}));
    EXPECT_EQ(CountWebSignIns(), 1);
    EXPECT_EQ(agency_.CountRequests("accounting/signin"), 0) << "the client also sent the password of the service";
}

TEST_F(SitesTest, TheSignInPageOfTheAccountingServiceIsNotMistakenForAnAnswer) {
    // The service shows this page in place of the profile when the session has expired. The first request signs in.
    WaitFor(TRUCmd::GetProfileAsync({}));
    DeleteSessionCookies();
    EXPECT_THROW(WaitFor(TRUCmd::GetProfileAsync({})), TRUAuthException);
}

TEST_F(SitesTest, AnAnswerOfTheAccountingServiceCanSayThatTheSessionHasExpired) {
    SetJsonAnswer("accounting/reports/periods", R"({"Status":"SessionExpired"})");
    EXPECT_THROW(WaitFor(TRUCmd::GetAvailableStatementPeriod({})), TRUAuthException);
}

TEST_F(SitesTest, WithoutThePortalsSessionTheAccountingServiceNeedsItsPassword) {
    // Usually, the accounting service accepts the session of the portal's web site.
    MakePortalSessionUnavailable();
    const QString wrongPassword = "wrong";
    EXPECT_FALSE(WaitFor(TRUAuth::GetLoginAsync(wrongPassword, {}))) << "the sign-in succeeded with a wrong password";

    // Now the client signs in with the right password before it requests the profile.
    SetAccountingPassword(SimulatedAccounting::Password);
    EXPECT_TRUE(WaitFor(TRUCmd::GetProfileAsync({})).contains("ytd-downloads")) << "the answer isn't the profile";
}

TEST_F(SitesTest, ASignInAtTheAccountingServiceSucceedsEvenIfAVeryLongPageFollows) {
    // TRUAuth signs in at the accounting service. It sends the password only if the service can't use the session of
    // the portal's web site. After the sign-in, the service redirects the client to its start page. Usually, the
    // program treats an answer of more than 256,000 bytes as a failure.
    MakePortalSessionUnavailable();
    SetAccountingPassword(SimulatedAccounting::Password);
    constexpr auto StartPage = "accounting/home";
    agency_.SetAnswer(StartPage, AgencyAnswer::Html(QByteArray(300'000, 'x')));
    const bool isSignedIn = WaitFor(TRUAuth::GetLoginAsync({}, {}));
    EXPECT_TRUE(isSignedIn);
}

TEST_F(SitesTest, ASignInAtTheAccountingServiceFailsIfItsFormIsUnavailable) {
    // The client sends the password only if the service can't accept the session of the portal's web site.
    MakePortalSessionUnavailable();
    SetAccountingPassword(SimulatedAccounting::Password);
    const QString addressOfForm = "accounting/signin";
    agency_.SetAnswer(addressOfForm, AgencyAnswer::Unavailable());
    const bool isSignedIn = WaitFor(TRUAuth::GetLoginAsync({}, {}));
    EXPECT_FALSE(isSignedIn);
}

TEST_F(SitesTest, BriefsCanBeRequestedFromTheContributorAppByTheirTypeTagOrID) {
    // A brief is the agency's request for certain pictures. The agency has an app for contributors that lists briefs,
    // and CONTCmd is the client of its server. The quotation mark checks that the client encodes the ID of a tag.
    const QString tagID = "1\"2";
    const QString example = Publish({.keywords = {{tagID, "sea"}}});
    const int id = agency_.GetService<SimulatedBriefFeeds>()
                       ->Add({.title = "A & B", .type = "custom", .examples = {example}})
                       .id.toInt();
    WaitFor(CONTCmd::Init({}));
    EXPECT_EQ(WaitFor(CONTCmd::GetBriefs(BriefType::Custom, {})).briefs.size(), 1);
    EXPECT_EQ(WaitFor(CONTCmd::GetBriefs(BriefType::Creative, {})).briefs.size(), 0);
    // The tags of a brief are the keywords of its examples.
    EXPECT_EQ(WaitFor(CONTCmd::GetBriefsByTagId(tagID, {})).results.briefs.size(), 1);
    EXPECT_EQ(WaitFor(CONTCmd::GetBrief(id, {})).brief->CleanTitle(), "A & B");
}

TEST_F(SitesTest, TheClientOfTheContributorAppSignsInOnceForAllRequests) {
    // The agency has an app for contributors, and CONTCmd is a client of its server. The server accepts visitors who
    // are signed in at the portal's web site. The first request signs in there, and the other two use the same session.
    WaitFor(CONTCmd::Init({}));
    EXPECT_TRUE(WaitFor(CONTCmd::GetLastRewardsUpdate({}))->Date());
    constexpr auto StartPage = "start";
    WaitFor(CONTCmd::DownloadFile(StartPage, GetTempPath("page")));
    EXPECT_GT(QFile(GetTempPath("page")).size(), 0);
    EXPECT_EQ(CountWebSignIns(), 1);
}

TEST_F(SitesTest, AfterTheSessionHasExpiredOneRequestToTheContributorAppFailsAndTheNextSucceeds) {
    WaitFor(CONTCmd::Init({}));
    DeleteSessionCookies();
    // This request fails, but signs in again.
    EXPECT_FALSE(WaitFor(CONTCmd::GetMember({})));
    EXPECT_THAT(Events(), ElementsAre(AppEvent::ContributorCallFailed, AppEvent::GetMemberFailed));
    EXPECT_EQ(WaitFor(CONTCmd::GetMember({})).value().reward_level, 2);
}

TEST_F(SitesTest, AfterARedirectTheContributorAppGetsTheSamePostRequestAgain) {
    // Many clients would send a GET request without a body to the new address.
    WaitFor(CONTCmd::Init({}));
    agency_.SetAnswer("contributor/api/brief", AgencyAnswer::Redirect("api/moved"));
    SetJsonAnswer("contributor/api/moved", R"({"brief":{"brief_id":9}})");
    EXPECT_EQ(WaitFor(CONTCmd::GetBrief(9, {})).brief->brief_id, 9);
    EXPECT_EQ(GetLastRequest("contributor/").method, "POST");
    EXPECT_EQ(GetLastRequest("contributor/").body, R"({"brief_id":9})");
}

TEST_F(SitesTest, AFailedDownloadKeepsTheOldFile) {
    const QString path = GetTempPath("file");
    constexpr int Once = 1;
    SetJsonAnswer("contributor/file", "content", 200, Once);
    WaitFor(CONTCmd::DownloadFile("file", path));
    // The second request gets the stand-in's usual answer. That is a sign-in page, since DownloadFile never signs in.
    EXPECT_THROW(WaitFor(CONTCmd::DownloadFile("file", path)), APIKRTAuthException);
    SetJsonAnswer("contributor/file", "Not found", 404);
    EXPECT_THROW(WaitFor(CONTCmd::DownloadFile("file", path)), HttpException);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "content");
}

TEST_F(SitesTest, WithoutCredentialsTheWexClientSendsNothing) {
    // WEX is an API of the agency. It returns a token for a name and a password.
    EXPECT_THROW(WaitFor(WEXCmd::TestAPIAsync()), APIKRTEmptyAuthException);
    EXPECT_EQ(agency_.CountRequests("auth/"), 0);
}

TEST_F(SitesTest, TheWexClientFailsWithAWrongPassword) {
    // WEX is an API of the agency. It returns a token for a name and a password.
    SetWexUser(SimulatedTokenService::User, "wrong");
    EXPECT_THROW(WaitFor(WEXCmd::TestAPIAsync()), APIKRTAuthException);
}

TEST_F(SitesTest, TheWexClientUsesItsTokenForTheNextRequestToo) {
    // WEX is an API of the agency. It returns a token for a name and a password.
    SetWexUser(SimulatedTokenService::User, SimulatedTokenService::Password);
    WaitFor(WEXCmd::TestAPIAsync());
    WaitFor(WEXCmd::TestAPIAsync());
    EXPECT_EQ(agency_.CountRequests("auth/"), 1);
}

TEST_F(SitesTest, TheWexClientSignsInAgainWhenItsTokenIsRefused) {
    // WEX is an API of the agency. It returns a token for a name and a password.
    SetWexUser(SimulatedTokenService::User, SimulatedTokenService::Password);
    WaitFor(WEXCmd::TestAPIAsync());
    agency_.GetService<SimulatedTokenService>()->ExpireTokens();
    const qint64 start = clock_.MonotonicMs();
    WaitForSkippingPauses(WEXCmd::TestAPIAsync());
    EXPECT_EQ(agency_.CountRequests("auth/"), 2);
    EXPECT_EQ(clock_.MonotonicMs() - start, 5'000) << "there wasn't exactly one pause before the second attempt";
}

TEST_F(SitesTest, AFailureOfWexHasTheReasonThatTheServiceGives) {
    // WEX is an API of the agency. It returns a token for a name and a password.
    SetWexUser(SimulatedTokenService::User, SimulatedTokenService::Password);
    SetJsonAnswer("exchange/", R"({"error_description":"Closed today"})", 403);
    EXPECT_EQ(CatchFailure<APIHttpException>(WEXCmd::TestAPIAsync()).value().Text(), "Closed today");
}

TEST_F(SitesTest, TheWexClientDoesNotUseTheTokenOfThePreviousUser) {
    // WEX is an API of the agency. It returns a token for a name and a password.
    SetWexUser(SimulatedTokenService::User, SimulatedTokenService::Password);
    WaitFor(WEXCmd::TestAPIAsync());
    // The service doesn't know the new user, so only the old token would be accepted.
    SetWexUser("somebody", "else");
    EXPECT_THROW(WaitFor(WEXCmd::TestAPIAsync()), APIKRTAuthException);
}

} // namespace Velmora

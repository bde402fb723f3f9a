#include "StandIn/SignInRelay.h"
#include "StandIn/services/Accounting.h"
#include "StandIn/services/BriefFeeds.h"
#include "StandIn/services/Library.h"
#include "StandIn/services/TokenService.h"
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

namespace {

/// Tests the clients of the agency's services against the stand-in.
class SitesTest : public ScriptedServiceTest {
protected:
    SitesTest() { agency_.GetService<SignInRelay>()->SignInDirectly(AgencySite::Quarrin); }

    static void DeleteSessionCookies() { KRTUI::Cookies()->Clear("127.0.0.1"); }

    int CountWebSignIns() const { return agency_.CountRequests("portal/ui/sessions"); }
};

} // namespace

TEST_F(SitesTest, TheAgencysWebSitesShowPublishedAssets) {
    const QString photo = agency_.GetService<Library>()->Publish({.lumbreID = "3000000000", .artist = "Ä & B"});
    const QString video = agency_.GetService<Library>()->Publish({.isVideo = true});
    const QString board = agency_.GetService<Library>()->Add({.brand = AgencySite::Quarrin, .masterIDs = {video}}).id;

    EXPECT_TRUE(WaitFor(QRNWCmd::GetPortfolioAsync("Ä & B", 1, false, {})).contains(R"(data-result-count="1")"));
    EXPECT_EQ(WaitFor(QRNWCmd::GetBoardAsync(board, {})).assets.at(0).BoardID(), video);
    auto details = WaitFor(QRNWCmd::GetBoardAssetsAsync({photo, video}, {}));
    ASSERT_EQ(details.size(), 2);
    EXPECT_EQ(details[0].CompUrl(), details[0].delivery_urls.comp_watermarked);
    EXPECT_TRUE(details[0].VideoThumbUrl().isEmpty() && !details[1].VideoThumbUrl().isEmpty());
    // Without this member, the largest of the other sizes counts.
    details[0].largest_size.reset();
    EXPECT_EQ(details[0].LargestHeight(), 4000);
    const Language& language = Refs::Languages().DefaultLanguage();
    EXPECT_TRUE(
        WaitFor(LBRCmd::GetADPAsync(LBRCmd::Kind::Photo, 3'000'000'000, language, {})).contains(photo.toUtf8()));
    EXPECT_THAT(Events(), ElementsAre());

    agency_.SetAnswer("quarrin/", AgencyAnswer::Unavailable());
    const int before = agency_.CountRequests("quarrin/");
    EXPECT_THROW(WaitFor(QRNWCmd::GetPortfolioAsync("A", 1, true, {})), APIHttpException);
    EXPECT_EQ(agency_.CountRequests("quarrin/") - before, 3);
    EXPECT_THROW(WaitFor(LBRCmd::GetADPAsync(LBRCmd::Kind::Video, 1, language, {})), APIHttpException);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::SiteCallFailed, AppEvent::GetSitePortfolioFailed,
                                      AppEvent::SecondBrandCallFailed, AppEvent::GetSecondBrandAssetFailed));
}

TEST_F(SitesTest, EachRequestToTheImageApiFindsItsAssets) {
    const std::vector<PublishedWork::Keyword> sea = {{"5", "sea & sky"}};
    const QString photo =
        agency_.GetService<Library>()->Publish({.artist = "Ä & B", .title = "Red boat", .keywords = sea});
    const QString news =
        agency_.GetService<Library>()->Publish({.isVideo = true, .isEditorial = true, .keywords = sea});
    const QString clip = agency_.GetService<Library>()->Publish({.artist = "Ä & B", .isVideo = true});
    const Language& english = Refs::Languages().DefaultLanguage();
    const auto read = [](Task<QByteArray> text) { return WaitFor(QRNCmd::ReadAssetsAsync(WaitFor(std::move(text)))); };
    const auto ids = [](const QRN_Assets& answer) {
        const auto hits = answer.assets(answer.videos.has_value());
        QStringList found;
        for (const QRN_Asset* hit : hits.value())
            found << hit->id;
        return found.join(',');
    };

    for (const QRNKey key : {QRNKey::Agency, QRNKey::SecondBrand}) {
        const QByteArray text = WaitFor(QRNCmd::GetSearchPhraseAsync(key, "red sea &", english, "title", {}));
        EXPECT_EQ(Json::Read<QRN_Images>(text).images.at(0).title, "Red boat");
        EXPECT_EQ(ids(read(QRNCmd::GetSearchIDsAsync(key, "images", {photo, "1"}, {}))), photo);
        EXPECT_EQ(ids(read(QRNCmd::GetSearchIDsAsync(key, "videos/editorial", {news, clip}, {}))), news);
        EXPECT_EQ(ids(read(QRNCmd::GetSearchIDsAsync(key, "videos/creative", {news, clip}, {}))), clip);

        const QRN_Assets photos =
            WaitFor(QRNCmd::GetDetailedSearchAsync(key, "images", "boat", "", "newest", 1, 30, {}));
        EXPECT_EQ(photos.images.value().at(0).max_dimensions.value().width, 6000);
        const QRN_Assets clips =
            WaitFor(QRNCmd::GetDetailedSearchAsync(key, "videos", "", "Ä & B", "newest", 1, 30, {}));
        EXPECT_EQ(ids(clips), clip);
        EXPECT_EQ(clips.videos.value().at(0).LargestDownloadWidth(), 3840);

        for (const auto& [isVideo, id] : {std::pair(false, photo), {true, news}}) {
            const QRN_Assets words = read(QRNCmd::GetKeywordsAsync(key, isVideo, {id}, english, {}));
            EXPECT_EQ(words.assets(isVideo).value().at(0)->keywords.at(0).text, "sea & sky");
            const QRN_Assets shown =
                WaitFor(QRNCmd::GetAssetsByIDAsync(key, isVideo, {id, "1"}, QRNCmd::FieldsThumbs, english, {}));
            EXPECT_EQ(shown.assetsNotFound(isVideo), QStringList{"1"});
            EXPECT_EQ(shown.assets(isVideo).value().at(0)->IsVideo(), isVideo);
            EXPECT_TRUE(
                WaitFor(HttpClient({}).Send({.address = shown.assets(isVideo)->at(0)->Thumb612Url()})).IsSuccess());
        }

        // Pages after the 100th need a sign-in. Since the user has entered no credentials, the program uses its own.
        const QByteArray late = WaitFor(QRNCmd::GetArtistsAsync(key, "Ä & B", true, "id", 101, english, {}));
        EXPECT_EQ(Json::Read<QRN_Videos>(late).result_count, 1);
    }
    EXPECT_THAT(Events(), ElementsAre());
}

TEST_F(SitesTest, BothFeedsSupplyTheSameBrief) {
    const QString example = agency_.GetService<Library>()->Publish({});
    agency_.GetService<BriefFeeds>()->Add({.title = "Coasts", .regions = {"Peru", "Asia"}, .examples = {example}});
    for (const FIR_Brief& feedBrief :
         {WaitFor(FIRCmd::GetBriefs({})).at(0), WaitFor(DOCmd::GetBriefsAsync({})).asList().at(0)}) {
        BriefFields brief;
        ReadFromKRT(brief, feedBrief);
        EXPECT_EQ(brief.Title + ": " + brief.Regions, "Coasts: Peru, Asia");
        EXPECT_TRUE(brief.ExampleImages.contains(example) && brief.ThumbUrl.contains(example) && brief.StartsAt);
    }
}

TEST_F(SitesTest, TheAccountingServiceAcceptsThePortalsSession) {
    agency_.GetService<Accounting>()->GetContributorData(AgencySite::Quarrin).statements = {{{2020, 11, 1}, "a\nb\n"},
                                                                                            {{2020, 3, 1}, "c\n"}};
    const TRU_StatementPeriod periods = WaitFor(TRUCmd::GetAvailableStatementPeriod({}));
    const DateTime last = periods.GetLastPeriodDate().value();
    EXPECT_EQ(last, DateTime(2020, 11, 1));
    const QString contract = WaitFor(TRUCmd::GetAvailableContracts(last, {})).contracts.at(0).id;
    EXPECT_TRUE(WaitFor(TRUCmd::GetReportsSummary(last, contract, {})).contains("Licences: 1"));
    EXPECT_EQ(WaitFor(TRUCmd::CreateReportsExport(last, contract, false, {})), "a\nb\n");
    EXPECT_EQ(CountWebSignIns(), 1);
    EXPECT_EQ(agency_.CountRequests("accounting/signin"), 0) << "the portal's session wasn't used";

    // When the session has expired, the service answers with its sign-in page or with a status.
    DeleteSessionCookies();
    EXPECT_THROW(WaitFor(TRUCmd::GetProfileAsync({})), TRUAuthException)
        << "the sign-in page was returned as the profile";
    SetJsonAnswer("accounting/reports/periods", R"({"Status":"SessionExpired"})");
    Dbs::Admin().SetCredentials(&AdminFields::TRU, "", Accounting::Password);
    EXPECT_THROW(WaitFor(TRUCmd::GetAvailableStatementPeriod({})), TRUAuthException);
}

TEST_F(SitesTest, WithoutThePortalsSessionTheAccountingServiceNeedsItsPassword) {
    agency_.SetAnswer("portal/ui/", AgencyAnswer::Unavailable());
    EXPECT_FALSE(WaitFor(TRUAuth::GetLoginAsync("wrong", {})));
    Dbs::Admin().SetCredentials(&AdminFields::TRU, "", Accounting::Password);
    EXPECT_TRUE(WaitFor(TRUCmd::GetProfileAsync({})).contains("ytd-downloads"));

    TRUAuth::ClearCookies();
    agency_.SetAnswer("accounting/home", AgencyAnswer::Html(QByteArray(300'000, 'x')));
    EXPECT_TRUE(WaitFor(TRUAuth::GetLoginAsync({}, {}))) << "a long page after the sign-in form made the sign-in fail";

    TRUAuth::ClearCookies();
    agency_.SetAnswer("accounting/signin", AgencyAnswer::Unavailable());
    EXPECT_FALSE(WaitFor(TRUAuth::GetLoginAsync({}, {})));
}

TEST_F(SitesTest, TheContributorAppsClientSignsInAutomatically) {
    const QString example = agency_.GetService<Library>()->Publish({.keywords = {{"1\"2", "sea"}}});
    const int id =
        agency_.GetService<BriefFeeds>()->Add({.title = "A & B", .type = "custom", .examples = {example}}).id.toInt();
    WaitFor(CONTCmd::Init({}));
    EXPECT_EQ(WaitFor(CONTCmd::GetBriefs(BriefType::Custom, {})).briefs.size(), 1);
    EXPECT_EQ(WaitFor(CONTCmd::GetBriefs(BriefType::Creative, {})).briefs.size(), 0);
    EXPECT_EQ(WaitFor(CONTCmd::GetBriefsByTagId("1\"2", {})).results.briefs.size(), 1);
    EXPECT_EQ(WaitFor(CONTCmd::GetBrief(id, {})).brief->CleanTitle(), "A & B");
    EXPECT_TRUE(WaitFor(CONTCmd::GetLastRewardsUpdate({}))->Date());
    WaitFor(CONTCmd::DownloadFile("start", GetTempPath("page")));
    EXPECT_GT(QFile(GetTempPath("page")).size(), 0);
    EXPECT_EQ(CountWebSignIns(), 1);

    // When the session has expired, a call fails but signs in again. So the next call succeeds.
    DeleteSessionCookies();
    EXPECT_FALSE(WaitFor(CONTCmd::GetMember({})));
    EXPECT_THAT(Events(), ElementsAre(AppEvent::ContributorCallFailed, AppEvent::GetMemberFailed));
    EXPECT_EQ(WaitFor(CONTCmd::GetMember({})).value().reward_level, 2);

    // After a redirect, the client sends the same POST to the new address.
    agency_.SetAnswer("contributor/api/brief", AgencyAnswer::Redirect("api/moved"));
    SetJsonAnswer("contributor/api/moved", R"({"brief":{"brief_id":9}})");
    EXPECT_EQ(WaitFor(CONTCmd::GetBrief(9, {})).brief->brief_id, 9);
    EXPECT_EQ(GetLastRequest("contributor/").method, "POST");
    EXPECT_EQ(GetLastRequest("contributor/").body, R"({"brief_id":9})");
}

TEST_F(SitesTest, AFailedDownloadKeepsTheOldFile) {
    const auto saved = [&] {
        QFile file(GetTempPath("file"));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    SetJsonAnswer("contributor/file", "content", 200, 1);
    WaitFor(CONTCmd::DownloadFile("file", GetTempPath("file")));
    // Now the server answers with its sign-in page, since this function never signs in.
    EXPECT_THROW(WaitFor(CONTCmd::DownloadFile("file", GetTempPath("file"))), APIKRTAuthException);
    SetJsonAnswer("contributor/file", "Not found", 404);
    EXPECT_THROW(WaitFor(CONTCmd::DownloadFile("file", GetTempPath("file"))), HttpException);
    EXPECT_EQ(saved(), "content");
}

TEST_F(SitesTest, TheWexClientSignsInAgainWhenItsTokenIsRefused) {
    EXPECT_THROW(WaitFor(WEXCmd::TestAPIAsync()), APIKRTEmptyAuthException);
    EXPECT_EQ(agency_.CountRequests("auth/"), 0);
    Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, TokenService::User, "wrong");
    EXPECT_THROW(WaitFor(WEXCmd::TestAPIAsync()), APIKRTAuthException);

    Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, TokenService::User, TokenService::Password);
    WaitFor(WEXCmd::TestAPIAsync());
    WaitFor(WEXCmd::TestAPIAsync());
    EXPECT_EQ(agency_.CountRequests("auth/"), 2) << "the second call didn't use the token of the first one";
    agency_.GetService<TokenService>()->ExpireTokens();
    WaitForSkippingPauses(WEXCmd::TestAPIAsync());
    EXPECT_EQ(agency_.CountRequests("auth/"), 3);
    EXPECT_EQ(clock_.MonotonicMs(), 5'000) << "there wasn't exactly one pause before the second attempt";

    SetJsonAnswer("exchange/", R"({"error_description":"Closed today"})", 403);
    EXPECT_EQ(CatchFailure<APIHttpException>(WEXCmd::TestAPIAsync()).value().Text(), "Closed today");

    Dbs::Admin().SetCredentials(&AdminFields::QUARRIN, "somebody", "else");
    EXPECT_THROW(WaitFor(WEXCmd::TestAPIAsync()), APIKRTAuthException) << "the token of the previous user was used";
}

} // namespace Velmora

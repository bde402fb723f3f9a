#include "backend/API.h"
#include "runtime/AppEvent.h"
#include "services/BriefFeeds.h"
#include "services/CONT_Brief.h"
#include "support/ScriptedServiceTest.h"

namespace Velmora {

using testing::ElementsAre;

namespace {

class BriefsTest : public ScriptedServiceTest {
protected:
    static BriefFields ParseBrief(const QByteArray& json, const QString& language = "en") {
        Dbs::Options().Change([&](OptionsFields& f) { f.UILanguage = language; });
        BriefFields brief;
        ReadFromKRT(brief, Json::Read<FIR_Brief>(json));
        return brief;
    }
};

} // namespace

TEST_F(BriefsTest, BriefsKeepTheOrderOfTheirFeed) {
    SetJsonAnswer("more-briefs/briefs", R"({"briefsById":{"z":{"id":"1"},"a":{"id":"2"},"m":{"id":"3"}}})");
    QString order;
    for (const FIR_Brief& brief : WaitForSkippingPauses(DOCmd::GetBriefsAsync({})).asList())
        order += brief.id;
    EXPECT_EQ(order, "123");

    // Two briefs have the same ID. The first one counts.
    SetJsonAnswer("briefs/list", R"([{"id":"1","meId":"7"},{"id":"2","meId":"7"}])");
    const FIR_Briefs briefs = WaitForSkippingPauses(FIRCmd::GetBriefs({}));
    EXPECT_EQ(briefs.GetForMeId("7")->id, "1");
    EXPECT_FALSE(briefs.GetForMeId("8"));
}

TEST_F(BriefsTest, AnUnavailableFeedIsAskedThreeTimesAndACancelledRequestIsNotReportedAsAFailedCall) {
    agency_.SetAnswer("more-briefs/", AgencyAnswer::Unavailable());
    EXPECT_EQ(CatchFailure<APIHttpException>(DOCmd::GetBriefsAsync({})).value().Status(), 503);
    constexpr qint64 PausesMs = 5'000 + 30'000;
    EXPECT_EQ(agency_.CountRequests("more-briefs/"), 3);
    EXPECT_EQ(clock_.MonotonicMs(), PausesMs);
    std::stop_source stop;
    stop.request_stop();
    EXPECT_THROW(WaitForSkippingPauses(FIRCmd::GetBriefs(stop.get_token())), TaskCancelled);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::BriefFeedCallFailed, AppEvent::GetOtherBriefsFailed,
                                      AppEvent::GetBriefFeedFailed));
}

TEST_F(BriefsTest, TextsOfTheFeedCannotAddHtmlOrUnsafeLinks) {
    const BriefFields brief = ParseBrief(R"json({
        "en":{"summary":"<b>a\r\nb\nc",
              "bulletedLists":[{"propertyName":"whatWe<Need","bullets":[
                  {"bulletType":"link","bodyText":"x&y","linkDestination":"javascript:alert(1)"},
                  {"bodyText":"<script>"}]}],
              "hyperlinks":[{"url":"https://a.example/\"onclick=\"x","label":"more"}]},
        "exampleImages":[{"url":"http://a.example/1.jpg","artist":"<i>"},{"url":"file:///etc/passwd"}]})json");
    EXPECT_EQ(brief.Body, "<p>&lt;b&gt;a<br>b<br>c</p>"
                          "<p><b>What We&lt;Need</b></p>"
                          "<ul><li><a href=\"\">x&amp;y</a></li><li>&lt;script&gt;</li></ul>"
                          "<p><b>Links</b></p>"
                          "<ul><li><a href=\"https://a.example/&quot;onclick=&quot;x\">more</a></li></ul>");
    EXPECT_TRUE(brief.ExampleImages.contains("src=\"https://a.example/1.jpg\""));
    EXPECT_FALSE(brief.ExampleImages.contains("<i>") || brief.ExampleImages.contains("passwd"));
}

TEST_F(BriefsTest, ABriefHasTextsInTheUsersLanguageAndLocalTimes) {
    const QByteArray json = R"({"meId":" 4711 ","title":"Sea","description":"Plain","endDate":"2021-06-01T12:00:00Z",
        "modelRequirements":"required","briefType":"custom","tags":{"exclusiveLumbre":true},"contentTypes":["video"],
        "en":{"title":"The sea","bulletedLists":[{"propertyName":"regions","bullets":[{"bodyText":"Asia"},
                                                                                      {"bodyText":"Peru"}]}]},
        "de":{"title":"Das Meer"}})";
    // This brief has no French texts, and briefs never have Portuguese ones.
    for (const auto& [language, title] : {std::pair{"de", "Das Meer"}, {"fr", "Sea"}, {"pt", "The sea"}})
        EXPECT_EQ(ParseBrief(json, language).Title, title);
    EXPECT_EQ(ParseBrief(json, "fr").Body, "Plain");

    const BriefFields brief = ParseBrief(json);
    EXPECT_EQ(brief.Regions, "Asia, Peru");
    EXPECT_EQ(brief.MEID, "4711");
    EXPECT_EQ(brief.ExpiresAt->GetKind(), DateTime::Kind::Local);
    EXPECT_EQ(brief.ExpiresAt->ToUtc(), DateTime(2021, 6, 1, 12));
    EXPECT_EQ(std::pair(brief.Type, brief.ModelType), std::pair(BriefType::Custom, ModelType::Required));
    EXPECT_EQ(brief.Flags, qint32(BriefFlag::IsVideo) | qint32(BriefFlag::ExclusivesOnly));
}

TEST_F(BriefsTest, DetailsOfTheAppsBriefsAreParsedFromTheirTexts) {
    CONT_Brief brief;
    for (const auto& [expiry, date] : {std::pair<QString, std::optional<DateTime>>{"Always needed", {}},
                                       {"-2 days", {}},
                                       {" 4/1/2024 13:00 ", DateTime(2024, 4, 1)},
                                       {"March 5, 2024", DateTime(2024, 3, 5)},
                                       {"3 days", DateTime::Today().AddDays(2)},
                                       {"soon", {}}}) {
        brief.expiry = expiry;
        EXPECT_EQ(brief.ExpiresAt(), date) << qPrintable(expiry);
    }
    EXPECT_THAT(Events(), ElementsAre(AppEvent::BriefDateUnreadable));

    brief.title = " Caf&#233; &amp;lt; bar &odd; ";
    EXPECT_EQ(brief.CleanTitle(), "Café &lt; bar &odd;");
    brief.description = "Brief code 11, MEID: 22<br><strong>Regions:</strong> Asia &amp; Peru<br>"
                        "Without models, or MODELS REQUIRED";
    EXPECT_EQ(brief.ExtractedMEID(), "22");
    EXPECT_EQ(brief.Regions(), "Asia & Peru");
    EXPECT_EQ(brief.ModelType(), ModelType::Required);
}

} // namespace Velmora

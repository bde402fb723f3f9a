#include "backend/API.h"
#include "runtime/AppEvent.h"
#include "services/BriefFeeds.h"
#include "services/CONT_Brief.h"
#include "support/ScriptedServiceTest.h"

namespace Velmora {

using testing::ElementsAre;

namespace {

/// Reads briefs, the agency's requests for certain pictures or videos, from the feeds that list them.
class BriefsTest : public ScriptedServiceTest {
protected:
    /// Reads a brief from the JSON of a feed, while the program has this language.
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
    QStringList ids;
    for (const FIR_Brief& brief : WaitForSkippingPauses(DOCmd::GetBriefsAsync({})).asList())
        ids << brief.id;
    EXPECT_EQ(ids, QStringList({"1", "2", "3"})) << "the briefs are sorted by their keys";
}

TEST_F(BriefsTest, IfTwoBriefsHaveTheSameCodeTheFirstOneIsFound) {
    // The feed calls the code of a brief "meId".
    SetJsonAnswer("briefs/list", R"([{"id":"1","meId":"7"},{"id":"2","meId":"7"}])");
    const FIR_Briefs briefs = WaitForSkippingPauses(FIRCmd::GetBriefs({}));
    EXPECT_EQ(briefs.GetForMeId("7")->id, "1");
    EXPECT_FALSE(briefs.GetForMeId("8")) << "a brief was found for a code that none has";
}

TEST_F(BriefsTest, AnUnavailableFeedIsAskedThreeTimesBeforeTheFailureIsReported) {
    agency_.SetAnswer("more-briefs/", AgencyAnswer::Unavailable());
    EXPECT_EQ(CatchFailure<APIHttpException>(DOCmd::GetBriefsAsync({})).value().Status(), 503);
    constexpr qint64 PausesMs = 5'000 + 30'000;
    EXPECT_EQ(agency_.CountRequests("more-briefs/"), 3);
    EXPECT_EQ(clock_.MonotonicMs(), PausesMs);
    // The first report says that the feed has failed, and the second one what the program couldn't do without it.
    EXPECT_THAT(Events(), ElementsAre(AppEvent::BriefFeedCallFailed, AppEvent::GetOtherBriefsFailed));
}

TEST_F(BriefsTest, ACancelledRequestIsNotReportedAsAFailureOfTheFeed) {
    // If the feed fails, the program reports two events: BriefFeedCallFailed says that the feed has failed, and
    // GetBriefFeedFailed that the program got no briefs. After a cancelled request, only the second one is true.
    std::stop_source stop;
    stop.request_stop();
    EXPECT_THROW(WaitForSkippingPauses(FIRCmd::GetBriefs(stop.get_token())), TaskCancelled);
    EXPECT_THAT(Events(), ElementsAre(AppEvent::GetBriefFeedFailed));
}

TEST_F(BriefsTest, TextsOfTheFeedCannotAddHtmlOrUnsafeLinks) {
    const BriefFields brief = ParseBrief(R"json({"en":{
        "summary":"<b>a\r\nb\nc",
        "bulletedLists":[{"propertyName":"whatWe<Need","bullets":[
            {"bulletType":"link","bodyText":"x&y","linkDestination":"javascript:alert(1)"},
            {"bodyText":"<script>"}]}],
        "hyperlinks":[{"url":"https://a.example/\"onclick=\"x","label":"more"}]}})json");
    EXPECT_EQ(brief.Body, "<p>&lt;b&gt;a<br>b<br>c</p>"
                          "<p><b>What We&lt;Need</b></p>"
                          "<ul><li><a href=\"\">x&amp;y</a></li><li>&lt;script&gt;</li></ul>"
                          "<p><b>Links</b></p>"
                          "<ul><li><a href=\"https://a.example/&quot;onclick=&quot;x\">more</a></li></ul>");
}

TEST_F(BriefsTest, ExampleImagesAreLoadedOnlyFromSecureWebAddresses) {
    const BriefFields brief = ParseBrief(
        R"({"exampleImages":[{"url":"http://a.example/1.jpg","artist":"<i>"},{"url":"file:///etc/passwd"}]})");
    EXPECT_TRUE(brief.ExampleImages.contains("src=\"https://a.example/1.jpg\""));
    EXPECT_FALSE(brief.ExampleImages.contains("passwd")) << "the page shows a file of this computer";
    EXPECT_FALSE(brief.ExampleImages.contains("<i>")) << "the artist's name can add HTML";
}

TEST_F(BriefsTest, ABriefHasItsTextsInTheUsersLanguageIfTheFeedHasThem) {
    const QByteArray json =
        R"({"title":"Sea","description":"Plain","en":{"title":"The sea"},"de":{"title":"Das Meer"}})";
    EXPECT_EQ(ParseBrief(json, "de").Title, "Das Meer");
    // The feed can have French texts, but this brief has none. So it keeps its general title and description.
    EXPECT_EQ(ParseBrief(json, "fr").Title, "Sea");
    EXPECT_EQ(ParseBrief(json, "fr").Body, "Plain");
    // The feed never has Portuguese texts. So Portuguese users get the English ones.
    EXPECT_EQ(ParseBrief(json, "pt").Title, "The sea");
}

TEST_F(BriefsTest, TheEndOfABriefIsStoredInTheUsersTimeZone) {
    const BriefFields brief = ParseBrief(R"({"endDate":"2021-06-01T12:00:00Z"})");
    EXPECT_EQ(brief.ExpiresAt->GetKind(), DateTime::Kind::Local);
    EXPECT_EQ(brief.ExpiresAt->ToUtc(), DateTime(2021, 6, 1, 12));
}

TEST_F(BriefsTest, TheRequirementsOfABriefAreReadFromItsFeed) {
    const BriefFields brief = ParseBrief(R"({"meId":" 4711 ",
        "modelRequirements":"required","briefType":"custom","tags":{"exclusiveLumbre":true},"contentTypes":["video"],
        "en":{"bulletedLists":[{"propertyName":"regions","bullets":[{"bodyText":"Asia"},{"bodyText":"Peru"}]}]}})");
    EXPECT_EQ(brief.MEID, "4711");
    EXPECT_EQ(brief.ModelType, ModelType::Required);
    EXPECT_EQ(brief.Type, BriefType::Custom);
    EXPECT_EQ(brief.Flags, qint32(BriefFlag::IsVideo) | qint32(BriefFlag::ExclusivesOnly));
    EXPECT_EQ(brief.Regions, "Asia, Peru");
}

TEST_F(BriefsTest, TheEndOfABriefInTheAppIsReadFromDifferentTexts) {
    const std::optional<DateTime> noEnd;

    const struct {
        QString text;
        std::optional<DateTime> expected;
    } cases[] = {
        {"Always needed", noEnd},
        {"-2 days", noEnd},
        {" 4/1/2024 13:00 ", DateTime(2024, 4, 1)},
        {"March 5, 2024", DateTime(2024, 3, 5)},
        // Today is the first of these days.
        {"3 days", DateTime::Today().AddDays(2)},
    };

    CONT_Brief brief;
    for (const auto& [text, expected] : cases) {
        brief.expiry = text;
        EXPECT_EQ(brief.ExpiresAt(), expected) << qPrintable(text);
    }
    EXPECT_THAT(Events(), ElementsAre());
}

TEST_F(BriefsTest, AnUnreadableExpiryDateOfABriefIsReported) {
    // The server of the agency's app for contributors sends this date as a text.
    CONT_Brief brief;
    brief.expiry = "soon";
    EXPECT_FALSE(brief.ExpiresAt());
    EXPECT_THAT(Events(), ElementsAre(AppEvent::BriefDateUnreadable));
}

TEST_F(BriefsTest, HtmlEntitiesInTheTitleOfABriefAreDecodedOnce) {
    CONT_Brief brief;
    // "&amp;lt;" means the text "&lt;". There is no entity "&odd;".
    brief.title = " Caf&#233; &amp;lt; bar &odd; ";
    EXPECT_EQ(brief.CleanTitle(), "Café &lt; bar &odd;");
}

TEST_F(BriefsTest, DetailsOfABriefInTheAppAreFoundInItsDescription) {
    CONT_Brief brief;
    brief.description = "Brief code 11, MEID: 22<br><strong>Regions:</strong> Asia &amp; Peru<br>"
                        "Without models, or MODELS REQUIRED";
    EXPECT_EQ(brief.ExtractedMEID(), "22") << "the MEID must win over the brief code";
    EXPECT_EQ(brief.Regions(), "Asia & Peru");
    EXPECT_EQ(brief.ModelType(), ModelType::Required) << "the stricter requirement must win";
}

} // namespace Velmora

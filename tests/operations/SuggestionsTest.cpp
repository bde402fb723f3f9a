#include "operations/Macro_GetColorSuggestions.h"
#include "operations/Macro_GetTextualSuggestions.h"
#include "operations/Macro_GetVisualSuggestions.h"
#include "runtime/AppEvent.h"
#include "support/KeywordTest.h"
#include "vocabulary/CVColor.h"

#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::Contains;
using testing::ElementsAre;

class SuggestionsTest : public KeywordTest {
protected:
    static QStringList RequestSuggestions(Macro_GetKeywordSuggestions& macro, const QString& phrase) {
        macro.RequestIfNeeded(phrase);
        WaitForMacro(macro);
        return GetTexts(macro.Suggestions().value_or(TermRefs()));
    }

    static QString GetIDText(const std::shared_ptr<Asset>& asset) { return asset->ID().toString(QUuid::WithoutBraces); }

    QStringList GetRequestedPhrases() const {
        QStringList phrases;
        for (const auto& request : agency_.Requests(SuggestionsPath))
            phrases << request.query.queryItemValue("phrase", QUrl::FullyDecoded).replace('+', ' ');
        return phrases;
    }

    Macro_GetTextualSuggestions& textual_ = Macros::GetTextualSuggestions();
};

TEST_F(SuggestionsTest, ATitleIsShortenedUntilThereAreSuggestionsAndTheAnswerIsCached) {
    SignIn(agency_);
    agency_.SetAnswer(SuggestionsPath, AgencyAnswer::Json(R"([{"term_id":"1","term":"Beach"},
        {"term_id":"2","term":"qwzx"}])"));
    agency_.SetAnswer(SuggestionsPath, AgencyAnswer::Json("[]"), 2);
    EXPECT_THAT(RequestSuggestions(textual_, "blue sky, over the old harbour!"), ElementsAre("beach"));
    EXPECT_THAT(textual_.Suggestions()->IDs, ElementsAre(GetTermID("beach")))
        << "the portal doesn't accept the keyword with this ID";
    EXPECT_THAT(RequestSuggestions(textual_, " blue sky over the old harbour"), ElementsAre("beach"));
    EXPECT_TRUE(RequestSuggestions(textual_, "").isEmpty());
    EXPECT_THAT(GetRequestedPhrases(),
                ElementsAre("blue sky over the old harbour", "harbour blue over", "harbour blue"));
    EXPECT_EQ(CountEvents(AppEvent::SuggestionsUsed), 1);
}

TEST_F(SuggestionsTest, OnlyTheLatestRequestIsAnswered) {
    SignIn(agency_);
    const QStringList known = RequestSuggestions(textual_, "mountain");
    textual_.RequestIfNeeded("beach");
    textual_.RequestIfNeeded("lake");
    EXPECT_THAT(RequestSuggestions(textual_, "forest"), Contains("forest"));
    EXPECT_FALSE(GetRequestedPhrases().contains("lake"));

    textual_.RequestIfNeeded("river");
    textual_.RequestIfNeeded("island");
    EXPECT_EQ(RequestSuggestions(textual_, "mountain"), known)
        << "a cached answer didn't replace the request that was waiting";
    textual_.RequestRetry();
    EXPECT_FALSE(textual_.Running());
    EXPECT_EQ(CountEvents(AppEvent::SuggestionsFailed), 0);
}

TEST_F(SuggestionsTest, AFailedRequestIsRepeatedAfterASignIn) {
    EXPECT_TRUE(RequestSuggestions(textual_, "beach").isEmpty());
    EXPECT_EQ(textual_.LastError(), RequestError::SignIn);
    EXPECT_EQ(CountEvents(AppEvent::SuggestionsFailed), 1);
    SignIn(agency_);
    WaitForMacro(textual_);
    EXPECT_THAT(GetTexts(textual_.Suggestions().value()), Contains("beach"));
}

TEST_F(SuggestionsTest, TheMostFrequentKeywordsOfSimilarPicturesAreSuggested) {
    SignIn(agency_);
    QByteArray rare;
    for (int id = 900'100; id < 900'130; ++id)
        rare += R"(,{"keyword_id":")" + QByteArray::number(id) + R"(","text":"Rare"})";
    agency_.SetAnswer("images/search/by-image", AgencyAnswer::Json(R"({"images":[
        {"keywords":[{"keyword_id":"60487","text":"Photography"},{"keyword_id":"900001","text":"Once"})"
                                                                   + rare + R"(]},
        {"keywords":[{"keyword_id":"900002","text":"Twice"},{"keyword_id":"60487","text":"Photography"}]},
        {"keywords":[{"keyword_id":"900002","text":"Again"}]}]})"));
    auto& visual = Macros::GetVisualSuggestions();
    const auto asset = AddPhoto({});
    const QStringList found = RequestSuggestions(visual, GetIDText(asset));
    EXPECT_EQ(found.size(), 25);
    EXPECT_THAT(found.mid(0, 3), ElementsAre("twice", "once", "rare"));
    EXPECT_EQ(RequestSuggestions(visual, GetIDText(asset)), found);
    EXPECT_EQ(agency_.CountRequests("images/search/by-image"), 1) << "the asset hasn't stored its suggestions";

    agency_.SetAnswer("images/", AgencyAnswer::Json("{}", 400));
    const auto other = AddPhoto({});
    EXPECT_TRUE(RequestSuggestions(visual, GetIDText(other)).isEmpty());
    EXPECT_EQ(visual.LastError(), RequestError::Server);
    EXPECT_EQ(CountEvents(AppEvent::VisualSuggestionsFailed), 1);
    EXPECT_FALSE(other->VisualSuggestions()) << "the failed search was stored like an answer, so it is never repeated";
}

TEST_F(SuggestionsTest, TheMainColorsOfAPictureAreSuggested) {
    auto& colors = Macros::GetColorSuggestions();
    for (const auto& [color, name] : {std::pair(QColor(230, 15, 20), "red"), {QColor(10, 20, 240), "blue"}})
        EXPECT_EQ(RequestSuggestions(colors, GetIDText(AddPhoto({.color = color}))).value(0), name);
    EXPECT_TRUE(RequestSuggestions(colors, QUuid::createUuid().toString(QUuid::WithoutBraces)).isEmpty())
        << "colors were suggested without a picture";
    constexpr qint32 WhiteTermID = 62185;
    EXPECT_THAT(CVColor::FindNearestTerms({qRgb(255, 255, 255)}), ElementsAre(WhiteTermID));
    EXPECT_EQ(CVColor::FindNearestTerms({qRgb(255, 0, 0), qRgb(0, 255, 0), qRgb(0, 0, 255)}).size(), 5);
}

} // namespace

} // namespace Velmora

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

TEST_F(SuggestionsTest, IfThereAreNoSuggestionsForATitleItsLongestWordsAreTried) {
    SignIn(agency_);
    agency_.SetAnswer(SuggestionsPath, AgencyAnswer::Json(R"([{"term_id":"1","term":"Beach"}])"));
    // The first two requests bring no suggestions.
    agency_.SetAnswer(SuggestionsPath, AgencyAnswer::Json("[]"), 2);
    EXPECT_THAT(RequestSuggestions(textual_, "blue sky, over the old harbour!"), ElementsAre("beach"));
    EXPECT_THAT(GetRequestedPhrases(),
                ElementsAre("blue sky over the old harbour", "harbour blue over", "harbour blue"));
}

TEST_F(SuggestionsTest, OnlySuggestionsThatThePortalAcceptsAsKeywordsAreUsed) {
    // The portal also suggests words that aren't in its vocabulary, and terms under wrong IDs.
    SignIn(agency_);
    agency_.SetAnswer(SuggestionsPath, AgencyAnswer::Json(R"([{"term_id":"1","term":"Beach"},
        {"term_id":"2","term":"qwzx"}])"));
    EXPECT_THAT(RequestSuggestions(textual_, "sea"), ElementsAre("beach"));
    EXPECT_THAT(textual_.Suggestions()->IDs, ElementsAre(GetTermID("beach")));
}

TEST_F(SuggestionsTest, ATitleWithTheSameWordsGetsTheSameSuggestionsWithoutANewRequest) {
    SignIn(agency_);
    agency_.SetAnswer(SuggestionsPath, AgencyAnswer::Json(R"([{"term_id":"1","term":"Beach"}])"));
    EXPECT_THAT(RequestSuggestions(textual_, "sea, and sand!"), ElementsAre("beach"));
    EXPECT_THAT(RequestSuggestions(textual_, " sea and sand"), ElementsAre("beach"));
    EXPECT_EQ(agency_.CountRequests(SuggestionsPath), 1);
    EXPECT_EQ(CountEvents(AppEvent::SuggestionsUsed), 1) << "the suggestions weren't reported exactly once";
}

TEST_F(SuggestionsTest, AnEmptyTitleHasNoSuggestionsAndNeedsNoRequest) {
    SignIn(agency_);
    EXPECT_EQ(RequestSuggestions(textual_, ""), QStringList());
    EXPECT_EQ(agency_.CountRequests(SuggestionsPath), 0);
}

TEST_F(SuggestionsTest, IfTheTitleChangesDuringARequestOnlyTheLatestTitleIsRequestedNext) {
    SignIn(agency_);
    textual_.RequestIfNeeded("beach");
    textual_.RequestIfNeeded("lake");
    EXPECT_THAT(RequestSuggestions(textual_, "forest"), Contains("forest"));
    EXPECT_FALSE(GetRequestedPhrases().contains("lake"));
    EXPECT_EQ(CountEvents(AppEvent::SuggestionsFailed), 0) << "the cancelled request was reported as a failure";
}

TEST_F(SuggestionsTest, KnownSuggestionsReplaceARequestThatIsStillWaiting) {
    // The user changes a title from "mountain" to "river" and "island", and then back. The suggestions for "mountain"
    // are still known, so the requests for the other titles are cancelled: "river" is running, and "island" waits for
    // its end.
    SignIn(agency_);
    const QStringList mountainSuggestions = RequestSuggestions(textual_, "mountain");
    textual_.RequestIfNeeded("river");
    textual_.RequestIfNeeded("island");
    EXPECT_EQ(RequestSuggestions(textual_, "mountain"), mountainSuggestions);

    // This function repeats the last request if it has failed.
    textual_.RequestRetry();
    EXPECT_FALSE(textual_.Running()) << "a cancelled request was repeated like a failed one";
    EXPECT_EQ(CountEvents(AppEvent::SuggestionsFailed), 0) << "a cancelled request was reported as a failure";
}

TEST_F(SuggestionsTest, ARequestThatFailedWithoutASignInIsRepeatedAfterTheSignIn) {
    EXPECT_EQ(RequestSuggestions(textual_, "beach"), QStringList());
    EXPECT_EQ(textual_.LastError(), RequestError::SignIn);
    EXPECT_EQ(CountEvents(AppEvent::SuggestionsFailed), 1);
    SignIn(agency_);
    WaitForMacro(textual_);
    EXPECT_THAT(GetTexts(textual_.Suggestions().value()), Contains("beach"));
}

TEST_F(SuggestionsTest, TheMostFrequentKeywordsOfSimilarPicturesAreSuggestedFirst) {
    SignIn(agency_);
    // Two of these pictures have the keyword with the ID 900002, although its text differs. "Photography" is never
    // suggested, because it fits every picture.
    agency_.SetAnswer("images/search/by-image", AgencyAnswer::Json(R"({"images":[
        {"keywords":[{"keyword_id":"60487","text":"Photography"},{"keyword_id":"900001","text":"Tree"}]},
        {"keywords":[{"keyword_id":"900002","text":"River"},{"keyword_id":"60487","text":"Photography"}]},
        {"keywords":[{"keyword_id":"900002","text":"Stream"}]}]})"));
    EXPECT_THAT(RequestSuggestions(Macros::GetVisualSuggestions(), GetIDText(AddPhoto({}))),
                ElementsAre("river", "tree"));
}

TEST_F(SuggestionsTest, UpTo25KeywordsOfSimilarPicturesAreSuggested) {
    SignIn(agency_);
    QByteArrayList keywords;
    for (int id = 900'100; id < 900'130; ++id)
        keywords << R"({"keyword_id":")" + QByteArray::number(id) + R"(","text":"Tree"})";
    agency_.SetAnswer("images/search/by-image",
                      AgencyAnswer::Json(R"({"images":[{"keywords":[)" + keywords.join(',') + "]}]}"));
    EXPECT_EQ(RequestSuggestions(Macros::GetVisualSuggestions(), GetIDText(AddPhoto({}))).size(), 25);
}

TEST_F(SuggestionsTest, TheSearchForSimilarPicturesIsNotRepeatedForTheSameAsset) {
    SignIn(agency_);
    PublishPicture(Qt::red, {"forest"});
    const QString asset = GetIDText(AddPhoto({.color = Qt::red}));
    const QStringList suggestions = RequestSuggestions(Macros::GetVisualSuggestions(), asset);
    EXPECT_THAT(suggestions, Contains("forest"));
    EXPECT_EQ(RequestSuggestions(Macros::GetVisualSuggestions(), asset), suggestions);
    EXPECT_EQ(agency_.CountRequests("images/search/by-image"), 1);
}

TEST_F(SuggestionsTest, AFailedSearchForSimilarPicturesIsReportedAndNotStoredLikeAnAnswer) {
    SignIn(agency_);
    agency_.SetAnswer("images/", AgencyAnswer::Json("{}", 400));
    auto& visual = Macros::GetVisualSuggestions();
    const auto asset = AddPhoto({});
    EXPECT_EQ(RequestSuggestions(visual, GetIDText(asset)), QStringList());
    EXPECT_EQ(visual.LastError(), RequestError::Server);
    EXPECT_EQ(CountEvents(AppEvent::VisualSuggestionsFailed), 1);
    EXPECT_FALSE(asset->VisualSuggestions()) << "the program would never repeat the search";
}

TEST_F(SuggestionsTest, TheMainColorOfAPictureIsSuggestedFirst) {
    auto& colors = Macros::GetColorSuggestions();
    const auto redPhoto = AddPhoto({.color = QColor(230, 15, 20)}),
               bluePhoto = AddPhoto({.color = QColor(10, 20, 240)});
    EXPECT_EQ(RequestSuggestions(colors, GetIDText(redPhoto)).value(0), "red");
    EXPECT_EQ(RequestSuggestions(colors, GetIDText(bluePhoto)).value(0), "blue");
}

TEST_F(SuggestionsTest, NoColorIsSuggestedForAnAssetWithoutAPicture) {
    // The program looks for similar colors in the preview of the asset. Here, this file doesn't exist.
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    EXPECT_EQ(RequestSuggestions(Macros::GetColorSuggestions(), GetIDText(asset)), QStringList());
}

TEST_F(SuggestionsTest, APlainPictureGetsOneColorAndAColorfulOneGetsFive) {
    // The program suggests the color that is nearest to all pixels together, and others that are at most twice as far
    // away, but no more than five. No color is near to red, green and blue at once, so many colors are equally good.
    constexpr qint32 WhiteTermID = 62185;
    constexpr int MaxColors = 5;
    const QRgb white = qRgb(255, 255, 255);
    EXPECT_THAT(CVColor::FindNearestTerms({white}), ElementsAre(WhiteTermID));
    const QRgb red = qRgb(255, 0, 0), green = qRgb(0, 255, 0), blue = qRgb(0, 0, 255);
    EXPECT_EQ(CVColor::FindNearestTerms({red, green, blue}).size(), MaxColors);
}

} // namespace

} // namespace Velmora

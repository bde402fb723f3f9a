#include "backend/API.h"

#include "base/Failure.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

/// A message with one member, as a service could send it.
struct Names {
    QStringList names;

    template <class V>
    void Fields(V& v) {
        v("names", names);
    }
};

class APITest : public TestWorld {
protected:
    /// Returns the reason that the user sees if `action` fails. Empty if it succeeds.
    static QString GetReason(const std::function<void()>& action) {
        try {
            action();
        } catch (const Exception&) {
            return GetUserReason(std::current_exception());
        }
        return {};
    }

    /// Returns the reason that the user sees after a failed request. `serviceText` is what the service says about it.
    static QString GetReasonOfFailedRequest(const HttpException& failure, const QString& serviceText) {
        return GetReason([&] { API::RethrowAsAPIException(std::make_exception_ptr(failure), serviceText); });
    }

    /// Reads a time from JSON, as the clients of the services do.
    static std::optional<DateTime> ReadTime(const QByteArray& text) {
        return API::DateAsUnspecifiedKind(Json::Read<DateTime>('"' + text + '"'));
    }
};

} // namespace

template <>
constexpr bool CanBeReplacedByMessage<std::vector<Names>> = true;

TEST_F(APITest, TheUserAgentNamesTheProgramAndTheSystem) {
    Env::Current().OsVersion = "Debian (12)";
    EXPECT_EQ(API::UserAgent(), "Velmora/1.0.0.0 (Linux; Debian 12)");
}

TEST_F(APITest, TheUserAgentSaysWhatIsUnknown) {
    Env::Current() = {};
    EXPECT_EQ(API::UserAgent(), "Velmora/unknown (unknown; unknown)");
}

TEST_F(APITest, UnknownMembersOfAnAnswerAreIgnored) {
    EXPECT_EQ(API::Deserialize<Names>(R"({"names":["a"],"more":1})").names, QStringList("a"));
}

TEST_F(APITest, AnUnreadableAnswerIsReportedAndExplainedToTheUser) {
    EXPECT_EQ(GetReason([] { API::Deserialize<Names>("<html>"); }), Env::rsc(Phrase::AnswerUnreadable));
    EXPECT_EQ(Events(), std::vector{AppEvent::AnswerUnreadable});
}

TEST_F(APITest, IfAServiceSendsAMessageInPlaceOfAListTheUserSeesTheMessage) {
    EXPECT_EQ(GetReason([] { API::Deserialize<std::vector<Names>>(R"({"message":"Not now"})"); }), "Not now");
    EXPECT_EQ(CountEvents(AppEvent::AnswerListUnreadable), 1);
}

TEST_F(APITest, AnAnswerWithNeitherAListNorAMessageIsExplainedAsUnreadable) {
    for (const char* answer : {"{}", "null", "<html>"})
        EXPECT_EQ(GetReason([&] { API::Deserialize<std::vector<Names>>(answer); }), Env::rsc(Phrase::AnswerUnreadable))
            << answer;
    // The web page isn't reported as this event. ServiceClient reports it.
    EXPECT_EQ(CountEvents(AppEvent::AnswerListUnreadable), 2);
}

TEST_F(APITest, IfTheCallerExpectsNoContentAnyAnswerIsAccepted) {
    EXPECT_NO_THROW(API::Deserialize<APIVoid>("<html>"));
}

TEST_F(APITest, OnlyTemporaryFailuresAreWorthRetrying) {
    const std::optional<int> noAnswer;
    EXPECT_TRUE(APIHttpException(noAnswer, "").WorthRetrying());
    EXPECT_TRUE(APIHttpException(503, "").WorthRetrying());
    EXPECT_TRUE(APIHttpException(401, "").WorthRetrying()) << "a new token may help";
    EXPECT_FALSE(APIHttpException(404, "").WorthRetrying());
    EXPECT_FALSE(APIHttpException(200, "").WorthRetrying());
}

TEST_F(APITest, AFailedRequestThrowsTheExceptionOfTheApiForItsReason) {
    EXPECT_THROW(API::RethrowAsAPIException(std::make_exception_ptr(HttpTimeout())), APITimeoutException);
    EXPECT_THROW(API::RethrowAsAPIException(std::make_exception_ptr(HttpException("refused", 404)), "gone"),
                 APIHttpException);
    EXPECT_THROW(API::RethrowAsAPIException(std::make_exception_ptr(TaskCancelled())), TaskCancelled);
}

TEST_F(APITest, IfNoAnswerCameTheUserReadsThatTheServerIsUnreachable) {
    const HttpException noAnswer("Couldn't connect to server");
    const QString noText;
    EXPECT_EQ(GetReasonOfFailedRequest(noAnswer, noText), Env::rsc(Phrase::ServerUnreachable));
    EXPECT_EQ(GetReasonOfFailedRequest(noAnswer, "The portal sleeps"), "The portal sleeps");
}

TEST_F(APITest, IfAServiceRefusesARequestTheUserReadsTheStatusAndTheReason) {
    constexpr int Forbidden = 403;
    EXPECT_EQ(GetReasonOfFailedRequest(HttpException("Refused", Forbidden), "Not you"), "403 Not you");
}

TEST_F(APITest, TimesAreConvertedToUtcAndLoseTheirZone) {
    EXPECT_EQ(ReadTime("2021-03-14T13:00:00+02:00"), DateTime(2021, 3, 14, 11));
    EXPECT_EQ(ReadTime("2021-03-14T13:00:00Z")->GetKind(), DateTime::Kind::Unspecified);
}

TEST_F(APITest, ATimeWithoutAZoneStaysAsItIs) {
    EXPECT_EQ(ReadTime("2021-03-14T13:00:00"), DateTime(2021, 3, 14, 13));
}

TEST_F(APITest, ATimeThatCannotBeConvertedToUtcIsReportedAndLeftOut) {
    // The tests run in a time zone that is ahead of UTC. So the first local time of the calendar has no equivalent in
    // UTC.
    const DateTime firstLocalTime = DateTime::FromTicks(0, DateTime::Kind::Local);
    EXPECT_EQ(API::DateAsUnspecifiedKind(firstLocalTime), std::nullopt);
    EXPECT_EQ(CountEvents(AppEvent::DateNotNormalized), 1);
}

TEST_F(APITest, AMissingTimeStaysMissing) {
    EXPECT_EQ(API::DateAsUnspecifiedKind({}), std::nullopt);
    EXPECT_EQ(CountEvents(AppEvent::DateNotNormalized), 0);
}

} // namespace Velmora

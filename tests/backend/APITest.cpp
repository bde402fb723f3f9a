#include "backend/API.h"

#include "base/Failure.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

struct Names {
    QStringList names;

    template <class V>
    void Fields(V& v) {
        v("names", names);
    }
};

class APITest : public TestWorld {};

} // namespace

template <>
constexpr bool CanBeReplacedByMessage<std::vector<Names>> = true;

TEST_F(APITest, TheUserAgentNamesTheProgramAndTheSystem) {
    Env::Current().OsVersion = "Debian (12)";
    EXPECT_EQ(API::UserAgent(), "Velmora/1.0.0.0 (Linux; Debian 12)");
    Env::Current() = {};
    EXPECT_EQ(API::UserAgent(), "Velmora/unknown (unknown; unknown)");
}

TEST_F(APITest, AnUnreadableAnswerIsReportedAndExplainedToTheUser) {
    EXPECT_EQ(API::Deserialize<Names>(R"({"names":["a"],"more":1})").names, QStringList("a"));
    const auto getReason = [](auto read, const char* answer) {
        try {
            read(answer);
        } catch (const Exception&) {
            return GetUserReason(std::current_exception());
        }
        return QString();
    };
    const QString unreadable = Env::rsc(Phrase::AnswerUnreadable);
    EXPECT_EQ(getReason(API::Deserialize<Names>, "<html>"), unreadable);
    EXPECT_EQ(Events(), std::vector{AppEvent::AnswerUnreadable});
    const auto readList = API::Deserialize<std::vector<Names>>;
    EXPECT_EQ(getReason(readList, R"({"message":"Not now"})"), "Not now");
    EXPECT_EQ(getReason(readList, "{}"), unreadable);
    EXPECT_EQ(getReason(readList, "null"), unreadable);
    EXPECT_EQ(getReason(readList, "<html>"), unreadable);
    // The web page isn't reported as this event. ServiceClient reports it.
    EXPECT_EQ(CountEvents(AppEvent::AnswerListUnreadable), 3);
    EXPECT_NO_THROW(API::Deserialize<APIVoid>("<html>"));
}

TEST_F(APITest, OnlyTemporaryFailuresAreWorthRetrying) {
    for (const auto& [failure, isTemporary] : {std::pair{APIHttpException({}, ""), true},
                                               {APIHttpException(401, ""), true},
                                               {APIHttpException(503, ""), true},
                                               {APIHttpException(404, ""), false},
                                               {APIHttpException(200, ""), false}})
        EXPECT_EQ(failure.WorthRetrying(), isTemporary) << failure.what();
    EXPECT_THROW(API::RethrowAsAPIException(std::make_exception_ptr(HttpTimeout())), APITimeoutException);
    EXPECT_THROW(API::RethrowAsAPIException(std::make_exception_ptr(HttpException("refused", 404)), "gone"),
                 APIHttpException);
    EXPECT_THROW(API::RethrowAsAPIException(std::make_exception_ptr(TaskCancelled())), TaskCancelled);
}

TEST_F(APITest, AFailedRequestHasAReasonForTheUser) {
    const auto getReason = [](const HttpException& failure, const QString& text) {
        try {
            API::RethrowAsAPIException(std::make_exception_ptr(failure), text);
        } catch (const APIHttpException&) {
            return GetUserReason(std::current_exception());
        }
    };
    const HttpException noAnswer("Couldn't connect to server"), refusal("Refused", 403);
    EXPECT_EQ(getReason(noAnswer, {}), Env::rsc(Phrase::ServerUnreachable));
    EXPECT_EQ(getReason(noAnswer, "The portal sleeps"), "The portal sleeps");
    EXPECT_EQ(getReason(refusal, "Not you"), "403 Not you");
}

TEST_F(APITest, TimesAreConvertedToUtcAndLoseTheirZone) {
    const auto read = [](const char* text) { return API::DateAsUnspecifiedKind(Json::Read<DateTime>(text)); };
    EXPECT_EQ(read("\"2021-03-14T13:00:00+02:00\""), DateTime(2021, 3, 14, 11));
    EXPECT_EQ(read("\"2021-03-14T13:00:00Z\"")->GetKind(), DateTime::Kind::Unspecified);
    EXPECT_EQ(read("\"2021-03-14T13:00:00\""), DateTime(2021, 3, 14, 13));
    EXPECT_EQ(API::DateAsUnspecifiedKind({}), std::nullopt);
    // The tests run in a time zone that is ahead of UTC. So the first local time of the calendar has no equivalent in
    // UTC.
    EXPECT_EQ(API::DateAsUnspecifiedKind(DateTime::FromTicks(0, DateTime::Kind::Local)), std::nullopt);
    EXPECT_EQ(CountEvents(AppEvent::DateNotNormalized), 1);
}

} // namespace Velmora

/*
 * Checks how VL reports events to the backend and how it repeats a refused request. The events
 * travel over HTTP to a simulated server that belongs to the fixture, so a test first reports and
 * then runs the event loop until the server has received enough or a line has been printed. Events
 * that are not delivered end up in the program's output, which CapturedOutput collects in a static
 * list. The tests of the fallback bypass the events and call the request function directly.
 */
#include "runtime/VL.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/Backend.h"
#include "base/Clock.h"
#include "base/HttpClient.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

constexpr int AutoSaveFailedNumber = 1004, SaveFailedNumber = 1016, PreviousSessionNumber = 4014;

class VLTest : public TestWorld {
protected:
    VLTest() { agency_.RedirectClients(); }

    // The lambda returns by value, so the caller gets a copy that stays unchanged while further
    // events arrive.
    std::vector<Backend::Event> GetReceivedEvents() {
        return agency_.UseService<Backend>([](Backend& backend) { return backend.Events(); });
    }

    bool WaitForEvents(size_t count) {
        return RunUntil([&] { return GetReceivedEvents().size() >= count; });
    }

    AgencyServer agency_;
};

/// Collects the lines that are printed while this object exists.
class CapturedOutput {
public:
    // The list is static and outlives each object, so lines of an earlier test must go. The
    // handler is already installed here, because members are initialized before this body runs.
    CapturedOutput() { lines.clear(); }

    ~CapturedOutput() { qInstallMessageHandler(previousHandler_); }

    Q_DISABLE_COPY_MOVE(CapturedOutput)

    static inline QStringList lines;

private:
    // Qt takes a plain function pointer as its handler, so the lambda can't capture anything.
    // That's why the list of lines is static.
    const QtMessageHandler previousHandler_ =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& line) { lines << line; });
};

} // namespace

TEST_F(VLTest, AnEventContainsTheUserTheSystemAndTheFailure) {
    VL::ReportAppEvent(AppEvent::AutoSaveFailed);
    // Waiting here fixes the order: the event without a user is events[0], and the one reported
    // below is events[1].
    ASSERT_TRUE(WaitForEvents(1));

    Env::Current().Initialized = true;
    Dbs::Admin().Change([](AdminFields& f) {
        f.LoginData.UserName = "ada";
        f.Domain = "quarrin.example";
        f.LoadCount = 7;
    });
    // The inner exception is the cause of the outer one. Each gets its own line in the content,
    // the outer one first.
    const auto inner = std::make_exception_ptr(Exception("The disk is full"));
    VL::ReportAppEvent(AppEvent::SaveFailed, std::make_exception_ptr(Exception("Not saved", inner)), "Assets {0}");
    ASSERT_TRUE(WaitForEvents(2));

    const auto events = GetReceivedEvents();
    EXPECT_EQ(events[0].data.username, "");
    EXPECT_EQ(events[0].content, "");
    const auto& [data, content] = events[1];
    EXPECT_EQ(content, "Assets {0}\nException: Not saved\nException: The disk is full");
    EXPECT_EQ(data.type, SaveFailedNumber);
    EXPECT_EQ(data.username, "ada");
    EXPECT_EQ(data.domain, "quarrin.example");
    EXPECT_EQ(data.uSeq, 7);
    // The numbers begin at 0, so the second event has number 1.
    EXPECT_EQ(data.eSeq, 1);
    EXPECT_EQ(data.osVersion, "Test 1.0");
    EXPECT_EQ(data.softVersion, "1.0.0.0");
    // A GUID has 16 bytes. Base64 turns them into 24 characters, of which the last two are
    // padding; without it, 22 remain.
    constexpr int Base64GuidLength = 22;
    EXPECT_EQ(data.id.size(), Base64GuidLength);
    EXPECT_NE(data.id, events[0].data.id);
}

TEST_F(VLTest, AfterManyEventsFailuresArePrintedInsteadOfSent) {
    constexpr int FailureCount = 60, SentFailureCount = 51;
    const CapturedOutput output;
    // This switch suppresses information, but not failures.
    Dbs::Options().Set(Switch::Skip4000PlusLogEvents, true);
    VL::ReportAppEvent(AppEvent::PreviousSession);
    for (int i = 0; i < FailureCount; ++i)
        VL::ReportAppEvent(AppEvent::AutoSaveFailed);
    ProcessDueEvents();
    Dbs::Options().Set(Switch::Skip4000PlusLogEvents, false);
    VL::ReportAppEvent(AppEvent::PreviousSession);
    ASSERT_TRUE(WaitForEvents(SentFailureCount + 1));

    // The index is the event's own number, so the order of arrival doesn't matter. The 51 failures
    // have the numbers 0 to 50 and the last event has 51. Neither the suppressed event nor the 9
    // printed failures use up a number.
    std::vector<int> types(SentFailureCount + 1);
    for (const auto& event : GetReceivedEvents())
        types[event.data.eSeq] = event.data.type;
    EXPECT_EQ(std::ranges::count(types, AutoSaveFailedNumber), SentFailureCount);
    EXPECT_EQ(types.back(), PreviousSessionNumber);
    EXPECT_TRUE(RunUntil([] { return CapturedOutput::lines.size() == FailureCount - SentFailureCount; }));
}

TEST_F(VLTest, SecretsAreRemovedBeforeALongTextIsCut) {
    const CapturedOutput output;
    // If the backend refuses the event, its text is printed, where this test can look for the
    // secret.
    agency_.SetAnswer("backend/", AgencyAnswer::Unavailable());
    // The end of the text shows that the field is hidden, so only the whole text reveals that its value is a secret.
    const QString page = "<input value=\"s3cret\" " + QString(1000, ' ') + "type=\"hidden\">";
    VL::ReportAppEvent(AppEvent::AutoSaveFailed, nullptr, page);
    ASSERT_TRUE(RunUntil([] { return !CapturedOutput::lines.isEmpty(); }));
    EXPECT_TRUE(CapturedOutput::lines.filter("s3cret").isEmpty());
}

TEST_F(VLTest, AnEventThatTheBackendDoesNotAcceptIsOnlyPrinted) {
    const CapturedOutput output;
    for (const auto& badAnswer :
         {AgencyAnswer::Stall(), AgencyAnswer::CutOff(), AgencyAnswer::Nonsense(), AgencyAnswer::Unavailable()}) {
        agency_.SetAnswer("backend/", badAnswer);
        VL::ReportAppEvent(AppEvent::AutoSaveFailed);
    }
    // One request for each of the four events: none has been sent again by then.
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("backend/") == 4; }));
    ProcessDueEvents();
    // A failed delivery must not be reported as an event of its own. That event would fail as well
    // and cause the next one.
    EXPECT_EQ(Events().size(), 4);
    EXPECT_TRUE(Platform().alerts.isEmpty());
    EXPECT_TRUE(
        RunUntil([] { return !CapturedOutput::lines.filter(QString::number(AutoSaveFailedNumber)).isEmpty(); }));
}

TEST_F(VLTest, ARefusedRequestGoesToTheFallbackAndThenToTheFirstAddressAgain) {
    struct Case {
        int refusals;
        QStringList expectedPaths;
        int status;
    };

    const HttpRequest request{.method = "POST", .address = "knock?x=1", .body = HttpBody::Json("{}")};
    for (const auto& [refusals, expectedPaths, status] :
         {Case{.refusals = 0, .expectedPaths = {"backend/knock"}, .status = 200},
          Case{.refusals = 1, .expectedPaths = {"backend/knock", "backend-fallback/knock"}, .status = 200},
          Case{.refusals = 2,
               .expectedPaths = {"backend/knock", "backend-fallback/knock", "backend/knock"},
               .status = 200},
          Case{.refusals = 3,
               .expectedPaths = {"backend/knock", "backend-fallback/knock", "backend/knock"},
               .status = 503}}) {
        ManualClock clock;
        // The server keeps the requests of the earlier cases, so this count marks where those of
        // the current case begin.
        const int before = agency_.CountRequests({});
        agency_.ClearAnswersAndFaults();
        agency_.SetAnswer("backend", AgencyAnswer::Json("{}"));
        // This answer applies only to the first requests, as many as there are refusals; after
        // them, the answer above counts again. Both paths begin with "backend", so the refusals
        // are spread over the main address and the fallback.
        agency_.SetAnswer("backend", AgencyAnswer::Unavailable(), refusals);
        auto task = VL::ClientRequestWithFallbackAsync(request);
        // The fallback is tried at once, but the third attempt follows only after 15 seconds. With
        // two refusals, exactly two requests have been sent before the clock advances. A third
        // refusal is final: its status 503 is returned, not thrown.
        if (refusals > 1) {
            ASSERT_TRUE(RunUntil([&] { return clock.GetMsUntilNextAlarm() == 15'000; }));
            EXPECT_EQ(agency_.CountRequests({}), before + 2);
            clock.Advance(15'000);
        }
        EXPECT_EQ(WaitFor(std::move(task)).status, status);
        QStringList paths;
        for (const auto& sent : agency_.Requests()) {
            EXPECT_EQ(sent.body, "{}");
            EXPECT_EQ(sent.query.toString(), "x=1");
            paths += sent.path;
        }
        EXPECT_EQ(paths.mid(before), expectedPaths);
    }
}

TEST_F(VLTest, ARequestWithoutAnAnswerIsNotRepeated) {
    agency_.SetAnswer("backend/", AgencyAnswer::CutOff());
    // Unlike a refusal, a connection that breaks off doesn't show whether the server has already
    // carried out the request. Sending it again could carry it out twice.
    EXPECT_THROW(WaitFor(VL::ClientRequestWithFallbackAsync({.address = "knock"})), HttpException);
    EXPECT_EQ(agency_.CountRequests("backend-fallback"), 0);
}

} // namespace Velmora

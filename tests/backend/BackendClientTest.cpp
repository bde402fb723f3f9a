#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedBackend.h"
#include "base/Clock.h"
#include "base/HttpClient.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

/// The numbers of the events AutoSaveFailed, SaveFailed and PreviousSession. The backend knows events by their numbers.
constexpr int AutoSaveFailedNumber = 1004, SaveFailedNumber = 1016, PreviousSessionNumber = 4014;

/// Tests `VL`, the client of our backend. The program sends it events: failures, and information such as how long the
/// program was used.
class BackendClientTest : public TestWorld {
protected:
    BackendClientTest() { agency_.RedirectProgramHere(); }

    /// Reports one event and returns it as the backend receives it.
    SimulatedBackend::Event ReportAndReceive(AppEvent type, const std::exception_ptr& failure = nullptr,
                                             const QString& content = {}) {
        const size_t before = GetReceivedEvents().size();
        VL::ReportAppEvent(type, failure, content);
        EXPECT_TRUE(WaitForEvents(before + 1));
        return GetReceivedEvents().at(before);
    }

    /// The two addresses of our backend. The program uses the second one if the first one refuses a request.
    static constexpr char FirstAddress[] = "backend/knock", FallbackAddress[] = "backend-fallback/knock";
    static constexpr int Success = 200, Unavailable = 503;

    struct SentRequest {
        int status;
        /// Where the program has sent the request, one address for each attempt.
        QStringList addresses;
    };

    /// Sends a request to the backend, which refuses this many attempts. Before the third attempt, the program pauses.
    SentRequest SendWhileBackendRefuses(int refusals) {
        ManualClock clock;
        agency_.SetAnswer("backend", AgencyAnswer::Json("{}"));
        agency_.SetAnswer("backend", AgencyAnswer::Unavailable(), refusals);
        auto task = VL::ClientRequestWithFallbackAsync(
            {.method = "POST", .address = "knock?x=1", .body = HttpBody::Json("{}")});
        if (refusals > 1) {
            constexpr qint64 PauseMs = 15'000;
            EXPECT_TRUE(RunUntil([&] { return clock.GetMsUntilNextAlarm() == PauseMs; }));
            EXPECT_EQ(agency_.CountRequests({}), 2) << "the program didn't pause after the second attempt";
            clock.Advance(PauseMs);
        }
        SentRequest sent{.status = WaitFor(std::move(task)).status, .addresses = {}};
        for (const auto& attempt : agency_.Requests()) {
            EXPECT_EQ(attempt.body, "{}") << "an attempt lacks the body of the request";
            EXPECT_EQ(attempt.query.toString(), "x=1") << "an attempt lacks the query of the request";
            sent.addresses += attempt.path;
        }
        return sent;
    }

    std::vector<SimulatedBackend::Event> GetReceivedEvents() {
        return agency_.RunWithLockedService<SimulatedBackend>(
            [](SimulatedBackend& backend) { return backend.Events(); });
    }

    bool WaitForEvents(size_t count) {
        return RunUntil([&] { return GetReceivedEvents().size() >= count; });
    }

    SimulatedAgency agency_;
};

/// Collects the lines that are printed while this object exists.
class CapturedOutput {
public:
    CapturedOutput() { lines.clear(); }

    ~CapturedOutput() { qInstallMessageHandler(previousHandler_); }

    Q_DISABLE_COPY_MOVE(CapturedOutput)

    static inline QStringList lines;

private:
    const QtMessageHandler previousHandler_ =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& line) { lines << line; });
};

} // namespace

TEST_F(BackendClientTest, AnEventOfAFailureContainsItsTextAndAllItsReasons) {
    // The text of an event may contain braces, for example from a JSON answer. They are no placeholders, and must stay.
    const auto reason = std::make_exception_ptr(Exception("The disk is full"));
    const auto failure = std::make_exception_ptr(Exception("Not saved", reason));
    const auto event = ReportAndReceive(AppEvent::SaveFailed, failure, "Assets {0}");
    EXPECT_EQ(event.data.type, SaveFailedNumber);
    EXPECT_EQ(event.content, "Assets {0}\nException: Not saved\nException: The disk is full");
}

TEST_F(BackendClientTest, AnEventNamesTheUserAndTheSystem) {
    Env::Current().Initialized = true;
    Dbs::Admin().Change([](AdminFields& f) {
        f.LoginData.UserName = "ada";
        f.Domain = "quarrin.example";
        f.LoadCount = 7;
    });
    const auto data = ReportAndReceive(AppEvent::SaveFailed).data;
    EXPECT_EQ(data.username, "ada");
    EXPECT_EQ(data.domain, "quarrin.example");
    EXPECT_EQ(data.uSeq, 7) << "the event doesn't say how often the account was opened";
    EXPECT_EQ(data.osVersion, "Test 1.0");
    EXPECT_EQ(data.softVersion, "1.0.0.0");
}

TEST_F(BackendClientTest, AnEventDuringTheStartNamesNoUser) {
    // The program doesn't know the user before it has loaded the account.
    const auto event = ReportAndReceive(AppEvent::AutoSaveFailed);
    EXPECT_EQ(event.data.username, "");
    EXPECT_EQ(event.content, "");
}

TEST_F(BackendClientTest, EachEventHasItsOwnIDAndTheNextNumber) {
    const auto first = ReportAndReceive(AppEvent::AutoSaveFailed).data;
    const auto second = ReportAndReceive(AppEvent::AutoSaveFailed).data;
    constexpr int Base64GuidLength = 22;
    EXPECT_EQ(second.id.size(), Base64GuidLength);
    EXPECT_NE(second.id, first.id);
    EXPECT_EQ(first.eSeq, 0);
    EXPECT_EQ(second.eSeq, 1);
}

TEST_F(BackendClientTest, AfterFiftyOneEventsFailuresArePrintedInsteadOfSent) {
    constexpr int FailureCount = 60, SentFailureCount = 51;
    const CapturedOutput output;
    for (int i = 0; i < FailureCount; ++i)
        VL::ReportAppEvent(AppEvent::AutoSaveFailed);
    // Information is sent even after that.
    VL::ReportAppEvent(AppEvent::PreviousSession);
    ASSERT_TRUE(WaitForEvents(SentFailureCount + 1));

    // The events may arrive in another order than they were sent.
    std::vector<int> types(SentFailureCount + 1);
    for (const auto& event : GetReceivedEvents())
        types[event.data.eSeq] = event.data.type;
    EXPECT_EQ(std::ranges::count(types, AutoSaveFailedNumber), SentFailureCount);
    EXPECT_EQ(types.back(), PreviousSessionNumber);
    EXPECT_TRUE(RunUntil([] { return CapturedOutput::lines.size() == FailureCount - SentFailureCount; }))
        << "not every unsent failure was printed";
}

TEST_F(BackendClientTest, AnOptionSuppressesInformationButNotFailures) {
    // The program sends events to our backend. Those with the number 4000 or higher are information, such as
    // PreviousSession. Those with lower numbers are failures.
    Dbs::Options().Set(Switch::Skip4000PlusLogEvents, true);
    VL::ReportAppEvent(AppEvent::PreviousSession);
    EXPECT_EQ(ReportAndReceive(AppEvent::AutoSaveFailed).data.type, AutoSaveFailedNumber);
    EXPECT_EQ(GetReceivedEvents().size(), 1) << "the information was sent, too";
}

TEST_F(BackendClientTest, SecretsAreRemovedBeforeALongTextIsCut) {
    // If the backend is unavailable, the program prints the event in place of sending it. It prints only the first 1000
    // characters.
    const CapturedOutput output;
    agency_.SetAnswer("backend/", AgencyAnswer::Unavailable());
    // The end of the text shows that the field is hidden, so only the whole text reveals that its value is a secret.
    const QString page = "<input value=\"s3cret\" " + QString(1000, ' ') + "type=\"hidden\">";
    VL::ReportAppEvent(AppEvent::AutoSaveFailed, nullptr, page);
    ASSERT_TRUE(RunUntil([] { return !CapturedOutput::lines.isEmpty(); }));
    EXPECT_TRUE(CapturedOutput::lines.filter("s3cret").isEmpty()) << "the secret was printed";
}

TEST_F(BackendClientTest, AnEventThatTheBackendDoesNotAcceptIsOnlyPrinted) {
    // A report about this failure would need the backend, too. So there must be no further events, and no alert.
    const CapturedOutput output;
    const std::vector badAnswers = {AgencyAnswer::Stall(), AgencyAnswer::CutOff(), AgencyAnswer::Nonsense(),
                                    AgencyAnswer::Unavailable()};
    for (const AgencyAnswer& badAnswer : badAnswers) {
        agency_.SetAnswer("backend/", badAnswer);
        VL::ReportAppEvent(AppEvent::AutoSaveFailed);
    }
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("backend/") == std::ssize(badAnswers); }));
    ProcessDueEvents();
    EXPECT_EQ(Events().size(), badAnswers.size());
    EXPECT_TRUE(Platform().alerts.isEmpty());
    EXPECT_TRUE(
        RunUntil([] { return !CapturedOutput::lines.filter(QString::number(AutoSaveFailedNumber)).isEmpty(); }));
}

TEST_F(BackendClientTest, AnAcceptedRequestIsSentOnce) {
    const SentRequest sent = SendWhileBackendRefuses(/*refusals*/ 0);
    EXPECT_EQ(sent.status, Success);
    EXPECT_EQ(sent.addresses, QStringList({FirstAddress}));
}

TEST_F(BackendClientTest, ARefusedRequestIsSentToTheFallback) {
    const SentRequest sent = SendWhileBackendRefuses(/*refusals*/ 1);
    EXPECT_EQ(sent.status, Success);
    EXPECT_EQ(sent.addresses, QStringList({FirstAddress, FallbackAddress}));
}

TEST_F(BackendClientTest, IfTheFallbackRefusesTooTheRequestIsSentToTheFirstAddressAgain) {
    const SentRequest sent = SendWhileBackendRefuses(/*refusals*/ 2);
    EXPECT_EQ(sent.status, Success);
    EXPECT_EQ(sent.addresses, QStringList({FirstAddress, FallbackAddress, FirstAddress}));
}

TEST_F(BackendClientTest, ARequestFailsAfterThreeRefusals) {
    const SentRequest sent = SendWhileBackendRefuses(/*refusals*/ 3);
    EXPECT_EQ(sent.status, Unavailable);
    EXPECT_EQ(sent.addresses, QStringList({FirstAddress, FallbackAddress, FirstAddress}));
}

TEST_F(BackendClientTest, ARequestWithoutAnAnswerIsNotRepeated) {
    // The backend may have carried out the request although the connection was lost.
    agency_.SetAnswer("backend/", AgencyAnswer::CutOff());
    EXPECT_THROW(WaitFor(VL::ClientRequestWithFallbackAsync({.address = "knock"})), HttpException);
    EXPECT_EQ(agency_.CountRequests("backend"), 1);
}

} // namespace Velmora

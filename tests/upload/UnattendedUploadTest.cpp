#include "base/HttpClient.h"
#include "operations/Macro_FormLogin.h"
#include "portal/AccountRefresh.h"
#include "support/FullDisk.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using enum AssetStatus;
using testing::ElementsAre;
using testing::IsEmpty;

/// Tests uploads that run without their user, for example at night. After an outage or a full disk, the upload must go
/// on by itself.
class UnattendedUploadTest : public UploadTest {
protected:
    /// During an outage, the upload checks the portal again after this pause.
    static constexpr qint64 OutageRecheckMs = 30'000;

    Assets QueuePhotos(int count) {
        Assets photos;
        for (int i = 0; i < count; ++i)
            photos.push_back(AddAsset(*batch_, "Photo " + QString::number(i), "photo"));
        Queue(photos);
        return photos;
    }

    /// Calls back when the upload shows for the nth time that it begins this action.
    [[nodiscard]] static Connection RunAtAction(Phrase action, int nth, std::function<void()> callback) {
        const QString begin = Env::rsc(action, QString()).trimmed();
        return Macros::UploadAssets().ActionChanged.connect(
            [begin, nth, callback = std::move(callback), seen = 0](const QString& text) mutable {
                if (text.startsWith(begin) && ++seen == nth)
                    callback();
            });
    }

    /// Waits until the program has noticed that somebody has signed in on the sign-in page. The program asks for that
    /// every second, but not in the first two seconds. Sends all answers meanwhile.
    void WaitForSignIn() {
        for (int second = 1; second <= 4 || Macros::FormLogin().IsPolling(); ++second) {
            Macros::FormLogin().PollForSignInOnTimerTick();
            RunUntil([] { return !Macros::FormLogin().IsPolling(); }, 1);
            agency_.SendHeldAnswers();
        }
    }

    void ExpectSubmittedOnce(const Assets& photos) {
        for (const auto& photo : photos) {
            ASSERT_EQ(photo->Status(), Submitted) << GetHistoryText();
            EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
        }
    }

    const std::shared_ptr<Batch> batch_ = AddBatch("Photos");
};

TEST_F(UnattendedUploadTest, AnUploadGoesOnByItselfAfterAnOutageOrAFullDisk) {
    // During an outage, the upload waits again and again. This test ends each outage at the third wait. Then the upload
    // must submit all photos exactly once, without an alert.
    const struct {
        const char* name;
        /// How the portal's answers fail. The disk is full if this isn't set.
        std::optional<ServiceFault> fault;
    } outages[] = {{.name = "lost connection", .fault = ServiceFault::CutOff},
                   {.name = "full disk", .fault = {}},
                   {.name = "busy portal", .fault = ServiceFault::Unavailable},
                   {.name = "sign-in page in place of the portal", .fault = ServiceFault::SignInPage}};

    // The outage begins when the upload does this for the nth time.
    const struct {
        const char* name;
        Phrase action;
        int nth;
    } beginnings[] = {{.name = "when the batch is created", .action = Phrase::CreatingBatch, .nth = 1},
                      {.name = "when the second photo is sent", .action = Phrase::Uploading, .nth = 2},
                      {.name = "when the second photo is submitted", .action = Phrase::Submitting, .nth = 2}};

    Assets allPhotos;
    const auto addPhotos = [&] {
        const auto batch = AddBatch("Batch " + QString::number(allPhotos.size()));
        Assets photos;
        for (int i = 0; i < 4; ++i) {
            photos.push_back(AddAsset(*batch, "Photo", "photo"));
            // By the names of the files, the program recognises which photo an interrupted upload has left on the
            // portal. So each photo needs its own.
            photos.back()->SetFileOrigPath(QStringLiteral("/gone/%1.jpg").arg(i));
        }
        allPhotos.insert(allPhotos.end(), photos.begin(), photos.end());
        return photos;
    };

    for (const bool isSequential : {true, false})
        for (const auto& outage : outages)
            for (const auto& beginning : beginnings) {
                SCOPED_TRACE(testing::Message() << outage.name << ' ' << beginning.name << ", "
                                                << (isSequential ? "one photo" : "several photos") << " at a time");
                Dbs::Options().Set(Switch::ForceSequentialFileUpload, isSequential);
                std::optional<FullDisk> fullDisk;
                const Connection onBeginning = RunAtAction(beginning.action, beginning.nth, [&] {
                    if (outage.fault)
                        FailAllRequests(*outage.fault);
                    else
                        fullDisk.emplace();
                });
                const Connection onThirdWait = RunAtAction(Phrase::WaitingToContinue, 3, [&] {
                    fullDisk.reset();
                    StopFaults();
                });
                QStringList announced;
                const Connection onAnnouncement =
                    Macros::UploadAssets().Announced.connect([&](const QString& text) { announced << text; });
                Upload(addPhotos());
                EXPECT_EQ(announced.filter("Waiting to continue").size(), 1)
                    << "screen readers should announce each outage once";
                ExpectSubmittedOnce(allPhotos);
                EXPECT_EQ(GetPortal()->Contributions().size(), allPhotos.size()) << "a photo was uploaded twice";
                EXPECT_THAT(Platform().alerts, IsEmpty());
            }
}

TEST_F(UnattendedUploadTest, APhotoThatAlwaysFailsHoldsUpNoOther) {
    // The connection is lost whenever the program asks the portal for one of the photos. That looks like an outage. So
    // the upload waits half a minute, and then goes on with the other photos first. After three such waits, it gives up
    // the photo that always fails.
    const auto photos = QueuePhotos(4);
    // The photos are already uploaded when the fault begins, so only their submission is left.
    UploadWithoutSubmitting(photos);
    const auto& failing = photos[1];
    const Assets others{photos[0], photos[2], photos[3]};
    agency_.SetAnswer(GetContributionPath(*failing), AgencyAnswer::CutOff());
    Queue(photos);
    clock_.longPauses.clear();
    const Connection onSecondWait = RunAtAction(Phrase::WaitingToContinue, 2, [&] {
        SCOPED_TRACE("the upload waits for the second time, and should have submitted the other photos before that");
        ExpectSubmittedOnce(others);
    });
    UploadQueue();
    EXPECT_THAT(clock_.longPauses, ElementsAre(OutageRecheckMs, OutageRecheckMs, OutageRecheckMs));
    EXPECT_EQ(failing->Status(), ReadySubmit) << "the upload doesn't give this photo up";
    ExpectSubmittedOnce(others);
    EXPECT_EQ(Platform().alerts.size(), 1);
}

TEST_F(UnattendedUploadTest, AKeywordThatCannotBeLookedUpHoldsUpOnlyItsOwnPhotos) {
    const auto photos = QueuePhotos(3);
    // All photos have the keyword "beach". The first two also have "lake", and the portal refuses to look that up.
    for (const auto& photo : photos)
        photo->Change([&](AssetFields& f) {
            f.Keywords.Edit().Add("beach", true);
            if (photo != photos[2])
                f.Keywords.Edit().Add("lake", true);
        });
    agency_.SetAnswer("portal/api/keywords/lookup", [this](const AgencyRequest& request) {
        return request.rawQuery.contains("lake") ? AgencyAnswer::Json(R"({"message":"No"})", 422)
                                                 : agency_.GetService<SimulatedPortal>()->Answer(request);
    });
    UploadQueue();
    for (const size_t i : {0, 1})
        EXPECT_EQ(photos[i]->Status(), ReadySubmit) << GetHistoryText();
    ExpectSubmittedOnce({photos[2]});
    EXPECT_THAT(clock_.longPauses, testing::Not(testing::Contains(OutageRecheckMs)))
        << "the refused keyword is taken for an outage";
    EXPECT_EQ(GetHistory().filter(Env::rsc(Phrase::KeywordNotLookedUp, "lake")).size(), 2) << GetHistoryText();
}

TEST_F(UnattendedUploadTest, WhileOnlyTheStorageIsDownAllPhotosStayQueued) {
    constexpr int PhotoCount = 60;
    QueuePhotos(PhotoCount);
    // Neither the storage nor our upload proxy accepts files. But the portal still answers.
    for (const AgencyAnswer& answer : {AgencyAnswer::CutOff(), AgencyAnswer{200, "<html>We are back soon</html>"}}) {
        agency_.SetAnswer("storage/", answer);
        agency_.SetAnswer("upload-proxy/", answer);
        Platform().alerts.clear();
        UploadQueue();
        EXPECT_EQ(Dbs::Assets().UploadQueue().size(), PhotoCount);
        EXPECT_EQ(Platform().alerts.size(), 1) << "the user should get one alert for all photos";
    }
}

TEST_F(UnattendedUploadTest, AfterAnHourWithoutAConnectionTheUploadEndsAndReportsHowManyAreQueued) {
    const auto photos = QueuePhotos(3);
    // The connection is lost at the second submission.
    const Connection onAction = RunAtAction(Phrase::Submitting, 2, [&] { FailAllRequests(ServiceFault::CutOff); });
    const qint64 begin = clock_.MonotonicMs();
    UploadQueue();
    EXPECT_EQ(photos[0]->Status(), Submitted);
    EXPECT_EQ(photos[1]->Status(), QueuedSubmit);
    EXPECT_EQ(photos[2]->Status(), QueuedSubmit);
    constexpr double HourMs = 3'600'000, MinuteMs = 60'000;
    EXPECT_NEAR(double(clock_.MonotonicMs() - begin), HourMs, MinuteMs);
    EXPECT_TRUE(GetHistory().last().startsWith("Uploading = Error: ")) << GetHistoryText();
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].endsWith(Env::rsc(Phrase::StillQueued, 2))) << Platform().alerts[0].toStdString();

    // The next upload submits the others.
    StopFaults();
    UploadQueue();
    ExpectSubmittedOnce(photos);
}

TEST_F(UnattendedUploadTest, ACancellationOrASignOutEndsTheWaitForTheConnection) {
    // A cancellation removes only those photos from the queue that are being sent. During the wait, that is none. So
    // all photos must stay queued in each case.
    const struct {
        const char* name;
        std::function<void()> endTheWait;
    } cases[] = {{.name = "the user cancels", .endTheWait = [] { Macros::UploadAssets().Cancel(); }},
                 {.name = "the program quits", .endTheWait = [] { Macros::UploadAssets().CancelButKeepQueue(); }},
                 {.name = "the user signs out", .endTheWait = SignOut}};

    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto photos = QueuePhotos(2);
        // The connection is lost at the first file.
        const Connection onAction = RunAtAction(Phrase::Uploading, 1, [&] { FailAllRequests(ServiceFault::CutOff); });
        // When the upload begins to wait, stop the clock. So this wait can't end by itself.
        std::optional<ManualClock> stoppedClock;
        const Connection onWait = RunAtAction(Phrase::WaitingToContinue, 1, [&] {
            stoppedClock.emplace();
            PostToMainThread(c.endTheWait);
        });
        UploadQueue();
        EXPECT_TRUE(stoppedClock) << "the upload never waited for the connection";
        for (const auto& photo : photos) {
            EXPECT_EQ(photo->Status(), Queued);
            photo->RemoveFromUploadQueue();
        }
        StopFaults();
    }
}

TEST_F(UnattendedUploadTest, AnUploadEndsWhenSomebodyElseSignsIn) {
    // The upload of one user must not go on in the account of another one. Hold the answer to its first request.
    const auto photos = QueuePhotos(2);
    HoldAnswerTo("portal/api/keywords/locale");
    upload_ = StartUpload();
    ASSERT_TRUE(WaitForHeldRequest());

    // Meanwhile, another user signs in on a page that the program opens in the browser.
    Macros::FormLogin().Request();
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedAddresses.isEmpty(); }));
    const QString signInPage = Platform().openedAddresses.last();
    WaitFor(HttpClient({}).Send({.address = signInPage + "&as=lumbre"}));
    WaitForSignIn();

    FinishUpload();
    EXPECT_TRUE(GetPortal()->Contributions().empty()) << "photos of the first user were uploaded for the second one";
    EXPECT_TRUE(photos[0]->Status() == Queued && photos[1]->Status() == Queued);
}

TEST_F(UnattendedUploadTest, TheWaitForTheConnectionEndsWhenTheUserEmptiesTheQueue) {
    const auto photos = QueuePhotos(2);
    // The connection is lost at the first file. When the upload begins to wait for it, the user empties the queue.
    const Connection onAction = RunAtAction(Phrase::Uploading, 1, [&] { FailAllRequests(ServiceFault::CutOff); });
    const Connection onWait = RunAtAction(Phrase::WaitingToContinue, 1, [&] {
        for (const auto& photo : photos)
            photo->RemoveFromUploadQueue();
    });
    UploadQueue();
    EXPECT_LE(std::ranges::count(clock_.longPauses, OutageRecheckMs), 1)
        << "the upload goes on waiting although the queue is empty";
    EXPECT_THAT(Platform().alerts, IsEmpty());
}

} // namespace
} // namespace Velmora

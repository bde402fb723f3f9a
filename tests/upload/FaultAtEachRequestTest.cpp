#include "backend/Secrets.h"
#include "upload/UploadTest.h"

#include <QDir>

#include <filesystem>

namespace Velmora {
namespace {

using testing::IsEmpty;

/// What interrupts the upload at one of its requests.
enum class Fault {
    /// The portal refuses the request, because it is too busy.
    Unavailable,
    /// The portal carries out the request, but answers as if it were too busy.
    UnavailableAfterWork,
    /// All further requests fail, too.
    Outage,
    TokenExpires,
    /// A page for signing in comes in place of the portal's answer, as in the network of a hotel.
    SignInPage,
    /// The portal carries out the request. Its answer doesn't arrive, or it breaks off, or the program can't read it.
    TimeOut,
    CutOff,
    Nonsense,
    EmptyObject,
    /// The user cancels the upload, or quits the program.
    Cancel,
    Quit
};

const char* const FaultNames[] = {
    "Unavailable", "UnavailableAfterWork", "Outage", "TokenExpires", "SignInPage", "TimeOut", "CutOff",
    "Nonsense",    "EmptyObject",          "Cancel", "Quit"};

/// Uploads and submits a photo with a release again and again, each time with a fault at the next request. The
/// parameters are the fault, and whether the photo is a revision with a new file.
class FaultAtEachRequestTest : public UploadTest, public testing::WithParamInterface<std::tuple<Fault, bool>> {
protected:
    static Fault GetFault() { return std::get<0>(GetParam()); }

    static bool IsRevision() { return std::get<1>(GetParam()); }

    std::shared_ptr<Asset> GetPhoto() const { return Dbs::Assets()[id_]; }

    /// Adds and queues a photo for the nth fault.
    void QueuePhoto(int nth) {
        title_ = QStringLiteral("Harbor %1").arg(nth);
        file_ = MakeRandomBytes(3000, nth);
        const auto photo = AddAsset(*AddBatch(title_), title_, IsRevision() ? "blurred" : file_);
        id_ = photo->ID();
        if (IsRevision()) {
            Upload({photo});
            SendBackToRevise(*photo);
            ReplaceFile(*photo, file_);
        }
        LinkRelease({photo}, *release_);
        Queue({photo});
        Platform().alerts.clear();
        Dbs::History().Clear();
    }

    /// Uploads the photo with a fault at the nth request. Returns false if the upload has fewer requests.
    bool UploadWithFaultAt(int nth) {
        using enum Fault;
        static const std::map<Fault, ServiceFault> serviceFaults{
            {Unavailable, ServiceFault::Unavailable}, {UnavailableAfterWork, ServiceFault::UnavailableAfterWork},
            {Outage, ServiceFault::Unavailable},      {TokenExpires, ServiceFault::Unauthorized},
            {SignInPage, ServiceFault::SignInPage},   {CutOff, ServiceFault::CutOff},
            {Nonsense, ServiceFault::Nonsense},       {EmptyObject, ServiceFault::EmptyObject}};
        if (serviceFaults.contains(GetFault())) {
            const int failingRequests = GetFault() == Outage ? 10'000 : 1;
            agency_.InjectFault(nth, serviceFaults.at(GetFault()), {}, failingRequests);
            // With a fault at the first request, the upload can't start. That is a failure, too.
            WaitFor(StartUpload());
        } else if (StartUploadAndHoldNthAnswer(nth)) {
            if (GetFault() == TimeOut)
                clock_.RunTimeouts();
            else if (GetFault() == Cancel)
                Macros::UploadAssets().Cancel();
            else
                return QuitAndRestart(), true;
            FinishUpload();
        }
        faultyRequest_ = agency_.GetRequestHitByInjectedFault();
        return !faultyRequest_.isEmpty();
    }

    /// Quits in the worst way, and starts again with the catalogue as it was at the held request. None of the requests
    /// with which the upload cleans up reaches the portal.
    void QuitAndRestart() {
        faultyRequest_ = agency_.GetRequestHitByInjectedFault();
        WaitFor(Dbs::PersistIfDirtyAsync(true));
        const std::filesystem::path live = Env::DataPathAccountDbs().toStdString();
        const std::filesystem::path saved = GetTempPath("saved").toStdString();
        std::filesystem::copy(live, saved, std::filesystem::copy_options::recursive);
        FailAllRequests(ServiceFault::Unavailable);
        Macros::CancelAll();
        FinishUpload();
        std::filesystem::remove_all(live);
        std::filesystem::rename(saved, live);
        WaitFor(Dbs::UnpersistFromFileAsync());
    }

    /// Checks that the file still exists, and that a failure is shown in an alert and explained in the history.
    void ExpectNothingLost() {
        const auto photo = GetPhoto();
        EXPECT_FALSE(photo->IsUploading());
        EXPECT_EQ(Platform().sleepLocks, 0);
        EXPECT_TRUE(QFile::exists(photo->LocalCopyFilePath()) || GetFileOnPortal(*photo) == file_);
        const bool wasStoppedByUser = GetFault() == Fault::Cancel || GetFault() == Fault::Quit;
        if (wasStoppedByUser || !photo->AllowEdit()) {
            EXPECT_THAT(Platform().alerts, IsEmpty()) << GetHistoryText();
            return;
        }
        EXPECT_EQ(Platform().alerts.size(), 1) << GetHistoryText();
        EXPECT_FALSE(GetHistory().filter(QRegularExpression(R"(= Error: .*\w+ \w+ \w+)")).isEmpty())
            << GetHistoryText();
    }

    void ExpectSubmittedOnce() {
        const auto photo = GetPhoto();
        ASSERT_EQ(photo->Status(), IsRevision() ? AssetStatus::Resubmitted : AssetStatus::Submitted)
            << GetHistoryText();
        int submissions = 0;
        for (const auto& contribution : GetPortal()->Contributions())
            if (contribution.fields["headline"] == title_)
                submissions += contribution.timesSubmitted;
        EXPECT_EQ(submissions, IsRevision() ? 2 : 1);
        const auto contribution = GetFromPortal(*photo);
        EXPECT_TRUE(contribution.AwaitsReview());
        EXPECT_EQ(contribution.masterID, photo->MasterID());
        EXPECT_TRUE(GetFileOnPortal(*photo) == file_);
        EXPECT_EQ(GetPortal()->GetBatchOfContributionOrRelease(photo->KRTID()).id, photo->Batch()->KRTID());
        // After a quit, the program can't delete a contribution whose ID it never got. All others must be gone.
        if (GetFault() == Fault::Quit && faultyRequest_ != "POST portal/api/contributions")
            EXPECT_EQ(GetPortal()->GetBatchOfContributionOrRelease(photo->KRTID()).contributions.size(), 1U);
        ASSERT_EQ(contribution.releaseIDs.size(), 1);
        EXPECT_EQ(GetPortal()->GetUploadedFile(contribution.releaseIDs[0]), "signed");
    }

    /// Checks that no report, history entry or alert contains a key, a token or a signature from the requests.
    void ExpectNoSecretsReported() {
        QSet<QString> secrets;
        for (const auto& request : agency_.Requests("portal/"))
            secrets << request.headers.Get("Api-Key") << request.headers.Get("Authorization").mid(7);
        for (const auto& request : agency_.Requests("storage/"))
            for (const auto& [name, value] : request.query.queryItems())
                if (name.contains("sig", Qt::CaseInsensitive))
                    secrets << value;
        EXPECT_GT(secrets.size(), 5) << "the requests had hardly any secrets, so this check finds nothing";
        const QString reportedText = (reportedTexts_ + Platform().logged).join('\n');
        for (const QString& secret : secrets)
            EXPECT_FALSE(reportedText.contains(secret))
                << "a secret was reported in: "
                << reportedText.mid(reportedText.indexOf(secret) - 200, 300).toStdString();
    }

    const std::shared_ptr<Release> release_ = AddRelease("Quay", "signed");
    QUuid id_;
    QString title_, faultyRequest_;
    QByteArray file_;
    QStringList reportedTexts_;
    const Connection onEvent_ = VL::Reported.connect([this](AppEvent, auto failure, const QString& content) {
        reportedTexts_ << RedactSecrets(content) << VL::ExceptionToLog(failure);
    });
};

TEST_P(FaultAtEachRequestTest, NothingIsLostAndTheNextUploadSubmitsThePhotoOnce) {
    // This test runs for each kind of fault, such as a busy portal, a lost answer, or a user who cancels the upload.
    // Upload one photo after the other. The fault comes at the first request, then at the second, and so on. Each time,
    // the photo's file must still exist somewhere, and the user must learn of the failure.
    int nth = 1;
    for (; !HasFailure(); ++nth) {
        QueuePhoto(nth);
        const bool hadFault = UploadWithFaultAt(nth);
        // The upload has fewer than n requests, so all of them were tested.
        if (!hadFault)
            break;
        SCOPED_TRACE(QStringLiteral("request %1, %2").arg(nth).arg(faultyRequest_).toStdString());
        StopFaults();
        ExpectNothingLost();
        // If the photo can't be edited any more, it was submitted despite the fault.
        if (GetPhoto()->AllowEdit())
            Upload({GetPhoto()});
        ExpectSubmittedOnce();
        reportedTexts_ << GetHistory() << Platform().alerts;
    }
    EXPECT_GT(nth, 15) << "the upload has fewer requests than expected, so this test checks too little";
    ExpectNoSecretsReported();
}

INSTANTIATE_TEST_SUITE_P(All, FaultAtEachRequestTest,
                         testing::Combine(testing::Values(Fault::Unavailable, Fault::UnavailableAfterWork,
                                                          Fault::Outage, Fault::TokenExpires, Fault::SignInPage,
                                                          Fault::TimeOut, Fault::CutOff, Fault::Nonsense,
                                                          Fault::EmptyObject, Fault::Cancel, Fault::Quit),
                                          testing::Bool()),
                         [](const auto& info) {
                             return std::string(FaultNames[int(std::get<0>(info.param))])
                                    + (std::get<1>(info.param) ? "InRevision" : "");
                         });

} // namespace
} // namespace Velmora

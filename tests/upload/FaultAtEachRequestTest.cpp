#include "backend/Secrets.h"
#include "upload/UploadTest.h"

#include <QDir>

#include <filesystem>

namespace Velmora {
namespace {

using testing::IsEmpty;

/// What can happen at a request, beyond what the stand-in does to it.
enum class Mishap {
    Fail,
    FailAfterwards,
    Outage,
    TokenRunsOut,
    SignInPage,
    Stall,
    CutOff,
    Nonsense,
    EmptyObject,
    Cancel,
    Quit
};

const char* const MishapNames[] = {"Fail",   "FailAfterwards", "Outage",      "TokenRunsOut", "SignInPage", "Stall",
                                   "CutOff", "Nonsense",       "EmptyObject", "Cancel",       "Quit"};

/// The whole road of a photo with a release, and of its revision, with a mishap at every request in turn.
class FaultAtEachRequestTest : public UploadTest, public testing::WithParamInterface<std::tuple<Mishap, bool>> {
protected:
    static Mishap TheMishap() { return std::get<0>(GetParam()); }

    static bool IsRevision() { return std::get<1>(GetParam()); }

    std::shared_ptr<Asset> Photo() const { return Dbs::Assets()[id_]; }

    void Prepare(int nth) {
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

    /// False when the road has fewer requests.
    bool RunWithMishapAt(int nth) {
        using enum Mishap;
        static const std::map<Mishap, ServiceFault> troubles{
            {Fail, ServiceFault::Unavailable},      {FailAfterwards, ServiceFault::UnavailableAfterWork},
            {Outage, ServiceFault::Unavailable},    {TokenRunsOut, ServiceFault::Unauthorized},
            {SignInPage, ServiceFault::SignInPage}, {CutOff, ServiceFault::CutOff},
            {Nonsense, ServiceFault::Nonsense},     {EmptyObject, ServiceFault::EmptyObject}};
        if (troubles.contains(TheMishap())) {
            agency_.InjectFault(nth, troubles.at(TheMishap()), {}, TheMishap() == Outage ? 10'000 : 1);
            WaitFor(StartUpload());
        } else if (StartUploadAndHoldAnswer(nth)) {
            if (TheMishap() == Stall)
                clock_.RunTimeouts();
            else if (TheMishap() == Cancel)
                Macros::UploadAssets().Cancel();
            else
                return QuitAndStartAgain(), true;
            FinishUpload();
        }
        struck_ = agency_.GetFaultyRequest();
        return !struck_.isEmpty();
    }

    /// The worst end: the catalogue is saved as it is, and nothing reaches the portal any more.
    void QuitAndStartAgain() {
        struck_ = agency_.GetFaultyRequest();
        WaitFor(Dbs::PersistIfDirtyAsync(true));
        const std::filesystem::path live = Env::DataPathAccountDbs().toStdString();
        const std::filesystem::path saved = GetTempPath("saved").toStdString();
        std::filesystem::copy(live, saved, std::filesystem::copy_options::recursive);
        agency_.InjectFault(1, ServiceFault::Unavailable, {}, 10'000);
        Macros::CancelAll();
        FinishUpload();
        std::filesystem::remove_all(live);
        std::filesystem::rename(saved, live);
        WaitFor(Dbs::UnpersistFromFileAsync());
    }

    void ExpectNothingLost() {
        const auto photo = Photo();
        EXPECT_FALSE(photo->IsUploading());
        EXPECT_EQ(Platform().sleepLocks, 0);
        EXPECT_TRUE(QFile::exists(photo->LocalCopyFilePath()) || GetPortal()->File(photo->KRTID()) == file_);
        const bool wasAsked = TheMishap() == Mishap::Cancel || TheMishap() == Mishap::Quit;
        if (wasAsked || !photo->AllowEdit()) {
            EXPECT_THAT(Platform().alerts, IsEmpty()) << GetHistoryText();
            return;
        }
        EXPECT_EQ(Platform().alerts.size(), 1) << GetHistoryText();
        EXPECT_FALSE(GetHistory().filter(QRegularExpression(R"(= Error: .*\w+ \w+ \w+)")).isEmpty())
            << GetHistoryText();
    }

    void ExpectSubmittedOnce() {
        const auto photo = Photo();
        ASSERT_EQ(photo->Status(), IsRevision() ? AssetStatus::Resubmitted : AssetStatus::Submitted)
            << GetHistoryText();
        int submissions = 0;
        for (const auto& contribution : GetPortal()->Contributions())
            if (contribution.fields["headline"] == title_)
                submissions += contribution.timesSubmitted;
        EXPECT_EQ(submissions, IsRevision() ? 2 : 1);
        const auto contribution = GetContribution(*photo);
        EXPECT_TRUE(contribution.AwaitsReview());
        EXPECT_EQ(contribution.masterID, photo->MasterID());
        EXPECT_TRUE(GetPortal()->File(photo->KRTID()) == file_);
        EXPECT_EQ(GetPortal()->GetBatchContaining(photo->KRTID()).id, photo->Batch()->KRTID());
        // Only one whose ID never arrived can't be cleared away.
        if (TheMishap() == Mishap::Quit && struck_ != "POST portal/api/contributions")
            EXPECT_EQ(GetPortal()->GetBatchContaining(photo->KRTID()).contributions.size(), 1U);
        ASSERT_EQ(contribution.releaseIDs.size(), 1);
        EXPECT_EQ(GetPortal()->File(contribution.releaseIDs[0]), "signed");
    }

    /// Whatever lets a request in, as the stand-in got it, stands nowhere in what the program has told.
    void ExpectNoSecretsTold() {
        QSet<QString> secrets;
        for (const auto& request : agency_.Requests("portal/"))
            secrets << request.headers.Get("Api-Key") << request.headers.Get("Authorization").mid(7);
        for (const auto& request : agency_.Requests("storage/"))
            for (const auto& [name, value] : request.query.queryItems())
                if (name.contains("sig", Qt::CaseInsensitive))
                    secrets << value;
        EXPECT_GT(secrets.size(), 5);
        const QString told = (told_ + Platform().logged).join('\n');
        for (const QString& secret : secrets)
            EXPECT_FALSE(told.contains(secret)) << told.mid(told.indexOf(secret) - 200, 300).toStdString();
    }

    const std::shared_ptr<Release> release_ = AddRelease("Quay", "signed");
    QUuid id_;
    QString title_, struck_;
    QByteArray file_;
    QStringList told_;
    const Connection onEvent_ = VL::Reported.connect([this](AppEvent, auto failure, const QString& content) {
        told_ << RedactSecrets(content) << VL::ExceptionToLog(failure);
    });
};

TEST_P(FaultAtEachRequestTest, NothingIsLostAndTheNextUploadSubmitsThePhotoOnce) {
    int nth = 1;
    for (; !HasFailure(); ++nth) {
        Prepare(nth);
        if (!RunWithMishapAt(nth))
            break;
        SCOPED_TRACE(QStringLiteral("request %1, %2").arg(nth).arg(struck_).toStdString());
        agency_.InjectFault(1, ServiceFault::Unavailable, {}, 0);
        ExpectNothingLost();
        if (Photo()->AllowEdit())
            Upload({Photo()});
        ExpectSubmittedOnce();
        told_ << GetHistory() << Platform().alerts;
    }
    EXPECT_GT(nth, 15);
    ExpectNoSecretsTold();
}

INSTANTIATE_TEST_SUITE_P(All, FaultAtEachRequestTest,
                         testing::Combine(testing::Values(Mishap::Fail, Mishap::FailAfterwards, Mishap::Outage,
                                                          Mishap::TokenRunsOut, Mishap::SignInPage, Mishap::Stall,
                                                          Mishap::CutOff, Mishap::Nonsense, Mishap::EmptyObject,
                                                          Mishap::Cancel, Mishap::Quit),
                                          testing::Bool()),
                         [](const auto& info) {
                             return std::string(MishapNames[int(std::get<0>(info.param))])
                                    + (std::get<1>(info.param) ? "InRevision" : "");
                         });

} // namespace
} // namespace Velmora

#pragma once

#include "StandIn/ServiceOptions.h"
#include "StandIn/ServiceTools.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Portal.h"
#include "catalogue/Asset.h"
#include "catalogue/Language.h"
#include "support/ManualProxy.h"
#include "support/SteppedClock.h"
#include "support/TestWorld.h"
#include "upload/EditTracker.h"

namespace Velmora {

// clang-format off
enum class StepKind {
    EnableOption, UseQuarrin, // What the portal and the account are like. These come first.
    Add, EditTitle, EditDescription, EditKeyword, TypeWord, EditDetail, ToggleRelease, ReplaceFile, OverwriteFile, RemoveDrive, FixAndQueue, Queue, Unqueue, Move, Delete, Restore, EditOnWebSite, SubmitElsewhere, Review, // of one work
    UploadElsewhere, CorrectRelease, ChangeBatch, EditBatchOnWebSite, Undo, ChangeSetting, QueueAll, CloseBatch,
    Upload, Sync, Cancel, Restart, Crash, RunUntilRequest, DelayAnswer, DisturbRequest, RunToEnd,
    Count
};
// clang-format on

struct Step {
    StepKind kind;
    int assetNumber = 0;
    /// Chooses among the forms of the act.
    int variant = 0;
    /// Unless it is 0, the seed by which one request in ten is disturbed.
    quint32 faultSeed = 0;
};

using Plan = std::vector<Step>;

/// A contributor's days, played against the stand-in, with a check after every step that nothing wrong was submitted
/// and nothing was lost.
class UploadSimulation : public TestWorld {
public:
    UploadSimulation();

    ~UploadSimulation() override { EndProgram(); }

    /// Leaves the steps that the windows allowed in the plan.
    std::optional<Violation> Play(Plan& plan);

    /// Where a run can be stopped: on the way of an upload, and of a sync.
    static const QStringList UploadStopRequests, SyncStopRequests;

    QStringList stepLog;
    int requestCount = 0, faultCount = 0, submissions = 0;

private:
    /// From AnswerLost on the portal does what it was asked for, unless the line is down.
    enum class RequestFault { None, Refused, WebPage, Redirected, AnswerLost, CutOff, Dropped, Outage };
    static constexpr const char* RequestFaultNames[] = {"",
                                                        "refused",
                                                        "answered with a web page",
                                                        "sent to another host",
                                                        "done, but answered with 503",
                                                        "done, but cut off",
                                                        "done, but the connection ended without a word",
                                                        "line down"};

    /// A photo, an illustration or a video: what the user has entered and asked for.
    struct TrackedAsset {
        QUuid id;
        QByteArray file, raster = {};
        /// What the portal may have found in any of its files, by part.
        QMultiMap<QString, QString> textsInFiles = {{"description", "Recorded by the camera"}};
        EditTracker edits = {};
        /// Its contribution, and the file that the program knows to have arrived there whole.
        QString contribution = {};
        QByteArray confirmedFile = {};
        /// Whether the portal has told the program that it has read the latest file.
        bool knowsFileIsRead = false;
        /// Whether something has come between the portal and its files, so that it may have got only one of two.
        bool mayLackOneFile = false;
        /// Whether another file lies where the program had found this one.
        bool isOverwritten = false;
        int submissionCount = 0;
        /// Whether somebody who knew nothing of what is here has submitted it since.
        bool wasSubmittedElsewhere = false;
        /// The submissions that the user has been shown.
        int shownSubmissionCount = 0;
        bool isShownAsSubmitted = false;
        bool isSubmissionWanted = false;
        /// Whether the history has told of a failure since the last edit.
        bool isFailureInHistory = false;
        /// A submission that the history has yet to own up to.
        std::optional<Violation> unreportedViolation = {};
    };

    void TestBody() override {}

    // The user. These answer what was done, or nothing when the windows wouldn't allow it.
    bool TryStep(const Step& step);
    QString DoAssetStep(const Step& step);
    QString DoGeneralStep(const Step& step);
    QString Add(int number, int variant);
    QString ReplaceFile(int number, int variant);
    QString ReplaceFileDirectly(TrackedAsset& tracked, const QByteArray& file);
    QByteArray MakeCameraTexts(TrackedAsset& tracked, const QString& name) const;
    QString OverwriteFile(TrackedAsset& tracked, int variant);
    static QStringList AddKeywordsOfFile(const std::shared_ptr<Asset>& asset, int variant);
    static QString TypeWord(const std::shared_ptr<Asset>& asset, int variant);
    QString RemoveDrive(TrackedAsset& tracked, int variant);
    QString EditDetail(TrackedAsset& tracked, int variant);
    QString ChangeBatch(int variant);
    QString UploadElsewhere(int variant);
    QString UploadReleaseElsewhere(const Batch& batch);
    QString MoveToOtherBatch(TrackedAsset& tracked);
    void MoveAndWait(const std::shared_ptr<Asset>& asset, const std::shared_ptr<Batch>& batch);
    QString Delete(int number);
    QString Review(const Asset& asset, int variant);
    QString EditOnWebSite(TrackedAsset& tracked, int variant);
    QString SubmitElsewhere(TrackedAsset& tracked, int variant);
    QString EditBatchOnWebSite(int variant);
    QString ChangeSetting(int variant);
    QString QueueAll();
    QString CloseBatch();
    QString CorrectRelease(int variant);
    void FinishAndCheck();
    void FixAndQueue(int number, bool isSynced);

    // The program and its line
    static void SetKeywordLanguage(const Language& language);
    void CreateAccount();
    void StartProgram();
    void EndProgram();
    void Save();
    static bool IsBusy();
    void WaitUntilIdle();
    std::list<ManualProxy::Request>::iterator FindNextRequest();
    QString PassRequests(const Step& step);
    void PassRequest(std::list<ManualProxy::Request>::iterator position, RequestFault fault);
    static bool IsBeingWritten(const Asset& asset);
    bool IsBeingWritten(const Batch& batch) const;
    TrackedAsset* FindAssetOf(const ManualProxy::Request& request);
    void TrackWrite(TrackedAsset& tracked, const PortalContribution& before, const ManualProxy::Request& request);
    void TrackAnswer(TrackedAsset& tracked, const ManualProxy::Request& request);
    void TrackLostRequest(const ManualProxy::Request& request);
    void TrackLostCreation();
    QByteArray MakeFaultAnswer(RequestFault fault) const;
    QByteArray ForwardRequest(const ManualProxy::Request& request);

    // The checks
    bool IsBatchFull(const Batch& batch);

    static QString GetAssetLabel(int number) { return 'p' + QString::number(number); }

    /// A text that was never used, and tells whose it is.
    QString MakeUniqueText(int number) { return GetAssetLabel(number) + '-' + QString::number(++lastTextNumber_); }

    /// The name of a file, which is all that tells it from another.
    static QString GetFileLabel(const QByteArray& file);

    /// In English and in German.
    using Word = std::pair<QString, QString>;

    /// Null for a text that isn't among the words that the user knows from the vocabulary.
    static const Word* FindWord(const QString& text);
    static std::span<const Word> GetWords();
    static QString GetKeywordPart(const QString& keyword);

    static Content GetShownContent(const TrackedAsset& tracked);
    static Content GetShownContent(const Batch& batch);
    /// What can be edited on the web site.
    static Content GetEditableContent(const PortalContribution& contribution);
    static Content GetEditableContent(const PortalBatch& batch);
    Content GetPortalContent(const PortalContribution& contribution);
    std::optional<PortalContribution> FindContribution(const QString& id);
    void CheckSubmission(const QString& id);
    void CheckAll();
    static void TrackTextsOfFile(TrackedAsset& tracked, const Content& portalContent);
    void CheckEdits(TrackedAsset& tracked);
    void CheckFilePair(TrackedAsset& tracked);
    void CheckBatches(bool isTheEnd = false);
    void CheckAsset(int number, const TrackedAsset& tracked);
    void CheckFinalState();
    void CheckReasons(const Asset& asset);
    void CheckPortal();
    void CheckCatalogue();

    SteppedClock clock_;
    AgencyServer agency_;
    ManualProxy proxy_{agency_};
    Connection onHistory_;
    AgencySite site_ = AgencySite::Lumbre;
    /// Two of photos, one of videos, one of illustrations or, on the agency's own site, of editorial videos.
    std::array<QUuid, 4> batches_;
    std::map<QUuid, EditTracker> batchEdits_;
    std::array<QUuid, 2> releases_;
    std::map<int, TrackedAsset> trackedAssets_;
    std::map<int, AssetStatus> statuses_;
    /// The contributions of what was deleted or moved, and the names of files that no work has any more.
    QSet<QString> abandonedUploads_;
    /// The contributions that the user's other computer has begun.
    QStringList contributionsElsewhere_;
    /// When a creation got no answer here. Nobody can tell from ours what they begin in the next minutes.
    QDateTime creationLostAt_;
    QStringList releasesElsewhere_;
    /// Once the upload of one broke off here, nobody can tell from ours what they begin.
    bool isReleaseInDoubt_ = false;
    /// Only a crash would miss the save of every second.
    bool savesRegularly_ = false;
    int lastTextNumber_ = 0, outageRequestsLeft_ = 0;
    qint64 savedAt_ = 0;
};

} // namespace Velmora

#pragma once

#include "StandIn/ServiceOptions.h"
#include "StandIn/ServiceTools.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "catalogue/Asset.h"
#include "catalogue/Language.h"
#include "support/ManualProxy.h"
#include "support/SteppedClock.h"
#include "support/TestWorld.h"
#include "upload/Choices.h"
#include "upload/EditTracker.h"
#include "upload/FileTracker.h"
#include "upload/UploadSimulationPage.h"

namespace Velmora {

/// What can happen in a simulated day. The order counts: the code compares kinds with the first one of a group.
// clang-format off
enum class StepKind {
    // The portal and the account, before the program starts.
    EnableOption, UseQuarrin,
    // One asset: done by the user, on the portal's web site, by another computer or by the agency's reviewers.
    Add, EditTitle, EditDescription, EditKeyword, TypeWord, EditDetail, ToggleRelease, FixAndQueue, Queue, Unqueue, Move, Delete, Undelete, ReplaceFile, ExportAgain, RestoreFilesFromBackup, EditFileMetadata, SwapMemoryCard, UnplugDrive, PlugDriveIn, DamageCopy, EditOnWebSite, SubmitOnOtherComputer, Review,
    // Releases, batches, settings and the whole queue.
    UploadOnOtherComputer, CorrectRelease, EditBatchOrItsType, EditBatchOnWebSite, Undo, ChangeSetting, QueueAll, LookAtUploadPage, CloseBatch,
    // Uploads and syncs, and the requests that they send.
    Upload, Sync, Cancel, LoseConnection, Restart, Crash, RunUntilRequest, DelayAnswer, DisturbRequest, RunToEnd,
    Count
};
// clang-format on

struct Step {
    StepKind kind;
    /// The number under which the simulation knows the asset. The texts and files of asset 3 are called "p3-…".
    int assetNumber = 0;
    /// A random number that decides about the details of the step, such as the text, the batch or the setting (see
    /// Choices).
    int variant = 0;
    /// If this isn't 0, one request in ten gets a fault. The seed decides which request and which fault.
    quint32 faultSeed = 0;
};

using Plan = std::vector<Step>;

/// Plays random days of a contributor against the stand-in, and looks for wrong submissions and lost edits.
///
/// PlanMaker (UploadSimulationTest.cpp) makes a plan of twelve days from a seed. Each day has an upload and then a
/// sync. Meanwhile the user edits, moves or deletes assets, and stops uploads. Outside the program, the user exports
/// files again, restores old versions, rates photos and changes memory cards. Somebody else edits or submits the assets
/// on the web site or from another computer, the reviewers answer, requests fail, and the program is closed or killed.
///
/// CheckAll looks at the catalogue and the portal after each step and each request:
/// - The portal gets only submissions that the user wanted, and with the right content. Otherwise the history must
///   report a failure.
/// - Each submitted file is the version that the user has added or chosen with "Replace File". Its metadata may differ.
/// - If the user has put another version in place of this file, the Upload page has named it before the upload. By
///   starting the upload, the user agrees that the old version is submitted. This consent ends with the upload. So the
///   page names the change again before the next upload, even if the drive or the memory card is away by then.
/// - The Upload page names each changed file of the queue, and what it says about a file is true. No asset is refused
///   because of other metadata in its files.
/// - An edit reaches the other side, whether it was made here or on the web site.
///
/// After the last day, FinishAndCheck corrects what has errors and uploads everything without further faults. Then each
/// asset must be submitted, and neither side may have duplicates or leftovers.
///
/// A seed always plays the same days: a ManualProxy passes on the requests one by one, and a SteppedClock stands still
/// in between. To replay seed 7 with a log of its steps:
///
///     SEEDS=7 STORY=yes build-quick/bin/upload_tests --gtest_filter='UploadSimulation.*'
///
/// tests/upload/play 1-500 plays many seeds, several at a time.
class UploadSimulation : public TestWorld {
public:
    UploadSimulation();

    ~UploadSimulation() override { EndProgram(); }

    /// Plays a plan, and returns the first thing that went wrong. Afterwards, the plan has only the steps that could be
    /// carried out.
    std::optional<Violation> Play(Plan& plan);

    /// The requests at which RunUntilRequest can interrupt an upload or a sync. IDs are written as "#".
    static const QStringList UploadStopRequests, SyncStopRequests;

    /// All steps in plain words, each followed by what it caused.
    QStringList stepLog;
    int requestCount = 0, faultCount = 0, submissions = 0;

private:
    /// What can go wrong with a request. The portal carries it out with AnswerLost, CutOff and Dropped only.
    enum class RequestFault { None, Refused, WebPage, Redirected, AnswerLost, CutOff, Dropped, Outage };
    static constexpr const char* RequestFaultNames[] = {"",
                                                        "refused",
                                                        "answered with a web page",
                                                        "redirected to another host",
                                                        "carried out, but answered with 503",
                                                        "carried out, but its answer was cut off",
                                                        "carried out, but the connection ended without an answer",
                                                        "connection down"};

    /// An asset of the user, with what the catalogue and the portal should know of it.
    struct TrackedAsset {
        /// The number under which the simulation knows the asset.
        int number = 0;
        QUuid id = {};
        /// When a photo was taken. All its versions contain this time.
        QDateTime takenAt = {};
        /// True if the user has corrected the time in the photo. The program would now take another version for another
        /// photo, so the user makes none before choosing "Replace File".
        bool hasCorrectedTime = false;
        FileTracker file = {};
        /// The JPEG file that an illustration has besides its vector file. Other assets have none.
        FileTracker jpeg = {};
        /// The texts that the portal may have found in any of the asset's files so far, by part. With some options, the
        /// portal describes every video as "Recorded by the camera".
        QMultiMap<QString, QString> textsInFiles = {{"description", "Recorded by the camera"}};
        EditTracker edits = {};
        /// The ID of the asset's contribution, which is the portal's record of an upload.
        QString contribution = {};
        /// The label of the asset's file when the portal last had everything that the program could send.
        QString confirmedFile = {};
        /// True once the portal has told the program that it has read the latest file.
        bool knowsFileIsRead = false;
        /// True if a fault may have kept one of an illustration's two files from the portal.
        bool mayLackOneFile = false;
        /// How often this program has submitted the asset.
        int submissionCount = 0;
        /// True if the latest submission of the asset came from another computer.
        bool wasSubmittedOnOtherComputer = false;
        /// How many submissions of the asset the catalogue has shown to the user.
        int shownSubmissionCount = 0;
        bool isShownAsSubmitted = false;
        /// True if the user has queued the asset, and the portal has not got this submission yet. Any other submission
        /// is a violation.
        bool isSubmissionWanted = false;
        /// True if the history has reported a failure of the asset since the user last edited it.
        bool isFailureInHistory = false;
        /// The status that was last written to the log.
        AssetStatus loggedStatus = {};
        /// What was wrong with the asset's last submission. The simulation fails with this violation, unless the
        /// history reports a failure before the upload has finished.
        std::optional<Violation> unreportedViolation = {};

        /// Returns the asset's file or, for an illustration, both files.
        std::vector<FileTracker*> Files() { return jpeg.Exists() ? std::vector{&file, &jpeg} : std::vector{&file}; }
    };

    void TestBody() override {}

    // Steps. The functions that return a text describe what they have done. The text is empty if the step isn't
    // possible now.
    bool TryStep(const Step& step);
    QString DoAssetStep(const Step& step);
    QString DoGeneralStep(const Step& step);
    void TrackChangesMadeByUser(bool isUndo);

    // Steps of the user (UploadSimulationUser.cpp).
    QString EditText(const TrackedAsset& tracked, FieldDef field, Choices choices);
    QString EditKeyword(const TrackedAsset& tracked, Choices choices);
    static QString TypeWord(const TrackedAsset& tracked, Choices choices);
    QString EditDetail(const TrackedAsset& tracked, Choices choices);
    QString ToggleRelease(const TrackedAsset& tracked, Choices choices);
    static QString Queue(TrackedAsset& tracked);
    static QString Unqueue(TrackedAsset& tracked);
    QString MoveToOtherBatch(TrackedAsset& tracked);
    void MoveAndWait(const std::shared_ptr<Asset>& asset, const std::shared_ptr<Batch>& batch);
    void NoteAbandonedUpload(const Asset& asset);
    QString Delete(TrackedAsset& tracked);
    static QString Undelete(TrackedAsset& tracked);
    QString CorrectRelease(Choices choices);
    QString EditBatchOrItsType(Choices choices);
    static QString ChangeBatchType(const std::shared_ptr<Batch>& batch);
    QString EditBatch(const std::shared_ptr<Batch>& batch, Choices choices);
    static QString ChangeSetting(Choices choices);
    QString QueueAll();
    void FinishAndCheck();
    void FixAndQueue(int number, bool isSynced);
    void FixFieldsWithErrors(int number, bool isSynced);

    // Steps and checks that concern files (UploadSimulationFiles.cpp).
    QString Add(int number, Choices choices);
    void MakeFilesForAgency(TrackedAsset& tracked, MediaType type, const QString& name,
                            const SimulatedMedia::Details& details) const;
    static QStringList AddKeywordsOfFile(const std::shared_ptr<Asset>& asset, Choices choices);
    QByteArray MakeMetadataFromCamera(TrackedAsset& tracked, const QString& name) const;
    QString ReplaceFile(TrackedAsset& tracked, Choices choices);
    static bool HasNewVersionOfEachFile(TrackedAsset& tracked);
    void RequestReplacementOfPhoto(const TrackedAsset& tracked);
    static void ReplaceFilesWithoutImport(const TrackedAsset& tracked);
    static std::vector<FileTracker*> ChooseFiles(TrackedAsset& tracked, Choices& choices);
    QString ExportAgain(TrackedAsset& tracked, Choices choices);
    QString RestoreFilesFromBackup(TrackedAsset& tracked, Choices choices);
    QString EditFileMetadata(TrackedAsset& tracked, Choices choices);
    QString SwapMemoryCard(TrackedAsset& tracked);
    static QString UnplugDrive(TrackedAsset& tracked, Choices choices);
    static QString PlugDriveIn(TrackedAsset& tracked);
    static QString DamageCopy(const TrackedAsset& tracked, Choices choices);
    bool LacksFilesToSend(const TrackedAsset& tracked);
    bool HasPortalVersion(const TrackedAsset& tracked, const FileTracker& file);
    void CheckThatCopiesAreKept(TrackedAsset& tracked);
    void RememberWarningsOfUploadPage(const SimulatedUploadPage::NamedFiles& namedFiles);
    void LookAtUploadPage();
    void StartUpload(bool isImpatient);
    void CheckSubmitRequests();
    void CheckRefusal(TrackedAsset& tracked, const QString& message);

    // Steps of the web site, the other computer and the reviewers (UploadSimulationOthers.cpp).
    QString EditOnWebSite(TrackedAsset& tracked, Choices choices);
    bool IsEditableOnWebSite(const TrackedAsset& tracked);
    QString SubmitOnOtherComputer(TrackedAsset& tracked, Choices choices);
    bool CanSubmitOnOtherComputer(const TrackedAsset& tracked);
    QString UploadOnOtherComputer(Choices choices);
    QString UploadReleaseOnOtherComputer(const Batch& batch);
    QString EditBatchOnWebSite(Choices choices);
    QString CloseBatch();
    QString Review(const TrackedAsset& tracked, Choices choices);

    // The program and its requests (UploadSimulationProgram.cpp).
    static void SetKeywordLanguage(const Language& language);
    void CreateAccount();
    void StartProgram();
    void EndProgram();
    void Cancel();
    void Save();
    static bool IsBusy();
    void WaitUntilIdle();
    std::list<ManualProxy::Request>::iterator FindNextRequest();
    QString PassRequests(const Step& step);
    void PassRequest(std::list<ManualProxy::Request>::iterator position, RequestFault fault);
    QString DelayAnswer();
    QString DisturbRequest(Choices choices);
    static bool IsBeingWrittenToPortal(const Asset& asset);
    bool IsBeingWrittenToPortal(const Batch& batch) const;
    TrackedAsset* FindAssetOf(const ManualProxy::Request& request);
    void TrackWrite(TrackedAsset& tracked, const PortalContribution& before, const ManualProxy::Request& request);
    void TrackAnswer(TrackedAsset& tracked, const ManualProxy::Request& request);
    void TrackLostRequest(const ManualProxy::Request& request);
    void TrackLostCreation();
    QByteArray MakeFaultAnswer(RequestFault fault) const;
    QByteArray ForwardRequest(const ManualProxy::Request& request);

    static QString GetAssetLabel(int number) { return 'p' + QString::number(number); }

    /// Returns a new text that names its asset, such as "p3-027". All these texts have the same length, so files that
    /// differ only in their labels have the same size.
    QString MakeUniqueText(int number) {
        return GetAssetLabel(number) + QStringLiteral("-%1").arg(++lastTextNumber_, 3, 10, QChar('0'));
    }

    /// A keyword of the vocabulary in English and in German.
    using Word = std::pair<QString, QString>;

    /// Returns the word that has this text in either language, or null if GetWords has none.
    static const Word* FindWord(const QString& text);
    static std::span<const Word> GetWords();
    /// Returns the name that a keyword has in a Content.
    static QString GetKeywordPart(const QString& keyword);

    /// Returns what the catalogue shows to the user.
    static Content GetShownContent(const TrackedAsset& tracked);
    static Content GetShownContent(const Batch& batch);
    /// Returns what the portal has in the fields that can be edited on its web site.
    static Content GetEditableContent(const PortalContribution& contribution);
    static Content GetEditableContent(const PortalBatch& batch);
    /// Returns all that the portal has of a contribution, with its files and releases.
    Content GetPortalContent(const PortalContribution& contribution);
    std::optional<PortalContribution> FindContribution(const QString& id);
    bool IsBatchFull(const Batch& batch);

    // The checks (UploadSimulationChecks.cpp).
    static void ThrowUnlessIgnored(const Violation& violation);
    void CheckSubmission(const QString& id);
    void CheckAll();
    void CheckStatus(TrackedAsset& tracked);
    static void TrackTextsOfFile(TrackedAsset& tracked, const Content& portalContent);
    void CheckEdits(TrackedAsset& tracked);
    void CheckFilePair(TrackedAsset& tracked);
    void CheckBatches(bool isTheEnd = false);
    void CheckFinalState();
    void CheckAssetAtEnd(const TrackedAsset& tracked);
    void CheckReasons(const Asset& asset);
    void CheckPortal();
    void CheckCatalogue();

    SteppedClock clock_;
    SimulatedAgency agency_;
    ManualProxy proxy_{agency_};
    Connection onHistory_;
    std::optional<SimulatedUploadPage> uploadPage_;
    AgencySite site_ = AgencySite::Lumbre;
    /// Two batches of photos, one of videos and one of illustrations. On Quarrin, the last has editorial videos.
    std::array<QUuid, 4> batches_;
    std::map<QUuid, EditTracker> batchEdits_;
    std::array<QUuid, 2> releases_;
    /// The assets by their numbers.
    std::map<int, TrackedAsset> trackedAssets_;
    /// The requests to submit an asset that are on their way to the portal.
    QStringList submitRequests_;
    /// Set if the program has refused to submit an asset, although its file has no newer version.
    std::optional<Violation> wrongRefusal_;
    /// The IDs of contributions whose assets were deleted or moved. If the program never got such an ID, this set
    /// contains the names of the asset's files instead.
    QSet<QString> abandonedUploads_;
    /// The contributions that another computer has begun. The program must not delete them.
    QStringList contributionsOfOtherComputer_;
    /// When the program last lost the answer to a request for a contribution. For two minutes afterwards, the other
    /// computer begins no contribution: the program would take it for its own lost one and delete it.
    QDateTime creationLostAt_;
    /// The releases that another computer has begun to upload. The program must not delete them.
    QStringList releasesOfOtherComputer_;
    /// True once the upload of a release was interrupted. From then on, the other computer begins no release: the
    /// program would take it for the interrupted one and delete it.
    bool isReleaseInDoubt_ = false;
    /// True if the catalogue is saved every second, as in the real program. Only a plan with a crash needs that.
    bool savesRegularly_ = false;
    int lastTextNumber_ = 0, outageRequestsLeft_ = 0;
    qint64 savedAt_ = 0;
};

} // namespace Velmora

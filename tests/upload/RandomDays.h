#pragma once

#include "StandIn/Oddities.h"
#include "StandIn/Wire.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Portal.h"
#include "catalogue/Asset.h"
#include "catalogue/Language.h"
#include "support/HeldLine.h"
#include "support/SteppedClock.h"
#include "support/TestWorld.h"
#include "upload/RandomDaysLedger.h"

namespace Velmora {

// clang-format off
enum class Act {
    Odd, Quarrin, // What the portal and the account are like. These come first.
    Add, Title, Description, Keyword, Word, Detail, Release, Replace, Overwrite, Unplug, Ready, Queue, Unqueue, Move, Delete, Restore, Polish, TakeOver, Review, // of one work
    Elsewhere, Correct, ChangeBatch, PolishBatch, Undo, Setting, QueueAll, CloseBatch,
    Upload, Sync, Cancel, Restart, Crash, RunTo, Hold, Disturb, RunOut,
    Count
};
// clang-format on

struct Step {
    Act act;
    int work = 0;
    /// Chooses among the forms of the act.
    int how = 0;
    /// Unless it is 0, the seed by which one request in ten is disturbed.
    quint32 noise = 0;
};

using Plan = std::vector<Step>;

/// A contributor's days, played against the stand-in, with a check after every step that nothing wrong was submitted
/// and nothing was lost.
class RandomDays : public TestWorld {
public:
    RandomDays();

    ~RandomDays() override { Close(); }

    /// Leaves the steps that the windows allowed in the plan.
    std::optional<Violation> Play(Plan& plan);

    /// Where a run can be stopped: on the way of an upload, and of a sync.
    static const QStringList UploadStops, SyncStops;

    QStringList story;
    int requests = 0, disturbed = 0, submissions = 0;

private:
    /// From AnswerLost on the portal does what it was asked for, unless the line is down.
    enum class Mishap { None, Refused, WebPage, Redirected, AnswerLost, CutOff, Dropped, Outage };
    static constexpr const char* MishapNames[] = {"",
                                                  "refused",
                                                  "answered with a web page",
                                                  "sent to another host",
                                                  "done, but answered with 503",
                                                  "done, but cut off",
                                                  "done, but the connection ended without a word",
                                                  "line down"};

    /// A photo, an illustration or a video: what the user has entered and asked for.
    struct Work {
        QUuid id;
        QByteArray file, raster = {};
        /// What the portal may have found in any of its files, by part.
        QMultiMap<QString, QString> said = {{"description", "Recorded by the camera"}};
        Ledger ledger = {};
        /// Its contribution, and the file that the program knows to have arrived there whole.
        QString contribution = {};
        QByteArray settled = {};
        /// Whether the portal has told the program that it has read the latest file.
        bool isKnownAsRead = false;
        /// Whether something has come between the portal and its files, so that it may have got only one of two.
        bool isCutOff = false;
        /// Whether another file lies where the program had found this one.
        bool isOverwritten = false;
        int submissions = 0;
        /// Whether somebody who knew nothing of what is here has submitted it since.
        bool isTakenOver = false;
        /// The submissions that the user has been shown.
        int seen = 0;
        bool isShownAsSubmitted = false;
        bool isWanted = false;
        /// Whether the history has told of a failure since the last edit.
        bool isTold = false;
        /// A submission that the history has yet to own up to.
        std::optional<Violation> owed = {};
    };

    void TestBody() override {}

    // The user. These answer what was done, or nothing when the windows wouldn't allow it.
    bool Take(const Step& step);
    QString DoToWork(const Step& step);
    QString Do(const Step& step);
    QString Add(int number, int how);
    QString Replace(int number, int how);
    QString ReplaceByHand(Work& work, const QByteArray& file);
    QByteArray TextsOfCamera(Work& work, const QString& name) const;
    QString Overwrite(Work& work, int how);
    static QStringList BringWords(const std::shared_ptr<Asset>& asset, int how);
    static QString TypeWord(const std::shared_ptr<Asset>& asset, int how);
    QString Unplug(Work& work, int how);
    QString EditDetail(Work& work, int how);
    QString ChangeBatch(int how);
    QString UploadElsewhere(int how);
    QString UploadReleaseElsewhere(const Batch& batch);
    QString MoveToOtherBatch(Work& work);
    void MoveAndWait(const std::shared_ptr<Asset>& asset, const std::shared_ptr<Batch>& batch);
    QString Delete(int number);
    QString Review(const Asset& asset, int how);
    QString Polish(Work& work, int how);
    QString TakeOver(Work& work, int how);
    QString PolishBatch(int how);
    QString Set(int how);
    QString QueueAll();
    QString CloseBatch();
    QString Correct(int how);
    void WindUp();
    void MakeReady(int number, bool isSynced);

    // The program and its line
    static void SpeakKeywords(const Language& language);
    void Begin();
    void Open();
    void Close();
    void Save();
    static bool IsBusy();
    void Settle();
    std::list<HeldLine::Request>::iterator Next();
    QString Run(const Step& step);
    void Pass(std::list<HeldLine::Request>::iterator place, Mishap mishap);
    static bool IsBeingWritten(const Asset& asset);
    bool IsBeingWritten(const Batch& batch) const;
    Work* WorkOf(const HeldLine::Request& request);
    void NoteWrite(Work& work, const PortalContribution& before, const HeldLine::Request& request);
    void NoteAnswer(Work& work, const HeldLine::Request& request);
    void NoteLoss(const HeldLine::Request& request);
    void NoteLostCreation();
    QByteArray AnswerOf(Mishap mishap) const;
    QByteArray Ask(const HeldLine::Request& request);

    // The checks
    bool IsFull(const Batch& batch);

    static QString Tag(int number) { return 'p' + QString::number(number); }

    /// A text that was never used, and tells whose it is.
    QString Fresh(int number) { return Tag(number) + '-' + QString::number(++names_); }

    /// The name of a file, which is all that tells it from another.
    static QString Ending(const QByteArray& file);

    /// In English and in German.
    using Word = std::pair<QString, QString>;

    /// Null for a text that isn't among the words that the user knows from the vocabulary.
    static const Word* KnownWord(const QString& text);
    static std::span<const Word> Words();
    static QString PartOf(const QString& keyword);

    static Content Shown(const Work& work);
    static Content Shown(const Batch& batch);
    /// What can be edited on the web site.
    static Content Written(const PortalContribution& held);
    static Content Written(const PortalBatch& held);
    Content Held(const PortalContribution& held);
    std::optional<PortalContribution> OnPortal(const QString& id);
    void CheckSubmission(const QString& id);
    void Check();
    static void NoteReading(Work& work, const Content& held);
    void CheckLedger(Work& work);
    void CheckPair(Work& work);
    void CheckBatches(bool isTheEnd = false);
    void CheckWork(int number, const Work& work);
    void CheckTheEnd();
    void CheckReasons(const Asset& asset);
    void CheckThePortal();
    void CheckTheCatalogue();

    SteppedClock clock_;
    AgencyServer agency_;
    HeldLine line_{agency_};
    Connection onHistory_;
    AgencySite site_ = AgencySite::Lumbre;
    /// Two of photos, one of videos, one of illustrations or, on the agency's own site, of editorial videos.
    std::array<QUuid, 4> batches_;
    std::map<QUuid, Ledger> batchLedgers_;
    std::array<QUuid, 2> releases_;
    std::map<int, Work> works_;
    std::map<int, AssetStatus> statuses_;
    /// The contributions of what was deleted or moved, and the names of files that no work has any more.
    QSet<QString> givenUp_;
    /// The contributions that the user's other computer has begun.
    QStringList elsewhere_;
    /// When a creation got no answer here. Nobody can tell from ours what they begin in the next minutes.
    QDateTime creationLostAt_;
    QStringList releasesElsewhere_;
    /// Once the upload of one broke off here, nobody can tell from ours what they begin.
    bool isReleaseInDoubt_ = false;
    /// Only a crash would miss the save of every second.
    bool saves_ = false;
    int names_ = 0, downFor_ = 0;
    qint64 savedAt_ = 0;
};

} // namespace Velmora

#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <QHash>

#include <array>
#include <map>

namespace Velmora {

class AgencyServer;
class PortalWebSite;

/// The agency's submission portal: what it holds, and its reviewers. PortalAPI and PortalWebSite speak for it.
///
///     agency.The<Portal>()->Review(asset->KRTID(), Verdict::Revise);
///     EXPECT_EQ(agency.The<Portal>()->Contribution(asset->KRTID()).timesSubmitted, 1);
///
/// An ID that it doesn't know throws.
class Portal : public AgencyService {
public:
    /// Where it is slower, harsher or odder than usual.
    struct ServiceOptions {
        /// So many looks at a new file find its metadata not yet extracted.
        int pollsUntilExtracted = 0;
        /// Seconds until it says that it has a new file, and then until it has read it.
        int confirmDelaySeconds = 0, readDelaySeconds = 0;
        /// So many of the next files turn out to be unreadable.
        int unreadableFileCount = 0;
        /// What it reads out of a video replaces the texts and keywords that were written before, also by none.
        bool overwritesVideoTexts = false;
        /// A video that it has read has a title, a description and a keyword of its own, where there was none.
        bool fillsEmptyVideoTexts = false;
        /// A file is read between a write and its answer, unless none comes within ten seconds.
        bool readsDuringWrites = false;
        /// A written member that holds this text is not taken. The answer has status 200, and names it in `errors`.
        QString refusedText = {};
        /// The portal knows all keywords that hold this text, and under IDs that are not those of the vocabulary.
        QString renumberedKeywordText = {};
        /// A lookup leaves out the keywords that it doesn't know.
        bool omitsUnknownKeywords = false;
        /// The first requests to authorize a part of a new contribution's file don't find it.
        int partRequestsNotFound = 0;
        /// So many of the next contributions can't be created just now.
        int busyCreationCount = 0;
        /// The largest batch of a submission type, where that is smaller than usual.
        QHash<QString, int> maxBatchSizes = {};
        /// A release and the upload of its file have different IDs.
        bool usesReleaseUploadIDs = false;
        /// It links a release without looking whether its document has come.
        bool linksReleasesWithoutFile = false;
        /// Master IDs come with the publication.
        bool assignsMasterIDOnPublication = false;
        /// States that it tells by another name: {{"awaiting_review", "queued"}}.
        QHash<QString, QString> stateNames = {};
        /// A submission is listed at once as a review that is under way.
        bool listsOpenReviews = false;
        /// A resubmission goes on with the former review in place of beginning another.
        bool reopensReviews = false;
        /// What it tells about "me" and about the account's ID are different members.
        bool splitsAccount = false;
        /// Minutes east of Greenwich, in which it tells all times.
        int utcOffsetMinutes = 0;
        /// It tells them to the second.
        bool omitsMilliseconds = false;
        /// Seconds until it shows a submission, though it takes no edit from then on.
        int submissionDelaySeconds = 0;
        /// Seconds for which something is on sale before it says so.
        int publicationDelaySeconds = 0;
        /// Of the first write of a contribution it takes nothing. The answer has status 200, and errors.
        bool refusesFirstWrites = false;
        /// Of the first write of a contribution it takes all but the keywords, and names no error.
        bool dropsKeywordsOfFirstWrite = false;
        /// Seconds after which a submission is reviewed by itself. None: when it is told to.
        std::optional<int> autoReviewDelaySeconds = {};
        /// The page behind the form sign-in has 300,000 bytes.
        bool sendsLongPages = false;
        /// The second brand numbers videos by themselves: each gets the number of the photo that came before it.
        bool reusesPhotoIDsForVideos = false;
    } options;

    /// The body of the answer that lists the creative briefs.
    std::function<QByteArray(const PortalAccount&)> makeBriefList;

    /// Hears of each contribution that goes on sale.
    std::function<void(const PortalBatch&, const PortalContribution&)> onPublished;

    explicit Portal(AgencyServer& server);
    ~Portal() override;

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Whose session of the web site a request has in its cookie.
    std::optional<AgencySite> FindVisitorSite(const AgencyRequest& request) const;

    /// Ends all of them.
    void EndWebSessions();

    PortalAccount& Account(AgencySite site) { return accounts_[size_t(site)]; }

    /// Of both sites, by ID, which is the order in which they came.
    const std::map<QString, PortalBatch>& Batches() const { return batches_; }

    /// Who changes one of these tells Changed.
    PortalBatch& Batch(const QString& id);
    PortalContribution& Contribution(const QString& id);
    PortalRelease& Release(const QString& id);

    /// The batch of a contribution or a release.
    PortalBatch& GetBatchContaining(const QString& id);

    /// Of all batches.
    std::vector<PortalContribution> Contributions() const;

    /// The uploaded file of a contribution or a release. Empty while it is not whole.
    QByteArray File(const QString& id, bool raster = false);

    /// A JPEG that shows a contribution and fits a square of this size.
    QByteArray Picture(const QString& contributionID, int size);

    /// Where anybody may fetch that picture.
    QString PictureAddress(const QString& contributionID, int size) const;

    /// Calls back for all that is on sale on a site, in the order in which it came.
    void ForEachPublished(AgencySite site,
                          const std::function<void(const PortalBatch&, const PortalContribution&)>& visit);

    /// The contribution with this master ID, or null.
    PortalContribution* FindByMasterID(const QString& masterID);

    /// Takes a batch with all that is in it, and fills in the IDs and times that are missing.
    PortalBatch& Add(PortalBatch batch);
    PortalContribution& Add(PortalBatch& batch, PortalContribution contribution);
    PortalRelease& Add(PortalBatch& batch, PortalRelease release);

    /// Deletes a contribution, a release, or a batch with all that is in it.
    void Remove(QString id);

    /// Edits a contribution or a batch as somebody does on the web site:
    ///
    ///     agency.The<Portal>()->Edit(asset->KRTID(), {{"city", "Bergen"}, {"caption", ""}}, {.added = {"gull"}});
    ///
    /// Fields have the names and forms that the API takes. What isn't named stays, and what is named as empty goes.
    void Edit(const QString& id, const QJsonObject& fields, const PortalKeywordChange& keywords = {});

    /// The fields of a batch after these were written; without an ID, of a new one. Throws Refusal with all that is
    /// wrong in them.
    QJsonObject MergeBatchFields(AgencySite site, const QString& type, const QJsonObject& body,
                                 const QString& ownID = {}) const;

    /// Under which it knows a keyword if that is not the vocabulary's. Else empty.
    QString GetRenumberedKeywordID(const QString& keyword) const;

    /// Notes the time of a change, and keeps the batch for the next start.
    void MarkChanged(PortalBatch& batch);

    /// Reviews one contribution, with reasons where it is not accepted.
    void Review(const QString& contributionID, Verdict verdict);

    /// Reviews all that wait. Without a verdict most are accepted, and some come back or are rejected.
    void ReviewAll(std::optional<Verdict> verdict = {});

    /// Gives a site's contributor a past in bulk: open batches of photos, a day apart, that were reviewed in the same
    /// way. They have titles, keywords and painted pictures.
    void AddSampleBatches(AgencySite site, int batches, int contributionsEach, std::optional<Verdict> verdict = {});

    /// Reviews a batch's waiting contributions, as of that time.
    void ReviewBatch(PortalBatch& batch, std::optional<Verdict> verdict, const QDateTime& at);

    /// A contribution has got a file, which is now to be read.
    void HandleNewFile(PortalContribution& contribution);

    /// Its metadata have been written, and the answer is on its way.
    void HandleMetadataWrite(PortalContribution& contribution);

    /// Hands it to the reviewers.
    void SubmitForReview(PortalContribution& contribution);

    /// Reads and reviews what has waited long enough. Each request to the portal begins with this.
    void RunDueTasks();

private:
    void ReadDueFiles();
    void ShowDueStates();
    /// Before its state changes.
    void DelayNewState(PortalContribution& contribution, int seconds);
    void FinishReading(PortalContribution& contribution);
    void CopyFileMetadata(const PortalBatch& batch, PortalContribution& contribution);
    /// As a contribution lists them.
    QJsonArray MakeKeywords(const QStringList& texts) const;
    void ReviewDueContributions();
    void Review(PortalBatch& batch, const std::vector<PortalContribution*>& contributions, Verdict verdict,
                const QDateTime& at);
    PortalReview* FindReviewToContinue(PortalBatch& batch, const QString& contributionID) const;
    void CompleteReview(const PortalBatch& batch, PortalReview& review, Verdict verdict, const QDateTime& at);
    void ReviewWaitingContributions(PortalBatch& batch, std::optional<Verdict> verdict, const QDateTime& submittedUntil,
                                    const QDateTime& at);
    void FillInMissing(const PortalBatch& batch, PortalContribution& contribution, const QDateTime& at);
    void FillInMissing(PortalReview& review, const QDateTime& at);
    PortalBatch& StoreBatch(PortalBatch batch);
    QString NextID();
    /// Of a change in the batch. It is later than the one before even while a test's clock stands still.
    static QDateTime MakeChangeTime(const PortalBatch& batch);
    void Save(const PortalBatch& batch) const;
    QString GetPath(const PortalBatch& batch) const;

    AgencyServer& server_;
    std::array<PortalAccount, 2> accounts_;
    std::map<QString, PortalBatch> batches_;
    /// By the IDs of contributions and releases.
    QHash<QString, QString> batchIDsByItem_;
    QHash<QString, QString> idsByMasterID_;
    /// The contributions whose files are not yet read.
    QStringList idsWithUnreadFile_;
    /// Those whose latest state is not yet shown.
    QStringList idsWithHiddenState_;
    /// The latest number of a photo at the second brand that no video has yet.
    QString reusablePhotoID_;
    /// All have eight digits, so that they sort as texts too.
    int lastID_ = 10'000'000;
    std::unique_ptr<PortalWebSite> webSite_;
};

} // namespace Velmora

#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <QHash>

#include <array>
#include <map>

namespace Velmora {

class SimulatedAgency;
class SimulatedPortalWebSite;

/// The agency's portal, to which photographers submit their work. A photo, illustration or video on the portal is
/// called a contribution. This class stores the portal's data and simulates the reviewers. `SimulatedPortalAPI` and
/// `SimulatedPortalWebSite` answer the requests.
///
///     agency.GetService<SimulatedPortal>()->Review(asset->KRTID(), Verdict::Revise);
///     EXPECT_EQ(agency.GetService<SimulatedPortal>()->Contribution(asset->KRTID()).timesSubmitted, 1);
///
/// Functions that look up an ID throw an HttpError if it is unknown.
class SimulatedPortal : public SimulatedService {
public:
    /// Unusual behaviour that tests can switch on. The real portal sometimes behaves like this.
    struct ServiceOptions {
        /// The portal has read the metadata of an uploaded file only after a client has requested the contribution this
        /// many times.
        int pollsUntilExtracted = 0;
        /// Seconds until the portal confirms that it has received a new file, and further seconds until it has read the
        /// file's metadata.
        int confirmDelaySeconds = 0, readDelaySeconds = 0;
        /// How many of the next uploaded files turn out to be unreadable.
        int unreadableFileCount = 0;
        /// After reading a new video, the portal discards the title, description and keywords that came from the
        /// program, and uses those in the file. If the file has none, the portal invents a title and a description.
        bool overwritesVideoTexts = false;
        /// After reading a video, the portal fills in a title, a description and a keyword if the program has written
        /// none.
        bool fillsEmptyVideoTexts = false;
        /// The portal reads a new file after ten seconds, or earlier if a client writes the contribution's metadata. In
        /// the second case, its answer to the client contains texts from the file, which the client hasn't sent.
        bool readsDuringWrites = false;
        /// The portal refuses to change a field to a value that contains this text. Its answer still has status 200,
        /// and lists the field in `errors`.
        QString refusedText = {};
        /// The portal accepts all keywords that contain this text, but gives them other IDs than the vocabulary does.
        QString renumberedKeywordText = {};
        /// The answer to a keyword lookup leaves out unknown keywords, instead of listing them without terms.
        bool omitsUnknownKeywords = false;
        /// For each new contribution, this many requests to upload a part of its file fail with status 404. This
        /// simulates a portal that doesn't find a new contribution at first.
        int partRequestsNotFound = 0;
        /// How many of the next attempts to create a contribution fail because the portal is busy.
        int busyCreationCount = 0;
        /// The max number of contributions in a batch, by submission type. Types that aren't listed have the usual
        /// maximum.
        QHash<QString, int> maxBatchSizes = {};
        /// Each release has a second ID. Clients must use this one to upload the release's file.
        bool usesReleaseUploadIDs = false;
        /// The portal links a release to a contribution even if the release has no file.
        bool linksReleasesWithoutFile = false;
        /// A contribution gets its master ID, by which the agency's other services know it, only when it is published.
        bool assignsMasterIDOnPublication = false;
        /// Replaces names of states in the portal's answers: with {{"awaiting_review", "queued"}}, it sends "queued"
        /// instead of "awaiting_review".
        QHash<QString, QString> stateNames = {};
        /// A submission immediately appears in the list of reviews, as an open review.
        bool listsOpenReviews = false;
        /// The review of a resubmission replaces the contribution's previous review, instead of being a second one.
        bool reopensReviews = false;
        /// A request for the account "me" returns only half of the user's data. A request for the same account by its
        /// ID returns the other half.
        bool splitsAccount = false;
        /// The offset from UTC of all times that the portal sends.
        int utcOffsetMinutes = 0;
        /// Times are sent without milliseconds.
        bool omitsMilliseconds = false;
        /// Seconds for which a submitted contribution still appears as not submitted, although it can no longer be
        /// edited.
        int submissionDelaySeconds = 0;
        /// Seconds for which a published contribution still appears as awaiting its review.
        int publicationDelaySeconds = 0;
        /// The portal ignores the first write of each contribution. Its answer has status 200, but contains an error.
        bool refusesFirstWrites = false;
        /// The portal ignores the keywords in the first write of each contribution, without reporting an error.
        bool dropsKeywordsOfFirstWrite = false;
        /// Seconds after which a submission is reviewed automatically. If this isn't set, it waits until a test calls
        /// Review or ReviewAll.
        std::optional<int> autoReviewDelaySeconds = {};
        /// The home page of the portal's web site has about 300,000 bytes. Clients get it after they sign in.
        bool sendsLongPages = false;
        /// Lumbre numbers photos and videos separately, so a photo and a video can have the same ID there. Each video
        /// gets the ID of the photo before it.
        bool reusesPhotoIDsForVideos = false;
    } options;

    /// Returns the JSON text that lists the briefs for an account: the agency's requests for certain pictures.
    std::function<QByteArray(const PortalAccount&)> makeBriefList;

    /// Called for each contribution that goes on sale.
    std::function<void(const PortalBatch&, const PortalContribution&)> onPublished;

    explicit SimulatedPortal(SimulatedAgency& server);
    ~SimulatedPortal() override;

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Returns the site on which the sender of this request is signed in, according to the session cookie. nullopt if
    /// there is no valid session.
    std::optional<AgencySite> FindSignedInSite(const AgencyRequest& request) const;

    /// Signs everybody out of the portal's web site.
    void EndWebSessions();

    PortalAccount& Account(AgencySite site) { return accounts_[size_t(site)]; }

    /// The batches of both sites by ID. They are in the order in which they were added, because each new batch gets a
    /// higher ID.
    const std::map<QString, PortalBatch>& Batches() const { return batches_; }

    /// These functions return a record that the test may change. After a change, call MarkChanged with its batch.
    PortalBatch& Batch(const QString& id);
    PortalContribution& Contribution(const QString& id);
    PortalRelease& Release(const QString& id);

    /// Returns the batch that contains this contribution or release.
    PortalBatch& GetBatchOfContributionOrRelease(const QString& id);

    /// Returns copies of the contributions of all batches.
    std::vector<PortalContribution> Contributions() const;

    /// Returns the uploaded file of a contribution or release. With `jpegOfIllustration`, returns the JPEG that an
    /// illustration may have besides its vector file. The result is empty until the upload is complete.
    QByteArray GetUploadedFile(const QString& contributionOrReleaseID, bool jpegOfIllustration = false);

    /// Returns a JPEG of the contribution that fits into a square of this size.
    QByteArray Picture(const QString& contributionID, int size);

    /// Returns the address from which anybody can download the JPEG that Picture returns.
    QString PictureAddress(const QString& contributionID, int size) const;

    /// Calls `visit` for each contribution that is on sale on this site, starting with the oldest batch.
    void ForEachPublished(AgencySite site,
                          const std::function<void(const PortalBatch&, const PortalContribution&)>& visit);

    /// Returns the contribution with this master ID, or null.
    PortalContribution* FindByMasterID(const QString& masterID);

    /// Adds a batch with its contributions, releases and reviews, and fills in missing IDs and times.
    PortalBatch& Add(PortalBatch batch);
    PortalContribution& Add(PortalBatch& batch, PortalContribution contribution);
    PortalRelease& Add(PortalBatch& batch, PortalRelease release);

    /// Deletes a contribution, a release, or a whole batch.
    void Remove(QString id);

    /// Edits a contribution or a batch as if somebody had done so on the portal's web site:
    ///
    ///     portal.Edit(asset->KRTID(), {{"city", "Bergen"}, {"caption", ""}}, {.added = {"gull"}});
    ///
    /// `fields` has the names and formats of the API. An empty value deletes a field. Fields that aren't listed stay.
    void Edit(const QString& id, const QJsonObject& fields, const PortalKeywordChange& keywords = {});

    /// Returns the fields that a batch has after a client has written `editedFields` to it. `existingBatchID` is empty
    /// for a new batch. Throws an HttpError that lists all invalid fields.
    QJsonObject ValidateAndMergeBatchFields(AgencySite site, const QString& batchType, const QJsonObject& editedFields,
                                            const QString& existingBatchID = {}) const;

    /// Returns the ID that this keyword gets from the option `renumberedKeywordText`. Returns an empty text if the
    /// option doesn't affect the keyword, which then has the same ID as in the vocabulary.
    QString GetNewIDOfRenumberedKeyword(const QString& keyword) const;

    /// Sets the time of the batch's last change, and saves the batch if the server has a folder for its data.
    void MarkChanged(PortalBatch& batch);

    /// Reviews one contribution. The review gives a reason unless the contribution is accepted.
    void Review(const QString& contributionID, Verdict verdict);

    /// Reviews all submitted contributions. Without a verdict, most are accepted, some must be revised, and some are
    /// rejected.
    void ReviewAll(std::optional<Verdict> verdict = {});

    /// Adds batches of sample photos to a site, one for each of the last days. All photos are already reviewed.
    /// `verdict` has the same meaning as in ReviewAll.
    void AddSampleBatches(AgencySite site, int batches, int contributionsEach, std::optional<Verdict> verdict = {});

    /// Reviews the submitted contributions of a batch. `at` is the time that the reviews get.
    void ReviewBatch(PortalBatch& batch, std::optional<Verdict> verdict, const QDateTime& at);

    /// Starts to read the metadata of the contribution's file. Must be called after each upload of a file.
    void StartReadingFileMetadata(PortalContribution& contribution);

    /// Implements the option `readsDuringWrites`: if it is on, reads the metadata of a new file. Must be called between
    /// a client's write and the portal's answer.
    void ExtractFileMetadataDuringClientWrite(PortalContribution& contribution);

    /// Submits a contribution to the reviewers.
    void SubmitForReview(PortalContribution& contribution);

    /// Does everything that is due by now: reads new files, shows delayed states and reviews submissions. Runs before
    /// each request to the portal.
    void ProcessDueFilesAndReviews();

private:
    void ReadMetadataOfNewFiles();
    void RevealDelayedContributionStates();
    /// Makes the API report the contribution's current state for some more seconds. Must be called before the state
    /// changes.
    void DelayNewState(PortalContribution& contribution, int seconds);
    void FinishReadingFileMetadata(PortalContribution& contribution);
    void FillInFieldsFromUploadedFile(const PortalBatch& batch, PortalContribution& contribution);
    /// Looks up the IDs of these keywords. Returns the value for the field `keywords` of a contribution.
    QJsonArray MakeKeywords(const QStringList& texts) const;
    void ReviewDueContributions();
    void Review(PortalBatch& batch, const std::vector<PortalContribution*>& contributions, Verdict verdict,
                const QDateTime& at);
    PortalReview* FindOpenOrReopenableReview(PortalBatch& batch, const QString& contributionID) const;
    void CompleteReview(const PortalBatch& batch, PortalReview& review, Verdict verdict, const QDateTime& at);
    void ReviewWaitingContributions(PortalBatch& batch, std::optional<Verdict> verdict, const QDateTime& submittedUntil,
                                    const QDateTime& at);
    void FillInMissingIDsAndTimes(const PortalBatch& batch, PortalContribution& contribution, const QDateTime& at);
    void FillInMissingIDsAndTimes(PortalReview& review, const QDateTime& at);
    PortalBatch& StoreBatch(PortalBatch batch);
    QString NextID();
    /// Returns the current time for a change of the batch. If a test has stopped the clock, the time is still later
    /// than that of the previous change.
    static QDateTime GetNowButAfterLastChange(const PortalBatch& batch);
    void Save(const PortalBatch& batch) const;
    QString GetPathOfStoredBatch(const PortalBatch& batch) const;

    SimulatedAgency& server_;
    std::array<PortalAccount, 2> accounts_;
    std::map<QString, PortalBatch> batches_;
    /// Maps the ID of each contribution and release to the ID of its batch.
    QHash<QString, QString> batchIDsByItem_;
    QHash<QString, QString> idsByMasterID_;
    /// Contributions whose files the portal hasn't read yet.
    QStringList idsWithUnreadFile_;
    /// Contributions for which the API still reports an earlier state.
    QStringList idsWithHiddenState_;
    /// The Lumbre ID of the latest photo. With the option `reusesPhotoIDsForVideos`, the next video gets the same ID,
    /// and this becomes empty.
    QString reusablePhotoID_;
    /// All IDs have eight digits, so sorting them as texts sorts them by number, too.
    int lastID_ = 10'000'000;
    std::unique_ptr<SimulatedPortalWebSite> webSite_;
};

} // namespace Velmora

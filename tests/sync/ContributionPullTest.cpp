#include "catalogue/AssetDeletion.h"
#include "catalogue/Terms.h"
#include "submission/BatchDeletion.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "sync/SyncTest.h"
#include "upload/BatchOnKRT.h"

namespace Velmora {

namespace {

using testing::ElementsAre, testing::IsEmpty, testing::UnorderedElementsAre;
using enum AssetStatus;

/// Syncs of contributions, batches and reviews in unusual states. A contribution is the portal's record of an uploaded
/// asset.
class ContributionPullTest : public SyncTest {
protected:
    /// A review as the portal's API describes it.
    struct ReviewAnswer {
        int id;
        int dayOfJanuary;
        bool isFinished = true;
        /// Why the user must revise the asset.
        int reasonID = 0;
        QString reason = {};
        /// False if the answer leaves out the list of reasons.
        bool hasReasonList = true;
    };

    /// Changes a contribution on the portal. The next sync notices that its batch has changed.
    void ChangeOnPortal(const QString& id, const std::function<void(PortalContribution&)>& edit) {
        agency_->RunWithLockedService<SimulatedPortal>([&](SimulatedPortal& portal) {
            edit(portal.Contribution(id));
            portal.MarkChanged(portal.GetBatchOfContributionOrRelease(id));
        });
    }

    /// A sync requests the assets of a batch if something in the batch has changed on the portal. So this function
    /// changes the description of the asset with this index there.
    void MakeNextSyncRequestBatchOf(size_t index) {
        ChangeOnPortal(ContributionID(index), [](PortalContribution& c) { c.fields["caption"] = "Polished"; });
    }

    static QJsonObject MakeKeyword(qint32 id, const QString& text) {
        return {{"term_id", QString::number(id)}, {"term", text}, {"valid", true}};
    }

    void SetKeywordsOnPortal(size_t index, const QJsonArray& keywords) {
        ChangeOnPortal(ContributionID(index), [&](PortalContribution& c) { c.fields["keywords"] = keywords; });
    }

    /// Gives the asset these keywords, as the asset form does.
    static void ChooseKeywords(const std::shared_ptr<Asset>& asset, const std::vector<qint32>& ids) {
        const Asset before(*asset);
        asset->Change([&](AssetFields& f) { f.TermRefs.IDs = ids; });
        asset->TrackEditForPortal(before);
    }

    /// Makes the asset look as if this program had uploaded it.
    static void MarkAsUploadedHere(const std::shared_ptr<Asset>& asset) { asset->SetUploadOrderAndNotify(1); }

    /// Adds a batch to the catalogue that the portal refuses to return, with this HTTP status.
    void AddRefusedBatch(const QString& id, int status) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.KRTID = id;
            f.Status = BatchStatus::Active;
            f.AssetCount = 3;
            f.Name = "Lost";
        });
        Dbs::Batches().AddOrUpdate(batch);
        agency_->SetAnswer("portal/api/batches/" + id, AgencyAnswer::Json("{}", status));
    }

    /// Begins an upload on the portal's web site. The new contribution has no file yet, but the same file name as the
    /// first one of the batch.
    void BeginUploadOnWebSite(const QString& batchID) {
        agency_->RunWithLockedService<SimulatedPortal>([&](SimulatedPortal& portal) {
            portal.Add(portal.Batch(batchID), PortalContribution{.fields = {{"file_name", "0.jpg"}}});
        });
    }

    /// Syncs while the portal returns these reviews of the first contribution.
    void SyncWithReviews(const std::vector<ReviewAnswer>& reviews) {
        QJsonArray answer;
        for (const ReviewAnswer& review : reviews) {
            QJsonObject object{{"id", QString::number(review.id)},
                               {"status", review.isFinished ? "to_revise" : "awaiting_review"},
                               {"contribution_ids", QJsonArray{ContributionID(0)}},
                               {"updated_at", QStringLiteral("2026-01-%1T10:00:00Z").arg(review.dayOfJanuary)}};
            if (review.hasReasonList) {
                QJsonArray reasons;
                if (!review.reason.isEmpty())
                    reasons << QJsonObject{
                        {"id", review.reasonID}, {"contribution_review_id", review.id}, {"title", review.reason}};
                object["review_revision_reasons"] = reasons;
            }
            answer << object;
        }
        agency_->SetAnswer("portal/api/batches/" + AssetAt(0)->Batch()->KRTID() + "/reviews",
                           AgencyAnswer::Json(QJsonDocument(answer).toJson()));
        Sync();
    }

    /// Returns the reasons for a revision that the program shows for the first asset.
    QStringList GetShownReasons() {
        QStringList titles;
        for (const auto& reason : Dbs::Reviews().GetForAsset(*AssetAt(0))->ReasonList())
            titles << reason->Title();
        return titles;
    }
};

TEST_F(ContributionPullTest, AKeywordThatHasAnotherIDOnThePortalIsNotAddedTwice) {
    AddBatchToPortal("Coast", {SentBack});
    Sync();
    const auto asset = AssetAt(0);
    constexpr qint32 Beach = 700'001, Mountain = 700'002;
    const qint32 lighthouse = Dbs::Terms().FindOrAddTerm("Lighthouse")->ID();
    asset->Change([&](AssetFields& f) { f.TermRefs.IDs = {Beach, lighthouse, Mountain}; });

    // The portal has the same three keywords, but two of them with other IDs.
    constexpr qint32 BeachOnPortal = 912'346, LighthouseOnPortal = 912'345;
    SetKeywordsOnPortal(0, {MakeKeyword(Mountain, "mountain"), MakeKeyword(LighthouseOnPortal, "lighthouse"),
                            MakeKeyword(BeachOnPortal, "beach")});
    Sync();
    EXPECT_EQ(asset->TermRefs().AsCSV(), "beach,lighthouse,mountain");
    EXPECT_THAT(asset->TermRefs().IDs, ElementsAre(BeachOnPortal, LighthouseOnPortal, Mountain));
}

TEST_F(ContributionPullTest, TwoMeaningsOfAWordAreTwoKeywords) {
    AddBatchToPortal("Coast", {NotSubmitted});
    Sync();
    // A crane can be a bird or a machine.
    const QJsonObject bird = MakeKeyword(700, "crane"), machine = MakeKeyword(701, "crane");
    SetKeywordsOnPortal(0, {bird});
    Sync();
    EXPECT_EQ(AssetAt(0)->TermCount(), 1);
    SetKeywordsOnPortal(0, {bird, machine});
    Sync();
    EXPECT_EQ(AssetAt(0)->TermCount(), 2) << "the second meaning was mistaken for the first one";
    SetKeywordsOnPortal(0, {bird, machine, MakeKeyword(702, "gull")});
    Sync();
    EXPECT_EQ(AssetAt(0)->TermCount(), 3) << "a meaning was lost when another keyword came";
}

TEST_F(ContributionPullTest, AnotherMeaningThatTheUserChoseForAKeywordIsKept) {
    // Let the user's choice stay unsent, so that the portal still has the old meaning.
    DisableFlags({AdminFlag::SyncToKRT});
    constexpr qint32 Bird = 700, Machine = 701;
    for (const qint32 meaning : {Bird, Machine})
        Dbs::Terms().AddOrUpdate(std::make_shared<Term>(meaning, "crane"));
    AddBatchToPortal("Coast", {NotSubmitted});
    SetKeywordsOnPortal(0, {MakeKeyword(Bird, "crane")});
    Sync();

    for (const std::vector<qint32>& chosenMeanings : {std::vector{Machine}, {Bird, Machine}}) {
        ChooseKeywords(AssetAt(0), chosenMeanings);
        MakeNextSyncRequestBatchOf(0);
        Sync();
        EXPECT_THAT(AssetAt(0)->TermRefs().IDs, testing::UnorderedElementsAreArray(chosenMeanings));
        EXPECT_TRUE(HasUnsentEdits(AssetAt(0)));
    }
}

TEST_F(ContributionPullTest, AMeaningThatThePortalStoresUnderAnotherIDIsNotAddedTwice) {
    // A crane can be a bird or a machine. These are two keywords with the same text, but with different IDs. Usually a
    // sync recognizes a keyword by its ID. If the portal returns an unknown ID, the text decides.
    //
    // In this test, syncs send no edits. Instead, the test itself changes the keywords on the portal.
    DisableFlags({AdminFlag::SyncToKRT});
    constexpr qint32 Bird = 700, Machine = 701, MachineOnPortal = 901;
    for (const qint32 meaning : {Bird, Machine})
        Dbs::Terms().AddOrUpdate(std::make_shared<Term>(meaning, "crane"));
    AddBatchToPortal("Coast", {NotSubmitted});
    SetKeywordsOnPortal(0, {MakeKeyword(Bird, "crane")});
    Sync();

    // The user adds the machine, and the portal stores it with an ID of its own. Its text fits both meanings. But it
    // can only be the machine, because the portal still has the bird with its old ID.
    ChooseKeywords(AssetAt(0), {Bird, Machine});
    SetKeywordsOnPortal(0, {MakeKeyword(Bird, "crane"), MakeKeyword(MachineOnPortal, "crane")});
    Sync();
    EXPECT_THAT(AssetAt(0)->TermRefs().IDs, UnorderedElementsAre(Bird, MachineOnPortal));
}

TEST_F(ContributionPullTest, ATitleThatThePortalRefusesIsKeptAndReportedByEachSync) {
    AddBatchToPortal("Coast", {SentBack});
    Sync();
    GetPortal()->options.refusedText = "cheap";
    EditTitle(AssetAt(0), "A cheap house");
    for (const char* attempt : {"first", "second"}) {
        SCOPED_TRACE(attempt);
        Sync();
        EXPECT_EQ(AssetAt(0)->Title(), "A cheap house");
        EXPECT_TRUE(HasUnsentEdits(AssetAt(0)));
        EXPECT_EQ(GetFailures().filter("A cheap house").size(), 1) << GetHistory().join('\n').toStdString();
    }

    EditTitle(AssetAt(0), "A house");
    Sync();
    EXPECT_THAT(GetFailures(), IsEmpty());
    EXPECT_EQ(GetTitleOnPortal(0), "A house");
}

TEST_F(ContributionPullTest, TheShootDateOfAVideoDoesNotDependOnTheTimeZoneOfThePortal) {
    StartWithNewAccount(AgencySite::Quarrin);
    GetPortal()->options.utcOffsetMinutes = 120;
    PortalBatch batch{.site = AgencySite::Quarrin,
                      .fields = {{"submission_name", "Rally"}, {"submission_type", "editorial_video"}}};
    batch.contributions.push_back({.state = SentBack,
                                   .fields = {{"headline", "Rally"},
                                              {"caption", "A rally."},
                                              {"country_of_shoot", "Norway"},
                                              {"recorded_date", "2020-6-3"},
                                              {"file_name", "rally.mov"}}});
    GetPortal()->Add(batch);
    Sync();
    EXPECT_EQ(AssetAt(0)->ShootDate()->Date(), QDate(2020, 6, 3));

    // The next sync sends an edit, and then reads the portal's answer.
    EditTitle(AssetAt(0), "A rally");
    Sync();
    EXPECT_EQ(AssetAt(0)->ShootDate()->Date(), QDate(2020, 6, 3)) << "sending an edit has moved the date";
}

TEST_F(ContributionPullTest, AKeywordRemovedWhileASubmissionIsInDoubtStaysRemoved) {
    AddBatchToPortal("Coast", {NotSubmitted});
    Sync();
    const auto asset = AssetAt(0);
    const auto allKeywords = asset->TermRefs().IDs;
    const std::vector remainingKeywords(allKeywords.begin(), allKeywords.end() - 1);
    // This flag says that the program lost the answer to a submission.
    asset->Change([](AssetFields& f) { f.Set(AssetFlag::SubmissionInDoubt, true); });
    ChooseKeywords(asset, remainingKeywords);
    // The sync finds out that the portal didn't get the submission. There, the asset still has all keywords.
    Sync();
    EXPECT_THAT(asset->TermRefs().IDs, testing::UnorderedElementsAreArray(remainingKeywords))
        << "the sync brought the removed keyword back";
    EXPECT_TRUE(HasUnsentEdits(asset));
}

TEST_F(ContributionPullTest, AReleaseThatWasAddedAfterTheSubmissionIsReportedEvenIfTheAssetIsOnSale) {
    AddBatchToPortal("Coast", {OnSale});
    Sync();
    const auto release = std::make_shared<Release>();
    release->Change([](ReleaseFields& f) { f.Name = "Quay"; });
    Dbs::Releases().AddOrUpdate(release);
    // The program lost the answer to the submission, so it let the user add a release. But the portal accepts no
    // release for an asset that is on sale.
    AssetAt(0)->Change([&](AssetFields& f) {
        f.Status = ReadyReleases;
        f.ReleaseRefs.Edit().Add(release->ID());
        f.Set(AssetFlag::SubmissionInDoubt, true);
    });
    Sync();
    EXPECT_EQ(AssetAt(0)->Status(), Active);
    EXPECT_EQ(GetFailures().filter(Env::rsc(Phrase::EditCameAfterSubmission)).size(), 1);
}

TEST_F(ContributionPullTest, APictureThatIsDownloadedDuringASyncDoesNotDelayAReview) {
    // A sync ignores the portal's answer for an asset that has changed since the request. A new picture must not count
    // as such a change.
    const QString batch = AddBatchToPortal("Coast", {InReview});
    Sync();
    const auto asset = AssetAt(0);
    GetPortal()->Review(asset->KRTID(), Verdict::Revise);
    // The picture arrives while the sync is waiting for the portal's answer.
    StartSyncAndHoldAnswer("portal/api/batches/" + batch + "/contributions");
    Macros::DownloadAssetThumbs().RequestReplacement(asset->ID());
    RunUntilSkippingPauses([] { return !Macros::ThumbsAreDownloading(); });
    agency_->SendHeldAnswers();
    WaitForSync();
    EXPECT_EQ(asset->Status(), Revise);
}

TEST_F(ContributionPullTest, AnAssetStaysReadyToSubmitWhileThePortalReadsItsFile) {
    AddBatchToPortal("Coast", {NotSubmitted});
    Sync();
    const auto asset = AssetAt(0);
    ASSERT_EQ(asset->Status(), ReadySubmit);
    // The portal answers the next nine requests as if it hadn't read the file's metadata yet.
    ChangeOnPortal(asset->KRTID(), [](PortalContribution& c) { c.pollsUntilExtracted = 9; });
    Sync();
    EXPECT_EQ(asset->Status(), ReadySubmit);
}

TEST_F(ContributionPullTest, AnAssetWithAStatusUnknownToTheProgramIsRequestedAgainByTheNextSync) {
    // The portal calls the state of the asset "in_dispute", which this version of the program doesn't know.
    AddBatchToPortal("Coast", {OnSale});
    GetPortal()->options.stateNames = {{"published", "in_dispute"}};
    Sync();
    EXPECT_EQ(AssetAt(0)->Status(), Unknown);

    // Now the portal uses a status that the program knows. Nothing else has changed in the batch.
    GetPortal()->options.stateNames = {};
    Sync();
    EXPECT_EQ(AssetAt(0)->Status(), Active);
}

TEST_F(ContributionPullTest, AStatusUnknownToTheProgramReplacesNoKnownOne) {
    AddBatchToPortal("Coast", {SentBack});
    Sync();
    ASSERT_EQ(AssetAt(0)->Status(), Revise);
    // Now the portal calls the state of the asset "in_dispute", which this version of the program doesn't know.
    GetPortal()->options.stateNames = {{"revisable", "in_dispute"}};
    MakeNextSyncRequestBatchOf(0);
    Sync();
    EXPECT_EQ(AssetAt(0)->Status(), Revise);
    EXPECT_TRUE(AssetAt(0)->RevisedSubmission()) << "the program forgot which submission was sent back";
}

TEST_F(ContributionPullTest, APhotoAndAVideoMayHaveTheSameLumbreID) {
    // Lumbre, one of the agency's sites, numbers photos and videos separately.
    const QString photos = AddBatchToPortal("Photos", {OnSale}), videos = AddBatchToPortal("Videos", {OnSale});
    agency_->RunWithLockedService<SimulatedPortal>([&](SimulatedPortal& portal) {
        portal.Batch(videos).fields["submission_type"] = "lumbre_video";
        portal.Batch(videos).contributions[0].lumbreID = portal.Batch(photos).contributions[0].lumbreID;
    });
    // The first sync adds the assets, and the second one must recognise them.
    for (const char* sync : {"first sync", "second sync"}) {
        SCOPED_TRACE(sync);
        Sync();
        ASSERT_EQ(Dbs::Assets().Count(), 2);
        EXPECT_EQ(AssetAt(0)->LumbreID(), AssetAt(1)->LumbreID());
        EXPECT_EQ(AssetAt(0)->Title(), "Photos 0");
        EXPECT_EQ(AssetAt(1)->Title(), "Videos 0");
    }
}

TEST_F(ContributionPullTest, AnUnsubmittedAssetOfADeletedBatchComesBackMarkedAsDeleted) {
    AddBatchToPortal("Coast", {NotSubmitted, SentBack});
    Sync();
    // The user deletes the batch only here. The portal still has it, so the next sync adds its assets again.
    WaitFor(DeleteBatches({AssetAt(0)->BatchID()}));
    ASSERT_EQ(Dbs::Assets().Count(), 0);
    Sync();
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    EXPECT_TRUE(AssetAt(0)->IsDeleted());
    EXPECT_FALSE(AssetAt(1)->IsDeleted()) << "the agency waits for a revision of this asset";
}

TEST_F(ContributionPullTest, ADeletedAssetThatTheUserRestoresIsNotMarkedAsDeletedAgain) {
    AddBatchToPortal("Coast", {NotSubmitted});
    Sync();
    // The user deletes the batch only here. The portal still has it, so the next sync adds its asset again, but marks
    // it as deleted.
    WaitFor(DeleteBatches({AssetAt(0)->BatchID()}));
    Sync();
    ASSERT_TRUE(AssetAt(0)->IsDeleted());

    // The user restores the asset.
    AssetAt(0)->SetIsDeletedAndNotify(false);
    MakeNextSyncRequestBatchOf(0);
    Sync();
    EXPECT_FALSE(AssetAt(0)->IsDeleted());
}

TEST_F(ContributionPullTest, AssetsThatWereMarkedAsDeletedAndRemovedComeBackMarkedUnlessTheyAreInReview) {
    // The user deletes assets in two steps: the first one marks them as deleted, the second one removes them from the
    // catalogue. The portal still has them, so the next sync adds them again. The program remembers the marks of
    // removed assets, so that they stay hidden. There is one exception: an asset that the agency still reviews, and may
    // sell.
    AddBatchToPortal("Coast", {SentBack, State::Rejected, InReview});
    constexpr size_t SentBackAsset = 0, RejectedAsset = 1, AssetInReview = 2;
    Sync();
    QSet<QUuid> ids;
    for (const size_t index : {SentBackAsset, RejectedAsset, AssetInReview}) {
        AssetAt(index)->SetIsDeletedAndNotify(true);
        ids << AssetAt(index)->ID();
    }
    WaitFor(DeleteAssets(ids));
    ASSERT_EQ(Dbs::Assets().Count(), 0);

    MakeNextSyncRequestBatchOf(SentBackAsset);
    Sync();
    ASSERT_EQ(Dbs::Assets().Count(), 3);
    EXPECT_TRUE(AssetAt(SentBackAsset)->IsDeleted());
    EXPECT_TRUE(AssetAt(RejectedAsset)->IsDeleted());
    EXPECT_FALSE(AssetAt(AssetInReview)->IsDeleted());
}

TEST_F(ContributionPullTest, ABatchThatIsGoneFromThePortalIsNotRequestedAgain) {
    // Only the statuses 404 and 410 say that a batch is gone. After others, the next sync must try again.
    const struct {
        QString batchID;
        int status;
        bool isGone;
    } cases[] = {
        {.batchID = "9996", .status = 403, .isGone = false},
        {.batchID = "9997", .status = 500, .isGone = false},
        {.batchID = "9998", .status = 410, .isGone = true},
        {.batchID = "9999", .status = 404, .isGone = true},
    };

    for (const auto& test : cases)
        AddRefusedBatch(test.batchID, test.status);
    Sync();
    EXPECT_EQ(GetFailures().size(), 2) << GetHistory().join('\n').toStdString();
    EXPECT_EQ(GetHistory().filter(Env::rsc(Phrase::BatchGoneFromPortal)).size(), 2);

    const auto countRequests = [&](const QString& id) { return agency_->CountRequests("portal/api/batches/" + id); };
    std::map<QString, int> requestsOfFirstSync;
    for (const auto& test : cases)
        requestsOfFirstSync[test.batchID] = countRequests(test.batchID);
    Sync();
    for (const auto& test : cases) {
        const bool wasRequestedAgain = countRequests(test.batchID) > requestsOfFirstSync[test.batchID];
        EXPECT_EQ(wasRequestedAgain, !test.isGone) << "after status " << test.status;
    }
}

TEST_F(ContributionPullTest, ASyncGetsTheReviewsOfABatchEvenIfOtherBatchesFail) {
    AddBatchToPortal("Coast", {InReview});
    GetPortal()->Review(ContributionID(0), Verdict::Reject);
    // The catalogue has four more batches. The portal refuses to return them, each with another HTTP status.
    for (const int status : {403, 404, 410, 500})
        AddRefusedBatch("9" + QString::number(status), status);
    Sync();
    EXPECT_EQ(Dbs::Reviews().Count(), 1);
}

TEST_F(ContributionPullTest, ASyncStoresTheReviewsOfABatchEvenIfThoseOfTheBatchBeforeFail) {
    AddBatchToPortal("Requested last", {InReview});
    const QString requestedFirst = AddBatchToPortal("Requested first", {InReview});
    GetPortal()->ReviewAll(Verdict::Reject);
    agency_->SetAnswer("portal/api/batches/" + requestedFirst + "/reviews", AgencyAnswer::Json("{}", 404));
    Sync();
    EXPECT_EQ(Dbs::Reviews().Count(), 1);
    EXPECT_EQ(GetFailures().size(), 1);

    agency_->ClearAnswersAndFaults();
    Sync();
    EXPECT_EQ(Dbs::Reviews().Count(), 2) << "the next sync didn't request the missing review";
}

TEST_F(ContributionPullTest, ASyncGetsTheChangesOfABatchEvenIfAnUploadHasUpdatedTheBatchBefore) {
    AddBatchToPortal("Coast", {SentBack, NotSubmitted});
    Sync();
    ChangeOnPortal(ContributionID(0), [](PortalContribution& c) { c.state = State::Rejected; });
    // A sync compares the portal's list of batches with the catalogue, and requests the assets of changed batches. An
    // upload updates the batch itself like this, but not its assets. So the next sync sees no difference in the list.
    WaitFor(BatchOnKRT::UpdateFromKRT(AssetAt(0)->BatchID(), {}));
    Sync();
    EXPECT_EQ(AssetAt(0)->Status(), Rejected);
}

TEST_F(ContributionPullTest, AnUploadThatWasBegunOnTheWebSiteIsNeitherImportedNorDeleted) {
    // If an upload of this program is interrupted, it leaves an asset without a file on the portal, and the next sync
    // deletes that. An upload that somebody has just begun on the portal's web site looks the same. It even has the
    // file name of an asset that this program has uploaded.
    const QString batch = AddBatchToPortal("Coast", {NotSubmitted});
    Sync();
    MarkAsUploadedHere(AssetAt(0));
    BeginUploadOnWebSite(batch);
    Sync();
    EXPECT_EQ(GetPortal()->Contributions().size(), 2) << "the sync deleted the other upload";
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "the sync imported the other upload";
    EXPECT_THAT(GetHistory().filter("Updated batch"), IsEmpty()) << "each sync updates the batch again";
}

TEST_F(ContributionPullTest, AnAssetThatTheCatalogueLacksIsAddedAgainDespiteAnUnfinishedUploadInItsBatch) {
    // A sync compares how many assets a batch has on the portal and in the catalogue, to find out whether some are
    // missing here. The portal has one more in this batch, because somebody has begun an upload. A sync never imports
    // that, so the batch counts as complete.
    const QString batch = AddBatchToPortal("Coast", {NotSubmitted});
    BeginUploadOnWebSite(batch);
    Sync();
    Sync();
    ASSERT_EQ(Dbs::Assets().Count(), 1);

    // Now an asset is really missing.
    Dbs::Assets().Remove(AssetAt(0));
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "the missing asset wasn't added again";
}

TEST_F(ContributionPullTest, AnAssetShowsTheReasonsOfItsLatestFinishedReview) {
    AddBatchToPortal("Coast", {InReview});
    Sync();
    const ReviewAnswer first{.id = 7, .dayOfJanuary = 10, .reasonID = 1, .reason = "Title"};
    SyncWithReviews({first});
    EXPECT_EQ(GetShownReasons(), QStringList{"Title"});

    const ReviewAnswer second{.id = 8, .dayOfJanuary = 20, .reasonID = 2, .reason = "Focus"};
    const ReviewAnswer unfinished{.id = 9, .dayOfJanuary = 30, .isFinished = false};
    SyncWithReviews({unfinished, first, second});
    EXPECT_EQ(GetShownReasons(), QStringList{"Focus"});
}

TEST_F(ContributionPullTest, ANewReasonReplacesTheOldOneOfTheSameReview) {
    AddBatchToPortal("Coast", {InReview});
    Sync();
    SyncWithReviews({{.id = 8, .dayOfJanuary = 20, .reasonID = 2, .reason = "Focus"}});
    SyncWithReviews({{.id = 8, .dayOfJanuary = 31, .reasonID = 3, .reason = "Noise"}});
    EXPECT_EQ(GetShownReasons(), QStringList{"Noise"});
}

TEST_F(ContributionPullTest, AReviewKeepsItsReasonsIfALaterAnswerHasNoListOfReasons) {
    AddBatchToPortal("Coast", {InReview});
    Sync();
    SyncWithReviews({{.id = 8, .dayOfJanuary = 31, .reasonID = 3, .reason = "Noise"}});
    SyncWithReviews({{.id = 8, .dayOfJanuary = 31, .hasReasonList = false}});
    EXPECT_EQ(GetShownReasons(), QStringList{"Noise"});
}

} // namespace

} // namespace Velmora

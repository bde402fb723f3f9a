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

using testing::IsEmpty;
using enum AssetStatus;

/// Syncs of contributions, batches and reviews in unusual states.
class ContributionPullTest : public SyncTest {
protected:
    void ChangeOnPortal(const QString& id, const std::function<void(PortalContribution&)>& edit) {
        agency_->UseService<Portal>([&](Portal& portal) {
            edit(portal.Contribution(id));
            portal.MarkChanged(portal.GetBatchContaining(id));
        });
    }
};

TEST_F(ContributionPullTest, AKeywordThatHasAnotherIDOnThePortalIsNotAddedTwice) {
    AddBatch("Coast", {State::Revisable});
    Sync();
    const auto asset = AssetAt(0);
    const qint32 lighthouseID = Dbs::Terms().FindOrAddTerm("Lighthouse")->ID();
    asset->Change([&](AssetFields& f) { f.TermRefs.IDs = {700'001, lighthouseID, 700'002}; });
    const auto makeKeyword = [](const char* id, const char* term) {
        return QJsonObject{{"term_id", id}, {"term", term}, {"valid", true}};
    };
    ChangeOnPortal(asset->KRTID(), [&](PortalContribution& c) {
        c.fields["keywords"] = QJsonArray{makeKeyword("700002", "mountain"), makeKeyword("912345", "lighthouse"),
                                          makeKeyword("912346", "beach")};
    });
    Sync();
    EXPECT_EQ(asset->TermRefs().AsCSV(), "beach,lighthouse,mountain");
    EXPECT_THAT(asset->TermRefs().IDs, testing::ElementsAre(912'346, 912'345, 700'002));
}

TEST_F(ContributionPullTest, TwoKeywordsWithTheSameTextAreBothKept) {
    AddBatch("Coast", {State::Open});
    Sync();
    QJsonArray keywords;
    for (const QString text : {"crane", "crane", "gull"}) {
        keywords << QJsonObject{{"term_id", QString::number(700 + keywords.size())}, {"term", text}, {"valid", true}};
        ChangeOnPortal(AssetAt(0)->KRTID(), [&](PortalContribution& c) { c.fields["keywords"] = keywords; });
        Sync();
        EXPECT_EQ(AssetAt(0)->TermCount(), keywords.size()) << "after the portal added " << text.toStdString();
    }
}

TEST_F(ContributionPullTest, AnotherMeaningThatTheUserChoseForAKeywordIsKept) {
    AddBatch("Coast", {State::Open});
    const auto setPortalKeywords = [&](const QList<int>& ids) {
        QJsonArray keywords;
        for (const int id : ids)
            keywords << QJsonObject{{"term_id", QString::number(id)}, {"term", "crane"}, {"valid", true}};
        ChangeOnPortal(ContributionID(0), [&](PortalContribution& c) { c.fields["keywords"] = keywords; });
    };
    // The sync must not send the user's edits in this test.
    Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, false); });
    // Two meanings of the word "crane".
    constexpr qint32 Bird = 700, Machine = 701;
    for (const qint32 id : {Bird, Machine})
        Dbs::Terms().AddOrUpdate(std::make_shared<Term>(id, "crane"));
    setPortalKeywords({Bird});
    Sync();
    const auto asset = AssetAt(0);
    for (const std::vector<qint32>& chosenIDs : {std::vector{Machine}, {Bird, Machine}}) {
        const Asset before(*asset);
        asset->Change([&](AssetFields& f) { f.TermRefs.IDs = chosenIDs; });
        asset->TrackEdit(before);
        // The sync gets the contribution only if something has changed on the portal.
        ChangeOnPortal(ContributionID(0), [&](PortalContribution& c) { c.fields["caption"] = "Polished"; });
        Sync();
        EXPECT_THAT(asset->TermRefs().IDs, testing::UnorderedElementsAreArray(chosenIDs));
        EXPECT_TRUE(asset->StockDirty());
    }
    // The portal has accepted the second meaning, but under another ID.
    constexpr qint32 MachineOnPortal = 901;
    setPortalKeywords({Bird, MachineOnPortal});
    Sync();
    EXPECT_THAT(asset->TermRefs().IDs, testing::UnorderedElementsAre(Bird, MachineOnPortal));
}

TEST_F(ContributionPullTest, ATitleThatThePortalRefusesIsKeptAndReportedInTheHistory) {
    AddBatch("Coast", {State::Revisable});
    Sync();
    GetPortal()->options.refusedText = "cheap";
    EditTitle(AssetAt(0), "A cheap house");
    for (int time = 0; time < 2; ++time) {
        Sync();
        EXPECT_EQ(AssetAt(0)->Title(), "A cheap house");
        EXPECT_TRUE(AssetAt(0)->StockDirty());
        EXPECT_EQ(GetFailures().filter("A cheap house").size(), 1) << GetHistory().join('\n').toStdString();
    }
    EditTitle(AssetAt(0), "A house");
    Sync();
    EXPECT_THAT(GetFailures(), IsEmpty());
    EXPECT_EQ(GetPortal()->Contribution(ContributionID(0)).fields["headline"], "A house");
}

TEST_F(ContributionPullTest, TheShootDateOfAVideoDoesNotDependOnTheTimeZoneOfThePortal) {
    StartWithNewAccount(AgencySite::Quarrin);
    GetPortal()->options.utcOffsetMinutes = 120;
    PortalBatch batch{.site = AgencySite::Quarrin,
                      .fields = {{"submission_name", "Rally"}, {"submission_type", "editorial_video"}}};
    batch.contributions.push_back({.state = State::Revisable,
                                   .fields = {{"headline", "Rally"},
                                              {"caption", "A rally."},
                                              {"country_of_shoot", "Norway"},
                                              {"recorded_date", "2020-6-3"},
                                              {"file_name", "rally.mov"}}});
    GetPortal()->Add(batch);
    for (const char* title : {"A rally", "The rally"}) {
        Sync();
        EXPECT_EQ(AssetAt(0)->ShootDate()->Date(), QDate(2020, 6, 3));
        EditTitle(AssetAt(0), title);
    }
}

TEST_F(ContributionPullTest, AKeywordRemovedWhileASubmissionIsInDoubtStaysRemoved) {
    AddBatch("Coast", {State::Open});
    Sync();
    const auto asset = AssetAt(0);
    const Asset before(*asset);
    asset->Change([](AssetFields& f) {
        f.TermRefs.IDs.pop_back();
        f.Set(AssetFlag::SubmissionInDoubt, true);
    });
    asset->TrackEdit(before);
    Sync();
    EXPECT_EQ(asset->TermCount(), 4) << "the sync brought the removed keyword back";
    EXPECT_TRUE(asset->StockDirty());
}

TEST_F(ContributionPullTest, AReleaseThatWasAddedAfterTheSubmissionIsReportedEvenIfTheAssetIsOnSale) {
    AddBatch("Coast", {State::Published});
    Sync();
    const auto release = std::make_shared<Release>();
    release->Change([](ReleaseFields& f) { f.Name = "Quay"; });
    Dbs::Releases().AddOrUpdate(release);
    // The program doesn't know yet that the asset was submitted, and the user has added a release.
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
    const QString batch = AddBatch("Coast", {State::AwaitingReview});
    Sync();
    const auto asset = AssetAt(0);
    GetPortal()->Review(asset->KRTID(), Verdict::Revise);
    StartSyncAndHoldAnswer("portal/api/batches/" + batch + "/contributions");
    Macros::DownloadAssetThumbs().RequestReplacement(asset->ID());
    RunUntilSkippingPauses([] { return !Macros::ThumbsAreDownloading(); });
    agency_->SendHeldAnswers();
    WaitForSync();
    EXPECT_EQ(asset->Status(), Revise);
}

TEST_F(ContributionPullTest, AnAssetStaysReadyToSubmitWhileThePortalReadsItsFile) {
    AddBatch("Coast", {State::Open});
    Sync();
    const auto asset = AssetAt(0);
    ASSERT_EQ(asset->Status(), ReadySubmit);
    ChangeOnPortal(asset->KRTID(), [](PortalContribution& c) { c.pollsUntilExtracted = 9; });
    Sync();
    EXPECT_EQ(asset->Status(), ReadySubmit);
}

TEST_F(ContributionPullTest, AnUnknownStatusIsRequestedAgainAndReplacesNoKnownOne) {
    AddBatch("Coast", {State::Published, State::Revisable});
    GetPortal()->options.stateNames = {{"published", "in_dispute"}};
    Sync();
    EXPECT_EQ(AssetAt(0)->Status(), Unknown);
    GetPortal()->options.stateNames = {{"revisable", "in_dispute"}};
    Sync();
    EXPECT_EQ(AssetAt(0)->Status(), Active);

    EXPECT_EQ(AssetAt(1)->Status(), Revise) << "an unknown status replaced a known one";
    EXPECT_TRUE(AssetAt(1)->RevisedSubmission());
}

TEST_F(ContributionPullTest, APhotoAndAVideoMayHaveTheSameLumbreID) {
    const QString photos = AddBatch("Photos", {State::Published}), videos = AddBatch("Videos", {State::Published});
    agency_->UseService<Portal>([&](Portal& portal) {
        portal.Batch(videos).fields["submission_type"] = "lumbre_video";
        portal.Batch(videos).contributions[0].lumbreID = portal.Batch(photos).contributions[0].lumbreID;
    });
    for (int time = 0; time < 2; ++time) {
        Sync();
        ASSERT_EQ(Dbs::Assets().Count(), 2);
        EXPECT_EQ(AssetAt(0)->LumbreID(), AssetAt(1)->LumbreID());
        EXPECT_EQ(AssetAt(0)->Title(), "Photos 0");
        EXPECT_EQ(AssetAt(1)->Title(), "Videos 0");
    }
}

TEST_F(ContributionPullTest, AnUnsubmittedAssetOfADeletedBatchComesBackMarkedAsDeletedUntilItIsRestored) {
    AddBatch("Coast", {State::Open, State::Revisable});
    Sync();
    WaitFor(DeleteBatches({AssetAt(0)->BatchID()}));
    ASSERT_EQ(Dbs::Assets().Count(), 0);
    Sync();
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    EXPECT_TRUE(AssetAt(0)->IsDeleted());
    EXPECT_FALSE(AssetAt(1)->IsDeleted()) << "the agency waits for a revision of this asset";

    AssetAt(0)->SetCoreIsDeleted(false);
    ChangeOnPortal(ContributionID(0), [](PortalContribution& c) { c.fields["headline"] = "News"; });
    Sync();
    EXPECT_FALSE(AssetAt(0)->IsDeleted());
}

TEST_F(ContributionPullTest, AnAssetThatWasMarkedAsDeletedAndThenRemovedComesBackMarkedAsDeleted) {
    AddBatch("Coast", {State::Revisable, State::Rejected, State::AwaitingReview});
    Sync();
    // The user marks the assets as deleted, and then removes them from the catalogue.
    for (int i = 0; i < 3; ++i)
        AssetAt(i)->SetCoreIsDeleted(true);
    WaitFor(DeleteAssets({AssetAt(0)->ID(), AssetAt(1)->ID(), AssetAt(2)->ID()}));
    ChangeOnPortal(ContributionID(0), [](PortalContribution& c) { c.fields["headline"] = "News"; });
    Sync();
    ASSERT_EQ(Dbs::Assets().Count(), 3);
    EXPECT_TRUE(AssetAt(0)->IsDeleted());
    EXPECT_TRUE(AssetAt(1)->IsDeleted());
    EXPECT_FALSE(AssetAt(2)->IsDeleted()) << "the agency still reviews this asset";
}

TEST_F(ContributionPullTest, ABatchThatIsGoneFromThePortalIsRequestedOnlyOnce) {
    AddBatch("Coast", {State::AwaitingReview});
    // Only 404 and 410 say that a batch is gone.
    const std::map<QString, int> statusByBatchID{{"9996", 403}, {"9997", 500}, {"9998", 410}, {"9999", 404}};
    const auto countRequests = [&](const QString& id) { return agency_->CountRequests("portal/api/batches/" + id); };
    for (const auto& [id, status] : statusByBatchID) {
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
    GetPortal()->Review(ContributionID(0), Verdict::Reject);
    Sync();
    EXPECT_EQ(GetFailures().size(), 2) << GetHistory().join('\n').toStdString();
    EXPECT_EQ(GetHistory().filter(Env::rsc(Phrase::BatchGoneFromPortal)).size(), 2);
    EXPECT_EQ(Dbs::Reviews().Count(), 1) << "the failures kept the sync from getting the reviews of another batch";
    std::map<QString, int> requestsBefore;
    for (const auto& [id, status] : statusByBatchID)
        requestsBefore[id] = countRequests(id);
    Sync();
    for (const auto& [id, status] : statusByBatchID)
        EXPECT_EQ(countRequests(id) > requestsBefore[id], status == 403 || status == 500) << "after status " << status;
}

TEST_F(ContributionPullTest, TheReviewsOfABatchAreStoredEvenIfThoseOfAnotherFail) {
    AddBatch("Requested last", {State::AwaitingReview});
    const QString first = AddBatch("Requested first", {State::AwaitingReview});
    GetPortal()->ReviewAll(Verdict::Reject);
    agency_->SetAnswer("portal/api/batches/" + first + "/reviews", AgencyAnswer::Json("{}", 404));
    Sync();
    EXPECT_EQ(Dbs::Reviews().Count(), 1);
    EXPECT_EQ(GetFailures().size(), 1);
    agency_->ClearAnswersAndFaults();
    Sync();
    EXPECT_EQ(Dbs::Reviews().Count(), 2);
}

TEST_F(ContributionPullTest, ASyncGetsTheChangesOfABatchEvenIfAnUploadHasUpdatedTheBatchBefore) {
    AddBatch("Coast", {State::Revisable, State::Open});
    Sync();
    ChangeOnPortal(ContributionID(0), [](PortalContribution& c) { c.state = State::Rejected; });
    // An upload updates the batch like this, so the next sync sees no difference in the list of batches.
    WaitFor(BatchOnKRT::UpdateFromKRT(AssetAt(0)->BatchID(), {}));
    Sync();
    EXPECT_EQ(AssetAt(0)->Status(), Rejected);
}

TEST_F(ContributionPullTest, AnUploadThatWasBegunOnTheWebSiteIsNeitherImportedNorDeleted) {
    const QString batch = AddBatch("Coast", {State::Open});
    Sync();
    // This program has uploaded the asset. Its file has the same name as that of the upload on the web site.
    AssetAt(0)->SetCoreUploadOrder(1);
    agency_->UseService<Portal>([&](Portal& portal) {
        portal.Add(portal.Batch(batch), PortalContribution{.fields = {{"file_name", "0.jpg"}}});
    });
    Sync();
    EXPECT_EQ(GetPortal()->Contributions().size(), 2) << "the sync deleted the other upload";
    Sync();
    EXPECT_THAT(GetHistory().filter("Updated batch"), IsEmpty());
    EXPECT_EQ(Dbs::Assets().Count(), 1);

    // The sync must still notice that the catalogue lacks an asset.
    Dbs::Assets().Remove(AssetAt(0));
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 1);
}

TEST_F(ContributionPullTest, AnAssetShowsTheReasonsOfItsLatestReview) {
    const QString batch = AddBatch("Coast", {State::AwaitingReview});
    Sync();
    const auto asset = AssetAt(0);
    const auto reason = [](int id, int review, const char* title) {
        return QJsonObject{{"id", id}, {"contribution_review_id", review}, {"title", title}};
    };
    const auto review = [&](const char* id, const char* status, int day, const QJsonValue& reasons) {
        return QJsonObject{{"id", id},
                           {"status", status},
                           {"contribution_ids", QJsonArray{asset->KRTID()}},
                           {"updated_at", QStringLiteral("2026-01-%1T10:00:00Z").arg(day)},
                           {"review_revision_reasons", reasons}};
    };

    const struct {
        const char* what;
        QJsonArray reviews;
        QStringList expectedReasons;
    } cases[] = {
        {.what = "the first review",
         .reviews = {review("7", "to_revise", 10, QJsonArray{reason(1, 7, "Title")})},
         .expectedReasons = {"Title"}},
        {.what = "a second review, while a third one has not finished",
         .reviews = {review("9", "awaiting_review", 30, QJsonArray()),
                     review("7", "to_revise", 10, QJsonArray{reason(1, 7, "Title")}),
                     review("8", "to_revise", 20, QJsonArray{reason(2, 8, "Focus")})},
         .expectedReasons = {"Focus"}},
        {.what = "the second review continues with another reason",
         .reviews = {review("8", "to_revise", 31, QJsonArray{reason(3, 8, "Noise")})},
         .expectedReasons = {"Noise"}},
        {.what = "an answer without reasons",
         .reviews = {review("8", "to_revise", 31, QJsonValue::Undefined)},
         .expectedReasons = {"Noise"}},
    };

    for (const auto& test : cases) {
        agency_->SetAnswer("portal/api/batches/" + batch + "/reviews",
                           AgencyAnswer::Json(QJsonDocument(test.reviews).toJson()));
        Sync();
        QStringList titles;
        for (const auto& stored : Dbs::Reviews().GetForAsset(*asset)->ReasonList())
            titles << stored->Title();
        EXPECT_EQ(titles, test.expectedReasons) << test.what;
    }
}

} // namespace

} // namespace Velmora

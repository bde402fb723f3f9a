#include "StandIn/SamplePast.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "exchange/StatementFile.h"
#include "runtime/AppEvent.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "sync/BatchSync.h"
#include "sync/ReleaseSync.h"
#include "sync/SyncTest.h"

namespace Velmora {

namespace {

using testing::ElementsAre, testing::IsEmpty;

class PortalSyncTest : public SyncTest {
protected:
    /// Counts the requests for pages of the portal's list of batches.
    int CountPages() {
        return int(std::ranges::count(agency_->Requests(), "portal/api/batches", &AgencyRequest::path));
    }

    int SyncAndCountPages() {
        const int before = CountPages();
        Sync();
        return CountPages() - before;
    }

    static std::vector<std::shared_ptr<const AssetFields>> GetAssetValues() {
        std::vector<std::shared_ptr<const AssetFields>> values;
        for (const auto& asset : Dbs::Assets())
            values.push_back(asset->SharedData());
        return values;
    }

    /// Adds an asset to the catalogue that the portal's answers haven't updated yet. It is newer than all others.
    std::shared_ptr<Asset> AddAssetToCatalogue(const std::function<void(AssetFields&)>& edit) {
        clock_.Advance(1000);
        const auto asset = std::make_shared<Asset>(*Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo));
        asset->Change(edit);
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    static constexpr qint32 KeywordOfEditedAsset = 700'001;

    /// Adds an asset that the user has edited: it has a new title and a new keyword, and no description any more. The
    /// portal doesn't know that yet.
    std::shared_ptr<Asset> AddAssetWithUnsentEdits(const QString& masterID) {
        return AddAssetToCatalogue([&](AssetFields& f) {
            f.MasterID = masterID;
            f.Title = "Edited";
            f.PortalState.Edit().EmptiedFields = {FieldDef::Description};
            f.TermRefs.IDs = {KeywordOfEditedAsset};
            f.Set(AssetFlag::StockDirty, true);
        });
    }

    /// Adds an asset without unsent edits, but with a description, a file and a release.
    std::shared_ptr<Asset> AddAssetWithoutEdits(const QString& masterID) {
        return AddAssetToCatalogue([&](AssetFields& f) {
            f.MasterID = masterID;
            f.Title = f.Description = "Old";
            f.TermRefs.IDs = {700'002, 700'003};
            f.File.Digest = "hash";
            f.ReleaseRefs.Edit().Add(QUuid::createUuid());
        });
    }

    /// Makes the portal return one release for this batch, with a picture that can be downloaded.
    void AddReleaseToPortal(const QString& batchID) {
        const QString picture = GetPortal()->PictureAddress(ContributionID(0), 400);
        agency_->SetAnswer(
            "portal/api/batches/" + batchID + "/releases",
            AgencyAnswer::Json(R"([{"id":"7","release_type":"property","file_name":"Barn.jpg","storage_url":")"
                               + picture.toUtf8() + "\"}]"));
    }
};

TEST_F(PortalSyncTest, ASyncAddsTheAssetsThatThePortalHas) {
    AddBatchToPortal("Coast", {InReview, InReview});
    Sync();
    ASSERT_EQ(Dbs::Assets().Count(), 2);
    EXPECT_EQ(AssetAt(0)->Status(), AssetStatus::Submitted);
    EXPECT_EQ(AssetAt(0)->BatchName(), "Coast");
    constexpr int KeywordCountOnPortal = 5;
    EXPECT_EQ(AssetAt(0)->TermCount(), KeywordCountOnPortal);
    EXPECT_TRUE(AssetAt(0)->ThumbsExist() && AssetAt(0)->HasThumbWithoutWatermark());
}

TEST_F(PortalSyncTest, ASyncGetsTheReviewsOfSubmittedAssetsWithTheirReasons) {
    const struct {
        Verdict verdict;
        AssetStatus assetStatus;
        ReviewStatus reviewStatus;
        std::vector<ReasonType> reasonTypes;
    } cases[] = {
        {.verdict = Verdict::Accept,
         .assetStatus = AssetStatus::Active,
         .reviewStatus = ReviewStatus::Accepted,
         .reasonTypes = {}},
        {.verdict = Verdict::Revise,
         .assetStatus = AssetStatus::Revise,
         .reviewStatus = ReviewStatus::ToRevise,
         .reasonTypes = {ReasonType::Revision}},
        {.verdict = Verdict::Reject,
         .assetStatus = AssetStatus::Rejected,
         .reviewStatus = ReviewStatus::Rejected,
         .reasonTypes = {ReasonType::Rejection}},
    };

    AddBatchToPortal("Coast", {InReview, InReview, InReview});
    Sync();
    for (size_t index = 0; const auto& test : cases)
        GetPortal()->Review(ContributionID(index++), test.verdict);
    Sync();
    EXPECT_THAT(GetFailures(), IsEmpty());
    for (size_t index = 0; const auto& test : cases) {
        const auto asset = AssetAt(index++);
        EXPECT_EQ(asset->Status(), test.assetStatus);
        const auto review = Dbs::Reviews().GetForAsset(*asset);
        ASSERT_TRUE(review);
        EXPECT_EQ(review->Status(), test.reviewStatus);
        std::vector<ReasonType> types;
        for (const auto& reason : review->ReasonList())
            types.push_back(reason->Type());
        EXPECT_EQ(types, test.reasonTypes);
    }
}

TEST_F(PortalSyncTest, TheHistoryListsTheStepsOfASyncAndEachUpdatedAsset) {
    AddBatchToPortal("Coast", {InReview, InReview, InReview});
    Sync();
    GetPortal()->ReviewAll(Verdict::Accept);
    Sync();
    EXPECT_THAT(GetHistory(), testing::IsSupersetOf({"Getting batches | Updated: 1", "Getting reviews | OK"}));
    EXPECT_EQ(GetHistory().filter("Updated asset").size(), 3);
}

TEST_F(PortalSyncTest, ASyncShowsItsStepsAndAnnouncesItsStartAndItsResult) {
    AddBatchToPortal("Coast", {InReview});
    QStringList shownActions, announcements;
    const Connection onAction =
        Macros::Sync().ActionChanged.connect([&](const QString& text) { shownActions << text; });
    const Connection onAnnouncement =
        Macros::Sync().Announced.connect([&](const QString& text) { announcements << text; });
    Sync();
    EXPECT_EQ(shownActions.filter("Getting assets of batch").size(), 1);
    EXPECT_EQ(shownActions.last(), "Sync ended");
    EXPECT_EQ(announcements, QStringList({"Syncing", "Sync ended"}));

    GetPortal()->ReviewAll(Verdict::Revise);
    Sync();
    EXPECT_EQ(announcements.last(), "Sync ended\nNew to revise: 1");
    Sync();
    EXPECT_EQ(announcements.last(), "Sync ended") << "an old asset counts as new";
}

TEST_F(PortalSyncTest, TheTimeOfASyncIsStoredAndItsEndReportedToTheBackend) {
    const DateTime start = DateTime::UtcNow();
    Sync();
    EXPECT_EQ(Dbs::Admin().Data().LastSyncOn, start);
    EXPECT_EQ(CountEvents(AppEvent::SyncFinished), 1);
}

TEST_F(PortalSyncTest, ASecondSyncRequestsNoUnchangedBatch) {
    constexpr int BatchCount = 2, AssetsPerBatch = 8;
    // One request gets the assets of a batch, and another one its reviews.
    constexpr int RequestsPerBatch = 2;
    for (const AgencySite site : {AgencySite::Lumbre, AgencySite::Quarrin}) {
        StartWithNewAccount(site);
        GetPortal()->AddSampleBatches(site, BatchCount, AssetsPerBatch);
        EnableFlags({AdminFlag::SyncPortfolio});
        Sync();
        EXPECT_EQ(agency_->CountRequests("portal/api/batches/"), BatchCount * RequestsPerBatch);
        const auto assetsBefore = GetAssetValues();
        ASSERT_EQ(assetsBefore.size(), BatchCount * AssetsPerBatch);

        Sync();
        EXPECT_EQ(agency_->CountRequests("portal/api/batches/"), BatchCount * RequestsPerBatch)
            << "the second sync sent requests for unchanged batches";
        EXPECT_EQ(GetAssetValues(), assetsBefore);
    }
}

TEST_F(PortalSyncTest, AFullSyncReadsAllBatchesAgainButChangesNothing) {
    constexpr int BatchCount = 2, AssetsPerBatch = 8;
    for (const AgencySite site : {AgencySite::Lumbre, AgencySite::Quarrin}) {
        StartWithNewAccount(site);
        GetPortal()->AddSampleBatches(site, BatchCount, AssetsPerBatch);
        EnableFlags({AdminFlag::SyncPortfolio});
        Sync();
        const auto assetsBefore = GetAssetValues();
        const qsizetype reviewsBefore = Dbs::Reviews().Count(), reasonsBefore = Dbs::Reasons().Count();
        const int requestsOfFirstSync = agency_->CountRequests("portal/api/batches/");

        EnableFlags({AdminFlag::FullSyncRequested});
        Sync();
        EXPECT_EQ(agency_->CountRequests("portal/api/batches/"), 2 * requestsOfFirstSync)
            << "the full sync didn't send the same requests as the first sync";
        EXPECT_THAT(GetHistory().filter("Updated asset") + GetFailures(), IsEmpty());
        EXPECT_EQ(GetAssetValues(), assetsBefore);
        EXPECT_EQ(Dbs::Batches().Count(), BatchCount);
        EXPECT_EQ(Dbs::Reviews().Count(), reviewsBefore);
        EXPECT_EQ(Dbs::Reasons().Count(), reasonsBefore);
        EXPECT_FALSE(Dbs::Admin().Data().Flags.Is(AdminFlag::FullSyncRequested)) << "the next sync would be full, too";
    }
}

TEST_F(PortalSyncTest, TheHistorySaysThatThePortalCannotBeReached) {
    // Shut down the stand-in, which simulates the portal.
    agency_.reset();
    Sync();
    EXPECT_EQ(GetFailures().value(0), "Getting batches | Error: " + Env::rsc(Phrase::PortalUnreachable));
}

TEST_F(PortalSyncTest, AFailureOfOtherWorkIsNoFailureOfTheSync) {
    StartSyncAndHoldAnswer("portal/api/batches");
    // While the sync waits for the portal, something else fails and is added to the history.
    HistoryItem otherJob(HistoryItemType::Download);
    otherJob.Failed = true;
    Dbs::History().Add(otherJob, "Not updated");
    agency_->SendHeldAnswers();
    WaitForSync();
    EXPECT_EQ(Macros::Sync().FirstFailure(), "");
}

TEST_F(PortalSyncTest, ACancelledSyncIsAnnouncedAsCanceled) {
    QStringList shownActions, announcements;
    const Connection onAction =
        Macros::Sync().ActionChanged.connect([&](const QString& text) { shownActions << text; });
    const Connection onAnnouncement =
        Macros::Sync().Announced.connect([&](const QString& text) { announcements << text; });
    StartSyncAndHoldAnswer("portal/api/batches");
    Macros::Sync().Cancel();
    WaitForSync();
    EXPECT_EQ(shownActions.last(), "Sync ended");
    EXPECT_EQ(announcements, QStringList({"Syncing", "Canceled"}));
}

TEST_F(PortalSyncTest, ASyncSkipsPagesWhoseBatchesChangedMoreThanAHundredDaysAgo) {
    // The portal lists 20 batches a page, and begins with those that have changed most recently.
    constexpr int BatchCount = 41, PageCount = 3;
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, BatchCount, 0);
    EXPECT_EQ(SyncAndCountPages(), PageCount);
    EXPECT_EQ(Dbs::Batches().Count(), BatchCount);
    EXPECT_EQ(SyncAndCountPages(), PageCount) << "a page with changes of the last hundred days was skipped";
    constexpr qint64 DayMs = 24 * 3600 * 1000;
    clock_.Advance(101 * DayMs);
    EXPECT_EQ(SyncAndCountPages(), 1);
}

TEST_F(PortalSyncTest, ASyncReadsAllPagesIfTheCatalogueLacksABatch) {
    // All batches changed more than a hundred days ago. So if no batch were missing, the sync would read only one page.
    constexpr int BatchCount = 41, PageCount = 3;
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, BatchCount, 0);
    Sync();
    constexpr qint64 DayMs = 24 * 3600 * 1000;
    clock_.Advance(101 * DayMs);
    Dbs::Batches().AsList().back()->Delete();
    EXPECT_EQ(SyncAndCountPages(), PageCount);
    EXPECT_EQ(Dbs::Batches().Count(), BatchCount) << "the sync didn't add the missing batch";
}

TEST_F(PortalSyncTest, ASyncSendsAnEditToThePortal) {
    // The second asset is being reviewed. So each sync requests all assets of the batch.
    AddBatchToPortal("Coast", {SentBack, InReview});
    Sync();
    EditTitle(AssetAt(0), "Edited");
    Sync();
    EXPECT_EQ(GetTitleOnPortal(0), "Edited");
    EXPECT_EQ(AssetAt(0)->Title(), "Edited");
    EXPECT_FALSE(HasUnsentEdits(AssetAt(0)));
    EXPECT_EQ(AssetAt(0)->Status(), AssetStatus::ReadyResubmit) << "the user can't submit the revised asset any more";
}

TEST_F(PortalSyncTest, ASyncDoesNotSendAnAssetWithoutATitle) {
    // The portal refuses an asset without a title. So its edits wait until the user has entered one. Until then, a sync
    // must not bring the old title back. The second asset is being reviewed. So each sync requests all assets of the
    // batch, and gets the old title, too.
    AddBatchToPortal("Coast", {NotSubmitted, InReview});
    Sync();
    EditTitle(AssetAt(0), "");
    Sync();
    EXPECT_NE(GetTitleOnPortal(0), "") << "the sync has sent the empty title";
    EXPECT_EQ(AssetAt(0)->Title(), "") << "the old title came back";
    EXPECT_EQ(AssetAt(0)->Status(), AssetStatus::New);
    EXPECT_TRUE(HasUnsentEdits(AssetAt(0)));
}

TEST_F(PortalSyncTest, AnEditDuringASyncIsNotOverwrittenByThePortalsOlderValues) {
    // The second asset is being reviewed. So each sync requests all assets of the batch.
    const QString batch = AddBatchToPortal("Coast", {SentBack, InReview});
    Sync();
    const auto asset = AssetAt(0);
    const int keywordCount = asset->TermCount();
    // The portal has written its answer, with the old title and keywords, but the program hasn't received it yet.
    StartSyncAndHoldAnswer("portal/api/batches/" + batch + "/contributions");
    EditTitle(asset, "Edited");
    asset->Change([](AssetFields& f) { f.TermRefs.IDs.pop_back(); });
    agency_->SendHeldAnswers();
    WaitForSync();
    EXPECT_EQ(asset->Title(), "Edited");
    EXPECT_EQ(asset->TermCount(), keywordCount - 1) << "the removed keyword came back";
    EXPECT_TRUE(HasUnsentEdits(asset));
}

TEST_F(PortalSyncTest, AnAssetThatIsEditedAgainWhileItsFirstEditIsBeingSentIsSentAgain) {
    // The second asset is being reviewed. So each sync requests all assets of the batch.
    const QString batch = AddBatchToPortal("Coast", {SentBack, InReview});
    Sync();
    const auto asset = AssetAt(0);
    EditTitle(asset, "First edit");
    // The portal has received the first edit, but the program is still waiting for the answer.
    StartSyncAndHoldAnswer("portal/api/batches/" + batch + "/contributions/" + asset->KRTID());
    EditTitle(asset, "Second edit");
    agency_->SendHeldAnswers();
    WaitForSync();
    EXPECT_EQ(asset->Title(), "Second edit");

    Sync();
    EXPECT_EQ(GetTitleOnPortal(0), "Second edit");
    EXPECT_FALSE(HasUnsentEdits(asset));
}

TEST_F(PortalSyncTest, OnlyAssetsThatCanNeverBeSoldAreMarkedAsDeleted) {
    // The portal accepts no submissions to a closed batch.
    const struct {
        const char* asset;
        State state;
        bool isInClosedBatch;
        bool isMarkedAsDeleted;
    } cases[] = {
        {.asset = "has an unusable file", .state = State::Invalid, .isInClosedBatch = false, .isMarkedAsDeleted = true},
        {.asset = "can still be submitted",
         .state = NotSubmitted,
         .isInClosedBatch = false,
         .isMarkedAsDeleted = false},
        {.asset = "can no longer be submitted",
         .state = NotSubmitted,
         .isInClosedBatch = true,
         .isMarkedAsDeleted = true},
        {.asset = "was rejected", .state = State::Rejected, .isInClosedBatch = true, .isMarkedAsDeleted = true},
        {.asset = "is being reviewed", .state = InReview, .isInClosedBatch = true, .isMarkedAsDeleted = false},
        {.asset = "is being reviewed again",
         .state = State::Resubmitted,
         .isInClosedBatch = true,
         .isMarkedAsDeleted = false},
        {.asset = "is on sale", .state = OnSale, .isInClosedBatch = true, .isMarkedAsDeleted = false},
    };

    for (const auto& test : cases) {
        const QString batch = AddBatchToPortal(test.asset, {test.state});
        GetPortal()->Batch(batch).closed = test.isInClosedBatch;
    }
    for (const char* sync : {"first sync", "full sync"}) {
        Sync();
        for (size_t index = 0; const auto& test : cases)
            EXPECT_EQ(AssetAt(index++)->IsDeleted(), test.isMarkedAsDeleted)
                << sync << ": the asset that " << test.asset;
        EnableFlags({AdminFlag::FullSyncRequested});
    }
}

TEST_F(PortalSyncTest, ARejectedAssetThatGoesOnSaleAfterAllIsRestored) {
    // Nobody can submit an asset of a closed batch again. So the sync marks its rejected assets as deleted.
    const QString batch = AddBatchToPortal("Coast", {State::Rejected});
    GetPortal()->Batch(batch).closed = true;
    Sync();
    ASSERT_TRUE(AssetAt(0)->IsDeleted());
    GetPortal()->Contribution(ContributionID(0)).state = OnSale;
    EnableFlags({AdminFlag::FullSyncRequested});
    Sync();
    EXPECT_FALSE(AssetAt(0)->IsDeleted());
}

TEST_F(PortalSyncTest, AnAssetIsRecognisedByItsMasterIDOrItsLumbreID) {
    // Assets that did not come from the portal lack its ID, but have the ID of another of the agency's services.
    AddBatchToPortal("Coast", {OnSale, OnSale});
    const auto contributions = GetPortal()->Contributions();
    const auto withMasterID = AddAssetToCatalogue([&](AssetFields& f) { f.MasterID = contributions[0].masterID; });
    const auto withLumbreID =
        AddAssetToCatalogue([&](AssetFields& f) { f.LumbreID = contributions[1].lumbreID.toLongLong(); });
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 2) << "the sync added an asset again";
    EXPECT_EQ(AssetAt(0), withMasterID);
    EXPECT_EQ(AssetAt(1), withLumbreID);
    EXPECT_EQ(withMasterID->BatchName(), "Coast") << "the sync didn't move the asset to its real batch";
}

TEST_F(PortalSyncTest, TwoAssetsWithTheSameLumbreIDAreMerged) {
    // Lumbre is a site of the agency, which gives each photo an ID of its own. So both assets are the same photo.
    AddBatchToPortal("Coast", {OnSale});
    const qint64 lumbreID = GetPortal()->Contributions()[0].lumbreID.toLongLong();
    const auto older = AddAssetToCatalogue([&](AssetFields& f) { f.LumbreID = lumbreID; });
    AddAssetToCatalogue([&](AssetFields& f) {
        f.LumbreID = lumbreID;
        f.File.Digest = "hash";
    });
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(AssetAt(0), older);
    EXPECT_EQ(older->FileHash(), "hash") << "the older asset didn't get the value that only the newer one had";
    EXPECT_EQ(CountEvents(AppEvent::DuplicateAssetsRemoved), 1);
}

TEST_F(PortalSyncTest, AnAssetInTheUploadQueueIsNotChangedByASync) {
    // The upload itself requests the portal's values of this asset.
    AddBatchToPortal("Coast", {SentBack});
    const auto queued = AddAssetToCatalogue([&](AssetFields& f) {
        f.KRTID = ContributionID(0);
        f.Status = AssetStatus::QueuedResubmit;
    });
    const auto before = queued->SharedData();
    Sync();
    EXPECT_EQ(queued->SharedData(), before);
}

TEST_F(PortalSyncTest, EditedAssetsThatAreSentTogetherShareSavesOfTheCatalogue) {
    // The program saves the catalogue before it sends an edit. With a large catalogue, a save for each asset would take
    // too long.
    constexpr size_t AssetCount = 8, MaxSaves = 3;
    AddBatchToPortal("Coast", {SentBack, SentBack, SentBack, SentBack, SentBack, SentBack, SentBack, SentBack});
    Sync();
    for (size_t index = 0; index < AssetCount; ++index)
        EditTitle(AssetAt(index), "Bay " + QString::number(index));
    Platform().logged.clear();
    Sync();
    for (size_t index = 0; index < AssetCount; ++index)
        EXPECT_EQ(GetTitleOnPortal(index), "Bay " + QString::number(index));
    EXPECT_LE(Platform().logged.filter("Saved in").size(), MaxSaves);
}

TEST_F(PortalSyncTest, WhenDuplicatesAreMergedTheUnsentEditsOfOneAreKept) {
    // Assets with the same master ID are the same picture. One of the two has edits that the portal doesn't have yet: a
    // title, a keyword and an empty description. These must win, whether it is the older or the newer asset. But it
    // gets the file and the release, which only the other asset has.
    const QString firstMasterID = "1", secondMasterID = "2";
    const auto olderWithEdits = AddAssetWithUnsentEdits(firstMasterID);
    AddAssetWithoutEdits(firstMasterID);
    AddAssetWithoutEdits(secondMasterID);
    const auto newerWithEdits = AddAssetWithUnsentEdits(secondMasterID);
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 2);
    for (const auto& kept : {olderWithEdits, newerWithEdits}) {
        EXPECT_TRUE(kept->IsStored() && HasUnsentEdits(kept));
        EXPECT_EQ(kept->Title(), "Edited");
        EXPECT_EQ(kept->Description(), "") << "the description that the user removed came back";
        EXPECT_THAT(kept->TermRefs().IDs, ElementsAre(KeywordOfEditedAsset))
            << "the keywords of the other asset were added";
        EXPECT_EQ(kept->FileHash(), "hash") << "the file of the other asset was lost";
        EXPECT_EQ(kept->ReleaseRefs().Count(), 1) << "the release of the other asset was lost";
    }
}

TEST_F(PortalSyncTest, DuplicatesThatBothHaveUnsentEditsAreNotMerged) {
    // Assets with the same master ID are the same picture. But a merge would lose the edits of one of them.
    const QString masterID = "1";
    const auto first = AddAssetWithUnsentEdits(masterID), second = AddAssetWithUnsentEdits(masterID);
    Sync();
    EXPECT_TRUE(first->IsStored());
    EXPECT_TRUE(second->IsStored());
}

TEST_F(PortalSyncTest, TheResetClearsPublishStatesAndTheNominationsOfReviewedAssets) {
    // After some updates of the program, the next sync resets these values. The user can nominate an asset for the
    // collection Tallisk Plus. The publish states say on which sites the asset is on sale.
    const auto addNominatedAsset = [&](AssetStatus status) {
        const auto asset = std::make_shared<Asset>();
        asset->SetStatus(status);
        asset->SetTPlusNominated(true);
        asset->SetPublishedLUMBRE(true);
        return Dbs::Assets().AddOrUpdate(asset, false);
    };
    const auto inReview = addNominatedAsset(AssetStatus::Submitted), reviewed = addNominatedAsset(AssetStatus::Active);
    EnableFlags({AdminFlag::ResetNominations});
    Sync();
    EXPECT_TRUE(inReview->TPlusNominated());
    EXPECT_FALSE(reviewed->TPlusNominated());
    EXPECT_FALSE(inReview->PublishedLUMBRE() || reviewed->PublishedLUMBRE());
    EXPECT_FALSE(Dbs::Admin().Data().Flags.Is(AdminFlag::ResetNominations)) << "the next sync would reset them again";
}

TEST_F(PortalSyncTest, ARequestForARangeOfBatchNumbersSkipsThoseThatDoNotExist) {
    // To find faults, a developer can request a range of numbers, without knowing which of them belong to batches. Here
    // only one of five does. After an unexpected failure, the function starts a whole sync. But it expects that a
    // number belongs to no batch.
    const int existingNumber = AddBatchToPortal("Coast", {InReview}).toInt();
    const int firstNumber = existingNumber - 2, count = 5;
    const SyncRun run{&Macros::Sync()};
    EXPECT_EQ(WaitFor(GetRandomBatchesAsync(run, firstNumber, count)).size(), 1);
    EXPECT_EQ(CountEvents(AppEvent::SyncFinished), 0) << "a number without a batch led to a whole sync";
}

TEST_F(PortalSyncTest, TheReleasesOfABatchAreAddedOnceWithTheirPictures) {
    AddReleaseToPortal(AddBatchToPortal("Coast", {InReview}));
    Sync();
    const SyncRun run{&Macros::Sync()};
    for (const char* attempt : {"first", "second"}) {
        EXPECT_TRUE(WaitFor(GetReleasesAsync(run, {AssetAt(0)->BatchID()}))) << attempt;
        WaitForSync();
    }
    ASSERT_EQ(Dbs::Releases().Count(), 1) << "the second attempt added the release again";
    const auto release = *Dbs::Releases().begin();
    EXPECT_EQ(release->Type(), ReleaseType::Property);
    EXPECT_TRUE(release->ThumbsExist());
}

TEST_F(PortalSyncTest, ThePortalsReleasesOfABatchUnderReviewAreReportedToTheBackend) {
    // While a batch is being reviewed, each sync requests the batch's releases from the portal and reports the answer
    // to our backend. It skips this if the catalogue has no release for any asset of the batch.
    AddReleaseToPortal(AddBatchToPortal("Coast", {InReview}));
    Sync();
    EXPECT_EQ(CountEvents(AppEvent::SyncedReleases), 0) << "a report was sent although no asset here has a release";

    const auto release = Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
    AssetAt(0)->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(release->ID()); });
    Sync();
    EXPECT_EQ(CountEvents(AppEvent::SyncedReleases), 1);
}

/// Imports the portfolio with which the stand-in starts outside of tests. It has real photos and royalty statements of
/// three years.
class SamplePortfolioTest : public SyncTest, public testing::WithParamInterface<AgencySite> {
protected:
    static bool IsLumbreAccount() { return GetParam() == AgencySite::Lumbre; }

    void ImportSamplePortfolio() {
        QDir().mkpath(GetTempPath("agency"));
        StartWithNewAccount(GetParam(), GetTempPath("agency"));
        AddSamplePortfolio(*agency_, GetTempPath("statements"));
        // Refuse the pictures of assets, since their downloads would take most of the time.
        agency_->SetAnswer("portal/pictures", AgencyAnswer::Json("{}", 404));
        EnableFlags({AdminFlag::ImportFullPortfolio, AdminFlag::SyncBoards});
        Dbs::Admin().SetCredentials(IsLumbreAccount() ? &AdminFields::LUMBRE : &AdminFields::QUARRIN,
                                    SimulatedTokenService::User, SimulatedTokenService::Password);
        Sync();
        EXPECT_THAT(GetFailures(), IsEmpty());
    }
};

TEST_P(SamplePortfolioTest, ASyncImportsTheWholeSamplePortfolio) {
    constexpr int AssetCount = 288, VideoCount = 32, BoardCount = 5, BriefCount = 10;
    ImportSamplePortfolio();
    EXPECT_EQ(Dbs::Assets().Count(), AssetCount);
    EXPECT_EQ(std::ranges::count(Dbs::Assets(), AssetType::Video, &Asset::Type), VideoCount);
    EXPECT_GT(Dbs::Reasons().Count(), 0) << "the reviews give no reasons";
    EXPECT_EQ(Dbs::Boards().Count(), BoardCount);
    ASSERT_EQ(Dbs::Briefs().Count(), BriefCount);
    EXPECT_TRUE(std::ranges::all_of(Dbs::Briefs(), &Brief::ThumbsExist)) << "a brief has no picture";
    EXPECT_EQ(Batch::PrepareBatch({})->Type(), BatchType::Photo) << "the next new batch is not for photos";
}

TEST_P(SamplePortfolioTest, EachAssetInTheSampleStatementsIsOnSale) {
    // The simulated agency publishes sample assets, and makes royalty statements with their sales. Both must fit
    // together. Otherwise, the program couldn't show which asset was sold.
    ImportSamplePortfolio();
    const QDir folder(GetTempPath(IsLumbreAccount() ? "statements/Lumbre" : "statements/Quarrin"));
    const QFileInfoList statements = folder.entryInfoList(QDir::Files);
    constexpr int MonthsOfThreeYears = 36;
    ASSERT_EQ(statements.size(), MonthsOfThreeYears);
    for (const QFileInfo& file : statements) {
        const StatementFile statement(file.filePath());
        for (const auto& sale : statement.contracts.at(0).sales) {
            const auto asset = Dbs::Assets().GetForMasterID(sale->AssetMasterID);
            ASSERT_TRUE(asset && (IsLumbreAccount() ? asset->PublishedLUMBRE() : asset->PublishedQUARRIN()))
                << file.fileName().toStdString();
        }
    }
    EXPECT_EQ(CountEvents(AppEvent::UnknownSaleText), 0) << "the program doesn't know a text of the statements";
}

INSTANTIATE_TEST_SUITE_P(, SamplePortfolioTest, testing::Values(AgencySite::Lumbre, AgencySite::Quarrin),
                         [](const auto& site) { return site.param == AgencySite::Lumbre ? "Lumbre" : "Quarrin"; });

} // namespace

} // namespace Velmora

#include "StandIn/SamplePast.h"
#include "StandIn/services/TokenService.h"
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

using testing::IsEmpty;

class PortalSyncTest : public SyncTest {
protected:
    int CountPages() {
        return int(std::ranges::count(agency_->Requests(), "portal/api/batches", &AgencyRequest::path));
    }

    static std::vector<std::shared_ptr<const AssetFields>> AssetValues() {
        std::vector<std::shared_ptr<const AssetFields>> values;
        for (const auto& asset : Dbs::Assets())
            values.push_back(asset->SharedData());
        return values;
    }
};

TEST_F(PortalSyncTest, ASyncGetsTheReviewsOfSubmittedAssetsWithTheirReasons) {
    AddBatch("Coast", {State::AwaitingReview, State::AwaitingReview, State::AwaitingReview});
    Sync();
    ASSERT_EQ(Dbs::Assets().Count(), 3);
    EXPECT_EQ(AssetAt(0)->Status(), AssetStatus::Submitted);
    EXPECT_EQ(AssetAt(0)->BatchName(), "Coast");
    EXPECT_EQ(AssetAt(0)->TermCount(), 5);
    EXPECT_TRUE(AssetAt(0)->ThumbsExist() && AssetAt(0)->HasThumbWithoutWatermark());

    for (size_t index = 0; const Verdict verdict : {Verdict::Accept, Verdict::Revise, Verdict::Reject})
        GetPortal()->Review(ContributionID(index++), verdict);
    QStringList shownActions, endMessages;
    const Connection onAction =
        Macros::Sync().ActionChanged.connect([&](const QString& text) { shownActions << text; });
    const Connection onEnded = Macros::Sync().Ended.connect([&](const QString& text) { endMessages << text; });
    const DateTime started = DateTime::UtcNow();
    Sync();

    const struct {
        AssetStatus assetStatus;
        ReviewStatus reviewStatus;
        std::vector<ReasonType> reasonTypes;
    } expected[] = {
        {.assetStatus = AssetStatus::Active, .reviewStatus = ReviewStatus::Accepted, .reasonTypes = {}},
        {.assetStatus = AssetStatus::Revise,
         .reviewStatus = ReviewStatus::ToRevise,
         .reasonTypes = {ReasonType::Revision}},
        {.assetStatus = AssetStatus::Rejected,
         .reviewStatus = ReviewStatus::Rejected,
         .reasonTypes = {ReasonType::Rejection}},
    };

    for (size_t index = 0; const auto& [assetStatus, reviewStatus, reasonTypes] : expected) {
        const auto asset = AssetAt(index++);
        EXPECT_EQ(asset->Status(), assetStatus);
        const auto review = Dbs::Reviews().GetForAsset(*asset);
        ASSERT_TRUE(review);
        EXPECT_EQ(review->Status(), reviewStatus);
        std::vector<ReasonType> types;
        for (const auto& reason : review->ReasonList())
            types.push_back(reason->Type());
        EXPECT_EQ(types, reasonTypes);
    }
    EXPECT_THAT(GetFailures(), IsEmpty());
    EXPECT_EQ(GetHistory().filter("Updated asset").size(), 3);
    EXPECT_THAT(GetHistory(), testing::IsSupersetOf({"Getting batches | Updated: 1", "Getting reviews | OK"}));
    EXPECT_EQ(shownActions.filter("Getting assets of batch").size(), 1);
    EXPECT_EQ(shownActions.last(), "Sync ended");
    EXPECT_EQ(endMessages, QStringList("Sync ended"));
    EXPECT_EQ(Dbs::Admin().Data().LastSyncOn, started);
    EXPECT_EQ(CountEvents(AppEvent::SyncFinished), 2) << "not one event for each sync";
}

TEST_F(PortalSyncTest, ASecondSyncChangesNothingEvenIfItReadsAllBatchesAgain) {
    constexpr int BatchCount = 2, AssetsPerBatch = 8;
    // Each batch takes one request for its contributions and one for its reviews.
    constexpr int RequestsPerSync = BatchCount * 2;
    for (const AgencySite site : {AgencySite::Lumbre, AgencySite::Quarrin}) {
        StartWithNewAccount(site);
        GetPortal()->AddSampleBatches(site, BatchCount, AssetsPerBatch);
        EnableFlags({AdminFlag::SyncPortfolio});
        Sync();
        const auto before = AssetValues();
        const qsizetype reviews = Dbs::Reviews().Count(), reasons = Dbs::Reasons().Count();
        ASSERT_EQ(before.size(), BatchCount * AssetsPerBatch);

        Sync();
        EXPECT_EQ(agency_->CountRequests("portal/api/batches/"), RequestsPerSync)
            << "the second sync got the assets of unchanged batches";
        EXPECT_EQ(AssetValues(), before);

        EnableFlags({AdminFlag::FullSyncRequested});
        Sync();
        EXPECT_EQ(agency_->CountRequests("portal/api/batches/"), 2 * RequestsPerSync);
        EXPECT_EQ(AssetValues(), before);
        EXPECT_THAT(GetHistory().filter("Updated asset") + GetFailures(), IsEmpty());
        EXPECT_EQ(std::tuple(Dbs::Batches().Count(), Dbs::Reviews().Count(), Dbs::Reasons().Count()),
                  std::tuple(BatchCount, reviews, reasons));
        EXPECT_FALSE(Dbs::Admin().Data().Flags.Is(AdminFlag::FullSyncRequested));
    }
}

TEST_F(PortalSyncTest, TheHistorySaysThatThePortalCannotBeReached) {
    agency_.reset();
    Sync();
    EXPECT_EQ(GetHistory(true).value(0), "Getting batches | Error: " + Env::rsc(Phrase::PortalUnreachable));
}

TEST_F(PortalSyncTest, AFailureOfOtherWorkIsNoFailureOfTheSync) {
    StartSyncAndHoldAnswer("portal/api/batches");
    HistoryItem otherJob(HistoryItemType::Download);
    otherJob.Failed = true;
    Dbs::History().Add(otherJob, "Not updated");
    agency_->SendHeldAnswers();
    WaitForSync();
    EXPECT_EQ(Macros::Sync().FirstFailure(), "");
}

TEST_F(PortalSyncTest, ACancelledSyncIsAnnouncedAsCanceled) {
    QStringList shownActions, endMessages;
    const Connection onAction =
        Macros::Sync().ActionChanged.connect([&](const QString& text) { shownActions << text; });
    const Connection onEnded = Macros::Sync().Ended.connect([&](const QString& text) { endMessages << text; });
    StartSyncAndHoldAnswer("portal/api/batches");
    Macros::Sync().Cancel();
    WaitForSync();
    EXPECT_EQ(shownActions.last(), "Sync ended");
    EXPECT_EQ(endMessages, QStringList("Canceled"));
}

TEST_F(PortalSyncTest, OnlyPagesThatMayContainChangedBatchesAreRead) {
    // A page lists 20 batches.
    constexpr int BatchCount = 41, PageCount = 3;
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, BatchCount, 0);
    const auto syncAndCountPages = [this] {
        const int before = CountPages();
        Sync();
        return CountPages() - before;
    };
    EXPECT_EQ(syncAndCountPages(), PageCount);
    EXPECT_EQ(Dbs::Batches().Count(), BatchCount);
    EXPECT_EQ(syncAndCountPages(), PageCount) << "a page with changes of the last hundred days was skipped";
    clock_.Advance(101LL * 24 * 3600 * 1000);
    EXPECT_EQ(syncAndCountPages(), 1);
    Dbs::Batches().AsList().back()->Delete();
    EXPECT_EQ(syncAndCountPages(), PageCount) << "the missing batch was not searched on all pages";
    EXPECT_EQ(Dbs::Batches().Count(), BatchCount);
}

TEST_F(PortalSyncTest, AnEditIsSentToThePortalAndNeverOverwrittenByASync) {
    const QString batch = AddBatch("Coast", {State::Revisable, State::Revisable, State::Open, State::AwaitingReview});
    Sync();
    const auto editedBefore = AssetAt(0), editedDuring = AssetAt(1), withError = AssetAt(2);
    EditTitle(editedBefore, "Edited before");
    // The portal refuses an asset without a title, so the sync must not send this edit.
    EditTitle(withError, "");
    StartSyncAndHoldAnswer("portal/api/batches/" + batch + "/contributions", 2);
    EditTitle(editedDuring, "Edited during");
    editedDuring->Change([](AssetFields& f) { f.TermRefs.IDs.pop_back(); });
    agency_->SendHeldAnswers();
    WaitForSync();

    EXPECT_EQ(GetPortal()->Contribution(editedBefore->KRTID()).fields["headline"], "Edited before");
    EXPECT_EQ(editedBefore->Title(), "Edited before");
    EXPECT_FALSE(editedBefore->StockDirty());
    EXPECT_EQ(std::tuple(editedDuring->Title(), editedDuring->TermCount(), editedDuring->StockDirty()),
              std::tuple("Edited during", 4, true));
    EXPECT_EQ(std::tuple(withError->Title(), withError->Status(), withError->StockDirty()),
              std::tuple("", AssetStatus::New, true));
    EXPECT_EQ(editedBefore->Status(), AssetStatus::ReadyResubmit) << "it can't be queued any more";

    // Edit the asset again while its first edit is being sent.
    editedDuring->Change([&](AssetFields& f) { f.TermRefs = editedBefore->TermRefs(); });
    EditTitle(editedDuring, "Being sent");
    StartSyncAndHoldAnswer("portal/api/batches/" + batch + "/contributions/" + editedDuring->KRTID());
    EditTitle(editedDuring, "Edited again");
    agency_->SendHeldAnswers();
    WaitForSync();
    EXPECT_EQ(editedDuring->Title(), "Edited again");
    Sync();
    EXPECT_EQ(GetPortal()->Contribution(editedDuring->KRTID()).fields["headline"], "Edited again");
    EXPECT_FALSE(editedDuring->StockDirty());
}

TEST_F(PortalSyncTest, OnlyAssetsThatCanNeverBeSoldAreMarkedAsDeleted) {
    AddBatch("Open", {State::Invalid, State::Open});
    const QString closed =
        AddBatch("Closed", {State::Published, State::AwaitingReview, State::Open, State::Rejected, State::Resubmitted});
    GetPortal()->Batch(closed).closed = true;
    Sync();
    const auto getDeletedMarks = [this] {
        std::vector<bool> marks;
        for (size_t index = 0; index < 7; ++index)
            marks.push_back(AssetAt(index)->IsDeleted());
        return marks;
    };
    // Marked as deleted are the invalid asset, and the unsubmitted and the rejected asset of the closed batch.
    EXPECT_EQ(getDeletedMarks(), std::vector({true, false, false, false, true, true, false}));

    GetPortal()->Contribution(ContributionID(5)).state = State::Published;
    EnableFlags({AdminFlag::FullSyncRequested});
    Sync();
    EXPECT_EQ(getDeletedMarks(), std::vector({true, false, false, false, true, false, false}))
        << "the rejected asset is on sale now, but was not restored";
}

TEST_F(PortalSyncTest, AssetsAreFoundByAnyOfTheirIDsAndQueuedOnesStayUnchanged) {
    AddBatch("Coast", {State::Published, State::Published, State::Revisable});
    const auto contributions = GetPortal()->Contributions();
    const auto portfolio = Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo);
    const auto add = [&](auto edit) {
        const auto asset = std::make_shared<Asset>(*portfolio);
        asset->Change(edit);
        return Dbs::Assets().AddOrUpdate(asset, false);
    };
    const auto byMasterID = add([&](AssetFields& f) { f.MasterID = contributions[0].masterID; });
    const auto byLumbreID = add([&](AssetFields& f) { f.LumbreID = contributions[1].lumbreID.toLongLong(); });
    // A newer duplicate of that asset, with a value that the older one lacks.
    clock_.Advance(1000);
    add([&](AssetFields& f) {
        f.LumbreID = byLumbreID->LumbreID();
        f.FileHash = "hash";
    });
    const auto queued = add([&](AssetFields& f) {
        f.KRTID = contributions[2].id;
        f.Status = AssetStatus::QueuedResubmit;
    });
    const auto queuedBefore = queued->SharedData();
    Sync();

    EXPECT_EQ(Dbs::Assets().Count(), 3);
    EXPECT_EQ(CountEvents(AppEvent::DuplicateAssetsRemoved), 1);
    EXPECT_EQ(AssetAt(0), byMasterID);
    EXPECT_EQ(AssetAt(1), byLumbreID);
    EXPECT_EQ(byLumbreID->FileHash(), "hash");
    EXPECT_EQ(byMasterID->BatchName(), "Coast");
    EXPECT_EQ(queued->SharedData(), queuedBefore);
}

TEST_F(PortalSyncTest, EditedAssetsThatAreSentTogetherShareSavesOfTheCatalogue) {
    constexpr size_t AssetCount = 8;
    const auto revisable = State::Revisable;
    AddBatch("Coast", {revisable, revisable, revisable, revisable, revisable, revisable, revisable, revisable});
    Sync();
    for (size_t index = 0; index < AssetCount; ++index)
        EditTitle(AssetAt(index), "Bay " + QString::number(index));
    Platform().logged.clear();
    Sync();
    for (size_t index = 0; index < AssetCount; ++index)
        EXPECT_EQ(GetPortal()->Contribution(ContributionID(index)).fields["headline"], AssetAt(index)->Title());
    EXPECT_LE(Platform().logged.filter("Saved in").size(), 3) << "the catalogue was saved for each asset";
}

TEST_F(PortalSyncTest, MergingDuplicatesNeverLosesUnsentEdits) {
    const auto portfolio = Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo);
    const auto add = [&](const QString& masterID, bool isEdited) {
        clock_.Advance(1000);
        const auto asset = std::make_shared<Asset>(*portfolio);
        asset->Change([&](AssetFields& f) {
            f.MasterID = masterID;
            f.Title = isEdited ? "Edited" : "Stale";
            f.Description = isEdited ? "" : "Stale";
            if (isEdited)
                f.PortalState.Edit().EmptiedFields = {FieldDef::Description};
            f.TermRefs.IDs = isEdited ? std::vector{700'001} : std::vector{700'002, 700'003};
            f.FileHash = isEdited ? "" : "hash";
            f.Set(AssetFlag::StockDirty, isEdited);
            if (!isEdited)
                f.ReleaseRefs.Edit().Add(QUuid::createUuid());
        });
        return Dbs::Assets().AddOrUpdate(asset, false);
    };
    add("1", false);
    const auto newerWithEdits = add("1", true);
    const auto olderWithEdits = add("2", true);
    add("2", false);
    const auto bothWithEdits = {add("3", true), add("3", true)};
    Sync();

    EXPECT_EQ(Dbs::Assets().Count(), 4);
    for (const auto& kept : {newerWithEdits, olderWithEdits}) {
        EXPECT_TRUE(kept->IsStored() && kept->StockDirty());
        EXPECT_EQ(kept->Title(), "Edited");
        EXPECT_EQ(kept->Description(), "");
        EXPECT_THAT(kept->TermRefs().IDs, testing::ElementsAre(700'001));
        EXPECT_EQ(kept->FileHash(), "hash");
        EXPECT_EQ(kept->ReleaseRefs().Count(), 1) << "the releases of the duplicate were lost";
    }
    EXPECT_TRUE(std::ranges::all_of(bothWithEdits, &Asset::IsStored)) << "two assets with unsent edits were merged";
}

TEST_F(PortalSyncTest, TheResetClearsPublishStatesAndTheNominationsOfReviewedAssets) {
    for (const AssetStatus status : {AssetStatus::Submitted, AssetStatus::Active}) {
        const auto asset = std::make_shared<Asset>();
        asset->SetStatus(status);
        asset->SetTPlusNominated(true);
        asset->SetPublishedLUMBRE(true);
        Dbs::Assets().AddOrUpdate(asset, false);
    }
    EnableFlags({AdminFlag::ResetNominations});
    Sync();
    for (const auto& asset : Dbs::Assets()) {
        EXPECT_EQ(asset->TPlusNominated(), asset->Status() == AssetStatus::Submitted);
        EXPECT_FALSE(asset->PublishedLUMBRE());
    }
    EXPECT_FALSE(Dbs::Admin().Data().Flags.Is(AdminFlag::ResetNominations));
}

TEST_F(PortalSyncTest, BatchesCanBeFetchedByTheirNumbersAndThenTheirReleases) {
    const QString id = AddBatch("Coast", {State::AwaitingReview});
    const QString picture = GetPortal()->PictureAddress(ContributionID(0), 400);
    agency_->SetAnswer(
        "portal/api/batches/" + id + "/releases",
        AgencyAnswer::Json(R"([{"id":"7","release_type":"property","file_name":"Barn.jpg","storage_url":")"
                           + picture.toUtf8() + "\"}]"));
    const SyncRun run{&Macros::Sync()};
    // Only one of these five numbers belongs to a batch.
    const QList<QUuid> found = WaitFor(GetRandomBatchesAsync(run, id.toInt() - 2, 5));
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(CountEvents(AppEvent::SyncFinished), 0) << "batches that don't exist led to a whole sync";

    // The second time, the release is in the catalogue already.
    for (int time = 0; time < 2; ++time) {
        EXPECT_TRUE(WaitFor(GetReleasesAsync(run, found)));
        WaitForSync();
    }
    ASSERT_EQ(Dbs::Releases().Count(), 1);
    const auto release = *Dbs::Releases().begin();
    EXPECT_EQ(release->Type(), ReleaseType::Property);
    EXPECT_TRUE(release->ThumbsExist());

    Sync();
    AssetAt(0)->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(release->ID()); });
    Sync();
    EXPECT_EQ(CountEvents(AppEvent::SyncedReleases), 1);
}

class SamplePortfolioTest : public SyncTest, public testing::WithParamInterface<AgencySite> {};

TEST_P(SamplePortfolioTest, ASyncImportsTheSamplePortfolioAndAllAssetsInItsStatementsAreOnSale) {
    const bool isLumbre = GetParam() == AgencySite::Lumbre;
    QDir().mkpath(GetTempPath("agency"));
    StartWithNewAccount(GetParam(), GetTempPath("agency"));
    AddSamplePortfolio(*agency_, GetTempPath("statements"));
    agency_->SetAnswer("portal/pictures", AgencyAnswer::Json("{}", 404));
    EnableFlags({AdminFlag::ImportFullPortfolio, AdminFlag::SyncBoards});
    Dbs::Admin().SetCredentials(isLumbre ? &AdminFields::LUMBRE : &AdminFields::QUARRIN, TokenService::User,
                                TokenService::Password);
    Sync();
    EXPECT_THAT(GetFailures(), IsEmpty());
    // The sample portfolio has these numbers of records.
    EXPECT_EQ(Dbs::Assets().Count(), 288);
    EXPECT_GT(Dbs::Reasons().Count(), 0);
    EXPECT_EQ(Dbs::Boards().Count(), 5);
    EXPECT_EQ(std::ranges::count(Dbs::Assets(), AssetType::Video, &Asset::Type), 32);
    EXPECT_EQ(Batch::PrepareBatch({})->Type(), BatchType::Photo) << "a new contributor's first batch is not for photos";
    ASSERT_EQ(Dbs::Briefs().Count(), 10);
    EXPECT_TRUE(std::ranges::all_of(Dbs::Briefs(), &Brief::ThumbsExist));

    const QDir statements(GetTempPath(isLumbre ? "statements/Lumbre" : "statements/Quarrin"));
    const QFileInfoList files = statements.entryInfoList(QDir::Files);
    ASSERT_EQ(files.size(), 36);
    for (const QFileInfo& file : files) {
        const StatementFile statement(file.filePath());
        for (const auto& sale : statement.contracts.at(0).sales) {
            const auto asset = Dbs::Assets().GetForMasterID(sale->AssetMasterID);
            ASSERT_TRUE(asset && (isLumbre ? asset->PublishedLUMBRE() : asset->PublishedQUARRIN()))
                << file.fileName().toStdString();
        }
    }
    EXPECT_EQ(CountEvents(AppEvent::UnknownSaleText), 0);
}

INSTANTIATE_TEST_SUITE_P(, SamplePortfolioTest, testing::Values(AgencySite::Lumbre, AgencySite::Quarrin),
                         [](const auto& site) { return site.param == AgencySite::Lumbre ? "Lumbre" : "Quarrin"; });

} // namespace

} // namespace Velmora

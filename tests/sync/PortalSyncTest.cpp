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

    for (size_t place = 0; const Verdict verdict : {Verdict::Accept, Verdict::Revise, Verdict::Reject})
        GetPortal()->Review(ContributionID(place++), verdict);
    QStringList shown, ended;
    const Connection onAction = Macros::Sync().ActionChanged.connect([&](const QString& text) { shown << text; });
    const Connection onEnd = Macros::Sync().Ended.connect([&](const QString& text) { ended << text; });
    const DateTime started = DateTime::UtcNow();
    Sync();

    const std::tuple<AssetStatus, ReviewStatus, std::vector<ReasonType>> verdicts[] = {
        {AssetStatus::Active, ReviewStatus::Accepted, {}},
        {AssetStatus::Revise, ReviewStatus::ToRevise, {ReasonType::Revision}},
        {AssetStatus::Rejected, ReviewStatus::Rejected, {ReasonType::Rejection}},
    };
    for (size_t place = 0; const auto& [status, reviewed, reasonTypes] : verdicts) {
        const auto asset = AssetAt(place++);
        EXPECT_EQ(asset->Status(), status);
        const auto review = Dbs::Reviews().GetForAsset(*asset);
        ASSERT_TRUE(review);
        EXPECT_EQ(review->Status(), reviewed);
        std::vector<ReasonType> types;
        for (const auto& reason : review->ReasonList())
            types.push_back(reason->Type());
        EXPECT_EQ(types, reasonTypes);
    }
    EXPECT_THAT(GetFailures(), IsEmpty());
    EXPECT_EQ(GetHistory().filter("Updated asset").size(), 3);
    EXPECT_THAT(GetHistory(), testing::IsSupersetOf({"Getting batches | Updated: 1", "Getting reviews | OK"}));
    EXPECT_EQ(shown.filter("Getting assets of batch").size(), 1);
    EXPECT_EQ(shown.last(), "Sync ended");
    EXPECT_EQ(ended, QStringList("Sync ended"));
    EXPECT_EQ(Dbs::Admin().Data().LastSyncOn, started);
    EXPECT_EQ(CountEvents(AppEvent::SyncFinished), 2);
}

TEST_F(PortalSyncTest, ASecondSyncChangesNothingEvenIfItReadsAllBatchesAgain) {
    for (const AgencySite site : {AgencySite::Lumbre, AgencySite::Quarrin}) {
        StartWithNewAccount(site);
        GetPortal()->AddSampleBatches(site, 2, 8);
        EnableFlags({AdminFlag::SyncPortfolio});
        Sync();
        const auto before = AssetValues();
        const qsizetype reviews = Dbs::Reviews().Count(), reasons = Dbs::Reasons().Count();
        ASSERT_EQ(before.size(), 16);

        Sync();
        EXPECT_EQ(agency_->CountRequests("portal/api/batches/"), 4);
        EXPECT_EQ(AssetValues(), before);

        EnableFlags({AdminFlag::FullSyncRequested});
        Sync();
        EXPECT_EQ(agency_->CountRequests("portal/api/batches/"), 8);
        EXPECT_EQ(AssetValues(), before);
        EXPECT_THAT(GetHistory().filter("Updated asset") + GetFailures(), IsEmpty());
        EXPECT_EQ(std::tuple(Dbs::Batches().Count(), Dbs::Reviews().Count(), Dbs::Reasons().Count()),
                  std::tuple(2, reviews, reasons));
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
    HistoryItem renamed(HistoryItemType::Download);
    renamed.Failed = true;
    Dbs::History().Add(renamed, "Not updated");
    agency_->SendHeldAnswers();
    WaitForSync();
    EXPECT_EQ(Macros::Sync().FirstFailure(), "");
}

TEST_F(PortalSyncTest, ACancelledSyncIsAnnouncedAsCanceled) {
    QStringList shown, ended;
    const Connection onAction = Macros::Sync().ActionChanged.connect([&](const QString& text) { shown << text; });
    const Connection onEnd = Macros::Sync().Ended.connect([&](const QString& text) { ended << text; });
    StartSyncAndHoldAnswer("portal/api/batches");
    Macros::Sync().Cancel();
    WaitForSync();
    EXPECT_EQ(shown.last(), "Sync ended");
    EXPECT_EQ(ended, QStringList("Canceled"));
}

TEST_F(PortalSyncTest, OnlyPagesThatMayContainChangedBatchesAreRead) {
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, 41, 0);
    const auto pagesOfASync = [this] {
        const int before = CountPages();
        Sync();
        return CountPages() - before;
    };
    EXPECT_EQ(pagesOfASync(), 3);
    EXPECT_EQ(Dbs::Batches().Count(), 41);
    // The last hundred days are always read.
    EXPECT_EQ(pagesOfASync(), 3);
    clock_.Advance(101LL * 24 * 3600 * 1000);
    EXPECT_EQ(pagesOfASync(), 1);
    Dbs::Batches().AsList().back()->Delete();
    EXPECT_EQ(pagesOfASync(), 3);
    EXPECT_EQ(Dbs::Batches().Count(), 41);
}

TEST_F(PortalSyncTest, AnEditIsSentToThePortalAndNeverOverwrittenByASync) {
    const QString batch = AddBatch("Coast", {State::Revisable, State::Revisable, State::Open, State::AwaitingReview});
    Sync();
    const auto before = AssetAt(0), during = AssetAt(1), faulty = AssetAt(2);
    EditTitle(before, "Edited before");
    // The portal would not take it, so it can't be sent yet.
    EditTitle(faulty, "");
    StartSyncAndHoldAnswer("portal/api/batches/" + batch + "/contributions", 2);
    EditTitle(during, "Edited during");
    during->Change([](AssetFields& f) { f.TermRefs.IDs.pop_back(); });
    agency_->SendHeldAnswers();
    WaitForSync();

    EXPECT_EQ(GetPortal()->Contribution(before->KRTID()).fields["headline"], "Edited before");
    EXPECT_EQ(before->Title(), "Edited before");
    EXPECT_FALSE(before->StockDirty());
    EXPECT_EQ(std::tuple(during->Title(), during->TermCount(), during->StockDirty()),
              std::tuple("Edited during", 4, true));
    EXPECT_EQ(std::tuple(faulty->Title(), faulty->Status(), faulty->StockDirty()),
              std::tuple("", AssetStatus::New, true));
    // It can still go into the queue.
    EXPECT_EQ(before->Status(), AssetStatus::ReadyResubmit);

    // Another edit comes while that one is on its way.
    during->Change([&](AssetFields& f) { f.TermRefs = before->TermRefs(); });
    EditTitle(during, "On its way");
    StartSyncAndHoldAnswer("portal/api/batches/" + batch + "/contributions/" + during->KRTID());
    EditTitle(during, "The last word");
    agency_->SendHeldAnswers();
    WaitForSync();
    EXPECT_EQ(during->Title(), "The last word");
    Sync();
    EXPECT_EQ(GetPortal()->Contribution(during->KRTID()).fields["headline"], "The last word");
    EXPECT_FALSE(during->StockDirty());
}

TEST_F(PortalSyncTest, OnlyAssetsThatCanNeverBeSoldAreMarkedAsDeleted) {
    AddBatch("Open", {State::Invalid, State::Open});
    const QString closed =
        AddBatch("Closed", {State::Published, State::AwaitingReview, State::Open, State::Rejected, State::Resubmitted});
    GetPortal()->Batch(closed).closed = true;
    Sync();
    const auto deleted = [this] {
        std::vector<bool> marks;
        for (size_t place = 0; place < 7; ++place)
            marks.push_back(AssetAt(place)->IsDeleted());
        return marks;
    };
    EXPECT_EQ(deleted(), std::vector({true, false, false, false, true, true, false}));

    GetPortal()->Contribution(ContributionID(5)).state = State::Published;
    EnableFlags({AdminFlag::FullSyncRequested});
    Sync();
    EXPECT_EQ(deleted(), std::vector({true, false, false, false, true, false, false}));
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
    // A younger record of the same asset, with something that the older one lacks.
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
    const auto revisable = State::Revisable;
    AddBatch("Coast", {revisable, revisable, revisable, revisable, revisable, revisable, revisable, revisable});
    Sync();
    for (size_t place = 0; place < 8; ++place)
        EditTitle(AssetAt(place), "Bay " + QString::number(place));
    Platform().logged.clear();
    Sync();
    for (size_t place = 0; place < 8; ++place)
        EXPECT_EQ(GetPortal()->Contribution(ContributionID(place)).fields["headline"], AssetAt(place)->Title());
    EXPECT_LE(Platform().logged.filter("Saved in").size(), 3);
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
    const auto younger = add("1", true);
    const auto older = add("2", true);
    add("2", false);
    const auto both = {add("3", true), add("3", true)};
    Sync();

    EXPECT_EQ(Dbs::Assets().Count(), 4);
    for (const auto& kept : {younger, older}) {
        EXPECT_TRUE(kept->IsStored() && kept->StockDirty());
        EXPECT_EQ(kept->Title(), "Edited");
        EXPECT_EQ(kept->Description(), "");
        EXPECT_THAT(kept->TermRefs().IDs, testing::ElementsAre(700'001));
        EXPECT_EQ(kept->FileHash(), "hash");
        EXPECT_EQ(kept->ReleaseRefs().Count(), 1) << "what only the other one knew";
    }
    EXPECT_TRUE(std::ranges::all_of(both, &Asset::IsStored));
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
    const QList<QUuid> found = WaitFor(GetRandomBatchesAsync(run, id.toInt() - 2, 5));
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(CountEvents(AppEvent::SyncFinished), 0);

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

TEST_P(SamplePortfolioTest, ASyncImportsItAndAllSalesInItsStatementsAreOfPublishedAssets) {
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
    EXPECT_EQ(Dbs::Assets().Count(), 288);
    EXPECT_GT(Dbs::Reasons().Count(), 0);
    EXPECT_EQ(Dbs::Boards().Count(), 5);
    EXPECT_EQ(std::ranges::count(Dbs::Assets(), AssetType::Video, &Asset::Type), 32);
    EXPECT_EQ(Batch::PrepareBatch({})->Type(), BatchType::Photo) << "a newcomer's first batch is one of photos";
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

#include "StandIn/services/BriefFeeds.h"
#include "StandIn/services/Library.h"
#include "StandIn/services/TokenService.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "submission/Reasons.h"
#include "submission/Reviews.h"
#include "sync/SyncTest.h"

namespace Velmora {

namespace {

using testing::IsEmpty;

enum class Upset { Outage, CutOff, Nonsense, EmptyObject, SignInPage, Cancel, Quit };

std::string NameOf(const testing::TestParamInfo<Upset>& info) {
    constexpr const char* Names[] = {"Outage", "CutOff", "Nonsense", "EmptyObject", "SignInPage", "Cancel", "Quit"};
    return Names[size_t(info.param)];
}

/// A contributor who has synced before, has edited since, and for whom there is news of every kind.
class InterruptedSyncTest : public SyncTest, public testing::WithParamInterface<Upset> {
protected:
    void SetScene() {
        StartWithNewAccount();
        // They take most of the time, and the sync doesn't wait for them.
        for (const char* pictures : {"portal/pictures", "library"})
            agency_->SetAnswer(pictures, AgencyAnswer::Json("{}", 404));
        EnableFlags({AdminFlag::SyncPortfolio, AdminFlag::SyncBoards});
        Dbs::Admin().SetCredentials(&AdminFields::LUMBRE, TokenService::User, TokenService::Password);
        const QString coast = AddBatch("Coast", {State::Published, State::Revisable, State::AwaitingReview});
        const QString older = agency_->GetService<Library>()->Publish({.title = "Older"});
        agency_->GetService<Library>()->Add({.user = TokenService::User, .name = "Best", .masterIDs = {older}});
        agency_->GetService<BriefFeeds>()->Add({.title = "Gardens"});
        Sync();

        clock_.Advance(60'000);
        EditTitle(AssetAt(1), "Mended");
        GetPortal()->Review(ContributionID(2), Verdict::Reject);
        const QString hills = AddBatch("Hills", {State::AwaitingReview});
        GetPortal()->Review(ContributionID(3), Verdict::Accept);
        GetPortal()->Batch(hills).closed = true;
        agency_->UseService<Library>([&](Library& library) {
            library.boards[0].masterIDs = {library.Publish({.isVideo = true, .title = "Found"})};
            library.boards[0].updated = AgencyNow();
        });
        agency_->GetService<BriefFeeds>()->Add({.title = "Bridges"});
        agency_->GetService<TokenService>()->ExpireTokens();
        clock_.Advance(60'000);
    }

    /// All that the user would miss, without the IDs that are made here.
    QStringList Catalogue() {
        QStringList lines;
        const auto line = [&](const auto&... values) { (QDebug(&lines.emplace_back()) << ... << values); };
        for (const auto& a : Dbs::Assets())
            line("asset", a->MasterID(), a->KRTID(), a->LumbreID(), a->Title(), a->StatusStr(), a->BatchName(),
                 a->TermCount(), a->StockDirty(), a->PublishedValid(), a->PublishedLUMBRE(), a->PublishedQUARRIN());
        for (const auto& b : Dbs::Batches())
            if (b->LocalAssetCount() > 0 || b->IsOnKRT())
                line("batch", b->KRTID(), b->Name(), b->StatusStr(), b->LocalAssetCount(), b->NeedsPull());
        for (const auto& r : Dbs::Reviews())
            line("review", r->KRTID(), r->BatchName(), r->StatusStr(), r->Assets().size(), r->ReasonList().size());
        for (const auto& b : Dbs::Briefs())
            line("brief", b->Data().KRTID, b->Data().Title);
        for (const auto& b : Dbs::Boards())
            line("board", b->Data().Name, b->Data().AssetMasterIDs);
        line("sent", GetPortal()->Contribution(ContributionID(1)).fields["headline"].toString());
        lines.sort();
        return lines;
    }

    /// Neither removed nor marked, nor taken off sale.
    static QStringList Kept() {
        QStringList kept;
        for (const auto& asset : Dbs::Assets()) {
            if (!asset->IsDeleted())
                kept << "asset " + asset->MasterID();
            if (asset->PublishedLUMBRE())
                kept << "on sale " + asset->MasterID();
        }
        for (const auto& brief : Dbs::Briefs())
            kept << "brief " + brief->Data().Title;
        for (const auto& board : Dbs::Boards())
            kept << "board " + board->Data().Name + (board->Data().AssetMasterIDs.isEmpty() ? ", empty" : "");
        return kept;
    }

    void SyncUpsetAt(const QString& service, int nth) {
        const Upset upset = GetParam();
        constexpr ServiceFault Troubles[] = {
            ServiceFault::Unavailable, ServiceFault::CutOff, ServiceFault::Nonsense, ServiceFault::EmptyObject,
            ServiceFault::SignInPage,  ServiceFault::Stall,  ServiceFault::Stall};
        // A single failure would only be tried again.
        agency_->InjectFault(nth, Troubles[size_t(upset)], service, upset == Upset::Outage ? 1000 : 1);
        StartSync();
        RunUntilSkippingPauses([this] { return !agency_->GetFaultyRequest().isEmpty() || !Macros::Sync().Running(); });
        const QString struck = agency_->GetFaultyRequest();
        EXPECT_FALSE(struck.isEmpty());
        if (upset == Upset::Quit)
            QuitAndStartAgain();
        else if (upset == Upset::Cancel)
            Macros::CancelAll();
        WaitForSync();
        agency_->ClearAnswersAndFaults();
        agency_->SendHeldAnswers();
        if (upset < Upset::Cancel)
            EXPECT_THAT(GetFailures(), testing::Not(IsEmpty())) << struck.toStdString();
    }
};

TEST_P(InterruptedSyncTest, AnInterruptionAtAnyRequestLosesNothingAndTheNextSyncDoesTheRest) {
    SetScene();
    const QStringList before = Kept();
    const size_t earlier = agency_->Requests().size();
    Sync();
    ASSERT_THAT(GetFailures(), IsEmpty());
    const QStringList undisturbed = Catalogue();
    const std::vector<AgencyRequest> requests = agency_->Requests();

    for (const QString service : {"portal/api", "auth", "images", "quarrin"}) {
        const auto count = std::count_if(requests.begin() + earlier, requests.end(),
                                         [&](const auto& request) { return request.path.startsWith(service); });
        EXPECT_GT(count, 0) << service.toStdString();
        for (int nth = 1; nth <= count && !HasFailure(); ++nth) {
            SCOPED_TRACE(service.toStdString() + ", request " + std::to_string(nth));
            SetScene();
            SyncUpsetAt(service, nth);
            EXPECT_THAT(Kept(), testing::IsSupersetOf(before));
            EXPECT_EQ(AssetAt(1)->Title(), "Mended");
            Sync();
            EXPECT_THAT(GetFailures(), IsEmpty());
            EXPECT_THAT(Catalogue(), testing::ContainerEq(undisturbed));
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, InterruptedSyncTest,
                         testing::Values(Upset::Outage, Upset::CutOff, Upset::Nonsense, Upset::EmptyObject,
                                         Upset::SignInPage, Upset::Cancel, Upset::Quit),
                         NameOf);

} // namespace

} // namespace Velmora

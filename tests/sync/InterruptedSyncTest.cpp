/*
 * Checks that a sync survives being broken off at any one of its requests, for each kind of
 * interruption. An undisturbed sync first gives the number of requests per service and the
 * catalogue to expect. Then each of these requests is disturbed in turn: a freshly prepared
 * account is synced with the interruption, compared with the records it had before, synced once
 * more and compared with the expected catalogue. This works only if the preparation gives the same
 * records and the same requests each time.
 */
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "submission/Reasons.h"
#include "submission/Reviews.h"
#include "sync/SyncTest.h"

namespace Velmora {

namespace {

using testing::IsEmpty;

/// What interrupts a sync: one of five faults of a service, or the user.
enum class Interruption { Outage, CutOff, Nonsense, EmptyObject, SignInPage, Cancel, Quit };

std::string GetInterruptionName(const testing::TestParamInfo<Interruption>& info) {
    // The names follow the order of the enumerators, since the value is the index: Quit is 6 and
    // gives the seventh name.
    constexpr const char* Names[] = {"Outage", "CutOff", "Nonsense", "EmptyObject", "SignInPage", "Cancel", "Quit"};
    return Names[size_t(info.param)];
}

/// Interrupts the sync of an account that has an unsent edit, and for which every service has changes.
class InterruptedSyncTest : public SyncTest, public testing::WithParamInterface<Interruption> {
protected:
    // Works in two stages. The first sync fills the catalogue, then the user and the services make
    // changes that are left for the sync under test.
    void PrepareAccount() {
        StartWithNewAccount();
        // Refuse pictures: their downloads would take most of the time, and the sync doesn't wait for them.
        for (const char* pictures : {"portal/pictures", "library"})
            agency_->SetAnswer(pictures, AgencyAnswer::Json("{}", 404));
        EnableFlags({AdminFlag::SyncPortfolio, AdminFlag::SyncBoards});
        Dbs::Admin().SetCredentials(&AdminFields::LUMBRE, SimulatedTokenService::User, SimulatedTokenService::Password);
        // The assets of this batch become contributions 0 to 2. Contribution 1, which was sent
        // back, gets the user's edit below, and contribution 2 gets a rejection. The asset of the
        // later batch is contribution 3.
        const QString coast = AddBatchToPortal("Coast", {OnSale, SentBack, InReview});
        const QString older = agency_->GetService<SimulatedLibrary>()->Publish({.title = "Older"});
        agency_->GetService<SimulatedLibrary>()->Add(
            {.user = SimulatedTokenService::User, .name = "Best", .masterIDs = {older}});
        agency_->GetService<SimulatedBriefFeeds>()->Add({.title = "Gardens"});
        Sync();

        clock_.Advance(60'000);
        EditTitle(AssetAt(1), "Edited");
        GetPortal()->Review(ContributionID(2), Verdict::Reject);
        const QString hills = AddBatchToPortal("Hills", {InReview});
        GetPortal()->Review(ContributionID(3), Verdict::Accept);
        GetPortal()->Batch(hills).closed = true;
        agency_->RunWithLockedService<SimulatedLibrary>([&](SimulatedLibrary& library) {
            library.boards[0].masterIDs = {library.Publish({.isVideo = true, .title = "Found"})};
            library.boards[0].updated = GetCurrentUtcTime();
        });
        agency_->GetService<SimulatedBriefFeeds>()->Add({.title = "Bridges"});
        // Makes the next sync sign in again. The test expects at least one request to "auth",
        // which it can then interrupt.
        agency_->GetService<SimulatedTokenService>()->ExpireTokens();
        clock_.Advance(60'000);
    }

    /// Describes all records that a sync can change, without the IDs that this program creates.
    QStringList DescribeCatalogue() {
        QStringList lines;
        // The temporary QDebug writes into the line just appended, with spaces between the values,
        // and is finished at the end of the statement.
        const auto addLine = [&](const auto&... values) { (QDebug(&lines.emplace_back()) << ... << values); };
        for (const auto& a : Dbs::Assets())
            addLine("asset", a->MasterID(), a->KRTID(), a->LumbreID(), a->Title(), a->StatusStr(), a->BatchName(),
                    a->TermCount(), a->StockDirty(), a->PublishedValid(), a->PublishedLUMBRE(), a->PublishedQUARRIN());
        // A batch without local assets that isn't on KRT is left out, so a leftover of this kind
        // makes no difference to the comparison.
        for (const auto& b : Dbs::Batches())
            if (b->LocalAssetCount() > 0 || b->IsOnKRT())
                addLine("batch", b->KRTID(), b->Name(), b->StatusStr(), b->LocalAssetCount(), b->NeedsPull());
        for (const auto& r : Dbs::Reviews())
            addLine("review", r->KRTID(), r->BatchName(), r->StatusStr(), r->Assets().size(), r->ReasonList().size());
        for (const auto& b : Dbs::Briefs())
            addLine("brief", b->Data().KRTID, b->Data().Title);
        for (const auto& b : Dbs::Boards())
            addLine("board", b->Data().Name, b->Data().AssetMasterIDs);
        // This line comes from the portal and not from the catalogue. It shows whether the edit of
        // contribution 1 has arrived there.
        addLine("sent", GetPortal()->Contribution(ContributionID(1)).fields["headline"].toString());
        // The comparison respects the order of lines, but an interrupted sync may add records in
        // another order.
        lines.sort();
        return lines;
    }

    /// Lists all assets that are not marked as deleted, those that are on sale, and all briefs and boards.
    static QStringList ListRecords() {
        QStringList lines;
        for (const auto& asset : Dbs::Assets()) {
            if (!asset->IsDeleted())
                lines << "asset " + asset->MasterID();
            if (asset->PublishedLUMBRE())
                lines << "on sale " + asset->MasterID();
        }
        for (const auto& brief : Dbs::Briefs())
            lines << "brief " + brief->Data().Title;
        // An emptied board changes its line from "board Best" to "board Best, empty", so the loss
        // of its content is noticed like the loss of a record.
        for (const auto& board : Dbs::Boards())
            lines << "board " + board->Data().Name + (board->Data().AssetMasterIDs.isEmpty() ? ", empty" : "");
        return lines;
    }

    // Runs one sync and disturbs its request number nth to the service, counted from 1. On return,
    // that sync has ended and the faults are cleared, so the caller can sync normally.
    void SyncWithInterruption(const QString& service, int nth) {
        const Interruption interruption = GetParam();
        // Indexed by Interruption, so the order must match. Cancel and Quit both use a stall: the
        // sync is then still waiting for an answer when it is cancelled or the program quits.
        constexpr ServiceFault Faults[] = {ServiceFault::Unavailable, ServiceFault::CutOff,     ServiceFault::Nonsense,
                                           ServiceFault::EmptyObject, ServiceFault::SignInPage, ServiceFault::Stall,
                                           ServiceFault::Stall};
        // Let an outage last for 1,000 requests: after a single failure, the client would repeat the request and
        // succeed.
        agency_->InjectFault(nth, Faults[size_t(interruption)], service,
                             interruption == Interruption::Outage ? 1000 : 1);
        StartSync();
        // Also stops when the sync ends without reaching the fault. The check below then fails,
        // instead of the test waiting for a request that never comes.
        RunUntilSkippingPauses(
            [this] { return !agency_->GetRequestHitByInjectedFault().isEmpty() || !Macros::Sync().Running(); });
        const QString faultyRequest = agency_->GetRequestHitByInjectedFault();
        EXPECT_FALSE(faultyRequest.isEmpty());
        if (interruption == Interruption::Quit)
            QuitAndStartAgain();
        else if (interruption == Interruption::Cancel)
            Macros::CancelAll();
        // The fault must last until the sync has ended. If it were cleared earlier, a repeated
        // request could succeed. Held answers are released last, so they come too late for the
        // interrupted sync.
        WaitForSync();
        agency_->ClearAnswersAndFaults();
        agency_->SendHeldAnswers();
        // Relies on the enumerators of service faults standing before Cancel. No failure is
        // demanded after Cancel or Quit, since the user caused these.
        const bool isFaultOfService = interruption < Interruption::Cancel;
        if (isFaultOfService)
            EXPECT_THAT(GetFailures(), testing::Not(IsEmpty())) << faultyRequest.toStdString();
    }
};

TEST_P(InterruptedSyncTest, AnInterruptionAtAnyRequestLosesNothingAndTheNextSyncDoesTheRest) {
    // Run a sync without an interruption. It shows which requests a sync sends, and what the catalogue must contain in
    // the end.
    PrepareAccount();
    const QStringList recordsBeforeSync = ListRecords();
    // The preparation has already synced once. Its requests are skipped when counting, because
    // they are never interrupted.
    const size_t requestCountBefore = agency_->Requests().size();
    Sync();
    ASSERT_THAT(GetFailures(), IsEmpty());
    const QStringList expectedCatalogue = DescribeCatalogue();
    const std::vector<AgencyRequest> requests = agency_->Requests();

    // Interrupt a sync at each of these requests in turn, each time with a new account.
    for (const QString service : {"portal/api", "auth", "images", "quarrin"}) {
        const auto requestCount = std::count_if(requests.begin() + requestCountBefore, requests.end(),
                                                [&](const auto& request) { return request.path.startsWith(service); });
        EXPECT_GT(requestCount, 0) << "the sync doesn't use the service " << service.toStdString();
        // Stops at the first interruption that breaks an expectation. As HasFailure covers the
        // whole test, the remaining services aren't interrupted either.
        for (int nth = 1; nth <= requestCount && !HasFailure(); ++nth) {
            SCOPED_TRACE("interrupted at request " + std::to_string(nth) + " to " + service.toStdString());
            PrepareAccount();
            SyncWithInterruption(service, nth);
            // A superset is enough here: the interrupted sync may already have added something,
            // such as the brief "Bridges", but must not have removed anything.
            EXPECT_THAT(ListRecords(), testing::IsSupersetOf(recordsBeforeSync))
                << "the interrupted sync removed something";
            EXPECT_EQ(AssetAt(1)->Title(), "Edited") << "the interrupted sync lost the user's edit";

            // An ordinary sync must be enough to catch up, as no full sync is requested here. The
            // result must then match exactly, with nothing missing, added twice or left over.
            Sync();
            EXPECT_THAT(GetFailures(), IsEmpty());
            EXPECT_THAT(DescribeCatalogue(), testing::ContainerEq(expectedCatalogue))
                << "the next sync didn't do the rest";
        }
    }
}

// Each value becomes a test of its own, with its name as the suffix, and repeats the undisturbed
// sync for itself. A new enumerator needs an entry here as well as in both arrays above.
INSTANTIATE_TEST_SUITE_P(, InterruptedSyncTest,
                         testing::Values(Interruption::Outage, Interruption::CutOff, Interruption::Nonsense,
                                         Interruption::EmptyObject, Interruption::SignInPage, Interruption::Cancel,
                                         Interruption::Quit),
                         GetInterruptionName);

} // namespace

} // namespace Velmora

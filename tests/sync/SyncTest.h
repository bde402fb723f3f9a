#pragma once

#include "StandIn/ServiceTools.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "catalogue/Assets.h"
#include "operations/Macros.h"
#include "runtime/Singleton.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/SignedIn.h"
#include "support/TestWorld.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "sync/Macro_DownloadBriefThumbs.h"
#include "sync/Macro_Sync.h"

#include <QDir>
#include <gmock/gmock.h>

namespace Velmora {

/// Runs whole syncs against the stand-in for the agency's services. The test's clock skips all pauses.
class SyncTest : public TestWorld {
protected:
    using State = PortalContribution::State;

    /// Speaking names for some states of a contribution. `SentBack` means that the reviewers want the user to revise it
    /// and to submit it again.
    static constexpr State NotSubmitted = State::Open, InReview = State::AwaitingReview, SentBack = State::Revisable,
                           OnSale = State::Published;

    SyncTest() { StartWithNewAccount(); }

    ~SyncTest() override { Macros::Close(); }

    /// Starts again with a new stand-in, and with a new account that has signed in there. Its syncs send edits and get
    /// briefs, but import no portfolio.
    void StartWithNewAccount(AgencySite site = AgencySite::Lumbre, const QString& agencyFolder = {}) {
        Macros::Close();
        WaitForPoolWork();
        Dbs::Close();
        QDir(Env::DataPath()).removeRecursively();
        agency_.emplace(0, agencyFolder);
        agency_->RedirectProgramHere();
        OpenCatalogue();
        SignIn(*agency_, site);
        EnableFlags({AdminFlag::SyncToKRT, AdminFlag::SyncBriefs});
        DisableFlags({AdminFlag::SyncPortfolio, AdminFlag::ImportFullPortfolio});
    }

    static void OpenCatalogue() {
        WaitFor(Env::Start());
        WaitFor(Dbs::UnpersistFromFileAsync());
    }

    /// Closes the program as the user does, and starts it again with the saved data.
    void QuitAndStartAgain() {
        const Task<> closing = Env::HandleApplicationClosing();
        ASSERT_TRUE(RunUntil([&] { return closing.isReady(); }));
        Macros::Close();
        WaitForPoolWork();
        Dbs::Close();
        Singletons::DestroyAll();
        OpenCatalogue();
    }

    static void EnableFlags(std::initializer_list<AdminFlag> flags) {
        for (const AdminFlag flag : flags)
            Dbs::Admin().Change([flag](AdminFields& f) { f.Flags.Set(flag, true); });
    }

    static void DisableFlags(std::initializer_list<AdminFlag> flags) {
        for (const AdminFlag flag : flags)
            Dbs::Admin().Change([flag](AdminFields& f) { f.Flags.Set(flag, false); });
    }

    template <typename Condition>
    void RunUntilSkippingPauses(Condition condition) {
        QTimer clockTimer;
        clockTimer.callOnTimeout([this] {
            // A longer wait is the time-out of a request, which must not expire.
            if (const qint64 due = clock_.GetMsUntilNextAlarm(); due >= 0 && due <= 30'000)
                clock_.Advance(due);
        });
        clockTimer.start(1);
        ASSERT_TRUE(RunUntil(condition));
    }

    /// Waits until the sync has finished, and also the downloads of pictures that it has started.
    void WaitForSync() {
        RunUntilSkippingPauses([] {
            return !Macros::Sync().Running() && !Macros::ThumbsAreDownloading()
                   && !Macros::DownloadBriefThumbs().Running();
        });
    }

    /// Clears the history and starts a sync. So the history then contains only entries of this sync.
    static void StartSync() {
        Dbs::History().Clear();
        Forget(Macros::Sync().StartAsync());
    }

    void Sync() {
        StartSync();
        WaitForSync();
    }

    /// Starts a sync, and holds back the nth answer from this path. The stand-in has written this answer already, so
    /// later changes on the portal are not in it.
    void StartSyncAndHoldAnswer(const QString& path, int nth = 1) {
        agency_->InjectFault(nth, ServiceFault::Stall, path);
        StartSync();
        RunUntilSkippingPauses([this] { return !agency_->GetRequestHitByInjectedFault().isEmpty(); });
    }

    auto GetPortal() { return agency_->GetService<SimulatedPortal>(); }

    /// Returns the ID of a contribution by its index among all contributions of the portal.
    QString ContributionID(size_t index) { return GetPortal()->Contributions().at(index).id; }

    QString GetTitleOnPortal(size_t index) {
        return GetPortal()->Contributions().at(index).fields["headline"].toString();
    }

    /// Returns the asset in the catalogue that belongs to this contribution.
    std::shared_ptr<Asset> AssetAt(size_t index) { return Dbs::Assets().GetForKRTID(ContributionID(index)); }

    static bool HasUnsentEdits(const std::shared_ptr<Asset>& asset) { return asset->StockDirty(); }

    /// Adds a batch of Lumbre photos to the portal, with one contribution for each of these states. Each contribution
    /// has five keywords. Returns the ID of the batch on the portal.
    QString AddBatchToPortal(const QString& name, std::initializer_list<State> states) {
        PortalBatch batch{.fields = {{"submission_name", name}, {"submission_type", "lumbre_photo"}}};
        for (const State state : states) {
            const QString number = QString::number(batch.contributions.size());
            QJsonArray keywords;
            for (int id = 700'001; const char* term : {"beach", "mountain", "forest", "lake", "river"})
                keywords << QJsonObject{{"term_id", QString::number(id++)}, {"term", term}, {"valid", true}};
            batch.contributions.push_back({.state = state,
                                           .fields = {{"headline", name + ' ' + number},
                                                      {"caption", "As it was sent."},
                                                      {"keywords", keywords},
                                                      {"country_of_shoot", "Norway"},
                                                      {"camera_shot_date", "6/21/2020"},
                                                      {"file_name", number + ".jpg"}}});
        }
        return GetPortal()->Add(batch).id;
    }

    /// Changes the title in the same way as the form for assets.
    static void EditTitle(const std::shared_ptr<Asset>& asset, const QString& title) {
        const auto copy = std::make_shared<Asset>(*asset);
        copy->SetTitle(title);
        copy->TrackEditForPortal(*asset);
        Dbs::Assets().AddOrUpdate(copy, true)->UpdateStatusAfterEdit(false);
    }

    /// Returns "action | result" for each entry of the history, or only for the failures.
    static QStringList GetHistory(bool failuresOnly = false) {
        QStringList lines;
        for (const auto& item : Dbs::History().AsList())
            if (item->Failed || !failuresOnly)
                lines << item->Action + " | " + item->Result;
        return lines;
    }

    static QStringList GetFailures() { return GetHistory(true); }

    ManualClock clock_;
    std::optional<SimulatedAgency> agency_;
};

} // namespace Velmora

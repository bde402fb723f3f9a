#pragma once

#include "StandIn/ServiceTools.h"
#include "StandIn/portal/Portal.h"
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

/// Whole syncs against the stand-in. Time jumps over every wait.
class SyncTest : public TestWorld {
protected:
    using State = PortalContribution::State;

    SyncTest() { StartWithNewAccount(); }

    ~SyncTest() override { Macros::Close(); }

    /// A new agency, and a newcomer who has signed in there and wants all but the portfolio.
    void StartWithNewAccount(AgencySite site = AgencySite::Lumbre, const QString& agencyFolder = {}) {
        Macros::Close();
        WaitForPoolWork();
        Dbs::Close();
        QDir(Env::DataPath()).removeRecursively();
        agency_.emplace(0, agencyFolder);
        agency_->RedirectClients();
        OpenCatalogue();
        SignIn(*agency_, site);
        EnableFlags({AdminFlag::SyncToKRT, AdminFlag::SyncBriefs});
        for (const AdminFlag flag : {AdminFlag::SyncPortfolio, AdminFlag::ImportFullPortfolio})
            Dbs::Admin().Change([flag](AdminFields& f) { f.Flags.Set(flag, false); });
    }

    static void OpenCatalogue() {
        WaitFor(Env::Start());
        WaitFor(Dbs::UnpersistFromFileAsync());
    }

    /// Nothing that happens after the last save counts.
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

    template <typename Condition>
    void RunUntilSkippingPauses(Condition condition) {
        QTimer jump;
        jump.callOnTimeout([this] {
            // What is further off is the time-out of a request.
            if (const qint64 due = clock_.GetMsUntilNextAlarm(); due >= 0 && due <= 30'000)
                clock_.Advance(due);
        });
        jump.start(1);
        ASSERT_TRUE(RunUntil(condition));
    }

    /// Until the sync has ended, and the pictures that it asked for have come.
    void WaitForSync() {
        RunUntilSkippingPauses([] {
            return !Macros::Sync().Running() && !Macros::ThumbsAreDownloading()
                   && !Macros::DownloadBriefThumbs().Running();
        });
    }

    /// The history then tells of this sync alone.
    static void StartSync() {
        Dbs::History().Clear();
        Forget(Macros::Sync().StartAsync());
    }

    void Sync() {
        StartSync();
        WaitForSync();
    }

    /// Starts a sync, and holds back an answer from that path. The agency has made it already.
    void StartSyncAndHoldAnswer(const QString& path, int nth = 1) {
        agency_->InjectFault(nth, ServiceFault::Stall, path);
        StartSync();
        RunUntilSkippingPauses([this] { return !agency_->GetFaultyRequest().isEmpty(); });
    }

    auto GetPortal() { return agency_->GetService<Portal>(); }

    /// By its place among all that the portal has.
    QString ContributionID(size_t place) { return GetPortal()->Contributions().at(place).id; }

    std::shared_ptr<Asset> AssetAt(size_t place) { return Dbs::Assets().GetForKRTID(ContributionID(place)); }

    /// A batch of the second brand that is not reviewed yet, or not even submitted.
    QString AddBatch(const QString& name, std::initializer_list<State> states) {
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

    /// As the editor does it.
    static void EditTitle(const std::shared_ptr<Asset>& asset, const QString& title) {
        const auto copy = std::make_shared<Asset>(*asset);
        copy->SetTitle(title);
        copy->TrackEdit(*asset);
        Dbs::Assets().AddOrUpdate(copy, true)->UpdateStatusAfterEdit(false);
    }

    /// "action | result" of each entry of the history, or of each failure there.
    static QStringList GetHistory(bool failuresOnly = false) {
        QStringList lines;
        for (const auto& item : Dbs::History().AsList())
            if (item->Failed || !failuresOnly)
                lines << item->Action + " | " + item->Result;
        return lines;
    }

    static QStringList GetFailures() { return GetHistory(true); }

    ManualClock clock_;
    std::optional<AgencyServer> agency_;
};

} // namespace Velmora

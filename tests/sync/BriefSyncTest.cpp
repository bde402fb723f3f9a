#include "agency/Briefs.h"
#include "sync/ServiceStepTest.h"
#include "sync/SyncBriefs.h"

namespace Velmora {

namespace {

class BriefSyncTest : public ServiceStepTest {
protected:
    BriefSyncTest() {
        Dbs::Options().Set(Switch::UseFIRForBriefs, true);
        SetRoles("quarrin_photo");
    }

    static void SetRoles(const QString& names) {
        const QStringList roles = names.split(' ', Qt::SkipEmptyParts);
        Dbs::Admin().Change([&](AdminFields& f) {
            f.Roles = {};
            f.Roles.ReadFromKRT({roles.begin(), roles.end()});
        });
    }

    static QJsonObject BriefWith(const QString& id, const QStringList& tags = {}, const QString& type = "stills") {
        QJsonObject flags;
        for (const QString& tag : tags)
            flags[tag] = true;
        return {{"id", id},
                {"title", id},
                {"tags", flags},
                {"contentTypes", QJsonArray{type}},
                {"backgroundImageUrl", "picture"}};
    }

    bool Sync(const QList<QJsonObject>& briefs) {
        QJsonObject byID;
        for (const QJsonObject& brief : briefs)
            byID[brief["id"].toString()] = brief;
        agency_.SetAnswer("more-briefs/", MakeJsonAnswer({{"briefsById", byID}}));
        return WaitForSkippingPauses(SyncBriefsAsync(MakeSyncRun()));
    }

    static QString Stored() {
        QStringList ids;
        for (const auto& brief : Dbs::Briefs())
            ids << brief->Data().KRTID;
        ids.sort();
        return ids.join(' ');
    }
};

} // namespace

TEST_F(BriefSyncTest, AnAccountGetsOnlyTheBriefsThatItMayAnswer) {
    const QList briefs = {BriefWith("all"),
                          BriefWith("both", {"desktop", "mobile"}),
                          BriefWith("phone", {"mobile"}),
                          BriefWith("lumbre", {"lumbreOnly"}),
                          BriefWith("quarrin", {"quarrinOnly"}),
                          BriefWith("exclusive", {"exclusiveLumbre"}),
                          BriefWith("free", {"nonExclusiveLumbre"}),
                          BriefWith("house", {"exclusiveQuarrin"}),
                          BriefWith("film", {}, "video"),
                          BriefWith("FERNICK")};
    for (const auto& [domain, role, kept] : {
             std::tuple{Literals::QuarrinDomain, "quarrin_photo", "all both exclusive free house quarrin"},
             {Literals::LumbreDomain, "lumbre_photo lumbre_exclusive_photo", "all both exclusive lumbre"},
             {Literals::LumbreDomain, "lumbre_photo", "all both free lumbre"},
             {Literals::LumbreDomain, "lumbre_video", "film"},
         }) {
        SetDomain(domain);
        SetRoles(role);
        EXPECT_TRUE(Sync(briefs));
        EXPECT_EQ(Stored(), kept) << role;
    }
    EXPECT_TRUE(Sync({}));
    EXPECT_EQ(Stored(), "");
}

TEST_F(BriefSyncTest, AChangedBriefIsUpdatedAndKeepsTheUsersMark) {
    QJsonObject offered = BriefWith("a");
    Sync({offered, BriefWith("b")});
    const auto brief = Dbs::Briefs().GetForKRTID("a");
    brief->SetCoreInterested(true);
    // As after a restart.
    brief->Change([](BriefFields& f) { f.ThumbUrl.clear(); });

    Sync({offered, BriefWith("b")});
    EXPECT_EQ(TakeHistory().back(), "Briefs: 0 added, 0 updated, 0 removed | OK");
    EXPECT_EQ(brief->Data().ThumbUrl, "picture");
    EXPECT_FALSE(brief->Data().UpdatedAt);

    offered["freewords"] = QJsonArray{"Sea"};
    Sync({offered, BriefWith("c")});
    EXPECT_EQ(TakeHistory().back(), "Briefs: 1 added, 1 updated, 1 removed | OK");
    EXPECT_TRUE(brief->Is(BriefFlag::Interested) && brief->Data().Keywords.Exists("sea") && brief->Data().UpdatedAt);
}

TEST_F(BriefSyncTest, NoBriefIsDeletedAfterABadAnswerOrWhileTheAccountsRolesAreUnknown) {
    Sync({BriefWith("a")});
    auto answers = BadAnswers();
    answers.push_back(AgencyAnswer::Json(R"({"briefsById":null})"));
    answers.push_back(AgencyAnswer::Json(R"({"briefsById":{"error":{"code":7}}})"));
    for (const AgencyAnswer& bad : answers) {
        agency_.SetAnswer("more-briefs/", bad);
        EXPECT_FALSE(WaitForSkippingPauses(SyncBriefsAsync(MakeSyncRun())));
        EXPECT_TRUE(HasErrorInTakenHistory());
        EXPECT_EQ(Stored(), "a") << bad.body.data();
    }

    SetRoles({});
    Dbs::Admin().Change([](AdminFields& f) { f.UserDataReadOn.reset(); });
    Sync({BriefWith("a")});
    EXPECT_EQ(Stored(), "a");
}

} // namespace Velmora

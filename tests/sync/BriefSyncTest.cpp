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

    static QJsonObject MakeBrief(const QString& id, const QStringList& tags = {}, const QString& type = "stills") {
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

    static QString GetStoredIDs() {
        QStringList ids;
        for (const auto& brief : Dbs::Briefs())
            ids << brief->Data().KRTID;
        ids.sort();
        return ids.join(' ');
    }
};

} // namespace

TEST_F(BriefSyncTest, AnAccountGetsOnlyTheBriefsThatItMayAnswer) {
    const QList briefs = {MakeBrief("all"), MakeBrief("both", {"desktop", "mobile"}), MakeBrief("phone", {"mobile"}),
                          MakeBrief("lumbre", {"lumbreOnly"}), MakeBrief("quarrin", {"quarrinOnly"}),
                          MakeBrief("exclusive", {"exclusiveLumbre"}), MakeBrief("free", {"nonExclusiveLumbre"}),
                          MakeBrief("house", {"exclusiveQuarrin"}), MakeBrief("film", {}, "video"),
                          // The title says that this brief is for another site of the agency.
                          MakeBrief("FERNICK")};

    const struct {
        QStringView domain;
        const char* roles;
        const char* expectedIDs;
    } cases[] = {
        {.domain = Literals::QuarrinDomain,
         .roles = "quarrin_photo",
         .expectedIDs = "all both exclusive free house quarrin"},
        {.domain = Literals::LumbreDomain,
         .roles = "lumbre_photo lumbre_exclusive_photo",
         .expectedIDs = "all both exclusive lumbre"},
        {.domain = Literals::LumbreDomain, .roles = "lumbre_photo", .expectedIDs = "all both free lumbre"},
        {.domain = Literals::LumbreDomain, .roles = "lumbre_video", .expectedIDs = "film"},
    };

    for (const auto& test : cases) {
        SetDomain(test.domain);
        SetRoles(test.roles);
        EXPECT_TRUE(Sync(briefs));
        EXPECT_EQ(GetStoredIDs(), test.expectedIDs) << test.roles;
    }
    EXPECT_TRUE(Sync({}));
    EXPECT_EQ(GetStoredIDs(), "");
}

TEST_F(BriefSyncTest, AChangedBriefIsUpdatedAndKeepsTheUsersMark) {
    QJsonObject briefA = MakeBrief("a");
    Sync({briefA, MakeBrief("b")});
    const auto brief = Dbs::Briefs().GetForKRTID("a");
    brief->SetCoreInterested(true);
    // The address of the picture is not saved, so it is missing after a restart.
    brief->Change([](BriefFields& f) { f.ThumbUrl.clear(); });

    Sync({briefA, MakeBrief("b")});
    EXPECT_EQ(TakeHistory().back(), "Briefs: 0 added, 0 updated, 0 removed | OK");
    EXPECT_EQ(brief->Data().ThumbUrl, "picture");
    EXPECT_FALSE(brief->Data().UpdatedAt);

    briefA["freewords"] = QJsonArray{"Sea"};
    Sync({briefA, MakeBrief("c")});
    EXPECT_EQ(TakeHistory().back(), "Briefs: 1 added, 1 updated, 1 removed | OK");
    EXPECT_TRUE(brief->Is(BriefFlag::Interested) && brief->Data().Keywords.Exists("sea") && brief->Data().UpdatedAt);
}

TEST_F(BriefSyncTest, NoBriefIsDeletedAfterABadAnswerOrWhileTheAccountsRolesAreUnknown) {
    Sync({MakeBrief("a")});
    auto answers = BadAnswers();
    answers.push_back(AgencyAnswer::Json(R"({"briefsById":null})"));
    answers.push_back(AgencyAnswer::Json(R"({"briefsById":{"error":{"code":7}}})"));
    for (const AgencyAnswer& badAnswer : answers) {
        agency_.SetAnswer("more-briefs/", badAnswer);
        EXPECT_FALSE(WaitForSkippingPauses(SyncBriefsAsync(MakeSyncRun())));
        EXPECT_TRUE(HasErrorInTakenHistory());
        EXPECT_EQ(GetStoredIDs(), "a") << badAnswer.body.data();
    }

    SetRoles({});
    Dbs::Admin().Change([](AdminFields& f) { f.UserDataReadOn.reset(); });
    Sync({MakeBrief("a")});
    EXPECT_EQ(GetStoredIDs(), "a");
}

} // namespace Velmora

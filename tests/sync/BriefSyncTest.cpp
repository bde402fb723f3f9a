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

    /// Makes a brief whose title is the same as its ID. Its tags say who gets it. Its content type is "stills" or
    /// "video".
    static QJsonObject MakeBrief(const QString& id, const QStringList& tags = {},
                                 const QString& contentType = "stills") {
        QJsonObject flags;
        for (const QString& tag : tags)
            flags[tag] = true;
        return {{"id", id},
                {"title", id},
                {"tags", flags},
                {"contentTypes", QJsonArray{contentType}},
                {"backgroundImageUrl", "picture"}};
    }

    /// Syncs while the agency has these briefs.
    bool Sync(const QList<QJsonObject>& briefs) {
        QJsonObject byID;
        for (const QJsonObject& brief : briefs)
            byID[brief["id"].toString()] = brief;
        agency_.SetAnswer("more-briefs/", MakeJsonAnswer({{"briefsById", byID}}));
        return WaitForSkippingPauses(SyncBriefsAsync(MakeSyncRun()));
    }

    static std::shared_ptr<Brief> FindBrief(const QString& id) { return Dbs::Briefs().GetForKRTID(id); }

    /// Four kinds of accounts. Lumbre and Quarrin are sites of the agency, and each account belongs to one of them.
    static constexpr char QuarrinPhotographer[] = "Quarrin photographer", LumbrePhotographer[] = "Lumbre photographer",
                          ExclusivePhotographer[] = "photographer who sells only through Lumbre",
                          LumbreFilmmaker[] = "Lumbre filmmaker";

    /// Syncs with each of the four accounts while the agency has only this brief. Returns the accounts that get it.
    QStringList FindAccountsThatGet(const QJsonObject& brief) {
        const struct {
            const char* name;
            QStringView domain;
            QString roles;
        } accounts[] = {
            {QuarrinPhotographer, Literals::QuarrinDomain, "quarrin_photo"},
            {LumbrePhotographer, Literals::LumbreDomain, "lumbre_photo"},
            {ExclusivePhotographer, Literals::LumbreDomain, "lumbre_photo lumbre_exclusive_photo"},
            {LumbreFilmmaker, Literals::LumbreDomain, "lumbre_video"},
        };

        QStringList found;
        for (const auto& [name, domain, roles] : accounts) {
            SetDomain(domain);
            SetRoles(roles);
            EXPECT_TRUE(Sync({brief})) << name;
            if (FindBrief(brief["id"].toString()))
                found << name;
        }
        return found;
    }
};

} // namespace

TEST_F(BriefSyncTest, ABriefIsOnlyForAccountsThatMayUploadItsTypeOfMedia) {
    const QStringList noTags;
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("beaches", noTags, "stills")),
              QStringList({QuarrinPhotographer, LumbrePhotographer, ExclusivePhotographer}));
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("beaches", noTags, "video")), QStringList{LumbreFilmmaker});
}

TEST_F(BriefSyncTest, ABriefCanBeOnlyForTheAccountsOfOneSite) {
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("beaches", {"quarrinOnly"})), QStringList{QuarrinPhotographer});
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("beaches", {"lumbreOnly"})),
              QStringList({LumbrePhotographer, ExclusivePhotographer}));
}

TEST_F(BriefSyncTest, ABriefCanDependOnWhetherALumbrePhotographerSellsElsewhereToo) {
    // Some briefs are only for photographers who sell exclusively through one site, or only for the others. This
    // restriction counts for accounts of Lumbre. Those of Quarrin get all these briefs.
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("beaches", {"exclusiveLumbre"})),
              QStringList({QuarrinPhotographer, ExclusivePhotographer}));
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("beaches", {"nonExclusiveLumbre"})),
              QStringList({QuarrinPhotographer, LumbrePhotographer}));
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("beaches", {"exclusiveQuarrin"})), QStringList{QuarrinPhotographer});
}

TEST_F(BriefSyncTest, ABriefThatIsOnlyForPhonesIsNotAdded) {
    const QStringList nobody;
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("beaches", {"mobile"})), nobody);
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("beaches", {"mobile", "desktop"})),
              QStringList({QuarrinPhotographer, LumbrePhotographer, ExclusivePhotographer}));
}

TEST_F(BriefSyncTest, ABriefForAThirdSiteOfTheAgencyIsNotAdded) {
    // Fernick is another site of the agency. Only the titles of its briefs say so.
    const QStringList nobody;
    EXPECT_EQ(FindAccountsThatGet(MakeBrief("FERNICK")), nobody);
}

TEST_F(BriefSyncTest, BriefsThatTheAgencyNoLongerListsAreDeleted) {
    EXPECT_TRUE(Sync({MakeBrief("beaches"), MakeBrief("forests")}));
    EXPECT_EQ(Dbs::Briefs().Count(), 2);
    EXPECT_TRUE(Sync({}));
    EXPECT_EQ(Dbs::Briefs().Count(), 0);
}

TEST_F(BriefSyncTest, AnUnchangedBriefOnlyGetsTheAddressOfItsPictureAgain) {
    Sync({MakeBrief("beaches")});
    const auto brief = FindBrief("beaches");
    // The program doesn't save this address, so it is missing after a restart.
    brief->Change([](BriefFields& f) { f.ThumbUrl.clear(); });

    Sync({MakeBrief("beaches")});
    EXPECT_EQ(brief->Data().ThumbUrl, "picture");
    EXPECT_EQ(GetNewHistory().back(), "Briefs: 0 added, 0 updated, 0 removed | OK");
    EXPECT_FALSE(brief->Data().UpdatedAt) << "the brief is marked as updated";
}

TEST_F(BriefSyncTest, AChangedBriefIsUpdatedAndStaysMarkedAsInteresting) {
    QJsonObject beaches = MakeBrief("beaches");
    Sync({beaches, MakeBrief("withdrawn")});
    const auto brief = FindBrief("beaches");
    brief->SetInterestedAndNotify(true);

    beaches["freewords"] = QJsonArray{"Sea"};
    Sync({beaches, MakeBrief("new")});
    EXPECT_EQ(GetNewHistory().back(), "Briefs: 1 added, 1 updated, 1 removed | OK");
    EXPECT_TRUE(brief->Data().Keywords.Exists("sea"));
    EXPECT_TRUE(brief->Data().UpdatedAt) << "the brief isn't marked as updated";
    EXPECT_TRUE(brief->Is(BriefFlag::Interested)) << "the sync removed the user's mark";
}

TEST_F(BriefSyncTest, AFailedRequestDeletesNoBrief) {
    Sync({MakeBrief("beaches")});
    auto badAnswers = MakeBadAnswers();
    badAnswers.push_back({"the list is null", AgencyAnswer::Json(R"({"briefsById":null})")});
    badAnswers.push_back(
        {"an error is in the place of the list", AgencyAnswer::Json(R"({"briefsById":{"error":{"code":7}}})")});
    for (const auto& [label, badAnswer] : badAnswers) {
        SCOPED_TRACE(label);
        agency_.SetAnswer("more-briefs/", badAnswer);
        EXPECT_FALSE(WaitForSkippingPauses(SyncBriefsAsync(MakeSyncRun())));
        EXPECT_TRUE(HasNewErrorInHistory());
        EXPECT_TRUE(FindBrief("beaches"));
    }
}

TEST_F(BriefSyncTest, NoBriefIsDeletedWhileTheAccountsRolesAreUnknown) {
    Sync({MakeBrief("beaches")});
    // Without roles, it looks as if the account may answer no brief.
    SetRoles({});
    Dbs::Admin().Change([](AdminFields& f) { f.UserDataReadOn.reset(); });
    Sync({MakeBrief("beaches")});
    EXPECT_TRUE(FindBrief("beaches"));
}

} // namespace Velmora

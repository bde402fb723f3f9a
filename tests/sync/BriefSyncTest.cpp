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
};

} // namespace

TEST_F(BriefSyncTest, AnAccountGetsOnlyTheBriefsThatItMayAnswer) {
    struct Account {
        QString name;
        QStringView domain;
        QString roles;
    };

    const Account quarrinPhotographer{"a Quarrin photographer", Literals::QuarrinDomain, "quarrin_photo"};
    const Account lumbrePhotographer{"a Lumbre photographer", Literals::LumbreDomain, "lumbre_photo"};
    const Account exclusivePhotographer{"a photographer who sells only through Lumbre", Literals::LumbreDomain,
                                        "lumbre_photo lumbre_exclusive_photo"};
    const Account lumbreFilmmaker{"a Lumbre filmmaker", Literals::LumbreDomain, "lumbre_video"};
    const QStringList allPhotographers = {quarrinPhotographer.name, lumbrePhotographer.name,
                                          exclusivePhotographer.name};

    const struct {
        QString brief;
        QStringList tags = {};
        QString contentType = "stills";
        QStringList expectedAccounts;
    } cases[] = {
        {.brief = "for all photographers", .expectedAccounts = allPhotographers},
        {.brief = "for videos", .contentType = "video", .expectedAccounts = {lumbreFilmmaker.name}},
        {.brief = "in this program and on phones", .tags = {"desktop", "mobile"}, .expectedAccounts = allPhotographers},
        {.brief = "only on phones", .tags = {"mobile"}, .expectedAccounts = {}},
        {.brief = "only for Quarrin", .tags = {"quarrinOnly"}, .expectedAccounts = {quarrinPhotographer.name}},
        {.brief = "only for Lumbre",
         .tags = {"lumbreOnly"},
         .expectedAccounts = {lumbrePhotographer.name, exclusivePhotographer.name}},
        // Quarrin photographers also get the briefs for exclusive work, and those that exclude it.
        {.brief = "exclusive to Quarrin", .tags = {"exclusiveQuarrin"}, .expectedAccounts = {quarrinPhotographer.name}},
        {.brief = "exclusive to Lumbre",
         .tags = {"exclusiveLumbre"},
         .expectedAccounts = {quarrinPhotographer.name, exclusivePhotographer.name}},
        {.brief = "not exclusive to Lumbre",
         .tags = {"nonExclusiveLumbre"},
         .expectedAccounts = {quarrinPhotographer.name, lumbrePhotographer.name}},
        // This title says that the brief is for another site of the agency.
        {.brief = "FERNICK", .expectedAccounts = {}},
    };

    QList<QJsonObject> briefs;
    for (const auto& test : cases)
        briefs << MakeBrief(test.brief, test.tags, test.contentType);
    for (const Account& account : {quarrinPhotographer, exclusivePhotographer, lumbrePhotographer, lumbreFilmmaker}) {
        SetDomain(account.domain);
        SetRoles(account.roles);
        EXPECT_TRUE(Sync(briefs));
        for (const auto& test : cases)
            EXPECT_EQ(FindBrief(test.brief) != nullptr, test.expectedAccounts.contains(account.name))
                << "the brief " << test.brief.toStdString() << " for " << account.name.toStdString();
    }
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

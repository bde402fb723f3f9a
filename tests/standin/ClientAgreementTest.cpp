#include "StandIn/portal/Portal.h"
#include "catalogue/Asset.h"
#include "catalogue/Refs.h"
#include "portal/KRTCmd.h"
#include "submission/Batches.h"
#include "support/SignedIn.h"
#include "support/TestWorld.h"

namespace Velmora {
namespace {

struct Kind {
    AgencySite site;
    BatchType type;
};

class StandInAndClient : public TestWorld, public testing::WithParamInterface<Kind> {
protected:
    ~StandInAndClient() override { WaitForPoolWork(); }

    AgencyServer agency_;
};

// The two were written apart. What the one demands of a kind of asset, the other must ask of its user or fill in.
TEST_P(StandInAndClient, ThePortalAcceptsTheFieldsThatTheProgramRequires) {
    agency_.RedirectClients();
    Env::Init(Env::Current().AccountDirName);
    WaitFor(Dbs::UnpersistFromFileAsync());
    SignIn(agency_, GetParam().site);
    auto batch = std::make_shared<Batch>();
    batch->Change([](BatchFields& f) {
        f.Name = "Coast";
        f.Type = GetParam().type;
    });
    const auto created = WaitFor(KRTCmd::CreateSubmissionBatchAsync(*batch, {}));
    batch->Change([&](BatchFields& f) { f.KRTID = created.id; });
    Dbs::Batches().AddOrUpdate(batch);

    Asset asset(*batch);
    asset.SetFileOrigPath("/photos/灯台");
    asset.SetFieldDefaults();
    asset.SetNeedsFullWrite(true);
    asset.SetTitle("Lighthouse");
    asset.SetDescription("At dusk");
    asset.SetShootCountry(Refs::UnitedStates());
    asset.SetShootDate(DateTime(2020, 3, 5));
    for (const FieldDef field : {FieldDef::FrameRate, FieldDef::MediaFormat, FieldDef::FrameComposition,
                                 FieldDef::Source, FieldDef::RiskCategory, FieldDef::ShotSpeed, FieldDef::Rank})
        asset.SetField(field, 1);
    asset.SetKRTID(WaitFor(KRTCmd::CreateContributionAsync(asset, "ireland", {})).contribution_id);
    agency_.GetService<Portal>()->Contribution(asset.KRTID()).hasFile = true;
    const auto told = WaitFor(KRTCmd::UpdateContributionMetadataAsync(asset, {{{"62184", "red", true}}}, {}));
    EXPECT_EQ(told.submittable, true);
    EXPECT_EQ(asset.ErrorCount(), 1) << "only its keywords: " << asset.ErrorStringHtml().toStdString();

    Asset back(*batch);
    told.ReadAssetFromKRT(back);
    EXPECT_EQ(back.ShootDate(), asset.ShootDate());
    EXPECT_EQ(back.ShootCountry(), asset.ShootCountry());
    EXPECT_EQ(back.CreditLine(), asset.CreditLine());
    for (const AppEvent event : Events())
        EXPECT_GE(int(event), 4000) << "a failure was reported";
}

using enum AgencySite;

INSTANTIATE_TEST_SUITE_P(EveryKind, StandInAndClient,
                         testing::Values(Kind{Lumbre, BatchType::Photo}, Kind{Lumbre, BatchType::EditorialPhoto},
                                         Kind{Lumbre, BatchType::Illustration}, Kind{Lumbre, BatchType::Video},
                                         Kind{Quarrin, BatchType::Photo}, Kind{Quarrin, BatchType::EditorialPhoto},
                                         Kind{Quarrin, BatchType::Video}, Kind{Quarrin, BatchType::EditorialVideo}));

} // namespace
} // namespace Velmora

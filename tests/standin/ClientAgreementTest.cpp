#include "StandIn/portal/SimulatedPortal.h"
#include "catalogue/Asset.h"
#include "catalogue/Refs.h"
#include "portal/KRTCmd.h"
#include "submission/Batches.h"
#include "support/SignedIn.h"
#include "support/TestWorld.h"

namespace Velmora {
namespace {

struct AssetKind {
    AgencySite site;
    BatchType type;
};

class StandInAndClient : public TestWorld, public testing::WithParamInterface<AssetKind> {
protected:
    // The body of a destructor runs before the members are destroyed, so work that is still in the
    // pool can finish while agency_ exists.
    ~StandInAndClient() override { WaitForPoolWork(); }

    AgencyServer agency_;
};

TEST_P(StandInAndClient, ThePortalAcceptsTheFieldsThatTheProgramRequires) {
    // The stand-in and the program have separate rules for required fields. They must agree: otherwise the program
    // would submit assets that the portal rejects. This test runs for each kind of assets on both sites.
    agency_.RedirectProgramHere();
    Env::Init(Env::Current().AccountDirName);
    WaitFor(Dbs::UnpersistFromFileAsync());
    SignIn(agency_, GetParam().site);
    auto batch = std::make_shared<Batch>();
    batch->Change([](BatchFields& f) {
        f.Name = "Coast";
        f.Type = GetParam().type;
    });
    const auto created = WaitFor(KRTCmd::CreateSubmissionBatchAsync(*batch, {}));
    // The portal assigns the batch's ID, so the program's batch gets it only after the request.
    // The contribution is created afterwards.
    batch->Change([&](BatchFields& f) { f.KRTID = created.id; });
    Dbs::Batches().AddOrUpdate(batch);

    // Fill in exactly the fields that the program requires, except for the keywords.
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
    // No file is uploaded here. The test sets the flag directly in the portal, because the check
    // concerns only the fields.
    agency_.GetService<SimulatedPortal>()->Contribution(asset.KRTID()).hasFile = true;
    // The keyword goes only into the request, not into the asset. So the portal has everything and
    // calls the contribution submittable, while the asset still counts one error, the missing
    // keywords.
    const auto answer = WaitFor(KRTCmd::UpdateContributionMetadataAsync(asset, {{{"62184", "red", true}}}, {}));
    EXPECT_EQ(answer.submittable, true) << "the portal requires more fields";
    EXPECT_EQ(asset.ErrorCount(), 1) << "only the keywords should be missing: "
                                     << asset.ErrorStringHtml().toStdString();

    // The portal's answer must contain the same values.
    Asset received(*batch);
    answer.ReadAssetFromKRT(received);
    EXPECT_EQ(received.ShootDate(), asset.ShootDate());
    EXPECT_EQ(received.ShootCountry(), asset.ShootCountry());
    EXPECT_EQ(received.CreditLine(), asset.CreditLine());
    constexpr int FirstInformation = 4000;
    for (const AppEvent event : Events())
        EXPECT_GE(int(event), FirstInformation) << "the program reported a failure";
}

using enum AgencySite;

INSTANTIATE_TEST_SUITE_P(
    EveryKind, StandInAndClient,
    testing::Values(AssetKind{Lumbre, BatchType::Photo}, AssetKind{Lumbre, BatchType::EditorialPhoto},
                    AssetKind{Lumbre, BatchType::Illustration}, AssetKind{Lumbre, BatchType::Video},
                    AssetKind{Quarrin, BatchType::Photo}, AssetKind{Quarrin, BatchType::EditorialPhoto},
                    AssetKind{Quarrin, BatchType::Video}, AssetKind{Quarrin, BatchType::EditorialVideo}));

} // namespace
} // namespace Velmora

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

/// Tests whether the program and the stand-in, which simulates the agency's portal, have the same rules.
class ProgramAndSimulatedPortalTest : public TestWorld, public testing::WithParamInterface<AssetKind> {
protected:
    /// Loads an empty catalogue, and signs in at the site of the test's parameter.
    ProgramAndSimulatedPortalTest() {
        agency_.RedirectProgramHere();
        Env::Init(Env::Current().AccountDirName);
        WaitFor(Dbs::UnpersistFromFileAsync());
        SignIn(agency_, GetParam().site);
    }

    ~ProgramAndSimulatedPortalTest() override { WaitForPoolWork(); }

    /// Creates a batch of this type on the portal, and adds it to the catalogue.
    static std::shared_ptr<Batch> CreateBatch(BatchType type) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Name = "Coast";
            f.Type = type;
        });
        const auto created = WaitFor(KRTCmd::CreateSubmissionBatchAsync(*batch, {}));
        batch->Change([&](BatchFields& f) { f.KRTID = created.id; });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    /// Creates a contribution, the portal's record of this asset. Its file counts as uploaded.
    void CreateContributionWithFile(Asset& asset) {
        const QString uploadBucket = "ireland";
        asset.SetKRTID(WaitFor(KRTCmd::CreateContributionAsync(asset, uploadBucket, {})).contribution_id);
        agency_.GetService<SimulatedPortal>()->Contribution(asset.KRTID()).hasFile = true;
    }

    /// Returns an asset with exactly the fields that the program requires, except for the keywords.
    Asset MakeAssetWithRequiredFields() {
        Asset asset(*CreateBatch(GetParam().type));
        asset.SetFileOrigPath("/photos/灯台");
        asset.SetFieldDefaults();
        asset.SetTitle("Lighthouse");
        asset.SetDescription("At dusk");
        asset.SetShootCountry(Refs::UnitedStates());
        asset.SetShootDate(DateTime(2020, 3, 5));
        // Only some types of asset have these fields. For each of them, 1 is a valid value.
        for (const FieldDef field : {FieldDef::FrameRate, FieldDef::MediaFormat, FieldDef::FrameComposition,
                                     FieldDef::Source, FieldDef::RiskCategory, FieldDef::ShotSpeed, FieldDef::Rank})
            asset.SetField(field, 1);
        return asset;
    }

    /// Creates a contribution, the portal's record of this asset, and sends all fields and a keyword to the portal. The
    /// asset itself gets no keyword. Returns the portal's answer.
    KRT_Contribution SendWithKeyword(Asset& asset) {
        CreateContributionWithFile(asset);
        asset.SetNeedsFullWrite(true);
        const KRT_SubmissionTermUpdate keyword{.term_id = "62184", .term = "red", .valid = true};
        return WaitFor(KRTCmd::UpdateContributionMetadataAsync(asset, std::vector{keyword}, {}));
    }

    SimulatedAgency agency_;
};

TEST_P(ProgramAndSimulatedPortalTest, ThePortalAcceptsTheFieldsThatTheProgramRequires) {
    // The simulated portal and the program have separate rules for required fields. They must agree: otherwise the
    // program would submit assets that the portal rejects. This test runs for each kind of assets on both sites.
    Asset asset = MakeAssetWithRequiredFields();
    EXPECT_EQ(SendWithKeyword(asset).submittable, true) << "the portal requires more fields";
    // The keyword was only sent. So the asset itself still has one error: it lacks keywords.
    EXPECT_EQ(asset.ErrorCount(), 1) << "the program requires more fields: " << asset.ErrorStringHtml().toStdString();
}

TEST_P(ProgramAndSimulatedPortalTest, ThePortalReturnsTheValuesThatTheProgramHasSent) {
    // This test runs for each kind of assets on both sites.
    Asset sent = MakeAssetWithRequiredFields();
    Asset received(*sent.Batch());
    SendWithKeyword(sent).ReadAssetFromKRT(received);
    EXPECT_EQ(received.ShootDate(), sent.ShootDate());
    EXPECT_EQ(received.ShootCountry(), sent.ShootCountry());
    EXPECT_EQ(received.CreditLine(), sent.CreditLine());
    // The program reports failures as events with lower numbers than other events.
    constexpr int MinNumberOfOtherEvents = 4000;
    for (const AppEvent event : Events())
        EXPECT_GE(int(event), MinNumberOfOtherEvents) << "the program reported a failure";
}

using enum AgencySite;

INSTANTIATE_TEST_SUITE_P(
    EveryKind, ProgramAndSimulatedPortalTest,
    testing::Values(AssetKind{Lumbre, BatchType::Photo}, AssetKind{Lumbre, BatchType::EditorialPhoto},
                    AssetKind{Lumbre, BatchType::Illustration}, AssetKind{Lumbre, BatchType::Video},
                    AssetKind{Quarrin, BatchType::Photo}, AssetKind{Quarrin, BatchType::EditorialPhoto},
                    AssetKind{Quarrin, BatchType::Video}, AssetKind{Quarrin, BatchType::EditorialVideo}));

} // namespace
} // namespace Velmora

#include "catalogue/CatalogueTest.h"
#include "support/SampleCatalogue.h"

namespace Velmora {

namespace {

using LargeCatalogueTest = CatalogueTest;

TEST_F(LargeCatalogueTest, IsTheSameAfterARestart) {
    constexpr int AssetsPerBatch = 100;
    SampleCatalogue({.assets = 2000}).Fill();
    const auto before = Dbs::Assets().Values();
    Restart();
    ASSERT_EQ(Dbs::Assets().Count(), before.Count());
    before.ForEach([](const auto& fields) { EXPECT_EQ(Dbs::Assets()[fields->ID]->Data(), *fields); });
    for (const auto& batch : Dbs::Batches())
        EXPECT_EQ(batch->AssetIDs().size(), AssetsPerBatch);
}

} // namespace

} // namespace Velmora

/*
 * Stores 2000 assets, restarts, and compares the loaded catalogue with a list of the assets taken
 * before.
 */
#include "catalogue/CatalogueTest.h"
#include "support/SampleCatalogue.h"

namespace Velmora {

namespace {

using LargeCatalogueTest = CatalogueTest;

TEST_F(LargeCatalogueTest, ACatalogueOf2000AssetsIsTheSameAfterARestart) {
    SampleCatalogue({.assets = 2000}).Fill();
    const auto before = Dbs::Assets().Values();
    Restart();
    // The loop below only visits assets from before, so only this count reveals extra ones.
    ASSERT_EQ(Dbs::Assets().Count(), before.Count());
    before.ForEach([](const auto& asset) { EXPECT_EQ(Dbs::Assets()[asset->ID]->Data(), *asset); });
    constexpr int AssetsInEachBatch = 100;
    for (const auto& batch : Dbs::Batches())
        EXPECT_EQ(batch->AssetIDs().size(), AssetsInEachBatch);
}

} // namespace

} // namespace Velmora

#include "catalogue/AssetDigest.h"

#include "catalogue/CatalogueTest.h"
#include "catalogue/Refs.h"
#include "submission/Releases.h"

namespace Velmora {

namespace {

class AssetDigestTest : public CatalogueTest {
protected:
    /// Adds one asset for each title.
    AssetDigest::AssetList Add(const QStringList& titles, AssetStatus status = AssetStatus::New) {
        AssetDigest::AssetList assets;
        for (const QString& title : titles)
            assets.push_back(AddAsset(batch, [&](AssetFields& f) {
                f.Title = title;
                f.Status = status;
            }));
        return assets;
    }

    const std::shared_ptr<Batch> batch = AddBatch(BatchType::Photo);
};

TEST_F(AssetDigestTest, ValuesAreSortedByFrequency) {
    DigestMulti<int> values;
    EXPECT_FALSE(values.Single() || values.Multiple());
    for (const int value : {7, 3, 3, 9, 7, 5})
        values.Add(value);
    values.AddZero(4);
    std::vector<std::pair<int, int>> valuesAndCounts;
    for (const auto& [value, count] : values.Values())
        valuesAndCounts.emplace_back(value, count);
    EXPECT_EQ(valuesAndCounts, (std::vector<std::pair<int, int>>{{7, 2}, {3, 2}, {9, 1}, {5, 1}, {4, 0}}));
    values.Add(3);
    EXPECT_EQ(values.Values().front().value, 3);
}

TEST_F(AssetDigestTest, ShowsAValueOnlyIfAllEditableAssetsHaveIt) {
    auto assets = Add({"A", "B", "A"});
    assets[0]->SetShootDate(DateTime(2020, 5, 1, 9));
    assets[1]->SetShootDate(DateTime(2020, 5, 1, 17));
    assets[2]->SetShootDate(DateTime(2020, 5, 1));
    const auto sold = Add({"C"}, AssetStatus::Active);
    assets.push_back(sold[0]);
    for (const auto& asset : assets) {
        asset->SetCity("Oslo");
        asset->SetShootCountry(Refs::UnitedStates());
    }
    const AssetDigest digest(assets);
    EXPECT_EQ(digest.EditableAssetCount(), 3);
    EXPECT_EQ(digest.IgnoredAsset(), sold[0]);
    EXPECT_EQ(digest.TypeCount(AssetType::Photo), 3);

    const auto& titles = digest.Field<QString>(FieldDef::Title);
    EXPECT_TRUE(titles.Multiple());
    EXPECT_EQ(titles.Values().front().value, "A");
    EXPECT_EQ(digest.Field<const Country*>(FieldDef::ShootCountry).Value(), Refs::UnitedStates());
    EXPECT_TRUE(digest.Field<DateTime>(FieldDef::CreatedDate).Multiple()) << "one asset has no date";
    EXPECT_EQ(AssetDigest({assets[0], assets[1]}).Field<DateTime>(FieldDef::CameraShotDate).DateValue(),
              DateTime(2020, 5, 1));
    EXPECT_EQ(AssetDigest(sold).Field<DateTime>(FieldDef::CameraShotDate).DateValue(), std::nullopt);

    EXPECT_FALSE(digest.Field<QString>(FieldDef::City).Single()) << "Lumbre has no field for the city";
    SetDomain("quarrin.example");
    EXPECT_EQ(AssetDigest(assets).Field<QString>(FieldDef::City).Value(), "Oslo");

    EXPECT_EQ(digest.Field<bool>(FieldDef::TPlusNominated).State(), false);
    assets[1]->SetTPlusNominated(true);
    EXPECT_EQ(AssetDigest(assets).Field<bool>(FieldDef::TPlusNominated).State(), std::nullopt);
}

TEST_F(AssetDigestTest, CountsHowManyAssetsHaveEachError) {
    const AssetDigest digest(Add({"x", "", "y"}));
    const auto missing = [](const Asset& asset) { return asset.Title().isEmpty() ? QString("missing") : QString(); };
    EXPECT_EQ(digest.GetFieldErrors(missing), "2 Assets: OK\n1 Asset: missing");
    EXPECT_EQ(digest.GetFieldErrors([](const Asset&) { return QString(); }), "");
    EXPECT_EQ(AssetDigest().GetFieldErrors(missing), "");
}

TEST_F(AssetDigestTest, CountsTermsAndKeywordsOfTheSelection) {
    constexpr qint32 Term = 5, Candidate = -1;
    const auto assets = Add({"", "Harbour"});
    assets[0]->Change([](AssetFields& f) {
        f.TermRefs.IDs = {Term, Candidate};
        f.Keywords.Edit().Texts = {"gull"};
    });
    assets[1]->Change([](AssetFields& f) { f.TermRefs.IDs = {Term}; });
    const AssetDigest digest(assets);
    EXPECT_EQ(digest.Terms().Values().front().value, Term);
    EXPECT_EQ(digest.Terms().Values().front().count, 2) << "a term that the vocabulary lacks wasn't counted";
    EXPECT_EQ(digest.Keywords().Value(), "gull");
    EXPECT_EQ(digest.EditableAssetsWithTerm(Candidate), AssetDigest::AssetList{assets[0]});
    EXPECT_EQ(digest.EditableAssetsWithTag("gull"), AssetDigest::AssetList{assets[0]});
    EXPECT_EQ(digest.TitleForTextualSuggestions(), "Harbour");
    // First the terms of all assets, then those of some, then those of none. Candidates follow each group.
    int order = 0;
    for (const int assetCount : {2, 1, 0})
        for (const qint32 id : {Term, Candidate})
            EXPECT_EQ(digest.GetTermSortOrder(id, assetCount), order++);
}

TEST_F(AssetDigestTest, AReleaseIsTickedWhenAllEditableAssetsHaveIt) {
    const auto release = std::make_shared<Release>();
    release->Change([](ReleaseFields& f) { f.Type = ReleaseType::Model; });
    const QUuid id = Dbs::Releases().AddOrUpdate(release)->ID();
    const auto unselected = Add({"c"})[0];
    const auto first = Add({"a"})[0], second = Add({"b"})[0], sold = Add({"sold"}, AssetStatus::Active)[0];
    const AssetDigest::AssetList selected{first, second, sold};
    const auto isTicked = [&] { return AssetDigest(selected).GetReleaseSelection(id); };
    const auto linkTo = [&](const std::shared_ptr<Asset>& asset) {
        asset->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(id); });
    };
    const auto makeOnPool = [&] { return WaitFor(AssetDigest::CreateAsync(selected, false, false)); };
    EXPECT_EQ(isTicked(), false);
    linkTo(unselected);
    EXPECT_TRUE(AssetDigest(selected).ReleaseIsInBatch(id));
    EXPECT_TRUE(makeOnPool()->ReleaseIsInBatch(id));
    linkTo(sold);
    EXPECT_EQ(isTicked(), false) << "an asset that can't be edited counts";
    linkTo(first);
    EXPECT_EQ(isTicked(), std::nullopt) << "only some of the assets have the release";
    linkTo(second);
    EXPECT_EQ(isTicked(), true);
    EXPECT_EQ(AssetDigest(selected).GetReleaseCount(id), 3);
    EXPECT_EQ(makeOnPool()->GetReleaseCount(id), 3);
    EXPECT_EQ(makeOnPool()->GetReleaseSelection(id), true);
    EXPECT_EQ(AssetDigest({sold}).GetReleaseSelection(id), true)
        << "if no asset can be edited, those that can't must count";
    EXPECT_EQ(AssetDigest(selected).GetReleaseErrorCount(), 1);
}

} // namespace

} // namespace Velmora

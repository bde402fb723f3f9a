/*
 * Checks how a selection of assets is summed up: which values its fields have in common, how often
 * terms, keywords and releases occur, and which errors there are. The tests add assets to one
 * shared batch, change them and then build a digest from a list of them. Where a test changes
 * assets between two checks, it builds a new digest for the second one. Assets on sale are left
 * out of the editable ones, but still count in some questions about releases. Several release
 * tests repeat their check with a digest made on the thread pool, which must agree with the one
 * built directly.
 */
#include "catalogue/AssetDigest.h"

#include "catalogue/CatalogueTest.h"
#include "catalogue/Refs.h"
#include "submission/Releases.h"

namespace Velmora {

namespace {

class AssetDigestTest : public CatalogueTest {
protected:
    using AssetList = AssetDigest::AssetList;

    std::shared_ptr<Asset> AddAssetWithTitle(const QString& title, AssetStatus status = AssetStatus::New) {
        return AddAsset(batch_, [&](AssetFields& f) {
            f.Title = title;
            f.Status = status;
        });
    }

    /// Adds an asset that the agency sells, so that it can't be edited any more.
    std::shared_ptr<Asset> AddAssetOnSale() { return AddAssetWithTitle("On sale", AssetStatus::Active); }

    /// Adds a release with errors: it has no name and no file.
    static QUuid AddIncompleteRelease() {
        const auto release = std::make_shared<Release>();
        release->Change([](ReleaseFields& f) { f.Type = ReleaseType::Model; });
        // Assets refer to a release by its ID, so the tests need only this and not the object.
        return Dbs::Releases().AddOrUpdate(release)->ID();
    }

    static void LinkRelease(const std::shared_ptr<Asset>& asset, const QUuid& release) {
        asset->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(release); });
    }

    /// Makes the digest on the thread pool, as the program does if the user has selected many assets.
    static std::shared_ptr<AssetDigest> MakeDigestOnPool(const AssetList& selection) {
        // WaitFor returns when the task has its result, so a test can compare this digest with one
        // from the constructor.
        return WaitFor(AssetDigest::CreateAsync(selection, false, false));
    }

private:
    // AddAssetWithTitle puts its assets here. The test of ReleaseIsInBatch relies on this, because
    // it needs two assets with the same batch.
    const std::shared_ptr<Batch> batch_ = AddBatch(BatchType::Photo);
};

TEST_F(AssetDigestTest, WithoutSelectedAssetsAFieldHasNeitherACommonValueNorSeveral) {
    // This class collects the values that a field has in the selected assets.
    const DigestMulti<int> values;
    // No value at all is a case of its own. So code that finds Single() false must not conclude
    // that there are several values.
    EXPECT_FALSE(values.Single());
    EXPECT_FALSE(values.Multiple());
}

TEST_F(AssetDigestTest, TheValueThatMostAssetsHaveComesFirst) {
    // This class collects the values that a field has in the selected assets. Each call of Add counts one asset.
    DigestMulti<int> values;
    for (const int valueOfAsset : {7, 3, 3, 9, 7, 5})
        values.Add(valueOfAsset);
    // This value is listed, too, although no asset has it.
    values.AddZero(4);
    std::vector<std::pair<int, int>> valuesAndCounts;
    for (const auto& [value, count] : values.Values())
        valuesAndCounts.emplace_back(value, count);
    // Values with the same count keep the order in which they were first added: 7 comes before 3
    // with two assets each, and 9 before 5 with one each. The value from AddZero has the count 0
    // and comes last.
    EXPECT_EQ(valuesAndCounts, (std::vector<std::pair<int, int>>{{7, 2}, {3, 2}, {9, 1}, {5, 1}, {4, 0}}));

    // Now 3 has three assets and 7 has two, so 3 must move to the front. Values() was already
    // called above, so an order kept from that call would be out of date.
    values.Add(3);
    EXPECT_EQ(values.Values().front().value, 3) << "the values weren't sorted again after another asset was added";
}

TEST_F(AssetDigestTest, AssetsOnSaleAreNotCountedAmongThoseThatCanBeEdited) {
    const auto onSale = AddAssetOnSale();
    const AssetDigest digest({AddAssetWithTitle("A"), AddAssetWithTitle("B"), AddAssetWithTitle("C"), onSale});
    // Four assets are selected. The one on sale is missing from both counts and is reported by
    // IgnoredAsset() instead.
    EXPECT_EQ(digest.EditableAssetCount(), 3);
    EXPECT_EQ(digest.TypeCount(AssetType::Photo), 3);
    EXPECT_EQ(digest.IgnoredAsset(), onSale);
}

TEST_F(AssetDigestTest, IfTheSelectedAssetsHaveDifferentTitlesTheMostFrequentOneComesFirst) {
    // "B" is first in the selection but occurs only once. So "A" can come first only because of
    // its count of 2.
    const AssetDigest digest({AddAssetWithTitle("B"), AddAssetWithTitle("A"), AddAssetWithTitle("A")});
    const auto& titles = digest.Field<QString>(FieldDef::Title);
    EXPECT_TRUE(titles.Multiple());
    EXPECT_EQ(titles.Values().front().value, "A");
}

TEST_F(AssetDigestTest, ACountryThatAllSelectedAssetsHaveIsTheirCommonValue) {
    const AssetList selection = {AddAssetWithTitle("A"), AddAssetWithTitle("B"), AddAssetOnSale()};
    for (const auto& asset : selection)
        asset->SetShootCountry(Refs::UnitedStates());
    // The field holds pointers, so this compares addresses. It needs Refs::UnitedStates() to
    // return the same object on each call.
    EXPECT_EQ(AssetDigest(selection).Field<const Country*>(FieldDef::ShootCountry).Value(), Refs::UnitedStates());
}

TEST_F(AssetDigestTest, AssetsOfTheSameDayHaveACommonDate) {
    const auto morning = AddAssetWithTitle("A"), evening = AddAssetWithTitle("B"), undated = AddAssetWithTitle("C");
    morning->SetShootDate(DateTime(2020, 5, 1, 9));
    evening->SetShootDate(DateTime(2020, 5, 1, 17));
    const auto getDates = [](const AssetList& selection) {
        return AssetDigest(selection).Field<DateTime>(FieldDef::CameraShotDate);
    };
    // The hours 9 and 17 are dropped, so both assets count as having the same value, the day
    // itself.
    EXPECT_EQ(getDates({morning, evening}).DateValue(), DateTime(2020, 5, 1));
    // A missing date counts as a value that differs from the day of the other two. If it is the
    // only value, as in the next check, there is no date to return.
    EXPECT_TRUE(getDates({morning, evening, undated}).Multiple()) << "the asset without a date was ignored";
    EXPECT_EQ(getDates({undated}).DateValue(), std::nullopt);
}

TEST_F(AssetDigestTest, TheDateOfCreationIsTheDateOfThePhoto) {
    // The portal has several dates for an asset, and the program only one.
    const auto asset = AddAssetWithTitle("A");
    asset->SetShootDate(DateTime(2020, 5, 1));
    // Only the shoot date was set, yet it is found under CreatedDate. The test before this one
    // reads the shoot date under CameraShotDate, so both fields lead to the same date.
    EXPECT_EQ(AssetDigest({asset}).Field<DateTime>(FieldDef::CreatedDate).DateValue(), DateTime(2020, 5, 1));
}

TEST_F(AssetDigestTest, OnlyAccountsOfTheSiteQuarrinHaveTheFieldCity) {
    const auto asset = AddAssetWithTitle("A");
    asset->SetCity("Oslo");
    SetDomain("lumbre.example");
    // The asset has its city already, and only the domain changes between the two digests. So a
    // missing value here comes from the site and not from the asset.
    EXPECT_FALSE(AssetDigest({asset}).Field<QString>(FieldDef::City).Single());
    SetDomain("quarrin.example");
    EXPECT_EQ(AssetDigest({asset}).Field<QString>(FieldDef::City).Value(), "Oslo");
}

TEST_F(AssetDigestTest, ACheckBoxHasNoStateIfItsFieldIsOnInOnlySomeAssets) {
    // Users can nominate assets for the agency's premium collection, Tallisk Plus.
    const auto first = AddAssetWithTitle("A"), second = AddAssetWithTitle("B");
    const auto isNominated = [&] { return AssetDigest({first, second}).Field<bool>(FieldDef::TPlusNominated).State(); };
    // An empty optional isn't equal to false, so this check would also fail if the state were
    // undecided.
    EXPECT_EQ(isNominated(), false);
    second->SetTPlusNominated(true);
    EXPECT_EQ(isNominated(), std::nullopt);
}

TEST_F(AssetDigestTest, TellsHowManyAssetsHaveAnError) {
    const AssetDigest digest({AddAssetWithTitle("Sea"), AddAssetWithTitle(""), AddAssetWithTitle("Sand")});
    const auto getTitleError = [](const Asset& asset) { return asset.Title().isEmpty() ? "no title" : QString(); };
    // The function returns an error text for an asset, or an empty one if it is OK. Equal results
    // are counted together, one line for each: "Sea" and "Sand" give "2 Assets: OK", and the empty
    // title gives "1 Asset: no title".
    EXPECT_EQ(digest.GetFieldErrors(getTitleError), "2 Assets: OK\n1 Asset: no title");
    const auto getNoError = [](const Asset&) { return QString(); };
    EXPECT_EQ(digest.GetFieldErrors(getNoError), "") << "there must be no text if all assets are OK";
    EXPECT_EQ(AssetDigest().GetFieldErrors(getTitleError), "") << "there must be no text without any asset";
}

TEST_F(AssetDigestTest, CountsHowManyAssetsHaveEachTermAndKeyword) {
    // Keywords in the agency's vocabulary are terms. Others are stored as texts.
    constexpr qint32 SeaTerm = 5, HarbourTerm = 6;
    const auto first = AddAssetWithTitle("A"), second = AddAssetWithTitle("B");
    first->Change([](AssetFields& f) {
        // The less frequent term is put first on purpose. Sorted by count, SeaTerm with two assets
        // must still come before HarbourTerm with one.
        f.TermRefs.IDs = {HarbourTerm, SeaTerm};
        f.Keywords.Edit().Texts = {"gull"};
    });
    second->Change([](AssetFields& f) { f.TermRefs.IDs = {SeaTerm}; });
    const AssetDigest digest({first, second});
    const auto& mostFrequent = digest.Terms().Values().front();
    EXPECT_EQ(mostFrequent.value, SeaTerm);
    EXPECT_EQ(mostFrequent.count, 2) << "a term was ignored because this catalogue has no vocabulary";
    // Only the first asset has a keyword, and it is still the common value. An asset without
    // keywords adds no value of its own, unlike an asset without a date.
    EXPECT_EQ(digest.Keywords().Value(), "gull");
}

TEST_F(AssetDigestTest, FindsTheAssetsWithATermOrKeyword) {
    constexpr qint32 SeaTerm = 5;
    const auto withTerm = AddAssetWithTitle("A"), withKeyword = AddAssetWithTitle("B");
    withTerm->Change([](AssetFields& f) { f.TermRefs.IDs = {SeaTerm}; });
    withKeyword->Change([](AssetFields& f) { f.Keywords.Edit().Texts = {"gull"}; });
    const AssetDigest digest({withTerm, withKeyword});
    // Terms and keyword texts are stored in different fields. Each search must find the one asset
    // that has the entry in its own field, and not the other asset.
    EXPECT_EQ(digest.EditableAssetsWithTerm(SeaTerm), AssetList{withTerm});
    EXPECT_EQ(digest.EditableAssetsWithTag("gull"), AssetList{withKeyword});
}

TEST_F(AssetDigestTest, TheAgencySuggestsKeywordsForTheFirstAssetThatHasATitle) {
    const AssetDigest digest({AddAssetWithTitle(""), AddAssetWithTitle("Harbour"), AddAssetWithTitle("Gulls")});
    // The empty title is skipped. "Harbour" and "Gulls" both occur once, so the position in the
    // selection decides.
    EXPECT_EQ(digest.TitleForTextualSuggestions(), "Harbour");
}

TEST_F(AssetDigestTest, TermsAreSortedByWhetherAllSomeOrNoAssetsHaveThem) {
    // A candidate is a keyword that the agency may add to its vocabulary. Its ID is negative.
    constexpr qint32 Term = 5, Candidate = -1;
    const AssetDigest digest({AddAssetWithTitle("A"), AddAssetWithTitle("B")});

    // The digest has two assets, so the counts 2, 1 and 0 stand for all, some and none. The assets
    // have no terms themselves, since GetTermSortOrder gets the count as an argument. Within each
    // group the term comes before the candidate, which gives the positions 0 to 5.
    const struct {
        qint32 term;
        int assetsWithTerm;
    } expectedOrder[] = {
        {.term = Term, .assetsWithTerm = 2}, {.term = Candidate, .assetsWithTerm = 2},
        {.term = Term, .assetsWithTerm = 1}, {.term = Candidate, .assetsWithTerm = 1},
        {.term = Term, .assetsWithTerm = 0}, {.term = Candidate, .assetsWithTerm = 0},
    };

    int position = 0;
    for (const auto& [term, assetsWithTerm] : expectedOrder)
        EXPECT_EQ(digest.GetTermSortOrder(term, assetsWithTerm), position++)
            << "term " << term << " of " << assetsWithTerm << " assets";
}

TEST_F(AssetDigestTest, AReleaseIsTickedWhenAllEditableAssetsHaveIt) {
    const QUuid release = AddIncompleteRelease();
    const auto first = AddAssetWithTitle("A"), second = AddAssetWithTitle("B"), onSale = AddAssetOnSale();
    // Builds a new digest on each call, so that the result includes the releases linked since the
    // last one.
    const auto isTicked = [&] { return AssetDigest({first, second, onSale}).GetReleaseSelection(release); };
    EXPECT_EQ(isTicked(), false);
    // Now one of three selected assets has the release, but none of the two editable ones. So the
    // result stays false and doesn't become std::nullopt.
    LinkRelease(onSale, release);
    EXPECT_EQ(isTicked(), false) << "an asset that can't be edited counts";
    LinkRelease(first, release);
    EXPECT_EQ(isTicked(), std::nullopt) << "only some of the assets have the release";
    LinkRelease(second, release);
    EXPECT_EQ(isTicked(), true);
    EXPECT_EQ(MakeDigestOnPool({first, second, onSale})->GetReleaseSelection(release), true);
}

TEST_F(AssetDigestTest, IfNoSelectedAssetCanBeEditedAReleaseIsTickedWhenTheyAllHaveIt) {
    const QUuid release = AddIncompleteRelease();
    const auto onSale = AddAssetOnSale();
    LinkRelease(onSale, release);
    // Without editable assets, the rule of the test above would have nothing to go by. So all
    // selected assets decide here, and the only one has the release.
    EXPECT_EQ(AssetDigest({onSale}).GetReleaseSelection(release), true);
}

TEST_F(AssetDigestTest, CountsAllSelectedAssetsWithARelease) {
    // An asset on sale can't be edited, but counts, too. If the user selects many assets, the program counts them on
    // the thread pool. The result must be the same.
    const QUuid release = AddIncompleteRelease();
    const AssetList selection = {AddAssetWithTitle("A"), AddAssetWithTitle("B"), AddAssetOnSale()};
    for (const auto& asset : selection)
        LinkRelease(asset, release);
    // Two editable assets and the one on sale make 3. This differs from GetReleaseSelection, which
    // ignores the asset on sale as long as others can be edited.
    EXPECT_EQ(AssetDigest(selection).GetReleaseCount(release), 3);
    EXPECT_EQ(MakeDigestOnPool(selection)->GetReleaseCount(release), 3);
}

TEST_F(AssetDigestTest, KnowsTheReleasesOfOtherAssetsInTheSameBatch) {
    // All assets of these tests are in the same batch.
    const QUuid release = AddIncompleteRelease();
    const auto selected = AddAssetWithTitle("A"), unselected = AddAssetWithTitle("B");
    LinkRelease(unselected, release);
    // The digest is given only the asset without the release, so it can find the release only
    // through the batch of that asset.
    EXPECT_TRUE(AssetDigest({selected}).ReleaseIsInBatch(release));
    EXPECT_TRUE(MakeDigestOnPool({selected})->ReleaseIsInBatch(release));
}

TEST_F(AssetDigestTest, CountsAReleaseWithErrorsOnceEvenIfSeveralAssetsHaveIt) {
    const QUuid release = AddIncompleteRelease();
    const auto first = AddAssetWithTitle("A"), second = AddAssetWithTitle("B");
    LinkRelease(first, release);
    LinkRelease(second, release);
    // Both assets refer to the same ID, so counting by asset would give 2.
    EXPECT_EQ(AssetDigest({first, second}).GetReleaseErrorCount(), 1);
}

} // namespace

} // namespace Velmora

#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "submission/Releases.h"
#include "support/TestWorld.h"
#include "undo/UndoAsset.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoAssetPosterTimecode.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoAssetTagTerms.h"
#include "undo/UndoHandler.h"

namespace Velmora {

namespace {

constexpr qint64 LongAgo = 630'000'000'000'000'000;

class UndoTest : public TestWorld {
protected:
    UndoTest() {
        Dbs::Admin().Change([](AdminFields& f) {
            auto& rules = f.FieldRestrictions.ByType[Asset().APIType()].Fields;
            for (const FieldDef field :
                 {FieldDef::Title, FieldDef::City, FieldDef::ShootCountry, FieldDef::SiteDestination})
                rules[field] = {};
        });
        onStatus_ = undo.StatusChanged.connect([this](const QString& text) { statusTexts << text; });
    }

    static std::shared_ptr<Asset> Add(const QString& title, AssetStatus status = AssetStatus::New) {
        const auto asset = std::make_shared<Asset>();
        asset->SetTitle(title);
        asset->SetStatus(status);
        asset->SetUpdatedAt(DateTime::FromTicks(LongAgo));
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    void SetTitle(const AssetList& assets, const QString& title) {
        undo.PushAndDo(std::make_unique<UndoAssetField>(assets, FieldDef::Title, title));
    }

    /// The portal gets the asset as it is now.
    static void ConfirmAllEdits(Asset& asset) { asset.ConfirmWrite(asset, asset); }

    UndoHandler& undo = Dbs::UndoHandler();
    QStringList statusTexts;

private:
    Connection onStatus_;
};

TEST_F(UndoTest, AnEditOfSeveralAssetsIsUndoneInOneStep) {
    const AssetList assets = {Add("Oak"), Add("Ash"), Add("Elm")};
    SetTitle(assets, "Elm");
    EXPECT_EQ(statusTexts.back(), "Changed the title of 2 assets") << "one had it already";
    EXPECT_EQ(assets[0]->Title(), "Elm");
    EXPECT_TRUE(assets[0]->StockDirty());
    EXPECT_FALSE(assets[2]->StockDirty());

    undo.Undo();
    EXPECT_EQ(statusTexts.back(), "Restored the title of 2 assets");
    EXPECT_EQ(assets[0]->Title(), "Oak");
    EXPECT_EQ(assets[1]->Title(), "Ash");
    EXPECT_FALSE(assets[0]->StockDirty());
    EXPECT_EQ(assets[0]->UpdatedAt()->Ticks(), LongAgo);
    EXPECT_EQ(undo.TopRedoDescription(), "Changed the title of 2 assets");

    undo.Redo();
    EXPECT_EQ(assets[0]->Title(), "Elm");
    EXPECT_GT(assets[0]->UpdatedAt()->Ticks(), LongAgo);
}

TEST_F(UndoTest, TheBriefIDIsCalledEventIDForEditorialAssets) {
    for (const auto& [type, text] : {std::pair(AssetType::Photo, "Changed the brief ID of 1 asset"),
                                     std::pair(AssetType::EditorialPhoto, "Changed the event ID of 1 asset")}) {
        const auto asset = Add("Oak");
        asset->Change([&](AssetFields& f) { f.Type = type; });
        Dbs::Admin().Change(
            [&](AdminFields& f) { f.FieldRestrictions.ByType[asset->APIType()].Fields[FieldDef::EventID] = {}; });
        undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{asset}, FieldDef::EventID, "1234567"));
        EXPECT_EQ(statusTexts.back(), text);
    }
}

TEST_F(UndoTest, EditsOfTheSameFieldAndAssetsBecomeOneEntry) {
    const AssetList assets = {Add("Oak"), Add("Ash")};
    SetTitle(assets, "E");
    SetTitle(assets, "Elm");
    EXPECT_EQ(undo.UndoCount(), 1);
    undo.PushAndDo(std::make_unique<UndoAssetField>(assets, FieldDef::City, QString("Reine")));
    SetTitle({assets[0]}, "Larch");
    EXPECT_EQ(undo.UndoCount(), 3) << "another field, and other assets";
    for (int i = 0; i < 3; ++i)
        undo.Undo();
    EXPECT_EQ(assets[0]->Title(), "Oak");
    EXPECT_EQ(assets[0]->City(), "");
    EXPECT_EQ(undo.RedoCount(), 3);
    SetTitle(assets, "Fir");
    EXPECT_EQ(undo.RedoCount(), 0);
}

TEST_F(UndoTest, AnEditContinuesAfterOneOfItsAssetsWasSubmitted) {
    const auto oak = Add("Oak"), ash = Add("Ash"), elm = Add("Elm");
    SetTitle({oak, ash, elm}, "T");
    ash->SetCoreStatus(AssetStatus::Submitted);
    SetTitle({oak, elm}, "Tree");
    EXPECT_EQ(undo.UndoCount(), 1);
    SetTitle({oak}, "Trees");
    EXPECT_EQ(undo.UndoCount(), 2) << "the other can still be edited";
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Tree");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_EQ(ash->Title(), "T");
    EXPECT_EQ(elm->Title(), "Elm");
}

TEST_F(UndoTest, AfterLeavingAFieldTheNextEditIsUndoneByItself) {
    const auto oak = Add("Oak");
    SetTitle({oak}, "A good title");
    undo.CloseOpenEdit();
    SetTitle({oak}, "Oops");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "A good title");
    SetTitle({oak}, "A better title");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "A good title") << "an undo ends the entry before it, too";
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    undo.Redo();
    SetTitle({oak}, "Oops");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "A good title") << "and so does a redo";
}

TEST_F(UndoTest, UndoRestoresAllSitesOfAnAssetAndNotOnlyTheFirst) {
    const auto oak = Add("Oak");
    oak->SetSiteDestination({3, 5});
    const auto choose = [&](qint32 site) {
        undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{oak}, FieldDef::SiteDestination, site));
    };
    choose(7);
    choose(3);
    EXPECT_EQ(oak->SiteDestination(), std::vector{3});
    undo.Undo();
    EXPECT_EQ(oak->SiteDestination(), (std::vector{3, 5}));
    EXPECT_FALSE(oak->StockDirty());
}

TEST_F(UndoTest, AnUndoThatChangesNothingSaysSo) {
    const auto oak = Add("Oak");
    SetTitle({oak}, "Oa");
    SetTitle({oak}, "Oak");
    undo.Undo();
    EXPECT_EQ(statusTexts.back(), "Nothing was changed");
    EXPECT_FALSE(oak->StockDirty());
    EXPECT_EQ(undo.TopRedoDescription(), "Changed the title of 1 asset");
}

TEST_F(UndoTest, UndoAndRedoSkipAssetsThatCanNoLongerBeEdited) {
    const auto oak = Add("Oak");
    const auto ash = Add("Ash");
    const auto elm = Add("Elm");
    SetTitle({oak, ash, elm}, "Tree");
    oak->SetCoreStatus(AssetStatus::Submitted);
    Dbs::Assets().Remove(elm);
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Tree");
    EXPECT_EQ(ash->Title(), "Ash");
    EXPECT_EQ(statusTexts.back(), "Restored the title of 1 asset");
    undo.Redo();
    EXPECT_EQ(statusTexts.back(), "Changed the title of 1 asset");
}

TEST_F(UndoTest, UndoSendsTheOldValueIfThePortalHasTheNewOne) {
    const auto oak = Add("Oak");
    const auto ash = Add("Ash");
    SetTitle({oak, ash}, "Tree");
    ConfirmAllEdits(*oak);
    undo.Undo();
    EXPECT_TRUE(oak->StockDirty());
    EXPECT_FALSE(ash->StockDirty());
}

TEST_F(UndoTest, UndoRestoresTheStatus) {
    using enum AssetStatus;
    const auto oak = Add("Oak");
    oak->Change([](AssetFields& f) {
        f.ShootCountry = Refs::UnitedStates();
        f.TermRefs.IDs = {1, 2, 3, 4, 5};
    });

    struct Case {
        AssetStatus before;
        const char* title;
        AssetStatus after;
    };

    for (const auto& [before, title, after] :
         {Case{Revise, "Oaks", ReadyResubmit}, {ReadyResubmit, "", Revise}, {Ready, "", New}, {Queued, "", New}}) {
        SCOPED_TRACE(int(before));
        oak->SetCoreStatus(before);
        SetTitle({oak}, "O");
        SetTitle({oak}, title);
        EXPECT_EQ(oak->Status(), after);
        undo.Undo();
        EXPECT_EQ(oak->Status(), before);
        undo.Redo();
        EXPECT_EQ(oak->Status(), after);
        undo.Undo();
        EXPECT_EQ(oak->Status(), before);
    }

    oak->SetCoreStatus(Revise);
    SetTitle({oak}, "Oaks");
    oak->MoveToUploadQueue(true);
    undo.Undo();
    EXPECT_EQ(oak->Status(), Revise) << "nothing of it is revised any more, though the user has queued it since";

    oak->SetCoreStatus(Queued);
    SetTitle({oak}, "");
    SetTitle({oak}, "Oak again");
    oak->MoveToUploadQueue(true);
    oak->RemoveFromUploadQueue();
    undo.Undo();
    EXPECT_EQ(oak->Status(), Ready) << "the user has taken it out of the queue since";

    oak->SetCoreStatus(Queued);
    SetTitle({oak}, "");
    undo.CloseOpenEdit();
    SetTitle({oak}, "Oak again");
    oak->MoveToUploadQueue(true);
    undo.Undo();
    EXPECT_EQ(oak->Status(), New);
    undo.Undo();
    EXPECT_EQ(oak->Status(), Queued) << "nobody has taken it out but the undo";
    oak->RemoveFromUploadQueue();
    oak->MoveToUploadQueue(true);
    undo.Redo();
    undo.Undo();
    EXPECT_EQ(oak->Status(), Queued) << "nor has the redo";

    // Its file has arrived meanwhile.
    oak->SetCoreStatus(Queued);
    SetTitle({oak}, "");
    oak->SetKRTID("1");
    undo.Undo();
    EXPECT_EQ(oak->Status(), QueuedSubmit);

    const auto ann = Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
    oak->SetCoreStatus(ReadySubmit);
    undo.PushAndDo(std::make_unique<UndoAssetReleases>(AssetList{oak}, UndoAssetReleases::Edit{{ann->ID()}}));
    EXPECT_NE(oak->Status(), ReadySubmit);
    undo.Undo();
    EXPECT_EQ(oak->Status(), ReadySubmit);

    // The releases come with an error.
    Asset untitled;
    untitled.Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(ann->ID()); });
    const auto what = PasteFlags(PasteFlag::Title) | PasteFlag::Releases;
    for (const AssetStatus queued : {QueuedReleases, QueuedSubmit}) {
        oak->SetCoreStatus(queued);
        undo.PushAndDo(std::make_unique<UndoAsset>(AssetList{oak}, untitled, what));
        EXPECT_FALSE(oak->IsInQueue());
        undo.Undo();
        EXPECT_EQ(oak->Status(), queued);
        SetTitle({oak}, "");
        undo.Undo();
        EXPECT_EQ(oak->Status(), queued);
    }
}

TEST_F(UndoTest, UndoKeepsATermFromALookupUnsent) {
    const auto oak = Add("Oak");
    SetTitle({oak}, "Oaks");
    // As the answer for a keyword does, which nobody can take back.
    UndoAssetTagTerms({oak}, {.termsToAdd = {7}, .updateStatus = false}).Do({});
    undo.Undo();
    EXPECT_TRUE(oak->TermRefs().Exists(7));
    EXPECT_TRUE(oak->StockDirty());
}

TEST_F(UndoTest, UndoSendsOldValuesOfEarlierEditsToo) {
    const auto oak = Add("Oak");
    SetTitle({oak}, "Tree");
    undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{oak}, FieldDef::City, QString("Reine")));
    ConfirmAllEdits(*oak);
    undo.Undo();
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_TRUE(oak->StockDirty()) << "the portal still has the new title";
}

TEST_F(UndoTest, UndoSendsTheOldValueIfThePortalHasHalfOfTheEdit) {
    const auto oak = Add("Oak");
    SetTitle({oak}, "Tree");
    ConfirmAllEdits(*oak);
    SetTitle({oak}, "Trees");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_TRUE(oak->StockDirty());
}

TEST_F(UndoTest, RemovingAllTagsDoesNotChangeTheStatus) {
    // Any other edit would find out that it lacks too much to be ready.
    const auto oak = Add("", AssetStatus::Ready);
    Keywords tags;
    tags.Add("bark", false);
    oak->SetKeywords(tags);
    undo.PushAndDo(std::make_unique<UndoAssetTagDeleteAll>(AssetList{oak}));
    undo.Undo();
    EXPECT_EQ(oak->Status(), AssetStatus::Ready);
    EXPECT_EQ(undo.TopRedoDescription(), "Restored the tags of 1 of 1 asset");
}

TEST_F(UndoTest, ASyncThatChangesAnAssetDeletesTheHistory) {
    const auto oak = Add("Oak");
    SetTitle({oak}, "Tree");
    const auto synced = std::make_shared<Asset>(*oak);
    synced->SetTitle("Beech");
    Dbs::Assets().AddOrUpdate(synced, false);
    EXPECT_FALSE(undo.UndoIsPossible());
    EXPECT_EQ(statusTexts.back(), "");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Beech");
}

TEST_F(UndoTest, UndoRestoresTheDefaultCountryOfNewAssets) {
    const auto* norway = Refs::Countries().GetForIsoCode("NO");
    const auto* spain = Refs::Countries().GetForIsoCode("ES");
    Dbs::Admin().SetShootCountry(norway);
    undo.PushAndDo(std::make_unique<UndoAssetShootCountry>(AssetList{Add("Oak"), Add("Ash")}, spain));
    EXPECT_EQ(Dbs::Admin().ShootCountry(), spain);
    undo.Undo();
    EXPECT_EQ(Dbs::Admin().ShootCountry(), norway);
}

TEST_F(UndoTest, TagsAndTermsAreAddedRemovedAndRestored) {
    const auto asset = Add("Oak");
    asset->Change([](AssetFields& f) {
        f.TermRefs.Add(5);
        f.TermRefs.Add(6);
    });
    Keywords tags;
    tags.Add("bark", false);
    asset->SetKeywords(tags);

    undo.PushAndDo(std::make_unique<UndoAssetTagTerms>(
        AssetList{asset},
        UndoAssetTagTerms::Edit{
            .tagsToRemove = {"bark"}, .tagsToAdd = {"Leaf"}, .termsToRemove = {5}, .termsToAdd = {9}}));
    EXPECT_EQ(asset->TermRefs().IDs, (std::vector<qint32>{6, 9}));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("leaf"));
    undo.PushAndDo(std::make_unique<UndoAssetTermDeleteAll>(AssetList{asset, Add("Ash")}));
    EXPECT_EQ(statusTexts.back(), "Removed all keywords from 1 of 2 assets");
    undo.PushAndDo(std::make_unique<UndoAssetTagDeleteAll>(AssetList{asset}));
    EXPECT_EQ(asset->TermCount() + asset->Keywords().Count(), 0);

    for (int i = 0; i < 3; ++i)
        undo.Undo();
    EXPECT_EQ(asset->TermRefs().IDs, (std::vector<qint32>{5, 6}));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("bark"));
}

TEST_F(UndoTest, PastedTagsAreLookedUpInTheLanguageInWhichTheyWereTyped) {
    const auto with = [](const QHash<QString, QString>& waiting) {
        const auto asset = Add("Breakfast");
        Keywords tags;
        for (const QString text : {"pain", "crust"})
            tags.Add(text, waiting.contains(text), waiting.value(text));
        asset->SetKeywords(tags);
        return asset;
    };
    const QHash<QString, QString> french = {{"pain", "fr"}}, english = {{"pain", "en"}, {"crust", "en"}};
    const auto source = with(french), bare = Add("Lunch"), hurt = with(english), cured = with(english);
    const auto paste = [&](const auto& from, const auto& to, PasteFlags what = PasteFlag::Keywords) {
        undo.PushAndDo(std::make_unique<UndoAsset>(AssetList{to}, *from, what));
    };
    paste(source, bare);
    paste(source, hurt);
    paste(source, cured, PasteFlags(PasteFlag::Keywords) | PasteFlag::ReplaceKeywords);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(bare->Keywords().AutoMatch, french);
        EXPECT_EQ(hurt->Keywords().AutoMatch, english) << "it has the words already";
        EXPECT_EQ(cured->Keywords().AutoMatch, french);
        while (undo.UndoIsPossible())
            undo.Undo();
        EXPECT_EQ(cured->Keywords().AutoMatch, english);
        while (undo.RedoIsPossible())
            undo.Redo();
    }

    // Its answer has come, but not yet to the one that it is copied from.
    TermRefs meaning;
    meaning.Add(Dbs::Terms().FindOrAddTerm("crust")->ID());
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>("crust", meaning));
    const auto late = Add("Supper");
    paste(hurt, late);
    EXPECT_EQ(late->TermRefs(), meaning);
    EXPECT_EQ(late->Keywords().Texts, QStringList("pain"));
}

TEST_F(UndoTest, ReleasesAreAddedReplacedAndRestored) {
    const auto asset = Add("Oak");
    const auto ann = Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
    const auto bob = Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
    const auto edit = [&](UndoAssetReleases::Edit what) {
        undo.PushAndDo(std::make_unique<UndoAssetReleases>(AssetList{asset}, std::move(what)));
    };
    edit({.releases = {ann->ID()}});
    edit({.releases = {ann->ID()}});
    EXPECT_EQ(statusTexts, QStringList("Changed the releases of 1 asset")) << "an edit that changes nothing is none";
    EXPECT_EQ(undo.UndoCount(), 1);
    edit({.releases = {bob->ID()}, .replaceAll = true});
    EXPECT_EQ(asset->ReleaseRefs().IDs(), std::vector{bob->ID()});
    WaitFor(Dbs::Releases().Remove(ann->ID()));
    undo.Undo();
    EXPECT_EQ(asset->ReleaseCount(), 0) << "a release that is gone stays gone";
}

TEST_F(UndoTest, AnEditOfManyAssetsRunsInTimeSlicesAndTheNextOneWaitsForIt) {
    AssetList assets;
    while (assets.size() < 1500)
        assets.push_back(Add("Old"));
    const auto having = [&](auto has) { return std::ranges::count_if(assets, has); };
    const auto isNew = [](const auto& asset) { return asset->Title() == "New"; };
    const auto hasTerm = [](const auto& asset) { return asset->TermRefs().Exists(7); };
    const auto addTerm = [&] {
        undo.PushAndDo(std::make_unique<UndoAssetTagTerms>(assets, UndoAssetTagTerms::Edit{.termsToAdd = {7}}));
    };
    SetTitle(assets, "New");
    EXPECT_TRUE(undo.IsBusy());
    addTerm();
    EXPECT_EQ(having(isNew), 1500);
    undo.Undo();
    ASSERT_TRUE(RunUntil([&] { return !undo.IsBusy(); }));
    EXPECT_EQ(having(hasTerm), 0);
    EXPECT_EQ(having(isNew), 1500);
    EXPECT_EQ(statusTexts.size(), 3);

    addTerm();
    undo.Clear();
    ASSERT_TRUE(RunUntil([&] { return !undo.IsBusy(); }));
    EXPECT_EQ(having(hasTerm), 1500) << "a sync ends the history, not the edit";
    EXPECT_FALSE(undo.UndoIsPossible());
}

TEST_F(UndoTest, UndoRestoresAChangeThatWasMadeWhileTheEditWasRunning) {
    AssetList assets;
    while (assets.size() < 1500)
        assets.push_back(Add("Old"));
    SetTitle(assets, "New");
    ASSERT_TRUE(undo.IsBusy());
    assets.back()->SetTitle("Corrected");
    undo.FinishRunningEdit();
    EXPECT_EQ(assets.back()->Title(), "New");
    undo.Undo();
    undo.FinishRunningEdit();
    EXPECT_EQ(assets.front()->Title(), "Old");
    EXPECT_EQ(assets.back()->Title(), "Corrected");
}

} // namespace

} // namespace Velmora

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
/// An edit of so many assets doesn't run at once, but in time slices.
constexpr int ManyAssets = 1500;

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

    static AssetList AddMany(const QString& title) {
        AssetList assets;
        while (assets.size() < ManyAssets)
            assets.push_back(Add(title));
        return assets;
    }

    void SetTitle(const AssetList& assets, const QString& title) {
        undo.PushAndDo(std::make_unique<UndoAssetField>(assets, FieldDef::Title, title));
    }

    /// Adds an asset without errors, so that it can be uploaded.
    static std::shared_ptr<Asset> AddComplete(const QString& krtID = {}) {
        const auto asset = Add("Oak");
        asset->Change([&](AssetFields& f) {
            f.KRTID = krtID;
            f.ShootCountry = Refs::UnitedStates();
            f.TermRefs.IDs = {1, 2, 3, 4, 5};
        });
        return asset;
    }

    /// The portal confirms that it has all values of the asset.
    static void ConfirmAllEdits(Asset& asset) { asset.ConfirmWrite(asset, asset); }

    UndoHandler& undo = Dbs::UndoHandler();
    QStringList statusTexts;

private:
    Connection onStatus_;
};

TEST_F(UndoTest, AnEditOfSeveralAssetsIsUndoneInOneStep) {
    const AssetList assets = {Add("Oak"), Add("Ash"), Add("Elm")};
    SetTitle(assets, "Elm");
    EXPECT_EQ(statusTexts.back(), "Changed the title of 2 assets") << "the third asset had this title before";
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
    EXPECT_EQ(undo.UndoCount(), 3) << "an edit of another field or of other assets was merged with the one before";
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
    EXPECT_EQ(undo.UndoCount(), 1) << "the submitted asset, which is left out, counts as a difference";
    SetTitle({oak}, "Trees");
    EXPECT_EQ(undo.UndoCount(), 2) << "this edit leaves out an asset that can still be edited, but was merged";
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
    EXPECT_EQ(oak->Title(), "A good title") << "the edit after an undo was merged with an older one";
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    undo.Redo();
    SetTitle({oak}, "Oops");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "A good title") << "the edit after a redo was merged with the redone one";
}

TEST_F(UndoTest, UndoRestoresAllSitesOfAnAssetAndNotOnlyTheFirst) {
    const auto oak = Add("Oak");
    oak->SetSiteDestination({3, 5});
    const auto chooseSite = [&](qint32 site) {
        undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{oak}, FieldDef::SiteDestination, site));
    };
    chooseSite(7);
    chooseSite(3);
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

TEST_F(UndoTest, UndoAndRedoRestoreTheStatus) {
    using enum AssetStatus;
    const auto asset = AddComplete();

    const struct {
        AssetStatus before;
        const char* newTitle;
        AssetStatus after;
    } cases[] = {
        {.before = Revise, .newTitle = "Oaks", .after = ReadyResubmit},
        {.before = ReadyResubmit, .newTitle = "", .after = Revise},
        {.before = Ready, .newTitle = "", .after = New},
        {.before = Queued, .newTitle = "", .after = New},
    };

    for (const auto& [before, newTitle, after] : cases) {
        SCOPED_TRACE(Enum<AssetStatus>::GetName(before).toUtf8().constData());
        asset->SetCoreStatus(before);
        SetTitle({asset}, "O");
        SetTitle({asset}, newTitle);
        EXPECT_EQ(asset->Status(), after);
        undo.Undo();
        EXPECT_EQ(asset->Status(), before);
        undo.Redo();
        EXPECT_EQ(asset->Status(), after);
        undo.Undo();
        EXPECT_EQ(asset->Status(), before);
    }
}

TEST_F(UndoTest, UndoOfARevisionTakesTheAssetOutOfTheUploadQueue) {
    const auto asset = AddComplete();
    asset->SetCoreStatus(AssetStatus::Revise);
    SetTitle({asset}, "Oaks");
    asset->MoveToUploadQueue(true);
    undo.Undo();
    EXPECT_EQ(asset->Status(), AssetStatus::Revise) << "an asset that isn't revised any more would be resubmitted";
}

TEST_F(UndoTest, UndoQueuesAnAssetAgainUnlessTheUserHasUnqueuedIt) {
    using enum AssetStatus;
    const auto asset = AddComplete();
    asset->SetCoreStatus(Queued);
    SetTitle({asset}, "");
    SetTitle({asset}, "Oak again");
    asset->MoveToUploadQueue(true);
    asset->RemoveFromUploadQueue();
    undo.Undo();
    EXPECT_EQ(asset->Status(), Ready) << "the user had taken the asset out of the queue";

    asset->SetCoreStatus(Queued);
    SetTitle({asset}, "");
    undo.CloseOpenEdit();
    SetTitle({asset}, "Oak again");
    asset->MoveToUploadQueue(true);
    undo.Undo();
    EXPECT_EQ(asset->Status(), New);
    undo.Undo();
    EXPECT_EQ(asset->Status(), Queued) << "only the first undo had taken the asset out of the queue, not the user";
    asset->RemoveFromUploadQueue();
    asset->MoveToUploadQueue(true);
    undo.Redo();
    undo.Undo();
    EXPECT_EQ(asset->Status(), Queued) << "only the redo had taken the asset out of the queue, not the user";
}

TEST_F(UndoTest, UndoQueuesAnAssetForSubmissionIfItsFileHasArrivedMeanwhile) {
    const auto asset = AddComplete();
    asset->SetCoreStatus(AssetStatus::Queued);
    SetTitle({asset}, "");
    asset->SetKRTID("1");
    undo.Undo();
    EXPECT_EQ(asset->Status(), AssetStatus::QueuedSubmit);
}

TEST_F(UndoTest, UndoRestoresTheStatusAfterAChangeOfReleases) {
    using enum AssetStatus;
    const auto asset = AddComplete("1");
    const QUuid release = Dbs::Releases().AddOrUpdate(std::make_shared<Release>())->ID();
    asset->SetCoreStatus(ReadySubmit);
    undo.PushAndDo(std::make_unique<UndoAssetReleases>(AssetList{asset}, UndoAssetReleases::Edit{{release}}));
    EXPECT_NE(asset->Status(), ReadySubmit);
    undo.Undo();
    EXPECT_EQ(asset->Status(), ReadySubmit);

    // Pasting an empty title and a release takes the asset out of the upload queue.
    Asset untitled;
    untitled.Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(release); });
    const auto titleAndReleases = PasteFlags(PasteFlag::Title) | PasteFlag::Releases;
    for (const AssetStatus queued : {QueuedReleases, QueuedSubmit}) {
        SCOPED_TRACE(Enum<AssetStatus>::GetName(queued).toUtf8().constData());
        asset->SetCoreStatus(queued);
        undo.PushAndDo(std::make_unique<UndoAsset>(AssetList{asset}, untitled, titleAndReleases));
        EXPECT_FALSE(asset->IsInQueue()) << "an asset without a title is still in the upload queue";
        undo.Undo();
        EXPECT_EQ(asset->Status(), queued);
        SetTitle({asset}, "");
        undo.Undo();
        EXPECT_EQ(asset->Status(), queued);
    }
}

TEST_F(UndoTest, UndoKeepsATermFromALookupUnsent) {
    const auto oak = Add("Oak");
    SetTitle({oak}, "Oaks");
    // A lookup of keywords adds terms like this. The user can't undo that.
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
    EXPECT_TRUE(oak->StockDirty()) << "the portal keeps the new title";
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
    // The asset has no title. Any other edit would notice that, and change its status to New.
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
    // The tags "pain" and "crust". Those in `languages` must still be looked up in this language.
    const auto addWithTags = [](const QHash<QString, QString>& languages) {
        const auto asset = Add("Breakfast");
        Keywords tags;
        for (const QString text : {"pain", "crust"})
            tags.Add(text, languages.contains(text), languages.value(text));
        asset->SetKeywords(tags);
        return asset;
    };
    const QHash<QString, QString> french = {{"pain", "fr"}}, english = {{"pain", "en"}, {"crust", "en"}};
    const auto source = addWithTags(french);
    const auto untagged = Add("Lunch"), added = addWithTags(english), replaced = addWithTags(english);
    const auto paste = [&](const auto& from, const auto& to, PasteFlags flags = PasteFlag::Keywords) {
        undo.PushAndDo(std::make_unique<UndoAsset>(AssetList{to}, *from, flags));
    };
    paste(source, untagged);
    paste(source, added);
    paste(source, replaced, PasteFlags(PasteFlag::Keywords) | PasteFlag::ReplaceKeywords);
    for (const char* step : {"after the edits", "after undo and redo"}) {
        SCOPED_TRACE(step);
        EXPECT_EQ(untagged->Keywords().AutoMatch, french);
        EXPECT_EQ(added->Keywords().AutoMatch, english)
            << "a paste changed the language of tags that were there before";
        EXPECT_EQ(replaced->Keywords().AutoMatch, french);
        while (undo.UndoIsPossible())
            undo.Undo();
        EXPECT_EQ(replaced->Keywords().AutoMatch, english);
        while (undo.RedoIsPossible())
            undo.Redo();
    }

    // "crust" has been looked up meanwhile, but the source of the paste hasn't got its term yet.
    TermRefs crust;
    crust.Add(Dbs::Terms().FindOrAddTerm("crust")->ID());
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>("crust", crust));
    const auto target = Add("Supper");
    paste(added, target);
    EXPECT_EQ(target->TermRefs(), crust);
    EXPECT_EQ(target->Keywords().Texts, QStringList("pain"));
}

TEST_F(UndoTest, ReleasesAreAddedReplacedAndRestored) {
    const auto asset = Add("Oak");
    const auto ann = Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
    const auto bob = Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
    const auto push = [&](UndoAssetReleases::Edit edit) {
        undo.PushAndDo(std::make_unique<UndoAssetReleases>(AssetList{asset}, std::move(edit)));
    };
    push({.releases = {ann->ID()}});
    push({.releases = {ann->ID()}});
    EXPECT_EQ(statusTexts, QStringList("Changed the releases of 1 asset")) << "the second edit changed nothing";
    EXPECT_EQ(undo.UndoCount(), 1);
    push({.releases = {bob->ID()}, .replaceAll = true});
    EXPECT_EQ(asset->ReleaseRefs().IDs(), std::vector{bob->ID()});
    WaitFor(Dbs::Releases().Remove(ann->ID()));
    undo.Undo();
    EXPECT_EQ(asset->ReleaseCount(), 0) << "undo brought back a release that was deleted";
}

TEST_F(UndoTest, AnEditOfManyAssetsRunsInTimeSlicesAndTheNextOneWaitsForIt) {
    const AssetList assets = AddMany("Old");
    const auto count = [&](auto condition) { return std::ranges::count_if(assets, condition); };
    const auto isNew = [](const auto& asset) { return asset->Title() == "New"; };
    const auto hasTerm = [](const auto& asset) { return asset->TermRefs().Exists(7); };
    const auto addTerm = [&] {
        undo.PushAndDo(std::make_unique<UndoAssetTagTerms>(assets, UndoAssetTagTerms::Edit{.termsToAdd = {7}}));
    };
    SetTitle(assets, "New");
    EXPECT_TRUE(undo.IsBusy());
    addTerm();
    EXPECT_EQ(count(isNew), ManyAssets) << "the second edit began before the first one was finished";
    undo.Undo();
    ASSERT_TRUE(RunUntil([&] { return !undo.IsBusy(); }));
    EXPECT_EQ(count(hasTerm), 0);
    EXPECT_EQ(count(isNew), ManyAssets);
    EXPECT_EQ(statusTexts.size(), 3);

    addTerm();
    undo.Clear();
    ASSERT_TRUE(RunUntil([&] { return !undo.IsBusy(); }));
    EXPECT_EQ(count(hasTerm), ManyAssets) << "the edit stopped when its history was deleted";
    EXPECT_FALSE(undo.UndoIsPossible());
}

TEST_F(UndoTest, UndoRestoresAChangeThatWasMadeWhileTheEditWasRunning) {
    const AssetList assets = AddMany("Old");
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

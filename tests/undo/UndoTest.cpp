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
/// The ID of a term: a keyword of the agency's vocabulary.
constexpr qint32 ForestTerm = 7;

class UndoTest : public TestWorld {
protected:
    UndoTest() {
        for (const FieldDef field :
             {FieldDef::Title, FieldDef::City, FieldDef::ShootCountry, FieldDef::SiteDestination})
            AllowField(Asset().APIType(), field);
        onStatus_ = undo.StatusChanged.connect([this](const QString& text) { shownTexts << text; });
    }

    /// Lets the portal accept the field for this type of assets. Otherwise the program ignores edits of the field.
    static void AllowField(AssetAPIType type, FieldDef field) {
        Dbs::Admin().Change([&](AdminFields& f) { f.FieldRestrictions.ByType[type].Fields[field] = {}; });
    }

    static std::shared_ptr<Asset> AddAsset(const QString& title, AssetStatus status = AssetStatus::New) {
        const auto asset = std::make_shared<Asset>();
        asset->SetTitle(title);
        asset->SetStatus(status);
        asset->SetUpdatedAt(DateTime::FromTicks(LongAgo));
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    static AssetList AddManyAssets(const QString& title) {
        AssetList assets;
        while (assets.size() < ManyAssets)
            assets.push_back(AddAsset(title));
        return assets;
    }

    /// Adds an asset with the title "Oak" and all other values that an upload requires.
    static std::shared_ptr<Asset> AddAssetWithoutErrors(const QString& krtID = {}) {
        const auto asset = AddAsset("Oak");
        asset->Change([&](AssetFields& f) {
            f.KRTID = krtID;
            f.ShootCountry = Refs::UnitedStates();
            f.TermRefs.IDs = {1, 2, 3, 4, 5};
        });
        return asset;
    }

    /// Adds an asset with these terms of the agency's vocabulary, and with tags: keywords that have no term yet.
    static std::shared_ptr<Asset> AddAssetWithTermsAndTags(const std::vector<qint32>& terms, const QStringList& tags) {
        const auto asset = AddAsset("Oak");
        asset->Change([&](AssetFields& f) { f.TermRefs.IDs = terms; });
        Keywords keywords;
        for (const QString& tag : tags)
            keywords.Add(tag, false);
        asset->SetKeywords(keywords);
        return asset;
    }

    /// Adds an asset with the tags "pain" and "crust". Those in `languagesOfLookup` must still be looked up in the
    /// agency's vocabulary, in this language.
    static std::shared_ptr<Asset> AddAssetWithTagsPainAndCrust(const QHash<QString, QString>& languagesOfLookup) {
        const auto asset = AddAsset("Breakfast");
        Keywords tags;
        for (const QString text : {"pain", "crust"})
            tags.Add(text, languagesOfLookup.contains(text), languagesOfLookup.value(text));
        asset->SetKeywords(tags);
        return asset;
    }

    // These functions make edits that the user can undo.

    void EditTitle(const AssetList& assets, const QString& title) {
        undo.PushAndDo(std::make_unique<UndoAssetField>(assets, FieldDef::Title, title));
    }

    void EditCity(const AssetList& assets, const QString& city) {
        undo.PushAndDo(std::make_unique<UndoAssetField>(assets, FieldDef::City, city));
    }

    void EditTagsAndTerms(const AssetList& assets, const UndoAssetTagTerms::Edit& edit) {
        undo.PushAndDo(std::make_unique<UndoAssetTagTerms>(assets, edit));
    }

    void EditReleases(const std::shared_ptr<Asset>& asset, const UndoAssetReleases::Edit& edit) {
        undo.PushAndDo(std::make_unique<UndoAssetReleases>(AssetList{asset}, edit));
    }

    void PasteKeywords(const std::shared_ptr<Asset>& source, const std::shared_ptr<Asset>& target,
                       PasteFlags flags = PasteFlag::Keywords) {
        undo.PushAndDo(std::make_unique<UndoAsset>(AssetList{target}, *source, flags));
    }

    static std::shared_ptr<Release> AddRelease() { return Dbs::Releases().AddOrUpdate(std::make_shared<Release>()); }

    /// The portal confirms that it has received all values of the asset.
    static void LetPortalConfirmAllEdits(Asset& asset) { asset.RecordWriteAcceptedByPortal(asset, asset); }

    /// True if the program will send values of the asset to the portal.
    static bool HasUnsentEdits(const std::shared_ptr<Asset>& asset) { return asset->StockDirty(); }

    /// True if the program will send this field of the asset to the portal.
    static bool IsUnsent(const Asset& asset, FieldDef field) {
        const auto fields = asset.GetUnsentFields();
        return fields && std::ranges::count(*fields, field) > 0;
    }

    UndoHandler& undo = Dbs::UndoHandler();
    /// The texts that told the user what was done or undone.
    QStringList shownTexts;

private:
    Connection onStatus_;
};

TEST_F(UndoTest, AnEditOfSeveralAssetsCountsOnlyThoseThatItChanges) {
    const auto oak = AddAsset("Oak"), ash = AddAsset("Ash"), elm = AddAsset("Elm");
    EditTitle({oak, ash, elm}, "Elm");
    EXPECT_EQ(oak->Title(), "Elm");
    EXPECT_EQ(shownTexts.back(), "Changed the title of 2 assets") << "the third asset had this title before";
    EXPECT_TRUE(HasUnsentEdits(oak));
    EXPECT_FALSE(HasUnsentEdits(elm)) << "an asset that hasn't changed would be sent to the portal";
}

TEST_F(UndoTest, OneUndoRevertsAnEditOfSeveralAssets) {
    const auto oak = AddAsset("Oak"), ash = AddAsset("Ash");
    EditTitle({oak, ash}, "Elm");
    undo.Undo();
    EXPECT_EQ(shownTexts.back(), "Restored the title of 2 assets");
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_EQ(ash->Title(), "Ash");
    EXPECT_FALSE(HasUnsentEdits(oak)) << "the portal has the old title already";
    EXPECT_EQ(oak->UpdatedAt()->Ticks(), LongAgo) << "the undone edit still counts as the last change of the asset";
}

TEST_F(UndoTest, RedoMakesAnUndoneEditAgain) {
    const auto oak = AddAsset("Oak");
    EditTitle({oak}, "Elm");
    undo.Undo();
    EXPECT_EQ(undo.TopRedoDescription(), "Changed the title of 1 asset");
    undo.Redo();
    EXPECT_EQ(oak->Title(), "Elm");
    EXPECT_GT(oak->UpdatedAt()->Ticks(), LongAgo) << "redo doesn't count as a change of the asset";
}

TEST_F(UndoTest, TheTextAboutAnEditSaysEventIDForEditorialAssetsAndBriefIDForOthers) {
    // Both are the same field, which has two names on the screen.
    for (const auto& [type, text] : {std::pair(AssetType::Photo, "Changed the brief ID of 1 asset"),
                                     std::pair(AssetType::EditorialPhoto, "Changed the event ID of 1 asset")}) {
        const auto asset = AddAsset("Oak");
        asset->Change([&](AssetFields& f) { f.Type = type; });
        AllowField(asset->APIType(), FieldDef::EventID);
        undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{asset}, FieldDef::EventID, "1234567"));
        EXPECT_EQ(shownTexts.back(), text);
    }
}

TEST_F(UndoTest, OneUndoRevertsSuccessiveEditsOfTheSameFieldAndAssets) {
    const AssetList assets = {AddAsset("Oak"), AddAsset("Ash")};
    // The form stores a text repeatedly while the user is typing.
    EditTitle(assets, "E");
    EditTitle(assets, "Elm");
    EXPECT_EQ(undo.UndoCount(), 1);
    undo.Undo();
    EXPECT_EQ(assets[0]->Title(), "Oak");
}

TEST_F(UndoTest, EditsOfAnotherFieldOrOfOtherAssetsAreUndoneOneByOne) {
    const auto oak = AddAsset("Oak"), ash = AddAsset("Ash");
    EditTitle({oak, ash}, "Elm");
    EditCity({oak, ash}, "Reine");
    EditTitle({oak}, "Larch");
    EXPECT_EQ(undo.UndoCount(), 3);
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Elm");
    undo.Undo();
    EXPECT_EQ(oak->City(), "");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_EQ(undo.RedoCount(), 3);
}

TEST_F(UndoTest, AfterANewEditTheUndoneOnesCanNoLongerBeRedone) {
    const auto oak = AddAsset("Oak");
    EditTitle({oak}, "Elm");
    undo.Undo();
    EXPECT_EQ(undo.RedoCount(), 1);
    EditTitle({oak}, "Fir");
    EXPECT_EQ(undo.RedoCount(), 0);
}

TEST_F(UndoTest, OneUndoRevertsAllTypingAlthoughOneOfTheAssetsWasSubmittedMeanwhile) {
    // The form stores a text repeatedly while the user is typing. One undo reverts all these edits, as long as they
    // change the same assets.
    const auto oak = AddAsset("Oak"), ash = AddAsset("Ash"), elm = AddAsset("Elm");
    EditTitle({oak, ash, elm}, "T");
    // A submitted asset can't be edited, so the user's next edit leaves it out.
    ash->SetStatusAndNotify(AssetStatus::Submitted);
    EditTitle({oak, elm}, "Tree");
    EXPECT_EQ(undo.UndoCount(), 1) << "the missing asset counts as a difference, although it was submitted";
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_EQ(elm->Title(), "Elm");
    EXPECT_EQ(ash->Title(), "T") << "undo has changed a submitted asset";
}

TEST_F(UndoTest, AnEditOfOnlySomeOfTheAssetsIsUndoneByItself) {
    // One undo reverts several edits of the same field, but only if they change the same assets. A submitted asset may
    // be missing in the later edit, because nobody can edit it any more. Any other missing asset makes a difference.
    const auto oak = AddAsset("Oak"), submitted = AddAsset("Ash"), editable = AddAsset("Elm");
    EditTitle({oak, submitted, editable}, "Tree");
    submitted->SetStatusAndNotify(AssetStatus::Submitted);
    EditTitle({oak}, "Trees");
    EXPECT_EQ(undo.UndoCount(), 2) << "one undo would revert both edits";
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Tree");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_EQ(editable->Title(), "Elm");
}

TEST_F(UndoTest, AfterLeavingAFieldTheNextEditIsUndoneByItself) {
    const auto oak = AddAsset("Oak");
    EditTitle({oak}, "A good title");
    // The form calls this when the user leaves the field.
    undo.StartNewEntryWithNextEdit();
    EditTitle({oak}, "Oops");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "A good title");
}

TEST_F(UndoTest, AnEditAfterAnUndoIsUndoneByItself) {
    const auto oak = AddAsset("Oak");
    EditTitle({oak}, "A good title");
    undo.StartNewEntryWithNextEdit();
    EditTitle({oak}, "Oops");
    undo.Undo();
    EditTitle({oak}, "A better title");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "A good title") << "the edit after the undo was merged with an older one";
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
}

TEST_F(UndoTest, AnEditAfterARedoIsUndoneByItself) {
    const auto oak = AddAsset("Oak");
    EditTitle({oak}, "A good title");
    undo.Undo();
    undo.Redo();
    EditTitle({oak}, "Oops");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "A good title") << "the edit after the redo was merged with the redone one";
}

TEST_F(UndoTest, UndoRestoresAllSitesOfAnAssetAndNotOnlyTheFirst) {
    constexpr qint32 FirstSite = 3, SecondSite = 5, AnotherSite = 7;
    const auto oak = AddAsset("Oak");
    oak->SetSiteDestination({FirstSite, SecondSite});
    const auto chooseOnlySite = [&](qint32 site) {
        undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{oak}, FieldDef::SiteDestination, site));
    };
    // The form shows only the first site of an asset. So after these two choices, it shows the same site as before. But
    // the asset has lost the second one, so the undo must not treat the asset as unchanged.
    chooseOnlySite(AnotherSite);
    chooseOnlySite(FirstSite);
    EXPECT_EQ(oak->SiteDestination(), std::vector{FirstSite});
    // One undo reverts both choices, because they are successive edits of the same field.
    undo.Undo();
    EXPECT_EQ(oak->SiteDestination(), (std::vector{FirstSite, SecondSite}));
    // The portal has these sites already, because the program hasn't sent the edits to it.
    EXPECT_FALSE(HasUnsentEdits(oak)) << "the program would send the restored sites to the portal";
}

TEST_F(UndoTest, AnUndoThatChangesNothingSaysSo) {
    const auto oak = AddAsset("Oak");
    // The user deletes a letter and types it again. One undo reverts both, so there is nothing to restore.
    EditTitle({oak}, "Oa");
    EditTitle({oak}, "Oak");
    undo.Undo();
    EXPECT_EQ(shownTexts.back(), "Nothing was changed");
    EXPECT_FALSE(HasUnsentEdits(oak));
    EXPECT_EQ(undo.TopRedoDescription(), "Changed the title of 1 asset") << "the edit can't be redone";
}

TEST_F(UndoTest, UndoAndRedoSkipAssetsThatCanNoLongerBeEdited) {
    const auto submitted = AddAsset("Oak"), unchanged = AddAsset("Ash"), deleted = AddAsset("Elm");
    EditTitle({submitted, unchanged, deleted}, "Tree");
    submitted->SetStatusAndNotify(AssetStatus::Submitted);
    Dbs::Assets().Remove(deleted);
    undo.Undo();
    EXPECT_EQ(submitted->Title(), "Tree");
    EXPECT_EQ(unchanged->Title(), "Ash");
    EXPECT_EQ(shownTexts.back(), "Restored the title of 1 asset");
    undo.Redo();
    EXPECT_EQ(shownTexts.back(), "Changed the title of 1 asset");
}

TEST_F(UndoTest, UndoSendsTheOldValueOnlyIfThePortalHasTheNewOne) {
    const auto sent = AddAsset("Oak"), unsent = AddAsset("Ash");
    EditTitle({sent, unsent}, "Tree");
    LetPortalConfirmAllEdits(*sent);
    undo.Undo();
    EXPECT_TRUE(HasUnsentEdits(sent)) << "the portal keeps the new title";
    EXPECT_FALSE(HasUnsentEdits(unsent)) << "the portal has never had another title than the old one";
}

TEST_F(UndoTest, UndoAndRedoRestoreTheStatus) {
    using enum AssetStatus;
    const auto asset = AddAssetWithoutErrors();

    // An asset without a title has an error and can't be uploaded.
    const QString noTitle = "", anotherTitle = "Oaks";

    const struct {
        AssetStatus before;
        QString newTitle;
        AssetStatus afterEdit;
    } cases[] = {
        {.before = Revise, .newTitle = anotherTitle, .afterEdit = ReadyResubmit},
        {.before = ReadyResubmit, .newTitle = noTitle, .afterEdit = Revise},
        {.before = Ready, .newTitle = noTitle, .afterEdit = New},
        {.before = Queued, .newTitle = noTitle, .afterEdit = New},
    };

    for (const auto& [before, newTitle, afterEdit] : cases) {
        SCOPED_TRACE(Enum<AssetStatus>::GetName(before).toUtf8().constData());
        asset->SetStatusAndNotify(before);
        // The user types the first letter, and then the rest or nothing. Undo reverts both edits at once.
        EditTitle({asset}, "O");
        EditTitle({asset}, newTitle);
        EXPECT_EQ(asset->Status(), afterEdit);
        undo.Undo();
        EXPECT_EQ(asset->Status(), before);
        undo.Redo();
        EXPECT_EQ(asset->Status(), afterEdit);
        undo.Undo();
        EXPECT_EQ(asset->Status(), before);
    }
}

TEST_F(UndoTest, UndoOfARevisionTakesTheAssetOutOfTheUploadQueue) {
    const auto asset = AddAssetWithoutErrors();
    // The reviewers want the user to revise the asset. Only an edited asset can be submitted to them again.
    asset->SetStatusAndNotify(AssetStatus::Revise);
    EditTitle({asset}, "Oaks");
    asset->MoveToUploadQueue(true);
    undo.Undo();
    EXPECT_EQ(asset->Status(), AssetStatus::Revise) << "the asset would be submitted again without any revision";
}

TEST_F(UndoTest, UndoDoesNotQueueAnAssetThatTheUserHasTakenOutOfTheUploadQueue) {
    // An asset with an error, such as an empty title, leaves the upload queue. If the user undoes this edit, the asset
    // returns there. But if the user has taken the asset out of the queue since, it must stay out.
    const auto asset = AddAssetWithoutErrors();
    asset->SetStatusAndNotify(AssetStatus::Queued);
    EditTitle({asset}, "");
    // The user corrects the error, queues the asset and then takes it out.
    EditTitle({asset}, "Oak again");
    asset->MoveToUploadQueue(true);
    asset->RemoveFromUploadQueue();
    // One undo reverts both edits of the title, because they follow each other. Before them, the asset was queued.
    undo.Undo();
    EXPECT_EQ(asset->Title(), "Oak");
    EXPECT_EQ(asset->Status(), AssetStatus::Ready) << "the asset should have no errors, but not be queued";
}

TEST_F(UndoTest, UndoDoesNotQueueAnAssetThatWasSubmittedAfterTheEdit) {
    // The user deletes the title, so the asset leaves the upload queue. But the portal has just received its
    // submission. Then the reviewers send the asset back.
    const auto asset = AddAssetWithoutErrors("1");
    asset->SetStatusAndNotify(AssetStatus::QueuedResubmit);
    EditTitle({asset}, "");
    asset->ApplySubmissionResult(AssetStatus::Resubmitted, {});
    asset->SetStatusAndNotify(AssetStatus::Revise);
    undo.Undo();
    EXPECT_EQ(asset->Title(), "Oak");
    EXPECT_FALSE(asset->IsInQueue()) << "the asset would be submitted again without any revision";
}

TEST_F(UndoTest, UndoOfTheEditThatHadTakenAnAssetOutOfTheUploadQueueQueuesItAgain) {
    // An asset without a title has an error, so it leaves the upload queue. If the user undoes this edit, the asset
    // returns there. That also works if the user has queued the asset again in between.
    const auto asset = AddAssetWithoutErrors();
    asset->SetStatusAndNotify(AssetStatus::Queued);
    EditTitle({asset}, "");
    undo.StartNewEntryWithNextEdit();
    EditTitle({asset}, "Oak again");
    asset->MoveToUploadQueue(true);
    // The first undo restores the empty title, so the asset leaves the queue again. The second one restores "Oak".
    undo.Undo();
    EXPECT_EQ(asset->Status(), AssetStatus::New) << "an asset without a title is still in the queue";
    undo.Undo();
    EXPECT_EQ(asset->Status(), AssetStatus::Queued) << "the asset has no error any more, but isn't queued again";
}

TEST_F(UndoTest, UndoQueuesAnAssetAgainThatARedoHadTakenOutOfTheUploadQueue) {
    // An asset without a title has an error, so it leaves the upload queue. If the user undoes this edit, the asset
    // returns there. That must also work after a redo of this edit.
    const auto asset = AddAssetWithoutErrors();
    asset->SetStatusAndNotify(AssetStatus::Queued);
    EditTitle({asset}, "");
    undo.Undo();
    // For each asset, the program remembers whether an edit has taken it out of the queue. When the user queues the
    // asset, the program forgets this. So the redo must note it again, or the last undo wouldn't queue the asset.
    asset->RemoveFromUploadQueue();
    asset->MoveToUploadQueue(true);
    undo.Redo();
    EXPECT_FALSE(asset->IsInQueue()) << "an asset without a title is in the queue";
    undo.Undo();
    EXPECT_EQ(asset->Status(), AssetStatus::Queued);
}

TEST_F(UndoTest, UndoQueuesAnAssetOnlyForSubmissionIfItsFileWasUploadedMeanwhile) {
    const auto asset = AddAssetWithoutErrors();
    asset->SetStatusAndNotify(AssetStatus::Queued);
    // Without a title, the asset leaves the queue. But its upload was already running, and the portal has now received
    // the file and given the asset an ID.
    EditTitle({asset}, "");
    asset->SetKRTID("1");
    undo.Undo();
    EXPECT_EQ(asset->Status(), AssetStatus::QueuedSubmit) << "the file would be uploaded a second time";
}

TEST_F(UndoTest, UndoRestoresTheStatusAfterAChangeOfReleases) {
    const auto uploaded = AddAssetWithoutErrors("1");
    uploaded->SetStatusAndNotify(AssetStatus::ReadySubmit);
    EditReleases(uploaded, {.releases = {AddRelease()->ID()}});
    EXPECT_NE(uploaded->Status(), AssetStatus::ReadySubmit) << "the release must be uploaded before the submission";
    undo.Undo();
    EXPECT_EQ(uploaded->Status(), AssetStatus::ReadySubmit);
}

TEST_F(UndoTest, IfADeletedTitleIsRestoredTheAssetIsQueuedForTheSameStepAgain) {
    // An asset without a title has an error, so it leaves the upload queue. If the user undoes this edit, the asset
    // returns there. An uploaded asset can be queued for one of two steps: the upload of its releases, or its
    // submission.
    const auto uploaded = AddAssetWithoutErrors("1");
    Asset untitledWithRelease;
    untitledWithRelease.Change([](AssetFields& f) { f.ReleaseRefs.Edit().Add(AddRelease()->ID()); });
    const auto titleAndReleases = PasteFlags(PasteFlag::Title) | PasteFlag::Releases;

    const struct {
        const char* label;
        std::function<void()> run;
    } edits[] = {
        {.label = "the user deletes the title", .run = [&] { EditTitle({uploaded}, ""); }},
        // With a new release, the asset would need another step. The undo must not queue it for that one.
        {.label = "the user pastes an empty title and a release",
         .run =
             [&] {
                 undo.PushAndDo(
                     std::make_unique<UndoAsset>(AssetList{uploaded}, untitledWithRelease, titleAndReleases));
             }},
    };

    for (const AssetStatus queued : {AssetStatus::QueuedReleases, AssetStatus::QueuedSubmit})
        for (const auto& [label, run] : edits) {
            SCOPED_TRACE(label);
            uploaded->SetStatusAndNotify(queued);
            run();
            EXPECT_FALSE(uploaded->IsInQueue()) << "an asset without a title is still in the upload queue";
            undo.Undo();
            EXPECT_EQ(uploaded->Status(), queued);
        }
}

TEST_F(UndoTest, UndoKeepsATermThatTheProgramHasAddedSinceTheEdit) {
    const auto oak = AddAsset("Oak");
    EditTitle({oak}, "Oaks");
    // The program looks up keywords in the agency's vocabulary, and adds terms like this. It isn't an edit of the user.
    UndoAssetTagTerms({oak}, {.termsToAdd = {ForestTerm}, .updateStatus = false}).Do({});
    undo.Undo();
    EXPECT_TRUE(oak->TermRefs().Exists(ForestTerm));
    EXPECT_TRUE(HasUnsentEdits(oak)) << "the portal doesn't get the term";
}

TEST_F(UndoTest, AfterTheUndoOfTwoSentEditsBothOldValuesMustBeSent) {
    const auto oak = AddAsset("Oak");
    EditTitle({oak}, "Tree");
    EditCity({oak}, "Reine");
    LetPortalConfirmAllEdits(*oak);
    undo.Undo();
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_EQ(oak->City(), "");
    EXPECT_TRUE(IsUnsent(*oak, FieldDef::Title)) << "the portal keeps the new title";
    EXPECT_TRUE(IsUnsent(*oak, FieldDef::City)) << "the portal keeps the new city";
}

TEST_F(UndoTest, UndoSendsTheOldValueIfThePortalHasOnlyTheBeginningOfTheTypedText) {
    const auto oak = AddAsset("Oak");
    // One undo reverts both edits. The portal has received only the first of them.
    EditTitle({oak}, "Tree");
    LetPortalConfirmAllEdits(*oak);
    EditTitle({oak}, "Trees");
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_TRUE(HasUnsentEdits(oak)) << "the portal keeps the title \"Tree\"";
}

TEST_F(UndoTest, RemovingAllTagsAndItsUndoDoNotChangeTheStatus) {
    // After most edits, the program checks the asset for errors, and sets its status to New if there are any. But tags,
    // which are keywords without a term of the agency's vocabulary, can't cause errors. So removing them needs no
    // check. This asset would show one: it has no title, which is an error, but its status is still Ready.
    const auto untitled = AddAsset("", AssetStatus::Ready);
    Keywords tags;
    tags.Add("bark", false);
    untitled->SetKeywords(tags);
    undo.PushAndDo(std::make_unique<UndoAssetTagDeleteAll>(AssetList{untitled}));
    EXPECT_EQ(untitled->Status(), AssetStatus::Ready);
    undo.Undo();
    EXPECT_EQ(untitled->Status(), AssetStatus::Ready);
}

TEST_F(UndoTest, AfterTheUndoOfRemovedTagsTheRedoCommandDescribesThisUndo) {
    // Usually, the redo command describes the edit that it makes again. After the undo of "remove all tags", it instead
    // says how many assets have got their tags back.
    const auto asset = AddAssetWithTermsAndTags({}, {"bark"});
    undo.PushAndDo(std::make_unique<UndoAssetTagDeleteAll>(AssetList{asset}));
    undo.Undo();
    EXPECT_EQ(undo.TopRedoDescription(), "Restored the tags of 1 of 1 asset");
}

TEST_F(UndoTest, ASyncThatChangesAnAssetDeletesTheHistory) {
    const auto oak = AddAsset("Oak");
    EditTitle({oak}, "Tree");
    // The sync stores the title that the asset has on the portal.
    const auto synced = std::make_shared<Asset>(*oak);
    synced->SetTitle("Beech");
    Dbs::Assets().AddOrUpdate(synced, false);
    EXPECT_FALSE(undo.UndoIsPossible());
    EXPECT_EQ(shownTexts.back(), "") << "the window still tells about an edit that can't be undone";
    undo.Undo();
    EXPECT_EQ(oak->Title(), "Beech");
}

TEST_F(UndoTest, UndoRestoresTheDefaultCountryOfNewAssets) {
    const auto* norway = Refs::Countries().GetForIsoCode("NO");
    const auto* spain = Refs::Countries().GetForIsoCode("ES");
    // New assets get the country that the user has chosen last.
    const auto getCountryOfNewAssets = [] { return Dbs::Admin().ShootCountry(); };
    Dbs::Admin().SetShootCountry(norway);
    undo.PushAndDo(std::make_unique<UndoAssetShootCountry>(AssetList{AddAsset("Oak"), AddAsset("Ash")}, spain));
    EXPECT_EQ(getCountryOfNewAssets(), spain);
    undo.Undo();
    EXPECT_EQ(getCountryOfNewAssets(), norway);
}

TEST_F(UndoTest, OneEditCanAddAndRemoveTagsAndTerms) {
    constexpr qint32 BarkTerm = 5, TreeTerm = 6;
    const auto asset = AddAssetWithTermsAndTags({BarkTerm, TreeTerm}, {"bark"});
    EditTagsAndTerms(
        {asset},
        {.tagsToRemove = {"bark"}, .tagsToAdd = {"Leaf"}, .termsToRemove = {BarkTerm}, .termsToAdd = {ForestTerm}});
    EXPECT_EQ(asset->TermRefs().IDs, (std::vector{TreeTerm, ForestTerm}));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("leaf")) << "tags are stored in lower case";
    undo.Undo();
    EXPECT_EQ(asset->TermRefs().IDs, (std::vector{BarkTerm, TreeTerm}));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("bark"));
}

TEST_F(UndoTest, RemovingAllTermsTellsHowManyAssetsHadAny) {
    const auto withTerm = AddAssetWithTermsAndTags({ForestTerm}, {}), withoutTerm = AddAssetWithTermsAndTags({}, {});
    undo.PushAndDo(std::make_unique<UndoAssetTermDeleteAll>(AssetList{withTerm, withoutTerm}));
    EXPECT_EQ(shownTexts.back(), "Removed all keywords from 1 of 2 assets");
    EXPECT_EQ(withTerm->TermCount(), 0);
}

TEST_F(UndoTest, UndoBringsBackTagsAndTermsThatWereReplacedAndThenRemoved) {
    constexpr qint32 BarkTerm = 5;
    const auto asset = AddAssetWithTermsAndTags({BarkTerm}, {"bark"});
    EditTagsAndTerms(
        {asset},
        {.tagsToRemove = {"bark"}, .tagsToAdd = {"leaf"}, .termsToRemove = {BarkTerm}, .termsToAdd = {ForestTerm}});
    undo.PushAndDo(std::make_unique<UndoAssetTermDeleteAll>(AssetList{asset}));
    undo.PushAndDo(std::make_unique<UndoAssetTagDeleteAll>(AssetList{asset}));
    EXPECT_EQ(asset->TermCount(), 0);
    EXPECT_EQ(asset->Keywords().Count(), 0);
    while (undo.UndoIsPossible())
        undo.Undo();
    EXPECT_EQ(asset->TermRefs().IDs, std::vector{BarkTerm});
    EXPECT_EQ(asset->Keywords().Texts, QStringList("bark"));
}

TEST_F(UndoTest, APastedTagIsLookedUpInTheLanguageInWhichItWasTyped) {
    // In French, "pain" means bread. The program hasn't looked up this tag in the agency's vocabulary yet.
    const QHash<QString, QString> lookUpPainInFrench = {{"pain", "fr"}};
    const auto source = AddAssetWithTagsPainAndCrust(lookUpPainInFrench), untagged = AddAsset("Lunch");
    PasteKeywords(source, untagged);
    // AutoMatch has the tags that the program must still look up.
    EXPECT_EQ(untagged->Keywords().AutoMatch, lookUpPainInFrench);
    undo.Undo();
    undo.Redo();
    EXPECT_EQ(untagged->Keywords().AutoMatch, lookUpPainInFrench) << "after undo and redo";
}

TEST_F(UndoTest, PastingATagThatAnAssetAlreadyHasDoesNotChangeTheLanguageOfItsLookup) {
    // The program looks up each tag in the agency's vocabulary, in the language in which the user has typed it. Both
    // assets have the tags "pain" and "crust". For the first one, "pain" is a French word, which means bread, and
    // "crust" was already looked up. For the second one, both must still be looked up in English.
    const QHash<QString, QString> lookUpBothInEnglish = {{"pain", "en"}, {"crust", "en"}};
    const auto french = AddAssetWithTagsPainAndCrust({{"pain", "fr"}});
    const auto english = AddAssetWithTagsPainAndCrust(lookUpBothInEnglish);
    PasteKeywords(french, english);
    const auto& pendingLookups = english->Keywords().AutoMatch;
    EXPECT_EQ(pendingLookups, lookUpBothInEnglish);
    EXPECT_FALSE(undo.UndoIsPossible()) << "the paste has changed nothing, but can be undone";
}

TEST_F(UndoTest, APasteThatReplacesAllTagsAlsoReplacesTheLanguagesOfTheirLookup) {
    // The program must still look up these tags in the agency's vocabulary. In French, "pain" means bread.
    const QHash<QString, QString> lookUpPainInFrench = {{"pain", "fr"}};
    const QHash<QString, QString> lookUpBothInEnglish = {{"pain", "en"}, {"crust", "en"}};
    const auto source = AddAssetWithTagsPainAndCrust(lookUpPainInFrench);
    const auto target = AddAssetWithTagsPainAndCrust(lookUpBothInEnglish);
    PasteKeywords(source, target, PasteFlags(PasteFlag::Keywords) | PasteFlag::ReplaceKeywords);
    EXPECT_EQ(target->Keywords().AutoMatch, lookUpPainInFrench);
    undo.Undo();
    EXPECT_EQ(target->Keywords().AutoMatch, lookUpBothInEnglish);
    undo.Redo();
    EXPECT_EQ(target->Keywords().AutoMatch, lookUpPainInFrench);
}

TEST_F(UndoTest, APastedTagThatWasLookedUpMeanwhileIsReplacedByItsTerm) {
    const auto source = AddAssetWithTagsPainAndCrust({{"pain", "en"}, {"crust", "en"}}), target = AddAsset("Supper");
    // The program has found a term for the tag "crust", but hasn't replaced the tag in the source yet.
    TermRefs crustTerm;
    crustTerm.Add(Dbs::Terms().FindOrAddTerm("crust")->ID());
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>("crust", crustTerm));
    PasteKeywords(source, target);
    EXPECT_EQ(target->TermRefs(), crustTerm);
    EXPECT_EQ(target->Keywords().Texts, QStringList("pain")) << "the asset has the tag and its term";
}

TEST_F(UndoTest, AddingAReleaseThatTheAssetAlreadyHasIsNoEdit) {
    const auto asset = AddAsset("Oak");
    const QUuid release = AddRelease()->ID();
    EditReleases(asset, {.releases = {release}});
    EditReleases(asset, {.releases = {release}});
    EXPECT_EQ(shownTexts, QStringList("Changed the releases of 1 asset"));
    EXPECT_EQ(undo.UndoCount(), 1);
}

TEST_F(UndoTest, UndoDoesNotBringBackAReleaseThatWasDeletedFromTheCatalogue) {
    const auto asset = AddAsset("Oak");
    const QUuid deletedLater = AddRelease()->ID(), replacement = AddRelease()->ID();
    EditReleases(asset, {.releases = {deletedLater}});
    EditReleases(asset, {.releases = {replacement}, .replaceAll = true});
    EXPECT_EQ(asset->ReleaseRefs().IDs(), std::vector{replacement});
    WaitFor(Dbs::Releases().Remove(deletedLater));
    undo.Undo();
    EXPECT_EQ(asset->ReleaseCount(), 0) << "the asset refers to a release that no longer exists";
}

TEST_F(UndoTest, ASecondEditOfManyAssetsBeginsOnlyWhenTheFirstIsFinished) {
    const AssetList assets = AddManyAssets("Old");
    // This edit runs in time slices, so that the window can handle input in between.
    EditTitle(assets, "New");
    EXPECT_TRUE(undo.IsBusy()) << "the edit of many assets has blocked the window until it was finished";
    EditTagsAndTerms(assets, {.termsToAdd = {ForestTerm}});
    EXPECT_TRUE(std::ranges::all_of(assets, [](const auto& asset) { return asset->Title() == "New"; }))
        << "the second edit has begun, but the first one hasn't reached all assets";
    undo.FinishRunningEditNow();
}

TEST_F(UndoTest, AnEditOfManyAssetsThatIsStillRunningCanBeUndone) {
    const AssetList assets = AddManyAssets("Old");
    EditTitle(assets, "New");
    EditTagsAndTerms(assets, {.termsToAdd = {ForestTerm}});
    ASSERT_TRUE(undo.IsBusy());
    undo.Undo();
    ASSERT_TRUE(RunUntil([&] { return !undo.IsBusy(); }));
    EXPECT_TRUE(std::ranges::none_of(assets, [](const auto& asset) { return asset->TermRefs().Exists(ForestTerm); }));
    EXPECT_TRUE(std::ranges::all_of(assets, [](const auto& asset) { return asset->Title() == "New"; }))
        << "undo has also reverted the edit before";
    EXPECT_EQ(shownTexts.size(), 3) << "there must be a text about each edit, and one about the undo";
}

TEST_F(UndoTest, AnEditOfManyAssetsIsFinishedEvenIfTheUndoHistoryIsDeletedMeanwhile) {
    // The program finishes the first edit before it begins the second one. So when the history is deleted, it contains
    // the first edit, and the second one is still running. That one must not be added to the history later.
    const AssetList assets = AddManyAssets("Old");
    EditTitle(assets, "New");
    EditTagsAndTerms(assets, {.termsToAdd = {ForestTerm}});
    ASSERT_TRUE(undo.IsBusy());
    undo.Clear();
    ASSERT_TRUE(RunUntil([&] { return !undo.IsBusy(); }));
    EXPECT_TRUE(std::ranges::all_of(assets, [](const auto& asset) { return asset->TermRefs().Exists(ForestTerm); }))
        << "the running edit hasn't reached all assets";
    EXPECT_FALSE(undo.UndoIsPossible()) << "the history still contains an edit";
}

TEST_F(UndoTest, UndoRestoresAChangeThatWasMadeWhileTheEditWasRunning) {
    const AssetList assets = AddManyAssets("Old");
    EditTitle(assets, "New");
    ASSERT_TRUE(undo.IsBusy());
    // The running edit hasn't reached the last asset yet.
    assets.back()->SetTitle("Corrected");
    undo.FinishRunningEditNow();
    EXPECT_EQ(assets.back()->Title(), "New");
    undo.Undo();
    undo.FinishRunningEditNow();
    EXPECT_EQ(assets.front()->Title(), "Old");
    EXPECT_EQ(assets.back()->Title(), "Corrected");
}

} // namespace

} // namespace Velmora

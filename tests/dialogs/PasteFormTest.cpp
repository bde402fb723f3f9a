/*
 * Drives the dialog that copies metadata from one source asset to a list of targets, and checks
 * the results in the assets, the undo stack and the dialog's widgets. Each dialog test adds its
 * assets to the database first, opens the controller with source and targets, and then confirms,
 * cancels or only reads the window. The last test skips the dialog and pushes the undo step
 * directly. The chosen fields outlive a dialog, so some tests open it twice to see what was
 * remembered.
 */
#include "DialogTest.h"
#include "dialogs/PasteFormController.h"
#include "submission/Releases.h"
#include "undo/UndoAsset.h"
#include "undo/UndoHandler.h"

namespace Velmora {

namespace {

class PasteFormTest : public DialogTest {
protected:
    // Gives four fields an empty rule for the type of a default asset. A field without an entry,
    // such as the shot speed, is expected to be disabled in the dialog, so a test that pastes
    // another restricted field needs it in this list.
    PasteFormTest() {
        Dbs::Admin().Change([](AdminFields& f) {
            auto& rules = f.FieldRestrictions.ByType[Asset().APIType()].Fields;
            for (const FieldDef field :
                 {FieldDef::Title, FieldDef::Description, FieldDef::ShootCountry, FieldDef::VisualColor})
                rules[field] = {};
        });
    }

    // Stores an asset with exactly one keyword term. Tests give source and target different terms
    // (1 and 2) to tell an added keyword from a replaced one.
    static std::shared_ptr<Asset> Add(const QString& title, const QString& description, qint32 term) {
        const auto asset = std::make_shared<Asset>();
        asset->SetTitle(title);
        asset->SetDescription(description);
        TermRefs terms;
        terms.Add(term);
        asset->SetTermRefs(terms);
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    // Adding assets must not leave undo steps here: after 1200 additions and one paste, the
    // expected count is 1.
    UndoHandler& undo_ = Dbs::UndoHandler();
};

TEST_F(PasteFormTest, OneUndoRevertsAPasteIntoMoreThanAThousandAssets) {
    // An edit of so many assets runs in time slices.
    const auto source = Add("Harbour", "At dawn.", 1);
    // Only the source gets a release, so a count of 1 on a target proves that it was pasted.
    ReleaseRefs releases;
    releases.Add(Dbs::Releases().AddOrUpdate(std::make_shared<Release>())->ID());
    source->SetReleaseRefs(releases);
    AssetList targets;
    while (targets.size() < 1200)
        targets.push_back(Add("Boat", "A boat.", 2));
    // This refers to the live asset and shows each later change, while the copy below keeps the
    // state before the paste.
    const Asset& last = *targets.back();
    const Asset before(last);

    Open<PasteFormController>(source, targets);
    EXPECT_EQ(Find<NSLabel>(Find<QWidget>(Window(), "target"), "id").text(),
              Env::rsc(Phrase::AssetsWithCount, targets.size()));
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(undo_.UndoCount(), 1);
    EXPECT_EQ(undo_.TopUndoDescription(), Env::rsc(Phrase::PastedMetadata, targets.size()));

    // The first pass checks the paste, then undoes and redoes it. The second pass checks what that
    // redo has restored.
    for (const char* when : {"after pasting", "after a redo"}) {
        SCOPED_TRACE(when);
        EXPECT_EQ(last.Title(), "Harbour");
        EXPECT_EQ(last.Description(), "A boat. At dawn.");
        // The target's own term 2 stays in front and the source's term 1 is appended, just as the
        // description is.
        EXPECT_EQ(last.TermRefs().IDs, (std::vector{2, 1}));
        EXPECT_EQ(last.ReleaseCount(), 1);
        EXPECT_TRUE(last.StockDirty()) << "the pasted values won't be sent to the portal";
        undo_.Undo();
        // Completes the remaining time slices at once. Without this, the comparison could read an
        // asset that the undo hasn't reached yet.
        undo_.FinishRunningEditNow();
        EXPECT_TRUE(last.Data() == before.Data()) << "a part of the asset is different after the undo";
        undo_.Redo();
        undo_.FinishRunningEditNow();
    }
}

TEST_F(PasteFormTest, PastingChangesNeitherTheSourceNorASubmittedAsset) {
    const auto source = Add("Harbour", "At dawn.", 1);
    const auto submitted = Add("Boat", "A boat.", 2), editable = Add("Boat", "A boat.", 2);
    submitted->SetStatus(AssetStatus::Submitted);
    // The source is deliberately among its own targets. Of the three assets, only the editable one
    // may change, so the undo text must count 1.
    Open<PasteFormController>(source, AssetList{source, submitted, editable});
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(source->Description(), "At dawn.") << "the source was pasted into itself";
    EXPECT_EQ(submitted->Title(), "Boat") << "a submitted asset has changed";
    EXPECT_EQ(editable->Title(), "Harbour");
    constexpr size_t ChangedCount = 1;
    EXPECT_EQ(undo_.TopUndoDescription(), Env::rsc(Phrase::PastedMetadata, ChangedCount));
}

TEST_F(PasteFormTest, AWarningCountsTheOtherSelectedAssetsThatTheAgencyHasSentBack) {
    using enum AssetStatus;
    AssetList assets;
    // The first asset becomes the source and isn't counted. Of the other three, Revise and
    // QueuedResubmit count as sent back and New doesn't, which gives 2.
    for (const AssetStatus status : {Revise, Revise, QueuedResubmit, New}) {
        assets.push_back(Add("Boat", "A boat.", 2));
        assets.back()->SetStatus(status);
    }
    Open<PasteFormController>(assets[0], assets);
    EXPECT_EQ(Text("sentBack"), "The agency has sent back 2 of these assets to be revised.");
    EXPECT_TRUE(Find<QWidget>(Window(), "sentBack").isVisible());

    // If the user has selected a single asset, the warning isn't needed.
    Open<PasteFormController>(assets[0], AssetList{assets[1]});
    // The single target has the status Revise, so the warning is hidden because of the number of
    // targets, not their status.
    EXPECT_FALSE(Find<QWidget>(Window(), "sentBack").isVisible());
}

TEST_F(PasteFormTest, TheDialogSaysHowLongTheDescriptionOfTheSourceIs) {
    Open<PasteFormController>(Add("Harbour", "At dawn.", 1), AssetList{Add("Boat", "A boat.", 2)});
    EXPECT_EQ(Button("pasteDescription").text(), "Description (8 characters)");
}

TEST_F(PasteFormTest, CancelPastesNothingAndForgetsTheChosenFields) {
    const auto source = Add("Harbour", "At dawn.", 1);
    const auto target = Add("Boat", "A boat.", 2);
    Open<PasteFormController>(source, AssetList{target});
    // At first, the description is chosen. The click changes that.
    Click({"pasteDescription"});
    EXPECT_FALSE(Button("clearDescription").isEnabled())
        << "the user can choose to replace the description, although it isn't pasted";
    Click({"cancel"});
    // Cancelling must leave no undo step, not even an empty one.
    EXPECT_EQ(undo_.UndoCount(), 0);

    Open<PasteFormController>(source, AssetList{target});
    // When the dialog opens again, the description is chosen as before.
    EXPECT_TRUE(Button("pasteDescription").isChecked());
}

TEST_F(PasteFormTest, OkPastesOnlyTheChosenFieldsAndRemembersThem) {
    const auto source = Add("Harbour", "At dawn.", 1);
    const auto target = Add("Boat", "A boat.", 2);
    Open<PasteFormController>(source, AssetList{target});
    // At first, title, description, keywords and releases are chosen, and "Replace" is off. So the source's description
    // and keywords would be added to those of the target.
    Click({"pasteTitle", "clearDescription", "clearKeywords"});
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(target->Title(), "Boat") << "the title was pasted, although the user has unchecked it";
    EXPECT_EQ(target->Description(), "At dawn.") << "the old description wasn't replaced";
    EXPECT_EQ(target->TermRefs().IDs, std::vector{1}) << "the old keyword wasn't replaced";

    // Unlike after Cancel, the choices must survive here because the dialog was confirmed.
    Open<PasteFormController>(source, AssetList{target});
    EXPECT_FALSE(Button("pasteTitle").isChecked());
    EXPECT_TRUE(Button("clearKeywords").isChecked());
}

TEST_F(PasteFormTest, OnlyFieldsThatThePortalAllowsForTheSourceAreOffered) {
    // In this test, the portal allows a color for photos, but no shot speed.
    const auto chooseAllFields = [] { Dbs::Options().SetFlag(FlagBank::Paste, true, ~0); };
    chooseAllFields();
    Open<PasteFormController>(Add("Harbour", {}, 1), AssetList{Add("Boat", {}, 2)});
    EXPECT_TRUE(Button("pasteColor").isEnabled() && Button("pasteColor").isChecked());
    EXPECT_FALSE(Button("pasteShotSpeed").isEnabled() || Button("pasteShotSpeed").isChecked());
    EXPECT_FALSE(Button("pasteCity").isVisible()) << "Lumbre has no such field";
    ASSERT_TRUE(Confirm()) << "a field of the source could not be pasted";
    EXPECT_TRUE(Platform().alerts.isEmpty());
}

TEST_F(PasteFormTest, PastingAnEmptyDescriptionChangesNothing) {
    const auto source = Add("Harbour", "", 1), target = Add("Boat", "A boat.", 1);
    // Pastes the description flag alone. The source's text is empty, so the step has nothing to
    // change and must not stay on the undo stack.
    undo_.PushAndDo(std::make_unique<UndoAsset>(AssetList{target}, *source, PasteFlag::Description));
    EXPECT_EQ(target->Description(), "A boat.");
    EXPECT_EQ(undo_.UndoCount(), 0) << "the user can undo a paste that has changed nothing";
}

} // namespace

} // namespace Velmora

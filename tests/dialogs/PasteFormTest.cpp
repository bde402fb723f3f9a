#include "DialogTest.h"
#include "dialogs/PasteFormController.h"
#include "submission/Releases.h"
#include "undo/UndoAsset.h"
#include "undo/UndoHandler.h"

namespace Velmora {

namespace {

class PasteFormTest : public DialogTest {
protected:
    PasteFormTest() {
        Dbs::Admin().Change([](AdminFields& f) {
            auto& rules = f.FieldRestrictions.ByType[Asset().APIType()].Fields;
            for (const FieldDef field :
                 {FieldDef::Title, FieldDef::Description, FieldDef::ShootCountry, FieldDef::VisualColor})
                rules[field] = {};
        });
    }

    static std::shared_ptr<Asset> Add(const QString& title, const QString& description, qint32 term) {
        const auto asset = std::make_shared<Asset>();
        asset->SetTitle(title);
        asset->SetDescription(description);
        TermRefs terms;
        terms.Add(term);
        asset->SetTermRefs(terms);
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    UndoHandler& undo_ = Dbs::UndoHandler();
};

TEST_F(PasteFormTest, OneUndoRevertsAPasteIntoMoreThanAThousandAssets) {
    const auto source = Add("Harbour", "At dawn.", 1);
    ReleaseRefs releases;
    releases.Add(Dbs::Releases().AddOrUpdate(std::make_shared<Release>())->ID());
    source->SetReleaseRefs(releases);
    constexpr size_t TargetCount = 1200;
    AssetList targets = {source};
    while (targets.size() < TargetCount)
        targets.push_back(Add("Boat", "A boat.", 2));
    targets[1]->SetStatus(AssetStatus::Submitted);
    const Asset before(*targets.back());

    Open<PasteFormController>(source, targets);
    EXPECT_EQ(Button("pasteDescription").text(), "Description (8 characters)");
    EXPECT_EQ(Find<NSLabel>(Find<QWidget>(Window(), "target"), "id").text(),
              Env::rsc(Phrase::AssetsWithCount, TargetCount));
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(undo_.UndoCount(), 1);
    const size_t changedCount = TargetCount - 2;
    EXPECT_EQ(undo_.TopUndoDescription(), Env::rsc(Phrase::PastedMetadata, changedCount));
    EXPECT_EQ(source->Description(), "At dawn.") << "the source was pasted into itself";
    EXPECT_EQ(targets[1]->Title(), "Boat") << "a submitted asset has changed";

    for (const char* step : {"after pasting", "after a redo"}) {
        SCOPED_TRACE(step);
        const Asset& last = *targets.back();
        EXPECT_EQ(last.Title(), "Harbour");
        EXPECT_EQ(last.Description(), "A boat. At dawn.");
        EXPECT_EQ(last.TermRefs().IDs, (std::vector{2, 1}));
        EXPECT_EQ(last.ReleaseCount(), 1);
        EXPECT_TRUE(last.StockDirty());
        undo_.Undo();
        undo_.FinishRunningEdit();
        EXPECT_TRUE(last.Data() == before.Data());
        undo_.Redo();
        undo_.FinishRunningEdit();
    }
}

TEST_F(PasteFormTest, OnlyChosenFieldsArePastedAndOnlyOkRemembersTheChoice) {
    const auto source = Add("Harbour", "At dawn.", 1);
    const auto target = Add("Boat", "A boat.", 2);
    Open<PasteFormController>(source, AssetList{target});
    Click({"pasteDescription"});
    EXPECT_FALSE(Button("clearDescription").isEnabled());
    Click({"cancel"});
    EXPECT_EQ(undo_.UndoCount(), 0);

    Open<PasteFormController>(source, AssetList{target});
    Click({"pasteTitle", "clearDescription", "clearKeywords"});
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(target->Title(), "Boat");
    EXPECT_EQ(target->Description(), "At dawn.");
    EXPECT_EQ(target->TermRefs().IDs, std::vector{1});

    Open<PasteFormController>(source, AssetList{target});
    EXPECT_FALSE(Button("pasteTitle").isChecked());
    EXPECT_TRUE(Button("clearKeywords").isChecked());
}

TEST_F(PasteFormTest, OnlyFieldsThatThePortalAllowsForTheSourceAreOffered) {
    Dbs::Options().SetFlag(FlagBank::Paste, true, ~0);
    Open<PasteFormController>(Add("Harbour", {}, 1), AssetList{Add("Boat", {}, 2)});
    EXPECT_TRUE(Button("pasteColor").isEnabled() && Button("pasteColor").isChecked());
    EXPECT_FALSE(Button("pasteShotSpeed").isEnabled() || Button("pasteShotSpeed").isChecked());
    EXPECT_FALSE(Button("pasteCity").isVisible()) << "Lumbre has no such field";
    ASSERT_TRUE(Confirm()) << "a field of the source could not be pasted";
    EXPECT_TRUE(Platform().alerts.isEmpty());
}

TEST_F(PasteFormTest, PastingAnEmptyDescriptionChangesNothing) {
    const AssetList targets = {Add({}, "A boat.", 1)};
    undo_.PushAndDo(std::make_unique<UndoAsset>(targets, *Add({}, {}, 1), PasteFlag::Description));
    EXPECT_EQ(targets[0]->Description(), "A boat.");
    EXPECT_EQ(undo_.UndoCount(), 0);
}

} // namespace

} // namespace Velmora

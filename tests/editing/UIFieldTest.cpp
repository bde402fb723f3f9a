#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "editing/UITextField.h"
#include "runtime/Dbs.h"
#include "support/CommonFieldRules.h"
#include "support/TestWorld.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoHandler.h"

namespace Velmora {

namespace {

/// A field without a screen. The real ones are tried with the pane that they are in.
class TypedText final : public ITextBoxVM {
public:
    void Type(const QString& text) {
        text_ = text;
        Changed();
    }

    QString Text() const override { return text_; }

    void SetText(const QString& text) override { text_ = text; }

    void SetSilentText(const QString& text) override { text_ = text; }

    void SetEnabled(bool) override {}

    void SetVisible(bool) override {}

    void SetBackgroundColor(const QString&) override {}

    void SetPlaceholder(const QString& text) override { placeholder = text; }

    QString placeholder;

private:
    QString text_;
};

using UIFieldTest = TestWorld;

/// The editor of one field of some assets. It gets their news as time passes, as in the form.
class FieldEditor {
public:
    FieldEditor(FieldDef field, AssetList assets) : assets_(std::move(assets)), field_(field, {box}) {
        field_.OnLoad();
        Show(ThrottleReason::OtherItems);
    }

    void Wait(qint64 milliseconds) {
        clock_.Advance(milliseconds);
        Show(ThrottleReason::DataChanged);
    }

    void Show(ThrottleReason reason) { field_.ModelToView(reason, std::make_shared<AssetDigest>(assets_)); }

    TypedText box;

private:
    ManualClock clock_;
    const AssetList assets_;
    UITextField field_;
};

TEST_F(UIFieldTest, UnloadingAFieldStoresItsTextButDestroyingItDoesNot) {
    AllowCommonFields();
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    ManualClock clock;
    TypedText box;
    const auto open = [&] {
        auto field = std::make_unique<UITextField>(FieldDef::Description, FieldControls{box});
        field->OnLoad();
        field->ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(AssetDigest::AssetList{asset}));
        return field;
    };
    auto field = open();
    box.Type("A lane.");
    field->OnUnload();
    EXPECT_EQ(asset->Description(), "A lane.");
    field = open();
    box.Type("A lane in autumn.");
    field.reset();
    box.Type("Nobody listens.");
    clock.Advance(5000);
    EXPECT_EQ(asset->Description(), "A lane.");
}

TEST_F(UIFieldTest, TheUserCanTypeWhileALockedAssetIsAlsoSelected) {
    AllowCommonFields();
    const auto fresh = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    const auto submitted = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    fresh->SetDescription("A shed");
    submitted->SetDescription("A lane");
    submitted->SetCoreStatus(AssetStatus::Submitted);
    ManualClock clock;
    TypedText box;
    UITextField field(FieldDef::Description, FieldControls{box});
    const auto show = [&](ThrottleReason reason) {
        field.ModelToView(reason, std::make_shared<AssetDigest>(AssetDigest::AssetList{fresh, submitted}));
    };
    field.OnLoad();
    show(ThrottleReason::OtherItems);
    box.Type("Red ba");
    clock.Advance(1000);
    show(ThrottleReason::DataChanged);
    box.Type(box.Text() + "rn");
    clock.Advance(1000);
    EXPECT_EQ(fresh->Description(), "Red barn");

    box.Type("Red barns");
    Dbs::UndoHandler().Undo();
    show(ThrottleReason::DataChanged);
    clock.Advance(1000);
    EXPECT_EQ(fresh->Description(), "A shed") << "what still waited is taken back with the rest";
    EXPECT_EQ(box.Text(), "");
}

TEST_F(UIFieldTest, DeletingOrReplacingSeveralCharactersCanBeUndoneAlone) {
    AllowCommonFields();
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    ManualClock clock;
    TypedText box;
    UITextField field(FieldDef::Description, FieldControls{box});
    field.OnLoad();
    for (const bool isStored : {false, true})
        for (const char* slip :
             {"x", "", "A lx", "xane", "A xe", "A lane, pasted over itself, and mxre", "A lane at n"}) {
            SCOPED_TRACE(slip);
            asset->SetDescription("A shed");
            field.ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(AssetDigest::AssetList{asset}));
            for (const char* text : {"A she", "A sh", "A s", "A ", "A l", "A la", "A lan", "A lane", "A lane ",
                                     "A lane a", "A lane at", "A lane at ", "A lane at no", "A lane at noo"})
                box.Type(text);
            clock.Advance(isStored ? 1000 : 0);
            box.Type(slip);
            clock.Advance(1000);
            EXPECT_EQ(asset->Description(), slip);
            Dbs::UndoHandler().Undo();
            EXPECT_EQ(asset->Description(), "A lane at noo");
            Dbs::UndoHandler().Undo();
            EXPECT_EQ(asset->Description(), "A shed");
        }
}

TEST_F(UIFieldTest, EmptyingAFieldRestoresTheDifferentTextsThatTypingReplaced) {
    AllowCommonFields();
    const auto shed = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    const auto lane = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    const auto leave = [] {
        Dbs::UndoHandler().CommitRequested();
        Dbs::UndoHandler().CloseOpenEdit();
    };
    const auto sync = [] { Dbs::UndoHandler().Clear(); };

    const struct {
        const char* how;
        std::vector<const char*> typed;
        qint64 pause;
        bool isGivenBack = true;
        std::function<void()> meanwhile = [] {};
    } cases[] = {
        {"before it was stored", {"wo", ""}, 0},
        {"after that", {"wo", ""}, 1000},
        {"letter by letter", {"wo", "w", ""}, 1000},
        {"when more was typed", {"wo", "word", "word by word", " "}, 900},
        {"again", {"wo", "", "word", ""}, 1000},
        {"during a sync", {"wo", "wor", ""}, 1000, true, sync},
        {"on purpose, later", {"wo", ""}, 5100, false},
        {"on purpose, from another field", {"wo", ""}, 0, false, leave},
    };

    for (const auto& [how, typed, pause, isGivenBack, meanwhile] : cases) {
        SCOPED_TRACE(how);
        shed->SetDescription("A shed");
        lane->SetDescription("A lane");
        FieldEditor editor(FieldDef::Description, {shed, lane});
        for (const char* text : typed) {
            editor.box.Type(text);
            editor.Wait(pause);
            meanwhile();
        }
        editor.Wait(1000);
        editor.Wait(100);
        EXPECT_EQ(shed->Description(), isGivenBack ? "A shed" : "");
        EXPECT_EQ(lane->Description(), isGivenBack ? "A lane" : "");
        EXPECT_EQ(editor.box.placeholder, isGivenBack ? "<multiple values>" : "");
    }
}

TEST_F(UIFieldTest, UndoAfterEmptyingAFieldBringsBackTheTypedText) {
    AllowCommonFields();
    const auto shed = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    const auto lane = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    auto& undo = Dbs::UndoHandler();
    for (const qint64 pause : {0, 1000}) {
        shed->SetDescription("A shed");
        undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{lane}, FieldDef::Description, QString("A lane")));
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.box.Type("A shed in a lane");
        editor.Wait(pause);
        editor.box.Type("");
        undo.Undo();
        EXPECT_EQ(lane->Description(), "A shed in a lane");
        undo.Redo();
        EXPECT_EQ(lane->Description(), "A lane") << "whoever took back too much";
        undo.Undo();
        undo.Undo();
        EXPECT_EQ(shed->Description(), "A shed");
        EXPECT_EQ(lane->Description(), "A lane");
        undo.Redo();
        EXPECT_EQ(lane->Description(), "A shed in a lane");
    }
}

TEST_F(UIFieldTest, EmptyingAFieldAlsoRestoresATextThatASyncHasFetched) {
    AllowCommonFields();
    const auto shed = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    const auto lane = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    for (const bool isUndone : {false, true}) {
        shed->SetDescription("A shed");
        lane->SetDescription("A lane");
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.box.Type("wo");
        editor.Wait(1000);
        const auto news = std::make_shared<Asset>(*shed);
        news->SetDescription("Their shed");
        Dbs::Assets().AddOrUpdate(news, false);
        editor.box.Type("wor");
        editor.Wait(1000);
        if (isUndone)
            Dbs::UndoHandler().Undo();
        else
            editor.box.Type("");
        editor.Wait(1000);
        EXPECT_EQ(shed->Description(), "Their shed");
        EXPECT_EQ(lane->Description(), "A lane");
    }
}

TEST_F(UIFieldTest, EmptyingAFieldRestoresTheTextsAfterASyncHasMadeThemDiffer) {
    AllowCommonFields();
    const auto shed = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    const auto lane = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    for (const char* before : {"", "A lane"}) {
        SCOPED_TRACE(before);
        shed->SetDescription({});
        lane->SetDescription(before);
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.box.Type("A shed in a lane");
        editor.Wait(1000);
        const auto news = std::make_shared<Asset>(*lane);
        news->SetDescription("Their lane");
        Dbs::Assets().AddOrUpdate(news, false);
        editor.Wait(100);
        for (const char* text : {"wo", ""}) {
            editor.box.Type(text);
            editor.Wait(1000);
        }
        EXPECT_EQ(shed->Description(), "A shed in a lane");
        EXPECT_EQ(lane->Description(), "Their lane");
    }
}

TEST_F(UIFieldTest, AQueuedAssetStaysQueuedWhileItsTextIsReplaced) {
    AllowCommonFields();
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    const auto other = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    auto& undo = Dbs::UndoHandler();

    const struct {
        FieldDef field;
        QString before;
        std::vector<const char*> typed;
    } cases[] = {
        {FieldDef::Title, "Oak", {"", "Old oak"}},
        {FieldDef::EventID, "", {"12", "1234567"}},
        {FieldDef::EventID, "1234567", {"76", "5", "7654321"}},
    };

    for (const auto& [field, before, typed] : cases)
        for (const bool isFinished : {true, false}) {
            SCOPED_TRACE(typed.front());
            asset->Change([&](AssetFields& f) {
                f.Title = "Oak";
                f.ShootCountry = Refs::UnitedStates();
                f.TermRefs.IDs = {1, 2, 3, 4, 5};
                f.Status = AssetStatus::Queued;
            });
            for (const auto& edited : {asset, other})
                edited->SetField(field, before);
            FieldEditor editor(field, {asset, other});
            for (const char* text : typed) {
                if (text == typed.back() && !isFinished)
                    break;
                editor.box.Type(text);
                editor.Wait(4000);
                EXPECT_EQ(asset->Status(), AssetStatus::Queued);
                EXPECT_TRUE(undo.IsBeingEdited(asset->ID())) << "or it is submitted as it was";
            }
            editor.Wait(1000);
            EXPECT_EQ(asset->GetField(field), FieldValue(QString(typed[typed.size() - (isFinished ? 1 : 2)])));
            EXPECT_EQ(asset->IsInQueue(), isFinished);
            EXPECT_TRUE(undo.IsBeingEdited(asset->ID()));
            editor.Wait(115'000);
            EXPECT_FALSE(undo.IsBeingEdited(asset->ID()));
        }

    asset->Change([](AssetFields& f) { f.Status = AssetStatus::Queued; });
    FieldEditor editor(FieldDef::Title, {asset});
    editor.box.Type("");
    undo.CommitRequested();
    EXPECT_FALSE(asset->IsInQueue()) << "nobody goes on with a field that was left";
}

TEST_F(UIFieldTest, AnAssetCountsAsBeingEditedUntilTheUserHasFinishedTheText) {
    AllowCommonFields();
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    const auto other = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    auto& undo = Dbs::UndoHandler();

    const struct {
        const char* meanwhile;
        std::function<void(FieldEditor&)> happens;
        bool isHeldBack;
    } cases[] = {
        {"the writer thinks", [](auto& editor) { editor.Wait(100'000); }, true},
        {"the writer has gone away", [](auto& editor) { editor.Wait(120'000); }, false},
        {"a slip is taken back", [&](auto&) { undo.Undo(); }, true},
        {"the first of the assets is on its way",
         [&](auto&) {
             undo.FinalCommitRequested(other->ID());
             undo.CommitRequested();
             other->SetCoreStatus(AssetStatus::Submitted);
         },
         true},
        {"the field is left", [&](auto&) { undo.FinishField(); }, false},
        {"others are shown", [&](auto& editor) { editor.Show(ThrottleReason::OtherItems); }, false},
    };

    for (const auto& [meanwhile, happens, isHeldBack] : cases) {
        SCOPED_TRACE(meanwhile);
        other->SetCoreStatus(AssetStatus::New);
        asset->SetDescription("A shed");
        FieldEditor editor(FieldDef::Description, {asset, other});
        EXPECT_FALSE(undo.IsBeingEdited(asset->ID()));
        editor.box.Type("A lane at");
        editor.Wait(3000);
        EXPECT_EQ(asset->Description(), "A lane at");
        EXPECT_TRUE(undo.IsBeingEdited(asset->ID()));
        happens(editor);
        EXPECT_EQ(undo.IsBeingEdited(asset->ID()), isHeldBack);
    }
}

} // namespace

} // namespace Velmora

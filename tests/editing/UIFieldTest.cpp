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

/// When the user has typed nothing for this long, a field stores its text.
constexpr qint64 SavePauseMs = 1000;
/// After a longer pause, the next change is an edit of its own.
constexpr qint64 MaxPauseInEditMs = 5000;

/// A text field without a widget. Other tests check the adapters of real widgets together with their pane.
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

class UIFieldTest : public TestWorld {
protected:
    UIFieldTest() { AllowCommonFields(); }

    static std::shared_ptr<Asset> AddAsset() { return Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true); }

    /// Changes the description as a sync does when somebody has edited the asset on another computer.
    static void SyncDescription(const Asset& asset, const QString& text) {
        const auto copy = std::make_shared<Asset>(asset);
        copy->SetDescription(text);
        Dbs::Assets().AddOrUpdate(copy, false);
    }
};

/// Edits one field of some assets. Wait lets time pass, and updates the field as the form does when the assets have
/// changed.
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
    const auto asset = AddAsset();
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
    box.Type("A lane in winter.");
    clock.Advance(5 * SavePauseMs);
    EXPECT_EQ(asset->Description(), "A lane.") << "a field that was destroyed has stored a text";
}

TEST_F(UIFieldTest, TheUserCanTypeWhileALockedAssetIsAlsoSelected) {
    const auto editable = AddAsset();
    const auto locked = AddAsset();
    editable->SetDescription("A shed");
    locked->SetDescription("A lane");
    locked->SetCoreStatus(AssetStatus::Submitted);
    ManualClock clock;
    TypedText box;
    UITextField field(FieldDef::Description, FieldControls{box});
    const auto show = [&](ThrottleReason reason) {
        field.ModelToView(reason, std::make_shared<AssetDigest>(AssetDigest::AssetList{editable, locked}));
    };
    field.OnLoad();
    show(ThrottleReason::OtherItems);
    box.Type("Red ba");
    clock.Advance(SavePauseMs);
    show(ThrottleReason::DataChanged);
    box.Type(box.Text() + "rn");
    clock.Advance(SavePauseMs);
    EXPECT_EQ(editable->Description(), "Red barn") << "the update has replaced what the user was typing";

    box.Type("Red barns");
    Dbs::UndoHandler().Undo();
    show(ThrottleReason::DataChanged);
    clock.Advance(SavePauseMs);
    EXPECT_EQ(editable->Description(), "A shed") << "the text that wasn't stored yet was not undone";
    EXPECT_EQ(box.Text(), "") << "the assets have different texts again, so the field must be empty";
}

TEST_F(UIFieldTest, DeletingOrReplacingSeveralCharactersCanBeUndoneAlone) {
    const auto asset = AddAsset();
    ManualClock clock;
    TypedText box;
    UITextField field(FieldDef::Description, FieldControls{box});
    field.OnLoad();
    // The user types "A lane at noo" and then changes this text to one of these, each time in another place.
    const char* const changedTexts[] = {
        "x", "", "A lx", "xane", "A xe", "A lane, pasted over itself, and mxre", "A lane at n"};
    for (const bool isStored : {false, true})
        for (const char* changedText : changedTexts) {
            SCOPED_TRACE(changedText);
            asset->SetDescription("A shed");
            field.ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(AssetDigest::AssetList{asset}));
            for (const char* text : {"A she", "A sh", "A s", "A ", "A l", "A la", "A lan", "A lane", "A lane ",
                                     "A lane a", "A lane at", "A lane at ", "A lane at no", "A lane at noo"})
                box.Type(text);
            clock.Advance(isStored ? SavePauseMs : 0);
            box.Type(changedText);
            clock.Advance(SavePauseMs);
            EXPECT_EQ(asset->Description(), changedText);
            Dbs::UndoHandler().Undo();
            EXPECT_EQ(asset->Description(), "A lane at noo");
            Dbs::UndoHandler().Undo();
            EXPECT_EQ(asset->Description(), "A shed");
        }
}

TEST_F(UIFieldTest, EmptyingAFieldRestoresTheDifferentTextsThatTypingReplaced) {
    const auto shed = AddAsset();
    const auto lane = AddAsset();
    const auto leaveField = [] {
        Dbs::UndoHandler().CommitRequested();
        Dbs::UndoHandler().CloseOpenEdit();
    };
    const auto deleteHistory = [] { Dbs::UndoHandler().Clear(); };

    const struct {
        const char* label;
        /// The contents of the field, one after the other.
        std::vector<const char*> typed;
        qint64 pauseMs;
        bool isRestored = true;
        std::function<void()> afterEachText = [] {};
    } cases[] = {
        {.label = "before the typed text is stored", .typed = {"wo", ""}, .pauseMs = 0},
        {.label = "after the typed text is stored", .typed = {"wo", ""}, .pauseMs = SavePauseMs},
        {.label = "letter by letter", .typed = {"wo", "w", ""}, .pauseMs = SavePauseMs},
        {.label = "except for a space", .typed = {"wo", "word", "word by word", " "}, .pauseMs = SavePauseMs - 100},
        {.label = "for the second time", .typed = {"wo", "", "word", ""}, .pauseMs = SavePauseMs},
        {.label = "while a sync deletes the history",
         .typed = {"wo", "wor", ""},
         .pauseMs = SavePauseMs,
         .afterEachText = deleteHistory},
        {.label = "on purpose, after a long pause",
         .typed = {"wo", ""},
         .pauseMs = MaxPauseInEditMs + 100,
         .isRestored = false},
        {.label = "on purpose, after leaving the field",
         .typed = {"wo", ""},
         .pauseMs = 0,
         .isRestored = false,
         .afterEachText = leaveField},
    };

    for (const auto& [label, typed, pauseMs, isRestored, afterEachText] : cases) {
        SCOPED_TRACE(label);
        shed->SetDescription("A shed");
        lane->SetDescription("A lane");
        FieldEditor editor(FieldDef::Description, {shed, lane});
        for (const char* text : typed) {
            editor.box.Type(text);
            editor.Wait(pauseMs);
            afterEachText();
        }
        editor.Wait(SavePauseMs);
        // The form updates the field once more after the edit.
        editor.Wait(100);
        EXPECT_EQ(shed->Description(), isRestored ? "A shed" : "");
        EXPECT_EQ(lane->Description(), isRestored ? "A lane" : "");
        EXPECT_EQ(editor.box.placeholder, isRestored ? "<multiple values>" : "");
    }
}

TEST_F(UIFieldTest, UndoAfterEmptyingAFieldBringsBackTheTypedText) {
    const auto shed = AddAsset();
    const auto lane = AddAsset();
    auto& undo = Dbs::UndoHandler();
    for (const bool isStored : {false, true}) {
        shed->SetDescription("A shed");
        undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{lane}, FieldDef::Description, QString("A lane")));
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.box.Type("A shed in a lane");
        editor.Wait(isStored ? SavePauseMs : 0);
        editor.box.Type("");
        undo.Undo();
        EXPECT_EQ(lane->Description(), "A shed in a lane");
        undo.Redo();
        EXPECT_EQ(lane->Description(), "A lane") << "redo hasn't emptied the field again";
        // The first undo brings back the typed text, the second one reverts it.
        undo.Undo();
        undo.Undo();
        EXPECT_EQ(shed->Description(), "A shed");
        EXPECT_EQ(lane->Description(), "A lane");
        undo.Redo();
        EXPECT_EQ(lane->Description(), "A shed in a lane");
    }
}

TEST_F(UIFieldTest, EmptyingAFieldAlsoRestoresATextThatASyncHasFetched) {
    const auto shed = AddAsset();
    const auto lane = AddAsset();
    for (const bool isUndone : {false, true}) {
        shed->SetDescription("A shed");
        lane->SetDescription("A lane");
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.box.Type("wo");
        editor.Wait(SavePauseMs);
        SyncDescription(*shed, "Another shed");
        editor.box.Type("wor");
        editor.Wait(SavePauseMs);
        if (isUndone)
            Dbs::UndoHandler().Undo();
        else
            editor.box.Type("");
        editor.Wait(SavePauseMs);
        EXPECT_EQ(shed->Description(), "Another shed");
        EXPECT_EQ(lane->Description(), "A lane");
    }
}

TEST_F(UIFieldTest, EmptyingAFieldRestoresTheTextsAfterASyncHasMadeThemDiffer) {
    const auto shed = AddAsset();
    const auto lane = AddAsset();
    for (const char* originalText : {"", "A lane"}) {
        SCOPED_TRACE(originalText);
        shed->SetDescription({});
        lane->SetDescription(originalText);
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.box.Type("A shed in a lane");
        editor.Wait(SavePauseMs);
        SyncDescription(*lane, "Another lane");
        editor.Wait(100);
        for (const char* text : {"wo", ""}) {
            editor.box.Type(text);
            editor.Wait(SavePauseMs);
        }
        EXPECT_EQ(shed->Description(), "A shed in a lane");
        EXPECT_EQ(lane->Description(), "Another lane");
    }
}

TEST_F(UIFieldTest, AQueuedAssetStaysQueuedWhileItsTextIsReplaced) {
    const auto asset = AddAsset();
    const auto other = AddAsset();
    auto& undo = Dbs::UndoHandler();

    // All typed texts but the last one have errors, for which an asset would leave the queue.
    const struct {
        FieldDef field;
        QString originalText;
        std::vector<const char*> typed;
    } cases[] = {
        {.field = FieldDef::Title, .originalText = "Oak", .typed = {"", "Old oak"}},
        {.field = FieldDef::EventID, .originalText = "", .typed = {"12", "1234567"}},
        {.field = FieldDef::EventID, .originalText = "1234567", .typed = {"76", "5", "7654321"}},
    };

    constexpr qint64 ShortPauseMs = MaxPauseInEditMs - 1000;

    for (const auto& [field, originalText, typed] : cases)
        for (const bool isFinished : {true, false}) {
            SCOPED_TRACE(typed.front());
            // Give the asset no errors, so that it stays in the queue.
            asset->Change([&](AssetFields& f) {
                f.Title = "Oak";
                f.ShootCountry = Refs::UnitedStates();
                f.TermRefs.IDs = {1, 2, 3, 4, 5};
                f.Status = AssetStatus::Queued;
            });
            for (const auto& edited : {asset, other})
                edited->SetField(field, originalText);
            FieldEditor editor(field, {asset, other});
            for (const char* text : typed) {
                if (text == typed.back() && !isFinished)
                    break;
                editor.box.Type(text);
                editor.Wait(ShortPauseMs);
                EXPECT_EQ(asset->Status(), AssetStatus::Queued);
                EXPECT_TRUE(undo.IsBeingEdited(asset->ID())) << "the asset may be submitted with the old text";
            }
            // After the long pause, even a text with errors is stored.
            editor.Wait(MaxPauseInEditMs - ShortPauseMs);
            EXPECT_EQ(asset->GetField(field), FieldValue(QString(typed[typed.size() - (isFinished ? 1 : 2)])));
            EXPECT_EQ(asset->IsInQueue(), isFinished);
            EXPECT_TRUE(undo.IsBeingEdited(asset->ID()));
            editor.Wait(MaxTypingPauseMs - MaxPauseInEditMs);
            EXPECT_FALSE(undo.IsBeingEdited(asset->ID()));
        }

    asset->Change([](AssetFields& f) { f.Status = AssetStatus::Queued; });
    FieldEditor editor(FieldDef::Title, {asset});
    editor.box.Type("");
    undo.CommitRequested();
    EXPECT_FALSE(asset->IsInQueue()) << "the user has left the field, but its empty title wasn't stored";
}

TEST_F(UIFieldTest, AnAssetCountsAsBeingEditedUntilTheUserHasFinishedTheText) {
    const auto asset = AddAsset();
    const auto other = AddAsset();
    auto& undo = Dbs::UndoHandler();

    const struct {
        const char* label;
        std::function<void(FieldEditor&)> action;
        bool isBeingEdited;
    } cases[] = {
        {.label = "the user pauses for less than two minutes",
         .action = [](auto& editor) { editor.Wait(100'000); },
         .isBeingEdited = true},
        {.label = "the user pauses for two minutes",
         .action = [](auto& editor) { editor.Wait(MaxTypingPauseMs); },
         .isBeingEdited = false},
        {.label = "the user undoes the edit", .action = [&](auto&) { undo.Undo(); }, .isBeingEdited = true},
        {.label = "another one of the selected assets is submitted",
         .action =
             [&](auto&) {
                 undo.FinalCommitRequested(other->ID());
                 undo.CommitRequested();
                 other->SetCoreStatus(AssetStatus::Submitted);
             },
         .isBeingEdited = true},
        {.label = "the user leaves the field", .action = [&](auto&) { undo.FinishField(); }, .isBeingEdited = false},
        {.label = "the user selects other assets",
         .action = [](auto& editor) { editor.Show(ThrottleReason::OtherItems); },
         .isBeingEdited = false},
    };

    for (const auto& [label, action, isBeingEdited] : cases) {
        SCOPED_TRACE(label);
        other->SetCoreStatus(AssetStatus::New);
        asset->SetDescription("A shed");
        FieldEditor editor(FieldDef::Description, {asset, other});
        EXPECT_FALSE(undo.IsBeingEdited(asset->ID()));
        editor.box.Type("A lane at");
        editor.Wait(3000);
        EXPECT_EQ(asset->Description(), "A lane at");
        EXPECT_TRUE(undo.IsBeingEdited(asset->ID()));
        action(editor);
        EXPECT_EQ(undo.IsBeingEdited(asset->ID()), isBeingEdited);
    }
}

} // namespace

} // namespace Velmora

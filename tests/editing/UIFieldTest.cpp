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

/// When the user has typed nothing for this long, a field stores its text in the selected assets.
constexpr qint64 SavePauseMs = 1000;
/// After a longer pause, the next change is an edit of its own, which can be undone alone.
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

    static std::shared_ptr<Asset> AddAsset(const QString& description = {}) {
        const auto asset = std::make_shared<Asset>();
        asset->SetDescription(description);
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Puts the asset into the upload queue, without any error that would take it out again.
    static void Queue(Asset& asset) {
        asset.Change([&](AssetFields& f) {
            f.Title = "Oak";
            f.ShootCountry = Refs::UnitedStates();
            f.TermRefs.IDs = {1, 2, 3, 4, 5};
            f.Status = AssetStatus::Queued;
        });
    }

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

    /// Types several texts, with a pause after each.
    void TypeWithPauses(const std::vector<const char*>& texts, qint64 pauseMs) {
        for (const char* text : texts) {
            box.Type(text);
            Wait(pauseMs);
        }
    }

    /// Waits until the field has stored its text, and has then been updated by the form.
    void WaitUntilStored() {
        Wait(SavePauseMs);
        Wait(100);
    }

    void Show(ThrottleReason reason) { field_.ModelToView(reason, std::make_shared<AssetDigest>(assets_)); }

    TypedText box;

private:
    ManualClock clock_;
    const AssetList assets_;
    UITextField field_;
};

TEST_F(UIFieldTest, AFieldThatIsUnloadedStoresItsTextAtOnce) {
    const auto asset = AddAsset();
    const ManualClock clock;
    TypedText box;
    UITextField field(FieldDef::Description, FieldControls{box});
    field.OnLoad();
    field.ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(AssetDigest::AssetList{asset}));
    box.Type("A lane.");
    // The clock stands still, so the field hasn't stored the text yet.
    EXPECT_EQ(asset->Description(), "");
    field.OnUnload();
    EXPECT_EQ(asset->Description(), "A lane.");
}

TEST_F(UIFieldTest, AFieldThatIsDestroyedStoresNothingAnyMore) {
    const auto asset = AddAsset("A lane.");
    ManualClock clock;
    TypedText box;
    auto field = std::make_unique<UITextField>(FieldDef::Description, FieldControls{box});
    field->OnLoad();
    field->ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(AssetDigest::AssetList{asset}));
    box.Type("A lane in autumn.");
    field.reset();
    box.Type("A lane in winter.");
    clock.Advance(5 * SavePauseMs);
    EXPECT_EQ(asset->Description(), "A lane.");
}

TEST_F(UIFieldTest, AnUpdateOfTheFormDoesNotReplaceATypedTextAlthoughALockedAssetHasAnother) {
    // The field shows a text only if all selected assets have it. While the user is typing, that isn't the case,
    // because a submitted asset keeps its own text.
    const auto editable = AddAsset("A shed"), locked = AddAsset("A lane");
    locked->SetStatusAndNotify(AssetStatus::Submitted);
    FieldEditor editor(FieldDef::Description, {editable, locked});
    editor.box.Type("Red ba");
    editor.Wait(SavePauseMs);
    EXPECT_EQ(editor.box.Text(), "Red ba");
    editor.box.Type(editor.box.Text() + "rn");
    editor.Wait(SavePauseMs);
    EXPECT_EQ(editable->Description(), "Red barn");
    EXPECT_EQ(locked->Description(), "A lane");
}

TEST_F(UIFieldTest, AnUndoWhileTypingRevertsTheWholeTextAndUpdatesTheField) {
    const auto editable = AddAsset("A shed"), locked = AddAsset("A lane");
    locked->SetStatusAndNotify(AssetStatus::Submitted);
    FieldEditor editor(FieldDef::Description, {editable, locked});
    editor.box.Type("Red barn");
    editor.Wait(SavePauseMs);
    editor.box.Type("Red barns");
    Dbs::UndoHandler().Undo();
    editor.WaitUntilStored();
    EXPECT_EQ(editable->Description(), "A shed");
    EXPECT_EQ(editor.box.Text(), "") << "the assets have different texts again";
}

TEST_F(UIFieldTest, DeletingOrReplacingSeveralCharactersAtOnceCanBeUndoneAlone) {
    // Otherwise, one undo would revert everything that the user has typed since entering the field.
    const struct {
        const char* label;
        const char* newText;
    } changes[] = {
        {.label = "replaces all", .newText = "x"},
        {.label = "deletes all", .newText = ""},
        {.label = "replaces the end", .newText = "A lx"},
        {.label = "replaces all by a longer text", .newText = "xane"},
        {.label = "replaces all but the first word", .newText = "A xe"},
        {.label = "replaces the end by a longer text", .newText = "A lane, pasted over itself, and mxre"},
        {.label = "deletes two letters", .newText = "A lane at n"},
    };

    const auto asset = AddAsset();
    for (const bool isStoredBefore : {false, true})
        for (const auto& [label, newText] : changes) {
            SCOPED_TRACE(label);
            asset->SetDescription("A shed");
            FieldEditor editor(FieldDef::Description, {asset});
            // The user changes the text letter by letter. That is one edit.
            for (const char* text : {"A she", "A sh", "A s", "A ", "A l", "A la", "A lan", "A lane", "A lane ",
                                     "A lane a", "A lane at", "A lane at ", "A lane at no", "A lane at noo"})
                editor.box.Type(text);
            editor.Wait(isStoredBefore ? SavePauseMs : 0);
            editor.box.Type(newText);
            editor.Wait(SavePauseMs);
            EXPECT_EQ(asset->Description(), newText);
            Dbs::UndoHandler().Undo();
            EXPECT_EQ(asset->Description(), "A lane at noo");
            Dbs::UndoHandler().Undo();
            EXPECT_EQ(asset->Description(), "A shed");
        }
}

TEST_F(UIFieldTest, EmptyingAFieldRestoresTheDifferentTextsThatTypingReplaced) {
    // If the selected assets have different texts, the field is empty. A text that the user types there replaces all of
    // them. If the user deletes it again, the typing was a mistake, and each asset gets its own text back.
    const auto shed = AddAsset(), lane = AddAsset();
    const auto leaveField = [] {
        Dbs::UndoHandler().CommitRequested();
        Dbs::UndoHandler().StartNewEntryWithNextEdit();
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
        SCOPED_TRACE(std::string("The user empties the field ") + label);
        shed->SetDescription("A shed");
        lane->SetDescription("A lane");
        FieldEditor editor(FieldDef::Description, {shed, lane});
        for (const char* text : typed) {
            editor.box.Type(text);
            editor.Wait(pauseMs);
            afterEachText();
        }
        editor.WaitUntilStored();
        EXPECT_EQ(shed->Description(), isRestored ? "A shed" : "");
        EXPECT_EQ(lane->Description(), isRestored ? "A lane" : "");
        EXPECT_EQ(editor.box.placeholder, isRestored ? "<multiple values>" : "");
    }
}

TEST_F(UIFieldTest, UndoAfterEmptyingAFieldBringsBackTheTypedText) {
    auto& undo = Dbs::UndoHandler();
    for (const bool isStoredBefore : {false, true}) {
        SCOPED_TRACE(isStoredBefore ? "the typed text was stored before" : "the typed text wasn't stored yet");
        const auto shed = AddAsset("A shed"), lane = AddAsset();
        // An earlier edit, which must never be undone below.
        undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{lane}, FieldDef::Description, QString("A lane")));
        // The assets have different texts. The typed text replaces both. Emptying the field restores them.
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.box.Type("A shed in a lane");
        editor.Wait(isStoredBefore ? SavePauseMs : 0);
        editor.box.Type("");

        undo.Undo();
        EXPECT_EQ(lane->Description(), "A shed in a lane");
        undo.Redo();
        EXPECT_EQ(lane->Description(), "A lane") << "redo hasn't emptied the field again";
        undo.Undo();
        undo.Undo();
        EXPECT_EQ(shed->Description(), "A shed") << "the second undo hasn't reverted the typing";
        EXPECT_EQ(lane->Description(), "A lane") << "the second undo hasn't reverted the typing";
        undo.Redo();
        EXPECT_EQ(lane->Description(), "A shed in a lane");
    }
}

TEST_F(UIFieldTest, TheUserCanRestoreATextThatASyncHasChangedDuringTyping) {
    // The assets have different texts. The typed text replaces both. Emptying the field restores them, and so does
    // undo.
    for (const bool isUndone : {false, true}) {
        SCOPED_TRACE(isUndone ? "undo" : "emptying the field");
        const auto shed = AddAsset("A shed"), lane = AddAsset("A lane");
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.TypeWithPauses({"wo"}, SavePauseMs);
        // Somebody has changed this text on another computer.
        SyncDescription(*shed, "Another shed");
        editor.TypeWithPauses({"wor"}, SavePauseMs);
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
    for (const char* textOfLane : {"", "A lane"}) {
        SCOPED_TRACE(textOfLane);
        const auto shed = AddAsset(""), lane = AddAsset(textOfLane);
        FieldEditor editor(FieldDef::Description, {shed, lane});
        // At first, both assets get the typed text. Then a sync changes one of them.
        editor.TypeWithPauses({"A shed in a lane"}, SavePauseMs);
        SyncDescription(*lane, "Another lane");
        editor.Wait(100);
        // From now on, the assets have different texts. So emptying the field restores these.
        editor.TypeWithPauses({"wo", ""}, SavePauseMs);
        EXPECT_EQ(shed->Description(), "A shed in a lane");
        EXPECT_EQ(lane->Description(), "Another lane");
    }
}

TEST_F(UIFieldTest, AQueuedAssetStaysQueuedWhileItsTextIsReplaced) {
    // An asset with errors leaves the upload queue. So a field doesn't store a text with errors while the user is still
    // typing. A title must not be empty, and an event ID has seven digits.
    const struct {
        FieldDef field;
        QString originalText;
        std::vector<const char*> textsWithErrors;
        QString finalText;
    } cases[] = {
        {.field = FieldDef::Title, .originalText = "Oak", .textsWithErrors = {""}, .finalText = "Old oak"},
        {.field = FieldDef::EventID, .originalText = "", .textsWithErrors = {"12"}, .finalText = "1234567"},
        {.field = FieldDef::EventID, .originalText = "1234567", .textsWithErrors = {"76", "5"}, .finalText = "7654321"},
    };

    constexpr qint64 ShortPauseMs = MaxPauseInEditMs - 1000;
    for (const auto& [field, originalText, textsWithErrors, finalText] : cases) {
        SCOPED_TRACE(finalText.toStdString());
        const auto asset = AddAsset(), other = AddAsset();
        Queue(*asset);
        for (const auto& edited : {asset, other})
            edited->SetField(field, originalText);
        FieldEditor editor(field, {asset, other});
        for (const char* text : textsWithErrors) {
            editor.TypeWithPauses({text}, ShortPauseMs);
            EXPECT_EQ(asset->Status(), AssetStatus::Queued);
            EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(asset->ID()))
                << "the asset may be submitted with the old text";
        }
        editor.box.Type(finalText);
        editor.Wait(MaxPauseInEditMs);
        EXPECT_EQ(asset->GetField(field), FieldValue(finalText));
        EXPECT_EQ(asset->Status(), AssetStatus::Queued);
        EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(asset->ID()))
            << "the text is stored, but the user may continue it";
        editor.Wait(MaxTypingPauseMs - MaxPauseInEditMs);
        EXPECT_FALSE(Dbs::UndoHandler().IsBeingEdited(asset->ID())) << "the asset can't be submitted";
    }
}

TEST_F(UIFieldTest, AQueuedAssetLeavesTheQueueIfTheUserStopsTypingAtATextWithErrors) {
    // A title must not be empty, and an event ID has seven digits. While the user may still be typing, the field
    // doesn't store a text with errors.
    const struct {
        FieldDef field;
        QString originalText;
        std::vector<const char*> textsWithErrors;
    } cases[] = {
        {.field = FieldDef::Title, .originalText = "Oak", .textsWithErrors = {""}},
        {.field = FieldDef::EventID, .originalText = "", .textsWithErrors = {"12"}},
        {.field = FieldDef::EventID, .originalText = "1234567", .textsWithErrors = {"76", "5"}},
    };

    constexpr qint64 ShortPauseMs = MaxPauseInEditMs - 1000;
    for (const auto& [field, originalText, textsWithErrors] : cases) {
        SCOPED_TRACE(textsWithErrors.back());
        const auto asset = AddAsset(), other = AddAsset();
        Queue(*asset);
        for (const auto& edited : {asset, other})
            edited->SetField(field, originalText);
        FieldEditor editor(field, {asset, other});
        editor.TypeWithPauses(textsWithErrors, ShortPauseMs);
        EXPECT_TRUE(asset->IsInQueue()) << "the text was stored too early";
        editor.Wait(MaxPauseInEditMs - ShortPauseMs);
        EXPECT_EQ(asset->GetField(field), FieldValue(QString(textsWithErrors.back())))
            << "the text wasn't stored after a long pause";
        EXPECT_FALSE(asset->IsInQueue());
        EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(asset->ID()))
            << "the text is stored, but the user may continue it";
        editor.Wait(MaxTypingPauseMs - MaxPauseInEditMs);
        EXPECT_FALSE(Dbs::UndoHandler().IsBeingEdited(asset->ID()));
    }
}

TEST_F(UIFieldTest, AQueuedAssetLeavesTheQueueIfItsEmptyTitleMustBeStoredAtOnce) {
    const auto asset = AddAsset();
    Queue(*asset);
    FieldEditor editor(FieldDef::Title, {asset});
    editor.box.Type("");
    EXPECT_TRUE(asset->IsInQueue()) << "the user may still be typing";
    // For example, the program raises this event before it ends.
    Dbs::UndoHandler().CommitRequested();
    EXPECT_FALSE(asset->IsInQueue()) << "the empty title wasn't stored";
}

TEST_F(UIFieldTest, AnAssetCountsAsBeingEditedUntilTheUserHasFinishedTheText) {
    // The program doesn't submit an asset that is being edited.
    const auto asset = AddAsset(), other = AddAsset();
    auto& undo = Dbs::UndoHandler();

    const struct {
        const char* label;
        std::function<void(FieldEditor&)> action;
        bool isStillBeingEdited;
    } cases[] = {
        {.label = "the user pauses for less than two minutes",
         .action = [](auto& editor) { editor.Wait(100'000); },
         .isStillBeingEdited = true},
        {.label = "the user pauses for two minutes",
         .action = [](auto& editor) { editor.Wait(MaxTypingPauseMs); },
         .isStillBeingEdited = false},
        {.label = "the user undoes the edit", .action = [&](auto&) { undo.Undo(); }, .isStillBeingEdited = true},
        {.label = "another one of the selected assets is submitted",
         .action =
             [&](auto&) {
                 undo.FinalCommitRequested(other->ID());
                 undo.CommitRequested();
                 other->SetStatusAndNotify(AssetStatus::Submitted);
             },
         .isStillBeingEdited = true},
        {.label = "the user leaves the field",
         .action = [&](auto&) { undo.CommitTypedTextAndEndEdit(); },
         .isStillBeingEdited = false},
        {.label = "the user selects other assets",
         .action = [](auto& editor) { editor.Show(ThrottleReason::OtherItems); },
         .isStillBeingEdited = false},
    };

    for (const auto& [label, action, isStillBeingEdited] : cases) {
        SCOPED_TRACE(label);
        other->SetStatusAndNotify(AssetStatus::New);
        asset->SetDescription("A shed");
        FieldEditor editor(FieldDef::Description, {asset, other});
        EXPECT_FALSE(undo.IsBeingEdited(asset->ID())) << "the user hasn't typed anything yet";
        editor.box.Type("A lane at");
        editor.Wait(3 * SavePauseMs);
        EXPECT_EQ(asset->Description(), "A lane at");
        EXPECT_TRUE(undo.IsBeingEdited(asset->ID())) << "the text is stored, but the user may continue it";
        action(editor);
        EXPECT_EQ(undo.IsBeingEdited(asset->ID()), isStillBeingEdited);
    }
}

} // namespace

} // namespace Velmora

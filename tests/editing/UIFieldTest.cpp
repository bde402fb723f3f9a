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

    /// Adds two assets with this text in the field. Only the first one is in the upload queue. If the user edits both
    /// at once, the field must treat the text like that of a queued asset.
    static AssetList AddQueuedAndUnqueuedAsset(FieldDef field, const QString& text) {
        const AssetList assets = {AddAsset(), AddAsset()};
        Queue(*assets.front());
        for (const auto& asset : assets)
            asset->SetField(field, text);
        return assets;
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

TEST_F(UIFieldTest, AFieldThatIsDestroyedWithoutBeingUnloadedStoresNothingAnyMore) {
    // Usually, OnUnload stores the typed text before the field is destroyed. Without this call, the text is lost. But
    // the field's timer and the events of its control must not reach the destroyed field.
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
    // A submitted asset keeps its text. So after the undo, the two selected assets have different texts again, and the
    // field must be empty.
    const auto editable = AddAsset("A shed"), submitted = AddAsset("A lane");
    submitted->SetStatusAndNotify(AssetStatus::Submitted);
    FieldEditor editor(FieldDef::Description, {editable, submitted});
    editor.box.Type("Red barn");
    editor.Wait(SavePauseMs);
    // The field hasn't stored the last letter yet when the user chooses "Undo".
    editor.box.Type("Red barns");
    Dbs::UndoHandler().Undo();
    editor.WaitUntilStored();
    EXPECT_EQ(editable->Description(), "A shed");
    EXPECT_EQ(editor.box.Text(), "") << "the field still shows the text that was undone";
}

TEST_F(UIFieldTest, DeletingOrReplacingSeveralCharactersAtOnceCanBeUndoneAlone) {
    // Usually, one undo reverts everything that the user has typed since entering the field. But a user who deletes or
    // replaces several characters at once, perhaps by mistake, gets back the text from before that.
    const char* const textBefore = "A lane at noo";

    const struct {
        const char* label;
        const char* newText;
    } changes[] = {
        {.label = "deletes everything", .newText = ""},
        {.label = "deletes the last two letters", .newText = "A lane at n"},
        {.label = "replaces everything by one letter", .newText = "B"},
        {.label = "replaces everything by a word", .newText = "Bird"},
        {.label = "replaces the beginning", .newText = "Tree at noo"},
        {.label = "replaces the end", .newText = "A lid"},
        {.label = "replaces the end by a longer text", .newText = "A lane, and then a text from the clipboard"},
    };

    const auto asset = AddAsset();
    for (const bool isStoredBefore : {false, true})
        for (const auto& [label, newText] : changes) {
            SCOPED_TRACE(std::string("the user ") + label);
            asset->SetDescription("A shed");
            FieldEditor editor(FieldDef::Description, {asset});
            // The user changes the text letter by letter. That is one edit.
            for (const char* text : {"A she", "A sh", "A s", "A ", "A l", "A la", "A lan", "A lane", "A lane ",
                                     "A lane a", "A lane at", "A lane at ", "A lane at n", "A lane at no", textBefore})
                editor.box.Type(text);
            editor.Wait(isStoredBefore ? SavePauseMs : 0);
            editor.box.Type(newText);
            editor.Wait(SavePauseMs);
            EXPECT_EQ(asset->Description(), newText);
            Dbs::UndoHandler().Undo();
            EXPECT_EQ(asset->Description(), textBefore);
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
    // A sync that changes assets does this, because an undo could bring back outdated values.
    const auto deleteUndoHistory = [] { Dbs::UndoHandler().Clear(); };
    // How long the user pauses after each text. The field stores a text after a second. After five seconds, the edit is
    // finished: the typing was no mistake, and the next change counts as a new edit.
    constexpr qint64 None = 0, BeforeStoring = SavePauseMs - 100, UntilStored = SavePauseMs,
                     UntilEditIsFinished = MaxPauseInEditMs + 100;

    const struct {
        const char* label;
        /// The contents of the field, one after the other.
        std::vector<const char*> typed;
        qint64 pause;
        bool isRestored = true;
        std::function<void()> afterEachText = [] {};
    } cases[] = {
        {.label = "before the typed text is stored", .typed = {"wo", ""}, .pause = None},
        {.label = "after the typed text is stored", .typed = {"wo", ""}, .pause = UntilStored},
        {.label = "letter by letter", .typed = {"wo", "w", ""}, .pause = UntilStored},
        {.label = "except for a space", .typed = {"wo", "word", "word by word", " "}, .pause = BeforeStoring},
        {.label = "for the second time", .typed = {"wo", "", "word", ""}, .pause = UntilStored},
        {.label = "while a sync deletes the undo history",
         .typed = {"wo", "wor", ""},
         .pause = UntilStored,
         .afterEachText = deleteUndoHistory},
        {.label = "on purpose, after a long pause",
         .typed = {"wo", ""},
         .pause = UntilEditIsFinished,
         .isRestored = false},
        {.label = "on purpose, after leaving the field",
         .typed = {"wo", ""},
         .pause = None,
         .isRestored = false,
         .afterEachText = leaveField},
    };

    for (const auto& [label, typed, pause, isRestored, afterEachText] : cases) {
        SCOPED_TRACE(std::string("The user empties the field ") + label);
        shed->SetDescription("A shed");
        lane->SetDescription("A lane");
        FieldEditor editor(FieldDef::Description, {shed, lane});
        for (const char* text : typed) {
            editor.box.Type(text);
            editor.Wait(pause);
            afterEachText();
        }
        editor.WaitUntilStored();
        EXPECT_EQ(shed->Description(), isRestored ? "A shed" : "");
        EXPECT_EQ(lane->Description(), isRestored ? "A lane" : "");
        EXPECT_EQ(editor.box.placeholder, isRestored ? "<multiple values>" : "");
    }
}

TEST_F(UIFieldTest, UndoAfterEmptyingAFieldBringsBackTheTypedText) {
    // If the selected assets have different texts, a typed text replaces all of them. If the user then empties the
    // field, each asset gets its own text back. Typing and emptying are two edits, which are undone one after the
    // other.
    auto& undo = Dbs::UndoHandler();
    for (const bool isStoredBefore : {false, true}) {
        SCOPED_TRACE(isStoredBefore ? "the typed text was stored before" : "the typed text wasn't stored yet");
        const auto shed = AddAsset("A shed"), lane = AddAsset();
        // An earlier edit, which must never be undone below. Otherwise, the lane would have no text.
        undo.PushAndDo(std::make_unique<UndoAssetField>(AssetList{lane}, FieldDef::Description, QString("A lane")));
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.box.Type("A shed in a lane");
        editor.Wait(isStoredBefore ? SavePauseMs : 0);
        editor.box.Type("");

        undo.Undo();
        EXPECT_EQ(lane->Description(), "A shed in a lane") << "the first undo hasn't brought back the typed text";
        undo.Redo();
        EXPECT_EQ(lane->Description(), "A lane") << "redo hasn't given the lane its own text back again";

        // Undo both edits.
        undo.Undo();
        undo.Undo();
        EXPECT_EQ(shed->Description(), "A shed") << "the second undo hasn't reverted the typing";
        EXPECT_EQ(lane->Description(), "A lane") << "the second undo hasn't reverted the typing";
        undo.Redo();
        EXPECT_EQ(lane->Description(), "A shed in a lane") << "redo hasn't brought back the typed text";
    }
}

TEST_F(UIFieldTest, TheUserCanRestoreATextThatASyncHasChangedDuringTyping) {
    // If the selected assets have different texts, a typed text replaces all of them. If the user then empties the
    // field or chooses "Undo", each asset gets its own text back. If a sync has changed this text while the user was
    // typing, the asset must get the new one.
    for (const bool usesUndo : {false, true}) {
        SCOPED_TRACE(usesUndo ? "undo" : "emptying the field");
        const auto shed = AddAsset("A shed"), lane = AddAsset("A lane");
        FieldEditor editor(FieldDef::Description, {shed, lane});
        editor.TypeWithPauses({"wo"}, SavePauseMs);
        SyncDescription(*shed, "Another shed");
        editor.TypeWithPauses({"wor"}, SavePauseMs);
        if (usesUndo)
            Dbs::UndoHandler().Undo();
        else
            editor.box.Type("");
        editor.Wait(SavePauseMs);
        EXPECT_EQ(shed->Description(), "Another shed");
        EXPECT_EQ(lane->Description(), "A lane");
    }
}

TEST_F(UIFieldTest, EmptyingAFieldRestoresTheTextsAfterASyncHasMadeThemDiffer) {
    // If the selected assets have different texts, a typed text replaces all of them. If the user then empties the
    // field, each asset gets back the text that it had before this typing, even if that came from a sync. The texts
    // before the sync make no difference.
    const struct {
        const char* label;
        const char* firstTextOfLane;
    } cases[] = {
        {.label = "at first, neither asset has a text", .firstTextOfLane = ""},
        {.label = "at first, only one asset has a text", .firstTextOfLane = "A lane"},
    };

    for (const auto& [label, firstTextOfLane] : cases) {
        SCOPED_TRACE(label);
        const auto shed = AddAsset(""), lane = AddAsset(firstTextOfLane);
        FieldEditor editor(FieldDef::Description, {shed, lane});
        // Both assets get the typed text. Then a sync changes one of them, so they have different texts.
        editor.TypeWithPauses({"A shed in a lane"}, SavePauseMs);
        SyncDescription(*lane, "Another lane");
        editor.Wait(100); // The form now shows that the texts differ.
        // The user types something else and deletes it again.
        editor.TypeWithPauses({"wo", ""}, SavePauseMs);
        EXPECT_EQ(shed->Description(), "A shed in a lane");
        EXPECT_EQ(lane->Description(), "Another lane");
    }
}

/// How a user replaces a text, with pauses. Before the new text is complete, it has errors: a title must not be empty,
/// and an event ID has seven digits.
struct Replacement {
    const char* label;
    FieldDef field;
    QString originalText;
    std::vector<const char*> textsWithErrors;
    const char* newText;
};

const Replacement Replacements[] = {
    {.label = "the user first deletes the old title",
     .field = FieldDef::Title,
     .originalText = "Oak",
     .textsWithErrors = {""},
     .newText = "Old oak"},
    {.label = "the user pauses within an event ID",
     .field = FieldDef::EventID,
     .originalText = "",
     .textsWithErrors = {"12"},
     .newText = "1234567"},
    {.label = "the user begins an event ID twice",
     .field = FieldDef::EventID,
     .originalText = "1234567",
     .textsWithErrors = {"76", "5"},
     .newText = "7654321"},
};

TEST_F(UIFieldTest, AQueuedAssetStaysQueuedWhileItsTextIsReplaced) {
    // An asset with errors, such as an empty title, leaves the upload queue. But a user who replaces a title often
    // deletes the old one first. So the field stores a text with errors only after five seconds without typing.
    constexpr qint64 FourSecondsMs = 4'000, FiveSecondsMs = 5'000;
    for (const auto& [label, field, originalText, textsWithErrors, newText] : Replacements) {
        SCOPED_TRACE(label);
        const AssetList assets = AddQueuedAndUnqueuedAsset(field, originalText);
        const auto& queued = assets.front();
        FieldEditor editor(field, assets);
        for (const char* text : textsWithErrors) {
            editor.TypeWithPauses({text}, FourSecondsMs);
            EXPECT_EQ(queued->Status(), AssetStatus::Queued) << "the text with errors was stored";
        }
        editor.TypeWithPauses({newText}, FiveSecondsMs);
        EXPECT_EQ(queued->GetField(field), FieldValue(QString(newText)));
        EXPECT_EQ(queued->Status(), AssetStatus::Queued);
    }
}

TEST_F(UIFieldTest, AQueuedAssetLeavesTheQueueIfTheUserStopsTypingAtATextWithErrors) {
    // An asset with errors, such as an empty title, leaves the upload queue. But the user may still be typing. So the
    // field stores a text with errors only after five seconds without typing.
    constexpr qint64 FourSecondsMs = 4'000, OneSecondMs = 1'000;
    for (const auto& [label, field, originalText, textsWithErrors, newText] : Replacements) {
        SCOPED_TRACE(label);
        const AssetList assets = AddQueuedAndUnqueuedAsset(field, originalText);
        const auto& queued = assets.front();
        FieldEditor editor(field, assets);
        editor.TypeWithPauses(textsWithErrors, FourSecondsMs);
        EXPECT_TRUE(queued->IsInQueue()) << "the text was stored too early";
        editor.Wait(OneSecondMs);
        EXPECT_EQ(queued->GetField(field), FieldValue(QString(textsWithErrors.back())))
            << "the text wasn't stored after five seconds";
        EXPECT_FALSE(queued->IsInQueue()) << "an asset with errors is still queued";
    }
}

TEST_F(UIFieldTest, AnAssetIsNotSubmittedUntilTheUserHasStoppedTypingForTwoMinutes) {
    // Nobody can edit an asset after its submission. So the program doesn't submit an asset that is being edited, even
    // if the typed text is already stored.
    constexpr qint64 FourSecondsMs = 4'000, OneSecondMs = 1'000;
    for (const bool isCompleted : {true, false})
        for (const auto& [label, field, originalText, textsWithErrors, newText] : Replacements) {
            SCOPED_TRACE(testing::Message() << label << (isCompleted ? "" : ", and doesn't complete the new text"));
            const AssetList assets = AddQueuedAndUnqueuedAsset(field, originalText);
            const QUuid queuedID = assets.front()->ID();
            FieldEditor editor(field, assets);
            auto typedTexts = textsWithErrors;
            if (isCompleted)
                typedTexts.push_back(newText);
            for (const char* text : typedTexts) {
                editor.TypeWithPauses({text}, FourSecondsMs);
                EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(queuedID)) << "the asset may be submitted too early";
            }
            // After five seconds, the field has stored the text even if it has errors.
            editor.Wait(OneSecondMs);
            EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(queuedID)) << "the user may continue the stored text";
            editor.Wait(MaxTypingPauseMs - FourSecondsMs - OneSecondMs);
            EXPECT_FALSE(Dbs::UndoHandler().IsBeingEdited(queuedID)) << "the asset can't be submitted";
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
    // Nobody can edit an asset after its submission. So the program doesn't submit an asset that is being edited. A
    // text is only finished when the user leaves the field, selects other assets or hasn't typed for two minutes.
    const auto asset = AddAsset(), other = AddAsset();
    auto& undo = Dbs::UndoHandler();
    const auto submitOther = [&] {
        // Before a submission, these two events ask the form to store what the user has typed.
        undo.FinalCommitRequested(other->ID());
        undo.CommitRequested();
        other->SetStatusAndNotify(AssetStatus::Submitted);
    };
    const auto leaveField = [&] { undo.CommitTypedTextAndEndEdit(); };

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
        {.label = "the user undoes the edit, but stays in the field",
         .action = [&](auto&) { undo.Undo(); },
         .isStillBeingEdited = true},
        {.label = "another one of the selected assets is submitted, but the user stays in the field",
         .action = [&](auto&) { submitOther(); },
         .isStillBeingEdited = true},
        {.label = "the user leaves the field", .action = [&](auto&) { leaveField(); }, .isStillBeingEdited = false},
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

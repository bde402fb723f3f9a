#include "DialogTest.h"
#include "agency/Briefs.h"
#include "appkit/NSPopUpButton.h"
#include "appkit/NSSegmentedControl.h"
#include "dialogs/BatchFormController.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macros.h"
#include "runtime/Literals.h"
#include "support/SampleUploads.h"
#include "support/SignedIn.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoHandler.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

/// Opens the dialog for a batch, and uses its form like a user.
class BatchFormTest : public DesktopTest {
protected:
    BatchFormTest() { SetRoles({"lumbre_photo", "lumbre_editorial_photo", "lumbre_video", "lumbre_illustration"}); }

    /// Sets what the account may upload.
    static void SetRoles(const std::vector<QString>& roles) {
        Dbs::Admin().Change([&](AdminFields& f) {
            f.Roles = {};
            f.Roles.ReadFromKRT(roles);
        });
    }

    /// Sets an account of Quarrin that may upload editorial videos. Before, the account belongs to Lumbre.
    static void UseQuarrinAccount() {
        Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
        SetRoles({"quarrin_editorial_video"});
    }

    static std::shared_ptr<Batch> AddBatch(BatchType type, const QString& id = {}) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Type = type;
            f.Name = "Harbour";
            f.Status = BatchStatus::Ready;
        });
        batch->SetBriefOrEventID(id);
        return Dbs::Batches().AddOrUpdate(batch);
    }

    /// Adds a batch that the portal already has. Nothing in it is waiting to be sent.
    static std::shared_ptr<Batch> AddBatchOnPortal() {
        const auto batch = AddBatch(BatchType::Photo);
        batch->Change([](BatchFields& f) {
            f.KRTID = "77";
            f.Status = BatchStatus::Active;
        });
        batch->SetStockDirtyAndFailCount(false);
        return batch;
    }

    /// Changes the stored batch like an upload, which creates the batch on the portal.
    static void SimulateUpload(const Batch& batch) {
        const auto uploaded = std::make_shared<Batch>(batch);
        uploaded->Change([](BatchFields& f) {
            f.KRTID = "77";
            f.Status = BatchStatus::Active;
            f.Note = "From the portal";
        });
        Dbs::Batches().AddOrUpdate(uploaded);
    }

    /// Adds an asset. `isEdited` is true if the portal doesn't have the user's latest edits yet.
    static std::shared_ptr<Asset> AddAsset(const Batch& batch, AssetStatus status, const QString& briefID,
                                           bool isEdited) {
        const auto asset = SampleUploads::AddAsset(batch, "Harbour", "photo");
        asset->SetEventID(briefID);
        asset->SetStockDirty(isEdited);
        asset->SetStatusAndNotify(status);
        return asset;
    }

    struct BriefIDCase {
        const char* what;
        AssetStatus status;
        /// The brief ID of the asset.
        QString briefID;
        bool isEdited;
        AssetStatus expected;
    };

    static constexpr char OldBriefID[] = "1111111", NewBriefID[] = "2222222";

    /// Adds a batch with OldBriefID and an asset for each case. Then enters NewBriefID for the batch, and checks the
    /// status of each asset.
    void CheckStatusesAfterNewBriefIDOfBatch(const std::vector<BriefIDCase>& cases) {
        // The program learns at the sign-in that assets have a brief ID.
        SimulatedAgency agency;
        agency.RedirectProgramHere();
        SignIn(agency);
        const auto batch = AddBatch(BatchType::Photo, OldBriefID);
        std::vector<std::shared_ptr<Asset>> assets;
        for (const auto& row : cases)
            assets.push_back(AddAsset(*batch, row.status, row.briefID, row.isEdited));
        Open(batch);
        Type("briefOrEventID", NewBriefID);
        PressOk();
        for (size_t i = 0; i < assets.size(); ++i)
            EXPECT_EQ(assets[i]->Status(), cases[i].expected) << cases[i].what;
    }

    void Open(const std::shared_ptr<Batch>& batch) { Show(Batch::PrepareBatch(batch, {}, {})); }

    void OpenForNewBatch() { Open({}); }

    void OpenForBrief(const std::shared_ptr<Brief>& brief, MediaType type) {
        Show(Batch::PrepareBatch({}, brief, type));
    }

    QDialog& Window() { return form_->Window(); }

    void ChooseType(int segment) {
        auto& type = Find<NSSegmentedControl>(Window(), "type");
        QTest::mouseClick(type.findChildren<QAbstractButton*>()[segment], Qt::LeftButton);
    }

    void Type(const char* field, const QString& text) {
        auto& edit = Find<QLineEdit>(Window(), field);
        edit.selectAll();
        QTest::keyClicks(&edit, text);
    }

    bool IsShown(const char* name) { return Find<QWidget>(Window(), name).isVisible(); }

    bool OkIsEnabled() { return Find<QAbstractButton>(Window(), "ok").isEnabled(); }

    void PressOk() { QTest::keyClick(&Window(), Qt::Key_Return); }

    /// Returns the values of all visible fields by their names.
    std::map<QString, QString> GetFieldValues() {
        std::map<QString, QString> entries;
        for (const auto* field : Window().findChildren<QWidget*>())
            if (const auto value = field->metaObject()->userProperty(); value.isValid() && field->isVisible())
                entries[field->objectName()] = value.read(field).toString();
        return entries;
    }

    static std::shared_ptr<Batch> GetOnlyBatch() {
        const auto all = Dbs::Batches().AsList();
        return all.size() == 1 ? all.front() : nullptr;
    }

private:
    void Show(const std::shared_ptr<Batch>& batch) {
        form_ = std::make_unique<BatchFormController>(batch);
        form_->Window().show();
        ProcessDueEvents();
    }

    std::unique_ptr<BatchFormController> form_;
};

TEST_F(BatchFormTest, ReturnCreatesABatchOfPhotosWithADefaultName) {
    OpenForNewBatch();
    EXPECT_EQ(Window().windowTitle(), "Create Batch");
    PressOk();
    EXPECT_FALSE(Window().isVisible());
    const auto batch = GetOnlyBatch();
    ASSERT_TRUE(batch) << "there isn't exactly one batch";
    EXPECT_EQ(batch->Name(), batch->DefaultName());
    EXPECT_EQ(batch->Type(), BatchType::Photo);
    EXPECT_EQ(batch->Status(), BatchStatus::Ready);
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch) << "new assets won't be added to the new batch";
}

TEST_F(BatchFormTest, TheDefaultNameOfASecondBatchHasANumber) {
    // The portal refuses two batches with the same name.
    OpenForNewBatch();
    PressOk();
    const QString firstName = GetOnlyBatch()->Name();
    OpenForNewBatch();
    PressOk();
    const auto second = Dbs::Admin().ActiveBatch();
    EXPECT_EQ(second->Name(), firstName + " – 2");
}

TEST_F(BatchFormTest, ABatchWhoseNameIsDeletedGetsItsDefaultNameAgain) {
    OpenForNewBatch();
    PressOk();
    const auto batch = GetOnlyBatch();
    Open(batch);
    auto& name = Find<QLineEdit>(Window(), "name");
    name.selectAll();
    QTest::keyClick(&name, Qt::Key_Delete);
    EXPECT_EQ(name.placeholderText(), batch->DefaultName()) << "the empty field doesn't show the default name";
    PressOk();
    EXPECT_EQ(batch->Name(), batch->DefaultName())
        << "the name has got a number, although no other batch has this name";
}

TEST_F(BatchFormTest, ADefaultNameThatAnotherBatchHasIsOfferedWithANumber) {
    const auto batch = AddBatch(BatchType::Photo), other = AddBatch(BatchType::Photo);
    Open(other);
    Type("name", batch->DefaultName());
    PressOk();
    Open(batch);
    EXPECT_EQ(Find<QLineEdit>(Window(), "name").placeholderText(), batch->DefaultName() + " – 2");
}

TEST_F(BatchFormTest, AnEventIDThatIsTooShortIsRefused) {
    OpenForNewBatch();
    ChooseType(TypeSegment::EditorialPhoto);
    Type("briefOrEventID", "12345");
    EXPECT_TRUE(IsShown("briefOrEventIDError"));
    EXPECT_FALSE(OkIsEnabled());
    PressOk();
    EXPECT_TRUE(Window().isVisible()) << "Return has closed the dialog in spite of the error";
    Type("briefOrEventID", "1234567");
    EXPECT_FALSE(IsShown("briefOrEventIDError")) << "the correct ID is refused, too";
}

TEST_F(BatchFormTest, ABriefIDWithLettersIsRefused) {
    OpenForNewBatch();
    ASSERT_TRUE(OkIsEnabled());
    Type("briefOrEventID", "summer-24");
    EXPECT_FALSE(OkIsEnabled());
}

TEST_F(BatchFormTest, AnEditorialBatchIsCreatedWithTheEnteredNameAndEventID) {
    OpenForNewBatch();
    Type("name", "Harbour");
    ChooseType(TypeSegment::EditorialPhoto);
    Type("briefOrEventID", "1234567");
    PressOk();
    const auto batch = GetOnlyBatch();
    ASSERT_TRUE(batch) << "there isn't exactly one batch";
    EXPECT_EQ(batch->Name(), "Harbour");
    EXPECT_EQ(batch->Type(), BatchType::EditorialPhoto);
    EXPECT_EQ(batch->Data().EventID, "1234567");
}

TEST_F(BatchFormTest, AFieldShowsTheEventIDOfEditorialTypesAndTheBriefIDOfOthers) {
    // Only editorial batches have an event ID, and only the others have a brief ID. Both are entered in the same field.
    const auto getID = [this] { return Find<QLineEdit>(Window(), "briefOrEventID").text(); };
    const QString eventID = "1234567", briefID = "7654321";
    OpenForNewBatch();
    ChooseType(TypeSegment::EditorialPhoto);
    Type("briefOrEventID", eventID);
    ChooseType(TypeSegment::Photo);
    EXPECT_EQ(getID(), "") << "the event ID is shown as the brief ID";
    Type("briefOrEventID", briefID);
    ChooseType(TypeSegment::EditorialPhoto);
    EXPECT_EQ(getID(), eventID);
    ChooseType(TypeSegment::Video);
    EXPECT_EQ(getID(), briefID) << "videos don't have the same brief ID as photos";
}

TEST_F(BatchFormTest, ADeletedBriefIDStaysDeletedWhenTheUserTriesAnotherType) {
    // Only editorial batches have an event ID, and only the others have a brief ID. Both are entered in the same field.
    OpenForNewBatch();
    ChooseType(TypeSegment::EditorialPhoto);
    Type("briefOrEventID", "1234567");
    ChooseType(TypeSegment::Photo);
    Type("briefOrEventID", "7654321");
    auto& id = Find<QLineEdit>(Window(), "briefOrEventID");
    id.clear();
    ChooseType(TypeSegment::EditorialPhoto);
    ChooseType(TypeSegment::Photo);
    EXPECT_EQ(id.text(), "") << "the brief ID is back, although the user has deleted it";
    PressOk();
    ASSERT_TRUE(GetOnlyBatch()) << "there isn't exactly one batch";
    EXPECT_EQ(GetOnlyBatch()->Data().BriefID, "");
    EXPECT_EQ(GetOnlyBatch()->Data().EventID, "") << "a batch of photos has got an event ID";
}

TEST_F(BatchFormTest, EveryFieldIsSavedAndShownAgain) {
    // Batches of editorial videos have the most fields.
    UseQuarrinAccount();
    OpenForNewBatch();
    ChooseType(TypeSegment::QuarrinEditorialVideo);
    // Fill in all widgets of these classes, so that the test also covers fields that are added to the form later.
    for (auto* field : Window().findChildren<QWidget*>()) {
        if (auto* choice = qobject_cast<QComboBox*>(field))
            choice->setCurrentIndex(choice->count() - 1);
        else if (qobject_cast<QLineEdit*>(field) || qobject_cast<QPlainTextEdit*>(field))
            QTest::keyClicks(field, "1234567");
        else if (auto* box = qobject_cast<QCheckBox*>(field))
            box->click();
    }
    const auto entered = GetFieldValues();
    PressOk();
    Open(GetOnlyBatch());
    EXPECT_EQ(GetFieldValues(), entered);
}

TEST_F(BatchFormTest, TheTypeOfABatchOnThePortalCannotBeChanged) {
    const auto batch = AddBatchOnPortal();
    Open(batch);
    EXPECT_EQ(Window().windowTitle(), "Batch: Harbour");
    ChooseType(TypeSegment::Video);
    EXPECT_EQ(Find<NSLabel>(Window(), "errors").text(), Env::rsc(Phrase::TypeFixedOnPortal));
    EXPECT_FALSE(OkIsEnabled());
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_EQ(batch->Type(), BatchType::Photo);
}

TEST_F(BatchFormTest, ANewNameOfABatchOnThePortalIsSentByTheNextSync) {
    const auto batch = AddBatchOnPortal();
    Open(batch);
    Type("name", "Old harbour");
    PressOk();
    EXPECT_EQ(batch->Name(), "Old harbour");
    const bool willBeSent = batch->StockDirty();
    EXPECT_TRUE(willBeSent);
    EXPECT_EQ(batch->Status(), BatchStatus::Active) << "the new name has changed the batch's status";
}

TEST_F(BatchFormTest, OnlyAChangedBatchIsSentByTheNextSync) {
    const auto batch = AddBatchOnPortal();
    const auto willBeSent = [&] { return batch->StockDirty(); };
    Open(batch);
    PressOk();
    EXPECT_FALSE(willBeSent()) << "the user has changed nothing";
    Open(batch);
    Type("briefOrEventID", "1234567");
    PressOk();
    EXPECT_TRUE(willBeSent()) << "the user has entered a brief ID";
}

TEST_F(BatchFormTest, ATypeThatTheAccountMayNotUploadIsRefused) {
    // This account may upload photos and editorial photos. It offers its photos only here, so they are exclusive.
    SetRoles({"lumbre_photo", "lumbre_exclusive_photo", "lumbre_editorial_photo"});
    OpenForNewBatch();

    const struct {
        int type;
        Phrase rights;
        bool isAllowed;
        bool isExclusive;
    } cases[] = {
        {.type = TypeSegment::EditorialPhoto, .rights = Phrase::CanUploadType, .isAllowed = true, .isExclusive = false},
        {.type = TypeSegment::Video, .rights = Phrase::CannotUploadType, .isAllowed = false, .isExclusive = false},
        {.type = TypeSegment::Photo, .rights = Phrase::ExclusiveForType, .isAllowed = true, .isExclusive = true},
    };

    for (const auto& [type, rights, isAllowed, isExclusive] : cases) {
        ChooseType(type);
        const QString expectedText = Env::rsc(rights);
        SCOPED_TRACE(expectedText.toStdString());
        EXPECT_EQ(Find<NSLabel>(Window(), "selectedRights").text(), expectedText);
        EXPECT_EQ(IsShown("exclusive"), isExclusive);
        EXPECT_EQ(OkIsEnabled(), isAllowed);
        const bool isShownAsError = Find<QWidget>(Window(), "typeStatus").toolTip().contains(expectedText);
        EXPECT_EQ(isShownAsError, !isAllowed);
    }
}

TEST_F(BatchFormTest, TheDialogAsksForASignInIfNoRightsAreKnown) {
    // The program learns at the sign-in what the account may upload.
    SetRoles({});
    OpenForNewBatch();
    EXPECT_EQ(Find<NSLabel>(Window(), "errors").text(), Env::rsc(Phrase::SignInToCreateBatch));
}

TEST_F(BatchFormTest, TheTypeCannotBeChangedIfAnUploadHasCreatedTheBatchOnThePortalMeanwhile) {
    const auto batch = AddBatch(BatchType::Photo);
    Open(batch);
    ChooseType(TypeSegment::Video);
    SimulateUpload(*batch);
    PressOk();
    EXPECT_EQ(Find<NSLabel>(Window(), "errors").text(), Env::rsc(Phrase::TypeFixedOnPortal));
    EXPECT_TRUE(Window().isVisible()) << "the dialog has closed, although it can't save the type";
}

TEST_F(BatchFormTest, OkKeepsWhatAnUploadHasChangedWhileTheDialogWasOpen) {
    const auto batch = AddBatch(BatchType::Photo);
    Open(batch);
    Type("name", "Old harbour");
    SimulateUpload(*batch);
    PressOk();
    EXPECT_EQ(batch->KRTID(), "77");
    EXPECT_EQ(batch->Status(), BatchStatus::Active);
    EXPECT_EQ(batch->Note(), "From the portal");
    EXPECT_EQ(batch->Name(), "Old harbour") << "the user's change is lost";
    EXPECT_TRUE(batch->StockDirty()) << "the next sync won't send the new name to the portal";
}

TEST_F(BatchFormTest, ABatchShowsItsTypeEvenIfTheAccountsSiteDoesNotHaveIt) {
    // The account belongs to Lumbre, which has no editorial videos.
    const auto batch = AddBatch(BatchType::EditorialVideo);
    Open(batch);
    EXPECT_EQ(Find<NSLabel>(Window(), "selectedType").text(), batch->TypeStr());
}

TEST_F(BatchFormTest, OkLeavesAnEventTypeUnsetIfTheUserHasNotChosenOne) {
    // Batches of editorial videos have an event type, such as news. But this batch was stored without one.
    const auto batch = AddBatch(BatchType::EditorialVideo);
    UseQuarrinAccount();
    Open(batch);
    constexpr int None = -1;
    EXPECT_EQ(Find<NSPopUpButton>(Window(), "eventType").currentIndex(), None);
    PressOk();
    EXPECT_FALSE(Window().isVisible());
    EXPECT_EQ(batch->Type(), BatchType::EditorialVideo);
    EXPECT_EQ(batch->EventType(), BatchEventType::None);
}

TEST_F(BatchFormTest, ANewBatchOfEditorialVideosHasTheEventTypeNews) {
    UseQuarrinAccount();
    OpenForNewBatch();
    EXPECT_FALSE(IsShown("eventType")) << "a batch of photos has an event type";
    ChooseType(TypeSegment::QuarrinEditorialVideo);
    ASSERT_TRUE(IsShown("eventType"));
    constexpr int News = 0;
    EXPECT_EQ(Find<NSPopUpButton>(Window(), "eventType").currentIndex(), News);
    PressOk();
    ASSERT_TRUE(GetOnlyBatch()) << "there isn't exactly one batch";
    EXPECT_EQ(GetOnlyBatch()->EventType(), BatchEventType::News);
}

TEST_F(BatchFormTest, ANewBriefIDIsAppliedToAssetsThatCanStillBeEdited) {
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    SignIn(agency);
    const auto batch = AddBatch(BatchType::Photo, OldBriefID);
    const auto editable = SampleUploads::AddAsset(*batch, "Editable", "photo");
    const auto submitted = SampleUploads::AddAsset(*batch, "Submitted", "photo");
    for (const auto& asset : {editable, submitted}) {
        asset->SetEventID(OldBriefID);
        asset->SetStockDirty(false);
    }
    submitted->SetStatusAndNotify(AssetStatus::Submitted);

    Open(batch);
    Type("briefOrEventID", NewBriefID);
    PressOk();
    EXPECT_EQ(editable->EventID(), NewBriefID);
    EXPECT_TRUE(editable->StockDirty())
        << "the asset doesn't count as edited, so the next sync will restore the old ID";
    EXPECT_EQ(submitted->EventID(), OldBriefID) << "a submitted asset has changed";
}

TEST_F(BatchFormTest, AssetsCanBeSubmittedAfterTheUserHasCorrectedTheBriefIDOfTheirBatch) {
    // An asset can be submitted only if it has the same brief ID as its batch. The user enters another ID for the
    // batch. Assets get it, too, unless they already have it. So the IDs are the same again, and the assets become
    // ready. The status "Revise" means that the reviewers have returned the asset to the user.
    using enum AssetStatus;
    CheckStatusesAfterNewBriefIDOfBatch({
        {.what = "a returned asset that gets the new ID from its batch",
         .status = Revise,
         .briefID = OldBriefID,
         .isEdited = false,
         .expected = ReadyResubmit},
        {.what = "a returned asset in which the user has already entered the new ID",
         .status = Revise,
         .briefID = NewBriefID,
         .isEdited = true,
         .expected = ReadyResubmit},
        {.what = "a new asset in which the user has already entered the new ID",
         .status = New,
         .briefID = NewBriefID,
         .isEdited = true,
         .expected = Ready},
    });
}

TEST_F(BatchFormTest, AssetsThatTheNewBriefIDOfTheirBatchDoesNotCorrectKeepTheirStatus) {
    // If the user enters another brief ID for a batch, assets whose only error was a different ID become ready. All
    // others must keep their status.
    using enum AssetStatus;
    CheckStatusesAfterNewBriefIDOfBatch({
        // The portal already has the new ID, so the reviewers want another change. The user hasn't made it yet.
        {.what = "a returned asset that was submitted with the new ID and isn't edited",
         .status = Revise,
         .briefID = NewBriefID,
         .isEdited = false,
         .expected = Revise},
        // Assets in the upload queue get the new ID, too. They stay in the queue.
        {.what = "an asset in the upload queue",
         .status = Queued,
         .briefID = OldBriefID,
         .isEdited = false,
         .expected = Queued},
        {.what = "an uploaded asset that is queued for submission",
         .status = QueuedSubmit,
         .briefID = OldBriefID,
         .isEdited = false,
         .expected = QueuedSubmit},
        // The user can't edit these two any more, because the agency has accepted them or is reviewing them. The last
        // one
        // was edited before its submission.
        {.what = "a submitted asset",
         .status = Submitted,
         .briefID = OldBriefID,
         .isEdited = false,
         .expected = Submitted},
        {.what = "a published asset", .status = Active, .briefID = NewBriefID, .isEdited = true, .expected = Active},
    });
}

TEST_F(BatchFormTest, AssetsKeepTheirBriefIDsIfTheUserHasSwitchedOffThatTheyFollowTheBatch) {
    // Normally, the assets of a batch get its new brief ID. The user can switch this off. Even then, an asset can be
    // submitted only if it has the same ID as its batch. The reviewers have returned both assets here, and the user has
    // edited them. Assets store the brief ID as their "event ID".
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    SignIn(agency);
    Dbs::Options().Set(Switch::SkipAutoEventIDUpdate, true);
    const auto batch = AddBatch(BatchType::Photo, OldBriefID);
    const auto withOldID = AddAsset(*batch, AssetStatus::Revise, OldBriefID, /*isEdited*/ true);
    const auto withNewID = AddAsset(*batch, AssetStatus::Revise, NewBriefID, /*isEdited*/ true);
    Open(batch);
    Type("briefOrEventID", NewBriefID);
    PressOk();
    EXPECT_EQ(withOldID->EventID(), OldBriefID) << "the asset has got the batch's ID";
    EXPECT_EQ(withOldID->Status(), AssetStatus::Revise)
        << "the asset can be resubmitted, although it has another ID than its batch";
    EXPECT_EQ(withNewID->Status(), AssetStatus::ReadyResubmit)
        << "the asset can't be resubmitted, although it has the same ID as its batch now";
}

TEST_F(BatchFormTest, ABriefIDThatTheAssetsAlreadyHaveKeepsTheUndoHistory) {
    // If the assets got a new ID from their batch, the program would delete the undo history.
    const auto batch = AddBatch(BatchType::Photo, OldBriefID);
    const auto asset = SampleUploads::AddAsset(*batch, "Harbour", "photo");
    asset->SetEventID(NewBriefID);
    asset->SetStockDirty(true);
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(AssetList{asset}, FieldDef::Title, QString("Quay")));
    ASSERT_TRUE(Dbs::UndoHandler().UndoIsPossible());
    Open(batch);
    Type("briefOrEventID", NewBriefID);
    PressOk();
    EXPECT_TRUE(Dbs::UndoHandler().UndoIsPossible());
}

TEST_F(BatchFormTest, ASignInWhileTheDialogIsOpenAllowsMoreTypes) {
    // Without a sign-in, the program doesn't know what the account may upload.
    SetRoles({});
    OpenForNewBatch();
    Type("name", "Old harbour");
    ChooseType(TypeSegment::QuarrinEditorialVideo);
    ASSERT_FALSE(OkIsEnabled());
    UseQuarrinAccount();
    Macros::AfterLogin().SignedIn();
    EXPECT_EQ(Find<NSLabel>(Window(), "selectedRights").text(), Env::rsc(Phrase::CanUploadType));
    EXPECT_FALSE(IsShown("errors"));
    EXPECT_TRUE(OkIsEnabled());
    PressOk();
    ASSERT_TRUE(GetOnlyBatch()) << "there isn't exactly one batch";
    EXPECT_EQ(GetOnlyBatch()->Name(), "Old harbour") << "the sign-in has changed the name that the user had typed";
    EXPECT_EQ(GetOnlyBatch()->Type(), BatchType::EditorialVideo);
}

TEST_F(BatchFormTest, ASignInAtTheOtherSiteChangesTheIconOfTheLastType) {
    // The last type is "illustration" for accounts of Lumbre, and "editorial video" for those of Quarrin.
    OpenForNewBatch();
    const auto grabIcon = [this] {
        return Find<NSSegmentedControl>(Window(), "type").findChildren<QAbstractButton*>().back()->grab().toImage();
    };
    const QImage lumbreIcon = grabIcon();
    UseQuarrinAccount();
    Macros::AfterLogin().SignedIn();
    EXPECT_NE(grabIcon(), lumbreIcon);
}

TEST_F(BatchFormTest, TheTypeAndIDOfABatchForABriefCannotBeChanged) {
    const auto brief = std::make_shared<Brief>();
    brief->Change([](BriefFields& f) {
        f.MEID = "7720417";
        f.Title = "Old bridges";
    });
    Dbs::Briefs().AddOrUpdate(brief);
    OpenForBrief(brief, MediaType::Video);
    ChooseType(TypeSegment::Photo);
    Type("briefOrEventID", "1");
    PressOk();
    const auto batch = GetOnlyBatch();
    ASSERT_TRUE(batch) << "there isn't exactly one batch";
    EXPECT_EQ(batch->Type(), BatchType::Video);
    EXPECT_EQ(batch->Brief(), brief) << "the batch has another ID than its brief";
    EXPECT_EQ(batch->Name(), "Old bridges") << "the batch isn't named after its brief";
}

} // namespace

} // namespace Velmora

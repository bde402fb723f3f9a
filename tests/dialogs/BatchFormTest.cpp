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

    static void SetRoles(const std::vector<QString>& roles) {
        Dbs::Admin().Change([&](AdminFields& f) {
            f.Roles = {};
            f.Roles.ReadFromKRT(roles);
        });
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

    void Open(const std::shared_ptr<Batch>& batch = {}, const std::shared_ptr<Brief>& brief = {}, MediaType type = {}) {
        form_ = std::make_unique<BatchFormController>(Batch::PrepareBatch(batch, brief, type));
        form_->Window().show();
        ProcessDueEvents();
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

    std::unique_ptr<BatchFormController> form_;
};

TEST_F(BatchFormTest, ReturnCreatesABatchWithAUniqueDefaultName) {
    Open();
    EXPECT_EQ(Window().windowTitle(), "Create Batch");
    PressOk();
    EXPECT_FALSE(Window().isVisible());
    const auto batch = GetOnlyBatch();
    ASSERT_TRUE(batch);
    EXPECT_EQ(batch->Name(), batch->DefaultName());
    EXPECT_EQ(batch->Type(), BatchType::Photo);
    EXPECT_EQ(batch->Status(), BatchStatus::Ready);
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch);

    Open();
    PressOk();
    const auto second = Dbs::Admin().ActiveBatch();
    EXPECT_EQ(second->Name(), batch->DefaultName() + " – 2")
        << "two batches have the same name, which the portal refuses";

    Open(batch);
    auto& name = Find<QLineEdit>(Window(), "name");
    name.selectAll();
    QTest::keyClick(&name, Qt::Key_Delete);
    EXPECT_EQ(name.placeholderText(), batch->DefaultName());
    PressOk();
    EXPECT_EQ(batch->Name(), batch->DefaultName())
        << "the name has got a number, although no other batch has this name";

    Open(second);
    Type("name", batch->DefaultName());
    PressOk();
    Open(batch);
    EXPECT_EQ(Find<QLineEdit>(Window(), "name").placeholderText(), batch->DefaultName() + " – 2");
}

TEST_F(BatchFormTest, AnEditorialBatchIsCreatedOnlyWithAValidEventID) {
    Open();
    EXPECT_FALSE(IsShown("eventType"));
    Type("name", "Harbour");
    ChooseType(TypeSegment::EditorialPhoto);
    Type("briefOrEventID", "12345");
    EXPECT_TRUE(IsShown("briefOrEventIDError")) << "the ID is accepted, although it is too short";
    EXPECT_FALSE(OkIsEnabled());
    PressOk();
    EXPECT_TRUE(Window().isVisible());
    Type("briefOrEventID", "1234567");
    EXPECT_FALSE(IsShown("briefOrEventIDError"));
    PressOk();
    const auto batch = GetOnlyBatch();
    ASSERT_TRUE(batch);
    EXPECT_EQ(batch->Name(), "Harbour");
    EXPECT_EQ(batch->Type(), BatchType::EditorialPhoto);
    EXPECT_EQ(batch->Data().EventID, "1234567");
}

TEST_F(BatchFormTest, EventIDAndBriefIDAreKeptSeparatelyWhenTheTypeChanges) {
    const auto getID = [this] { return Find<QLineEdit>(Window(), "briefOrEventID").text(); };
    const QString eventID = "1234567", briefID = "7654321";
    Open();
    ChooseType(TypeSegment::EditorialPhoto);
    Type("briefOrEventID", eventID);
    ChooseType(TypeSegment::Photo);
    EXPECT_EQ(getID(), "");
    Type("briefOrEventID", briefID);
    ChooseType(TypeSegment::EditorialPhoto);
    EXPECT_EQ(getID(), eventID);
    ChooseType(TypeSegment::Video);
    EXPECT_EQ(getID(), briefID) << "videos don't have the same brief ID as photos";
    Find<QLineEdit>(Window(), "briefOrEventID").clear();
    ChooseType(TypeSegment::EditorialPhoto);
    ChooseType(TypeSegment::Photo);
    EXPECT_EQ(getID(), "") << "the brief ID is back, although the user has deleted it";
    PressOk();
    ASSERT_TRUE(GetOnlyBatch());
    EXPECT_EQ(GetOnlyBatch()->Data().BriefID, "");
    EXPECT_EQ(GetOnlyBatch()->Data().EventID, "");
}

TEST_F(BatchFormTest, EveryFieldIsSavedAndShownAgain) {
    Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
    SetRoles({"quarrin_editorial_video"});
    Open();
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

TEST_F(BatchFormTest, ABatchOnThePortalKeepsItsTypeButCanBeRenamed) {
    const auto batch = std::make_shared<Batch>();
    batch->Change([](BatchFields& f) {
        f.KRTID = "77";
        f.Name = "Harbour";
        f.Status = BatchStatus::Active;
    });
    Dbs::Batches().AddOrUpdate(batch);

    Open(batch);
    EXPECT_EQ(Window().windowTitle(), "Batch: Harbour");
    ChooseType(TypeSegment::Video);
    EXPECT_EQ(Find<NSLabel>(Window(), "errors").text(), Env::rsc(Phrase::TypeFixedOnPortal));
    EXPECT_FALSE(OkIsEnabled());
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_EQ(batch->Type(), BatchType::Photo);

    Open(batch);
    Type("name", "Old harbour");
    PressOk();
    EXPECT_EQ(batch->Name(), "Old harbour");
    EXPECT_TRUE(batch->StockDirty()) << "the next sync won't send the new name to the portal";
    EXPECT_EQ(batch->Status(), BatchStatus::Active);

    batch->SetStockDirtyAndFailCount(false);
    Open(batch);
    PressOk();
    EXPECT_FALSE(batch->StockDirty()) << "nothing was changed, but the next sync will send the batch";
    Open(batch);
    Type("briefOrEventID", "1234567");
    PressOk();
    EXPECT_TRUE(batch->StockDirty());
}

TEST_F(BatchFormTest, ATypeThatTheAccountMayNotUploadIsRefused) {
    SetRoles({"lumbre_photo", "lumbre_exclusive_photo", "lumbre_editorial_photo"});
    Open();

    const struct {
        int segment;
        Phrase rights;
    } cases[] = {{TypeSegment::EditorialPhoto, Phrase::CanUploadType},
                 {TypeSegment::Video, Phrase::CannotUploadType},
                 {TypeSegment::Photo, Phrase::ExclusiveForType}};

    for (const auto& [segment, rights] : cases) {
        ChooseType(segment);
        EXPECT_EQ(Find<NSLabel>(Window(), "selectedRights").text(), Env::rsc(rights));
        EXPECT_EQ(IsShown("exclusive"), rights == Phrase::ExclusiveForType);
        EXPECT_EQ(OkIsEnabled(), rights != Phrase::CannotUploadType);
        EXPECT_EQ(Find<QWidget>(Window(), "typeStatus").toolTip().contains(Env::rsc(rights)), !OkIsEnabled());
    }
    SetRoles({});
    Open();
    EXPECT_EQ(Find<NSLabel>(Window(), "errors").text(), Env::rsc(Phrase::SignInToCreateBatch));
}

TEST_F(BatchFormTest, OkKeepsChangesFromThePortalThatCameWhileTheDialogWasOpen) {
    const auto batch = AddBatch(BatchType::Photo);
    Open(batch);
    Type("name", "Old harbour");
    const auto uploaded = std::make_shared<Batch>(*batch);
    uploaded->Change([](BatchFields& f) {
        f.KRTID = "77";
        f.Status = BatchStatus::Active;
        f.Note = "From the portal";
    });
    ChooseType(TypeSegment::Video);
    Dbs::Batches().AddOrUpdate(uploaded);
    PressOk();
    EXPECT_EQ(Find<NSLabel>(Window(), "errors").text(), Env::rsc(Phrase::TypeFixedOnPortal));
    ASSERT_TRUE(Window().isVisible());

    ChooseType(TypeSegment::Photo);
    PressOk();
    EXPECT_EQ(batch->KRTID(), "77");
    EXPECT_EQ(batch->Status(), BatchStatus::Active);
    EXPECT_EQ(batch->Note(), "From the portal");
    EXPECT_EQ(batch->Name(), "Old harbour");
    EXPECT_TRUE(batch->StockDirty());
}

TEST_F(BatchFormTest, OkLeavesAnEventTypeUnsetIfTheUserHasNotChosenOne) {
    // The account belongs to Lumbre, where this type doesn't exist.
    const auto batch = AddBatch(BatchType::EditorialVideo);
    Open(batch);
    EXPECT_EQ(Find<NSLabel>(Window(), "selectedType").text(), batch->TypeStr());

    Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
    SetRoles({"quarrin_editorial_video"});
    Open(batch);
    EXPECT_EQ(Find<NSPopUpButton>(Window(), "eventType").currentIndex(), -1);
    PressOk();
    EXPECT_FALSE(Window().isVisible());
    EXPECT_EQ(batch->Type(), BatchType::EditorialVideo);
    EXPECT_EQ(batch->EventType(), BatchEventType::None);
}

TEST_F(BatchFormTest, ANewBatchOfEditorialVideosHasTheFirstEventType) {
    Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
    SetRoles({"quarrin_editorial_video"});
    Open();
    ChooseType(TypeSegment::QuarrinEditorialVideo);
    ASSERT_TRUE(IsShown("eventType"));
    EXPECT_EQ(Find<NSPopUpButton>(Window(), "eventType").currentIndex(), 0);
    PressOk();
    ASSERT_TRUE(GetOnlyBatch());
    EXPECT_EQ(GetOnlyBatch()->EventType(), BatchEventType::News);
}

TEST_F(BatchFormTest, ANewBriefIDIsAppliedToAssetsThatCanStillBeEdited) {
    AgencyServer agency;
    agency.RedirectClients();
    SignIn(agency);
    const auto batch = AddBatch(BatchType::Photo, "1111111");
    const auto fresh = SampleUploads::AddAsset(*batch, "Fresh", "photo");
    const auto submitted = SampleUploads::AddAsset(*batch, "Submitted", "photo");
    for (const auto& asset : {fresh, submitted}) {
        asset->SetEventID("1111111");
        asset->SetStockDirty(false);
    }
    submitted->SetCoreStatus(AssetStatus::Submitted);

    Open(batch);
    Type("briefOrEventID", "summer-24");
    EXPECT_FALSE(OkIsEnabled());
    Type("briefOrEventID", "2222222");
    PressOk();
    EXPECT_EQ(fresh->EventID(), "2222222");
    EXPECT_TRUE(fresh->StockDirty()) << "the next sync will restore the old ID";
    EXPECT_EQ(submitted->EventID(), "1111111") << "a submitted asset has changed";
}

TEST_F(BatchFormTest, AReturnedAssetCanBeResubmittedAfterItsBriefIDIsCorrected) {
    using enum AssetStatus;
    AgencyServer agency;
    agency.RedirectClients();
    SignIn(agency);
    const auto batch = AddBatch(BatchType::Photo, "1111111");
    const auto add = [&](AssetStatus status, const QString& brief, bool isEdited) {
        const auto asset = SampleUploads::AddAsset(*batch, "Harbour", "photo");
        asset->SetEventID(brief);
        asset->SetStockDirty(isEdited);
        asset->SetCoreStatus(status);
        return asset;
    };

    const QString oldID = "1111111", newID = "2222222";

    const struct {
        const char* asset;
        AssetStatus before;
        QString briefID;
        bool isEdited;
        AssetStatus after;
    } cases[] = {
        {"returned, has the old ID", Revise, oldID, false, ReadyResubmit},
        {"returned, the user has already entered the new ID", Revise, newID, true, ReadyResubmit},
        {"new, the user has already entered the new ID", New, newID, true, Ready},
        {"returned, has had the new ID all the time", Revise, newID, false, Revise},
        {"queued", Queued, oldID, false, Queued},
        {"queued for submission", QueuedSubmit, oldID, false, QueuedSubmit},
        {"submitted", Submitted, oldID, false, Submitted},
        {"published", Active, newID, true, Active},
    };

    std::vector<std::shared_ptr<Asset>> assets;
    for (const auto& row : cases)
        assets.push_back(add(row.before, row.briefID, row.isEdited));
    Open(batch);
    Type("briefOrEventID", newID);
    PressOk();
    for (size_t i = 0; i < assets.size(); ++i)
        EXPECT_EQ(assets[i]->Status(), cases[i].after) << cases[i].asset;

    Dbs::Options().Set(Switch::SkipAutoEventIDUpdate, true);
    const QString thirdID = "3333333";
    const auto corrected = add(Revise, thirdID, true), other = add(Revise, newID, true);
    Open(batch);
    Type("briefOrEventID", thirdID);
    PressOk();
    EXPECT_EQ(corrected->Status(), ReadyResubmit);
    EXPECT_EQ(other->Status(), Revise);
    EXPECT_EQ(other->EventID(), newID) << "the asset has got the batch's ID, although this is switched off";
}

TEST_F(BatchFormTest, ABriefIDThatTheAssetsAlreadyHaveKeepsTheUndoHistory) {
    const auto batch = AddBatch(BatchType::Photo, "1111111");
    const auto asset = SampleUploads::AddAsset(*batch, "Harbour", "photo");
    asset->SetEventID("2222222");
    asset->SetStockDirty(true);
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(AssetList{asset}, FieldDef::Title, QString("Quay")));
    ASSERT_TRUE(Dbs::UndoHandler().UndoIsPossible());
    Open(batch);
    Type("briefOrEventID", "2222222");
    PressOk();
    EXPECT_TRUE(Dbs::UndoHandler().UndoIsPossible());
}

TEST_F(BatchFormTest, ASignInWhileTheDialogIsOpenAllowsMoreTypes) {
    SetRoles({});
    Open();
    Type("name", "Old harbour");
    ChooseType(TypeSegment::QuarrinEditorialVideo);
    ASSERT_FALSE(OkIsEnabled());
    const auto grabLastTypeSegment = [this] {
        return Find<NSSegmentedControl>(Window(), "type").findChildren<QAbstractButton*>().back()->grab().toImage();
    };
    const QImage before = grabLastTypeSegment();
    Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
    SetRoles({"quarrin_editorial_video"});
    Macros::AfterLogin().SignedIn();
    EXPECT_EQ(Find<NSLabel>(Window(), "selectedRights").text(), Env::rsc(Phrase::CanUploadType));
    EXPECT_FALSE(IsShown("errors"));
    EXPECT_TRUE(OkIsEnabled());
    EXPECT_NE(grabLastTypeSegment(), before) << "the last type still has the icon of the other site";
    PressOk();
    ASSERT_TRUE(GetOnlyBatch());
    EXPECT_EQ(GetOnlyBatch()->Name(), "Old harbour");
    EXPECT_EQ(GetOnlyBatch()->Type(), BatchType::EditorialVideo);
}

TEST_F(BatchFormTest, ABatchForABriefKeepsTheTitleAndTypeOfTheBrief) {
    const auto brief = std::make_shared<Brief>();
    brief->Change([](BriefFields& f) {
        f.MEID = "7720417";
        f.Title = "Old bridges";
    });
    Dbs::Briefs().AddOrUpdate(brief);
    Open({}, brief, MediaType::Video);
    ChooseType(TypeSegment::Photo);
    Type("briefOrEventID", "1");
    PressOk();
    const auto batch = GetOnlyBatch();
    ASSERT_TRUE(batch);
    EXPECT_EQ(batch->Name(), "Old bridges");
    EXPECT_EQ(batch->Type(), BatchType::Video);
    EXPECT_EQ(batch->Brief(), brief);
}

} // namespace

} // namespace Velmora

#include "agency/Briefs.h"
#include "appkit/NSLabel.h"
#include "appkit/NSSegmentedControl.h"
#include "desktop/DesktopTest.h"
#include "dialogs/BatchFormController.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

/// The dialog with a batch in it, as the user sees and fills it.
class BatchFormTest : public DesktopTest {
protected:
    void Open(const std::shared_ptr<Batch>& batch = {}, const std::shared_ptr<Brief>& brief = {}, MediaType type = {}) {
        form_ = std::make_unique<BatchFormController>(Batch::PrepareBatch(batch, brief, type));
        form_->Window().show();
        RunDue();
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

    static std::shared_ptr<Batch> OnlyBatch() {
        const auto all = Dbs::Batches().AsList();
        return all.size() == 1 ? all.front() : nullptr;
    }

    std::unique_ptr<BatchFormController> form_;
};

TEST_F(BatchFormTest, ReturnIsEnoughForANewBatch) {
    Open();
    EXPECT_EQ(Window().windowTitle(), "Create Batch");
    PressOk();
    EXPECT_FALSE(Window().isVisible());
    const auto batch = OnlyBatch();
    ASSERT_TRUE(batch);
    EXPECT_EQ(batch->Name(), batch->DefaultName());
    EXPECT_EQ(batch->Type(), BatchType::Photo);
    EXPECT_EQ(batch->Status(), BatchStatus::Ready);
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch);
}

TEST_F(BatchFormTest, TheTypeDecidesWhatElseIsAsked) {
    Open();
    EXPECT_FALSE(IsShown("eventType"));
    Type("name", "Harbour");
    ChooseType(1);
    Type("briefOrEventID", "12345");
    EXPECT_TRUE(IsShown("briefOrEventIDError"));
    EXPECT_FALSE(OkIsEnabled());
    PressOk();
    EXPECT_TRUE(Window().isVisible());
    Type("briefOrEventID", "1234567");
    EXPECT_FALSE(IsShown("briefOrEventIDError"));
    PressOk();
    const auto batch = OnlyBatch();
    ASSERT_TRUE(batch);
    EXPECT_EQ(batch->Name(), "Harbour");
    EXPECT_EQ(batch->Type(), BatchType::EditorialPhoto);
    EXPECT_EQ(batch->Data().EventID, "1234567");
}

TEST_F(BatchFormTest, ABatchOnThePortalKeepsItsTypeAndSendsItsNewName) {
    const auto batch = std::make_shared<Batch>();
    batch->Change([](BatchFields& f) {
        f.KRTID = "77";
        f.Name = "Harbour";
        f.Status = BatchStatus::Active;
    });
    Dbs::Batches().AddOrUpdate(batch);

    Open(batch);
    EXPECT_EQ(Window().windowTitle(), "Batch: Harbour");
    ChooseType(2);
    EXPECT_EQ(Find<NSLabel>(Window(), "errors").text(), Env::rsc(Phrase::TypeFixedOnPortal));
    EXPECT_FALSE(OkIsEnabled());
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_EQ(batch->Type(), BatchType::Photo);

    Open(batch);
    Type("name", "Old harbour");
    PressOk();
    EXPECT_EQ(batch->Name(), "Old harbour");
    EXPECT_TRUE(batch->StockDirty());
    EXPECT_EQ(batch->Status(), BatchStatus::Active);
}

TEST_F(BatchFormTest, ABatchForABriefIsTiedToIt) {
    const auto brief = std::make_shared<Brief>();
    brief->Change([](BriefFields& f) {
        f.MEID = "20417";
        f.Title = "Old bridges";
    });
    Dbs::Briefs().AddOrUpdate(brief);
    Open({}, brief, MediaType::Video);
    ChooseType(0);
    Type("briefOrEventID", "1");
    PressOk();
    const auto batch = OnlyBatch();
    ASSERT_TRUE(batch);
    EXPECT_EQ(batch->Name(), "Old bridges");
    EXPECT_EQ(batch->Type(), BatchType::Video);
    EXPECT_EQ(batch->Brief(), brief);
}

} // namespace

} // namespace Velmora

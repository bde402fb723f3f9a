#include "appkit/NSPopUpButton.h"
#include "appkit/NSSegmentedControl.h"
#include "desktop/DesktopTest.h"
#include "dialogs/ReleaseFormController.h"
#include "grids/ReleaseGrid.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "submission/Ethnicity.h"
#include "submission/Releases.h"
#include "viewmodels/DateBaseVM.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <gmock/gmock.h>

namespace Velmora {
namespace {

using testing::ElementsAre;

class ReleaseFormTest : public DesktopTest {
protected:
    void Open() {
        form_ = std::make_unique<ReleaseFormController>(release_);
        Window().show();
        ProcessDueEvents();
    }

    QDialog& Window() { return form_->Window(); }

    void ChooseSegment(const char* control, int segment) {
        auto& segments = Find<NSSegmentedControl>(Window(), control);
        QTest::mouseClick(segments.findChildren<QAbstractButton*>()[segment], Qt::LeftButton);
    }

    void Type(const char* field, const QString& text) {
        auto& edit = Find<QLineEdit>(Window(), field);
        edit.selectAll();
        QTest::keyClicks(&edit, text);
    }

    bool ShowsMessage(const char* status, const QString& error) {
        return !error.isEmpty() && Find<QWidget>(Window(), status).toolTip().contains(error.toHtmlEscaped());
    }

    void PressOk() { QTest::keyClick(&Window(), Qt::Key_Return); }

    void FillInModel() {
        release_->Change([](ReleaseFields& f) {
            f.Gender = ReleaseGender::Female;
            f.Enhanced = ReleaseEnhanced::No;
            f.BirthDate = DateTime(1990, 3, 14);
            f.Ethnicities = {Ethnicity::All()[5].DbsIdx, 44, Ethnicity::All()[2].DbsIdx};
        });
    }

    const std::shared_ptr<Release> release_ = Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
    std::unique_ptr<ReleaseFormController> form_;
};

TEST_F(ReleaseFormTest, ErrorsDisappearWhileTheUserFillsInAModelRelease) {
    const ReleaseErrors atFirst = release_->Errors();
    Open();
    EXPECT_TRUE(ShowsMessage("birthDateStatus", atFirst.BirthDateErrorString()));
    EXPECT_TRUE(ShowsMessage("enhancedStatus", atFirst.EnhancedErrorString()));
    // A screen reader reads the error with the field, not with the icon.
    const auto& birthDate = Find<QWidget>(Window(), "birthDate");
    EXPECT_EQ(birthDate.accessibleDescription(), atFirst.BirthDateErrorString());
    Type("name", "  Anna Berg ");
    Type("birthDate", DateBaseVM::GetValueAsDateStr(DateTime(1990, 3, 14)));
    ChooseSegment("enhanced", 1);
    Find<NSPopUpButton>(Window(), "gender").setCurrentIndex(2);
    Find<NSPopUpButton>(Window(), "ethnicities").setCurrentIndex(60);
    EXPECT_TRUE(ShowsMessage("birthDateStatus", Env::rsc(Phrase::NoErrors)));
    EXPECT_EQ(birthDate.accessibleDescription(), "");
    EXPECT_TRUE(ShowsMessage("enhancedStatus", Env::rsc(Phrase::NoErrors)));
    EXPECT_EQ(release_->ErrorCount(), 2);

    release_->Change([](ReleaseFields& f) { f.FileHash = "found meanwhile"; });
    PressOk();
    EXPECT_FALSE(Window().isVisible());
    EXPECT_EQ(release_->Name(), "Anna Berg");
    EXPECT_EQ(release_->BirthDate(), DateTime(1990, 3, 14));
    EXPECT_EQ(release_->Enhanced(), ReleaseEnhanced::No);
    EXPECT_EQ(release_->Gender(), ReleaseGender::NonBinary);
    EXPECT_THAT(release_->Data().Ethnicities, ElementsAre(Ethnicity::All()[60].DbsIdx));
    EXPECT_EQ(release_->Data().FileHash, "found meanwhile");
}

TEST_F(ReleaseFormTest, TheModelsDetailsAreDeletedOnlyIfTheReleaseIsSavedAsAPropertyRelease) {
    FillInModel();
    const ReleaseFields before = release_->Data();
    Open();
    ChooseSegment("type", 1);
    EXPECT_FALSE(Find<QWidget>(Window(), "birthDate").isVisible());
    QTest::mouseClick(&Find<QWidget>(Window(), "cancel"), Qt::LeftButton);
    EXPECT_FALSE(Window().isVisible());
    EXPECT_EQ(release_->Data(), before);

    Open();
    ChooseSegment("type", 1);
    ChooseSegment("type", 0);
    PressOk();
    EXPECT_EQ(release_->Data(), before);

    Open();
    ChooseSegment("type", 1);
    PressOk();
    EXPECT_EQ(release_->Type(), ReleaseType::Property);
    EXPECT_EQ(release_->Gender(), ReleaseGender::NotGiven);
    EXPECT_EQ(release_->Enhanced(), ReleaseEnhanced::NotAnswered);
    EXPECT_FALSE(release_->BirthDate());
    EXPECT_TRUE(release_->Data().Ethnicities.empty());
}

TEST_F(ReleaseFormTest, OkIsDisabledWhileTheBirthDateIsIncomplete) {
    FillInModel();
    const ReleaseFields before = release_->Data();
    Open();
    Type("birthDate", "14.3.19");
    PressOk();
    QTest::mouseClick(&Find<QWidget>(Window(), "ok"), Qt::LeftButton);
    EXPECT_TRUE(Window().isVisible());
    EXPECT_EQ(release_->Data(), before);
    ChooseSegment("type", 1);
    EXPECT_TRUE(Find<QWidget>(Window(), "ok").isEnabled()) << "a property has none";
    ChooseSegment("type", 0);
    EXPECT_FALSE(Find<QWidget>(Window(), "ok").isEnabled());
    Find<QLineEdit>(Window(), "birthDate").selectAll();
    QTest::keyClick(&Find<QLineEdit>(Window(), "birthDate"), Qt::Key_Delete);
    PressOk();
    EXPECT_FALSE(Window().isVisible());
    EXPECT_FALSE(release_->BirthDate());
}

TEST_F(ReleaseFormTest, OnlyOneReleaseCanBeEditedAtATime) {
    ReleaseGrid::CommandExec(ReleaseGridCommand::Edit, {release_, release_});
    EXPECT_THAT(Platform().alerts, ElementsAre("Select exactly one item (Release) and try again."));
    ASSERT_TRUE(ReleaseGrid::CommandAllow(ReleaseGridCommand::Edit, {release_}).IsAllowed);
    ReleaseGrid::CommandExec(ReleaseGridCommand::Edit, {release_});
    EXPECT_THAT(Platform().openedDialogs, ElementsAre("Release"));
}

} // namespace
} // namespace Velmora

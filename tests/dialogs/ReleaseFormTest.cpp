/*
 * Drives the release dialog with simulated clicks and key presses, then compares the stored
 * release with what was entered. The fixture registers an empty release in the database, and a
 * form opened on it must leave it unchanged until OK is pressed. Details that the form should
 * start with are therefore stored before Open, and results are read from the release afterwards.
 * The last test goes through the commands of the grid instead and looks at the alerts and dialogs
 * recorded by the platform.
 */
#include "appkit/NSPopUpButton.h"
#include "appkit/NSSegmentedControl.h"
#include "catalogue/Assets.h"
#include "desktop/DesktopTest.h"
#include "dialogs/ReleaseFormController.h"
#include "grids/ReleaseGrid.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "submission/Ethnicity.h"
#include "submission/Releases.h"
#include "viewmodels/DateBaseVM.h"

#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>
#include <gmock/gmock.h>

namespace Velmora {
namespace {

using testing::ElementsAre;

class ReleaseFormTest : public DesktopTest {
protected:
    // Positions of the buttons inside their segmented controls, as ChooseSegment counts them.
    static constexpr int ModelSegment = 0, PropertySegment = 1;
    static constexpr int NotEnhancedSegment = 1;

    // A second call builds the new form before the old one is destroyed, so one test can open
    // several forms in turn. Window() and the helpers that use it need a form, so Open has to run
    // first.
    void Open() {
        form_ = std::make_unique<ReleaseFormController>(release_);
        Window().show();
        ProcessDueEvents();
    }

    QDialog& Window() { return form_->Window(); }

    // Clicks the real button instead of setting the selection, so the form reacts as it does to a
    // user. The segment is an index into the child buttons and must be smaller than their number.
    void ChooseSegment(const char* control, int segment) {
        auto& segments = Find<NSSegmentedControl>(Window(), control);
        QTest::mouseClick(segments.findChildren<QAbstractButton*>()[segment], Qt::LeftButton);
    }

    // Selecting everything first makes the first key replace the old text. An empty text presses
    // no key and would leave the field as it was, which is why a field is emptied with the Delete
    // key.
    void Type(const char* field, const QString& text) {
        auto& edit = Find<QLineEdit>(Window(), field);
        edit.selectAll();
        QTest::keyClicks(&edit, text);
    }

    // The year has only two of its four digits, as if the user had stopped typing.
    void TypeIncompleteBirthDate() { Type("birthDate", "14.3.19"); }

    /// True if the icon beside a field has this message in its tooltip.
    bool ShowsMessage(const char* status, const QString& error) {
        // An empty message is ruled out first, because every string contains the empty string. The
        // message is escaped because the tooltip holds it as HTML.
        return !error.isEmpty() && Find<QWidget>(Window(), status).toolTip().contains(error.toHtmlEscaped());
    }

    // Return goes to the dialog and not to the button, so this relies on the dialog passing the
    // key on to OK.
    void PressOk() { QTest::keyClick(&Window(), Qt::Key_Return); }

    void FillInModel() {
        release_->Change([](ReleaseFields& f) {
            f.Gender = ReleaseGender::Female;
            f.Enhanced = ReleaseEnhanced::No;
            f.BirthDate = DateTime(1990, 3, 14);
            constexpr int UnknownEthnicity = 44;
            // Entry 5 of the list comes before entry 2, with a number between them that stands for
            // no known ethnicity. Tests that compare the whole data thus notice if the form sorts
            // the values or drops one that it can't show.
            f.Ethnicities = {Ethnicity::All()[5].DbsIdx, UnknownEthnicity, Ethnicity::All()[2].DbsIdx};
        });
    }

    // The tests use the object that the database returns, so they see the same release as code
    // that looks it up there.
    const std::shared_ptr<Release> release_ = Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
    // Declared after the release, so the form is destroyed first.
    std::unique_ptr<ReleaseFormController> form_;
};

TEST_F(ReleaseFormTest, ErrorsDisappearWhileTheUserFillsInAModelRelease) {
    // Read while the release is still empty, so these are the messages that the form must show at
    // the start.
    const ReleaseErrors errors = release_->Errors();
    Open();
    EXPECT_TRUE(ShowsMessage("birthDateStatus", errors.BirthDateErrorString()));
    EXPECT_TRUE(ShowsMessage("enhancedStatus", errors.DigitalEnhancementErrorString()));
    const auto& birthDate = Find<QWidget>(Window(), "birthDate");
    const auto& birthDateInfo = Find<QLabel>(Window(), "birthDateInfo");
    EXPECT_EQ(birthDate.accessibleDescription(), birthDateInfo.text() + ". " + errors.BirthDateErrorString())
        << "screen readers don't read how to write a date, or don't read the error";

    // The text is written in the current locale's own format, so the field can read it whatever
    // the order of day and month is.
    Type("birthDate", DateBaseVM::GetValueAsDateStr(DateTime(1990, 3, 14)));
    ChooseSegment("enhanced", NotEnhancedSegment);
    EXPECT_TRUE(ShowsMessage("birthDateStatus", Env::rsc(Phrase::NoErrors)));
    EXPECT_TRUE(ShowsMessage("enhancedStatus", Env::rsc(Phrase::NoErrors)));
    EXPECT_EQ(birthDate.accessibleDescription(), "14 March 1990") << "screen readers don't read the understood date";
    // A second valid date shows that the description follows each change, and not only the step
    // from an error to a date.
    Type("birthDate", DateBaseVM::GetValueAsDateStr(DateTime(1991, 3, 14)));
    EXPECT_EQ(birthDate.accessibleDescription(), "14 March 1991") << "screen readers read the previous date";
    EXPECT_EQ(release_->ErrorCount(), 2) << "the release has changed before the user has pressed OK";
}

TEST_F(ReleaseFormTest, TheFormSaysWhenTheAgencyGetsTheChangesIfItHasTheRelease) {
    const auto asset = std::make_shared<Asset>();
    asset->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(release_->ID()); });
    Dbs::Assets().AddOrUpdate(asset, false);
    const std::pair<AssetStatus, bool> cases[] = {
        {AssetStatus::Revise, false}, {AssetStatus::Submitted, true}, {AssetStatus::Active, true}};
    for (const auto& [status, isShown] : cases) {
        // Each status gets a new form, so the test doesn't need an open form to notice the change.
        asset->SetStatus(status);
        Open();
        EXPECT_EQ(Find<QWidget>(Window(), "consequence").isVisible(), isShown) << asset->StatusStr().toStdString();
    }
}

TEST_F(ReleaseFormTest, OkSavesTheEnteredDetailsOfAModel) {
    Open();
    // The spaces around the name must be gone after saving, while the one inside it stays.
    Type("name", "  Anna Berg ");
    Type("birthDate", DateBaseVM::GetValueAsDateStr(DateTime(1990, 3, 14)));
    ChooseSegment("enhanced", NotEnhancedSegment);
    // The value of the enum serves as the row, so the menu must list the genders in the order of
    // the enum.
    Find<NSPopUpButton>(Window(), "gender").setCurrentIndex(int(ReleaseGender::NonBinary));
    constexpr int EthnicityIndex = 60;
    Find<NSPopUpButton>(Window(), "ethnicities").setCurrentIndex(EthnicityIndex);
    PressOk();
    EXPECT_FALSE(Window().isVisible());
    EXPECT_EQ(release_->Name(), "Anna Berg");
    EXPECT_EQ(release_->BirthDate(), DateTime(1990, 3, 14));
    EXPECT_EQ(release_->Enhanced(), ReleaseEnhanced::No);
    EXPECT_EQ(release_->Gender(), ReleaseGender::NonBinary);
    // Row 60 of the menu has to match entry 60 of the list. What is stored is the DbsIdx of that
    // entry, not the row.
    EXPECT_THAT(release_->Data().Ethnicities, ElementsAre(Ethnicity::All()[EthnicityIndex].DbsIdx));
}

TEST_F(ReleaseFormTest, OkKeepsWhatTheProgramHasStoredInTheReleaseMeanwhile) {
    FillInModel();
    Open();
    Type("name", "Anna Berg");
    // The form already exists at this point. If OK wrote back a full copy of the data from the
    // time of opening, this hash would be lost.
    release_->Change([](ReleaseFields& f) { f.FileHash = "calculated while the dialog was open"; });
    PressOk();
    EXPECT_EQ(release_->Name(), "Anna Berg");
    EXPECT_EQ(release_->Data().FileHash, "calculated while the dialog was open");
}

TEST_F(ReleaseFormTest, CancelKeepsTheDetailsOfAModelWhenTheTypeWasChanged) {
    FillInModel();
    // This is a copy, so later changes to the release can't alter what the test compares with.
    const ReleaseFields before = release_->Data();
    Open();
    ChooseSegment("type", PropertySegment);
    EXPECT_FALSE(Find<QWidget>(Window(), "birthDate").isVisible()) << "a release for a property has a birth date";
    QTest::mouseClick(&Find<QWidget>(Window(), "cancel"), Qt::LeftButton);
    EXPECT_FALSE(Window().isVisible());
    EXPECT_EQ(release_->Data(), before);
}

TEST_F(ReleaseFormTest, ChangingTheTypeAndBackKeepsTheDetailsOfAModel) {
    FillInModel();
    const ReleaseFields before = release_->Data();
    Open();
    ChooseSegment("type", PropertySegment);
    // The details of the model are hidden in between, but the form must still hold them, or OK
    // would save empty ones.
    ChooseSegment("type", ModelSegment);
    PressOk();
    EXPECT_EQ(release_->Data(), before);
}

TEST_F(ReleaseFormTest, SavingAModelReleaseAsAPropertyReleaseDeletesTheDetailsOfTheModel) {
    // A property release is about a house, for example, so it has no birth date and no gender.
    FillInModel();
    Open();
    ChooseSegment("type", PropertySegment);
    PressOk();
    EXPECT_EQ(release_->Type(), ReleaseType::Property);
    EXPECT_EQ(release_->Gender(), ReleaseGender::NotGiven);
    EXPECT_EQ(release_->Enhanced(), ReleaseEnhanced::NotAnswered);
    EXPECT_FALSE(release_->BirthDate());
    EXPECT_TRUE(release_->Data().Ethnicities.empty());
}

TEST_F(ReleaseFormTest, AnIncompleteBirthDateCannotBeSaved) {
    FillInModel();
    const ReleaseFields before = release_->Data();
    Open();
    TypeIncompleteBirthDate();
    PressOk();
    // Return and the mouse reach OK in different ways, so both are tried.
    QTest::mouseClick(&Find<QWidget>(Window(), "ok"), Qt::LeftButton);
    EXPECT_TRUE(Window().isVisible()) << "Return or a click on OK has closed the dialog";
    EXPECT_EQ(release_->Data(), before);
}

TEST_F(ReleaseFormTest, AnIncompleteBirthDateDisablesOkOnlyForAModelRelease) {
    FillInModel();
    Open();
    TypeIncompleteBirthDate();
    const auto& ok = Find<QWidget>(Window(), "ok");
    ChooseSegment("type", PropertySegment);
    // The incomplete date is still in the hidden field. Whether it blocks OK must be decided again
    // after each change of type.
    EXPECT_TRUE(ok.isEnabled()) << "the birth date matters, although a property has none";
    ChooseSegment("type", ModelSegment);
    EXPECT_FALSE(ok.isEnabled());
}

TEST_F(ReleaseFormTest, ABirthDateCanBeDeleted) {
    FillInModel();
    Open();
    // This disables OK first, so the test also shows that emptying the field enables it again. An
    // empty date is allowed and is saved as no date.
    TypeIncompleteBirthDate();
    auto& birthDate = Find<QLineEdit>(Window(), "birthDate");
    birthDate.selectAll();
    QTest::keyClick(&birthDate, Qt::Key_Delete);
    PressOk();
    EXPECT_FALSE(Window().isVisible()) << "OK is still disabled, although the date is no longer incomplete";
    EXPECT_FALSE(release_->BirthDate());
}

TEST_F(ReleaseFormTest, OnlyOneReleaseCanBeEditedAtATime) {
    const auto editReleases = [](const std::vector<std::shared_ptr<Release>>& selected) {
        ReleaseGrid::CommandExec(ReleaseGridCommand::Edit, selected);
    };
    // The same release twice still counts as two selected items.
    editReleases({release_, release_});
    EXPECT_THAT(Platform().alerts, ElementsAre("Select exactly one item (Release) and try again."));
    ASSERT_TRUE(ReleaseGrid::CommandAllow(ReleaseGridCommand::Edit, {release_}).IsAllowed);
    editReleases({release_});
    // The list holds one entry after both attempts, so the first attempt has opened no dialog.
    EXPECT_THAT(Platform().openedDialogs, ElementsAre("Release")) << "no dialog has opened for a single release";
}

} // namespace
} // namespace Velmora

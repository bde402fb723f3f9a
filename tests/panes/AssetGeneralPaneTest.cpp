#include "editing/AssetGeneralPane.h"

#include "appkit/NSComboBox.h"
#include "appkit/NSLabel.h"
#include "appkit/NSPopUpButton.h"
#include "appkit/NSVLImageView.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "desktop/DesktopTest.h"
#include "runtime/Dbs.h"
#include "runtime/InterfaceLanguages.h"
#include "settings/Admin.h"
#include "undo/UndoHandler.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScopeGuard>
#include <QScrollArea>
#include <QScrollBar>

namespace Velmora {

namespace {

/// Every field that the pane can have, and the object name of its control.
constexpr std::pair<FieldDef, const char*> AllFields[] = {
    {FieldDef::Title, "title"},
    {FieldDef::Description, "description"},
    {FieldDef::CameraShotDate, "shootDate"},
    {FieldDef::ShootCountry, "shootCountry"},
    {FieldDef::EventID, "briefOrEventID"},
    {FieldDef::ProvinceState, "provinceState"},
    {FieldDef::City, "city"},
    {FieldDef::PreferredLicenseModel, "preferredLicense"},
    {FieldDef::Copyright, "copyright"},
    {FieldDef::VisualColor, "visualColor"},
    {FieldDef::AlternateId, "alternateID"},
    {FieldDef::ShotSpeed, "shotSpeed"},
    {FieldDef::SiteDestination, "siteDestination"},
    {FieldDef::ContentProviderTitle, "providerTitle"},
    {FieldDef::ContentProviderName, "providerName"},
    {FieldDef::ParentSource, "parentSource"},
    {FieldDef::CreditLine, "creditLine"},
    {FieldDef::Rank, "rank"},
    {FieldDef::PulledReason, "pulledReason"},
    {FieldDef::Collection, "collection"},
    {FieldDef::RiskCategory, "riskCategory"},
    {FieldDef::IptcCategory, "iptcCategory"},
    {FieldDef::Source, "source"},
    {FieldDef::EditorialUseOnly, "editorialUseOnly"},
    {FieldDef::ExclusiveToQuarrin, "exclusiveToQuarrin"},
    {FieldDef::ReadyForSale, "readyForSale"},
};

/// Uses the pane as a user does. The account may use every field.
class AssetGeneralPaneTest : public DesktopTest {
protected:
    AssetGeneralPaneTest() {
        QLocale::setDefault(QLocale(QLocale::English, QLocale::UnitedStates));
        Dbs::Admin().Change([](AdminFields& f) {
            f.Domain = "quarrin.example";
            f.FieldRestrictionsFetchedOn = DateTime::UtcNow();
            for (const auto& [field, name] : AllFields)
                f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields[field] = {};
        });
    }

    static std::shared_ptr<Asset> AddPhoto(const QString& title, AssetStatus status = AssetStatus::New) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([](AssetFields& f) { f.Type = AssetType::Photo; });
        asset->SetTitle(title);
        asset->SetStatus(status);
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    void OpenPane() {
        pane = std::make_unique<AssetGeneralPane>();
        pane->resize(600, 900);
        pane->ViewModel().Load();
        pane->show();
    }

    /// Shows these assets, as if the user had just selected them.
    void ShowAssets(const AssetDigest::AssetList& assets) {
        if (!pane)
            OpenPane();
        UpdatePane(assets, ThrottleReason::OtherItems);
    }

    /// Shows the same assets again. The program does this after they have changed.
    void RefreshPane(const AssetDigest::AssetList& assets) { UpdatePane(assets, ThrottleReason::DataChanged); }

    void UpdatePane(const AssetDigest::AssetList& assets, ThrottleReason reason) {
        const auto digest = std::make_shared<AssetDigest>(assets);
        pane->ViewModel().EnableFields(digest->EditableAssetCount() > 0);
        pane->ViewModel().ModelToView(reason, digest);
    }

    QPoint GetPosition(const char* name) {
        ProcessDueEvents();
        return Control<QWidget>(name).mapTo(pane.get(), QPoint());
    }

    template <typename Widget>
    Widget& Control(const char* name) {
        return Find<Widget>(*pane, name);
    }

    QLineEdit& TextField(const char* name) { return *Control<NSComboBox>(name).lineEdit(); }

    void TypeInto(const char* name, const QString& text) {
        TextField(name).selectAll();
        QTest::keyClicks(&TextField(name), text);
    }

    /// Deletes the value in this control, whatever its type is.
    void ClearField(const char* name) {
        auto& control = Control<QWidget>(name);
        if (auto* area = qobject_cast<QPlainTextEdit*>(&control)) {
            area->selectAll();
            QTest::keyClick(area, Qt::Key_Delete);
        } else if (dynamic_cast<NSPopUpButton*>(&control)) {
            // EnterValue has chosen the second item of the list. The first one means that nothing is chosen.
            QTest::keyClick(&control, Qt::Key_Up);
        } else {
            TextField(name).selectAll();
            QTest::keyClick(&TextField(name), Qt::Key_Delete);
        }
    }

    /// A field stores its text when the user hasn't typed for a second.
    void PauseTyping() { clock.Advance(1000); }

    QString GetStatusText(const char* name) { return Control<NSVLImageView>(name).toolTip(); }

    /// Enters a value in this control, whatever its type is. Returns the value that the assets should have then.
    FieldValue EnterValue(FieldDef field, const char* name) {
        auto& control = Control<QWidget>(name);
        if (auto* box = qobject_cast<QCheckBox*>(&control)) {
            box->click();
            return true;
        }
        if (auto* area = qobject_cast<QPlainTextEdit*>(&control)) {
            QTest::keyClicks(area, "  A lane. ");
            return QString("A lane.");
        }
        if (dynamic_cast<NSPopUpButton*>(&control)) {
            QTest::keyClick(&control, Qt::Key_Down);
            if (field == FieldDef::ShootCountry)
                return Refs::Countries().SortedCountries().front();
            return 1;
        }
        if (field == FieldDef::CameraShotDate) {
            TypeInto(name, "5/4/2019");
            return std::optional(DateTime(2019, 5, 4));
        }
        TypeInto(name, " 7654321 ");
        return QString("7654321");
    }

    ManualClock clock;
    UndoHandler& undo = Dbs::UndoHandler();
    std::unique_ptr<AssetGeneralPane> pane;
};

TEST_F(AssetGeneralPaneTest, EditingAFieldChangesAllSelectedAssetsButNoSubmittedOne) {
    const auto oak = AddPhoto("Oak"), ash = AddPhoto("Ash"), submitted = AddPhoto("Elm", AssetStatus::Submitted);
    ShowAssets({oak, ash, submitted});
    for (const auto& [field, name] : AllFields) {
        SCOPED_TRACE(name);
        const FieldValue before = oak->GetField(field), submittedValue = submitted->GetField(field);
        EXPECT_TRUE(Control<QWidget>(name).isVisible());
        const FieldValue entered = EnterValue(field, name);
        PauseTyping();
        EXPECT_EQ(oak->GetField(field), entered);
        EXPECT_EQ(ash->GetField(field), entered);
        EXPECT_EQ(submitted->GetField(field), submittedValue) << "a submitted asset was edited";

        // The pane shows the new value now. It must not count this as another edit.
        RefreshPane({oak, ash, submitted});
        PauseTyping();
        EXPECT_EQ(undo.UndoCount(), 1) << "the edit was stored more than once";
        undo.Undo();
        EXPECT_EQ(oak->GetField(field), before);
    }
}

TEST_F(AssetGeneralPaneTest, TypedTextIsStoredAfterAPauseOfOneSecond) {
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    TypeInto("title", "Old");
    clock.Advance(900);
    QTest::keyClicks(&TextField("title"), " oak");
    clock.Advance(900);
    EXPECT_EQ(oak->Title(), "Oak") << "the title was stored while the user was still typing";
    clock.Advance(100);
    EXPECT_EQ(oak->Title(), "Old oak");
}

TEST_F(AssetGeneralPaneTest, ReturnStoresTypedTextAtOnce) {
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    TypeInto("title", "Old oaks");
    QTest::keyClick(&TextField("title"), Qt::Key_Return);
    EXPECT_EQ(oak->Title(), "Old oaks");
}

TEST_F(AssetGeneralPaneTest, OneUndoRevertsEverythingThatWasTypedWithShortPauses) {
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    // The title is stored after each pause, and when the user presses Return.
    TypeInto("title", "Old oak");
    PauseTyping();
    QTest::keyClicks(&TextField("title"), "s");
    QTest::keyClick(&TextField("title"), Qt::Key_Return);
    EXPECT_EQ(oak->Title(), "Old oaks");
    // The user deletes the last letter. The title is then the same as after the first pause, and must be stored again.
    QTest::keyClick(&TextField("title"), Qt::Key_Backspace);
    PauseTyping();
    EXPECT_EQ(oak->Title(), "Old oak");

    EXPECT_EQ(undo.UndoCount(), 1);
    undo.Undo();
    RefreshPane({oak});
    EXPECT_EQ(TextField("title").text(), "Oak");
}

TEST_F(AssetGeneralPaneTest, ATitleFromThePortalDoesNotReplaceTheOneThatIsBeingTyped) {
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    TypeInto("title", "Old oak");
    // The pane is refreshed whenever its asset changes.
    RefreshPane({oak});
    EXPECT_EQ(oak->Title(), "Oak") << "the title was stored while the user was still typing";
    EXPECT_EQ(TextField("title").text(), "Old oak");
    oak->SetTitle("Oak, from the portal");
    RefreshPane({oak});
    EXPECT_EQ(TextField("title").text(), "Old oak");
}

TEST_F(AssetGeneralPaneTest, TypedTextIsStoredInItsAssetWhenAnotherOneIsSelectedOrThePaneCloses) {
    const auto oak = AddPhoto("Oak"), ash = AddPhoto("Ash");
    ShowAssets({oak});
    TypeInto("title", "Old oak");
    ShowAssets({ash});
    EXPECT_EQ(oak->Title(), "Old oak");
    EXPECT_EQ(TextField("title").text(), "Ash");
    TypeInto("title", "Old ash");
    pane.reset();
    EXPECT_EQ(ash->Title(), "Old ash");
    EXPECT_EQ(oak->Title(), "Old oak") << "the text was stored in the wrong asset";
}

TEST_F(AssetGeneralPaneTest, AFieldSaysThatTheSelectedAssetsHaveDifferentValues) {
    ShowAssets({AddPhoto("Elm"), AddPhoto("Ash")});
    EXPECT_EQ(TextField("title").text(), "");
    EXPECT_EQ(TextField("title").placeholderText(), "<multiple values>");
    EXPECT_EQ(TextField("city").placeholderText(), "") << "no asset has a city, but the field shows different ones";
    PauseTyping();
    EXPECT_EQ(undo.UndoCount(), 0) << "showing the assets has edited them";
}

TEST_F(AssetGeneralPaneTest, AClickOnTheStatusIconOfAFieldCopiesAllItsDifferentValues) {
    ShowAssets({AddPhoto("Elm"), AddPhoto("Ash"), AddPhoto("Ash"), AddPhoto("")});
    QTest::mouseClick(&Control<NSVLImageView>("titleStatus"), Qt::LeftButton);
    EXPECT_EQ(Platform().clipboard, "Ash\nElm\n");
}

TEST_F(AssetGeneralPaneTest, ATitleOfOneSelectedAssetCanBeChosenForAllFromTheFieldsList) {
    ShowAssets({AddPhoto("Elm"), AddPhoto("Ash"), AddPhoto("Ash"), AddPhoto("")});
    auto& title = Control<NSComboBox>("title");
    EXPECT_EQ(title.Proposals(), QStringList({"Ash", "Elm"}));
    QTest::keyClick(&title, Qt::Key_Down);
    EXPECT_EQ(TextField("title").text(), "") << "opening the list has already selected a value";
    QTest::keyClick(title.view(), Qt::Key_Down);
    QTest::keyClick(title.view(), Qt::Key_Down);
    QTest::keyClick(title.view(), Qt::Key_Return);
    EXPECT_EQ(TextField("title").text(), "Elm");
    EXPECT_EQ(TextField("title").placeholderText(), "") << "the field still says that the titles are different";
    PauseTyping();
    for (const auto& asset : Dbs::Assets().AsList())
        EXPECT_EQ(asset->Title(), "Elm");
}

TEST_F(AssetGeneralPaneTest, ClearingAFieldAgainRestoresTheDifferentValues) {
    // If the selected assets have different values, their field is empty. A value that the user enters replaces them
    // all. When the user deletes it again, it was probably a mistake, so each asset gets its old value back.
    const auto withValue = AddPhoto(""), withoutValue = AddPhoto("");
    OpenPane();
    for (const auto& [field, name] : AllFields) {
        SCOPED_TRACE(name);
        const bool canBeEmpty = !qobject_cast<QCheckBox*>(&Control<QWidget>(name));
        if (!canBeEmpty)
            continue;
        // Give one of the two assets a value in this field.
        ShowAssets({withValue});
        const FieldValue oldValue = EnterValue(field, name);
        PauseTyping();
        const FieldValue emptyValue = withoutValue->GetField(field);

        // Select both assets, and enter a value for both.
        ShowAssets({withValue, withoutValue});
        const FieldValue wrongValue = EnterValue(field, name);
        PauseTyping();
        RefreshPane({withValue, withoutValue});
        EXPECT_EQ(withoutValue->GetField(field), wrongValue);

        // Delete this value.
        ClearField(name);
        PauseTyping();
        EXPECT_EQ(withValue->GetField(field), oldValue);
        EXPECT_EQ(withoutValue->GetField(field), emptyValue);
    }
}

TEST_F(AssetGeneralPaneTest, TypingAnUnknownCountryRestoresTheDifferentCountries) {
    // Two assets with different countries are selected, and the user types a country for both. Each letter selects the
    // first country that begins with the text. If there is none, the user hasn't meant any of these countries, so each
    // asset gets its old one back. This also works if the program has already stored the wrong country in both assets.
    const Country* const countryOfOak = Refs::Countries().SortedCountries()[0];
    const Country* const countryOfAsh = Refs::Countries().SortedCountries()[1];
    const auto oak = AddPhoto("Oak"), ash = AddPhoto("Ash");
    oak->SetShootCountry(countryOfOak);
    ash->SetShootCountry(countryOfAsh);
    OpenPane();
    auto& field = Control<NSPopUpButton>("shootCountry");
    for (const bool isWrongCountryStored : {false, true}) {
        SCOPED_TRACE(isWrongCountryStored ? "the wrong country is stored" : "the wrong country isn't stored yet");
        ShowAssets({oak, ash});
        QTest::keyClicks(&field, "u");
        EXPECT_EQ(field.placeholderText(), "") << "no country was found for the first letter";
        if (isWrongCountryStored)
            undo.CommitRequested();
        const bool haveSameCountry = oak->ShootCountry() == ash->ShootCountry();
        ASSERT_EQ(haveSameCountry, isWrongCountryStored);

        // No country begins with "usb".
        QTest::keyClicks(&field, "sb");
        EXPECT_EQ(field.placeholderText(), "<multiple values>");
        PauseTyping();
        EXPECT_EQ(oak->ShootCountry(), countryOfOak);
        EXPECT_EQ(ash->ShootCountry(), countryOfAsh);
        // After this pause, the next letter begins a new search.
        QTest::qWait(QApplication::keyboardInputInterval());
    }
}

TEST_F(AssetGeneralPaneTest, ACountryIsFoundByItsOtherNamesAndCodes) {
    struct Case {
        QString typed, expectedCountry;
    };

    const Case cases[] = {
        {"USA", "United States"},
        {"usa", "United States"},
        {"Holland", "Netherlands"},
        {"Deutschland", "Germany"},
        {"Curacao", "Curaçao"},
        {"reunion", "Réunion"},
        // "UK" is a code, but "uk" is the beginning of a name.
        {"UK", "United Kingdom"},
        {"uk", "Ukraine"},
        {"UKR", "Ukraine"},
        // Backspace deletes the last letter, so the code "UK" is left.
        {"UKR\b", "United Kingdom"},
        {"UNITED", "United Arab Emirates"},
        // The same letter twice selects the second country that begins with it.
        {"CC", "Cameroon"},
        // "WA" is also the code of the state of Washington.
        {"WA", "Wales"},
    };

    const auto& countries = Refs::Countries().SortedCountries();
    const auto oak = AddPhoto("Oak"), ash = AddPhoto("Ash");
    OpenPane();
    auto& field = Control<NSPopUpButton>("shootCountry");
    for (const bool isListOpen : {false, true})
        for (const auto& [typed, expectedCountry] : cases) {
            SCOPED_TRACE(typed.toStdString() + (isListOpen ? " in the open list" : " in the closed field"));
            // Begin with different countries, so that the field shows none.
            oak->SetShootCountry(countries[0]);
            ash->SetShootCountry(countries[1]);
            ShowAssets({oak, ash});
            if (isListOpen)
                field.showPopup();
            QTest::keyClicks(isListOpen ? static_cast<QWidget*>(field.view()) : &field, typed);
            if (isListOpen)
                QTest::keyClick(field.view(), Qt::Key_Return);
            PauseTyping();
            EXPECT_EQ(oak->ShootCountryName(), expectedCountry);
            EXPECT_EQ(ash->ShootCountryName(), expectedCountry);
        }
}

TEST_F(AssetGeneralPaneTest, TypingTheLastWordOfTheSelectedCountryKeepsIt) {
    // The user may have typed "North", paused, and typed "Korea". Without the first word, "Korea" means South Korea.
    const auto oak = AddPhoto("Oak");
    oak->SetShootCountry(Refs::Countries().GetForName("North Korea"));
    ShowAssets({oak});
    QTest::keyClicks(&Control<NSPopUpButton>("shootCountry"), "Korea");
    PauseTyping();
    EXPECT_EQ(oak->ShootCountryName(), "North Korea");
}

TEST_F(AssetGeneralPaneTest, ADateIsShownInNumbersAndInWords) {
    const auto oak = AddPhoto("Oak");
    oak->SetShootDate(DateTime(2020, 1, 31, 14, 30));
    ShowAssets({oak});
    EXPECT_EQ(TextField("shootDate").text(), "1/31/2020");
    EXPECT_EQ(Control<NSLabel>("shootDateReflect").text(), "January 31, 2020");
}

TEST_F(AssetGeneralPaneTest, ADateIsStoredOnlyWhenItIsComplete) {
    const auto oak = AddPhoto("Oak");
    const DateTime before(2020, 1, 31, 14, 30);
    oak->SetShootDate(before);
    ShowAssets({oak});
    TypeInto("shootDate", "5/4/20");
    PauseTyping();
    EXPECT_EQ(oak->ShootDate(), before);
    EXPECT_EQ(Control<NSLabel>("shootDateReflect").text(), "M/D/YYYY") << "the user doesn't see how to enter a date";
    EXPECT_EQ(GetStatusText("shootDateStatus"), "Enter the date when the asset was created.");
    EXPECT_TRUE(undo.IsBeingEdited(oak->ID())) << "the asset could be submitted with the old date";
    QTest::keyClicks(&TextField("shootDate"), "19");
    PauseTyping();
    EXPECT_EQ(oak->ShootDate(), DateTime(2019, 5, 4));
}

TEST_F(AssetGeneralPaneTest, AYearOfTwoDigitsIsCompletedWhenTheUserLeavesTheField) {
    const auto oak = AddPhoto("Oak");
    const DateTime before(2020, 1, 31);
    oak->SetShootDate(before);
    ShowAssets({oak});
    TypeInto("shootDate", "5/4/19");
    clock.Advance(60'000);
    EXPECT_EQ(oak->ShootDate(), before) << "the year was completed too early: the user may be typing 1987";
    undo.CommitTypedTextAndEndEdit();
    EXPECT_EQ(oak->ShootDate(), DateTime(2019, 5, 4));
    EXPECT_EQ(TextField("shootDate").text(), "5/4/2019");
    EXPECT_EQ(GetStatusText("shootDateStatus"), "No errors");
}

TEST_F(AssetGeneralPaneTest, ADateCanBeDeleted) {
    const auto oak = AddPhoto("Oak");
    oak->SetShootDate(DateTime(2020, 1, 31));
    ShowAssets({oak});
    ClearField("shootDate");
    PauseTyping();
    EXPECT_EQ(oak->ShootDate(), std::nullopt);
}

TEST_F(AssetGeneralPaneTest, TheErrorOfAMissingTitleDisappearsWhileTheUserTypesOne) {
    ShowAssets({AddPhoto(""), AddPhoto("Ash")});
    EXPECT_EQ(GetStatusText("titleStatus"), "1 Asset: Enter a title of 1 to 255 characters.\n1 Asset: OK");
    TypeInto("title", "Oak");
    EXPECT_EQ(GetStatusText("titleStatus"), "No errors");
}

TEST_F(AssetGeneralPaneTest, AWrongBriefIDIsShownAsAnErrorButStored) {
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak, AddPhoto("Ash")});
    TypeInto("briefOrEventID", "12");
    EXPECT_EQ(GetStatusText("briefOrEventIDStatus"), "2 Assets: This is not a valid brief ID.");
    PauseTyping();
    EXPECT_EQ(oak->EventID(), "12");
}

TEST_F(AssetGeneralPaneTest, TheCharactersOfADescriptionAreCountedWhileTheUserTypes) {
    ShowAssets({AddPhoto("Oak")});
    QTest::keyClicks(&Control<QWidget>("description"), "Salt");
    EXPECT_EQ(Control<NSLabel>("descriptionInfo").text(), "Characters: 4");
}

TEST_F(AssetGeneralPaneTest, TheTitleOfASubmittedAssetCanBeCopiedWithTheMouseOrTheKeyboard) {
    ShowAssets({AddPhoto("Oak", AssetStatus::Submitted)});
    EXPECT_FALSE(Control<QWidget>("title").isEnabled());
    auto& copyButton = Control<NSVLImageView>("titleStatus");
    EXPECT_EQ(copyButton.toolTip(), "Copy to the clipboard");
    QTest::mouseClick(&copyButton, Qt::LeftButton);
    EXPECT_EQ(Platform().clipboard, "Oak");

    Platform().clipboard.clear();
    ASSERT_TRUE(QTest::qWaitForWindowActive(pane.get()));
    copyButton.setFocus();
    QTest::keyClick(&copyButton, Qt::Key_Return);
    EXPECT_EQ(Platform().clipboard, "Oak");
    EXPECT_EQ(copyButton.accessibleName() + ", " + copyButton.accessibleDescription(), "Copy to the clipboard, Title")
        << "screen readers don't say what the button copies";
}

TEST_F(AssetGeneralPaneTest, TheCountryOfASubmittedAssetCanBeCopiedButNotItsRank) {
    // The fields of a submitted asset are disabled. Most of them have a button that copies their value instead. Fields
    // with a few fixed choices, such as the rank, don't need it.
    ShowAssets({AddPhoto("Oak", AssetStatus::Submitted)});
    const QString toolTipOfButton = "Copy to the clipboard", noButton = "";
    EXPECT_EQ(GetStatusText("shootCountryStatus"), toolTipOfButton);
    EXPECT_EQ(GetStatusText("rankStatus"), noButton);
}

TEST_F(AssetGeneralPaneTest, TheFocusMovesFromTheButtonForCopyingToItsFieldWhenThatIsUnlocked) {
    ShowAssets({AddPhoto("Oak", AssetStatus::Submitted)});
    ASSERT_TRUE(QTest::qWaitForWindowActive(pane.get()));
    auto& copyButton = Control<NSVLImageView>("titleStatus");
    copyButton.setFocus();
    // This asset can be edited, so there is no such button any more.
    ShowAssets({AddPhoto("Elm")});
    EXPECT_TRUE(Control<QWidget>("title").hasFocus());
    EXPECT_EQ(copyButton.focusPolicy(), Qt::NoFocus) << "the Tab key still goes to the button";
}

TEST_F(AssetGeneralPaneTest, NoFieldIsVisibleUntilThePortalHasToldWhichFieldsAreAllowed) {
    Dbs::Admin().Change([](AdminFields& f) { f.FieldRestrictions = {}; });
    ShowAssets({AddPhoto("Oak")});
    for (const auto& [field, name] : AllFields)
        EXPECT_FALSE(Control<QWidget>(name).isVisible()) << name << " is visible";
}

TEST_F(AssetGeneralPaneTest, TheMouseWheelScrollsTheFormAndNeitherChangesAFieldNorMovesTheFocus) {
    // By default, Qt would select another item of a list that is under the mouse.
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    pane->resize(600, 300);
    ASSERT_TRUE(QTest::qWaitForWindowActive(pane.get()));
    TextField("title").setFocus();
    ProcessDueEvents();
    auto& bar = *Control<QScrollArea>("scroll").verticalScrollBar();
    for (const char* name : {"title", "description", "shootDate", "shootCountry"}) {
        bar.setValue(0);
        ScrollOver(Control<QWidget>(name));
        EXPECT_GT(bar.value(), 0) << "the form did not scroll over " << name;
    }
    QTest::keyClicks(QApplication::focusWidget(), "s");
    PauseTyping();
    EXPECT_EQ(oak->Title(), "sOak") << "the title has lost the focus";
    EXPECT_EQ(oak->ShootCountry(), nullptr) << "the mouse wheel or the letter selected a country";
}

TEST_F(AssetGeneralPaneTest, TwoFieldsAreSideBySideInAWidePaneAndOneBelowTheOtherInANarrowOne) {
    ShowAssets({AddPhoto("Oak")});
    EXPECT_EQ(GetPosition("shootDate").y(), GetPosition("shootCountry").y());
    pane->resize(300, 200);
    EXPECT_EQ(GetPosition("shootDate").x(), GetPosition("shootCountry").x());
    EXPECT_GT(GetPosition("shootCountry").y(), GetPosition("shootDate").y());
}

TEST_F(AssetGeneralPaneTest, InATallPaneAFieldIsNoFartherFromItsLabel) {
    ShowAssets({AddPhoto("Oak")});
    const auto getDistance = [&] { return GetPosition("description").y() - GetPosition("descriptionLabel").y(); };
    const int distance = getDistance();
    pane->resize(600, 1600);
    EXPECT_EQ(getDistance(), distance);
}

TEST_F(AssetGeneralPaneTest, HiddenFieldsLeaveNoGaps) {
    // The portal decides which fields an account has. The pane shows two fields in each row:
    //
    // | alternateID   | siteDestination |
    // | visualColor   | shotSpeed       |
    // | providerTitle | providerName    |
    // | parentSource  | creditLine      |
    // | rank          | pulledReason    |
    // | collection    | riskCategory    |
    // | source        | iptcCategory    |
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    pane->resize(600, 200);
    const int before = GetPosition("source").y();
    const int rowHeight = GetPosition("rank").y() - GetPosition("parentSource").y();
    ASSERT_GT(rowHeight, 0);

    // The portal hides both fields of a row.
    Dbs::Admin().Change([](AdminFields& f) {
        for (const FieldDef field : {FieldDef::Rank, FieldDef::PulledReason})
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields[field].Flags = FieldRestriction::Hidden;
    });
    RefreshPane({oak});
    EXPECT_EQ(GetPosition("collection").y() - GetPosition("parentSource").y(), rowHeight)
        << "the hidden row left a gap";
    EXPECT_EQ(GetPosition("source").y(), before - rowHeight) << "the fields below haven't moved up by one row";

    // The account loses both fields of another row, and one field of the last row.
    Dbs::Admin().Change([](AdminFields& f) {
        for (const FieldDef field : {FieldDef::VisualColor, FieldDef::ShotSpeed, FieldDef::IptcCategory})
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields.erase(field);
    });
    RefreshPane({oak});
    EXPECT_EQ(GetPosition("providerTitle").y() - GetPosition("alternateID").y(), rowHeight)
        << "the missing row left a gap";
    EXPECT_EQ(GetPosition("siteDestination").y(), GetPosition("alternateID").y()) << "a row was torn apart";
    EXPECT_EQ(GetPosition("source").x(), GetPosition("collection").x())
        << "the field beside the missing one isn't at the left edge any more";
}

TEST_F(AssetGeneralPaneTest, LabelsAndDatesFitIntoNarrowColumnsInAllLanguages) {
    const auto restoreEnglish = qScopeGuard([] { Refs::Phrases().Load("en"); });
    const auto oak = AddPhoto("Oak");
    oak->SetShootDate(DateTime(2025, 9, 23));
    const auto expectFits = [&](const char* name, const QString& text) {
        const auto& label = Control<QLabel>(name);
        EXPECT_LE(label.fontMetrics().horizontalAdvance(text), label.contentsRect().width())
            << "\"" << qPrintable(text) << "\" is cut off";
    };
    for (const InterfaceLanguage& language : InterfaceLanguages) {
        Refs::Phrases().Load(language.code.toString());
        pane.reset();
        ShowAssets({oak});
        pane->resize(400, 900);
        ProcessDueEvents();
        for (const char* name : {"preferredLicenseLabel", "shootDateLabel"})
            expectFits(name, Control<QLabel>(name).text());
        expectFits("shootDateReflect", "Sep 23, 2025");
    }
}

} // namespace

} // namespace Velmora

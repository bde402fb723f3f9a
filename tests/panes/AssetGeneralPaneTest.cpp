#include "editing/AssetGeneralPane.h"

#include "appkit/NSComboBox.h"
#include "appkit/NSLabel.h"
#include "appkit/NSPopUpButton.h"
#include "appkit/NSVLImageView.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "desktop/DesktopTest.h"
#include "runtime/Dbs.h"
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
    /// A field stores its text when the user hasn't typed for this long.
    static constexpr qint64 StoreDelayMs = 1000;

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

    void ShowAssets(const AssetDigest::AssetList& assets, ThrottleReason reason = ThrottleReason::OtherItems) {
        if (!pane)
            OpenPane();
        const auto digest = std::make_shared<AssetDigest>(assets);
        pane->ViewModel().EnableFields(digest->EditableAssetCount() > 0);
        pane->ViewModel().ModelToView(reason, digest);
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

    void ClearField(const char* name) {
        TextField(name).selectAll();
        QTest::keyClick(&TextField(name), Qt::Key_Delete);
    }

    void PauseTyping() { clock.Advance(StoreDelayMs); }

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

TEST_F(AssetGeneralPaneTest, EditingAFieldChangesAllEditableAssets) {
    const auto oak = AddPhoto("Oak");
    const auto ash = AddPhoto("Ash");
    const auto submitted = AddPhoto("Elm", AssetStatus::Submitted);
    ShowAssets({oak, ash, submitted});
    for (const auto& [field, name] : AllFields) {
        SCOPED_TRACE(name);
        const FieldValue before = oak->GetField(field);
        const FieldValue submittedValue = submitted->GetField(field);
        EXPECT_TRUE(Control<QWidget>(name).isVisible());
        const FieldValue entered = EnterValue(field, name);
        PauseTyping();
        EXPECT_EQ(oak->GetField(field), entered);
        EXPECT_EQ(ash->GetField(field), entered);
        EXPECT_EQ(submitted->GetField(field), submittedValue) << "a submitted asset was edited";
        ShowAssets({oak, ash, submitted}, ThrottleReason::DataChanged);
        PauseTyping();
        EXPECT_EQ(undo.UndoCount(), 1) << "the edit was stored more than once";
        undo.Undo();
        EXPECT_EQ(oak->GetField(field), before);
    }
}

TEST_F(AssetGeneralPaneTest, TypedTextIsStoredAfterAPauseAndUndoneInOneStep) {
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    TypeInto("title", "Old");
    clock.Advance(StoreDelayMs - 100);
    QTest::keyClicks(&TextField("title"), " oak");
    clock.Advance(StoreDelayMs - 100);
    EXPECT_EQ(oak->Title(), "Oak") << "the title was stored while the user was still typing";
    clock.Advance(100);
    EXPECT_EQ(oak->Title(), "Old oak");
    QTest::keyClicks(&TextField("title"), "s");
    QTest::keyClick(&TextField("title"), Qt::Key_Return);
    EXPECT_EQ(oak->Title(), "Old oaks");
    QTest::keyClick(&TextField("title"), Qt::Key_Backspace);
    PauseTyping();
    EXPECT_EQ(oak->Title(), "Old oak") << "the text was not stored, perhaps because it had been stored once before";
    EXPECT_EQ(undo.UndoCount(), 1);
    undo.Undo();
    ShowAssets({oak}, ThrottleReason::DataChanged);
    EXPECT_EQ(TextField("title").text(), "Oak");
}

TEST_F(AssetGeneralPaneTest, TypedTextIsStoredInItsAssetWhenAnotherOneIsSelected) {
    const auto oak = AddPhoto("Oak");
    const auto ash = AddPhoto("Ash");
    ShowAssets({oak});
    TypeInto("title", "Old oak");
    ShowAssets({oak}, ThrottleReason::DataChanged);
    EXPECT_EQ(oak->Title(), "Oak") << "the title was stored while the user was still typing";
    EXPECT_EQ(TextField("title").text(), "Old oak");
    oak->SetTitle("Oak, from the portal");
    ShowAssets({oak}, ThrottleReason::DataChanged);
    EXPECT_EQ(TextField("title").text(), "Old oak") << "the portal's title replaced the text that the user was typing";
    ShowAssets({ash});
    EXPECT_EQ(oak->Title(), "Old oak");
    EXPECT_EQ(TextField("title").text(), "Ash");
    TypeInto("title", "Old ash");
    pane.reset();
    EXPECT_EQ(ash->Title(), "Old ash");
    EXPECT_EQ(oak->Title(), "Old oak");
}

TEST_F(AssetGeneralPaneTest, AFieldWithDifferentValuesOffersThemInItsList) {
    ShowAssets({AddPhoto("Elm"), AddPhoto("Ash"), AddPhoto("Ash"), AddPhoto("")});
    EXPECT_EQ(TextField("title").text(), "");
    EXPECT_EQ(TextField("title").placeholderText(), "<multiple values>");
    EXPECT_EQ(TextField("city").placeholderText(), "");
    EXPECT_EQ(Control<NSComboBox>("title").Proposals(), QStringList({"Ash", "Elm"}));
    QTest::mouseClick(&Control<NSVLImageView>("titleStatus"), Qt::LeftButton);
    EXPECT_EQ(Platform().clipboard, "Ash\nElm\n");
    PauseTyping();
    EXPECT_EQ(undo.UndoCount(), 0);

    auto& title = Control<NSComboBox>("title");
    QTest::keyClick(&title, Qt::Key_Down);
    EXPECT_EQ(TextField("title").text(), "") << "opening the list has already selected a value";
    QTest::keyClick(title.view(), Qt::Key_Down);
    QTest::keyClick(title.view(), Qt::Key_Down);
    QTest::keyClick(title.view(), Qt::Key_Return);
    EXPECT_EQ(TextField("title").text(), "Elm");
    EXPECT_EQ(TextField("title").placeholderText(), "");
    PauseTyping();
    for (const auto& asset : Dbs::Assets().AsList())
        EXPECT_EQ(asset->Title(), "Elm");
}

TEST_F(AssetGeneralPaneTest, ClearingAFieldAgainRestoresTheDifferentValues) {
    const auto oak = AddPhoto("");
    const auto ash = AddPhoto("");
    OpenPane();
    for (const auto& [field, name] : AllFields) {
        auto& control = Control<QWidget>(name);
        if (qobject_cast<QCheckBox*>(&control))
            continue;
        SCOPED_TRACE(name);
        // Only one of the assets gets a value, so that the two differ. Then the user enters a value for both.
        ShowAssets({oak});
        const FieldValue entered = EnterValue(field, name);
        PauseTyping();
        ShowAssets({oak, ash});
        const FieldValue emptyValue = ash->GetField(field);
        EnterValue(field, name);
        PauseTyping();
        ShowAssets({oak, ash}, ThrottleReason::DataChanged);
        EXPECT_EQ(ash->GetField(field), entered);
        if (auto* area = qobject_cast<QPlainTextEdit*>(&control)) {
            area->selectAll();
            QTest::keyClick(area, Qt::Key_Delete);
        } else if (dynamic_cast<NSPopUpButton*>(&control)) {
            QTest::keyClick(&control, Qt::Key_Up);
        } else {
            ClearField(name);
        }
        PauseTyping();
        EXPECT_EQ(oak->GetField(field), entered);
        EXPECT_EQ(ash->GetField(field), emptyValue);
    }
}

TEST_F(AssetGeneralPaneTest, TypingAnUnknownCountryRestoresTheDifferentCountries) {
    const auto& countries = Refs::Countries().SortedCountries();
    const auto oak = AddPhoto("Oak"), ash = AddPhoto("Ash");
    oak->SetShootCountry(countries[0]);
    ash->SetShootCountry(countries[1]);
    OpenPane();
    auto& country = Control<NSPopUpButton>("shootCountry");
    for (const bool isStoredMeanwhile : {false, true}) {
        ShowAssets({oak, ash});
        QTest::keyClicks(&country, "u");
        EXPECT_EQ(country.placeholderText(), "") << "no country was found for the first letter";
        if (isStoredMeanwhile)
            undo.CommitRequested();
        EXPECT_EQ(oak->ShootCountry() == ash->ShootCountry(), isStoredMeanwhile);
        QTest::keyClicks(&country, "sb"); // No country begins with "usb".
        EXPECT_EQ(country.placeholderText(), "<multiple values>");
        PauseTyping();
        EXPECT_EQ(oak->ShootCountry(), countries[0]);
        EXPECT_EQ(ash->ShootCountry(), countries[1]);
        // After this pause, the next letter begins a new search.
        QTest::qWait(QApplication::keyboardInputInterval());
    }
}

TEST_F(AssetGeneralPaneTest, ACountryIsFoundByItsOtherNamesAndCodes) {
    struct Case {
        QString typed, country;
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
    for (const bool isOpen : {false, true})
        for (const auto& [typed, country] : cases) {
            SCOPED_TRACE(typed.toStdString() + (isOpen ? " in the open list" : " in the closed field"));
            oak->SetShootCountry(countries[0]);
            ash->SetShootCountry(countries[1]);
            ShowAssets({oak, ash});
            if (isOpen)
                field.showPopup();
            QTest::keyClicks(isOpen ? static_cast<QWidget*>(field.view()) : &field, typed);
            if (isOpen)
                QTest::keyClick(field.view(), Qt::Key_Return);
            PauseTyping();
            EXPECT_EQ(oak->ShootCountryName(), country);
            EXPECT_EQ(ash->ShootCountryName(), country);
        }

    oak->SetShootCountry(Refs::Countries().GetForName("North Korea"));
    ShowAssets({oak});
    QTest::keyClicks(&field, "Korea");
    PauseTyping();
    EXPECT_EQ(oak->ShootCountryName(), "North Korea") << "a part of the selected name selected another country";
}

TEST_F(AssetGeneralPaneTest, ADateIsStoredOnlyWhenItIsComplete) {
    const auto oak = AddPhoto("Oak");
    const DateTime before(2020, 1, 31, 14, 30);
    oak->SetShootDate(before);
    ShowAssets({oak});
    EXPECT_EQ(TextField("shootDate").text(), "1/31/2020");
    EXPECT_EQ(Control<NSLabel>("shootDateReflect").text(), "January 31, 2020");
    TypeInto("shootDate", "5/4/20");
    PauseTyping();
    EXPECT_EQ(oak->ShootDate(), before);
    EXPECT_EQ(Control<NSLabel>("shootDateReflect").text(), "M/D/YYYY");
    EXPECT_EQ(GetStatusText("shootDateStatus"), "Enter the date when the asset was created.");
    EXPECT_TRUE(undo.IsBeingEdited(oak->ID())) << "the asset could be submitted with the old date";
    QTest::keyClicks(&TextField("shootDate"), "19");
    PauseTyping();
    EXPECT_EQ(oak->ShootDate(), DateTime(2019, 5, 4));
    ClearField("shootDate");
    PauseTyping();
    EXPECT_EQ(oak->ShootDate(), std::nullopt);
}

TEST_F(AssetGeneralPaneTest, ErrorsAreShownWhileTheUserTypes) {
    const auto oak = AddPhoto("");
    ShowAssets({oak, AddPhoto("Ash")});
    EXPECT_EQ(GetStatusText("titleStatus"), "1 Asset: Enter a title of 1 to 255 characters.\n1 Asset: OK");
    TypeInto("title", "Oak");
    EXPECT_EQ(GetStatusText("titleStatus"), "No errors");
    QTest::keyClicks(&Control<QWidget>("description"), "Salt");
    EXPECT_EQ(Control<NSLabel>("descriptionInfo").text(), "Characters: 4");
    TypeInto("briefOrEventID", "12");
    EXPECT_EQ(GetStatusText("briefOrEventIDStatus"), "2 Assets: This is not a valid brief ID.");
    PauseTyping();
    EXPECT_EQ(oak->EventID(), "12") << "a brief ID with an error was not stored";
}

TEST_F(AssetGeneralPaneTest, TheValueOfALockedFieldCanBeCopied) {
    ShowAssets({AddPhoto("Oak", AssetStatus::Submitted)});
    EXPECT_FALSE(Control<QWidget>("title").isEnabled());
    EXPECT_EQ(GetStatusText("titleStatus"), "Copy to the clipboard");
    auto& copy = Control<NSVLImageView>("titleStatus");
    QTest::mouseClick(&copy, Qt::LeftButton);
    EXPECT_EQ(Platform().clipboard, "Oak");
    EXPECT_EQ(GetStatusText("shootCountryStatus"), "Copy to the clipboard");
    EXPECT_EQ(GetStatusText("rankStatus"), "") << "an empty field offers to copy its value";

    ASSERT_TRUE(QTest::qWaitForWindowActive(pane.get()));
    Platform().clipboard.clear();
    copy.setFocus();
    QTest::keyClick(&copy, Qt::Key_Return);
    EXPECT_EQ(Platform().clipboard, "Oak");
    EXPECT_EQ(copy.accessibleName() + ", " + copy.accessibleDescription(), "Copy to the clipboard, Title");
    ShowAssets({AddPhoto("Elm")});
    EXPECT_TRUE(Control<QWidget>("title").hasFocus())
        << "the field was unlocked, but did not get the focus from its button";
    EXPECT_EQ(copy.focusPolicy(), Qt::NoFocus);
}

TEST_F(AssetGeneralPaneTest, NoFieldIsVisibleUntilThePortalsRulesAreKnown) {
    Dbs::Admin().Change([](AdminFields& f) { f.FieldRestrictions = {}; });
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    for (const auto& [field, name] : AllFields)
        EXPECT_FALSE(Control<QWidget>(name).isVisible()) << name << " is visible";
}

TEST_F(AssetGeneralPaneTest, TheMouseWheelScrollsTheFormAndDoesNotMoveTheFocus) {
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

TEST_F(AssetGeneralPaneTest, AWidePaneHasTwoColumnsAndHiddenFieldsLeaveNoGaps) {
    const auto getPosition = [&](const char* name) {
        ProcessDueEvents();
        return Control<QWidget>(name).mapTo(pane.get(), QPoint());
    };
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    EXPECT_EQ(getPosition("shootDate").y(), getPosition("shootCountry").y());
    const int nameDistance = getPosition("description").y() - getPosition("descriptionLabel").y();
    pane->resize(600, 1600);
    EXPECT_EQ(getPosition("description").y() - getPosition("descriptionLabel").y(), nameDistance)
        << "in a tall pane, a field is farther from its name";
    pane->resize(300, 200);
    EXPECT_EQ(getPosition("shootDate").x(), getPosition("shootCountry").x());
    EXPECT_GT(getPosition("shootCountry").y(), getPosition("shootDate").y());

    pane->resize(600, 200);
    const int sourceY = getPosition("source").y();
    Dbs::Admin().Change([](AdminFields& f) {
        for (const FieldDef field : {FieldDef::Rank, FieldDef::PulledReason})
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields[field].Flags = FieldRestriction::Hidden;
    });
    ShowAssets({oak}, ThrottleReason::DataChanged);
    EXPECT_LT(getPosition("source").y(), sourceY);
    const int rowHeight = getPosition("collection").y() - getPosition("parentSource").y();
    EXPECT_EQ(getPosition("source").y(), sourceY - rowHeight) << "two hidden fields left a gap";

    Dbs::Admin().Change([](AdminFields& f) {
        for (const FieldDef field : {FieldDef::VisualColor, FieldDef::ShotSpeed, FieldDef::IptcCategory})
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields.erase(field);
    });
    ShowAssets({oak}, ThrottleReason::DataChanged);
    EXPECT_EQ(getPosition("siteDestination").y(), getPosition("alternateID").y())
        << "the missing field for videos left a gap";
    EXPECT_EQ(getPosition("source").x(), getPosition("collection").x())
        << "the missing field for editorial photos left a gap";
}

TEST_F(AssetGeneralPaneTest, FieldNamesAndDatesFitIntoNarrowColumnsInAllLanguages) {
    const auto restoreEnglish = qScopeGuard([] { Refs::Phrases().Load("en"); });
    const auto oak = AddPhoto("Oak");
    oak->SetShootDate(DateTime(2025, 9, 23));
    const auto expectFits = [&](const char* name, const QString& text) {
        const auto& label = Control<QLabel>(name);
        EXPECT_LE(label.fontMetrics().horizontalAdvance(text), label.contentsRect().width())
            << "\"" << qPrintable(text) << "\" is cut off";
    };
    for (const char* language : {"de", "en", "es", "fr", "it", "ja", "nl", "pt", "ru", "tr"}) {
        Refs::Phrases().Load(language);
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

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

/// Every field that the pane can have, and what its controls are called.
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

/// The pane as the user sees and fills it, over assets that may have every field.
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

    void PauseTyping() { clock.Advance(1000); }

    QString GetStatusText(const char* name) { return Control<NSVLImageView>(name).toolTip(); }

    /// Enters something into whatever control this is, and returns what the assets should have then.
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
    const auto sent = AddPhoto("Elm", AssetStatus::Submitted);
    ShowAssets({oak, ash, sent});
    for (const auto& [field, name] : AllFields) {
        SCOPED_TRACE(name);
        const FieldValue before = oak->GetField(field);
        const FieldValue untouched = sent->GetField(field);
        EXPECT_TRUE(Control<QWidget>(name).isVisible());
        const FieldValue entered = EnterValue(field, name);
        PauseTyping();
        EXPECT_EQ(oak->GetField(field), entered);
        EXPECT_EQ(ash->GetField(field), entered);
        EXPECT_EQ(sent->GetField(field), untouched);
        ShowAssets({oak, ash, sent}, ThrottleReason::DataChanged);
        PauseTyping();
        EXPECT_EQ(undo.UndoCount(), 1) << "stored once";
        undo.Undo();
        EXPECT_EQ(oak->GetField(field), before);
    }
}

TEST_F(AssetGeneralPaneTest, TypedTextIsStoredAfterAPauseAndUndoneInOneStep) {
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    TypeInto("title", "Old");
    clock.Advance(900);
    QTest::keyClicks(&TextField("title"), " oak");
    clock.Advance(900);
    EXPECT_EQ(oak->Title(), "Oak");
    clock.Advance(100);
    EXPECT_EQ(oak->Title(), "Old oak");
    QTest::keyClicks(&TextField("title"), "s");
    QTest::keyClick(&TextField("title"), Qt::Key_Return);
    EXPECT_EQ(oak->Title(), "Old oaks");
    QTest::keyClick(&TextField("title"), Qt::Key_Backspace);
    PauseTyping();
    EXPECT_EQ(oak->Title(), "Old oak") << "back to what was stored before";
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
    EXPECT_EQ(oak->Title(), "Oak") << "the user goes on typing";
    EXPECT_EQ(TextField("title").text(), "Old oak");
    oak->SetTitle("Oak, from the portal");
    ShowAssets({oak}, ThrottleReason::DataChanged);
    EXPECT_EQ(TextField("title").text(), "Old oak");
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
    EXPECT_EQ(TextField("title").text(), "") << "the list is open, no more";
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
        ShowAssets({oak});
        const FieldValue entered = EnterValue(field, name);
        PauseTyping();
        ShowAssets({oak, ash});
        const FieldValue none = ash->GetField(field);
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
        EXPECT_EQ(ash->GetField(field), none);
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
        EXPECT_EQ(country.placeholderText(), "");
        if (isStoredMeanwhile)
            undo.CommitRequested();
        EXPECT_EQ(oak->ShootCountry() == ash->ShootCountry(), isStoredMeanwhile);
        QTest::keyClicks(&country, "sb");
        EXPECT_EQ(country.placeholderText(), "<multiple values>");
        PauseTyping();
        EXPECT_EQ(oak->ShootCountry(), countries[0]);
        EXPECT_EQ(ash->ShootCountry(), countries[1]);
        QTest::qWait(QApplication::keyboardInputInterval());
    }
}

TEST_F(AssetGeneralPaneTest, ACountryIsFoundByItsOtherNamesAndCodes) {
    struct Case {
        QString typed, found;
    };

    const auto& countries = Refs::Countries().SortedCountries();
    const auto oak = AddPhoto("Oak"), ash = AddPhoto("Ash");
    OpenPane();
    auto& country = Control<NSPopUpButton>("shootCountry");
    for (const bool isOpen : {false, true})
        for (const auto& [typed, found] :
             {Case{"USA", "United States"}, Case{"usa", "United States"}, Case{"Holland", "Netherlands"},
              Case{"Deutschland", "Germany"}, Case{"Curacao", "Curaçao"}, Case{"reunion", "Réunion"},
              Case{"UK", "United Kingdom"}, Case{"uk", "Ukraine"}, Case{"UKR", "Ukraine"},
              Case{"UKR\b", "United Kingdom"}, Case{"UNITED", "United Arab Emirates"}, Case{"CC", "Cameroon"},
              Case{"WA", "Wales"}}) {
            oak->SetShootCountry(countries[0]);
            ash->SetShootCountry(countries[1]);
            ShowAssets({oak, ash});
            if (isOpen)
                country.showPopup();
            QTest::keyClicks(isOpen ? static_cast<QWidget*>(country.view()) : &country, typed);
            if (isOpen)
                QTest::keyClick(country.view(), Qt::Key_Return);
            PauseTyping();
            EXPECT_EQ(oak->ShootCountryName(), found) << typed.toStdString() << isOpen;
            EXPECT_EQ(ash->ShootCountryName(), found) << typed.toStdString() << isOpen;
        }

    oak->SetShootCountry(Refs::Countries().GetForName("North Korea"));
    ShowAssets({oak});
    QTest::keyClicks(&country, "Korea");
    PauseTyping();
    EXPECT_EQ(oak->ShootCountryName(), "North Korea") << "typed on after a pause";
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
    EXPECT_TRUE(undo.IsBeingEdited(oak->ID())) << "or it would be submitted with the old one";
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
    EXPECT_EQ(oak->EventID(), "12") << "unfinished work is kept, too";
}

TEST_F(AssetGeneralPaneTest, TheValueOfALockedFieldCanBeCopied) {
    ShowAssets({AddPhoto("Oak", AssetStatus::Submitted)});
    EXPECT_FALSE(Control<QWidget>("title").isEnabled());
    EXPECT_EQ(GetStatusText("titleStatus"), "Copy to the clipboard");
    auto& copy = Control<NSVLImageView>("titleStatus");
    QTest::mouseClick(&copy, Qt::LeftButton);
    EXPECT_EQ(Platform().clipboard, "Oak");
    EXPECT_EQ(GetStatusText("shootCountryStatus"), "Copy to the clipboard");
    EXPECT_EQ(GetStatusText("rankStatus"), "") << "nothing to copy";

    ASSERT_TRUE(QTest::qWaitForWindowActive(pane.get()));
    Platform().clipboard.clear();
    copy.setFocus();
    QTest::keyClick(&copy, Qt::Key_Return);
    EXPECT_EQ(Platform().clipboard, "Oak");
    EXPECT_EQ(copy.accessibleName() + ", " + copy.accessibleDescription(), "Copy to the clipboard, Title");
    ShowAssets({AddPhoto("Elm")});
    EXPECT_TRUE(Control<QWidget>("title").hasFocus()) << "which is no longer locked";
    EXPECT_EQ(copy.focusPolicy(), Qt::NoFocus);
}

TEST_F(AssetGeneralPaneTest, NoFieldIsVisibleUntilThePortalsRulesAreKnown) {
    Dbs::Admin().Change([](AdminFields& f) { f.FieldRestrictions = {}; });
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    for (const auto& [field, name] : AllFields)
        EXPECT_FALSE(Control<QWidget>(name).isVisible()) << name;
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
        EXPECT_GT(bar.value(), 0) << name;
    }
    QTest::keyClicks(QApplication::focusWidget(), "s");
    PauseTyping();
    EXPECT_EQ(oak->Title(), "sOak");
    EXPECT_EQ(oak->ShootCountry(), nullptr);
}

TEST_F(AssetGeneralPaneTest, AWidePaneHasTwoColumnsAndHiddenFieldsLeaveNoGaps) {
    const auto getPosition = [&](const char* name) {
        ProcessDueEvents();
        return Control<QWidget>(name).mapTo(pane.get(), QPoint());
    };
    const auto oak = AddPhoto("Oak");
    ShowAssets({oak});
    EXPECT_EQ(getPosition("shootDate").y(), getPosition("shootCountry").y());
    const int nameAbove = getPosition("description").y() - getPosition("descriptionLabel").y();
    pane->resize(600, 1600);
    EXPECT_EQ(getPosition("description").y() - getPosition("descriptionLabel").y(), nameAbove) << "on a tall screen";
    pane->resize(300, 200);
    EXPECT_EQ(getPosition("shootDate").x(), getPosition("shootCountry").x());
    EXPECT_GT(getPosition("shootCountry").y(), getPosition("shootDate").y());

    pane->resize(600, 200);
    const int below = getPosition("source").y();
    Dbs::Admin().Change([](AdminFields& f) {
        for (const FieldDef field : {FieldDef::Rank, FieldDef::PulledReason})
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields[field].Flags = FieldRestriction::Hidden;
    });
    ShowAssets({oak}, ThrottleReason::DataChanged);
    EXPECT_LT(getPosition("source").y(), below);
    EXPECT_EQ(getPosition("source").y(), below - (getPosition("collection").y() - getPosition("parentSource").y()));

    Dbs::Admin().Change([](AdminFields& f) {
        for (const FieldDef field : {FieldDef::VisualColor, FieldDef::ShotSpeed, FieldDef::IptcCategory})
            f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields.erase(field);
    });
    ShowAssets({oak}, ThrottleReason::DataChanged);
    EXPECT_EQ(getPosition("siteDestination").y(), getPosition("alternateID").y()) << "without what only videos have";
    EXPECT_EQ(getPosition("source").x(), getPosition("collection").x()) << "without what only editorial photos have";
}

TEST_F(AssetGeneralPaneTest, FieldNamesAndDatesFitIntoNarrowColumnsInAllLanguages) {
    const auto english = qScopeGuard([] { Refs::Phrases().Load("en"); });
    const auto oak = AddPhoto("Oak");
    oak->SetShootDate(DateTime(2025, 9, 23));
    const auto expectFits = [&](const char* name, const QString& text) {
        const auto& label = Control<QLabel>(name);
        EXPECT_LE(label.fontMetrics().horizontalAdvance(text), label.contentsRect().width()) << qPrintable(text);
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

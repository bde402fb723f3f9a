#include "Cases.h"
#include "Measure.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "dialogs/AssetsWindowController.h"
#include "dialogs/PasteFormController.h"
#include "editing/KeywordPanel.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "submission/Batches.h"
#include "support/SignedIn.h"
#include "undo/UndoEntry.h"
#include "undo/UndoHandler.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTest>

namespace Velmora {

namespace {

/// The asset editor over the catalogue, signed in at a stand-in.
class Editor {
public:
    Editor() {
        Theme::Install();
        agency_.Deploy();
        OpenCatalogue();
        SignIn(agency_);
        window_.emplace();
    }

    /// So many of the catalogue's, as if they had not been sent yet.
    static AssetList Editable(size_t count) {
        AssetList assets = Dbs::Assets().AsList();
        assets.resize(count);
        for (const auto& asset : assets)
            asset->Change([](AssetFields& f) { f.Status = AssetStatus::New; });
        return assets;
    }

    static Task<> Show(Editor* editor, AssetList assets) {
        editor->window_->Edit(assets, {});
        co_await Settle();
    }

    /// Lets edits and lookups end, and the window hear of them.
    static Task<> Settle() {
        do
            co_await Delay(30);
        while (Dbs::UndoHandler().IsBusy() || Macros::LookupKeywords().Running());
        co_await Delay(2000);
    }

    template <typename Widget>
    Widget& The(const char* name) {
        return *dynamic_cast<Widget*>(window_->Window().findChild<QWidget*>(name));
    }

private:
    AgencyServer agency_;
    std::optional<AssetsWindowController> window_;
};

Task<> ClickFirstTerm(Editor* editor) {
    auto& panel = editor->The<KeywordPanel>("termPanel");
    QTest::mouseClick(panel.viewport(), Qt::LeftButton, {}, panel.RowsBetween(0, 100).front().frame.center());
    co_await Editor::Settle();
}

Task<> TypeTitle(Editor* editor) {
    QTest::keyClicks(editor->The<QComboBox>("title").lineEdit(), "A");
    co_await Delay(1100);
    co_await Editor::Settle();
}

/// As the intake hands them over, one by one.
Task<> LookUp(AssetList assets) {
    for (const auto& asset : assets) {
        Macros::LookupKeywords().Request(asset->Keywords().Texts, {asset});
        co_await Yield();
    }
    co_await Editor::Settle();
}

} // namespace

/// From one asset with 50 terms and 20 tags to the next, in a portfolio with all assets.
QString KeywordStepHold() {
    Editor editor;
    const auto portfolio = Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo);
    for (const auto& asset : Dbs::Assets().AsList()) {
        const auto moved = std::make_shared<Asset>(*asset);
        moved->SetBatchID(portfolio->ID());
        Dbs::Assets().AddOrUpdate(moved, true);
    }
    Await(Delay(3000));
    const auto terms = Dbs::Terms().AsList();
    const AssetList assets = Editor::Editable(6);
    size_t next = 0;
    for (const auto& asset : assets) {
        TermRefs own;
        while (own.Count() < 50)
            own.Add(terms[next++]->ID());
        Keywords tags;
        while (tags.Count() < 20) {
            TermRefs meanings;
            while (meanings.Count() < 4)
                meanings.Add(terms[next++]->ID());
            tags.Add(QStringLiteral("tag %1").arg(next), false);
            Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(tags.Texts.back(), meanings));
        }
        asset->SetTermRefs(own);
        asset->SetKeywords(tags);
    }
    Await(Editor::Show(&editor, {assets.back()}));
    size_t shown = 0;
    return AsText(Median([&] { return LongestHold([&] { return Editor::Show(&editor, {assets[shown++]}); }); }));
}

/// Giving one term to 10,000 assets.
QString KeywordManyHold() {
    Editor editor;
    Await(Editor::Show(&editor, Editor::Editable(10'000)));
    const double hold = LongestHold([&] { return ClickFirstTerm(&editor); });
    return Dbs::UndoHandler().UndoIsPossible() ? AsText(hold) : QStringLiteral("failed");
}

/// From one asset to 50,000, and back.
QString SelectManyHold() {
    Editor editor;
    const AssetList assets = Editor::Editable(50'000);
    Await(Editor::Show(&editor, {assets.front()}));
    const double there = LongestHold([&] { return Editor::Show(&editor, assets); });
    return AsText(std::max(there, LongestHold([&] { return Editor::Show(&editor, {assets.front()}); })));
}

/// Giving one title to 50,000 assets.
QString EditManyHold() {
    Editor editor;
    const AssetList assets = Editor::Editable(50'000);
    Await(Editor::Show(&editor, assets));
    const double hold = LongestHold([&] { return TypeTitle(&editor); });
    return assets.back()->Title() == "A" ? AsText(hold) : QStringLiteral("failed");
}

/// Pasting title, description, keywords and releases onto 10,000 assets.
QString PasteHold() {
    const Editor editor;
    const AssetList assets = Editor::Editable(10'000);
    PasteFormController paste(assets.front(), assets);
    paste.Window().show();
    RunDue();
    const double hold = LongestHold([&] {
        QTest::keyClick(&paste.Window(), Qt::Key_Return);
        return Editor::Settle();
    });
    return assets.back()->Title() == assets.front()->Title() ? AsText(hold) : QStringLiteral("failed");
}

/// The keywords of 2,000 new photos with 40 each.
QString LookupHold() {
    const Editor editor;
    QStringList words;
    for (const auto& term : Dbs::Terms())
        if (words.size() < 4000)
            words << term->Text();
    const AssetList assets = Editor::Editable(2000);
    qsizetype next = 0;
    for (const auto& asset : assets) {
        Keywords tags;
        while (tags.Count() < 40)
            tags.Add(words[next++ % words.size()], true);
        asset->SetTermRefs({});
        asset->SetKeywords(tags);
    }
    const double hold = LongestHold([&] { return LookUp(assets); });
    return Dbs::Tags().ContainsKey(words.back()) && assets.front()->TermCount() > 0 ? AsText(hold)
                                                                                    : QStringLiteral("failed");
}

} // namespace Velmora

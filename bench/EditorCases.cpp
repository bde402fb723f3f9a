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

/// The window in which the user edits assets, with the large catalogue. The account is signed in at a stand-in, which
/// simulates the agency's portal.
class Editor {
public:
    Editor() {
        Theme::Install();
        agency_.RedirectProgramHere();
        OpenCatalogue();
        SignIn(agency_);
        window_.emplace();
    }

    /// Returns the first assets of the catalogue, marked as new. Assets that were already submitted couldn't be edited.
    static AssetList MakeEditableAssets(size_t count) {
        AssetList assets = Dbs::Assets().AsList();
        assets.resize(count);
        for (const auto& asset : assets)
            asset->Change([](AssetFields& f) { f.Status = AssetStatus::New; });
        return assets;
    }

    static Task<> Show(Editor* editor, AssetList assets) {
        editor->window_->EditAssets(assets, {});
        co_await WaitForEdits();
    }

    /// Waits until edits and keyword lookups have finished and the window has been updated.
    static Task<> WaitForEdits() {
        do
            co_await Delay(30);
        while (Dbs::UndoHandler().IsBusy() || Macros::LookupKeywords().Running());
        co_await Delay(2000);
    }

    template <typename Widget>
    Widget& FindWidget(const char* name) {
        return *dynamic_cast<Widget*>(window_->Window().findChild<QWidget*>(name));
    }

private:
    SimulatedAgency agency_;
    std::optional<AssetsWindowController> window_;
};

Task<> ClickFirstTerm(Editor* editor) {
    auto& panel = editor->FindWidget<KeywordPanel>("termPanel");
    QTest::mouseClick(panel.viewport(), Qt::LeftButton, {}, panel.RowsBetween(0, 100).front().frame.center());
    co_await Editor::WaitForEdits();
}

Task<> TypeTitle(Editor* editor) {
    QTest::keyClicks(editor->FindWidget<QComboBox>("title").lineEdit(), "A");
    co_await Delay(1100);
    co_await Editor::WaitForEdits();
}

/// Requests the keywords of each asset separately, as an import does.
Task<> LookUp(AssetList assets) {
    for (const auto& asset : assets) {
        Macros::LookupKeywords().Request(asset->Keywords().Texts, {asset});
        co_await Yield();
    }
    co_await Editor::WaitForEdits();
}

} // namespace

/// Switches from one asset with 50 terms and 20 tags to the next. All assets of the catalogue are in one batch.
QString MeasureNextAssetFreeze() {
    Editor editor;
    const auto portfolio = Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo);
    for (const auto& asset : Dbs::Assets().AsList()) {
        const auto moved = std::make_shared<Asset>(*asset);
        moved->SetBatchID(portfolio->ID());
        Dbs::Assets().AddOrUpdate(moved, true);
    }
    WaitFor(Delay(3000));
    const auto terms = Dbs::Terms().AsList();
    const AssetList assets = Editor::MakeEditableAssets(6);
    size_t next = 0;
    for (const auto& asset : assets) {
        TermRefs assetTerms;
        while (assetTerms.Count() < 50)
            assetTerms.Add(terms[next++]->ID());
        Keywords tags;
        while (tags.Count() < 20) {
            TermRefs meanings;
            while (meanings.Count() < 4)
                meanings.Add(terms[next++]->ID());
            tags.Add(QStringLiteral("tag %1").arg(next), false);
            Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(tags.Texts.back(), meanings));
        }
        asset->SetTermRefs(assetTerms);
        asset->SetKeywords(tags);
    }
    WaitFor(Editor::Show(&editor, {assets.back()}));
    size_t shownCount = 0;
    return FormatMs(MeasureMedian(
        [&] { return MeasureLongestFreeze([&] { return Editor::Show(&editor, {assets[shownCount++]}); }); }));
}

/// Adds a term to 10,000 selected assets.
QString MeasureAddKeywordFreeze() {
    Editor editor;
    WaitFor(Editor::Show(&editor, Editor::MakeEditableAssets(10'000)));
    const double freeze = MeasureLongestFreeze([&] { return ClickFirstTerm(&editor); });
    return Dbs::UndoHandler().UndoIsPossible() ? FormatMs(freeze) : QStringLiteral("failed");
}

/// Selects 50,000 assets after a single one, and then the single one again.
QString MeasureSelectManyFreeze() {
    Editor editor;
    const AssetList assets = Editor::MakeEditableAssets(50'000);
    WaitFor(Editor::Show(&editor, {assets.front()}));
    const double selectFreeze = MeasureLongestFreeze([&] { return Editor::Show(&editor, assets); });
    return FormatMs(
        std::max(selectFreeze, MeasureLongestFreeze([&] { return Editor::Show(&editor, {assets.front()}); })));
}

/// Types a title for 50,000 selected assets.
QString MeasureEditManyFreeze() {
    Editor editor;
    const AssetList assets = Editor::MakeEditableAssets(50'000);
    WaitFor(Editor::Show(&editor, assets));
    const double freeze = MeasureLongestFreeze([&] { return TypeTitle(&editor); });
    return assets.back()->Title() == "A" ? FormatMs(freeze) : QStringLiteral("failed");
}

/// Pastes the title, description, keywords and releases of one asset into 10,000 assets.
QString MeasurePasteFreeze() {
    const Editor editor;
    const AssetList assets = Editor::MakeEditableAssets(10'000);
    PasteFormController dialog(assets.front(), assets);
    dialog.Window().show();
    ProcessDueEvents();
    const double freeze = MeasureLongestFreeze([&] {
        QTest::keyClick(&dialog.Window(), Qt::Key_Return);
        return Editor::WaitForEdits();
    });
    return assets.back()->Title() == assets.front()->Title() ? FormatMs(freeze) : QStringLiteral("failed");
}

/// Looks up the keywords of 2,000 new photos that have 40 each.
QString MeasureLookupFreeze() {
    const Editor editor;
    QStringList words;
    for (const auto& term : Dbs::Terms())
        if (words.size() < 4000)
            words << term->Text();
    const AssetList assets = Editor::MakeEditableAssets(2000);
    qsizetype next = 0;
    for (const auto& asset : assets) {
        Keywords tags;
        while (tags.Count() < 40)
            tags.Add(words[next++ % words.size()], true);
        asset->SetTermRefs({});
        asset->SetKeywords(tags);
    }
    const double freeze = MeasureLongestFreeze([&] { return LookUp(assets); });
    return Dbs::Tags().ContainsKey(words.back()) && assets.front()->TermCount() > 0 ? FormatMs(freeze)
                                                                                    : QStringLiteral("failed");
}

} // namespace Velmora

#include "lists/AssetListController.h"

#include "editing/AssetForm.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "upload/AssetMetadataWriter.h"

namespace Velmora {

namespace {

Task<> QueueAsync(AssetGrid::Selection assets) {
    // If the user has just typed keywords, the assets get them only when the portal has looked them up. Until then, the
    // assets may have too few keywords.
    const auto awaitsKeywords = [](const auto& asset) {
        return AssetMetadataWriter::HasKeywordsToLookUp(*asset) && asset->HasErrors();
    };
    constexpr int MaxWaitMs = 5'000, IntervalMs = 100;
    for (int waitedMs = 0;
         waitedMs < MaxWaitMs && Macros::LookupKeywords().Running() && std::ranges::any_of(assets, awaitsKeywords);
         waitedMs += IntervalMs)
        co_await Delay(IntervalMs);
    // Run the command even if all assets have errors, although the menu disables it then. It says why nothing was
    // queued. Otherwise, the user would believe that Ctrl+U has queued the assets.
    if (std::ranges::any_of(assets, std::mem_fn(&Asset::AllowShowInNewList)))
        AssetGrid::CommandExec(AssetGridCommand::QueueUpload, assets);
}

} // namespace

AssetListController::AssetListController()
    : ListController(
          {.section = UISection::Assets,
           .view = ViewSectionID::Assets,
           .singular = Phrase::CountOfOneAsset,
           .plural = Phrase::CountOfAssets,
           .events = {AppEvent::AssetListNotLoaded, AppEvent::AssetListNotUnloaded, AppEvent::AssetListNotRefreshed,
                      AppEvent::AssetViewNotChanged, AppEvent::AssetListNotLocalized}}) {}

QWidget* AssetListController::MakeView() {
    auto* view = ListController::MakeView();
    AddFilter<AssetListStatusVM>(*Widgets().status, 5);
    AddFilter<AssetListTypeVM>(*Widgets().type, 4);
    SetMediaTypeIcons(*Widgets().type);
    AddViewSelector<AssetViewSelectorVM>(3, UIEvent::AssetView);
    PreviewPaneVM().MakeForm = [this]() -> AssetsFormVM& { return GetOrCreateForm().ViewModel(); };
    return view;
}

void AssetListController::OnLoad() {
    ListController::OnLoad();
    if (!List())
        return;
    PreviewPaneVM().ListGridVM = List()->GetWeakPointer();
    List()->SetAlwaysVisibleColumn(ColumnID::AssetStatusStr);
    const std::pair<QKeySequence, std::function<void()>> shortcuts[] = {
        {QKeySequence("Ctrl+E"), [this] { ToggleEditMode(); }},
        {AssetForm::TabKeys[0], [this] { SetEditMode(0); }},
        {AssetForm::TabKeys[1], [this] { SetEditMode(1); }},
        {AssetForm::TabKeys[2], [this] { SetEditMode(2); }},
        {QKeySequence("Ctrl+K"),
         [this] {
             if (form_)
                 form_->ShowKeywordSuggestions();
         }},
        {QKeySequence::Back, [this] { List()->SelectPreviousItem(); }},
        {QKeySequence::Forward, [this] { List()->SelectNextItem(); }},
        {QKeySequence("Ctrl+U"), [this] { QueueSelectedAssets(); }},
    };
    for (const auto& [key, action] : shortcuts) {
        // The shortcuts belong to the splitter, because Qt ignores shortcuts of hidden widgets. While there are no
        // assets, the splitter is hidden, and these keys must not give the focus to the list or the form.
        auto* shortcut = shortcuts_.emplace_back(new QShortcut(key, Widgets().mainSplitter)).get();
        ConnectCatchingExceptions(shortcut, &QShortcut::activated, shortcut, action);
    }
}

void AssetListController::OnUnload() {
    shortcuts_.clear();
    ListController::OnUnload();
}

AssetForm& AssetListController::GetOrCreateForm() {
    if (!form_)
        PreviewView().SetFormForEditMode(form_ = new AssetForm(AssetForm::Arrangement::Tabs));
    return *form_;
}

void AssetListController::SetEditMode(int mode) {
    // Show the form first: a hidden field can't get the focus.
    PreviewPaneVM().SetEditMode();
    GetOrCreateForm().SetEditMode(mode);
}

void AssetListController::ToggleEditMode() {
    if (PreviewPaneVM().Mode() == PreviewMode::Edit)
        Widgets().grid->setFocus();
    PreviewPaneVM().ToggleEditMode();
}

void AssetListController::QueueSelectedAssets() {
    const auto selected = List()->SelectedItems();
    if (form_)
        form_->ViewModel().CommitTypedText();
    Forget(QueueAsync(selected));
}

void AssetListController::SelectItem(const QUuid& asset) {
    if (List())
        List()->RevealItem(Dbs::Assets()[asset]);
}

} // namespace Velmora

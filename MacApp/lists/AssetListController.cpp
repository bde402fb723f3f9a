#include "lists/AssetListController.h"

#include "editing/AssetForm.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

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
        // The list handles this key itself while it has the focus. But a click on the page beside it takes the focus.
        {QKeySequence("Ctrl+U"), [this] { List()->RunIfAllowed(AssetGridCommand::QueueUpload); }},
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

void AssetListController::SelectItem(const QUuid& asset) {
    if (List())
        List()->RevealItem(Dbs::Assets()[asset]);
}

} // namespace Velmora

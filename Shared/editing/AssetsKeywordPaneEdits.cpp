/*
 * Carries out the user's edits in the keyword pane: adding typed or fetched keywords, and adding
 * or removing terms and keywords. The edits reach the assets as undo entries, which go through
 * PushEdit together with `ownChangeID_`. The update that follows such an edit leaves the panels
 * alone, so the methods here also change the boxes and `tags_` themselves. While `digest_` lags
 * behind, the counts in the term boxes tell how many assets have a term.
 */
#include "catalogue/KeywordText.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "editing/AssetPage.h"
#include "editing/AssetsKeywordPaneVM.h"
#include "editing/MultiTermBoxVM.h"
#include "editing/TagsBoxVM.h"
#include "editing/UIField.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "undo/UndoAssetTagTerms.h"
#include "undo/UndoHandler.h"

namespace Velmora {

using Edit = UndoAssetTagTerms::Edit;

void AssetsKeywordPaneVM::OnAddKeywordsRequested() {
    // Switch to the keywords first, so that AddKeywords can insert boxes for the new ones. The
    // typed text survives this, because OnTagPanelModeChanged empties the field only if the panel
    // then shows suggestions.
    ActivateRefineType(KeywordRefineType::Tags);
    const QString text = controls_.keywordField.Text();
    if (const auto page = AssetPage::ParseAddress(text)) {
        // This only puts the fetched keywords into the field. They reach the assets when the user
        // asks to add them.
        Forget(FetchKeywordsFromWebPage(*page));
        return;
    }
    AddKeywords(text);
}

bool AssetsKeywordPaneVM::HasTypedText() const {
    const QString text = controls_.keywordField.Text();
    // Text that an input method is still composing counts as typed, whatever the field contains.
    // Once the user edits fetched keywords, the text differs from `fetchedKeywords_` and counts as
    // typed, too.
    return controls_.keywordField.IsComposing()
           || (!text.trimmed().isEmpty() && text != fetchedKeywords_ && !AssetPage::ParseAddress(text));
}

void AssetsKeywordPaneVM::CommitTypedKeywords() {
    // Finish the composition before reading the text, or the last word would be missing from it.
    controls_.keywordField.InsertInputMethodText();
    if (HasTypedText())
        AddKeywords(controls_.keywordField.Text());
}

bool AssetsKeywordPaneVM::IsTyping() {
    // `typedAt_` is empty once the user has left the field. Then the text is committed at once,
    // even if the last key was pressed a moment ago.
    if (HasTypedText() && typedAt_ && Clock::Current().MonotonicMs() - *typedAt_ < MaxTypingPauseMs)
        return true;
    CommitTypedKeywords();
    return false;
}

void AssetsKeywordPaneVM::AddKeywords(const QString& typed) {
    ShowFetchStatus({});
    controls_.keywordField.SetText({});
    if (digest_->EditableAssetCount() == 0)
        return;
    const QStringList texts = Util::ConditionKeywordString(typed, true, KeywordText::Language().CultureInfo());
    // The check for existing keywords below reads the assets, so an edit that is still changing
    // them must be complete.
    Dbs::UndoHandler().FinishRunningEditNow();
    Edit edit;
    QStringList known, unknown;
    for (const QString& text : texts) {
        const auto tag = Dbs::Tags()[text];
        (tag ? known : unknown) << text;
        // A keyword with an automatic match brings its term along. If two typed keywords match the
        // same term, the first one raises the count of the term's box to all assets. The second
        // one then finds OnAll, so the term enters the edit only once.
        if (const auto term = tag ? tag->AutoMatchTerm() : nullptr;
            term && GetTermPresence(term->ID()) != TermPresence::OnAll) {
            edit.termsToAdd.push_back(term->ID());
            AddTermToTermPanel(term, digest_->EditableAssetCount());
        }
    }
    // The panel may be showing suggestions. Then don't mix boxes for the new keywords into them.
    const bool showsTags = refineType_.Current() == KeywordRefineType::Tags;
    bool hasNewBox = false;
    // Each box is inserted at the top, so the last one ends up first. With the unknown keywords a,
    // b and the known ones c, d, the panel starts with d, c, b, a.
    for (const QString& text : unknown + known) {
        // A keyword that all assets already have stays out of the edit, but still gets its box and
        // is looked up.
        if (!digest_->AllFieldsAre([&](const Asset& asset) { return asset.Keywords().Exists(text); }))
            edit.tagsToAdd << text;
        tags_ << text;
        hasNewBox |= showsTags && controls_.tagPanel.Insert(0, std::make_shared<TagsBoxVM>(text, *this));
    }
    // If the assets already have everything, push nothing, so that the undo list gets no entry
    // without effect.
    if (!edit.tagsToAdd.isEmpty() || !edit.termsToAdd.empty())
        PushEdit(std::make_unique<UndoAssetTagTerms>(digest_->EditableAssets(), edit));
    Macros::LookupKeywords().Request(texts, digest_->EditableAssets(), true);
    controls_.tagPanel.Update(hasNewBox ? KeywordAction::AddItem : KeywordAction::ResizeItems);
}

Task<> AssetsKeywordPaneVM::FetchKeywordsFromWebPage(AssetPage page) {
    // Take the token before the first suspension. OnUnload replaces `alive_`, so a token taken
    // later would belong to the new source and never report that the pane was unloaded meanwhile.
    const auto closed = alive_.get_token();
    controls_.keywordField.SetText({});
    // Keep the user from typing during the fetch, because its result overwrites the text in the
    // field.
    EnableKeywordField(false);
    ShowFetchStatus(Env::rsc(Phrase::FetchingKeywordsOf, page.ID));
    std::optional<QStringList> keywords;
    try {
        keywords = co_await AssetPage::FetchKeywordsAsync(page);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::PastedPageKeywordsNotFetched, std::current_exception(), page.ID);
    }
    // Check this before touching any member, since the pane may have been unloaded during the
    // fetch.
    if (closed.stop_requested())
        co_return;
    EnableKeywordField(true);
    // Set this before the field's text, so that HasTypedText recognises the text as fetched. After
    // a failure both are empty, and only the error message remains.
    fetchedKeywords_ = keywords.value_or(QStringList()).join(Literals::ListSeparator);
    controls_.keywordField.SetText(fetchedKeywords_);
    ShowFetchStatus(keywords ? QString() : Env::rsc(Phrase::KeywordsNotFetched, page.ID), ColorName::Error);
}

void AssetsKeywordPaneVM::EnableKeywordField(bool enabled) {
    controls_.keywordField.SetEnabled(enabled);
    controls_.addKeywords.SetEnabled(enabled);
}

void AssetsKeywordPaneVM::ShowFetchStatus(const QString& text, QStringView color) {
    controls_.fetchStatus.SetText(text);
    controls_.fetchStatus.SetColor(color.toString());
    controls_.fetchStatus.SetVisible(!text.isEmpty());
}

void AssetsKeywordPaneVM::AddTerm(int termID, bool toAllAssets, const QString& tag) {
    AddTermToAssets(termID, toAllAssets, tag, false);
}

void AssetsKeywordPaneVM::AddTermRemoveTag(int termID, bool toAllAssets, const QString& tag) {
    AddTermToAssets(termID, toAllAssets, tag, true);
}

// Adds the term to all editable assets or just to those with the keyword `tag`. If `removeTag` is
// true, the same undo entry also removes the keyword, so one undo step reverts both.
void AssetsKeywordPaneVM::AddTermToAssets(qint32 termID, bool toAllAssets, const QString& tag, bool removeTag) {
    const auto term = Dbs::Terms()[termID];
    if (digest_->EditableAssetCount() == 0 || !term->IsStored())
        return;
    // Finish an edit of many assets that is still running, because the following code reads the assets.
    Dbs::UndoHandler().FinishRunningEditNow();
    const auto assets = toAllAssets ? digest_->EditableAssets() : digest_->EditableAssetsWithTag(tag);
    int count = int(assets.size());
    // Count before the edit gives the assets the term. For example, if 4 assets have the term, and
    // 5 have the keyword, 2 of them with the term, the box must show 4 + 3 = 7.
    if (const auto box = controls_.termPanel.GetForKey<MultiTermBoxVM>(termID); box && !toAllAssets)
        count =
            box->Count()
            + int(std::ranges::count_if(assets, [&](const auto& asset) { return !asset->TermRefs().Exists(termID); }));
    Edit edit{.termsToAdd = {termID}};
    // `tag` can also be the key of a box with suggestions. Such a key isn't a keyword of the
    // assets, so only its box is removed below.
    if (removeTag && IsTag(tag))
        edit.tagsToRemove << tag;
    if (!assets.empty()) {
        PushEdit(std::make_unique<UndoAssetTagTerms>(assets, edit));
        AddTermToTermPanel(term, count);
    }
    if (removeTag)
        RemoveTagBox(tag);
    else
        UpdateTagPanel();
}

// Updates the term's box in place, or inserts a new one at its sorted position, so that the other
// boxes keep their order. `count` is the number of assets that have the term after the edit.
void AssetsKeywordPaneVM::AddTermToTermPanel(const std::shared_ptr<Term>& term, int count) {
    auto& panel = controls_.termPanel;
    auto box = panel.GetForKey<MultiTermBoxVM>(term->ID());
    const bool isNew = !box;
    if (isNew)
        box = std::make_shared<MultiTermBoxVM>(term, *this);
    box->SetCountOfAssetsWithTerm(count, digest_->EditableAssetCount(), true);
    // Register the candidate, so that CandidateIsInTermPanel finds it before the panel is filled
    // again.
    if (term->IsCandidate())
        candidates_.insert(KeywordText::Normalize(box->Text()), term->ID());
    if (isNew)
        panel.AddSorted(box, MultiTermBoxCompare{*digest_});
    panel.Update(isNew ? KeywordAction::AddItem : KeywordAction::ResizeItems);
}

void AssetsKeywordPaneVM::RemoveTerm(const std::shared_ptr<Term>& term) {
    if (digest_->EditableAssetCount() == 0 || !term)
        return;
    PushEdit(std::make_unique<UndoAssetTagTerms>(digest_->EditableAssets(), Edit{.termsToRemove = {term->ID()}}));
    // An entry in `candidates_` may stay behind until the panel is filled again. GetTermPresence
    // then finds no box for its ID and returns OnNone.
    controls_.termPanel.Remove(term->ID());
    controls_.termPanel.Update(KeywordAction::RemoveItem);
    UpdateTagPanel();
}

void AssetsKeywordPaneVM::RemoveTag(const QString& tag) {
    if (digest_->EditableAssetCount() == 0)
        return;
    // For a box with suggestions, no asset changes and only the box disappears.
    if (IsTag(tag))
        PushEdit(std::make_unique<UndoAssetTagTerms>(digest_->EditableAssets(), Edit{.tagsToRemove = {tag}}));
    RemoveTagBox(tag);
}

void AssetsKeywordPaneVM::RemoveTagBox(const QString& key) {
    tags_.remove(key);
    controls_.tagPanel.Remove(key);
    controls_.tagPanel.Update(KeywordAction::RemoveItem);
}

void AssetsKeywordPaneVM::RemoveAllTerms() {
    Dbs::Admin().CountUse(UIEvent::RemoveAllTerms);
    PushEdit(std::make_unique<UndoAssetTermDeleteAll>(digest_->EditableAssets()));
    controls_.termPanel.Clear();
    controls_.termPanel.Update(KeywordAction::RemoveAll);
    UpdateTagPanel();
}

void AssetsKeywordPaneVM::RemoveAllTags() {
    Dbs::Admin().CountUse(UIEvent::RemoveAllTags);
    PushEdit(std::make_unique<UndoAssetTagDeleteAll>(digest_->EditableAssets()));
    tags_.clear();
    controls_.tagPanel.Clear();
    controls_.tagPanel.SetPlaceholder(Env::rsc(Phrase::NoTagsWaiting));
    controls_.tagPanel.Update(KeywordAction::RemoveAll);
}

void AssetsKeywordPaneVM::PushEdit(std::unique_ptr<UndoEntry> entry) {
    // The edit may change which assets have a keyword and its term, so the cached answers no
    // longer hold.
    isTermOnAllTagged_.clear();
    Dbs::UndoHandler().PushAndDo(std::move(entry), ownChangeID_);
}

} // namespace Velmora

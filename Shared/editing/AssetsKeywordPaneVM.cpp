/*
 * Shows the selected assets' terms and keywords, and keeps both panels current. ModelToView and
 * its asynchronous twin pass a digest to ShowPanels, which stores it in `digest_` and fills only
 * what has to change. The term counts, errors and the number of unknown or ambiguous keywords
 * follow, because they read `digest_`. Between these updates, the events connected in OnLoad bring
 * in lookup results, suggestions and vocabulary changes. Code that resumes after a suspension
 * checks its stop token before it touches the pane.
 */
#include "editing/AssetsKeywordPaneVM.h"

#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "editing/MultiTermBoxVM.h"
#include "editing/SuggestBoxVM.h"
#include "editing/TagsBoxVM.h"
#include "operations/Macro_GetKeywordSuggestions.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Phrases.h"
#include "runtime/Throttles.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "undo/UndoHandler.h"
#include "upload/AssetMetadataWriter.h"
#include "viewmodels/PreferencesTab.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

// The kinds of suggestions whose shared operations this pane listens to, clears and asks again.
// UpdateSuggestBox is called for these types only.
constexpr KeywordSuggestionType RequestedTypes[] = {KeywordSuggestionType::Textual, KeywordSuggestionType::Visual,
                                                    KeywordSuggestionType::Color};

bool IsTypeEnabled(KeywordSuggestionType type) {
    return Dbs::Admin().Data().KeywordSuggestions.IsTypeSet(type);
}

// `box` must be a SuggestBoxVM, as the cast doesn't check this. UpdateSuggestBox may apply it to
// all items of the panel, because boxes for keywords and for suggestions are never shown together.
bool HasTerms(const FlowPanelVM<QString>::Item& box) {
    return static_cast<const SuggestBoxVM&>(*box).DetermineStatus() == SuggestBoxVM::Status::Available;
}

// Compares the boxes, not the pointers to them. FillTermPanel and MakeSortedTermBoxesAsync share
// it, so both ways of filling the panel give the same order.
auto MakeTermBoxCompare(const AssetDigest& digest) {
    return [isBefore = MultiTermBoxCompare{digest}](const auto& a, const auto& b) { return isBefore(*a, *b); };
}

} // namespace

AssetsKeywordPaneVM::AssetsKeywordPaneVM(const Controls& controls)
    : controls_(controls), refineType_(controls.refineType), retryTimer_([this] { RequestMissingSuggestions(); }) {}

void AssetsKeywordPaneVM::OnLoad() {
    controls_.termsStatus.SetRevealError(true);
    controls_.termsStatus.SetObliged(true);
    EnableKeywordField(true);
    ShowFetchStatus({});
    refineType_.Load();
    refineType_.Activate();
    Localize();
    ShowNoteOnUnknownOrAmbiguousKeywords();

    // Keeps each connection in `connections_`, so that OnUnload can end them all. The listeners
    // use `this` and mustn't be called after that.
    const auto connect = [this](auto& event, auto listener) { connections_.emplace_back(event.connect(listener)); };
    connect(controls_.keywordField.Changed, [this] { typedAt_ = Clock::Current().MonotonicMs(); });
    // Without a time, IsTyping no longer waits for a pause, but commits the text the next time it
    // is called.
    connect(Dbs::UndoHandler().TextFinished, [this] { typedAt_.reset(); });
    connect(controls_.keywordField.Entered, [this] { OnAddKeywordsRequested(); });
    connect(controls_.addKeywords.Clicked, [this] { OnAddKeywordsRequested(); });
    connect(refineType_.Changed, [this] { OnTagPanelModeChanged(); });
    connect(controls_.suggestionPrefs.Clicked, [] { Env::Platform().DoPreferences(PreferencesTab::Keywords); });
    connect(controls_.removeAllTerms.Clicked, [this] { RemoveAllTerms(); });
    connect(controls_.removeAllTags.Clicked, [this] { RemoveAllTags(); });
    connect(Macros::LookupKeywords().KeywordStatusChanged,
            [this](const QStringList& texts) { OnKeywordsLookedUp(texts); });
    for (const auto type : RequestedTypes)
        connect(Macro_GetKeywordSuggestions::GetSharedOperationForType(type)->StatusChanged,
                [this, type](bool) { UpdateSuggestBox(type); });
    connect(Dbs::Admin().KeywordingChanged, [this] {
        controls_.termPanel.Update(KeywordAction::ResizeItems);
        // Passing false keeps the suggestions that are already shown. Only boxes of types that are
        // now disabled disappear, and those of newly enabled types are added.
        FillTagPanel(false);
    });
    // This event is raised when the vocabulary was downloaded or its language has changed, for example.
    connect(Dbs::Terms().CollectionChanged, [this](const auto&) {
        ShowKeywordHint();
        // The pane ignores updates that carry `ownChangeID_`, because it already shows its own edits. But FillTermPanel
        // uses `digest_`, which may still lack the latest edit. So change the ID, and the pane will show the update for
        // this edit, too.
        ownChangeID_ = QUuid::createUuid();
        FillTermPanel(false);
        UpdateTagPanel();
        LookUpTagsInVocabulary();
        UpdateCountOfUnknownOrAmbiguousKeywords();
    });
}

void AssetsKeywordPaneVM::OnUnload() {
    // Do this first, while the pane still works normally, so that the last typed keywords reach
    // the assets.
    CommitTypedKeywords();
    connections_.clear();
    retryTimer_.Stop();
    refineType_.Unload();
    countUnknownOrAmbiguousKeywordsStop_.request_stop();
    // Tasks that are still running hold tokens of the old source and see the stop. The fresh
    // source lets the pane be loaded again.
    std::exchange(alive_, {}).request_stop();
}

// Leaves out the placeholders of the two panels. EnableFields sets the one of the term panel,
// FillTagPanel and RemoveAllTags set the one of the other panel.
void AssetsKeywordPaneVM::Localize() {
    ShowKeywordHint();
    controls_.addKeywords.SetToolTip(Env::rsc(Phrase::AddKeywords));
    controls_.removeAllTerms.SetToolTip(Env::rsc(Phrase::RemoveAllKeywords));
    controls_.tagsLabel.SetText(Env::rsc(Phrase::TagsAndSuggestions));
    controls_.suggestionPrefs.SetToolTip(Env::rsc(Phrase::SuggestionPreferences));
    controls_.removeAllTags.SetToolTip(Env::rsc(Phrase::RemoveAllTags));
    controls_.tagsAdvice.SetText(Env::rsc(Phrase::WordsNotSubmitted));
    refineType_.Localize();
}

void AssetsKeywordPaneVM::ShowKeywordHint() {
    QString hint = Env::rsc(Phrase::TypeKeywordsHint);
    // Users expect to write keywords in the language of the program. So name the language if it is another one.
    const Language& language = KeywordText::Language();
    // Only the languages are compared, not the countries. British keywords in a program with
    // American texts need no hint, for example.
    if (language.CultureInfo().language() != QLocale(Phrases::Current().Language()).language())
        hint += Literals::OpeningBracket % language.DisplayName % Literals::ClosingBracket;
    controls_.keywordField.SetPlaceholder(hint);
}

// Shows or hides the controls, rather than greying them out. The term panel stays visible, but
// loses its placeholder, so that it doesn't invite the user to add keywords.
void AssetsKeywordPaneVM::EnableFields(bool enabled) {
    for (IControlVM* control : std::initializer_list<IControlVM*>{
             &controls_.termsStatus, &controls_.tagPanel, &controls_.keywordField, &controls_.addKeywords,
             &controls_.removeAllTerms, &controls_.removeAllTags, &controls_.suggestionPrefs})
        control->SetVisible(enabled);
    refineType_.SetVisible(enabled);
    controls_.termPanel.SetPlaceholder(enabled ? Env::rsc(Phrase::NoKeywordsYet) : QString());
}

void AssetsKeywordPaneVM::ModelToView(ThrottleReason reason, std::optional<QUuid> changeID,
                                      std::shared_ptr<const AssetDigest> digest) {
    // This must come first, because it stores the digest that the next two calls read. They also
    // run after the pane's own edits, since ShowPanels leaves the term counts and errors to them.
    ShowPanels(reason, changeID, std::move(digest), {});
    UpdateTermInfo();
    UpdateCountOfUnknownOrAmbiguousKeywords();
}

Task<> AssetsKeywordPaneVM::ModelToViewAsync(ThrottleReason reason, std::optional<QUuid> changeID,
                                             std::shared_ptr<const AssetDigest> digest, std::stop_token stop) {
    const QUuid previousChangeID = ownChangeID_;
    TermBoxes boxes;
    // For an own or background change, ShowPanels usually doesn't need boxes. If `ownChangeID_`
    // changes during a pause, ShowPanels no longer recognises the change as its own and creates
    // the boxes itself.
    if (!IsOwnOrBackgroundChange(changeID))
        boxes = co_await MakeSortedTermBoxesAsync(digest, stop);
    co_await Yield();
    // The caller may have requested a stop during the pause, so check this before accessing any
    // member.
    if (stop.stop_requested())
        co_return;
    // `ownChangeID_` gets a new value when the vocabulary changes. If that has happened meanwhile, the boxes are
    // outdated, and ShowPanels creates new ones.
    if (previousChangeID != ownChangeID_)
        boxes.clear();
    ShowPanels(reason, changeID, std::move(digest), std::move(boxes));
    co_await Yield();
    if (stop.stop_requested())
        co_return;
    UpdateTermInfo();
    co_await Yield();
    if (!stop.stop_requested())
        UpdateCountOfUnknownOrAmbiguousKeywords();
}

// Creates the boxes from `digest` and not from `digest_`, which still describes the previous
// selection at this time. Holding the shared pointer keeps the digest alive during the pauses.
// Returns no boxes if `stop` was requested, so the caller must check `stop` before it uses the
// result.
auto AssetsKeywordPaneVM::MakeSortedTermBoxesAsync(std::shared_ptr<const AssetDigest> digest, std::stop_token stop)
    -> Task<TermBoxes> {
    TermBoxes boxes;
    TimeSlice timeSlice;
    for (const auto& [id, count] : digest->Terms().Values()) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        if (stop.stop_requested())
            co_return {};
        boxes.push_back(MakeTermBox(*digest, id, count));
    }
    // Use a merge sort, because it can pause between two merges.
    const auto iteratorAt = [&](size_t index) { return boxes.begin() + qsizetype(std::min(index, boxes.size())); };
    // Each round merges neighbouring sorted runs and doubles their length. With 5 boxes, the first
    // round merges 0 with 1 and 2 with 3, the second one merges 0–1 with 2–3, and the third one
    // merges 0–3 with 4. There the end would be index 8, which `iteratorAt` limits to 5. A run
    // without a neighbour waits for a later round.
    for (size_t runLength = 1; runLength < boxes.size(); runLength *= 2)
        for (size_t start = 0; start + runLength < boxes.size(); start += 2 * runLength) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            if (stop.stop_requested())
                co_return {};
            std::inplace_merge(iteratorAt(start), iteratorAt(start + runLength), iteratorAt(start + 2 * runLength),
                               MakeTermBoxCompare(*digest));
        }
    co_return boxes;
}

bool AssetsKeywordPaneVM::IsOwnOrBackgroundChange(std::optional<QUuid> changeID) const {
    // A change without an ID equals neither of them, so it counts as a change from elsewhere.
    return changeID == ownChangeID_ || changeID == Assets::BackgroundChangeID;
}

void AssetsKeywordPaneVM::ShowPanels(ThrottleReason reason, std::optional<QUuid> changeID,
                                     std::shared_ptr<const AssetDigest> digest, TermBoxes boxes) {
    // Do these two steps even for the pane's own edits. Later edits need the new digest, and the
    // cached answers were computed from the old one.
    digest_ = std::move(digest);
    isTermOnAllTagged_.clear();
    if (IsOwnOrBackgroundChange(changeID))
        return;
    // The pane ignores updates that carry `ownChangeID_`, because it already shows its own edits. But the panels are
    // now filled from `digest_`, which may still lack the latest edit. So change the ID, and the pane will show the
    // update for this edit, too.
    ownChangeID_ = QUuid::createUuid();
    // For any reason other than DataChanged, start afresh: discard old suggestions, fill both
    // panels and scroll to their tops. After a mere data change, keep as much as possible of what
    // the user sees.
    const bool isFullUpdate = reason != ThrottleReason::DataChanged;
    if (isFullUpdate)
        for (const auto type : RequestedTypes)
            Macro_GetKeywordSuggestions::GetSharedOperationForType(type)->ClearSuggestions();
    // Build the set anew from the digest, so that keywords removed elsewhere disappear. The old
    // set is needed only to detect a change.
    const QSet<QString> tagsBefore = std::exchange(tags_, {});
    for (const auto& [text, count] : digest_->Keywords().Values())
        tags_ << KeywordText::ToLower(text);
    // Fill the term panel again only if the assets' terms have changed. Filling it sorts the boxes, so the one that the
    // user is about to click could move.
    if (isFullUpdate || !IsTermPanelUpToDate())
        FillTermPanel(isFullUpdate, std::move(boxes));
    const bool haveTagsChanged = isFullUpdate || tags_ != tagsBefore;
    const bool showsTags = refineType_.Current() == KeywordRefineType::Tags;
    // Suggestions are always checked again, because their query, such as the title, may have
    // changed even if the keywords haven't. MakeSuggestBoxes keeps the boxes whose query is the
    // same. For unchanged keywords, updating the existing boxes is enough.
    if (haveTagsChanged || !showsTags)
        FillTagPanel(isFullUpdate);
    else
        UpdateTagPanel();
    // A number above the panel shows how many keywords are unknown or ambiguous. To count them, look up the keywords
    // even while the panel shows suggestions.
    if (haveTagsChanged && !showsTags)
        LookUpTagsInVocabulary();
}

// Compares the number of boxes as well, because the loop over the terms wouldn't notice a box
// whose term is gone. The maximum matters, too: if one of four assets is no longer editable, "3 of
// 4" may become "3 of 3" although the term's count is still 3.
bool AssetsKeywordPaneVM::IsTermPanelUpToDate() const {
    const auto& terms = digest_->Terms().Values();
    return terms.size() == controls_.termPanel.Items().size() && std::ranges::all_of(terms, [this](const auto& term) {
               const auto box = controls_.termPanel.GetForKey<MultiTermBoxVM>(term.value);
               return box && box->Count() == term.count && box->Enabled()
                      && box->MaxCount() == digest_->EditableAssetCount();
           });
}

void AssetsKeywordPaneVM::UpdateTermInfo() {
    // If no asset can be edited, describe the ignored ones, just as MakeTermBox does for the
    // counts in the boxes.
    const auto& assets = digest_->EditableAssetCount() > 0 ? digest_->EditableAssets() : digest_->IgnoredAssets();
    qint32 minCount = assets.empty() ? 0 : assets.front()->TermCount();
    qint32 maxCount = minCount;
    for (const auto& asset : assets) {
        minCount = std::min(minCount, asset->TermCount());
        maxCount = std::max(maxCount, asset->TermCount());
    }
    // Assets with 12, 7 and 30 terms give "7–30", and a range always takes the plural. If all
    // assets have the same number, only this number appears, and it decides between singular and
    // plural.
    const QString number =
        minCount == maxCount ? QString::number(maxCount) : QStringLiteral("%1–%2").arg(minCount).arg(maxCount);
    const Phrase format = minCount == maxCount
                              ? Util::PlurifyRscIndex(maxCount, Phrase::CountOfOneKeyword, Phrase::CountOfKeywords)
                              : Phrase::CountOfKeywords;
    controls_.termInfo.SetText(Env::rsc(format, number));

    // The error depends only on the number of terms and on SuppressErrors. So compute it once for all assets that have
    // these in common.
    QHash<std::pair<qint32, bool>, std::optional<QString>> errors;
    controls_.termsStatus.SetError(digest_->GetFieldErrors([&](const Asset& asset) {
        // The optional tells "not computed yet" from an empty text, so that a result without
        // errors is reused as well.
        auto& error = errors[{asset.TermCount(), asset.SuppressErrors()}];
        if (!error)
            error = asset.ErrorStrings(FieldDef::Keywords).join(' ');
        return *error;
    }));
}

void AssetsKeywordPaneVM::UpdateCountOfUnknownOrAmbiguousKeywords() {
    // Stop the previous count, or it could finish after the new one and show an outdated number.
    // The new source is needed because a stopped one can't be used again.
    std::exchange(countUnknownOrAmbiguousKeywordsStop_, {}).request_stop();
    // The task gets its own pointer to the digest, so it continues with the same assets even if
    // `digest_` is replaced during a pause.
    Forget(CountUnknownOrAmbiguousKeywordsAsync(digest_, countUnknownOrAmbiguousKeywordsStop_.get_token()));
}

Task<> AssetsKeywordPaneVM::CountUnknownOrAmbiguousKeywordsAsync(std::shared_ptr<const AssetDigest> digest,
                                                                 std::stop_token stop) {
    // A set, so that a keyword counts once, however many assets it is waiting on. If "oak" waits
    // on three assets and "elm" on one, the result is 2.
    QSet<QString> waiting;
    TimeSlice timeSlice;
    for (const auto& asset : digest->EditableAssets()) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        if (stop.stop_requested())
            co_return;
        for (const QString& text : AssetMetadataWriter::GetUnknownOrAmbiguousKeywords(*asset))
            waiting << text;
    }
    // The task can't be suspended between the last check of `stop` and this point, so it needs no
    // further check.
    refineType_.SetCountOfUnknownOrAmbiguousKeywords(waiting.size());
    hasUnknownOrAmbiguousKeywords_ = !waiting.isEmpty();
    ShowNoteOnUnknownOrAmbiguousKeywords();
}

// Depends on both the last count and the kind of boxes shown, so call this after either has
// changed. The stored flag saves counting again when the user only switches the panel.
void AssetsKeywordPaneVM::ShowNoteOnUnknownOrAmbiguousKeywords() {
    controls_.tagsAdvice.SetVisible(hasUnknownOrAmbiguousKeywords_ && refineType_.Current() == KeywordRefineType::Tags);
}

// Uses the given digest instead of `digest_`, because MakeSortedTermBoxesAsync creates boxes
// before the pane takes over the new digest. If no asset is editable, the count refers to the
// ignored assets.
std::shared_ptr<MultiTermBoxVM> AssetsKeywordPaneVM::MakeTermBox(const AssetDigest& digest, qint32 id, int count) {
    const bool areEditable = digest.EditableAssetCount() > 0;
    auto box = std::make_shared<MultiTermBoxVM>(Dbs::Terms()[id], *this);
    box->SetCountOfAssetsWithTerm(count, areEditable ? digest.EditableAssetCount() : digest.IgnoredAssetCount(),
                                  areEditable);
    return box;
}

void AssetsKeywordPaneVM::FillTermPanel(bool scrollToTop, TermBoxes boxes) {
    // An empty vector means either that the caller has prepared nothing, or that there are no
    // terms. In the second case, the loop adds nothing and the panel stays empty.
    if (boxes.empty()) {
        for (const auto& [id, count] : digest_->Terms().Values())
            boxes.push_back(MakeTermBox(*digest_, id, count));
        std::ranges::sort(boxes, MakeTermBoxCompare(*digest_));
    }
    candidates_.clear();
    controls_.termPanel.Clear();
    for (const auto& box : boxes) {
        // The boxes of candidates have negative keys. Collect them along with the boxes, so that
        // `candidates_` matches the panel.
        if (box->Key() < 0)
            candidates_.insert(KeywordText::Normalize(box->Text()), box->Key());
        controls_.termPanel.Add(box);
    }
    controls_.termPanel.Update(KeywordAction::Render, scrollToTop);
}

void AssetsKeywordPaneVM::FillTagPanel(bool scrollToTop) {
    auto& panel = controls_.tagPanel;
    const bool showsTags = refineType_.Current() == KeywordRefineType::Tags;
    // Create the boxes before the panel is cleared, because MakeSuggestBoxes looks there for boxes
    // to keep. Afterwards it would find none and request all suggestions again.
    const auto boxes = MakeSuggestBoxes(!scrollToTop);
    panel.Clear();
    if (showsTags)
        AddTagBoxes();
    for (const auto& box : boxes)
        panel.Add(box);
    panel.SetPlaceholder(Env::rsc(showsTags ? Phrase::NoTagsWaiting : Phrase::NoSuggestionsChosen));
    panel.Update(KeywordAction::Render, scrollToTop);
}

void AssetsKeywordPaneVM::AddTagBoxes() {
    // The set has no defined order, so sort the keywords to show them in the same order each time.
    QStringList texts = tags_.values();
    std::ranges::sort(texts, [](const QString& a, const QString& b) { return KeywordText::Compare(a, b) < 0; });
    for (const QString& text : texts)
        controls_.tagPanel.Add(std::make_shared<TagsBoxVM>(text, *this));
    LookUpTagsInVocabulary();
}

void AssetsKeywordPaneVM::LookUpTagsInVocabulary() {
    QStringList unknown = tags_.values();
    // Keywords that Dbs::Tags() contains were already looked up, so asking again would only cause
    // needless requests.
    unknown.removeIf([](const QString& text) { return Dbs::Tags().ContainsKey(text); });
    if (!unknown.isEmpty() && digest_->EditableAssetCount() > 0)
        Macros::LookupKeywords().Request(unknown, digest_->EditableAssets());
}

// Returns nothing while the panel shows keywords. A type that the user has disabled gets no box.
std::vector<std::shared_ptr<SuggestBoxVM>> AssetsKeywordPaneVM::MakeSuggestBoxes(bool keepShownBoxes) {
    std::vector<std::shared_ptr<SuggestBoxVM>> boxes;
    const auto add = [&](KeywordSuggestionType type, const QString& query) {
        if (!IsTypeEnabled(type))
            return;
        auto box = controls_.tagPanel.GetForKey<SuggestBoxVM>(SuggestBoxVM::SuggestionKey(type));
        // A box with another query would show suggestions for something else, such as the previous
        // title, so replace it and request new ones.
        if (!keepShownBoxes || !box || box->Query() != query) {
            box = std::make_shared<SuggestBoxVM>(type, query, *this);
            if (box->IsRealSuggestion())
                box->Request();
        }
        boxes.push_back(box);
    };
    if (refineType_.Current() == KeywordRefineType::CueCards) {
        for (const auto type : KeywordSuggestions::CueCardTypes())
            add(type, {});
    } else if (refineType_.Current() == KeywordRefineType::Suggestions) {
        // Finish a pending composition, so that the query includes the whole text.
        controls_.keywordField.InsertInputMethodText();
        const QString typed = controls_.keywordField.Text().trimmed();
        // What the user has typed takes precedence over the title.
        add(KeywordSuggestionType::Textual, typed.isEmpty() ? digest_->TitleForTextualSuggestions() : typed);
        add(KeywordSuggestionType::Visual, digest_->IDForVisualSuggestions());
        add(KeywordSuggestionType::Color, digest_->IDForVisualSuggestions());
        // Move the boxes that already have terms to the front, without changing the order
        // otherwise. If only the visual suggestions are there, the order becomes visual, textual,
        // color.
        std::ranges::stable_partition(boxes, HasTerms);
    }
    return boxes;
}

void AssetsKeywordPaneVM::ActivateRefineType(KeywordRefineType type) {
    // Setting the type silently doesn't notify the listener from OnLoad, so the next line does its
    // work.
    refineType_.SetSilentCurrent(type);
    OnTagPanelModeChanged();
}

void AssetsKeywordPaneVM::OnTagPanelModeChanged() {
    Dbs::Admin().CountUse(UIEvent::RefineType);
    // This must precede emptying the field below, because MakeSuggestBoxes reads its query from
    // there.
    FillTagPanel(true);
    ShowNoteOnUnknownOrAmbiguousKeywords();
    // The text in the keyword field was used as the query for the suggestions, so empty the field.
    if (refineType_.Current() == KeywordRefineType::Suggestions)
        controls_.keywordField.SetText({});
}

void AssetsKeywordPaneVM::UpdateSuggestBox(KeywordSuggestionType type) {
    auto& panel = controls_.tagPanel;
    const auto box = panel.GetForKey<SuggestBoxVM>(SuggestBoxVM::SuggestionKey(type));
    // There is no box if the panel shows something else or the type is disabled. A box that
    // already has terms stays as it is, so that nothing moves under the mouse.
    if (!box || HasTerms(box))
        return;
    // The operation is shared, so its answer may belong to another query. Leave the new request to
    // the timer, instead of starting it while the operation is still reporting its status.
    if (!box->CopySuggestionsIfForOwnQuery()) {
        retryTimer_.Start(0);
        return;
    }
    // Move the box ahead of the boxes that are still waiting for an answer. But leave it behind those that already show
    // terms, since the user may be about to click one.
    const auto isWaitingOrThis = [&](const auto& other) { return other == box || !HasTerms(other); };
    if (HasTerms(box)) {
        // The search always succeeds, as it stops at this box at the latest. Thus the index isn't
        // behind the box and remains valid when the box is removed. If A has terms, B is waiting
        // and C has just got its answer, the index is 1 and the order becomes A, C, B.
        const auto index = size_t(std::ranges::find_if(panel.Items(), isWaitingOrThis) - panel.Items().begin());
        panel.Remove(box->Key());
        panel.Insert(index, box);
    }
    UpdateTagPanel();
}

// Called by the timer, which doesn't know the type that failed, so it checks them all. A box that
// still expects an answer while its operation is idle won't get one without a new request.
void AssetsKeywordPaneVM::RequestMissingSuggestions() {
    for (const auto type : RequestedTypes) {
        const auto box = controls_.tagPanel.GetForKey<SuggestBoxVM>(SuggestBoxVM::SuggestionKey(type));
        if (box && box->DetermineStatus() == SuggestBoxVM::Status::ContactingServer
            && !box->SuggestionsMacro()->Running())
            box->Request();
    }
    UpdateTagPanel();
}

void AssetsKeywordPaneVM::OnKeywordsLookedUp(const QStringList& texts) {
    // The lookup is shared, too, so ignore results that concern none of the keywords shown here.
    if (std::ranges::none_of(texts, [this](const QString& text) { return IsTag(text); }))
        return;
    UpdateTagPanel();
    UpdateCountOfUnknownOrAmbiguousKeywords();
}

// Takes the count from the box and not from `digest_`, because the box already includes the pane's
// latest edits. With 5 editable assets, a count of 5 gives OnAll, 2 gives OnSome, and 0 or a
// missing box gives OnNone. Without editable assets, the result is OnAll, since 0 >= 0.
TermPresence AssetsKeywordPaneVM::GetTermPresence(qint32 termID) const {
    const auto box = controls_.termPanel.GetForKey<MultiTermBoxVM>(termID);
    const int count = box ? box->Count() : 0;
    return count >= digest_->EditableAssetCount() ? TermPresence::OnAll
           : count == 0                           ? TermPresence::OnNone
                                                  : TermPresence::OnSome;
}

// Refines OnSome for the box of a keyword: the result is OnTagged if each asset with this keyword
// has the term. If the term is on 2 of 5 assets, and only these 2 have the keyword, nothing is
// left to add for it.
TermPresence AssetsKeywordPaneVM::TermIsInTermPanel(const std::shared_ptr<Term>& term, const QString& tag) const {
    const TermPresence presence = term ? GetTermPresence(term->ID()) : TermPresence::OnNone;
    if (presence != TermPresence::OnSome || tag.isEmpty())
        return presence;
    const std::pair key(term->ID(), tag);
    // Checking every asset is slow for a large selection, so do it once for each pair. ShowPanels
    // and PushEdit clear the cache, because a new digest or an edit can change the answer.
    if (!isTermOnAllTagged_.contains(key))
        isTermOnAllTagged_[key] = digest_->AllFieldsAre(
            [&](const Asset& asset) { return !asset.Keywords().Exists(tag) || asset.TermRefs().Exists(key.first); });
    return isTermOnAllTagged_[key] ? TermPresence::OnTagged : TermPresence::OnSome;
}

// Finds a candidate by its normalized text, since the caller has no term ID for it. An entry whose
// box was removed gives OnNone, as GetTermPresence counts boxes.
TermPresence AssetsKeywordPaneVM::CandidateIsInTermPanel(const QString& text) const {
    const auto candidate = candidates_.constFind(KeywordText::Normalize(text));
    if (candidate != candidates_.cend())
        return GetTermPresence(*candidate);
    // Without editable assets, return OnAll like GetTermPresence does, so that both kinds of terms
    // are treated alike.
    return digest_->EditableAssetCount() == 0 ? TermPresence::OnAll : TermPresence::OnNone;
}

} // namespace Velmora

#pragma once

#include "base/Clock.h"
#include "base/Task.h"
#include "catalogue/AssetDigest.h"
#include "editing/FlowPanelVM.h"
#include "editing/KeywordRefineTypeVM.h"
#include "vocabulary/KeywordSuggestions.h"

#include <QSet>

namespace Velmora {

class MultiTermBoxVM;
class SuggestBoxVM;
class UndoEntry;
struct AssetPage;
enum class ThrottleReason;

/// The keyword pane of the asset form. One panel shows the terms of the selected assets. A term is an entry of the
/// agency's vocabulary. The other panel shows the keywords that the user has typed, with the terms that they may mean.
/// Instead of keywords, it can show suggested terms, or cue cards, which list common terms for topics such as age.
///
/// All edits change the selected assets immediately, and can be undone. AssetsKeywordPaneVM.cpp shows the keywords,
/// AssetsKeywordPaneEdits.cpp changes them.
class AssetsKeywordPaneVM final : public VM, public IKeywordsController {
public:
    struct Controls {
        ITextBoxVM& keywordField;
        IButtonVM& addKeywords;
        /// Shows that the program is fetching the keywords of a web page, or that this has failed. The user has pasted
        /// the address of this page into the keyword field.
        ILabelVM& fetchStatus;

        ILabelVM& termInfo;
        IFieldStatusVM& termsStatus;
        IButtonVM& removeAllTerms;
        FlowPanelVM<qint32>& termPanel;

        ILabelVM& tagsLabel;
        IChoiceVM& refineType;
        IButtonVM& suggestionPrefs;
        IButtonVM& removeAllTags;
        FlowPanelVM<QString>& tagPanel;
        /// Advice below the keywords, shown while the user has to choose a meaning for some of them. The keywords must
        /// not move when it appears.
        ILabelVM& tagsAdvice;
    };

    explicit AssetsKeywordPaneVM(const Controls& controls);

    /// Shows the assets that `digest` summarises. Doesn't fill the panels again if `changeID` is `ownChangeID_`,
    /// because they already show this pane's own edits. Doesn't fill them for Assets::BackgroundChangeID either,
    /// because background changes, such as new thumbnails, leave the keywords as they are.
    void ModelToView(ThrottleReason reason, std::optional<QUuid> changeID, std::shared_ptr<const AssetDigest> digest);
    /// Does the same as ModelToView, but in time slices, because a large selection may have thousands of terms. After
    /// `stop` was requested, it doesn't change the pane any more.
    Task<> ModelToViewAsync(ThrottleReason reason, std::optional<QUuid> changeID,
                            std::shared_ptr<const AssetDigest> digest, std::stop_token stop);
    void EnableFields(bool enabled);
    void Localize();
    /// Adds the text in the keyword field to the assets, although the user hasn't pressed Return. Called when the user
    /// selects other assets, for example.
    void CommitTypedKeywords();
    /// Returns true while the user is typing keywords, so that the assets aren't submitted yet. Once the user has left
    /// the field or paused for two minutes, adds the typed keywords to the assets and returns false.
    bool IsTyping();
    void ActivateRefineType(KeywordRefineType type);

    bool IsMulti() const override { return digest_->IsMulti(); }

    TermPresence TermIsInTermPanel(const std::shared_ptr<Term>& term, const QString& tag) const override;
    TermPresence CandidateIsInTermPanel(const QString& text) const override;
    void RemoveTag(const QString& tag) override;
    void AddTerm(int termID, bool toAllAssets, const QString& tag) override;
    void AddTermRemoveTag(int termID, bool toAllAssets, const QString& tag) override;
    void RemoveTerm(const std::shared_ptr<Term>& term) override;

    void UpdateTagPanel() override { controls_.tagPanel.Update(KeywordAction::ResizeItems); }

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    using TermBoxes = std::vector<std::shared_ptr<MultiTermBoxVM>>;

    void ShowKeywordHint();
    bool IsOwnOrBackgroundChange(std::optional<QUuid> changeID) const;
    /// Shows the terms and keywords of the selected assets, which `digest` summarises. `boxes` contains the items of
    /// the term panel, one for each term, already sorted. If it is empty, this function creates them.
    void ShowPanels(ThrottleReason reason, std::optional<QUuid> changeID, std::shared_ptr<const AssetDigest> digest,
                    TermBoxes boxes);
    Task<TermBoxes> MakeSortedTermBoxesAsync(std::shared_ptr<const AssetDigest> digest, std::stop_token stop);
    void UpdateTermInfo();
    void UpdateCountOfUnknownOrAmbiguousKeywords();
    /// Counts the keywords that were looked up in the agency's vocabulary, but for which some assets still have no
    /// term. The portal doesn't get these keywords until the user has chosen a term.
    Task<> CountUnknownOrAmbiguousKeywordsAsync(std::shared_ptr<const AssetDigest> digest, std::stop_token stop);
    void ShowNoteOnUnknownOrAmbiguousKeywords();
    bool IsTermPanelUpToDate() const;
    std::shared_ptr<MultiTermBoxVM> MakeTermBox(const AssetDigest& digest, qint32 id, int count);
    void FillTermPanel(bool scrollToTop, TermBoxes boxes = {});
    void FillTagPanel(bool scrollToTop);
    void AddTagBoxes();
    /// Looks up the keywords in the agency's vocabulary, except those that were already looked up.
    void LookUpTagsInVocabulary();
    /// Creates a box for each kind of suggestions. If `keepShownBoxes` is true, a box that is already shown stays
    /// unless its query has changed.
    std::vector<std::shared_ptr<SuggestBoxVM>> MakeSuggestBoxes(bool keepShownBoxes);
    void OnTagPanelModeChanged();
    void UpdateSuggestBox(KeywordSuggestionType type);
    void RequestMissingSuggestions();
    void OnKeywordsLookedUp(const QStringList& texts);
    TermPresence GetTermPresence(qint32 termID) const;

    /// True if the keyword field contains keywords that the user has typed. False if it contains the address of a web
    /// page from which to fetch keywords, or fetched keywords that the user hasn't confirmed yet.
    bool HasTypedText() const;
    void OnAddKeywordsRequested();
    void AddKeywords(const QString& typed);
    Task<> FetchKeywordsFromWebPage(AssetPage page);
    void EnableKeywordField(bool enabled);
    void ShowFetchStatus(const QString& text, QStringView color = ColorName::Plain);
    void AddTermToAssets(qint32 termID, bool toAllAssets, const QString& tag, bool removeTag);
    void AddTermToTermPanel(const std::shared_ptr<Term>& term, int count);

    /// True if this is a keyword of the selected assets, and not the key of a box with suggestions.
    bool IsTag(const QString& key) const { return tags_.contains(key); }

    void RemoveTagBox(const QString& key);
    void RemoveAllTerms();
    void RemoveAllTags();
    void PushEdit(std::unique_ptr<UndoEntry> entry);

    const Controls controls_;
    KeywordRefineTypeVM refineType_;
    /// Passed along with the edits of this pane. When the form is updated because of such an edit, the pane recognises
    /// the ID and leaves the panels as they are, since they already show the edit.
    QUuid ownChangeID_ = QUuid::createUuid();
    std::shared_ptr<const AssetDigest> digest_ = std::make_shared<AssetDigest>();

    // After the user has added or removed keywords in this pane, `digest_` is outdated for a moment. The next two
    // members are updated immediately.

    QSet<QString> tags_;
    /// The user's own terms in the term panel, which the agency's vocabulary lacks. Maps their normalized texts to
    /// their IDs.
    QHash<QString, qint32> candidates_;

    /// Caches whether all assets that have a certain keyword also have a certain term. To find this out, each asset
    /// must be checked.
    mutable QHash<std::pair<qint32, QString>, bool> isTermOnAllTagged_;
    Timer retryTimer_;
    /// The keywords that were fetched from a web page whose address the user has pasted. The user can add them with
    /// Return.
    QString fetchedKeywords_;
    /// When the user last typed into the keyword field. Empty after the user has left the field.
    std::optional<qint64> typedAt_;
    /// Stopped when the pane is unloaded, so that running tasks don't access it any more.
    std::stop_source alive_;
    std::stop_source countUnknownOrAmbiguousKeywordsStop_;
    bool hasUnknownOrAmbiguousKeywords_ = false;
    std::vector<Connection> connections_;
};

} // namespace Velmora

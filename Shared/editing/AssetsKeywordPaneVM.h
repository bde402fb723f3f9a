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

/// The keywords of the selected assets. One panel has their terms; the other one has their free keywords, suggestions
/// or the cue cards. Every step is one edit of all assets that may be edited, and shows at once.
///
/// What it shows is in AssetsKeywordPaneVM.cpp, what it does in AssetsKeywordPaneEdits.cpp.
class AssetsKeywordPaneVM final : public VM, public IKeywordsController {
public:
    struct Controls {
        ITextBoxVM& keywordField;
        IButtonVM& addKeywords;
        /// Beside the field: how fetching the keywords of a pasted page goes.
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
        /// Below the tags, while some of them wait for a choice. The tags must not move when it comes or goes.
        ILabelVM& tagsAdvice;
    };

    explicit AssetsKeywordPaneVM(const Controls& controls);

    /// `changeID` tells whose edit is the reason. The panels stay as they are after its own, and after background work.
    void ModelToView(ThrottleReason reason, std::optional<QUuid> changeID, std::shared_ptr<const AssetDigest> digest);
    /// ModelToView in turns, for a selection with thousands of terms. Once stopped, it touches the pane no more.
    Task<> ModelToViewAsync(ThrottleReason reason, std::optional<QUuid> changeID,
                            std::shared_ptr<const AssetDigest> digest, std::stop_token stop);
    void EnableFields(bool enabled);
    void Localize();
    /// The user leaves the assets: what was typed for them without Return is theirs, too.
    void CommitTypedKeywords();
    /// Whether the user is in the midst of what stands in the keyword field. Somebody waits for it, so what was left
    /// there is entered.
    bool IsTyping();
    void ActivateRefineType(KeywordRefineType type);

    bool IsMulti() const override { return digest_->IsMulti(); }

    TermPresence TermIsInTermPanel(const std::shared_ptr<Term>& term, const QString& tag) const override;
    TermPresence CandidateIsInTermPanel(const QString& text) const override;
    void RemoveTag(const QString& tag) override;
    void AddTerm(int termID, bool toAll, const QString& tag) override;
    void AddTermRemoveTag(int termID, bool toAll, const QString& tag) override;
    void RemoveTerm(const std::shared_ptr<Term>& term) override;

    void UpdateTagPanel() override { controls_.tagPanel.Update(KeywordAction::ResizeItems); }

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    using TermBoxes = std::vector<std::shared_ptr<MultiTermBoxVM>>;

    bool IsAlreadyShown(std::optional<QUuid> changeID) const;
    /// Makes the boxes of the terms if it gets none.
    void ShowPanels(ThrottleReason reason, std::optional<QUuid> changeID, std::shared_ptr<const AssetDigest> digest,
                    TermBoxes boxes);
    Task<TermBoxes> MakeSortedTermBoxesAsync(std::shared_ptr<const AssetDigest> digest, std::stop_token stop);
    void UpdateTermInfo();
    void UpdateWaitingTagCount();
    /// Counts the tags that were looked up and of which some asset has no meaning yet.
    Task<> CountWaitingTagsAsync(std::shared_ptr<const AssetDigest> digest, std::stop_token stop);
    void ShowTagsAdvice();
    bool IsTermPanelUpToDate() const;
    std::shared_ptr<MultiTermBoxVM> MakeTermBox(const AssetDigest& digest, qint32 id, int count);
    void FillTermPanel(bool scrollToTop, TermBoxes boxes = {});
    void FillTagPanel(bool scrollToTop);
    void AddTagBoxes();
    /// Asks about those that nobody has looked up in the keyword language.
    void LookUpTags();
    /// A box for each kind of suggestions. With `keep`, those that are shown stay, unless they ask something else now.
    std::vector<std::shared_ptr<SuggestBoxVM>> MakeSuggestBoxes(bool keepShownBoxes);
    void OnRefineTypeChanged();
    void UpdateSuggestBox(KeywordSuggestionType type);
    void RequestMissingSuggestions();
    void OnKeywordsLookedUp(const QStringList& texts);
    TermPresence GetTermPresence(qint32 termID) const;

    /// Whether the keyword field holds more than what was offered there.
    bool HasTypedText() const;
    void OnKeywordFieldEntered();
    void AddKeywords(const QString& typed);
    Task<> FetchKeywords(AssetPage page);
    void EnableKeywordField(bool enabled);
    void ShowFetchStatus(const QString& text, QStringView color = ColorName::Plain);
    void ApplyTerm(qint32 termID, bool toAll, const QString& tag, bool removeTag);
    void AddTermToTermPanel(const std::shared_ptr<Term>& term, int count);

    /// Of a box that is none of the suggestions'.
    bool IsTag(const QString& key) const { return tags_.contains(key); }

    void RemoveTagBox(const QString& key);
    void RemoveAllTerms();
    void RemoveAllTags();
    void PushEdit(std::unique_ptr<UndoEntry> entry);

    const Controls controls_;
    KeywordRefineTypeVM refineType_;
    /// Goes with the edits that the panels show already.
    QUuid ownChangeID_ = QUuid::createUuid();
    std::shared_ptr<const AssetDigest> digest_ = std::make_shared<AssetDigest>();

    // The digest lags behind the pane's own edits. These two, and the counts of the term boxes, don't.

    QSet<QString> tags_;
    /// The user's own terms that the assets have, by their folded texts.
    QHash<QString, qint32> candidates_;

    /// Whether all assets with a tag have a term: to find out takes a look at each.
    mutable QHash<std::pair<qint32, QString>, bool> isTermOnAllTagged_;
    Timer retryTimer_;
    /// Has been offered in the field. Nobody typed it.
    QString fetchedKeywords_;
    /// Until the field is left.
    std::optional<qint64> typedAt_;
    /// Until it is unloaded.
    std::stop_source alive_;
    std::stop_source countWaitingTagsStop_;
    bool hasWaitingTags_ = false;
    std::vector<Connection> connections_;
};

} // namespace Velmora

#pragma once

#include "editing/FlowPanelItemVM.h"
#include "vocabulary/KeywordSuggestions.h"

namespace Velmora {

class Macro_GetKeywordSuggestions;

/// Shows the terms of one kind of suggestion, or of one cue card. A cue card is a fixed list of common terms for a
/// topic, such as age.
///
/// Two asset forms may be open, and both use the same operation to request suggestions. So a box copies only the answer
/// to its own query.
class SuggestBoxVM final : public FlowPanelItemVM<QString> {
public:
    enum class Status { Failed = 1, ContactingServer = 2, NoneFound = 3, Available = 4 };

    /// `query` is the text or the asset ID for which the box shows suggestions. Empty if the box shows a fixed list of
    /// terms.
    SuggestBoxVM(KeywordSuggestionType type, const QString& query, IKeywordsController& controller);

    static QString SuggestionKey(KeywordSuggestionType type);

    FlowPanelItemType Type() const override { return FlowPanelItemType::SuggestBox; }

    KeywordSuggestionType SuggestionType() const { return type_; }

    bool IsRealSuggestion() const { return SuggestionsMacro() != nullptr; }

    QString IconName() const { return IsRealSuggestion() ? QStringLiteral("Bulb") : QStringLiteral("CueCard"); }

    Phrase TitleRscID() const { return KeywordSuggestions::RscIDForType(type_); }

    const QString& Query() const { return query_; }

    /// Returns the operation that requests the suggestions. Null if the box shows a fixed list of terms.
    Macro_GetKeywordSuggestions* SuggestionsMacro() const;

    /// Starts the operation that requests suggestions. If the answer is cached, the box has it immediately.
    void Request();
    /// Copies the state and the suggestions from the operation that requests them. Returns false if the operation's
    /// latest request was for another box.
    bool CopySuggestionsIfForOwnQuery();

    Status DetermineStatus() const { return status_; }

    bool HasLoginError() const { return hasLoginError_; }

    QString EmptyResponseTxt() const;

    /// Returns the terms that the box lists now, with a separator ID between groups.
    std::vector<qint32> TermIDs() const;
    /// True if the box has further terms, which it shows only after a click on its button.
    bool HasMoreTerms() const;

    /// Adds the term to all selected assets, or removes it if all of them have it. If `removeBox` is true, adding the
    /// term also removes this box. If `copy` is true, only copies the text of the term to the clipboard.
    void OnItemClicked(qint32 termID, bool removeBox, bool copy);
    void OnRetryClicked();
    void OnMoreClicked();

    void OnRemoveClicked() { Controller().RemoveTag(Key()); }

private:
    const KeywordSuggestionType type_;
    const QString query_;
    Status status_ = Status::Available;
    bool hasLoginError_ = false;
    std::vector<qint32> terms_;
    bool showMoreRequested_ = false;
};

} // namespace Velmora

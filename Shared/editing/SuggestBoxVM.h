#pragma once

#include "editing/FlowPanelItemVM.h"
#include "vocabulary/KeywordSuggestions.h"

namespace Velmora {

class Macro_GetKeywordSuggestions;

/// The terms of one kind of suggestion, or of a cue card.
///
/// Two forms may be open, and they share the operations. So a box takes only the answer to its own question, and keeps
/// it.
class SuggestBoxVM final : public FlowPanelItemVM<QString> {
public:
    enum class Status { Failed = 1, ContactingServer = 2, NoneFound = 3, Available = 4 };

    /// A cue card has no query.
    SuggestBoxVM(KeywordSuggestionType type, const QString& query, IKeywordsController& controller);

    static QString SuggestionKey(KeywordSuggestionType type);

    FlowPanelItemType Type() const override { return FlowPanelItemType::SuggestBox; }

    KeywordSuggestionType SuggestionType() const { return type_; }

    bool IsRealSuggestion() const { return SuggestionsMacro() != nullptr; }

    QString IconName() const { return IsRealSuggestion() ? QStringLiteral("Bulb") : QStringLiteral("CueCard"); }

    Phrase TitleRscID() const { return KeywordSuggestions::RscIDForType(type_); }

    const QString& Query() const { return query_; }

    /// None for a cue card.
    Macro_GetKeywordSuggestions* SuggestionsMacro() const;

    /// Asks its operation, which may know the answer at once.
    void Request();
    /// Takes over how far its operation has come. False when that works for somebody else.
    bool UpdateFromMacro();

    Status DetermineStatus() const { return status_; }

    bool HasLoginError() const { return hasLoginError_; }

    QString EmptyResponseTxt() const;

    /// What it lists now, with separators between the groups.
    std::vector<qint32> TermIDs() const;
    /// Whether further terms wait for the user to ask.
    bool HasMoreTerms() const;

    /// Adds the term to all assets, or takes off one that all have.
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

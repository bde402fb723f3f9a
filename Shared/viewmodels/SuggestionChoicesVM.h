#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "vocabulary/KeywordSuggestions.h"

#include <functional>

namespace Velmora {

/// The part of the preferences that chooses the keyword suggestions: a check box with an explanation for each.
class SuggestionChoicesVM {
public:
    enum class Group { Sources, CueCards, Options };

    /// Makes the next row of a group, with these texts.
    using AddRow = std::function<ICheckBoxVM&(Group group, const QString& title, const QString& explanation)>;

    explicit SuggestionChoicesVM(const AddRow& addRow);

    void ModelToView();
    KeywordSuggestions GetChoices() const;

private:
    std::vector<std::pair<KeywordSuggestionType, ICheckBoxVM*>> types_;
    std::vector<std::pair<KeywordSuggestionOption, ICheckBoxVM*>> options_;
};

} // namespace Velmora

#pragma once

#include "viewmodels/ControlInterfaces.h"
#include "vocabulary/KeywordSuggestions.h"

#include <functional>

namespace Velmora {

/// The part of the preferences that chooses which keyword suggestions the program offers. Each kind has a check box and
/// an explanation. A cue card is a fixed list of keywords for a topic, such as age.
class SuggestionChoicesVM {
public:
    enum class Group { Sources, CueCards, Options };

    /// Adds a check box with these texts to a group, and returns it.
    using AddRow = std::function<ICheckBoxVM&(Group group, const QString& title, const QString& explanation)>;

    explicit SuggestionChoicesVM(const AddRow& addRow);

    void ModelToView();
    KeywordSuggestions GetChoices() const;

private:
    std::vector<std::pair<KeywordSuggestionType, ICheckBoxVM*>> types_;
    std::vector<std::pair<KeywordSuggestionOption, ICheckBoxVM*>> options_;
};

} // namespace Velmora

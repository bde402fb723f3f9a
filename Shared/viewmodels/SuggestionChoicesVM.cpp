/*
 * Offers a check box for each listed kind of keyword suggestion and each display option, and
 * converts between these boxes and the account's settings. The constructor goes through three
 * tables and lets the caller create the rows. It pairs each box with its type or option, and
 * ModelToView and GetChoices loop over these pairs. GetChoices stores nothing, so the caller must
 * save the result.
 */
#include "viewmodels/SuggestionChoicesVM.h"

#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

using Type = KeywordSuggestionType;

constexpr std::tuple<Type, Phrase, Phrase> Sources[] = {
    {Type::Textual, Phrase::Suggestions, Phrase::TitleSuggestionsInfo},
    {Type::Visual, Phrase::VisualSuggestions, Phrase::VisualSuggestionsInfo},
    {Type::Color, Phrase::ColorSuggestionsLabel, Phrase::ColorSuggestionsInfo},
};

// The rows are added in this order. Titles and examples are looked up by type, so the table needs
// no texts.
constexpr Type CueCards[] = {
    Type::Age,
    Type::Women,
    Type::Men,
    Type::NumberOfPeople,
    Type::Composition,
    Type::Viewpoint,
    Type::ImageTechnique,
    Type::VideoTechnique,
    Type::PositiveEmotions,
    Type::NegativeEmotions,
    Type::Pandemic,
};

constexpr std::tuple<KeywordSuggestionOption, Phrase, Phrase> DisplayOptions[] = {
    {KeywordSuggestionOption::Popularity, Phrase::ShowPopularity, Phrase::PopularityInfo},
    {KeywordSuggestionOption::ShowMore, Phrase::UseMoreButtons, Phrase::MoreButtonsInfo},
};

/// Returns a few keywords from a fixed list of suggestions, as an example. Their texts are in the agency's vocabulary,
/// so the result is empty until the program has downloaded it.
QString ExampleKeywords(Type card) {
    QStringList texts;
    // Separators don't count towards the limit of four. If the list starts with two terms, a
    // separator and three more terms, the first four terms are taken.
    for (const qint32 id : KeywordSuggestions::TermIDsForType(card))
        if (id != KeywordSuggestions::SeparatorID && texts.size() < 4)
            texts += Dbs::Terms()[id]->Text();
    // This happens after the limit is applied, so unknown texts aren't replaced by later terms. If
    // one of four is unknown, three remain.
    texts.removeAll(Literals::UnknownCode.toString());
    return texts.isEmpty() ? QString() : texts.join(", ") + u' ' + Literals::Ellipsis.toString();
}

} // namespace

// Keeps the addresses of the boxes that addRow returns, so these must stay valid as long as
// ModelToView or GetChoices may be called.
SuggestionChoicesVM::SuggestionChoicesVM(const AddRow& addRow) {
    for (const auto& [type, title, explanation] : Sources)
        types_.emplace_back(type, &addRow(Group::Sources, Env::rsc(title), Env::rsc(explanation)));
    for (const Type card : CueCards)
        types_.emplace_back(
            card, &addRow(Group::CueCards, Env::rsc(KeywordSuggestions::RscIDForType(card)), ExampleKeywords(card)));
    for (const auto& [option, title, explanation] : DisplayOptions)
        options_.emplace_back(option, &addRow(Group::Options, Env::rsc(title), Env::rsc(explanation)));
}

void SuggestionChoicesVM::ModelToView() {
    const KeywordSuggestions& stored = Dbs::Admin().Data().KeywordSuggestions;
    for (const auto& [type, box] : types_)
        box->SetChecked(stored.IsTypeSet(type));
    for (const auto& [option, box] : options_)
        box->SetChecked(stored.IsOptionSet(option));
}

KeywordSuggestions SuggestionChoicesVM::GetChoices() const {
    // Start from the stored settings, so that anything without a check box keeps its value.
    // PreferencesVM compares the result with them to detect a change.
    KeywordSuggestions chosen = Dbs::Admin().Data().KeywordSuggestions;
    for (const auto& [type, box] : types_)
        chosen.SetType(type, box->Checked());
    for (const auto& [option, box] : options_)
        chosen.SetOption(option, box->Checked());
    return chosen;
}

} // namespace Velmora

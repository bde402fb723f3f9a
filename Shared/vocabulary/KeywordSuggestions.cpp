/*
 * Changes the user's choice of suggestion lists, kept as bits in two banks, and answers fixed
 * questions about the lists: which are cue cards, what their headings are, and which keywords are
 * too general to suggest.
 */
#include "vocabulary/KeywordSuggestions.h"

#include "runtime/Phrase.h"
#include "runtime/Util.h"

namespace Velmora {

void KeywordSuggestions::SetType(KeywordSuggestionType type, bool on) {
    // Each type is a single bit, which is why IsTypeSet can test it with a bitwise and.
    TypeBank = Util::ApplyFlagToFlagBank(on, TypeBank, qint32(type));
}

void KeywordSuggestions::SetOption(KeywordSuggestionOption option, bool on) {
    OptionBank = Util::ApplyFlagToFlagBank(on, OptionBank, qint32(option));
}

std::vector<KeywordSuggestionType> KeywordSuggestions::CueCardTypes() {
    using enum KeywordSuggestionType;
    std::vector<KeywordSuggestionType> cards;
    // Leaves 11 of the 14 types, in the order of AllTypes. A new type becomes a cue card unless it
    // is excluded here.
    for (const auto type : AllTypes)
        if (type != Textual && type != Visual && type != Color)
            cards.push_back(type);
    return cards;
}

Phrase KeywordSuggestions::RscIDForType(KeywordSuggestionType type) {
    switch (type) {
    case KeywordSuggestionType::Textual:
        return Phrase::Suggestions;
    case KeywordSuggestionType::Visual:
        return Phrase::VisualSuggestions;
    case KeywordSuggestionType::Age:
        return Phrase::Age;
    case KeywordSuggestionType::Women:
        return Phrase::WomenAndGirls;
    case KeywordSuggestionType::Men:
        return Phrase::MenAndBoys;
    case KeywordSuggestionType::NumberOfPeople:
        return Phrase::NumberOfPeople;
    case KeywordSuggestionType::Composition:
        return Phrase::Composition;
    case KeywordSuggestionType::Viewpoint:
        return Phrase::Viewpoint;
    case KeywordSuggestionType::Color:
        return Phrase::ColorSuggestions;
    case KeywordSuggestionType::Pandemic:
        return Phrase::Pandemic;
    case KeywordSuggestionType::VideoTechnique:
        return Phrase::VideoTechnique;
    case KeywordSuggestionType::ImageTechnique:
        return Phrase::ImageTechnique;
    case KeywordSuggestionType::PositiveEmotions:
        return Phrase::PositiveEmotions;
    case KeywordSuggestionType::NegativeEmotions:
        return Phrase::NegativeEmotions;
    }
    // The switch covers every enumerator. Reaching this point with another value, such as two
    // types combined, is undefined behaviour, so a new type needs its own case.
    Q_UNREACHABLE();
}

bool KeywordSuggestions::IsTooGeneralToSuggest(QStringView id) {
    // Photography, color image, horizontal, vertical, square, no people, indoors, outdoors.
    static constexpr QStringView Excluded[] = {u"60487", u"60494", u"60573", u"60576",
                                               u"60577", u"60484", u"60489", u"60491"};
    // Compares the IDs as text, so an ID with a leading zero or a space doesn't match.
    return std::ranges::find(Excluded, id) != std::end(Excluded);
}

} // namespace Velmora

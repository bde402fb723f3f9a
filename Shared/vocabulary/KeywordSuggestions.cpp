#include "vocabulary/KeywordSuggestions.h"

#include "runtime/Util.h"

namespace Velmora {

void KeywordSuggestions::SetType(KeywordSuggestionType type, bool on) {
    TypeBank = Util::ApplyFlagToFlagBank(on, TypeBank, qint32(type));
}

void KeywordSuggestions::SetOption(KeywordSuggestionOption option, bool on) {
    OptionBank = Util::ApplyFlagToFlagBank(on, OptionBank, qint32(option));
}

std::vector<KeywordSuggestionType> KeywordSuggestions::CueCardTypes() {
    using enum KeywordSuggestionType;
    std::vector<KeywordSuggestionType> cards;
    for (const auto type : AllTypes)
        if (type != Textual && type != Visual && type != Color)
            cards.push_back(type);
    return cards;
}

int KeywordSuggestions::RscIDForType(KeywordSuggestionType type) {
    switch (type) {
    case KeywordSuggestionType::Textual:
        return 898;
    case KeywordSuggestionType::Visual:
        return 1142;
    case KeywordSuggestionType::Age:
        return 1144;
    case KeywordSuggestionType::Women:
        return 1160;
    case KeywordSuggestionType::Men:
        return 1161;
    case KeywordSuggestionType::NumberOfPeople:
        return 1146;
    case KeywordSuggestionType::Composition:
        return 1147;
    case KeywordSuggestionType::Viewpoint:
        return 1148;
    case KeywordSuggestionType::Color:
        return 1168;
    case KeywordSuggestionType::Pandemic:
        return 1189;
    case KeywordSuggestionType::VideoTechnique:
        return 1150;
    case KeywordSuggestionType::ImageTechnique:
        return 1149;
    case KeywordSuggestionType::PositiveEmotions:
        return 1151;
    case KeywordSuggestionType::NegativeEmotions:
        return 1159;
    }
    Q_UNREACHABLE();
}

bool KeywordSuggestions::IsExcludedVisualKeyword(QStringView id) {
    // Photography, color image, horizontal, vertical, square, no people, indoors, outdoors.
    static constexpr QStringView Excluded[] = {u"60487", u"60494", u"60573", u"60576",
                                               u"60577", u"60484", u"60489", u"60491"};
    return std::ranges::find(Excluded, id) != std::end(Excluded);
}

} // namespace Velmora

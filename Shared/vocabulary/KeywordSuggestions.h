#pragma once

#include "runtime/Enum.h"

#include <array>
#include <vector>

namespace Velmora {

enum class Phrase;

/// The lists of keywords that the program suggests. The lists Textual, Visual and Color depend on the selected assets.
/// All others always contain the same terms, and are called cue cards.
enum class KeywordSuggestionType {
    Textual = 0x1,
    Visual = 0x2,
    Age = 0x4,
    Women = 0x8,
    Men = 0x10,
    NumberOfPeople = 0x20,
    Composition = 0x40,
    Viewpoint = 0x80,
    Color = 0x100,
    Pandemic = 0x200,
    VideoTechnique = 0x10000,
    ImageTechnique = 0x20000,
    PositiveEmotions = 0x40000,
    NegativeEmotions = 0x80000,
};

enum class KeywordSuggestionOption {
    /// Show how popular a suggested term is.
    Popularity = 0x1,
    /// Show only a part of a long list until the user clicks "More".
    ShowMore = 0x2,
};

/// Which keyword suggestions the user wants to see, and how.
struct KeywordSuggestions {
    /// Separates groups of terms in the lists of term IDs.
    static constexpr qint32 SeparatorID = -1;

    /// All lists of suggestions. The keyword pane shows the cue cards in this order.
    static constexpr std::array AllTypes = {
        KeywordSuggestionType::Textual,
        KeywordSuggestionType::Visual,
        KeywordSuggestionType::Age,
        KeywordSuggestionType::Women,
        KeywordSuggestionType::Men,
        KeywordSuggestionType::NumberOfPeople,
        KeywordSuggestionType::Composition,
        KeywordSuggestionType::Viewpoint,
        KeywordSuggestionType::Color,
        KeywordSuggestionType::Pandemic,
        KeywordSuggestionType::VideoTechnique,
        KeywordSuggestionType::ImageTechnique,
        KeywordSuggestionType::PositiveEmotions,
        KeywordSuggestionType::NegativeEmotions,
    };

    qint32 TypeBank = 0xFFFF;
    qint32 OptionBank = 0xFFFF;

    bool IsTypeSet(KeywordSuggestionType type) const { return TypeBank & qint32(type); }

    bool IsOptionSet(KeywordSuggestionOption option) const { return OptionBank & qint32(option); }

    void SetType(KeywordSuggestionType type, bool on);
    void SetOption(KeywordSuggestionOption option, bool on);

    /// Returns the cue cards: the lists whose terms don't depend on the selected assets.
    static std::vector<KeywordSuggestionType> CueCardTypes();

    /// Returns the heading above the suggestions of this type.
    static Phrase RscIDForType(KeywordSuggestionType type);

    /// These functions return the terms of a cue card. TermIDsForType returns those that are always shown, and
    /// MoreTermIDsForType those that may be hidden until the user clicks "More". Both are empty for Textual, Visual and
    /// Color, whose terms depend on the selected assets.
    static const std::vector<qint32>& TermIDsForType(KeywordSuggestionType type);
    static const std::vector<qint32>& MoreTermIDsForType(KeywordSuggestionType type);

    /// True if the keyword with this ID fits so many pictures that it is no useful suggestion.
    static bool IsTooGeneralToSuggest(QStringView id);

    bool operator==(const KeywordSuggestions&) const = default;
};

} // namespace Velmora

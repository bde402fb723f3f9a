#pragma once

#include "runtime/Enum.h"

#include <array>
#include <vector>

namespace Velmora {

enum class Phrase;

/// The kinds of keywords that the program suggests. Three are found out for the assets at hand; the others are cue
/// cards, which always hold the same terms.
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
    /// Terms show how popular they are.
    Popularity = 0x1,
    /// A card's further terms come only when the user asks for them.
    ShowMore = 0x2,
};

/// Which keyword suggestions the user wants to see, and how.
struct KeywordSuggestions {
    /// Stands between groups in the lists of terms.
    static constexpr qint32 SeparatorID = -1;

    /// All of them, in their order.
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

    static std::vector<KeywordSuggestionType> CueCardTypes();

    /// The phrase that heads the box.
    static Phrase RscIDForType(KeywordSuggestionType type);

    /// The terms of a cue card, and those that it has beyond them. The three other types have none.
    static const std::vector<qint32>& TermIDsForType(KeywordSuggestionType type);
    static const std::vector<qint32>& MoreTermIDsForType(KeywordSuggestionType type);

    /// Whether so many pictures have this keyword that it suggests nothing.
    static bool IsExcludedVisualKeyword(QStringView id);

    bool operator==(const KeywordSuggestions&) const = default;
};

} // namespace Velmora

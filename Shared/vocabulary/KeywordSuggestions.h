#pragma once

#include <QtGlobal>

namespace Velmora {

/// Which keyword suggestions the user wants to see, and how.
struct KeywordSuggestions {
    qint32 TypeBank = 0xFFFF;
    qint32 OptionBank = 0xFFFF;

    bool operator==(const KeywordSuggestions&) const = default;
};

} // namespace Velmora

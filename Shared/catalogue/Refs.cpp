/*
 * Gives access to the program's fixed data and converts a place to and from the single number that
 * sales store. The tables here are static variables inside functions, so each is built on the
 * first call, even if several threads make it at once, and then stays at the same address.
 */
#include "catalogue/Refs.h"

namespace Velmora {

namespace {

// Separates the two ranges of stored numbers. The indexes of countries must stay below it, or they
// would be read as states.
constexpr qint16 FirstStateIndex = 1000;

} // namespace

Velmora::Phrases& Refs::Phrases() {
    // Before `::`, the compiler ignores function names, so this means the class and not the
    // function itself.
    return Phrases::Current();
}

const Velmora::Languages& Refs::Languages() {
    static const Velmora::Languages languages;
    return languages;
}

// The rows are no countries of their own, hence the index -1. Several names may share a code.
const Velmora::Countries& Refs::Aliases() {
    static const Velmora::Countries aliases({
        {-1, "UK", {}, {}, "UK"},
        {-1, "UK", {}, {}, "Großbritannien"},
        {-1, "US", {}, {}, "USA"},
        {-1, "UK", {}, {}, "GB"},
        {-1, "UK", {}, {}, "Britain"},
        {-1, "US", {}, {}, "US"},
        {-1, "AE", {}, {}, "UAE"},
        {-1, "CD", {}, {}, "DR Congo"},
        {-1, "CG", {}, {}, "Republic of the Congo"},
        {-1, "CN", {}, {}, "People's Republic of China"},
        {-1, "IE", {}, {}, "Republic of Ireland"},
        {-1, "KR", {}, {}, "Korea"},
        {-1, "KR", {}, {}, "Republic of Korea"},
        {-1, "MM", {}, {}, "Burma"},
        {-1, "NL", {}, {}, "Holland"},
        {-1, "VA", {}, {}, "Vatican"},
    });
    return aliases;
}

const Country* Refs::UnitedStates() {
    static const Country* const unitedStates = Countries().GetForIsoCode("US");
    return unitedStates;
}

// A state takes precedence, and the country is then ignored: the state with index 4 gives 1004,
// which GetCountryAndState turns back into the United States and USStates()[4].
qint16 Refs::GetUnifiedCountryStateIndex(const Country* country, const Country* state) {
    if (state)
        return qint16(FirstStateIndex + state->Index);
    return country ? qint16(country->Index) : qint16(-1);
}

Country::Place Refs::GetCountryAndState(qint16 index) {
    if (index >= FirstStateIndex)
        return {UnitedStates(), USStates()[index - FirstStateIndex]};
    return {Countries()[index], nullptr};
}

} // namespace Velmora

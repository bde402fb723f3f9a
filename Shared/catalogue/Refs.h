#pragma once

#include "catalogue/Country.h"
#include "catalogue/Language.h"
#include "runtime/Phrases.h"

namespace Velmora {

/// What the program knows by itself. Any thread may read it. Its tables never change while it runs; the phrases do when
/// the user chooses another language.
class Refs {
public:
    static Velmora::Phrases& Phrases();

    static const Velmora::Languages& Languages();
    static const Velmora::Countries& Countries();
    static const Velmora::Countries& USStates();

    /// Other names of countries; the ISO code tells which one is meant.
    static const Velmora::Countries& Aliases();

    static const Country* UnitedStates();

    /// A place as sale lines store it: a country's position, 1000 and more for a state, -1 for none.
    static qint16 GetUnifiedCountryStateIndex(const Country* country, const Country* state);
    static Country::Place PlaceForUnifiedIndex(qint16 index);
};

} // namespace Velmora

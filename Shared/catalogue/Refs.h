#pragma once

#include "catalogue/Country.h"
#include "catalogue/Language.h"
#include "runtime/Phrases.h"

namespace Velmora {

/// Data that belongs to the program: its phrases, keyword languages, countries and US states. Any thread may read it.
/// Only the phrases can change during a run, when the user chooses another language.
class Refs {
public:
    static Velmora::Phrases& Phrases();

    static const Velmora::Languages& Languages();
    static const Velmora::Countries& Countries();
    static const Velmora::Countries& USStates();

    /// Other names of countries, for example "Holland". The ISO code of a row tells which country it means.
    static const Velmora::Countries& Aliases();

    static const Country* UnitedStates();

    /// Returns the number by which sales store a place: the index of the country, 1000 plus the index of a US state, or
    /// -1 if the place is unknown.
    static qint16 GetUnifiedCountryStateIndex(const Country* country, const Country* state);
    static Country::Place GetCountryAndState(qint16 index);
};

} // namespace Velmora

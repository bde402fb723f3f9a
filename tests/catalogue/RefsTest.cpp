#include "catalogue/Refs.h"

#include <gtest/gtest.h>

#include <set>

namespace Velmora {

namespace {

const Country* CountryAt(qint32 index) {
    return Refs::Countries()[index];
}

const Country* StateAt(qint32 index) {
    return Refs::USStates()[index];
}

// Positions of some countries. Stored sales contain such positions.
constexpr qint32 Georgia = 78, UnitedKingdom = 220, UnitedStates = 221, LastCountry = 266;
constexpr qint32 StateOfGeorgia = 9;

TEST(Refs, CountriesKeepTheirPositionsAndAreFoundByTheirCodes) {
    const auto& countries = Refs::Countries();
    ASSERT_EQ(countries.Count(), LastCountry + 1);
    ASSERT_EQ(Refs::USStates().Count(), 51);
    EXPECT_EQ(Refs::UnitedStates(), CountryAt(UnitedStates));
    EXPECT_EQ(CountryAt(Georgia)->Name, StateAt(StateOfGeorgia)->Name);
    std::set<QString> codes;
    for (const Country& country : countries.List()) {
        EXPECT_EQ(country.IsoCode.size(), 2);
        codes.insert(country.IsoCode);
        // Records and messages contain these codes, so each must lead back to its country.
        EXPECT_EQ(countries.GetForIsoCode(country.IsoCode), &country);
        EXPECT_EQ(countries.GetForKRTCode(country.KRTCode), &country);
        EXPECT_EQ(countries.GetForQuarrinCode(country.QuarrinCode), &country);
    }
    EXPECT_EQ(codes.size(), size_t(countries.Count())) << "two countries have the same code";
}

TEST(Refs, FindsTheCountryOrStateThatATextNames) {
    const struct {
        QString text;
        Country::Place place;
    } cases[] = {
        {"", {}},
        {"norWAY", {Refs::Countries().GetForName("Norway"), nullptr}},
        {"teXas", {CountryAt(UnitedStates), Refs::USStates().GetForName("Texas")}},
        {"TX", {CountryAt(UnitedStates), Refs::USStates().GetForName("Texas")}},
        {"D.C.", {CountryAt(UnitedStates), StateAt(50)}},
        {"tx", {}},
        {"Georgia", {CountryAt(Georgia), nullptr}},
        {"uk", {CountryAt(UnitedKingdom), nullptr}},
        {"Usa", {CountryAt(UnitedStates), nullptr}},
        {"NO", {}},
        {"Czechia", {Refs::Countries().GetForIsoCode("CZ"), nullptr}},
        {"Bosnia & Herzegovina", {Refs::Countries().GetForIsoCode("BA"), nullptr}},
    };

    for (const auto& [text, place] : cases)
        EXPECT_EQ(Country::ParseCountryAndState(text), place) << text.toStdString();
}

TEST(Refs, SalesStoreCountryAndStateAsOneNumber) {
    EXPECT_EQ(Refs::GetUnifiedCountryStateIndex(nullptr, nullptr), -1);
    EXPECT_EQ(Refs::GetUnifiedCountryStateIndex(CountryAt(5), nullptr), 5);
    EXPECT_EQ(Refs::GetUnifiedCountryStateIndex(CountryAt(5), StateAt(3)), 1003);

    // 1000 is the first state, and 1050 the last one.
    const std::pair<qint16, Country::Place> cases[] = {
        {-1, {}},  {LastCountry, {CountryAt(LastCountry), nullptr}}, {LastCountry + 1, {}},
        {999, {}}, {1003, {CountryAt(UnitedStates), StateAt(3)}},    {1051, {CountryAt(UnitedStates), nullptr}},
    };

    for (const auto& [index, place] : cases)
        EXPECT_EQ(Refs::GetCountryAndState(index), place) << index;
}

TEST(Refs, AnEmptyNameFindsNoCountryOrState) {
    EXPECT_EQ(Refs::USStates().GetForQuarrinCode(""), nullptr);
    EXPECT_EQ(Refs::Countries().GetForQuarrinCode(""), nullptr);
}

TEST(Refs, AnUnknownLanguageIsReplacedByTheDefaultOne) {
    const auto& languages = Refs::Languages();
    ASSERT_EQ(languages.List().size(), 16u);
    EXPECT_EQ(languages[15].Locale, "tr");
    EXPECT_EQ(&languages[-1], &languages.DefaultLanguage());
    EXPECT_EQ(&languages[16], &languages.DefaultLanguage());
    EXPECT_EQ(languages.GetForLocale("ru").Locale, "en");
    for (const Language& language : languages.List())
        EXPECT_NE(language.CultureInfo().language(), QLocale::C) << "Qt doesn't know " << language.Locale.toStdString();
}

} // namespace

} // namespace Velmora

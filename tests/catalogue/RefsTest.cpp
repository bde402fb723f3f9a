/*
 * Checks the fixed tables of countries, US states and keyword languages. Stored sales and
 * vocabulary files contain positions in these tables, so some tests pin the counts and single
 * positions: a row inserted, removed or moved would change what stored numbers mean. The other
 * tests check the ways into the tables, by code, by free text and by the one number that a sale
 * stores for its place.
 */
#include "catalogue/Refs.h"

#include <gtest/gtest.h>

#include <set>

namespace Velmora {

namespace {

const Country* CountryAt(qint32 position) {
    return Refs::Countries()[position];
}

const Country* StateAt(qint32 position) {
    return Refs::USStates()[position];
}

TEST(Refs, CountriesAndStatesKeepTheirPositionsBecauseStoredSalesContainThem) {
    constexpr int CountryCount = 267, StateCount = 51;
    // A wrong count ends the test here, before the positions below are read and their results
    // dereferenced.
    ASSERT_EQ(Refs::Countries().Count(), CountryCount);
    ASSERT_EQ(Refs::USStates().Count(), StateCount);
    EXPECT_EQ(CountryAt(78)->Name, "Georgia");
    EXPECT_EQ(CountryAt(220)->Name, "United Kingdom");
    // This compares addresses, so UnitedStates() must return the entry of this table and not an
    // equal copy.
    EXPECT_EQ(CountryAt(221), Refs::UnitedStates());
    EXPECT_EQ(StateAt(9)->Name, "Georgia");
    EXPECT_EQ(StateAt(50)->Name, "District of Columbia");
}

TEST(Refs, EachCountryIsFoundByItsCodes) {
    // Records and messages contain these codes, so each must lead back to its country.
    const auto& countries = Refs::Countries();
    for (const Country& country : countries.List()) {
        // If two countries shared a code, the lookup could return only one of them, and the check
        // would fail for the other. The loop variable must stay a reference, as the address of a
        // copy would never match.
        EXPECT_EQ(countries.GetForIsoCode(country.IsoCode), &country);
        EXPECT_EQ(countries.GetForKRTCode(country.KRTCode), &country);
        EXPECT_EQ(countries.GetForQuarrinCode(country.QuarrinCode), &country);
    }
}

TEST(Refs, EachCountryHasItsOwnCodeOfTwoLetters) {
    std::set<QString> codes;
    for (const Country& country : Refs::Countries().List()) {
        EXPECT_EQ(country.IsoCode.size(), 2) << country.Name.toStdString();
        // The second value that insert returns is false if the set already contains the code.
        EXPECT_TRUE(codes.insert(country.IsoCode).second)
            << "two countries have the code of " << country.Name.toStdString();
    }
}

TEST(Refs, FindsTheCountryOrUSStateThatATextNames) {
    const struct {
        QString text;
        QString country, state = {};
    } cases[] = {
        {.text = "", .country = ""},
        {.text = "norWAY", .country = "Norway"},
        {.text = "teXas", .country = "United States", .state = "Texas"},
        {.text = "TX", .country = "United States", .state = "Texas"},
        {.text = "D.C.", .country = "United States", .state = "District of Columbia"},
        // The code of a state must be in capital letters.
        {.text = "tx", .country = ""},
        // This is also a state, but the country counts.
        {.text = "Georgia", .country = "Georgia"},
        {.text = "uk", .country = "United Kingdom"},
        {.text = "Usa", .country = "United States"},
        // The code of Norway could also be an English word.
        {.text = "NO", .country = ""},
        {.text = "Czechia", .country = "Czech Republic"},
        {.text = "Bosnia & Herzegovina", .country = "Bosnia and Herzegovina"},
    };

    for (const auto& [text, country, state] : cases) {
        const Country::Place place = Country::ParseCountryAndState(text);
        // A place that wasn't found is null and becomes QString(), which Qt treats as equal to "".
        // So an empty text in the table means that nothing may be found.
        EXPECT_EQ(place.country ? place.country->Name : QString(), country) << text.toStdString();
        EXPECT_EQ(place.state ? place.state->Name : QString(), state) << text.toStdString();
    }
}

TEST(Refs, SalesStoreACountryByItsPositionAndAStateByItsPositionPlus1000) {
    constexpr qint16 NoPlace = -1;
    EXPECT_EQ(Refs::GetUnifiedCountryStateIndex(nullptr, nullptr), NoPlace);
    EXPECT_EQ(Refs::GetUnifiedCountryStateIndex(CountryAt(5), nullptr), 5);
    // The state at position 3 gives 1000 + 3. The number has no room for the country, which
    // follows from the range.
    EXPECT_EQ(Refs::GetUnifiedCountryStateIndex(Refs::UnitedStates(), StateAt(3)), 1003);
}

TEST(Refs, FindsTheCountryAndStateForTheNumberThatASaleStores) {
    // Numbers from 1000 stand for states of the USA, and lower ones for countries.
    const auto* usa = Refs::UnitedStates();

    // The 267 countries take the numbers 0 to 266, and the 51 states take 1000 to 1050. So 267 and
    // 1051 are the first numbers behind each table.
    const struct {
        const char* description;
        qint16 number;
        Country::Place place;
    } cases[] = {
        {.description = "no place", .number = -1, .place = {}},
        {.description = "last country", .number = 266, .place = {CountryAt(266), nullptr}},
        {.description = "after the last country", .number = 267, .place = {}},
        {.description = "before the first state", .number = 999, .place = {}},
        {.description = "a state", .number = 1003, .place = {usa, StateAt(3)}},
        {.description = "after the last state, but still in the USA", .number = 1051, .place = {usa, nullptr}},
    };

    for (const auto& [description, number, place] : cases)
        EXPECT_EQ(Refs::GetCountryAndState(number), place) << description;
}

TEST(Refs, AnEmptyNameFindsNoCountryOrState) {
    // Many rows lack one of their names. An empty text must not find them.
    EXPECT_EQ(Refs::USStates().GetForQuarrinCode(""), nullptr);
    EXPECT_EQ(Refs::Countries().GetForQuarrinCode(""), nullptr);
}

TEST(Refs, KeywordLanguagesKeepTheirPositionsBecauseTheFilesOfTheirVocabulariesContainThem) {
    const auto& languages = Refs::Languages();
    ASSERT_EQ(languages.List().size(), 16u);
    // With 16 languages, 15 is the last position, so a language inserted or removed anywhere
    // before it shows up here.
    EXPECT_EQ(languages[15].Locale, "tr");
}

TEST(Refs, AnUnknownKeywordLanguageIsReplacedByEnglish) {
    const auto& languages = Refs::Languages();
    const auto afterLast = qint32(languages.List().size());
    // The result is a language even for a bad position, so its Locale can be read without a check
    // for null.
    EXPECT_EQ(languages[-1].Locale, "en");
    EXPECT_EQ(languages[afterLast].Locale, "en");
    EXPECT_EQ(languages.GetForLocale("ru").Locale, "en") << "there is no vocabulary in Russian";
}

TEST(Refs, QtKnowsAllKeywordLanguages) {
    // QLocale falls back to the C locale for a name that it doesn't know.
    for (const Language& language : Refs::Languages().List())
        EXPECT_NE(language.CultureInfo().language(), QLocale::C) << language.Locale.toStdString();
}

} // namespace

} // namespace Velmora

/*
 * Holds the fixed list of ethnicities and searches it by the portal's name or by the stored
 * number. A stored number isn't a position in the list: releases keep DbsIdx, while a choice in
 * the form is a row of All(), and GetChoiceIndex leads from the first to the second. All lookups
 * go through the one static list, so the pointers they return stay valid while the program runs
 * and must not be deleted.
 */
#include "submission/Ethnicity.h"

#include "runtime/Env.h"
#include "runtime/Phrase.h"

namespace Velmora {

namespace {

template <typename Test>
const Ethnicity* FindFirst(Test test) {
    // This must be a reference. With a copy, the returned pointer would dangle.
    const auto& all = Ethnicity::All();
    const auto found = std::ranges::find_if(all, test);
    return found == all.end() ? nullptr : &*found;
}

} // namespace

const std::vector<Ethnicity>& Ethnicity::All() {
    // The rows are sorted by their English names, with the two general answers at the end. To add
    // one, insert it at its place and give it an unused DbsIdx. Don't renumber existing rows,
    // because stored releases refer to these numbers. Row 0 has DbsIdx 73, for example, and DbsIdx
    // 0 is in row 1.
    static const std::vector<Ethnicity> all = {
        {73, Phrase::AboriginalAustralian, "aboriginal_australian"},
        {0, Phrase::Afghan, "afghan"},
        {1, Phrase::AfricanAmerican, "african_american"},
        {2, Phrase::AfroCaribbean, "afro_caribbean"},
        {3, Phrase::Albanian, "albanian"},
        {4, Phrase::Arab, "arab"},
        {5, Phrase::Argentinian, "argentinian"},
        {6, Phrase::Armenian, "armenian"},
        {7, Phrase::Azerbaijani, "azerbaijani"},
        {8, Phrase::Bangladeshi, "bangladeshi"},
        {9, Phrase::Black, "black"},
        {10, Phrase::Bolivian, "bolivian"},
        {11, Phrase::Brazilian, "brazilian"},
        {12, Phrase::British, "british"},
        {13, Phrase::Burmese, "burmese"},
        {14, Phrase::Cambodian, "cambodian"},
        {15, Phrase::Caribbean, "caribbean"},
        {16, Phrase::CentralAmerican, "central_american"},
        {17, Phrase::CentralAsian, "central_asian"},
        {18, Phrase::Chilean, "chilean"},
        {19, Phrase::Chinese, "chinese"},
        {20, Phrase::Colombian, "colombian"},
        {21, Phrase::Cuban, "cuban"},
        {22, Phrase::EastAfrican, "east_african"},
        {23, Phrase::EastAsian, "east_asian"},
        {24, Phrase::EasternEuropean, "eastern_european"},
        {25, Phrase::Egyptian, "egyptian"},
        {26, Phrase::Ethiopian, "ethiopian"},
        {27, Phrase::Filipino, "filipino"},
        {28, Phrase::French, "french"},
        {29, Phrase::German, "german"},
        {30, Phrase::Greek, "greek"},
        {31, Phrase::HispanicOrLatinAmerican, "hispanic_or_latin_american"},
        {32, Phrase::Indian, "indian"},
        {33, Phrase::IndigenousSouthAmerican, "indigenous_south_american"},
        {34, Phrase::Indonesian, "indonesian"},
        {35, Phrase::Inuit, "inuit"},
        {36, Phrase::Iranian, "iranian"},
        {37, Phrase::Irish, "irish"},
        {38, Phrase::Italian, "italian"},
        {39, Phrase::Japanese, "japanese"},
        {40, Phrase::Jewish, "jewish"},
        {41, Phrase::Korean, "korean"},
        {42, Phrase::Kurdish, "kurdish"},
        {43, Phrase::Laotian, "laotian"},
        {45, Phrase::Malaysian, "malaysian"},
        {46, Phrase::Maori, "maori"},
        {47, Phrase::Mexican, "mexican"},
        {48, Phrase::MiddleEastern, "middle_eastern"},
        {49, Phrase::MixedHeritage, "mixed_heritage"},
        {50, Phrase::Mongolian, "mongolian"},
        {51, Phrase::Moroccan, "moroccan"},
        {52, Phrase::NativeAmerican, "native_american"},
        {53, Phrase::NativeHawaiian, "native_hawaiian"},
        {54, Phrase::Nepalese, "nepalese"},
        {55, Phrase::NorthAfrican, "north_african"},
        {56, Phrase::NorthernEuropean, "northern_european"},
        {57, Phrase::PacificIslander, "pacific_islander"},
        {58, Phrase::Pakistani, "pakistani"},
        {59, Phrase::Peruvian, "peruvian"},
        {60, Phrase::Polish, "polish"},
        {61, Phrase::Portuguese, "portuguese"},
        {62, Phrase::PuertoRican, "puerto_rican"},
        {63, Phrase::Roma, "roma"},
        {64, Phrase::Russian, "russian"},
        {65, Phrase::Scandinavian, "scandinavian"},
        {66, Phrase::SouthAsian, "south_asian"},
        {67, Phrase::SoutheastAsian, "southeast_asian"},
        {68, Phrase::Spanish, "spanish"},
        {74, Phrase::Thai, "thai"},
        {75, Phrase::Turkish, "turkish"},
        {69, Phrase::Vietnamese, "vietnamese"},
        {70, Phrase::WestAfrican, "west_african"},
        {71, Phrase::White, "white"},
        {72, Phrase::EthnicityOther, "other"},
        {76, Phrase::EthnicityNotStated, "prefer_not_to_say"},
    };
    return all;
}

// The texts are fetched again on each call and not cached. Entry i belongs to All()[i], so a
// position from GetChoiceIndex also fits this list.
QStringList Ethnicity::UINames() {
    QStringList names;
    for (const Ethnicity& ethnicity : All())
        names << Env::rsc(ethnicity.Phrase);
    return names;
}

const Ethnicity* Ethnicity::GetForKRTName(const QString& name) {
    // The comparison is case-sensitive: "thai" is found, but "Thai" isn't.
    return FindFirst([&](const Ethnicity& ethnicity) { return ethnicity.KRTName == name; });
}

// 0 is a real entry, so it can't stand for "no choice". A number that no row has, such as 44,
// gives null.
const Ethnicity* Ethnicity::GetForDbsIdx(qint32 dbsIdx) {
    return FindFirst([&](const Ethnicity& ethnicity) { return ethnicity.DbsIdx == dbsIdx; });
}

int Ethnicity::GetChoiceIndex(qint32 dbsIdx) {
    const Ethnicity* found = GetForDbsIdx(dbsIdx);
    // Both pointers belong to the same vector, so their difference is the row: 73 gives 0, 0 gives
    // 1, and 74 gives 69. The result for an unknown number is -1, because 0 would select the first
    // row.
    return found ? int(found - All().data()) : -1;
}

} // namespace Velmora

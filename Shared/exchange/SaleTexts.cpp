/*
 * Looks up texts from a statement in small tables of names. Collections, product types, sites and
 * regions share ParseEnum, which tries a list of extra spellings before the names of the enum's
 * members. Asset types and months have tables of their own, and territories are searched in Refs.
 * StatementFile reports a text without a result and stores a default value instead, whereas
 * TSV_Sale rejects a date with an unknown month.
 */
#include "exchange/SaleTexts.h"

#include "catalogue/Refs.h"
#include "runtime/Literals.h"

#include <QHash>

namespace Velmora {

namespace {

// The pairs of a braced list only live until the end of the call, so a function may read them but
// must not keep the list.
template <typename E>
using Texts = std::initializer_list<std::pair<QStringView, E>>;

bool EqualsIgnoringCase(QStringView a, QStringView b) {
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

/// Returns the value with this name, and nothing for an unknown name. `otherTexts` contains more names for some values.
/// `empty` is the value for an empty text.
template <typename E>
std::optional<E> ParseEnum(QStringView text, E empty, Texts<E> otherTexts) {
    if (text.isEmpty())
        return empty;
    for (const auto& [otherText, code] : otherTexts)
        if (EqualsIgnoringCase(otherText, text))
            return code;
    // The names of `Unknown` and `empty` don't count as known texts. For example, the text "None"
    // as a collection returns nothing, while an empty text returns SaleCollection::None.
    for (const auto& [code, name] : EnumMembers<E>)
        if (code != E::Unknown && code != empty && EqualsIgnoringCase(name, text))
            return code;
    return {};
}

/// The agency has offices in many countries, and each of them writes the months in its own language. Each line contains
/// the spellings of one month.
constexpr QStringView MonthSpellings[] = {
    u"1 01 Jan JAN jan January JANUARY january Janv Ene Gen",
    u"2 02 Feb FEB feb February FEBRUARY february Fév Févr Fev",
    u"3 03 Mar MAR mar March MARCH march Mär Mars",
    u"4 04 Apr APR apr April APRIL april Avr Avril Abr",
    u"5 05 May MAY may Mai MAI mai Mayo Mag Mei Maio",
    u"6 06 Jun JUN jun June JUNE june Juni Juin Giu",
    u"7 07 Jul JUL jul July JULY july Juli Juil Lug",
    u"8 08 Aug AUG aug August AUGUST august Août Aout Ago Agosto",
    u"9 09 Sep SEP sep September SEPTEMBER september Sept SEPT sept",
    u"10 Oct OCT oct October OCTOBER october Okt OKT okt Ott Out",
    u"11 Nov NOV nov November NOVEMBER november Novembre Noviembre",
    u"12 Dec DEC dec December DECEMBER december Dez DEZ dez Déc Dic Dicembre",
};

} // namespace

std::optional<SaleCollection> SaleTexts::ParseCollection(QStringView text) {
    return ParseEnum(text, SaleCollection::None, {{u"Fern Hill", SaleCollection::Fernhill}});
}

std::optional<SaleProductType> SaleTexts::ParseProductType(QStringView text) {
    return ParseEnum(text, SaleProductType::None, {{u"Subscription Annual", SaleProductType::SubscriptionYearly}});
}

std::optional<SaleSite> SaleTexts::ParseSite(QStringView text) {
    // An empty text returns SaleSite::Unknown, which differs from returning nothing: the caller
    // doesn't report it.
    return ParseEnum(text, SaleSite::Unknown,
                     {{Literals::LumbreDomain, SaleSite::Lumbre}, {Literals::QuarrinDomain, SaleSite::Quarrin}});
}

std::optional<SaleRegion> SaleTexts::ParseRegion(QStringView text) {
    return ParseEnum(text, SaleRegion::Unknown, {});
}

std::optional<AssetType> SaleTexts::ParseAssetType(QStringView text) {
    // This list is complete: the name of any other AssetType returns nothing. The first entry
    // makes a sale with an empty type a photo.
    for (const auto& [known, type] : Texts<AssetType>{{u"", AssetType::Photo},
                                                      {u"Photo", AssetType::Photo},
                                                      {u"Video", AssetType::Video},
                                                      {u"Illustration", AssetType::Illustration}})
        if (EqualsIgnoringCase(known, text))
            return type;
    return {};
}

std::optional<qint16> SaleTexts::ParseTerritory(QStringView text) {
    const QString name = text.toString();
    // States are searched first, so a state wins if a country has the same name. Only this search
    // uses the lowered name.
    const Country* state = name.isEmpty() ? nullptr : Refs::USStates().GetForQuarrinCode(name.toLower());
    const Country* country = state ? Refs::UnitedStates() : Refs::Countries().GetForQuarrinCode(name);
    // An empty name may continue without a country, since it is valid.
    if (!country && !name.isEmpty())
        return {};
    return Refs::GetUnifiedCountryStateIndex(country, state);
}

std::optional<int> SaleTexts::ParseMonth(QStringView text) {
    // Built once, on the first call. The keys refer to the literals in MonthSpellings, which live
    // as long as the program.
    static const auto byText = [] {
        QHash<QStringView, int> months;
        for (int month = 1; const QStringView spellings : MonthSpellings) {
            // A double space in a line would add an empty spelling, and an empty text would then
            // be a month.
            for (const QStringView spelling : spellings.split(u' '))
                months.insert(spelling, month);
            // The position of a line determines its month: "Okt" is in the tenth line, so it
            // returns 10.
            ++month;
        }
        return months;
    }();
    const auto found = byText.constFind(text);
    return found == byText.cend() ? std::optional<int>() : *found;
}

} // namespace Velmora

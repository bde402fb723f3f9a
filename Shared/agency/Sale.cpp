/*
 * Answers questions about one sale by joining its stored fields with its statement and its asset.
 * Both are looked up in the global collections on each call and may be null; then a field of the
 * sale or an empty value takes their place. PassesFilter builds on these functions: it checks the
 * hidden types first and then the search words, and it caches matches under two kinds of keys that
 * many sales share. The static functions at the end turn enum values into texts for the user.
 */
#include "agency/Sale.h"

#include "agency/Sales.h"
#include "agency/SitePages.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "catalogue/FilterData.h"
#include "catalogue/Refs.h"
#include "media/Img.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Options.h"

namespace Velmora {

const QString Sale::DACSMasterID = QStringLiteral("DACS");

// The statement

std::shared_ptr<Statement> Sale::Statement() const {
    return Dbs::Statements()[Data().StatementID];
}

StatementType Sale::StatementType() const {
    const auto statement = Statement();
    return statement ? statement->Type() : StatementType::Regular;
}

QString Sale::TypeStr() const {
    const auto statement = Statement();
    return statement ? statement->TypeStr() : TypeAsStr(Data().Type);
}

// Returns a default DateTime if the statement was deleted, so the result alone doesn't say that
// the month is missing.
DateTime Sale::RoyaltyMonth() const {
    const auto statement = Statement();
    return statement ? statement->Data().Period : DateTime();
}

QString Sale::RoyaltyMonthStr() const {
    const auto statement = Statement();
    return statement ? statement->PeriodStr() : QString();
}

QString Sale::ContractID() const {
    const auto statement = Statement();
    return statement ? statement->Data().ContractID : QString();
}

// The asset

std::shared_ptr<Asset> Sale::Asset() const {
    // Calls AssetMasterID() instead of reading the field, so all DACS payments look for the common
    // ID and not for the one in their statement.
    return Dbs::Assets().GetForMasterID(AssetMasterID());
}

AssetType Sale::ResolvedAssetType() const {
    const auto asset = Asset();
    return asset ? asset->Type() : Data().AssetType;
}

QString Sale::AssetTypeStr() const {
    return Asset::TypeAsStr(ResolvedAssetType());
}

std::optional<DateTime> Sale::UploadDate() const {
    const auto asset = Asset();
    return asset ? asset->UploadedAt() : std::nullopt;
}

QString Sale::LargeThumbFilePath() const {
    const auto asset = Asset();
    return asset ? Img::GetFilePathForImage(ImgSize::Large, asset->ID(), ImgType::jpg) : QString();
}

QString Sale::PublicThumbURL() const {
    return SitePages::GetThumbnailURLForMasterID(AssetMasterID());
}

// Amounts

QString Sale::GrossRoyaltyStr() const {
    return Util::As5DecimalString(Data().GrossRoyalty.ToDecimal());
}

QString Sale::LicenseFeeStr() const {
    return Util::As5DecimalString(Data().LicenseFee.ToDecimal());
}

QString Sale::RoyaltyRateStr() const {
    return Util::AsPercentString(RoyaltyRate());
}

// Money counts hundred-thousandths, so dividing by 10 gives hundredths of a percent: 0.15 becomes
// 15,000 units and is stored as 1,500. Further digits are cut off. The largest rate that fits is
// 65,535, or 655.35 %.
quint16 Sale::ToStoredRoyaltyRate(const Decimal& rate) {
    constexpr qint64 MaxStored = std::numeric_limits<quint16>::max();
    const qint64 units = Money(rate).Units() / 10;
    if (units < 0 || units > MaxStored)
        VL::ReportAppEvent(AppEvent::UnknownSaleText, nullptr, "Royalty rate " + rate.ToString());
    // The value must be limited before the cast, which would otherwise wrap around: 70,000 would
    // become 4,464.
    return quint16(std::clamp<qint64>(units, 0, MaxStored));
}

// The place

Country::Place Sale::Place() const {
    return Refs::GetCountryAndState(Data().Territory);
}

void Sale::SetPlace(const Country* country, const Country* state) {
    Change([&](SaleFields& f) { f.Territory = Refs::GetUnifiedCountryStateIndex(country, state); });
}

QString Sale::CountryStr() const {
    const Country* country = Place().country;
    return country ? country->Name : QString();
}

QString Sale::USStateStr() const {
    const Country* state = Place().state;
    return state ? state->Name : QString();
}

QString Sale::Territory() const {
    const QString state = USStateStr();
    return state.isEmpty() ? CountryStr() : state;
}

// The list

/// True if the user has hidden none of the types that these flags stand for. Then the sale list contains all types, and
/// the caller needn't look up the type of each sale, which would be slow for a million sales.
static bool HasAllFlags(FlagBank bank, qint32 flags) {
    // Compares with all the flags instead of testing for non-zero, because a single hidden type
    // must give false: 0x2 & 0x3 is 0x2, not 0x3.
    return (Dbs::Options().Data().Flags[size_t(bank)] & flags) == flags;
}

bool Sale::AllowShowTypeInList() const {
    // 0x1 stands for regular statements and 0x2 for all others. The statement is looked up only if
    // one of the two is hidden. A sale without a statement counts as regular.
    return HasAllFlags(FlagBank::SaleListType, 0x3)
           || Dbs::Options().IsFlagSet(FlagBank::SaleListType, StatementType() == StatementType::Regular ? 0x1 : 0x2);
}

bool Sale::AllowShowAssetTypeInList() const {
    // 0x1F combines the five flags tested below. A flag for a further type must be added here too,
    // or hiding only that type would have no effect.
    if (HasAllFlags(FlagBank::SaleListAssetType, 0x1F))
        return true;
    const auto isShown = [](qint32 flag) { return Dbs::Options().IsFlagSet(FlagBank::SaleListAssetType, flag); };
    switch (ResolvedAssetType()) {
    case AssetType::Photo:
        return isShown(0x1);
    case AssetType::Illustration:
        return isShown(0x2);
    case AssetType::Video:
        return isShown(0x4);
    case AssetType::EditorialPhoto:
        return isShown(0x8);
    case AssetType::EditorialVideo:
        return isShown(0x10);
    // This type has no flag, so the user's choice of asset types can't hide such a sale unless its
    // asset is found and has another type.
    case AssetType::None:
        break;
    }
    return true;
}

// PassesFilter searches the texts of a statement only once for all its sales, and caches the result under this key. The
// key is the address of the statement.
quint64 Sale::GetStatementKeyForCachedSearches() const {
    const auto statement = Statement();
    // Without a statement, TypeStr depends only on the sale's type and RoyaltyMonthStr is empty,
    // so the type is enough as a key.
    return statement ? quint64(statement.get()) : quint64(Data().Type);
}

// PassesFilter searches the names of a sale's collection, product type, region, site and territory. Sales with the same
// combination of these share one result, which is cached under this key. The key is larger than any address, so it
// never equals the key of a statement.
quint64 Sale::GetProductAndRegionKeyForCachedSearches() const {
    // The leading 1 ends up in bit 48, above the four codes and the territory. For the codes 2, 3,
    // 1 and 4 and territory 5, the key is 0x1020301040005.
    quint64 key = 1;
    for (const quint8 code :
         {quint8(Data().Collection), quint8(Data().ProductType), quint8(Data().Region), quint8(Data().Site)})
        key = key << 8 | code;
    // Without the cast to quint16, an unknown territory of -1 would be extended to 64 one bits and
    // wipe out the codes. With it, only the low 16 bits are set.
    return key << 16 | quint16(Data().Territory);
}

bool Sale::PassesFilter(const FilterData& filter) const {
    // If the user searches for "income", the list shows only sales with a royalty.
    static const QString royaltyWord = QStringLiteral("income");
    if (!AllowShowTypeInList() || !AllowShowAssetTypeInList())
        return false;
    bool needsRoyalty = false;
    const bool found = filter.FindsAllWords([&](const QString& word) {
        // Looks for the typed word inside "income", not the other way round, so StringContains
        // decides whether a part such as "inc" counts too.
        const bool asksForRoyalty = filter.StringContains(royaltyWord, word);
        // Remembers the request across all words. Such a word counts as found for every sale here,
        // and the royalty itself is tested after the search.
        needsRoyalty |= asksForRoyalty;
        const auto contains = [&](const QString& text) { return filter.StringContains(text, word); };
        // A cached function may use only texts that its key determines. A text that differs
        // between sales with the same key, such as the invoice number, would pass one sale's
        // result on to the others, so these texts are searched last and without the cache.
        return asksForRoyalty
               || filter.GetOrComputeMatch(word, GetStatementKeyForCachedSearches(),
                                           [&] { return contains(TypeStr()) || contains(RoyaltyMonthStr()); })
               || filter.GetOrComputeMatch(word, GetProductAndRegionKeyForCachedSearches(),
                                           [&] {
                                               return contains(CollectionStr()) || contains(ProductTypeStr())
                                                      || contains(RegionStr()) || contains(Territory())
                                                      || contains(SiteStr());
                                           })
               || contains(AssetMasterID()) || contains(Data().InvoiceNumber) || contains(RightsUsage());
    });
    // Only a royalty of exactly zero fails the "income" search. A negative one passes.
    return found && !(needsRoyalty && Data().GrossRoyalty.IsZero());
}

void Sale::Delete() {
    // This object may be an edited copy, so the stored record is looked up by ID. If there is
    // none, nothing happens. The local pointer keeps the record alive until Remove has sent its
    // notification.
    if (const auto stored = Dbs::Sales()[ID()])
        Dbs::Sales().Remove(stored);
}

// Texts

template <typename E>
static QString GetDisplayName(E value) {
    // Must come before the check below, which treats Unknown as a known value and would return its
    // name from the enum table instead of the phrase.
    if (value == E::Unknown)
        return Env::rsc(Phrase::Unknown);
    // CastOrDefault turns a number that isn't in the enum into Unknown, which then differs from
    // the value. Such a number gets the UnknownCode text.
    const bool isKnown = Enum<E>::CastOrDefault(qint64(value), E::Unknown) == value;
    return (isKnown ? Enum<E>::GetName(value) : Literals::UnknownCode).toString();
}

QString Sale::TypeAsStr(SaleType type) {
    return type == SaleType::Regular ? Env::rsc(Phrase::Regular) : Literals::UnknownCode.toString();
}

QString Sale::CollectionAsStr(SaleCollection collection) {
    return GetDisplayName(collection);
}

QString Sale::RegionAsStr(SaleRegion region) {
    // These two regions have phrases of their own. Other values take the common path, which also
    // handles Unknown and invalid numbers.
    return region == SaleRegion::US      ? Env::rsc(Phrase::SaleRegionUS)
           : region == SaleRegion::NonUS ? Env::rsc(Phrase::OtherCountries)
                                         : GetDisplayName(region);
}

QString Sale::ProductTypeAsStr(SaleProductType type) {
    return GetDisplayName(type);
}

QString Sale::SiteAsStr(SaleSite site) {
    return GetDisplayName(site);
}

} // namespace Velmora

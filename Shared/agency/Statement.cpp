/*
 * Stores royalty statements, turns their fields into text for lists and filters, and finds or
 * deletes them in their collection. PersistData and UnpersistData form a pair that must handle the
 * fields in the same order, and both use FileAmounts for most of the amounts. Deleting a single
 * statement goes through Statements::Delete, which removes records first, then their sales, then
 * saves, and deletes files last.
 */
#include "agency/Statement.h"

#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/FilterData.h"
#include "media/Img.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <QFileInfo>

namespace Velmora {

namespace {

using Fields = StatementFields;

/// The amounts, in the order in which the record stores them after the currency.
constexpr Decimal Fields::* FileAmounts[] = {
    &Fields::CarryForwardNegativeEarnings,
    &Fields::CarryForwardNegativePrevious,
    &Fields::ContributorsPercentage,
    &Fields::ExchangeRate,
    &Fields::NewAdvance,
    &Fields::OpeningBalance,
    &Fields::US_ContributorsShare,
    &Fields::US_Deductions,
    &Fields::US_Gross,
    &Fields::US_MinimumNotMetCarriedForward,
    &Fields::US_Net,
    &Fields::US_NetPayment,
    &Fields::US_NetPaymentInCurrency,
    &Fields::US_PaymentCarriedForward,
    &Fields::US_EstimatedTaxOnAmount,
    &Fields::US_EstimatedTaxOnAmountInCurrency,
    &Fields::NonUS_ContributorsShare,
    &Fields::NonUS_Deductions,
    &Fields::NonUS_Gross,
    &Fields::NonUS_MinimumNotMetCarriedForward,
    &Fields::NonUS_NetEarnings,
    &Fields::NonUS_Net,
    &Fields::NonUS_NetPaymentInCurrency,
    &Fields::NonUS_PaymentCarriedForward,
    &Fields::NonUS_EstimatedTaxOnAmount,
    &Fields::NonUS_EstimatedTaxOnAmountInCurrency,
    &Fields::Totals_ClosingBalance,
    &Fields::Totals_Deductions,
    &Fields::Totals_Gross,
    &Fields::Totals_MinimumNotMetCarriedForward,
    &Fields::Totals_NetEarnings,
    &Fields::Totals_NetPayment,
    &Fields::Totals_PaymentCarriedForward,
    &Fields::Totals_EstimatedTaxOnAmount,
    &Fields::Totals_EstimatedTaxOnAmountInCurrency,
};

// Returns a view into the caller's text, so that text must outlive the result. "00120" gives
// "120", and an ID of zeros only gives an empty view, which equals that of an empty ID.
QStringView StripLeadingZeros(QStringView id) {
    while (id.startsWith(u'0'))
        id = id.sliced(1);
    return id;
}

} // namespace

// Strips both IDs, so it doesn't matter which side has lost its zeros: "00120" matches "120" in
// both directions. The period must be equal as a whole, so pass the first day of the month, as
// stored in Period.
bool StatementFields::Matches(QStringView contractID, const DateTime& period, StatementType type) const {
    return Period == period && Type == type && StripLeadingZeros(ContractID) == StripLeadingZeros(contractID);
}

// The record has no field names, only values one after the other. A field that is added, removed
// or moved here needs the same change in UnpersistData, with a version check there if older files
// must stay readable.
void StatementFields::PersistData(BinaryWriter& to) const {
    to.WriteGuid(ID);
    to.WriteByte(ParseVersion);
    to.WriteEnum(Type);
    to.WriteEnum(Status);
    to.WriteDateTime(Period);
    for (const QString* text : {&ContactID, &ContractID, &ContractName})
        to.WriteString(*text);
    to.WriteInt32(ItemCount);
    to.WriteString(FileOrigPath);
    to.WriteDateTime(AddedAt);
    to.WriteNullableDateTime(UpdatedAt);
    to.WriteBytes(FileHash);
    to.WriteDateTime(RoyaltyPayDate);
    to.WriteDecimal(ContributorsNetPayment);
    to.WriteInt32(Currency);
    // The order of FileAmounts is part of the file format. As all entries are decimals, swapping
    // two of them would load old amounts into the wrong fields without any error.
    for (const auto amount : FileAmounts)
        to.WriteDecimal(this->*amount);
    to.WriteDecimal(Actual_GrossRoyalty);
    to.WriteDecimal(Actual_LicenseFee);
}

bool StatementFields::UnpersistData(BinaryReader& from) {
    ID = from.ReadGuid();
    ParseVersion = from.ReadByte();
    Type = Enum<StatementType>::CastOrDefault(from.ReadInt32(), StatementType::Regular);
    // An unknown number becomes New, so such a statement fails the check at the end and isn't
    // kept.
    Status = Enum<StatementStatus>::CastOrDefault(from.ReadInt32(), StatementStatus::New);
    Period = from.ReadDateTime();
    for (QString* text : {&ContactID, &ContractID, &ContractName})
        *text = from.ReadSharedString();
    ItemCount = from.ReadInt32();
    FileOrigPath = from.ReadString();
    AddedAt = from.ReadDateTime();
    UpdatedAt = from.ReadNullableDateTime();
    FileHash = from.ReadBytes();
    RoyaltyPayDate = from.ReadDateTime();
    ContributorsNetPayment = from.ReadDecimal();
    Currency = from.ReadInt32();
    for (const auto amount : FileAmounts)
        this->*amount = from.ReadDecimal();
    // Records of earlier minor versions end before these two sums. Reading them anyway would
    // consume data that belongs to whatever follows. The sums then keep their initial value until
    // they are calculated from the sales again.
    if (from.MinorVersion() >= 27) {
        Actual_GrossRoyalty = from.ReadDecimal();
        Actual_LicenseFee = from.ReadDecimal();
    }
    // A statement with another status was never imported completely. Returning false removes it from the catalogue.
    return Status == StatementStatus::Imported;
}

QString Statement::PeriodStr() const {
    // Pads the month to two digits, so July 2021 gives "2021-07" and the texts sort by time.
    return QStringLiteral("%1-%2").arg(Data().Period.Year()).arg(Data().Period.Month(), 2, 10, QLatin1Char('0'));
}

QString Statement::FileOrigName() const {
    return QFileInfo(Data().FileOrigPath).fileName();
}

QString Statement::ContractAndPeriod() const {
    return Data().ContractID + Literals::PeriodSeparator.toString() + PeriodStr();
}

QString Statement::AmountStr(Decimal StatementFields::* amount) const {
    const bool isRate = amount == &Fields::ContributorsPercentage || amount == &Fields::ExchangeRate;
    const Decimal& value = Data().*amount;
    return isRate ? Util::As2DecimalString(value) : Util::As5DecimalString(value);
}

bool Statement::AllowShowTypeInList() const {
    // Bit 0x1 of the flags stands for regular statements, and bit 0x2 for all other types.
    return Dbs::Options().IsFlagSet(FlagBank::StatementListType, Type() == StatementType::Regular ? 0x1 : 0x2);
}

bool Statement::PassesFilter(const FilterData& filter) const {
    // A hidden type fails whatever the filter says. Each word is checked against the status and
    // the type separately, so one word may match the status and another the type.
    return AllowShowTypeInList() && filter.FindsAllWords([&](const QString& word) {
        return filter.StringContains(StatusStr(), word) || filter.StringContains(TypeStr(), word);
    });
}

Task<> Statement::Delete() const {
    // The ID is copied into the set, so the task doesn't depend on this record, which the
    // collection removes while the task runs.
    return Dbs::Statements().Delete({ID()});
}

QString Statement::TypeAsStr(StatementType type) {
    // The name of Connect comes from the enum's table and not from the phrases, so it isn't
    // translated.
    return type == StatementType::Regular   ? Env::rsc(Phrase::Regular)
           : type == StatementType::Connect ? Enum<StatementType>::GetName(type).toString()
                                            : Literals::UnknownCode.toString();
}

QString Statement::StatusAsStr(StatementStatus status) {
    return status == StatementStatus::New        ? Env::rsc(Phrase::StatementNew)
           : status == StatementStatus::Imported ? Env::rsc(Phrase::Imported)
                                                 : Literals::UnknownCode.toString();
}

// The collection

Statements::Item Statements::GetForPeriod(const QString& contractID, const DateTime& period, StatementType type) const {
    // Searches from the beginning and stops at the first match, so if several statements match,
    // the collection's order decides.
    const auto found = std::find_if(
        begin(), end(), [&](const Item& statement) { return statement->Data().Matches(contractID, period, type); });
    return found == end() ? Item() : *found;
}

// Takes the set by value because the coroutine still needs it after each co_await, when a caller's
// set may be gone.
Task<> Statements::Delete(QSet<QUuid> ids) {
    for (const QUuid& id : ids)
        if (const Item statement = (*this)[id])
            Remove(statement);
    // Store the new number of statements before removing the sales, which takes some time. If the program ends
    // meanwhile, its next start finds sales without a statement. With the old number, it could report them as damage
    // (see Sales::RemoveSalesWithoutStatementAndViceVersa).
    Dbs::Admin().Change([this](AdminFields& f) { f.StatementCount = qint32(Count()); });
    // Passes all IDs, even those for which no statement was found above, so sales left over from a
    // missing statement are removed, too.
    co_await Dbs::Sales().RemoveForStatements(ids);
    // Delete the program's copies of the statement files only after the catalogue is saved. If saving fails, the next
    // start loads these statements again, and their files must still exist.
    if (co_await Dbs::SaveAsync())
        for (const QUuid& id : ids)
            Img::DeleteAll(id, ImgType::dat);
}

} // namespace Velmora

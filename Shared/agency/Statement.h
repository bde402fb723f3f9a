#pragma once

#include "runtime/Enum.h"
#include "store/PersistableRootCollection.h"

namespace Velmora {

class FilterData;

enum class StatementType {
    Regular = 0,
    /// The sales of such a statement are called Connect transactions. They bring royalties, but don't count as
    /// downloads.
    Connect = 1,
};

template <>
inline constexpr auto EnumMembers<StatementType> = EnumTable<StatementType>({
    {StatementType::Regular, u"Regular"},
    {StatementType::Connect, u"Connect"},
});

enum class StatementStatus { New = 0, Imported = 10 };

template <>
inline constexpr auto EnumMembers<StatementStatus> = EnumTable<StatementStatus>({
    {StatementStatus::New, u"New"},
    {StatementStatus::Imported, u"Imported"},
});

struct StatementFields : PersistableObject {
    QUuid ID = QUuid::createUuid();
    /// The version of the import code that has read the statement's file.
    quint8 ParseVersion = 3;
    StatementType Type = StatementType::Regular;
    StatementStatus Status = StatementStatus::New;
    /// The first day of the royalty month.
    DateTime Period = {};
    QString ContactID = {};
    QString ContractID = {};
    QString ContractName = {};
    qint32 ItemCount = 0;
    QString FileOrigPath = {};
    DateTime AddedAt = DateTime::Now();
    /// When this statement replaced an earlier import of the same month. Empty if it was the first import.
    std::optional<DateTime> UpdatedAt = {};
    QByteArray FileHash = {};
    DateTime RoyaltyPayDate = {};
    qint32 Currency = 0;

    // The amounts in the statement's file. Many of them exist for the US, for all other countries (NonUS) and as a
    // total.
    Decimal ContributorsNetPayment = {}, CarryForwardNegativeEarnings = {}, CarryForwardNegativePrevious = {},
            ContributorsPercentage = {}, ExchangeRate = {}, NewAdvance = {}, OpeningBalance = {};
    Decimal US_ContributorsShare = {}, US_Deductions = {}, US_Gross = {}, US_MinimumNotMetCarriedForward = {},
            US_Net = {}, US_NetPayment = {}, US_NetPaymentInCurrency = {}, US_PaymentCarriedForward = {},
            US_EstimatedTaxOnAmount = {}, US_EstimatedTaxOnAmountInCurrency = {};
    Decimal NonUS_ContributorsShare = {}, NonUS_Deductions = {}, NonUS_Gross = {},
            NonUS_MinimumNotMetCarriedForward = {}, NonUS_NetEarnings = {}, NonUS_Net = {},
            NonUS_NetPaymentInCurrency = {}, NonUS_PaymentCarriedForward = {}, NonUS_EstimatedTaxOnAmount = {},
            NonUS_EstimatedTaxOnAmountInCurrency = {};
    Decimal Totals_ClosingBalance = {}, Totals_Deductions = {}, Totals_Gross = {},
            Totals_MinimumNotMetCarriedForward = {}, Totals_NetEarnings = {}, Totals_NetPayment = {},
            Totals_PaymentCarriedForward = {}, Totals_EstimatedTaxOnAmount = {},
            Totals_EstimatedTaxOnAmountInCurrency = {};

    /// The sums of the statement's sales, calculated from the sales in the catalogue.
    Decimal Actual_GrossRoyalty = {}, Actual_LicenseFee = {};

    /// True if this is the statement of that contract, month and type. Leading zeros of the contract's ID don't count,
    /// because spreadsheets remove them from the file.
    bool Matches(QStringView contractID, const DateTime& period, StatementType type) const;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const StatementFields&) const = default;
};

/// A royalty statement of the agency: what one contract earned in one month.
class Statement : public Record<StatementFields> {
public:
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    StatementType Type() const { return Data().Type; }

    QString TypeStr() const { return TypeAsStr(Data().Type); }

    QString StatusStr() const { return StatusAsStr(Data().Status); }

    /// Returns the royalty month, such as "2021-07".
    QString PeriodStr() const;

    /// Returns the name of the imported file, without its folder.
    QString FileOrigName() const;
    QString ContractAndPeriod() const;

    /// Returns one of the amounts as text: `statement.AmountStr(&StatementFields::US_Gross)`.
    QString AmountStr(Decimal StatementFields::* amount) const;

    bool AllowShowTypeInList() const;
    bool PassesFilter(const FilterData& filter) const;

    /// Deletes the statement, its sales, and the program's copy of its file.
    Task<> Delete() const;

    static QString TypeAsStr(StatementType type);
    static QString StatusAsStr(StatementStatus status);
};

} // namespace Velmora

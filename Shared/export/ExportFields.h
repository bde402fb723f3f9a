#pragma once

#include "catalogue/AssetEnums.h"
#include "grids/Columns.h"

namespace Velmora {

class Activity;

enum class ExportQuoting {
    /// As it is. Quotes come only where it would break the line.
    Plain,
    /// What people wrote: always in quotes.
    Quoted,
};

/// Who gets a field.
class ExportAccess {
public:
    constexpr ExportAccess() = default;

    /// Accounts whose portal shows that field for some kind of asset.
    constexpr ExportAccess(FieldDef field) : rule_(Rule::FieldShown), field_(field) {}

    /// Accounts of the second brand's site.
    static constexpr ExportAccess Lumbre() { return ExportAccess(Rule::Lumbre); }

    /// Accounts of the agency's own site.
    static constexpr ExportAccess Quarrin() { return ExportAccess(Rule::Quarrin); }

    /// Accounts that took over a catalogue of the older layout.
    static constexpr ExportAccess V2Imported() { return ExportAccess(Rule::V2Imported); }

    bool IsAllowed() const;

private:
    enum class Rule { Always, Lumbre, Quarrin, FieldShown, V2Imported };

    explicit constexpr ExportAccess(Rule rule) : rule_(rule) {}

    Rule rule_ = Rule::Always;
    FieldDef field_ = FieldDef::None;
};

/// The group of fields that are in every file of their kind.
inline constexpr int AlwaysIncluded = -1;

/// One value of a record in exported text.
template <typename T>
struct ExportField {
    /// The bit of the group that the user chooses it with (see Export::WantedGroups), or AlwaysIncluded.
    int Group;
    /// The list column whose place it takes in copied text.
    ColumnID Column;
    QStringView Header;
    ExportQuoting Quoting = ExportQuoting::Plain;
    /// Not needed where it is what the column shows.
    ShownValue (*Value)(const T& record) = nullptr;
    ExportAccess Access = {};
};

/// All fields of one kind of record: `ExportFields<Asset>::All()`.
template <typename T>
class ExportFields {
public:
    /// In the order of a file's columns. Each kind of record has its own table.
    static const std::vector<ExportField<T>>& All();

private:
    using Table = std::vector<ExportField<T>>;

    static Table MergeTables(const std::vector<Table>& tables) {
        Table all;
        for (const Table& table : tables)
            all.insert(all.end(), table.begin(), table.end());
        for (ExportField<T>& field : all)
            if (!field.Value)
                field.Value = Columns<T>::Find(field.Column)->Value;
        return all;
    }
};

#define VELMORA_EXPORT_FIELDS(T)                                                                                       \
    template <>                                                                                                        \
    const std::vector<ExportField<T>>& ExportFields<T>::All()
VELMORA_EXPORT_FIELDS(Activity);
VELMORA_EXPORT_FIELDS(Asset);
VELMORA_EXPORT_FIELDS(Batch);
VELMORA_EXPORT_FIELDS(Board);
VELMORA_EXPORT_FIELDS(HistoryItem);
VELMORA_EXPORT_FIELDS(Release);
VELMORA_EXPORT_FIELDS(Review);
VELMORA_EXPORT_FIELDS(Sale);
VELMORA_EXPORT_FIELDS(Statement);
VELMORA_EXPORT_FIELDS(Term);
#undef VELMORA_EXPORT_FIELDS

// Readers for the tables, beside those of the columns.

template <auto Member, typename T>
ShownValue ShowYesNo(const T& record) {
    return ReadMember<Member>(record) ? QStringLiteral("true") : QStringLiteral("false");
}

/// What sales are divided by, which assets, batches, terms and boards have alike. `royalty` is the column of all
/// royalties, behind which those columns stand.
template <typename T>
std::vector<ExportField<T>> MakeSaleBreakdownFields(int group, ColumnID royaltyColumn) {
    static constexpr std::pair<int, QStringView> Headers[] = {
        {4, u"DownloadsUS"},           {5, u"DownloadsNonUS"},
        {6, u"DownloadsPremium"},      {7, u"DownloadsSubscription"},
        {8, u"DownloadsCredits"},      {9, u"DownloadsLumbre"},
        {10, u"DownloadsQuarrin"},     {11, u"DownloadsVornhall"},
        {12, u"DownloadsOstrova"},     {13, u"DownloadsPartnerPortal"},
        {3, u"ConnectTransactions"},   {15, u"RoyaltyUS"},
        {16, u"RoyaltyNonUS"},         {17, u"RoyaltyPremium"},
        {18, u"RoyaltySubscription"},  {19, u"RoyaltyCredits"},
        {20, u"RoyaltyLumbre"},        {21, u"RoyaltyQuarrin"},
        {22, u"RoyaltyVornhall"},      {23, u"RoyaltyOstrova"},
        {24, u"RoyaltyPartnerPortal"}, {14, u"RoyaltyConnect"},
    };
    std::vector<ExportField<T>> fields;
    for (const auto& [offset, header] : Headers)
        fields.push_back({group, ColumnID(int(royaltyColumn) + offset), header});
    return fields;
}

} // namespace Velmora

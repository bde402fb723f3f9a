#pragma once

#include "catalogue/AssetEnums.h"
#include "grids/Columns.h"

namespace Velmora {

class Activity;

enum class ExportQuoting {
    /// Puts the text in quotes only if necessary: if it contains a quote, a line break or the character that separates
    /// values, or if a spreadsheet could run it as a formula.
    Plain,
    /// Always puts the text in quotes. Used for texts that people have written.
    Quoted,
};

/// Decides which accounts can export a field.
class ExportAccess {
public:
    constexpr ExportAccess() = default;

    /// Allows the field if the portal shows it for at least one type of asset.
    constexpr ExportAccess(FieldDef field) : rule_(Rule::FieldShown), field_(field) {}

    /// Allows the field for accounts of Lumbre, the site of the agency's second brand.
    static constexpr ExportAccess Lumbre() { return ExportAccess(Rule::Lumbre); }

    /// Allows the field for accounts of Quarrin, the agency's main site.
    static constexpr ExportAccess Quarrin() { return ExportAccess(Rule::Quarrin); }

    /// Allows the field for accounts with data from the program's older version.
    static constexpr ExportAccess V2Imported() { return ExportAccess(Rule::V2Imported); }

    bool IsAllowed() const;

private:
    enum class Rule { Always, Lumbre, Quarrin, FieldShown, V2Imported };

    explicit constexpr ExportAccess(Rule rule) : rule_(rule) {}

    Rule rule_ = Rule::Always;
    FieldDef field_ = FieldDef::None;
};

/// The group number of fields that are always exported, whatever the user has chosen.
inline constexpr int AlwaysIncluded = -1;

/// A field of a record that can be exported.
template <typename T>
struct ExportField {
    /// The number of the field's group, or AlwaysIncluded. The user chooses which groups to export.
    /// Export::WantedGroups has a bit for each group.
    int Group;
    /// The column that shows this field in a list. When the user copies records from the list, the copied text contains
    /// the fields of all shown columns.
    ColumnID Column;
    QStringView Header;
    ExportQuoting Quoting = ExportQuoting::Plain;
    /// Returns the exported value. If you leave this function out, ExportFields::All fills it in, and the file contains
    /// the value that the column shows.
    ShownValue (*Value)(const T& record) = nullptr;
    ExportAccess Access = {};
};

/// All fields of one kind of record: `ExportFields<Asset>::All()`.
template <typename T>
class ExportFields {
public:
    /// Returns the fields in the order of a file's columns.
    static const std::vector<ExportField<T>>& All();

private:
    using FieldList = std::vector<ExportField<T>>;

    static FieldList JoinFieldLists(const std::vector<FieldList>& tables) {
        FieldList all;
        for (const FieldList& table : tables)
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

// Functions for defining exported fields, used for example in AssetExportFields.cpp. Columns.h has more of them.

template <auto Member, typename T>
ShownValue ShowYesNo(const T& record) {
    return ReadMember<Member>(record) ? QStringLiteral("true") : QStringLiteral("false");
}

/// Creates the fields that divide downloads and royalties by region, kind of sale and site. Assets, batches, terms and
/// boards all have these fields. `royaltyColumn` is the ID of the column with all royalties. Each number in `Headers`
/// is added to this ID. The sum is the ID of the column that shows the field.
template <typename T>
std::vector<ExportField<T>> MakeDownloadAndRoyaltyFields(int group, ColumnID royaltyColumn) {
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

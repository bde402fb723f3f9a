/*
 * Provides the columns, the context menu and the commands for lists of sales. GoToBatch looks at
 * the sold assets, and CommandAllow and CommandExec search them with the same function, so both
 * come to the same result for the same sales. Copy and Export pass the caller's shared list on to
 * ListCommands. Sales can't be deleted, so the command Delete ends in an alert.
 */
#include "grids/SaleGrid.h"

#include "agency/Sale.h"
#include "catalogue/Asset.h"
#include "grids/ListCommands.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

using Selection = SaleGrid::Selection;

ColumnMenu SaleGrid::PossibleColumns() {
    using enum ColumnID;
    static constexpr auto separator = std::nullopt;
    // clang-format off
    return {
        SaleContractID, SaleAssetMasterID, SaleAssetTypeStr, SaleThumb, SaleTypeStr, SaleRoyaltyMonthStr, SaleSalesDate,
        SaleUploadDate, SaleInvoiceNumber, separator,
        SaleLicenseFeeStr, SaleGrossRoyaltyStr, SaleRoyaltyRateStr, separator,
        SaleCollectionStr, SaleExclusiveImg, separator,
        SaleProductTypeStr, SaleRightsUsage, SaleRightsTerritoryDuration, separator,
        SaleSiteStr, SaleRegionStr, SaleTerritory, SaleCountryStr, SaleUSStateStr, SaleAgent,
    };
    // clang-format on
}

// Delete has no entry here, although CommandAllow and CommandExec handle it.
GridMenu SaleGrid::ContextMenu() {
    using enum SaleGridCommand;
    return {
        GridCommand(GoToBatch, Phrase::GoToBatch),
        std::nullopt,
        GridCommand(Copy, Phrase::Copy, true, "c", GridHotkeyModifier::Command),
        GridCommand(Export, Phrase::Export, true),
    };
}

CommandState SaleGrid::CommandAllow(SaleGridCommand command, const Selection& sales) {
    using enum SaleGridCommand;
    switch (command) {
    case GoToBatch:
        // Sales without an asset or batch are skipped at the start. If the batches are none, X, X,
        // the command is enabled for X; with X, Y or X, none it is disabled.
        return ListCommands::AllowGoToBatch(
            ListCommands::FindFirstAssetIfAllInSameBatch(sales, std::mem_fn(&Sale::Asset)));
    case Delete:
        // Allowed for any selection, even an empty one, because running it changes no sale and
        // just shows the alert.
        return {true, ListCommands::GetDeleteTitle(sales.size())};
    case Copy:
        return ListCommands::AllowCopy(sales.size());
    case Export:
        return ListCommands::AllowExport(sales.size());
    default:
        return {};
    }
}

void SaleGrid::CommandExec(SaleGridCommand command, const SharedList<Sale>& sales) {
    using enum SaleGridCommand;
    switch (command) {
    case GoToBatch:
        Dbs::Admin().CountUse(UIEvent::SaleGoToBatch);
        // Passes an asset rather than its batch, so the list also selects the first asset that has
        // a batch. If the sales belong to several batches, the search returns null and nothing
        // happens.
        return ListCommands::GoToBatch(ListCommands::FindFirstAssetIfAllInSameBatch(*sales, std::mem_fn(&Sale::Asset)));
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteSales);
        return Env::Platform().ShowAlertDialog(Env::rsc(Phrase::SalesCannotBeDeleted), AlertStyle::Warning);
    case Copy:
        return ListCommands::Copy(UIEvent::CopySales, ViewSectionID::Sales, sales);
    case Export:
        return ListCommands::ExecExport(UIEvent::ExportSales, sales);
    default:
        return;
    }
}

} // namespace Velmora

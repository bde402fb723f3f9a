/*
 * Provides the columns, context menu and commands of the list of statements. CommandAllow tells
 * whether a command is available and under which title, and CommandExec runs it. Copying and
 * exporting go to ListCommands, while deletion is handled here and continues after CommandExec
 * returns.
 */
#include "grids/StatementGrid.h"

#include "agency/Statements.h"
#include "grids/ListCommands.h"
#include "operations/Macro_AggregateAssetSales.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

using Selection = StatementGrid::Selection;

namespace {

// Takes the IDs by value, because the caller returns before this task ends. The sales of assets
// are aggregated only after the deletion, so that the totals no longer include the deleted
// statements.
Task<> DeleteWithSales(QSet<QUuid> ids) {
    co_await Dbs::Statements().Delete(ids);
    co_await Macro_AggregateAssetSales::AggregateAllAsync();
}

void DeleteStatements(const Selection& statements) {
    if (!Env::Platform().UserConfirmsDialog(Env::rsc(Phrase::AskDeleteStatements), Phrase::Delete, Phrase::Cancel,
                                            Phrase::Attention))
        return;
    // Only the IDs are handed on, so the task doesn't depend on the selection, which may change
    // meanwhile.
    QSet<QUuid> ids;
    for (const auto& statement : statements)
        ids.insert(statement->ID());
    Forget(DeleteWithSales(ids));
}

} // namespace

ColumnMenu StatementGrid::PossibleColumns() {
    static constexpr auto separator = std::nullopt;
    using enum ColumnID;
    ColumnMenu columns = {
        StatementContactID, StatementContractID, StatementContractName, separator, StatementPeriodStr,
        StatementTypeStr,   StatementStatusStr,  StatementItemCount,    separator, StatementFileOrigName,
        separator,          StatementAddedAt,    StatementUpdatedAt,    separator,
    };
    // Adds all IDs from first to last, both included. This relies on the order of ColumnID: an ID
    // inserted within a range appears in this menu too.
    const auto addRange = [&](ColumnID first, ColumnID last) {
        for (int id = int(first); id <= int(last); ++id)
            columns.emplace_back(ColumnID(id));
    };
    addRange(StatementTypeStr, StatementOpeningBalanceStr);
    columns.insert(columns.end(), {separator, StatementActual_GrossRoyaltyStr, StatementActual_LicenseFeeStr,
                                   StatementRoyaltyPayDate, StatementContributorsNetPaymentStr, separator});
    addRange(StatementUS_ContributorsShareStr, StatementUS_EstimatedTaxOnAmountInCurrencyStr);
    columns.emplace_back(separator);
    addRange(StatementNonUS_ContributorsShareStr, StatementNonUS_EstimatedTaxOnAmountInCurrencyStr);
    columns.emplace_back(separator);
    addRange(StatementTotals_ClosingBalanceStr, StatementTotals_EstimatedTaxOnAmountInCurrencyStr);
    return columns;
}

GridMenu StatementGrid::ContextMenu() {
    using enum StatementGridCommand;
    // Delete reacts to the backspace character without a modifier, Copy needs the Command
    // modifier, and Export has no hotkey.
    return {
        GridCommand(Delete, Phrase::Delete, true, "\b"),
        GridCommand(Copy, Phrase::Copy, true, "c", GridHotkeyModifier::Command),
        GridCommand(Export, Phrase::Export, true),
    };
}

CommandState StatementGrid::CommandAllow(StatementGridCommand command, const Selection& statements) {
    using enum StatementGridCommand;
    switch (command) {
    case Delete:
        return {true, ListCommands::GetDeleteTitle(statements.size())};
    case Copy:
        return ListCommands::AllowCopy(statements.size());
    case Export:
        return ListCommands::AllowExport(statements.size());
    default:
        return {};
    }
}

void StatementGrid::CommandExec(StatementGridCommand command, const Selection& statements) {
    using enum StatementGridCommand;
    switch (command) {
    case Delete:
        // Counted before the user is asked, so cancelled deletions count too.
        Dbs::Admin().CountUse(UIEvent::DeleteStatements);
        return DeleteStatements(statements);
    case Copy:
        // MakeSharedList copies the pointers once, not the statements, so the command has its own
        // list.
        return ListCommands::Copy(UIEvent::CopyStatements, ViewSectionID::Statements, MakeSharedList(statements));
    case Export:
        return ListCommands::ExecExport(UIEvent::ExportStatements, MakeSharedList(statements));
    default:
        return;
    }
}

} // namespace Velmora

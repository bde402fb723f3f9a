#include "grids/StatementGrid.h"

#include "agency/Statements.h"
#include "grids/ListCommands.h"
#include "runtime/Admin.h"
#include "runtime/Dbs.h"

namespace Velmora {

using Selection = StatementGrid::Selection;

namespace {

void DeleteStatements(const Selection& statements) {
    if (!Env::Platform().UserConfirmsDialog(Env::rsc(831), 122, 145, 158))
        return;
    QSet<QUuid> ids;
    for (const auto& statement : statements)
        ids.insert(statement->ID());
    Forget(Dbs::Statements().Delete(ids));
}

} // namespace

ColumnChoice StatementGrid::PossibleColumns() {
    static constexpr auto separator = std::nullopt;
    using enum ColumnID;
    ColumnChoice columns = {
        StatementContactID, StatementContractID, StatementContractName, separator, StatementPeriodStr,
        StatementTypeStr,   StatementStatusStr,  StatementItemCount,    separator, StatementFileOrigName,
        separator,          StatementAddedAt,    StatementUpdatedAt,    separator,
    };
    const auto addAll = [&](ColumnID first, ColumnID last) {
        for (int id = int(first); id <= int(last); ++id)
            columns.emplace_back(ColumnID(id));
    };
    addAll(StatementTypeStr, StatementOpeningBalanceStr);
    columns.insert(columns.end(), {separator, StatementActual_GrossRoyaltyStr, StatementActual_LicenseFeeStr,
                                   StatementRoyaltyPayDate, StatementContributorsNetPaymentStr, separator});
    addAll(StatementUS_ContributorsShareStr, StatementUS_EstimatedTaxOnAmountInCurrencyStr);
    columns.emplace_back(separator);
    addAll(StatementNonUS_ContributorsShareStr, StatementNonUS_EstimatedTaxOnAmountInCurrencyStr);
    columns.emplace_back(separator);
    addAll(StatementTotals_ClosingBalanceStr, StatementTotals_EstimatedTaxOnAmountInCurrencyStr);
    return columns;
}

GridMenu StatementGrid::ContextMenu() {
    using enum StatementGridCommand;
    return {
        GridCommand(Delete, 122, true, "\b"),
        GridCommand(Copy, 125, true, "c", GridHotkeyModifier::Command),
        GridCommand(Export, 1180, true),
    };
}

CommandState StatementGrid::CommandAllow(StatementGridCommand command, const Selection& statements) {
    using enum StatementGridCommand;
    switch (command) {
    case Delete:
        return {true, ListCommands::DeleteTitle(statements.size())};
    case Copy:
        return ListCommands::AllowCopy(statements.size());
    default:
        return {};
    }
}

void StatementGrid::CommandExec(StatementGridCommand command, const Selection& statements) {
    using enum StatementGridCommand;
    switch (command) {
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteStatements);
        return DeleteStatements(statements);
    case Copy:
        return ListCommands::Copy(UIEvent::CopyStatements, ViewSectionID::Statements, statements);
    default:
        return;
    }
}

} // namespace Velmora

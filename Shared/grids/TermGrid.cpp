/*
 * Defines what the list of terms offers: its columns, its menu and its commands. CommandAllow
 * decides by the size of the selection whether Copy and Export can run, and CommandExec hands the
 * work to ListCommands. Neither function calls the other, so a caller has to ask CommandAllow
 * first.
 */
#include "grids/TermGrid.h"

#include "catalogue/Term.h"
#include "grids/ListCommands.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

ColumnMenu TermGrid::PossibleColumns() {
    using enum ColumnID;
    // An empty entry divides two groups of columns.
    static constexpr auto separator = std::nullopt;
    // clang-format off
    return {
        TermText, TermUseCount, separator,
        TermRPDStr, TermRPIStr, TermSTRStr, separator,
        TermRecentViewsStr, TermRecentInteractionsStr, separator,
        TermDownloads, TermDownloadsPerMonthStr, TermRoyaltyStr, TermRoyaltyPerMonthStr, TermLastDownloadedAt,
        separator,
        TermDownloadsUS, TermDownloadsNonUS, TermDownloadsPremium, TermDownloadsSubscription, TermDownloadsCredits,
        TermDownloadsLumbre, TermDownloadsQuarrin, TermDownloadsVornhall, TermDownloadsOstrova,
        TermDownloadsPartnerPortal, TermConnectTransactions, separator,
        TermRoyaltyUSStr, TermRoyaltyNonUSStr, TermRoyaltyPremiumStr, TermRoyaltySubscriptionStr,
        TermRoyaltyCreditsStr, TermRoyaltyLumbreStr, TermRoyaltyQuarrinStr, TermRoyaltyVornhallStr,
        TermRoyaltyOstrovaStr, TermRoyaltyPartnerPortalStr, TermRoyaltyConnectStr,
    };
    // clang-format on
}

GridMenu TermGrid::ContextMenu() {
    using enum TermGridCommand;
    return {GridCommand(Copy, Phrase::Copy, true, "c", GridHotkeyModifier::Command),
            GridCommand(Export, Phrase::Export, true)};
}

CommandState TermGrid::CommandAllow(TermGridCommand command, const Selection& terms) {
    if (command == TermGridCommand::Export)
        return ListCommands::AllowExport(terms.size());
    // GoToBatch gets the default state, whatever is selected, because it acts on a linked asset
    // and not on the terms.
    return command == TermGridCommand::Copy ? ListCommands::AllowCopy(terms.size()) : CommandState();
}

// Only GoToBatch uses linkedAssetID, and it ignores the terms. Copy and Export do the reverse, so
// their callers can omit the ID.
void TermGrid::CommandExec(TermGridCommand command, const Selection& terms, const QString& linkedAssetID) {
    using enum TermGridCommand;
    // There is no default case: a new command without its own case would do nothing here.
    switch (command) {
    case GoToBatch:
        // Counted here because GoToAsset receives no UIEvent, unlike Copy and ExecExport.
        Dbs::Admin().CountUse(UIEvent::TermGoToBatch);
        return ListCommands::GoToAsset(linkedAssetID);
    case Copy:
        return ListCommands::Copy(UIEvent::CopyTerms, ViewSectionID::Terms, MakeSharedList(terms));
    case Export:
        return ListCommands::ExecExport(UIEvent::ExportTerms, MakeSharedList(terms));
    }
}

} // namespace Velmora

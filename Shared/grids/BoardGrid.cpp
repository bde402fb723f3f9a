/*
 * Defines the columns and the context menu that a list of boards offers, and carries out its
 * commands. CommandAllow decides whether a menu command fits the selected boards, and CommandExec
 * runs a command for them. Links can start commands without the menu, so CommandExec checks the
 * selection itself where a command takes a single board. Copying, exporting and opening an asset's
 * batch are passed on to ListCommands.
 */
#include "grids/BoardGrid.h"

#include "agency/Board.h"
#include "grids/ListCommands.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

using Selection = BoardGrid::Selection;

namespace {

// Asks once for the whole selection, then deletes the boards one by one. For three boards, the
// question contains the number 3; for a single board, it has its own phrase without a number.
void DeleteBoards(const Selection& boards) {
    const QString question =
        boards.size() == 1 ? Env::rsc(Phrase::AskDeleteBoard) : Env::rsc(Phrase::AskDeleteBoards, boards.size());
    if (!Env::Platform().UserConfirmsDialog(question, Phrase::Delete, Phrase::Cancel, Phrase::Attention))
        return;
    for (const auto& board : boards)
        board->Delete();
}

} // namespace

// The menu shows the columns in this order. A new column also needs a reader in
// Columns<Board>::All, or else its cells stay empty.
ColumnMenu BoardGrid::PossibleColumns() {
    using enum ColumnID;
    static constexpr auto separator = std::nullopt;
    // clang-format off
    return {
        BoardAPIID, BoardThumb, BoardLocalAssetCount, separator,
        BoardSourceStr, BoardTypeStr, BoardName, BoardDescription, separator,
        BoardAddedAt, BoardUpdatedAt, BoardAPIDateCreated, BoardAPIDateLastUpdated, separator,
        BoardRPDStr, BoardRPIStr, BoardSTRStr, separator,
        BoardRecentViews, BoardRecentInteractions, separator,
        BoardDownloads, BoardDownloadsPerMonthStr, BoardRoyaltyStr, BoardRoyaltyPerMonthStr, BoardLastDownloadedAt,
        separator,
        BoardDownloadsUS, BoardDownloadsNonUS, BoardDownloadsPremium, BoardDownloadsSubscription,
        BoardDownloadsCredits, BoardDownloadsLumbre, BoardDownloadsQuarrin, BoardDownloadsVornhall,
        BoardDownloadsOstrova, BoardDownloadsPartnerPortal, BoardConnectTransactions, separator,
        BoardRoyaltyUSStr, BoardRoyaltyNonUSStr, BoardRoyaltyPremiumStr, BoardRoyaltySubscriptionStr,
        BoardRoyaltyCreditsStr, BoardRoyaltyLumbreStr, BoardRoyaltyQuarrinStr, BoardRoyaltyVornhallStr,
        BoardRoyaltyOstrovaStr, BoardRoyaltyPartnerPortalStr, BoardRoyaltyConnectStr,
    };
    // clang-format on
}

GridMenu BoardGrid::ContextMenu() {
    using enum BoardGridCommand;
    using enum GridHotkeyModifier;
    return {
        GridCommand(Delete, Phrase::Delete, true, "\b"),
        GridCommand(ViewOnSite, Phrase::ViewOnSite, true, "b", Command),
        std::nullopt,
        GridCommand(Copy, Phrase::Copy, true, "c", Command),
        GridCommand(Export, Phrase::Export, true),
    };
}

// Where the returned state has no title, the menu uses the text from ContextMenu. Delete brings
// its own title with an ellipsis.
CommandState BoardGrid::CommandAllow(BoardGridCommand command, const Selection& boards) {
    using enum BoardGridCommand;
    switch (command) {
    case Delete:
        return {!boards.empty(), Env::rsc(Phrase::Delete) + Literals::Ellipsis.toString()};
    // The size must be checked first, because calling front() on an empty selection is undefined.
    case ViewOnSite:
        return {boards.size() == 1 && boards.front()->AllowViewOnSite()};
    case Copy:
        return ListCommands::AllowCopy(boards.size());
    case Export:
        return ListCommands::AllowExport(boards.size());
    // GoToBatch and RemoveAsset end here. They need the asset from a link, which a menu can't
    // supply, and CommandExec runs them without asking CommandAllow.
    default:
        return {};
    }
}

void BoardGrid::CommandExec(BoardGridCommand command, const Selection& boards, const QString& linkArgument) {
    using enum BoardGridCommand;
    switch (command) {
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteBoards);
        return DeleteBoards(boards);
    case ViewOnSite:
        Dbs::Admin().CountUse(UIEvent::ViewBoardOnSite);
        // Applies the same rule as the menu, so a link can't open a page when no board or several
        // boards are selected.
        if (CommandAllow(command, boards).IsAllowed)
            Env::Platform().ShowInBrowser(boards.front()->SiteURL());
        return;
    // Uses just the asset from the link. The selected boards play no part.
    case GoToBatch:
        Dbs::Admin().CountUse(UIEvent::BoardGoToBatch);
        return ListCommands::GoToAsset(linkArgument);
    case RemoveAsset:
        Dbs::Admin().CountUse(UIEvent::RemoveFromBoard);
        // The link names an asset but no board, so the board is clear only if exactly one is
        // selected. Otherwise nothing is removed.
        if (boards.size() == 1)
            boards.front()->RemoveAsset(linkArgument);
        return;
    case Copy:
        // Copy and Export hand their event to ListCommands, so there is no CountUse call here.
        return ListCommands::Copy(UIEvent::CopyBoards, ViewSectionID::Boards, MakeSharedList(boards));
    case Export:
        return ListCommands::ExecExport(UIEvent::ExportBoards, MakeSharedList(boards));
    }
}

} // namespace Velmora

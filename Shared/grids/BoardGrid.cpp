#include "grids/BoardGrid.h"

#include "agency/Board.h"
#include "grids/ListCommands.h"
#include "runtime/Admin.h"
#include "runtime/Dbs.h"

namespace Velmora {

using Selection = BoardGrid::Selection;

namespace {

void DeleteBoards(const Selection& boards) {
    const QString question = boards.size() == 1 ? Env::rsc(943) : Env::rsc(944, boards.size());
    if (!Env::Platform().UserConfirmsDialog(question, 122, 145, 158))
        return;
    for (const auto& board : boards)
        board->Delete();
}

} // namespace

ColumnChoice BoardGrid::PossibleColumns() {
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
        GridCommand(Delete, 122, true, "\b"),
        GridCommand(ViewOnSite, 965, true, "b", Command),
        std::nullopt,
        GridCommand(Copy, 125, true, "c", Command),
        GridCommand(Export, 1180, true),
    };
}

CommandState BoardGrid::CommandAllow(BoardGridCommand command, const Selection& boards) {
    using enum BoardGridCommand;
    switch (command) {
    case Delete:
        return {!boards.empty()};
    case ViewOnSite:
        return {boards.size() == 1 && boards.front()->AllowViewOnSite()};
    case Copy:
        return ListCommands::AllowCopy(boards.size());
    default:
        return {};
    }
}

void BoardGrid::CommandExec(BoardGridCommand command, const Selection& boards, const QString& argument) {
    using enum BoardGridCommand;
    switch (command) {
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteBoards);
        return DeleteBoards(boards);
    case ViewOnSite:
        Dbs::Admin().CountUse(UIEvent::ViewBoardOnSite);
        if (CommandAllow(command, boards).IsAllowed)
            Env::Platform().ShowInBrowser(boards.front()->SiteURL());
        return;
    case GoToBatch:
        Dbs::Admin().CountUse(UIEvent::BoardGoToBatch);
        return ListCommands::GoToAsset(argument);
    case RemoveAsset:
        Dbs::Admin().CountUse(UIEvent::RemoveFromBoard);
        if (boards.size() == 1)
            boards.front()->RemoveAsset(argument);
        return;
    case Copy:
        return ListCommands::Copy(UIEvent::CopyBoards, ViewSectionID::Boards, boards);
    case Export:
        return;
    }
}

} // namespace Velmora

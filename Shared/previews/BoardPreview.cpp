#include "previews/BoardPreview.h"

#include "agency/Board.h"
#include "agency/SaleAggregate.h"
#include "agency/SitePages.h"
#include "catalogue/Asset.h"
#include "grids/BoardGrid.h"
#include "previews/Preview.h"
#include "previews/SalesSummary.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

Phrase BoardPreview::GetNoBoardsReason() {
    // Boards can only be fetched with the user name and password of the agency's site. The program has no field to
    // enter these, so only accounts from an older version have them.
    return Dbs::Admin().DomainCredentials().ArePresent() ? Phrase::ThereAreNoBoardsYet : Phrase::BoardsNotAvailable;
}

Task<Html> BoardPreview::SingleInfo(std::shared_ptr<Board> board) {
    using enum BoardGridCommand;
    const BoardGrid::Selection boards{board};
    Html page = Preview::Title(board->Data().Name);
    page << Preview::ActionBar(Preview::ActionButton<BoardGrid>(ViewOnSite, boards, Phrase::ViewOnSiteLink)
                               << Preview::ActionButton<BoardGrid>(Delete, boards, Phrase::Delete));

    const auto assets = MakeSharedList(board->SortedAssets());
    Html thumbs;
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) { thumbs << Preview::Thumb(*asset, true); });
    page << Preview::Section(Env::rsc(Phrase::AssetsWithCount, assets->size()), Preview::ThumbList(thumbs));

    QStringList addresses;
    for (const QString& masterID : board->ForeignMasterIDs())
        addresses << SitePages::GetThumbnailURLForMasterID(masterID);
    if (!addresses.isEmpty()) {
        Html foreign;
        Preview::AppendForeignThumbs(foreign, addresses, int(addresses.size()));
        page << Preview::Section(Env::rsc(Phrase::NotInYourCatalog, addresses.size()), foreign);
    }
    co_return page;
}

Task<Html> BoardPreview::SingleStats(std::shared_ptr<Board> board) {
    SalesSummary summary;
    summary.Add(board->SaleAggregate());
    for (const auto& asset : board->SortedAssets())
        summary.MasterIDs << asset->MasterID();
    // If the board has assets but no sums, the program hasn't added up their sales yet. Return an empty page, because a
    // page with sums would say that the board has earned nothing.
    if (summary.Assets == 0 && !summary.MasterIDs.isEmpty())
        co_return {};
    co_return co_await SalesSummary::BuildPage(board->Data().Name, summary, SalesSummary::Rates::PerDownloadAndAsset);
}

Task<Html> BoardPreview::MultiStats(SharedList<Board> boards) {
    SalesSummary summary;
    for (const auto& board : *boards) {
        summary.Add(board->SaleAggregate());
        summary.MasterIDs << board->Data().AssetMasterIDs;
    }
    return SalesSummary::BuildPage({}, summary, SalesSummary::Rates::PerDownload);
}

} // namespace Velmora

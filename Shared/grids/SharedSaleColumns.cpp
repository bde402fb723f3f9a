/*
 * Maps a column's position within the shared block to a value of SaleAggregate. Two tables of
 * member pointers hold the downloads and royalties, and GetValue picks the table by range.
 */
#include "grids/SharedSaleColumns.h"

namespace Velmora {

namespace {

using Sum = SaleAggregate;

constexpr qint32 Sum::* Downloads[] = {
    &Sum::Downloads,        &Sum::ConnectTransactions,   &Sum::DownloadsUS,      &Sum::DownloadsNonUS,
    &Sum::DownloadsPremium, &Sum::DownloadsSubscription, &Sum::DownloadsCredits, &Sum::DownloadsLumbre,
    &Sum::DownloadsQuarrin, &Sum::DownloadsVornhall,     &Sum::DownloadsOstrova, &Sum::DownloadsPartnerPortal,
};

constexpr Money Sum::* Royalties[] = {
    &Sum::RoyaltyConnect,      &Sum::RoyaltyUS,      &Sum::RoyaltyNonUS,         &Sum::RoyaltyPremium,
    &Sum::RoyaltySubscription, &Sum::RoyaltyCredits, &Sum::RoyaltyLumbre,        &Sum::RoyaltyQuarrin,
    &Sum::RoyaltyVornhall,     &Sum::RoyaltyOstrova, &Sum::RoyaltyPartnerPortal,
};

constexpr size_t FirstDownloadIndex = 2;
constexpr size_t FirstRoyaltyIndex = FirstDownloadIndex + std::size(Downloads);
// Royalty, last download, 12 download counts, 11 royalties and RPD make 26, so a new table entry
// must also raise Count.
static_assert(FirstRoyaltyIndex + std::size(Royalties) + 1 == SharedSaleColumns::Count);

} // namespace

ShownValue SharedSaleColumns::GetValue(const SaleAggregate& sales, size_t index) {
    if (index == 0)
        return sales.Royalty;
    if (index == 1)
        return sales.LastDownloadedAt;
    // Index 5 is Downloads[3], DownloadsNonUS, and index 14 is Royalties[0], RoyaltyConnect.
    if (index < FirstRoyaltyIndex)
        return sales.*Downloads[index - FirstDownloadIndex];
    if (index < FirstRoyaltyIndex + std::size(Royalties))
        return sales.*Royalties[index - FirstRoyaltyIndex];
    // Only the last index, 25, gets here.
    return sales.RPD();
}

} // namespace Velmora

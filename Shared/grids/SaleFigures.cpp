/*
 * Maps a place number to one figure of a sales aggregate, so that callers can address all figures
 * by index.
 */
#include "grids/SaleFigures.h"

namespace Velmora {

namespace {

using Sum = SaleAggregate;

// The order in this table and the next one fixes the places, so moving an entry changes what a
// place means.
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

constexpr size_t FirstDownload = 2;
// With 12 downloads and 11 royalties, places 2 to 13 are downloads, 14 to 24 are royalties, and 25
// is RPD.
constexpr size_t FirstRoyalty = FirstDownload + std::size(Downloads);
// Stops the build if a table grows without Count, but can't notice a changed order.
static_assert(FirstRoyalty + std::size(Royalties) + 1 == SaleFigures::Count);

} // namespace

ShownValue SaleFigures::Value(const SaleAggregate& sales, size_t place) {
    if (place == 0)
        return sales.Royalty;
    if (place == 1)
        return sales.LastDownloadedAt;
    if (place < FirstRoyalty)
        return sales.*Downloads[place - FirstDownload];
    // Place 15, for example, gives Royalties[1], which is RoyaltyUS.
    if (place < FirstRoyalty + std::size(Royalties))
        return sales.*Royalties[place - FirstRoyalty];
    return sales.RPD();
}

} // namespace Velmora

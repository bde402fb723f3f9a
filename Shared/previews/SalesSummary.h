#pragma once

#include "agency/Money.h"
#include "base/Task.h"
#include "previews/Html.h"

#include <QStringList>

namespace Velmora {

class Asset;
struct AssetsSaleAggregate;

/// What some assets earned: the figures of every page of statistics, added up from those of the selected records.
struct SalesSummary {
    qint64 Downloads = 0;
    Money Royalty = {};
    qint64 RecentViews = 0;
    qint64 RecentInteractions = 0;
    /// The assets that the rates per asset are of, and those that ever sold.
    qint64 Assets = 0;
    qint64 SellingAssets = 0;
    /// Whose sales are listed.
    QStringList MasterIDs = {};

    enum class Rates { PerDownload, PerDownloadAndAsset };

    void Add(const Asset& asset);
    void Add(const AssetsSaleAggregate& sales);

    /// The figures and the tables of the sales, or how to get some while the catalogue has none. Main thread.
    static Task<Html> BuildPage(Html title, SalesSummary summary, Rates rates);
};

} // namespace Velmora

#pragma once

#include "agency/Activities.h"
#include "agency/Brief.h"
#include "catalogue/Asset.h"
#include "grids/Columns.h"

namespace Velmora {

template <typename T>
class ISelectionHandler;

using BatchSort = ColumnSort<Batch>;
using BoardSort = ColumnSort<Board>;
using HistorySort = ColumnSort<HistoryItem>;
using ReviewSort = ColumnSort<Review>;
using SaleSort = ColumnSort<Sale>;
using StatementSort = ColumnSort<Statement>;
using TermSort = ColumnSort<Term>;

/// Sorts releases. While the user chooses releases for several assets, `selection` says which releases these assets
/// have. The column of check boxes then has this order: releases of none of the assets, releases of some, releases of
/// all.
class ReleaseSort : public FastSort<Release> {
public:
    ReleaseSort(int direction, QStringView property, const ISelectionHandler<Release>* selection = nullptr);
};

/// Sorts assets by a column, or by the stored time of their upload ("RawUploadedAt"), for which there is no column.
class AssetSort : public FastSort<Asset> {
public:
    AssetSort(int direction, QStringView property)
        : FastSort(property == u"RawUploadedAt" ? FastSort(direction, SortBy<&Asset::RawUploadedAt, Asset>)
                                                : ColumnSort<Asset>(direction, property)) {}
};

/// Sorts briefs by a column. Briefs with equal values are sorted by their ID on the portal (KRTID).
class BriefSort : public FastSort<Brief> {
public:
    BriefSort(int direction, QStringView property)
        : FastSort(direction, [column = Columns<Brief>::Find(property)](const Brief& brief) {
              return column ? column->GetSortKey(brief).ThenBy(brief.Data().KRTID) : SortKey();
          }) {}
};

/// Sorts activities by "Date", which is the only property. Only exports sort activities, because no list shows them.
class ActivitySort : public FastSort<Activity> {
public:
    ActivitySort(int direction, QStringView property)
        : FastSort(direction, property == u"Date" ? KeyReader(SortBy<&ActivityFields::Date, Activity>) : nullptr) {}
};

} // namespace Velmora

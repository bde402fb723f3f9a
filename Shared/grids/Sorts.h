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

/// Where releases are chosen for assets, the column of check boxes sorts them so: those that none of the assets has,
/// those that some have, those that all have.
class ReleaseSort : public FastSort<Release> {
public:
    ReleaseSort(int direction, QStringView property, const ISelectionHandler<Release>* selection = nullptr);
};

/// Knows one property besides the columns: "RawUploadedAt", when the portal got the asset.
class AssetSort : public FastSort<Asset> {
public:
    AssetSort(int direction, QStringView property)
        : FastSort(property == u"RawUploadedAt" ? FastSort(direction, SortBy<&Asset::RawUploadedAt, Asset>)
                                                : ColumnSort<Asset>(direction, property)) {}
};

/// Briefs that are equal in a column come in the order of their IDs in the brief feed.
class BriefSort : public FastSort<Brief> {
public:
    BriefSort(int direction, QStringView property)
        : FastSort(direction, [column = Columns<Brief>::Find(property)](const Brief& brief) {
              return column ? column->GetSortKey(brief).ThenBy(brief.Data().KRTID) : SortKey();
          }) {}
};

/// No list shows activities; exports sort them by "Date".
class ActivitySort : public FastSort<Activity> {
public:
    ActivitySort(int direction, QStringView property)
        : FastSort(direction, property == u"Date" ? KeyReader(SortBy<&ActivityFields::Date, Activity>) : nullptr) {}
};

} // namespace Velmora

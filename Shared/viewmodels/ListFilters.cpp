#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "runtime/Admin.h"
#include "runtime/Dbs.h"
#include "submission/Batches.h"
#include "viewmodels/ListFilterVM.h"

namespace Velmora {

namespace {

using Filter = ListFilterVM::Filter;
using Segments = std::vector<ListFilterVM::Segment>;

/// Photos, editorial photos and videos, and the fourth kind, which differs from site to site.
Segments MediaKinds() {
    const bool agency = Dbs::Admin().DomainIsQUARRIN();
    return {{1, 0, {287}}, {8, 0, {306}}, {4, 0, {309}}, {agency ? 16 : 2, 0, {agency ? 908 : 308}}};
}

const Filter assetTypes = {FlagBank::AssetListType, UIEvent::AssetTypeFilter, 0, MediaKinds,
                           [] { Dbs::Assets().NotifyReset(false); }};

const Filter assetStates = {FlagBank::AssetListStatus, UIEvent::AssetStatusFilter, 710,
                            [] {
                                return Segments{{1, 212, {212, 295}},
                                                {2, 213, {213, 214, 779}},
                                                {4, 711, {444, 553}},
                                                {8, 120, {120}},
                                                {16, 712, {93, 713, 552}}};
                            },
                            [] { Dbs::Assets().NotifyReset(false); }};

const Filter batchTypes = {FlagBank::BatchListType, UIEvent::MediaTypeFilter, 0, MediaKinds,
                           [] { Dbs::Batches().NotifyReset(false); }};

const Filter batchStates = {
    FlagBank::BatchListStatus, UIEvent::BatchStatusFilter, 709,
    [] { return Segments{{1 | 2 | 4, 120, {212, 213, 291}}, {16, 518, {474}}, {8, 285, {285}}}; },
    [] { Dbs::Batches().NotifyReset(true); }};

const Filter boardTypes = {FlagBank::BoardListType, UIEvent::MediaTypeFilter, 0,
                           [] { return Segments{{1, 933, {933}}, {2, 934, {934}}}; },
                           [] { Dbs::Boards().NotifyReset(false); }};

const Filter briefTypes = {FlagBank::BriefListType, UIEvent::BriefTypeFilter, 0,
                           [] { return Segments{{1, 1201, {1229}}, {2, 1202, {1230}}}; },
                           [] { Dbs::Briefs().NotifyReset(false); }};

const Filter briefMedia = {FlagBank::BriefListMediaType, UIEvent::MediaTypeFilter, 0,
                           [] { return Segments{{1, 0, {209}}, {2, 0, {211}}, {4, 0, {210}}}; },
                           [] { Dbs::Briefs().NotifyReset(false); }};

const Filter termTypes = {FlagBank::TermListType, UIEvent::TermTypeFilter, 0,
                          [] { return Segments{{1, 886, {888}}, {2, 887, {889}}}; },
                          [] { Dbs::Terms().NotifyReset(false); }};

/// Regular sales, and those of subscriptions.
Segments SaleKinds() {
    return {{1, 554, {1199}}, {2, 718, {1200}}};
}

const Filter statementTypes = {FlagBank::StatementListType, std::nullopt, 0, SaleKinds,
                               [] { Dbs::Statements().NotifyReset(false); }};

const Filter saleTypes = {FlagBank::SaleListType, std::nullopt, 0, SaleKinds, [] { Dbs::Sales().NotifyReset(false); }};

/// Keeps its choice itself, and the preview listens to the segments.
const Filter statsSaleTypes = {{}, std::nullopt, 0, SaleKinds, [] {}};

const Filter saleAssetTypes = {FlagBank::SaleListAssetType, UIEvent::SaleTypeFilter, 0, MediaKinds,
                               [] { Dbs::Sales().NotifyReset(false); }};

} // namespace

AssetListTypeVM::AssetListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, assetTypes) {}

AssetListStatusVM::AssetListStatusVM(ISegmentsMultiVM& select) : ListFilterVM(select, assetStates) {}

BatchListTypeVM::BatchListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, batchTypes) {}

BatchListStatusVM::BatchListStatusVM(ISegmentsMultiVM& select) : ListFilterVM(select, batchStates) {}

BoardListTypeVM::BoardListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, boardTypes) {}

BriefListTypeVM::BriefListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, briefTypes) {}

BriefListMediaTypeVM::BriefListMediaTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, briefMedia) {}

TermListTypeVM::TermListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, termTypes) {}

StatementListTypeVM::StatementListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, statementTypes) {}

StatsSaleTypeVM::StatsSaleTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, statsSaleTypes) {}

SaleListTypeVM::SaleListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, saleTypes) {}

SaleListAssetTypeVM::SaleListAssetTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, saleAssetTypes) {}

} // namespace Velmora

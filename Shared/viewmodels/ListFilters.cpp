/*
 * Defines what each list filter offers: its segments, the flags they switch, the event that is
 * counted and the list to refresh. ListFilterVM does the work, and the classes at the end merely
 * bind it to one of these constants. The segments come from functions rather than stored lists,
 * since some depend on the open account. Flag values are stored in the settings, so a new number
 * for a segment would change the meaning of choices that users have already made.
 */
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "viewmodels/ListFilterVM.h"

namespace Velmora {

namespace {

using Filter = ListFilterVM::Filter;
using Segments = std::vector<ListFilterVM::Segment>;

/// Returns segments for photos, editorial photos and videos, and a fourth one whose type depends on the account's site.
Segments GetMediaTypeSegments() {
    // The fourth segment uses flag 16 or 2, never both. Since a click writes only the flags of the
    // segments returned here, the choice for one kind of site survives while an account of the
    // other is open. The order of the entries is the order on the screen, so the flags needn't
    // ascend.
    const bool isQuarrin = Dbs::Admin().DomainIsQUARRIN();
    return {{1, Phrase::NoText, {Phrase::Photo}},
            {8, Phrase::NoText, {Phrase::EditorialPhotoFilter}},
            {4, Phrase::NoText, {Phrase::Video}},
            {isQuarrin ? 16 : 2, Phrase::NoText, {isQuarrin ? Phrase::EditorialVideo : Phrase::Illustration}}};
}

// Has a bank of its own, apart from that of assetStates, although both filters refresh the same
// list.
const Filter assetTypes = {FlagBank::AssetListType, UIEvent::AssetTypeFilter, Phrase::NoText, GetMediaTypeSegments,
                           [] { Dbs::Assets().NotifyReset(false); }};

const Filter assetStates = {FlagBank::AssetListStatus, UIEvent::AssetStatusFilter, Phrase::AssetsWithStatus,
                            [] {
                                // One flag can cover several states. Flag 2, for instance, stands
                                // for Ready, Queued and ReadyToResubmit, which the user can only
                                // switch together. The tooltip names all three after the heading.
                                return Segments{
                                    {1, Phrase::New, {Phrase::New, Phrase::ToRevise}},
                                    {2, Phrase::Ready, {Phrase::Ready, Phrase::Queued, Phrase::ReadyToResubmit}},
                                    {4, Phrase::InReview, {Phrase::Submitted, Phrase::Resubmitted}},
                                    {8, Phrase::Active, {Phrase::Active}},
                                    {16, Phrase::Other, {Phrase::Rejected, Phrase::Deleted, Phrase::InvalidFile}}};
                            },
                            [] { Dbs::Assets().NotifyReset(false); }};

// Uses the same segments as assetTypes but another bank, so hiding videos among the batches
// doesn't hide them among the assets.
const Filter batchTypes = {FlagBank::BatchListType, UIEvent::MediaTypeFilter, Phrase::NoText, GetMediaTypeSegments,
                           [] { Dbs::Batches().NotifyReset(false); }};

const Filter batchStates = {FlagBank::BatchListStatus, UIEvent::BatchStatusFilter, Phrase::BatchesWithStatus,
                            [] {
                                // The first segment switches three flags at once, with the mask 1
                                // | 2 | 4 = 7. It appears on if at least one of them is set, and a
                                // click on any segment then writes the same state to all three.
                                return Segments{
                                    {1 | 2 | 4, Phrase::Active, {Phrase::New, Phrase::Ready, Phrase::Pending}},
                                    {16, Phrase::ReviewToRevise, {Phrase::BatchToRevise}},
                                    {8, Phrase::Closed, {Phrase::Closed}}};
                            },
                            [] { Dbs::Batches().NotifyReset(true); }};

const Filter boardTypes = {
    FlagBank::BoardListType, UIEvent::MediaTypeFilter, Phrase::NoText,
    [] { return Segments{{1, Phrase::OwnBoard, {Phrase::OwnBoard}}, {2, Phrase::SharedBoard, {Phrase::SharedBoard}}}; },
    [] { Dbs::Boards().NotifyReset(false); }};

const Filter briefTypes = {FlagBank::BriefListType, UIEvent::BriefTypeFilter, Phrase::NoText,
                           [] {
                               return Segments{{1, Phrase::Creative, {Phrase::CreativeBriefs}},
                                               {2, Phrase::Custom, {Phrase::CustomBriefs}}};
                           },
                           [] { Dbs::Briefs().NotifyReset(false); }};

// These flags are numbered differently from those in GetMediaTypeSegments: here videos have 2 and
// illustrations 4, there it is the other way round. Don't use the values of one for the other.
const Filter briefMedia = {FlagBank::BriefListMediaType, UIEvent::MediaTypeFilter, Phrase::NoText,
                           [] {
                               return Segments{{1, Phrase::NoText, {Phrase::Photos}},
                                               {2, Phrase::NoText, {Phrase::Videos}},
                                               {4, Phrase::NoText, {Phrase::Illustrations}}};
                           },
                           [] { Dbs::Briefs().NotifyReset(false); }};

const Filter termTypes = {FlagBank::TermListType, UIEvent::TermTypeFilter, Phrase::NoText,
                          [] {
                              // The segment shows the short label, while the tooltip gives the
                              // longer name.
                              return Segments{{1, Phrase::Vocabulary, {Phrase::KeywordsFromAgencyVocabulary}},
                                              {2, Phrase::Own, {Phrase::YourOwnKeywords}}};
                          },
                          [] { Dbs::Terms().NotifyReset(false); }};

/// Returns segments for regular sales and for Connect sales. A Connect sale comes from a Connect statement. It brings
/// royalties, but doesn't count as a download.
Segments GetSaleTypeSegments() {
    // StatsSaleTypeVM uses the same numbers in its functions, 1 for regular and 2 for Connect
    // sales, so change them only together.
    return {{1, Phrase::Regular, {Phrase::RegularSales}}, {2, Phrase::Connect, {Phrase::ConnectSales}}};
}

// With nullopt as the event, OnSelectionChanged counts no use of this filter.
const Filter statementTypes = {FlagBank::StatementListType, std::nullopt, Phrase::NoText, GetSaleTypeSegments,
                               [] { Dbs::Statements().NotifyReset(false); }};

const Filter saleTypes = {FlagBank::SaleListType, std::nullopt, Phrase::NoText, GetSaleTypeSegments,
                          [] { Dbs::Sales().NotifyReset(false); }};

/// This filter needs no flags in the settings, because StatsSaleTypeVM stores the choice itself. It also needs no
/// function that updates a list: the statistics update by themselves when the user clicks a segment.
const Filter statsSaleTypes = {{}, std::nullopt, Phrase::NoText, GetSaleTypeSegments, [] {}};

// The second filter of the list of sales. It looks at the type of the asset, whereas saleTypes
// looks at the type of the sale.
const Filter saleAssetTypes = {FlagBank::SaleListAssetType, UIEvent::SaleTypeFilter, Phrase::NoText,
                               GetMediaTypeSegments, [] { Dbs::Sales().NotifyReset(false); }};

} // namespace

// The base class keeps a reference to the filter, not a copy. That works here because the
// constants exist as long as the program runs.
AssetListTypeVM::AssetListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, assetTypes) {}

AssetListStatusVM::AssetListStatusVM(ISegmentsMultiVM& select) : ListFilterVM(select, assetStates) {}

BatchListTypeVM::BatchListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, batchTypes) {}

BatchListStatusVM::BatchListStatusVM(ISegmentsMultiVM& select) : ListFilterVM(select, batchStates) {}

BoardListTypeVM::BoardListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, boardTypes) {}

BriefListTypeVM::BriefListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, briefTypes) {}

BriefListMediaTypeVM::BriefListMediaTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, briefMedia) {}

TermListTypeVM::TermListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, termTypes) {}

StatementListTypeVM::StatementListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, statementTypes) {}

// Both kinds of sales are off at first, since includedFlags_ starts at 0. SetIncludeRegular and
// SetIncludeConnect change only the flags, so call ModelToView afterwards to show them on the
// segments.
StatsSaleTypeVM::StatsSaleTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, statsSaleTypes) {}

SaleListTypeVM::SaleListTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, saleTypes) {}

SaleListAssetTypeVM::SaleListAssetTypeVM(ISegmentsMultiVM& select) : ListFilterVM(select, saleAssetTypes) {}

} // namespace Velmora

/*
 * Builds a page of thumbnails and a page of sales figures for one term, and queries the sales only
 * if the term is in use.
 */
#include "previews/TermPreview.h"

#include "agency/Sales.h"
#include "catalogue/Asset.h"
#include "catalogue/Term.h"
#include "previews/Preview.h"
#include "previews/SalesSummary.h"

namespace Velmora {

// The pointer is taken by value, so the term stays alive while the coroutine waits for the query.
Task<Html> TermPreview::SingleInfo(std::shared_ptr<Term> term) {
    const int count = term->Sales().UseCount();
    if (count == 0)
        co_return {};
    // The query returns at most MaxThumbs assets, while the heading below gives the full count.
    const auto best = co_await Dbs::Sales().FindAssetsWithTermSortedByRoyalty(term->ID(), Preview::MaxThumbs);
    Html thumbs;
    Preview::AppendThumbs(thumbs, best, true, Preview::MaxThumbs);
    const Html heading = Html(Env::rsc(Phrase::AssetsWithCount, count)) << Preview::OnlyFirstXShown(count);
    co_return Preview::Title(term->Text()) << Preview::Section(heading, thumbs);
}

Task<Html> TermPreview::SingleStats(std::shared_ptr<Term> term) {
    if (term->Sales().UseCount() == 0)
        co_return {};
    SalesSummary summary;
    summary.Add(term->Sales());
    summary.MasterIDs = co_await Dbs::Sales().GetMasterIDsOfAssetsWithTerms({term->ID()});
    co_return co_await SalesSummary::BuildPage(term->Text(), std::move(summary),
                                               SalesSummary::Rates::PerDownloadAndAsset);
}

} // namespace Velmora

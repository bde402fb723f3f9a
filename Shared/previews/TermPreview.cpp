#include "previews/TermPreview.h"

#include "agency/Sales.h"
#include "catalogue/Asset.h"
#include "catalogue/Term.h"
#include "previews/Preview.h"
#include "previews/SalesSummary.h"

namespace Velmora {

void TermPreview::AppendSingleInfo(Html& page, const std::shared_ptr<Term>& term) {
    const int count = term->Sales().UseCount();
    if (count == 0)
        return;
    Html thumbs;
    Preview::AppendThumbs(thumbs, Dbs::Sales().SortedAssetsOfTerm(term->ID()), true, Preview::MaxThumbs);
    page << Preview::Title(term->Text())
         << Preview::Section(Html(Env::rsc(Phrase::AssetsWithCount, count)) << Preview::OnlyFirstXShown(count), thumbs);
}

Task<Html> TermPreview::SingleStats(std::shared_ptr<Term> term) {
    if (term->Sales().UseCount() == 0)
        co_return {};
    SalesSummary summary;
    summary.Add(term->Sales());
    summary.MasterIDs = co_await Dbs::Sales().MasterIDsOfTerms({term->ID()});
    co_return co_await SalesSummary::Page(term->Text(), std::move(summary), SalesSummary::Rates::PerAssetToo);
}

} // namespace Velmora

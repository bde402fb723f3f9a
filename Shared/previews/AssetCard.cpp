#include "agency/SaleAggregate.h"
#include "catalogue/Asset.h"
#include "previews/AssetPreview.h"
#include "runtime/Util.h"

namespace Velmora {

Html AssetPreview::ConstructImageTag(const Asset& asset, ImgSize size, bool withStatistics) {
    Html hover;
    if (withStatistics)
        hover = Html::Of("{}: {}\n{}: {}", Phrase::Royalty,
                         Preview::Amount(Util::As2DecimalString(asset.Sales().Royalty.ToDecimal())), Phrase::Downloads,
                         Preview::Count(asset.Sales().Downloads));
    return Preview::Picture(size, asset.ID(), asset.UpdatedAt().value_or(asset.AddedAt()), hover);
}

void AssetPreview::AppendCard(Html& page, const Asset& asset, QStringView badgeStyle, QStringView badgeIcon,
                              const Html& badgeText, const std::vector<Html>& extraLines) {
    const Html link = Html::Of(R"(href="{}" title="{}{}{}")", PageLinks::GoToBatch(asset.ID()), Phrase::GoToBatch,
                               Literals::LabelSeparator, asset.BatchName());
    Html lines;
    for (const Html& line : extraLines)
        lines << line;
    page << Html::Of(
        R"(<div class="card"><a class="thumb" {}>{}</a><div class="about">)"
        R"(<div><span class="badge {}">{}{}</span> <span class="id">{}</span></div>)"
        R"(<div class="name">{}</div>{}</div><a class="quiet" role="button" {}>{}</a></div>)",
        link, Preview::Picture(ImgSize::Small, asset.ID(), asset.UpdatedAt().value_or(asset.AddedAt()), asset.Title()),
        badgeStyle, Preview::Icon(badgeIcon), badgeText, asset.MasterID(), Util::TruncateString(asset.Title(), 100),
        lines.IsEmpty() ? Html() : Html::Of(R"(<div class="lines">{}</div>)", lines), link, Preview::Icon(u"Batches"));
}

} // namespace Velmora

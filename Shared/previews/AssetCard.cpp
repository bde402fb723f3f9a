/*
 * Turns an asset into small pieces of HTML: a picture, a link to its batch, an icon button and a
 * whole card. The pieces build on each other: AppendCard wraps the picture in the LinkToBatch link
 * and ends with ButtonToBatch, which puts the same kind of link around an icon. No state is kept
 * between calls.
 */
#include "agency/SaleAggregate.h"
#include "catalogue/Asset.h"
#include "previews/AssetPreview.h"
#include "runtime/Util.h"

namespace Velmora {

Html AssetPreview::ConstructImageTag(const Asset& asset, ImgSize size, bool withStatistics) {
    Html toolTip;
    // Without statistics, the tooltip stays empty and the sales aren't read.
    if (withStatistics)
        toolTip = Html::Format("{}: {}\n{}: {}", Phrase::Royalty,
                               Preview::AddDollarSign(Util::As2DecimalString(asset.Sales().Royalty.ToDecimal())),
                               Phrase::Downloads, Preview::FormatNumber(asset.Sales().Downloads));
    return Preview::Picture(size, asset.ID(), asset.UpdatedAt().value_or(asset.AddedAt()), toolTip);
}

Html AssetPreview::LinkToBatch(const Asset& asset, const Html& status) {
    // The label is the title, followed by a comma and the status, such as "Red boat, Active". An
    // empty status also drops the comma, which leaves "Red boat".
    return Html::Format(R"(href="{}" title="{}{}{}" aria-label="{}{}{}")", PageLinks::GetLinkToAssetInBatch(asset.ID()),
                        Phrase::GoToBatch, Literals::LabelSeparator, asset.BatchName(), asset.TitleOrFileName(),
                        QStringView(status.IsEmpty() ? u"" : u", "), status);
}

Html AssetPreview::ButtonToBatch(const Asset& asset, QStringView style, const Html& status) {
    return Html::Format(R"(<a class="{}" role="button" {}>{}</a>)", style, LinkToBatch(asset, status),
                        Preview::Icon(u"Batches"));
}

void AssetPreview::AppendCard(Html& page, const Asset& asset, QStringView badgeStyle, QStringView badgeIcon,
                              const Html& badgeText, const std::vector<Html>& extraLines) {
    Html lines;
    for (const Html& line : extraLines)
        lines << line;
    // The badge text also goes to the button as its status, while the label of the picture's link
    // has the title alone.
    page << Html::Format(
        // Remove the picture's link from the Tab order, because the button in the same card leads to the same place.
        R"(<div class="card"><a class="thumb" tabindex="-1" {}>{}</a><div class="about">)"
        R"(<div class="status"><span class="badge {}">{}{}</span> <span class="id">{}</span></div>)"
        R"(<div class="name">{}</div>{}</div>{}</div>)",
        LinkToBatch(asset),
        Preview::Picture(ImgSize::Small, asset.ID(), asset.UpdatedAt().value_or(asset.AddedAt()), asset.Title()),
        badgeStyle, Preview::Icon(badgeIcon), badgeText, asset.MasterID(), Util::TruncateString(asset.Title(), 100),
        lines.IsEmpty() ? Html() : Html::Format(R"(<div class="lines">{}</div>)", lines),
        ButtonToBatch(asset, u"quiet", badgeText));
}

} // namespace Velmora

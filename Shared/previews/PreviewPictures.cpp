/*
 * Builds the HTML of pictures, from a single image to strips of thumbnails. The functions that
 * append to a page first collect the thumbnails in a fragment of their own, then wrap it in one
 * container. A page with justified thumbnails also needs the rules from JustifiedImgGridCSSStyle.
 */
#include "catalogue/Asset.h"
#include "previews/AssetPreview.h"
#include "previews/Preview.h"

namespace Velmora {

Html Preview::Picture(ImgSize size, const QUuid& recordID, const DateTime& changedAt, const Html& toolTip) {
    // Without an image file, an icon takes its place, and the tooltip is dropped.
    if (!Img::ImageExists(size, recordID, ImgType::jpg))
        return Html::Format(R"(<span class="no-picture">{}</span>)", Icon(u"Assets"));
    return Html::Format(R"(<img src="{}" title="{}" alt="">)", PageLinks::GetPictureAddress(size, recordID, changedAt),
                        toolTip);
}

Html Preview::MainPicture(const Html& picture, bool isSmall) {
    return Html::Format(R"(<div class="stage{}">{}</div>)", QStringView(isSmall ? u" small" : u""), picture);
}

Html Preview::Thumb(const Asset& asset, bool withCaption, bool markDeleted) {
    Html picture = AssetPreview::ConstructImageTag(asset, ImgSize::Small, true);
    // Remove the picture's link from the Tab order, because the button beside it leads to the same place.
    if (withCaption)
        picture = Html::Format(R"(<a tabindex="-1" {}>{}</a>{})", AssetPreview::LinkToBatch(asset), picture,
                               AssetPreview::ButtonToBatch(asset, u"caption"));
    return Html::Format(R"(<div class="thumb{}">{}</div>)",
                        QStringView(markDeleted && asset.IsDeleted() ? u" deleted" : u""), picture);
}

Html Preview::ThumbList(const Html& thumbs) {
    return Html::Format(R"(<div class="thumbs">{}</div>)", thumbs);
}

void Preview::AppendThumbs(Html& page, std::span<const std::shared_ptr<Asset>> assets, bool withCaption, int max,
                           bool markDeleted) {
    Html thumbs;
    // The minimum is needed because first() must not get more than the span holds: of 5 assets
    // with a max of 20, it takes 5. A negative max becomes a huge number, so it sets no limit.
    for (const auto& asset : assets.first(std::min(assets.size(), size_t(max))))
        thumbs << Thumb(*asset, withCaption, markDeleted);
    page << ThumbList(thumbs);
}

void Preview::AppendJustifiedThumbs(Html& page, std::span<const std::shared_ptr<Asset>> assets, int max) {
    Html thumbs;
    for (const auto& asset : assets.first(std::min(assets.size(), size_t(max))))
        thumbs << Html::Format("<a>{}</a>", AssetPreview::ConstructImageTag(*asset, ImgSize::Small, true));
    page << Html::Format(R"(<div class="justified">{}</div>)", thumbs);
}

Html Preview::JustifiedImgGridCSSStyle() {
    // The pictures grow to fill their row. The invisible last item grows 1000 times as fast, so it
    // takes nearly all the free space of the last row, and a few leftover pictures aren't
    // stretched.
    return Html::Format("<style>.justified { display: flex; flex-wrap: wrap; gap: 6px }"
                        ".justified > a { flex: auto; height: var(--thumb) }"
                        ".justified img { height: 100%; min-width: 100%; object-fit: cover }"
                        ".justified::after { content: ''; flex: 1000 }</style>");
}

void Preview::AppendForeignThumbs(Html& page, const QStringList& addresses, int max) {
    Html thumbs;
    // The limit applies before the check: with a max of 10 and 3 unsuitable addresses among the
    // first 10, only 7 pictures appear.
    for (const QString& address : addresses.mid(0, max))
        if (const QString web = PageLinks::GetIfWebAddress(address); !web.isEmpty())
            thumbs << Html::Format(R"(<a class="thumb" href="{}"><img src="{}" alt=""></a>)", web, web);
    page << ThumbList(thumbs);
}

} // namespace Velmora

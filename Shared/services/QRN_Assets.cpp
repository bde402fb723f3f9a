#include "services/QRN_Assets.h"

#include "backend/API.h"
#include "catalogue/Refs.h"
#include "catalogue/Term.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "services/ServiceProtocol.h"
#include "settings/Admin.h"
#include "vocabulary/ControlledValues.h"

#include <QRegularExpression>

namespace Velmora {

using namespace ServiceProtocol::Images;

namespace {

qint32 ParseDimension(const QString& frameSize, int group) {
    static const QRegularExpression size(QStringLiteral(R"((\d+)\s*x\s*(\d+))"),
                                         QRegularExpression::CaseInsensitiveOption);
    return size.match(frameSize).captured(group).toInt();
}

qint32 FindLargest(const std::vector<QRN_download_size>& sizes, qint32 (QRN_download_size::*dimension)() const) {
    qint32 largest = 0;
    for (const auto& size : sizes)
        largest = std::max(largest, (size.*dimension)());
    return largest;
}

template <typename Hit>
std::vector<const QRN_Asset*> GetPointers(const std::vector<Hit>& hits) {
    std::vector<const QRN_Asset*> pointers;
    pointers.reserve(hits.size());
    for (const Hit& hit : hits)
        pointers.push_back(&hit);
    return pointers;
}

} // namespace

std::shared_ptr<Term> QRN_keyword::AsTerm() const {
    return std::make_shared<Term>(Term::IDFromString(keyword_id).value_or(0), text.value_or(QString()));
}

qint32 QRN_download_size::Width() const {
    return ParseDimension(frame_size, 1);
}

qint32 QRN_download_size::Height() const {
    return ParseDimension(frame_size, 2);
}

// Conversions of the API's values into those of the catalogue

const Country* QRN_Asset::Country() const {
    return Refs::Countries().GetForKRTCode(country);
}

std::optional<DateTime> QRN_Asset::DateSubmitted() const {
    return API::DateAsUnspecifiedKind(date_submitted);
}

QString QRN_Asset::GetArtistWithoutPlaceholder() const {
    return QString(artist).remove(ControlledValues::GetValues(FieldDef::VisualColor).front());
}

qint32 QRN_Asset::ValidKeywordCount() const {
    return qint32(std::ranges::count_if(keywords, [](const QRN_keyword& k) { return k.text != QString(); }));
}

std::vector<std::shared_ptr<Term>> QRN_Asset::Terms() const {
    std::vector<std::shared_ptr<Term>> terms;
    // Skip a term without an ID or a text. It would appear as an empty keyword.
    for (const auto& keyword : keywords)
        if (auto term = keyword.AsTerm(); term->ID() != 0 && term->IsValid())
            terms.push_back(std::move(term));
    return terms;
}

QString QRN_Asset::VisualColor() const {
    return color_type ? ControlledValues::GetValue(FieldDef::VisualColor, *color_type == Color ? 2 : 1) : QString();
}

bool QRN_Asset::HasRelease() const {
    const QString statement = allowed_use.release_info.toLower();
    return statement.contains(ReleasedMarker) && !statement.contains(NotReleasedMarker);
}

bool QRN_Asset::EditorialUse() const {
    return allowed_use.how_can_i_use_it.toLower().contains(EditorialMarker);
}

AssetLumbreCollection QRN_Asset::LumbreCollection() const {
    if (collection_code == BriselCollection)
        return AssetLumbreCollection::Brisel;
    if (collection_code == TalliskCollection)
        return AssetLumbreCollection::Tallisk;
    if (VL::IsFirstReportToBackend(AppEvent::UnknownImageCollection, collection_code))
        VL::ReportAppEvent(AppEvent::UnknownImageCollection, nullptr, AsJson());
    return AssetLumbreCollection::None;
}

QString QRN_Asset::AsJson() const {
    return QString::fromUtf8(Json::Write(*this));
}

qint64 QRN_Image::LumbreID() const {
    bool isNumber = false;
    const qint64 number = alternative_ids.LumbrePhoto.toLongLong(&isNumber);
    return isNumber ? number : -1;
}

AssetType QRN_Image::AssetType() const {
    if (graphical_style == IllustrationStyle)
        return Dbs::Admin().DomainIsLUMBRE() ? AssetType::Illustration : AssetType::Photo;
    const bool isPhoto = graphical_style == PhotoStyle;
    if (isPhoto && asset_family == EditorialFamily)
        return AssetType::EditorialPhoto;
    const AppEvent unknown = isPhoto ? AppEvent::UnknownAssetFamily : AppEvent::UnknownGraphicalStyle;
    if ((!isPhoto || asset_family != CreativeFamily)
        && VL::IsFirstReportToBackend(unknown, isPhoto ? asset_family : graphical_style))
        VL::ReportAppEvent(unknown, nullptr,
                           QStringLiteral("Family %1, style %2: %3")
                               .arg(asset_family, graphical_style, QString::fromUtf8(Json::Write(*this))));
    return AssetType::Photo;
}

AssetType QRN_Video::AssetType() const {
    return asset_family == EditorialFamily ? AssetType::EditorialVideo : AssetType::Video;
}

// Addresses of previews, and other data of the files

QString QRN_Asset::GetThumbUrl(const char* sizeName, bool watermarked) const {
    for (const auto& size : display_sizes)
        if (size.is_watermarked == watermarked && size.name == QLatin1StringView(sizeName))
            return size.uri;
    return {};
}

bool QRN_Asset::IsVideo() const {
    return !GetThumbUrl(VideoSize, true).isEmpty();
}

QString QRN_Asset::Thumb507Url() const {
    return IsVideo() ? QString() : GetThumbUrl(Size507, true);
}

QString QRN_Asset::Thumb612Url() const {
    return GetThumbUrl(IsVideo() ? VideoSize : CompSize, true);
}

QString QRN_Asset::Thumb1024Url() const {
    return IsVideo() ? QString() : GetThumbUrl(Size1024, true);
}

QString QRN_Asset::Thumb2048Url() const {
    return IsVideo() ? QString() : GetThumbUrl(Size2048, true);
}

QString QRN_Asset::VideoThumbUrl() const {
    return IsVideo() ? GetThumbUrl(CompSize, true) : QString();
}

QString QRN_Asset::ThumbNoWaterUrl() const {
    return IsVideo() ? QString() : GetThumbUrl(ThumbSize, false);
}

QString QRN_Asset::NonWatermarkedThumbUrl(bool isVideo) const {
    return GetThumbUrl(isVideo ? VideoSize : CompSize, false);
}

QString QRN_Asset::GetReferralUrl(const QString& siteName) const {
    const auto found = std::ranges::find(referral_destinations, siteName, &QRN_referral_destination::site_name);
    return found == referral_destinations.end() ? QString() : found->uri;
}

qint32 QRN_Asset::LargestDownloadWidth() const {
    return FindLargest(download_sizes, &QRN_download_size::Width);
}

qint32 QRN_Asset::LargestDownloadHeight() const {
    return FindLargest(download_sizes, &QRN_download_size::Height);
}

std::optional<std::vector<const QRN_Asset*>> QRN_Assets::assets(bool ofVideos) const {
    const auto pointersTo = [](const auto& hits) { return hits ? std::optional(GetPointers(*hits)) : std::nullopt; };
    return ofVideos ? pointersTo(videos) : pointersTo(images);
}

} // namespace Velmora

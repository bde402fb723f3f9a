#include "services/FIR_Brief.h"

#include "base/HttpClient.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "services/ServiceProtocol.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batch.h"

#include <QRegularExpression>
#include <QUrl>

namespace Velmora {

namespace Feed = ServiceProtocol::Feed;

namespace {

QString AddressAsHTML(const QString& address) {
    const bool isWeb =
        address.startsWith("https://", Qt::CaseInsensitive) || address.startsWith("http://", Qt::CaseInsensitive);
    return isWeb ? address.toHtmlEscaped() : QString();
}

QString LinesAsHTML(const QString& text) {
    static const QRegularExpression lineBreak(QStringLiteral("\r\n|\r|\n"));
    return text.toHtmlEscaped().replace(lineBreak, "<br>");
}

QString LinkAsHTML(const QString& address, const QString& text) {
    return "<li><a href=\"" + AddressAsHTML(address) + "\">" + text.toHtmlEscaped() + "</a></li>";
}

template <typename Item>
QString JoinedAsHTML(const std::vector<Item>& items, const char* after = "") {
    QString html;
    for (const Item& item : items)
        html += item.asHTML() + after;
    return html;
}

template <typename Item>
QString ListAsHTML(const QString& title, const std::vector<Item>& items) {
    return FIR_Briefs::TitleAsHTML(title) + "<ul>" + JoinedAsHTML(items) + "</ul>";
}

template <typename Type>
bool HasRoleForAnyType(const FIR_Brief& brief, bool (Roles::*hasRole)(Type) const) {
    const Roles& roles = Dbs::Admin().Data().Roles;
    return (brief.IsStills() && (roles.*hasRole)(Type::Photo)) || (brief.IsVideo() && (roles.*hasRole)(Type::Video))
           || (brief.IsIllustration() && (roles.*hasRole)(Type::Illustration));
}

/// Converts a time to the user's time zone. The agency sends briefs with times in UTC, but the catalogue stores them as
/// local times.
std::optional<DateTime> ToLocalTime(const std::optional<DateTime>& time) {
    return time ? std::optional(time->ToLocal()) : std::nullopt;
}

} // namespace

// The text of a brief

QString FIR_Briefs::TitleAsHTML(const QString& text) {
    return "<p><b>" + text.toHtmlEscaped() + "</b></p>";
}

QString FIR_Bullet::asHTML() const {
    return bulletType == Feed::LinkBullet ? LinkAsHTML(linkDestination, bodyText)
                                          : "<li>" + bodyText.toHtmlEscaped() + "</li>";
}

QString FIR_BulletedList::Label() const {
    static const QRegularExpression wordStart(QStringLiteral("(\\p{Ll})(\\p{Lu})"));
    const QString words = QString(propertyName).replace(wordStart, "\\1 \\2");
    return words.left(1).toUpper() + words.mid(1);
}

QString FIR_BulletedList::asHTML() const {
    return ListAsHTML(Label(), bullets);
}

QString FIR_BulletedList::Regions() const {
    QStringList regions;
    for (const auto& bullet : bullets)
        regions << bullet.bodyText;
    return regions.join(", ");
}

QString FIR_Hyperlink::asHTML() const {
    return LinkAsHTML(url, label);
}

QString FIR_Image::asHTML() const {
    const QString secureUrl = IsLoopback(QUrl(url)) ? url : QString(url).replace("http://", "https://");
    return "<figure><img src=\"" + AddressAsHTML(secureUrl) + "\" alt=\"\"><figcaption>" + artist.toHtmlEscaped()
           + "</figcaption></figure>";
}

QString FIR_LocalizedInfo::Summary() const {
    return LinesAsHTML(summary);
}

QString FIR_LocalizedInfo::asHTML() const {
    return "<p>" + Summary() + "</p>" + JoinedAsHTML(bulletedLists)
           + (hyperlinks ? ListAsHTML(Env::rsc(Phrase::BriefLinks), *hyperlinks) : QString());
}

QString FIR_LocalizedInfo::Regions() const {
    const auto found = std::ranges::find(bulletedLists, QString(Feed::RegionsList), &FIR_BulletedList::propertyName);
    return found == bulletedLists.end() ? QString() : found->Regions();
}

QString FIR_Brief::BodyFallback() const {
    return LinesAsHTML(description);
}

QString FIR_Brief::ExampleImages() const {
    return JoinedAsHTML(exampleImages, "\n");
}

const FIR_LocalizedInfo* FIR_Brief::LocalizedInfo() const {
    const QString& code = Dbs::Options().Data().UILanguage;
    const auto found = std::ranges::find_if(Languages, [&](const char* language) { return code == language; });
    const auto& info = localized[found == Languages.end() ? 0 : size_t(found - Languages.begin())];
    return info ? &*info : nullptr;
}

// Which users and assets a brief is meant for

bool FIR_Brief::LumbreOnly() const {
    return GetTag(Feed::LumbreOnlyTag);
}

bool FIR_Brief::QuarrinOnly() const {
    return GetTag(Feed::QuarrinOnlyTag);
}

bool FIR_Brief::ShowOnDesktop() const {
    return GetTag(Feed::DesktopTag);
}

bool FIR_Brief::ShowOnMobile() const {
    return GetTag(Feed::MobileTag);
}

bool FIR_Brief::ExclusiveQuarrin() const {
    return GetTag(Feed::ExclusiveQuarrinTag);
}

bool FIR_Brief::ExclusiveLumbre() const {
    return GetTag(Feed::ExclusiveLumbreTag);
}

bool FIR_Brief::NonExclusiveLumbre() const {
    return GetTag(Feed::NonExclusiveLumbreTag);
}

bool FIR_Brief::IsStills() const {
    return contentTypes.contains(Feed::Stills);
}

bool FIR_Brief::IsVideo() const {
    return contentTypes.contains(Feed::Video);
}

bool FIR_Brief::IsIllustration() const {
    return contentTypes.contains(Feed::Illustration);
}

bool FIR_Brief::IsFernick() const {
    return title.contains(Feed::FernickMarker, Qt::CaseInsensitive);
}

bool FIR_Brief::UserCanUploadOneOfTheTypes() const {
    return HasRoleForAnyType<BatchType>(*this, &Roles::UserCanUpload);
}

bool FIR_Brief::UserIsLumbreExclusiveForOneOfTheTypes() const {
    return HasRoleForAnyType<MediaType>(*this, &Roles::UserIsExclusiveToLumbre);
}

ModelType FIR_Brief::ModelType() const {
    if (modelRequirements == Feed::NoModels)
        return ModelType::None;
    return modelRequirements == Feed::ModelsRequired ? ModelType::Required : ModelType::Optional;
}

BriefType FIR_Brief::BriefType() const {
    return briefType == Feed::CustomType ? BriefType::Custom : BriefType::Creative;
}

const FIR_Brief* FIR_Briefs::GetForMeId(const QString& meId) const {
    const auto found = std::ranges::find(*this, meId, &FIR_Brief::meId);
    return found == end() ? nullptr : &*found;
}

void ReadFromKRT(BriefFields& brief, const FIR_Brief& feed) {
    const FIR_LocalizedInfo* local = feed.LocalizedInfo();
    brief.KRTID = feed.id;
    brief.MEID = feed.meId.trimmed();
    brief.Title = local ? local->title.value_or(feed.title) : feed.title;
    brief.TitleInEnglish = feed.title;
    brief.Body = local ? local->asHTML() : feed.BodyFallback();
    brief.Regions = local ? local->Regions() : QString();
    brief.ExampleImages = feed.ExampleImages();
    brief.ModelType = feed.ModelType();
    brief.StartsAt = ToLocalTime(feed.startDate);
    brief.ExpiresAt = ToLocalTime(feed.endDate);
    brief.ThumbUrl = feed.backgroundImageUrl;
    brief.Type = feed.BriefType();
    brief.RewardPoints = feed.rewardValue;
    brief.Set(BriefFlag::ExclusivesOnly, feed.ExclusivesOnly());
    brief.Set(BriefFlag::IsStills, feed.IsStills());
    brief.Set(BriefFlag::IsVideo, feed.IsVideo());
    brief.Set(BriefFlag::IsIllustration, feed.IsIllustration());
    brief.Set(BriefFlag::AlwaysNeeded, false);
    brief.Set(BriefFlag::NegativeDaysRemaining, false);
    brief.Keywords = {};
    for (const QString& word : feed.freewords)
        brief.Keywords.Add(word, true);
}

} // namespace Velmora

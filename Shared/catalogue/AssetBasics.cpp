/*
 * Derives facts about an asset from its type, status and collection code: the API type for the
 * portal, how far the submission has come, and the texts and sort orders to show. The status texts
 * and orders come from one table, and the collection checks compare a code with fixed lists. The
 * error checks and the nomination build on StatusIsPastSubmit, so a change there reaches all of
 * them. Nothing here modifies an asset.
 */
#include "catalogue/Asset.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batch.h"

#include <algorithm>

namespace Velmora {

namespace {

/// Codes of the collections that belong to the premium collection, Tallisk Plus.
constexpr QStringView PremiumCodes[] = {u"TPS", u"TPV"};
/// Assets in these collections are on sale only at Lumbre, not at Quarrin.
constexpr QStringView OutsidePortfolioCodes[] = {u"LB4", u"LB1"};
constexpr QStringView OtherLumbreCodes[] = {u"LB2", u"LB3"};

template <typename Range, typename T>
bool Contains(const Range& range, const T& value) {
    return std::ranges::find(range, value) != std::end(range);
}

struct StatusDisplay {
    AssetStatus status;
    Phrase phrase;
    qint32 order;
    /// The text that replaces `phrase` while the asset is being uploaded. NoText if `phrase` stays.
    Phrase uploadingPhrase = Phrase::NoText;
    // Zero means that the asset keeps `order` during an upload, so an uploading order must not be
    // zero.
    qint32 uploadingOrder = 0;
};

// The uploading orders are far below the normal ones, which moves running uploads towards the top.
// A queued asset goes from 400 to 4: behind New with 0, but before Ready with 100.
constexpr StatusDisplay StatusDisplays[] = {
    {AssetStatus::New, Phrase::New, 0},
    {AssetStatus::Ready, Phrase::Ready, 100},
    {AssetStatus::ReadyReleases, Phrase::ReleasesToUpload, 200},
    {AssetStatus::ReadySubmit, Phrase::ReadyToSubmit, 300},
    {AssetStatus::Queued, Phrase::Queued, 400, Phrase::Uploading, 4},
    {AssetStatus::QueuedReleases, Phrase::ReleasesQueued, 500, Phrase::UploadingReleases, 5},
    {AssetStatus::QueuedSubmit, Phrase::QueuedToSubmit, 600, Phrase::Submitting, 6},
    {AssetStatus::Submitted, Phrase::Submitted, 700},
    {AssetStatus::Revise, Phrase::ToRevise, 800},
    {AssetStatus::Resubmitted, Phrase::Resubmitted, 900},
    {AssetStatus::ReadyResubmit, Phrase::ReadyToResubmit, 1000},
    {AssetStatus::QueuedResubmit, Phrase::QueuedToResubmit, 1100, Phrase::Resubmitting, 11},
    {AssetStatus::Active, Phrase::Active, 1200},
    {AssetStatus::Rejected, Phrase::Rejected, 1300},
    {AssetStatus::Withdrawn, Phrase::Inactive, 1400},
    {AssetStatus::Invalid, Phrase::InvalidFile, 1500},
    {AssetStatus::Deleted, Phrase::Deleted, 1600},
};
constexpr StatusDisplay UnknownStatusDisplay = {AssetStatus::Unknown, Phrase::Unknown, 1700};

// A status without a row in the table gets the display for Unknown, whose order 1700 puts it
// behind all rows.
const StatusDisplay& GetStatusDisplay(AssetStatus status) {
    const auto display = std::ranges::find(StatusDisplays, status, &StatusDisplay::status);
    return display == std::end(StatusDisplays) ? UnknownStatusDisplay : *display;
}

} // namespace

AssetAPIType Asset::APIType() const {
    // The portal has only one type for illustrations and one for editorial videos, whether the account belongs to
    // Quarrin or to Lumbre.
    if (Type() == AssetType::Illustration)
        return AssetAPIType::LumbreIllustration;
    if (Type() == AssetType::EditorialVideo)
        return AssetAPIType::QuarrinEditorialVideo;
    // The two types above must not get here: for an illustration on Quarrin and an editorial video
    // on Lumbre, the result would be None.
    return AssetAPITypeForType(Type());
}

// The result depends on the current domain as well as on the type, so it must not be kept across a
// change of the domain. None means that the domain has no API type of its own for this asset type.
AssetAPIType Asset::AssetAPITypeForType(AssetType type) {
    const bool isQuarrin = Dbs::Admin().DomainIsQUARRIN();
    switch (type) {
    case AssetType::Photo:
        return isQuarrin ? AssetAPIType::QuarrinPhoto : AssetAPIType::LumbrePhoto;
    case AssetType::EditorialPhoto:
        return isQuarrin ? AssetAPIType::QuarrinEditorialPhoto : AssetAPIType::LumbreEditorialPhoto;
    case AssetType::Illustration:
        return isQuarrin ? AssetAPIType::None : AssetAPIType::LumbreIllustration;
    case AssetType::Video:
        return isQuarrin ? AssetAPIType::QuarrinVideo : AssetAPIType::LumbreVideo;
    case AssetType::EditorialVideo:
        return isQuarrin ? AssetAPIType::QuarrinEditorialVideo : AssetAPIType::None;
    case AssetType::None:
        break;
    }
    return AssetAPIType::None;
}

// Submitted isn't included, because the portal has yet to decide on such an asset. SuppressErrors
// adds it separately.
bool Asset::StatusIsPastSubmit() const {
    using enum AssetStatus;
    return IsOneOf(Status(), {Active, Rejected, Withdrawn, Deleted});
}

bool Asset::IsSentBack() const {
    using enum AssetStatus;
    // Unlike the other checks here, this one reads the stored status, not the result of Status().
    return IsOneOf(StoredStatus(), {Revise, ReadyResubmit, QueuedResubmit});
}

bool Asset::SuppressErrors() const {
    return StatusIsPastSubmit() || Status() == AssetStatus::Submitted;
}

bool Asset::IgnoreKeywordErrors() const {
    return SuppressErrors() || Status() == AssetStatus::Invalid;
}

AssetTPlusNomination Asset::Nomination() const {
    using enum AssetTPlusNomination;
    // Acceptance is checked first, so it wins over a nomination. An accepted asset without a
    // nomination counts as AcceptedUnasked only if it was submitted with VL. Otherwise it is
    // Accepted, as nobody can tell here whether it was nominated elsewhere.
    if (TPlusAccepted())
        return SubmittedWithVL() && !TPlusNominated() ? AcceptedUnasked : Accepted;
    if (!TPlusNominated())
        return None;
    // The same nomination changes its name with the status: it is Nominated up to and including
    // Submitted, and Submitted from Active, Rejected, Withdrawn or Deleted on.
    return StatusIsPastSubmit() ? Submitted : Nominated;
}

QString Asset::StatusAsStr(AssetStatus status, bool uploading) {
    const StatusDisplay& display = GetStatusDisplay(status);
    // Only rows with an uploading phrase react to `uploading`: Queued becomes Uploading, while
    // Ready stays Ready.
    return Env::rsc(uploading && display.uploadingPhrase != Phrase::NoText ? display.uploadingPhrase : display.phrase);
}

qint32 Asset::StatusAsSortOrder(AssetStatus status, bool uploading) {
    const StatusDisplay& display = GetStatusDisplay(status);
    return uploading && display.uploadingOrder ? display.uploadingOrder : display.order;
}

QString Asset::TypeAsStr(AssetType type) {
    switch (type) {
    case AssetType::Photo:
        return Env::rsc(Phrase::Photo);
    case AssetType::EditorialPhoto:
        return Env::rsc(Phrase::EditorialPhoto);
    case AssetType::Illustration:
        return Env::rsc(Phrase::Illustration);
    case AssetType::Video:
        return Env::rsc(Phrase::Video);
    case AssetType::EditorialVideo:
        return Env::rsc(Phrase::EditorialVideo);
    case AssetType::None:
        break;
    }
    return Literals::UnknownCode.toString();
}

MediaType Asset::MediaTypeFromType(AssetType type) {
    switch (type) {
    case AssetType::Photo:
    case AssetType::EditorialPhoto:
        return MediaType::Photo;
    case AssetType::Illustration:
        return MediaType::Illustration;
    case AssetType::Video:
    case AssetType::EditorialVideo:
        return MediaType::Video;
    case AssetType::None:
        break;
    }
    return MediaType::None;
}

bool Asset::IsEditorialFromType(AssetType type) {
    return type == AssetType::EditorialPhoto || type == AssetType::EditorialVideo;
}

// Converts by number, so the members of both enums have to keep matching numbers.
AssetType Asset::TypeForBatchType(BatchType type) {
    return Enum<AssetType>::CastOrDefault(qint64(type), AssetType::None);
}

QString Asset::NominationAsStr(AssetTPlusNomination nomination) {
    switch (nomination) {
    case AssetTPlusNomination::Accepted:
        return Env::rsc(Phrase::AcceptedForTalliskPlus);
    case AssetTPlusNomination::AcceptedUnasked:
        return Env::rsc(Phrase::TalliskPlus);
    // Nominations that are open or were only sent get no text, just like None.
    default:
        return {};
    }
}

QString Asset::ViewsIndicationAsStr(AssetViewsIndication indication) {
    switch (indication) {
    case AssetViewsIndication::Low:
        return Env::rsc(Phrase::Low);
    case AssetViewsIndication::Medium:
        return Env::rsc(Phrase::Medium);
    case AssetViewsIndication::High:
        return Env::rsc(Phrase::High);
    case AssetViewsIndication::None:
        break;
    }
    return {};
}

QString Asset::LumbreCollectionAsStr(AssetLumbreCollection collection) {
    return collection == AssetLumbreCollection::None ? QString()
                                                     : Enum<AssetLumbreCollection>::GetName(collection).toString();
}

// Only Tallisk can turn into TalliskPlus, and only with a premium code: Tallisk with "TPS" does,
// Tallisk with "LB2" stays as it is. Other raw values are returned whatever the code is.
AssetLumbreCollection Asset::LumbreCollectionFromRaw(AssetLumbreCollection raw, const QString& collectionCode) {
    return raw == AssetLumbreCollection::Tallisk && QuarrinCollectionIndicatesTalliskPlus(collectionCode)
               ? AssetLumbreCollection::TalliskPlus
               : raw;
}

// Tests the bit of each known warning, so bits in `raw` that belong to no member are dropped
// instead of ending up in the flags.
AssetContentWarnings Asset::ContentWarningsFromInt(qint32 raw) {
    AssetContentWarnings warnings;
    for (const auto& [warning, name] : EnumMembers<AssetContentWarning>)
        warnings.setFlag(warning, raw & qint32(warning));
    return warnings;
}

bool Asset::QuarrinCollectionIndicatesTalliskPlus(const QString& code) {
    return Contains(PremiumCodes, code);
}

bool Asset::QuarrinCollectionIndicatesNominationAccepted(const QString& code) {
    return QuarrinCollectionIndicatesTalliskPlus(code);
}

// An empty code means no, but an unknown code means yes. "TPS" and "LB2" are in the portfolio,
// "LB4" and "LB1" aren't.
bool Asset::QuarrinCollectionIndicatesInQuarrinPortfolio(const QString& code) {
    return !code.isEmpty() && !Contains(OutsidePortfolioCodes, code);
}

// Here an unknown or empty code means no. A new Lumbre code must therefore be added to one of the
// three lists.
bool Asset::QuarrinCollectionIndicatesLumbreUser(const QString& code) {
    return Contains(PremiumCodes, code) || Contains(OutsidePortfolioCodes, code) || Contains(OtherLumbreCodes, code);
}

} // namespace Velmora

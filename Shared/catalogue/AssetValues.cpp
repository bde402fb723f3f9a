/*
 * Derives further values from an asset's fields: publication state as text and sort key, clip
 * length, term count, collection name and index, and upload date. The two publication methods test
 * in the same order, status first, then validity, then the sites, so text and sort position agree.
 * The upload date falls back from the recorded one to an estimate.
 */
#include "catalogue/Asset.h"
#include "catalogue/DateMap.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Options.h"
#include "vocabulary/ControlledValues.h"

#include <limits>

namespace Velmora {

QString Asset::PublishedStr() const {
    if (Status() != AssetStatus::Active)
        return {};
    if (!PublishedValid())
        return Literals::UnknownCode.toString();
    QStringList sites;
    if (PublishedQUARRIN())
        sites << QStringLiteral("Quarrin");
    if (PublishedLUMBRE())
        sites << QStringLiteral("Lumbre");
    return sites.join(QStringLiteral(" + "));
}

// Sorts by state: 0 not active, 2 Lumbre only, 3 Quarrin only, 4 both, 5 not valid. An active,
// valid asset on neither site comes last.
qint32 Asset::PublishedSortOrder() const {
    if (Status() != AssetStatus::Active)
        return 0;
    if (!PublishedValid())
        return 5;
    if (PublishedLUMBRE())
        return PublishedQUARRIN() ? 4 : 2;
    return PublishedQUARRIN() ? 3 : std::numeric_limits<qint32>::max();
}

QString Asset::ClipLengthStr() const {
    return Util::TimeSpanWithFrames(ClipLength() / DateTime::TicksPerMillisecond, VideoFramerate());
}

QString Asset::UIName() const {
    return Env::rsc(IsEditorial() ? Phrase::EventID : Phrase::BriefID);
}

qint32 Asset::SmartTermCount() const {
    return Dbs::Options().Is(Switch::OnlyCountCVTerms) ? qint32(TermRefs().ValidCount()) : TermCount();
}

QString Asset::QuarrinCollectionName() const {
    return ControlledValues::GetKeyValue(FieldDef::Collection, CollectionCode());
}

qint32 Asset::CollectionIndex() const {
    return ControlledValues::GetKeyIndex(FieldDef::Collection, CollectionCode());
}

void Asset::SetCollectionIndex(qint32 agencyCollectionIndex) {
    SetCollectionCode(ControlledValues::GetKey(FieldDef::Collection, agencyCollectionIndex));
}

std::optional<DateTime> AssetFields::UploadedAt() const {
    if (KRTID.isEmpty() && MasterID.isEmpty() && LumbreID == -1)
        return {};
    // The agency's dates are in UTC, but they are stored without a time zone. Mark them as UTC, so that pages convert
    // them to local time.
    if (RawUploadedAt)
        return RawUploadedAt->GetKind() == DateTime::Kind::Unspecified ? RawUploadedAt->RelabelAs(DateTime::Kind::Utc)
                                                                       : RawUploadedAt;
    // With a KRTID but no recorded date, no guess is made. The estimate below is for assets
    // without a KRTID.
    if (!KRTID.isEmpty())
        return {};
    // The shoot date is the last resort, if the Lumbre ID yields no day.
    const auto day = DateMap::GetUploadDay(LumbreID);
    return day ? day : ShootDate;
}

} // namespace Velmora

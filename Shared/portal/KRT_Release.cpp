/*
 * Translates releases between the portal's texts and the program's enums and indexes. ReadFromKRT
 * fills a release through the accessors of KRT_Release, while the constructor of KRT_ReleaseCreate
 * builds the record to send. Both directions use the position in PortalProtocol::Genders as the
 * number of the ReleaseGender, so the list and the enum must keep the same order.
 */
#include "portal/KRT_Release.h"

#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "submission/Batch.h"
#include "submission/Ethnicity.h"

namespace Velmora {

ReleaseType KRT_Release::Type() const {
    // Any text other than the one for model releases, even an empty one, gives Property.
    return release_type == PortalProtocol::ModelRelease ? ReleaseType::Model : ReleaseType::Property;
}

ReleaseGender KRT_Release::Gender() const {
    // For an unknown text, `found` is the end of the list, so the index is the list's size, which
    // no listed gender has.
    const auto found = std::ranges::find(PortalProtocol::Genders, QStringView(model_gender));
    return Enum<ReleaseGender>::CastOrDefault(found - PortalProtocol::Genders.begin(), ReleaseGender::NotGiven);
}

ReleaseEnhanced KRT_Release::Enhanced() const {
    return !enhanced ? ReleaseEnhanced::NotAnswered : *enhanced ? ReleaseEnhanced::Yes : ReleaseEnhanced::No;
}

std::optional<DateTime> KRT_Release::BirthDate() const {
    if (model_date_of_birth.isEmpty())
        return {};
    try {
        return Util::ParseDateType_YYYY_MM_DD(model_date_of_birth, u'-');
    } catch (const Exception&) {
        // The text is masked because it is a person's birth date. An unreadable date is treated
        // like a missing one, so it doesn't stop the reading of the release.
        VL::ReportAppEvent(AppEvent::PortalDayUnreadable, std::current_exception(),
                           "Date: " + Util::MaskLettersAndDigits(model_date_of_birth));
        return {};
    }
}

std::vector<qint32> KRT_Release::Ethnicities() const {
    std::vector<qint32> indexes;
    for (const QString& name : model_ethnicities)
        if (const Ethnicity* ethnicity = Ethnicity::GetForKRTName(name))
            indexes.push_back(ethnicity->DbsIdx);
    return indexes;
}

KRT_ReleaseCreate::KRT_ReleaseCreate(const Batch& batch, const Release& release)
    : submission_batch_id(batch.KRTID()), file_name(release.GetFilenameForKRT()), mime_type(release.MimeType()) {
    const bool isModel = release.Type() == ReleaseType::Model;
    release_type = (isModel ? PortalProtocol::ModelRelease : PortalProtocol::PropertyRelease).toString();
    if (!isModel)
        return;
    // The cast turns a negative number into a huge one, so a single comparison rules out all
    // values without a name in the list. For those, model_gender stays unset.
    if (const auto gender = size_t(release.Gender()); gender < PortalProtocol::Genders.size())
        model_gender = PortalProtocol::Genders[gender].toString();
    if (release.Enhanced() != ReleaseEnhanced::NotAnswered)
        enhanced = release.EnhancedAsBool();
    if (const auto born = release.BirthDate())
        model_date_of_birth = born->Date().toString(Qt::ISODate);
    // From here on the list exists, so a model release without known ethnicities has an empty list
    // rather than none.
    model_ethnicities.emplace();
    for (const qint32 index : release.Data().Ethnicities)
        if (const Ethnicity* ethnicity = Ethnicity::GetForDbsIdx(index))
            model_ethnicities->push_back(ethnicity->KRTName);
}

void ReadFromKRT(Release& release, const KRT_Release& from) {
    release.StorageURL = from.storage_url;
    // The first four values are overwritten even if the portal has none: a missing birth date
    // clears the stored one. Ethnicities are only filled in if the release has none yet.
    release.Change([&](ReleaseFields& f) {
        f.Type = from.Type();
        f.Gender = from.Gender();
        f.Enhanced = from.Enhanced();
        f.BirthDate = from.BirthDate();
        if (f.Ethnicities.empty())
            f.Ethnicities = from.Ethnicities();
    });
}

} // namespace Velmora

#include "portal/KRT_Contribution.h"

#include "catalogue/Asset.h"
#include "catalogue/KeywordText.h"
#include "catalogue/PortalFields.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

namespace State = PortalProtocol::ContributionState;
using Contribution = KRT_Contribution;

/// State::Open isn't in this table, because Status() chooses between three statuses for it.
constexpr std::pair<QStringView, AssetStatus> StatusesByState[] = {
    {State::Submitted, AssetStatus::Submitted},      {State::Queued, AssetStatus::Submitted},
    {State::AwaitingReview, AssetStatus::Submitted}, {State::Accepted, AssetStatus::Active},
    {State::Published, AssetStatus::Active},         {State::Revisable, AssetStatus::Revise},
    {State::Rejected, AssetStatus::Rejected},        {State::Invalid, AssetStatus::Invalid},
    {State::Resubmitted, AssetStatus::Resubmitted},
};

/// Copies the texts of a contribution into an asset. KRT_Contribution::Fields calls it for every member. Skips members
/// that aren't texts, and texts that need a conversion of their own.
struct TextFieldCopier {
    Asset& asset;

    TextFieldCopier& operator()(const char*, const auto&) { return *this; }

    TextFieldCopier& operator()(const char* name, const QString& text) {
        static const auto fields = [] {
            QHash<QByteArray, const PortalField*> byName;
            for (const PortalField& field : PortalField::All())
                byName[Enum<FieldDef>::GetName(field.Def).toLatin1()] = &field;
            return byName;
        }();
        using Form = PortalField::MessageFormat;
        const PortalField* field = fields.value(name);
        if (field && field->Format == Form::Text)
            asset.SetField(field->Def, text);
        else if (field && field->Format == Form::ControlledValue)
            asset.SetField(field->Def, ControlledValues::GetValueIndex(field->Def, text));
        else if (field && field->Format == Form::ControlledKey)
            asset.SetField(field->Def, ControlledValues::GetKeyIndex(field->Def, text));
        return *this;
    }
};

/// Reports an unknown value only once in each run of the program, since a thousand contributions may have the same
/// value.
void ReportUnknownOnce(AppEvent event, const QString& unknownValue, const Contribution& contribution) {
    if (VL::IsFirstReportToBackend(event, unknownValue))
        VL::ReportAppEvent(event, nullptr, unknownValue + " in " + QString::fromUtf8(Json::Write(contribution)));
}

std::vector<qint32> GetValueIndexes(FieldDef field, const std::vector<QString>& texts) {
    std::vector<qint32> indexes;
    for (const QString& text : texts)
        if (const qint32 index = ControlledValues::GetValueIndex(field, text))
            indexes.push_back(index);
    return indexes;
}

/// True if the term's text has several meanings, as "crane" does for a bird and a machine.
bool HasAmbiguousText(const Term& term) {
    // A tag lists the meanings of a text. Tags::operator[] finds only tags of the current keyword language. The user
    // may have changed this language since the text was looked up, so use the operator of the base class, which finds
    // all tags.
    const PersistableRootCollection<Tag>& tags = Dbs::Tags();
    const auto tag = tags[KeywordText::Normalize(term.EnglishText())];
    return tag && tag->TermRefs().Count() > 1 && tag->TermRefs().Exists(term.ID());
}

/// Removes the folders from a path. Otherwise the portal could make the program read any file of this computer.
QString GetFileName(QString path) {
    return path.replace(u'\\', u'/').section(u'/', -1);
}

} // namespace

AssetStatus KRT_Contribution::Status() const {
    if (status == State::Open)
        return submitted_at ? AssetStatus::Submitted : submittable ? AssetStatus::ReadySubmit : AssetStatus::New;
    for (const auto& [text, meaning] : StatusesByState)
        if (status == text)
            return meaning;
    ReportUnknownOnce(AppEvent::UnknownContributionStatus, "Status " + status, *this);
    return AssetStatus::Unknown;
}

bool KRT_Contribution::IsSubmittedQueuedOrAccepted() const {
    return status == State::Submitted || status == State::Accepted || status == State::Queued
           || status == State::AwaitingReview;
}

bool KRT_Contribution::UploadIsInvalid() const {
    return status == State::Invalid;
}

bool KRT_Contribution::WasSubmittedAt(const std::optional<DateTime>& time) const {
    const auto getSeconds = [](const DateTime& t) { return t.Ticks() / DateTime::TicksPerSecond; };
    const auto submitted = SubmittedAt();
    return submitted && time ? getSeconds(*submitted) == getSeconds(*time) : submitted == time;
}

bool KRT_Contribution::HasUnrecordedSubmission(const Asset& asset) const {
    using enum AssetStatus;
    const auto recorded = asset.RevisedSubmission();
    // If the reviewers have sent the asset back, `recorded` is the date of the submission that they reviewed. If the
    // portal reports another date, somebody has submitted the asset again. Older versions of the program didn't store
    // `recorded`. Then assume that there is no new submission.
    const bool isRecorded = !SubmittedAt() || (asset.IsSentBack() && (!recorded || WasSubmittedAt(recorded)));
    return !isRecorded || IsOneOf(Status(), {Submitted, Resubmitted, Active, Rejected});
}

qint64 KRT_Contribution::LumbreID() const {
    return Asset::MasterIDAsNumber(lumbre_master_id);
}

const Country* KRT_Contribution::ShootCountry() const {
    return Refs::Countries().GetForKRTCode(country_of_shoot);
}

AssetContentWarnings KRT_Contribution::ContentWarnings() const {
    const auto& known = PortalProtocol::ContentWarnings;
    AssetContentWarnings warnings;
    for (const QString& warning : content_warnings)
        if (const auto found = std::ranges::find(known, QStringView(warning)); found != known.end())
            warnings |= AssetContentWarning(1 << (found - known.begin()));
        else
            ReportUnknownOnce(AppEvent::UnknownContentWarning, "Warning " + warning, *this);
    return warnings;
}

AssetLumbreCollection KRT_Contribution::LumbreCollection() const {
    if (collection_cfw_name == PortalProtocol::Collection::Brisel)
        return AssetLumbreCollection::Brisel;
    if (collection_cfw_name == PortalProtocol::Collection::Tallisk)
        return Status() == AssetStatus::Active && nominate_for_tallisk_plus ? AssetLumbreCollection::TalliskPlus
                                                                            : AssetLumbreCollection::Tallisk;
    ReportUnknownOnce(AppEvent::UnknownCollectionName,
                      "Collection " + collection_code + " named " + collection_cfw_name, *this);
    return AssetLumbreCollection::None;
}

AssetViewsIndication KRT_Contribution::ViewsIndication() const {
    return asset_views == PortalProtocol::Views::Low      ? AssetViewsIndication::Low
           : asset_views == PortalProtocol::Views::Medium ? AssetViewsIndication::Medium
           : asset_views == PortalProtocol::Views::High   ? AssetViewsIndication::High
                                                          : AssetViewsIndication::None;
}

std::optional<DateTime> KRT_Contribution::ShootDate() const {
    for (const QString& text : {camera_shot_date, created_date})
        if (const auto date = ParseKRTDate(text))
            return date;
    return recorded_date;
}

std::vector<std::shared_ptr<Term>> KRT_Contribution::Terms() const {
    std::vector<std::shared_ptr<Term>> terms;
    for (const KRT_SubmissionTermUpdate& keyword : keywords)
        if (auto term = keyword.AsTerm()) {
            // For a word such as "crane", the portal may return the word in place of the term's full name, "crane -
            // lifting device". Keep the full name then. Otherwise the program would confuse this term with the other
            // meanings of the word.
            if (HasAmbiguousText(*term) && Dbs::Terms().ContainsKey(term->ID()))
                term = Dbs::Terms()[term->ID()];
            terms.push_back(std::move(term));
        }
    return terms;
}

void KRT_Contribution::ReadAssetFromKRT(Asset& asset) const {
    asset.SetStatus(Status());
    asset.SetKRTID(id);
    asset.SetMasterID(master_id);
    asset.SetLumbreID(LumbreID());
    asset.SetTitle(headline);
    asset.SetDescription(caption);
    // Keep the asset's country if this program doesn't know the one that the portal returned.
    if (const Country* country = ShootCountry(); country || country_of_shoot.isEmpty())
        asset.SetShootCountry(country);
    asset.SetThumbnailUrl(thumbnail_url);
    asset.SetEventID(event_id);
    // The portal stores only the day of a photo, without the time. If the day is still the same, keep the asset's time.
    const auto date = ShootDate(), storedDate = asset.ShootDate();
    if (!date || !storedDate || date->Date() != storedDate->Date())
        asset.SetShootDate(date);
    asset.SetContentWarnings(ContentWarnings());
    asset.SetRawUploadedAt(submitted_at ? SubmittedAt() : CreatedAt());
    asset.SetRevisedSubmission(asset.StoredStatus() == AssetStatus::Revise ? SubmittedAt() : std::nullopt);
    asset.SetKRTUpdatedAt(UpdatedAt());
    asset.SetKRTPublishedAt(PublishedAt());
    asset.SetViewsIndication(ViewsIndication());
    asset.SetBriefNotes(brief_notes);
    asset.SetRank(rank);

    TextFieldCopier copier{asset};
    KRT_Contribution(*this).Fields(copier);
    asset.SetSiteDestination(GetValueIndexes(FieldDef::SiteDestination, site_destination));
    asset.SetIptcSubjects(GetValueIndexes(FieldDef::IptcSubjects, iptc_subjects));

    asset.SetEditorialUseOnly(editorial_use_only);
    asset.SetExclusiveToQuarrin(exclusive_to_quarrin);
    asset.SetReadyForSale(ready_for_sale);
    asset.SetAudio(audio);
    asset.SetExclusiveCoverage(exclusive_coverage);

    asset.SetRawLumbreCollection(Dbs::Admin().DomainIsLUMBRE() ? LumbreCollection() : AssetLumbreCollection::None);
    if (Dbs::Admin().DomainIsQUARRIN())
        asset.SetCollectionCode(collection_code);
    // Before the review, `nominate_for_tallisk_plus` says that the asset is nominated. Afterwards, it says whether the
    // nomination succeeded.
    if (asset.StatusIsPastSubmit())
        asset.SetTPlusAccepted(nominate_for_tallisk_plus);
    else
        asset.SetTPlusNominated(nominate_for_tallisk_plus);

    asset.SetImageWidth(image_width.value_or(asset.ImageWidth()));
    asset.SetImageHeight(image_height.value_or(asset.ImageHeight()));
    if (asset.FileOrigPath().isEmpty())
        asset.SetFileOrigPath(GetFileName(file_name));
    if (asset.RasterOrigPath().isEmpty())
        asset.SetRasterOrigPath(GetFileName(raster_file_name));
}

bool KRT_Contribution::HasTextsOfCamera(const Asset& asset) const {
    // If NeedsFullWrite is set, this program has uploaded the video itself, and sends all texts again anyway.
    if (asset.AssetMediaType() != MediaType::Video || !asset.FileNotReadByPortal() || asset.NeedsFullWrite()
        || !MetadataExtractionDone() || HasUnrecordedSubmission(asset))
        return false;
    const Asset earlier(asset.GetPortalVersion());
    if (headline == earlier.Title() && caption == earlier.Description())
        return false;
    // Somebody may also have edited the texts on the web site or on another computer. These edits must not be lost. So
    // check the keywords, too: when the portal reads a video, it discards all of them. If it has at least one of the
    // known keywords, a person has chosen the texts.
    //
    // This check has a limit. After the portal has discarded the keywords, somebody may enter other texts and only new
    // keywords on the web site. These texts count as those of the camera.
    Velmora::TermRefs terms, knownTerms = asset.TermRefs();
    terms.RegisterAndAddTerms(Terms());
    std::ranges::for_each(earlier.TermRefs().IDs, [&](qint32 id) { knownTerms.Add(id); });
    return earlier.TermRefs().Count() > 0 && std::ranges::none_of(knownTerms.IDs, [&](qint32 id) {
               return terms.FindTermWithSameIDOrText(id, knownTerms).has_value();
           });
}

Asset KRT_Contribution::CopyWithPortalValues(const Asset& asset) const {
    Asset portalVersion(asset.GetPortalVersion());
    // The portal stores only the day of a photo, without the time. If it still has the day that the program sent last,
    // restore the time that was stored with that day.
    const auto date = ShootDate();
    if (const auto& sent = asset.Data().PortalState->UnconfirmedVersion;
        sent && date && sent->ShootDate && date->Date() == sent->ShootDate->Date())
        portalVersion.SetShootDate(sent->ShootDate);
    ReadAssetFromKRT(portalVersion);
    portalVersion.SetFileNotReadByPortal(!MetadataExtractionDone());
    // Without the flag NeedsFullWrite, the portal's texts replace all texts in the catalogue that the user hasn't
    // edited. So clear the flag only if somebody has submitted the asset on the portal: that person has approved the
    // portal's texts.
    portalVersion.SetNeedsFullWrite(!HasUnrecordedSubmission(asset));
    // Ignore the texts of the camera, as if the portal hadn't read the file yet. Don't mark the earlier texts as edits:
    // they would overwrite what somebody enters on the web site later. The submission sends them.
    if (HasTextsOfCamera(asset)) {
        const Asset earlier(asset.GetPortalVersion());
        portalVersion.SetTitle(earlier.Title());
        portalVersion.SetDescription(earlier.Description());
        portalVersion.SetFileNotReadByPortal(true);
        return portalVersion;
    }
    Velmora::TermRefs terms;
    terms.RegisterAndAddTerms(Terms());
    // Usually ignore an answer without keywords, because the portal sometimes leaves them out by mistake. But
    // NeedsFullWrite means that the asset has a new file, and the portal may really lose the keywords when it reads
    // this file. Then store that it has none, so that the program sends them again.
    if (terms.Count() == 0 && !(asset.NeedsFullWrite() && portalVersion.NeedsFullWrite()))
        return portalVersion;
    std::vector<qint32> unlisted;
    if (!Dbs::Options().Is(Switch::ClearLocalAssetTermsAtSync))
        std::ranges::copy_if(asset.Data().PortalState->UnlistedTerms, std::back_inserter(unlisted),
                             [&](qint32 id) { return !terms.Exists(Dbs::Terms()[id]->Text()); });
    portalVersion.Change([&](AssetFields& f) {
        f.TermRefs = terms;
        std::ranges::for_each(unlisted, [&](qint32 id) { f.TermRefs.Add(id); });
        f.PortalState.Edit().UnlistedTerms = unlisted;
    });
    return portalVersion;
}

} // namespace Velmora

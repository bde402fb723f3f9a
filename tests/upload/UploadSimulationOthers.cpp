// Carries out the steps of a simulation in which others change what the portal has: somebody on its web site, another
// computer of the user, and the reviewers.

#include "StandIn/portal/BatchKinds.h"
#include "catalogue/Assets.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "upload/UploadSimulation.h"

namespace Velmora {

/// True if the upload of the asset has finished, and the program sends nothing that would replace an edit on the web
/// site.
bool UploadSimulation::IsEditableOnWebSite(const TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto contribution = FindContribution(asset->KRTID());
    const auto portal = agency_.GetService<SimulatedPortal>();
    return contribution && contribution->IsEditable()
           && !portal->GetBatchOfContributionOrRelease(contribution->id).closed && !asset->IsUploading()
           && !asset->PartlyUploaded()
           && SimulatedMedia::GetPictureLabel(portal->GetUploadedFile(contribution->id)) == tracked.confirmedFile
           && !IsBeingWrittenToPortal(*asset) && !(asset->ReImported() && asset->NeedsFullWrite());
}

/// Edits an asset on the portal's web site.
QString UploadSimulation::EditOnWebSite(TrackedAsset& tracked, Choices choices) {
    if (!IsEditableOnWebSite(tracked))
        return {};
    const auto contribution = FindContribution(Dbs::Assets()[tracked.id]->KRTID());
    const auto portal = agency_.GetService<SimulatedPortal>();
    // The portal may report times without milliseconds, and this edit must be newer than the program's writes.
    clock_.Advance(1'000);
    const QString text = "site " + QString::number(++lastTextNumber_);
    const auto set = [&](const QString& part, const QString& value, const char* field, const QJsonValue& fieldValue) {
        tracked.edits.TrackWebSiteEdit(part, value);
        portal->Edit(contribution->id, {{field, fieldValue}});
        return "the web site sets the " + part + " \"" + value + '"';
    };
    switch (choices.Next(8)) {
    case 0:
        return set("title", text, "headline", text);
    case 1: {
        // Don't empty the description before the portal has read the file: the portal could fill it again.
        const QString newValue = choices.Next(3) > 0 || !contribution->isFileRead ? text : QString();
        return set("description", newValue, "caption", newValue);
    }
    case 2:
        return set("country", "Denmark", "country_of_shoot", "Denmark");
    case 3:
        return contribution->fields.contains("camera_shot_date")
                   ? set("date", "2018-02-03", "camera_shot_date", "2/3/2018")
                   : QString();
    case 4:
        return set("warning:drugs", "yes", "content_warnings", QJsonArray{"drugs"});
    case 5:
        return site_ == AgencySite::Quarrin ? set("city", text, "city", text) : set("title", text, "headline", text);
    case 6:
        tracked.edits.TrackWebSiteEdit("keyword:" + text, "yes");
        portal->Edit(contribution->id, {}, {.added = {text}});
        return "the web site adds the keyword " + text;
    default: {
        const QString first = contribution->fields["keywords"][0]["term"].toString();
        if (first.isEmpty())
            return {};
        tracked.edits.TrackWebSiteEdit("keyword:" + first, {});
        portal->Edit(contribution->id, {}, {.removed = {first}});
        return "the web site removes the keyword " + first;
    }
    }
}

/// True if the portal would accept a submission of the asset after an edit of its texts and keywords.
bool UploadSimulation::CanSubmitOnOtherComputer(const TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto portal = agency_.GetService<SimulatedPortal>();
    const auto contribution = FindContribution(asset->KRTID());
    if (!contribution || !contribution->IsEditable() || contribution->state == PortalContribution::State::Invalid
        || !contribution->HasAllFiles() || contribution->isFileUnreadable || asset->IsUploading()
        || IsBeingWrittenToPortal(*asset))
        return false;
    const PortalBatch& batch = portal->GetBatchOfContributionOrRelease(contribution->id);
    QJsonObject missingFields = BatchKind::GetForType(batch.Type()).FindMissingFields(contribution->fields);
    for (const char* editedField : {"headline", "caption", "keywords"})
        missingFields.remove(editedField);
    return !batch.closed && missingFields.isEmpty();
}

/// Edits and submits an asset on another computer, which has got it from the portal. In three cases out of four, the
/// reviewers send it back, and it is edited there again.
QString UploadSimulation::SubmitOnOtherComputer(TrackedAsset& tracked, Choices choices) {
    if (!CanSubmitOnOtherComputer(tracked))
        return {};
    const auto portal = agency_.GetService<SimulatedPortal>();
    const QString id = Dbs::Assets()[tracked.id]->KRTID();
    // Let the portal read the files before.
    clock_.Advance(30'000);
    portal->ProcessDueFilesAndReviews();
    const auto edit = [&] {
        clock_.Advance(1'000);
        const QString text = "other " + QString::number(++lastTextNumber_);
        portal->Edit(id, {{"headline", text}, {"caption", "text of " + text}}, {.added = {text}});
    };
    edit();
    PortalContribution& contribution = portal->Contribution(id);
    contribution.wasWritten = true;
    portal->SubmitForReview(contribution);
    portal->MarkChanged(portal->GetBatchOfContributionOrRelease(id));
    const bool isSentBack = choices.Next(4) > 0;
    if (isSentBack) {
        clock_.Advance(20'000);
        portal->Review(id, Verdict::Revise);
        edit();
    }
    tracked.edits.TrackSubmissionElsewhere(GetEditableContent(contribution));
    tracked.wasSubmittedOnOtherComputer = true;
    tracked.isShownAsSubmitted = false;
    return QString("the other computer submits it with other texts") + (isSentBack ? ", and revises them" : "");
}

/// Begins to upload a photo or a release on another computer, under the same name as one that the user has here. The
/// program must not delete it.
QString UploadSimulation::UploadOnOtherComputer(Choices choices) {
    const auto batch = Dbs::Batches()[batches_[size_t(choices.Next(2))]];
    if (choices.Next(3) == 0)
        return UploadReleaseOnOtherComputer(*batch);
    // Assets are ordered by their random IDs, so sort the names. Otherwise a seed would not always play alike.
    QStringList names;
    for (const auto& asset : batch->Assets())
        names << asset->FileOrigName();
    names.sort();
    const bool isInDoubt = creationLostAt_.isValid() && creationLostAt_.secsTo(GetCurrentUtcTime()) < 130;
    const auto portal = agency_.GetService<SimulatedPortal>();
    if (isInDoubt || !batch->IsOnKRT() || names.value(0).isEmpty() || portal->Batch(batch->KRTID()).closed)
        return {};
    const PortalContribution upload{.fields = {{"file_name", names[0]}, {"mime_type", "image/jpeg"}}};
    contributionsOfOtherComputer_ << portal->Add(portal->Batch(batch->KRTID()), upload).id;
    return "the other computer begins to upload " + names[0] + " to " + batch->Name();
}

/// Begins to upload a release on another computer, which never sends the document.
QString UploadSimulation::UploadReleaseOnOtherComputer(const Batch& batch) {
    const auto portal = agency_.GetService<SimulatedPortal>();
    if (isReleaseInDoubt_ || !batch.IsOnKRT() || portal->Batch(batch.KRTID()).closed)
        return {};
    const QString name = Dbs::Releases()[releases_[0]]->GetFilenameForKRT();
    const PortalRelease upload{.fields = {{"release_type", "property"}, {"file_name", name}}};
    releasesOfOtherComputer_ << portal->Add(portal->Batch(batch.KRTID()), upload).id;
    return "the other computer begins to upload the release " + name + " to " + batch.Name();
}

QString UploadSimulation::EditBatchOnWebSite(Choices choices) {
    const auto batch = Dbs::Batches()[batches_[size_t(choices.Next(4))]];
    const auto portal = agency_.GetService<SimulatedPortal>();
    if (!batch->IsOnKRT() || portal->Batch(batch->KRTID()).closed)
        return {};
    clock_.Advance(1'000);
    const bool isNote = choices.Next(2) == 1;
    const QString part = isNote ? "note" : "name", text = "Site " + QString::number(++lastTextNumber_);
    batchEdits_[batch->ID()].TrackWebSiteEdit(part, text);
    portal->Edit(batch->KRTID(), {{isNote ? "note" : "submission_name", text}});
    return "the web site gives batch " + batch->Name() + " the " + part + " \"" + text + '"';
}

QString UploadSimulation::CloseBatch() {
    const auto batch = Dbs::Batches()[batches_[1]];
    const auto portal = agency_.GetService<SimulatedPortal>();
    if (!batch->IsOnKRT() || portal->Batch(batch->KRTID()).closed)
        return {};
    portal->Batch(batch->KRTID()).closed = true;
    portal->MarkChanged(portal->Batch(batch->KRTID()));
    return "the portal closes batch " + batch->Name();
}

QString UploadSimulation::Review(const TrackedAsset& tracked, Choices choices) {
    const auto asset = Dbs::Assets()[tracked.id];
    // In reality, a review takes much longer than an upload. So no asset is reviewed during its upload.
    if (const auto contribution = FindContribution(asset->KRTID());
        !contribution || !contribution->AwaitsReview() || asset->IsUploading())
        return {};
    clock_.Advance(20'000);
    const int choice = choices.Next(8);
    const Verdict verdict = choice < 3 ? Verdict(choice) : Verdict::Revise;
    agency_.GetService<SimulatedPortal>()->Review(asset->KRTID(), verdict);
    return "the reviewers " + QStringList{"accept it", "send it back", "reject it"}[int(verdict)];
}

} // namespace Velmora

// Carries out the steps of a simulation: what the user, the web site, another computer and the reviewers do.

#include "StandIn/portal/BatchKinds.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "grids/AssetGrid.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "submission/Releases.h"
#include "support/SampleUploads.h"
#include "sync/Macro_Sync.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoAssetTagTerms.h"
#include "undo/UndoHandler.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/Macro_UploadAssets.h"
#include "upload/RetrySchedule.h"
#include "upload/UploadSimulation.h"

namespace Velmora {

using namespace SampleUploads;

namespace {

using AssetList = std::vector<std::shared_ptr<Asset>>;

/// Runs an action if it is allowed, and returns its description. Otherwise returns nothing.
QString RunIfAllowed(bool isAllowed, const QString& description, auto action) {
    if (isAllowed)
        action();
    return isAllowed ? description : QString();
}

bool IsCommandAllowed(AssetGridCommand command, const std::shared_ptr<Asset>& asset) {
    return AssetGrid::CommandAllow(command, {asset}).IsAllowed;
}

} // namespace

/// Carries out a step and then checks everything. Returns false if the step isn't possible now.
bool UploadSimulation::TryStep(const Step& step) {
    const auto logIndex = stepLog.size();
    // If the step throws a violation, this line stays.
    stepLog << "(unfinished step)";
    const QString description = step.kind > StepKind::Review ? DoGeneralStep(step) : DoAssetStep(step);
    if (description.isEmpty()) {
        stepLog.removeAt(logIndex);
        return false;
    }
    stepLog[logIndex] =
        step.kind > StepKind::Review ? description : GetAssetLabel(step.assetNumber) + ": " + description;
    if (step.kind < StepKind::Upload) {
        WaitUntilIdle();
        for (auto& [number, tracked] : trackedAssets_) {
            const Content now = GetShownContent(tracked);
            Content before = tracked.edits.localContent;
            tracked.edits.TrackLocalEdit(now, step.kind == StepKind::Undo);
            // Ignore a corrected release. That is no edit of the asset, so a failure in the history still applies to
            // it.
            before["release data"] = now["release data"];
            if (FindDifference({}, before, now))
                tracked.isFailureInHistory = false;
        }
        for (const QUuid& id : batches_)
            batchEdits_[id].TrackLocalEdit(GetShownContent(*Dbs::Batches()[id]), false);
        Save();
    }
    CheckAll();
    return true;
}

QString UploadSimulation::DoAssetStep(const Step& step) {
    const int variant = step.variant;
    if (!trackedAssets_.contains(step.assetNumber))
        return step.kind == StepKind::Add ? Add(step.assetNumber, variant) : QString();
    TrackedAsset& tracked = trackedAssets_[step.assetNumber];
    const auto asset = Dbs::Assets()[tracked.id];
    const AssetList one{asset};
    const auto edit = [&](auto entry, const QString& what) {
        return RunIfAllowed(asset->AllowEdit(), what, [&] { Dbs::UndoHandler().PushAndDo(std::move(entry)); });
    };
    const QString text =
        variant % 4 == 3 ? QString("") : (variant % 8 == 5 ? "cheap " : "") + MakeUniqueText(step.assetNumber);
    switch (step.kind) {
    case StepKind::EditTitle:
        return edit(std::make_unique<UndoAssetField>(one, FieldDef::Title, text), "title \"" + text + '"');
    case StepKind::EditDescription:
        return edit(std::make_unique<UndoAssetField>(one, FieldDef::Description, text), "text \"" + text + '"');
    case StepKind::EditKeyword: {
        UndoAssetTagTerms::Edit change;
        if (variant % 2 == 0 || asset->TermCount() == 0)
            change.termsToAdd = {
                Dbs::Terms().FindOrAddTerm(MakeUniqueText(step.assetNumber) + (variant % 4 == 0 ? " quay" : ""))->ID()};
        else
            change.termsToRemove = {asset->TermRefs().IDs.front()};
        return edit(std::make_unique<UndoAssetTagTerms>(one, change), variant % 2 ? "drop keyword" : "add keyword");
    }
    case StepKind::TypeWord:
        return TypeWord(asset, variant);
    case StepKind::EditDetail:
        return EditDetail(tracked, variant);
    case StepKind::ToggleRelease: {
        const QUuid id = releases_[variant % 2];
        const UndoAssetReleases::Edit change{.releases = {id}, .add = !asset->ReleaseRefs().Contains(id)};
        return edit(std::make_unique<UndoAssetReleases>(one, change),
                    (change.add ? "add release " : "take off release ") + Dbs::Releases()[id]->Name());
    }
    case StepKind::ReplaceFile:
        return ReplaceFile(step.assetNumber, variant);
    case StepKind::ChangeOriginal:
        return ChangeOriginal(step.assetNumber, variant);
    case StepKind::DamageCopy:
        return DamageCopy(tracked, variant);
    case StepKind::RemoveDrive:
        return RemoveDrive(tracked, variant);
    case StepKind::FixAndQueue:
        FixAndQueue(step.assetNumber, false);
        return "correct the errors and queue";
    case StepKind::Queue:
        if (!IsCommandAllowed(AssetGridCommand::QueueUpload, asset))
            return {};
        WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(one)));
        if (!asset->IsInQueue())
            return {};
        tracked.isSubmissionWanted = tracked.shownSubmissionCount == tracked.submissionCount;
        return "queue";
    case StepKind::Unqueue:
        if (!asset->AllowMoveToNew())
            return {};
        WaitFor(AssetGrid::ExecUnqueueUpload(MakeSharedList(one)));
        tracked.isSubmissionWanted = false;
        return "unqueue";
    case StepKind::Move:
        return MoveToOtherBatch(tracked);
    case StepKind::Delete:
        return Delete(step.assetNumber);
    case StepKind::Restore:
        if (!IsCommandAllowed(AssetGridCommand::Undelete, asset))
            return {};
        AssetGrid::CommandExec(AssetGridCommand::Undelete, one);
        tracked.isSubmissionWanted = asset->IsInQueue() && tracked.shownSubmissionCount == tracked.submissionCount;
        return "restore";
    case StepKind::EditOnWebSite:
        return EditOnWebSite(tracked, variant);
    case StepKind::SubmitElsewhere:
        return SubmitElsewhere(tracked, variant);
    case StepKind::Review:
        return Review(*asset, variant);
    default:
        return {};
    }
}

QString UploadSimulation::DoGeneralStep(const Step& step) {
    auto& upload = Macros::UploadAssets();
    auto& sync = Macros::Sync();
    switch (step.kind) {
    case StepKind::UploadElsewhere:
        return UploadElsewhere(step.variant);
    case StepKind::CorrectRelease:
        return CorrectRelease(step.variant);
    case StepKind::ChangeBatch:
        return ChangeBatch(step.variant);
    case StepKind::EditBatchOnWebSite:
        return EditBatchOnWebSite(step.variant);
    case StepKind::Undo:
        return RunIfAllowed(Dbs::UndoHandler().UndoIsPossible(), "undo", [] { Dbs::UndoHandler().Undo(); });
    case StepKind::ChangeSetting:
        return ChangeSetting(step.variant);
    case StepKind::QueueAll:
        return QueueAll();
    case StepKind::CloseBatch:
        return CloseBatch();
    case StepKind::Upload:
        return RunIfAllowed(!upload.Running(), "start upload", [&] { StartUpload(step.variant % 4 == 3); });
    case StepKind::Sync:
        return RunIfAllowed(!sync.Running(), "start sync", [&] { Forget(sync.StartAsync()); });
    case StepKind::Cancel:
        return RunIfAllowed(IsBusy(), upload.Running() ? "cancel upload" : "cancel sync", [&] {
            std::ranges::for_each(proxy_.waitingRequests, [this](const auto& request) { TrackLostRequest(request); });
            TrackLostCreation();
            for (TrackedAsset& tracked : std::views::values(trackedAssets_))
                tracked.mayLackOneFile = true;
            upload.Running() ? upload.Cancel() : sync.Cancel();
        });
    case StepKind::Restart:
    case StepKind::Crash:
        if (step.kind == StepKind::Restart)
            WaitFor(Env::HandleApplicationClosing());
        EndProgram();
        StartProgram();
        return step.kind == StepKind::Restart ? "quit and start again" : "crash and start again";
    case StepKind::DelayAnswer:
    case StepKind::DisturbRequest: {
        const auto next = FindNextRequest();
        if (next == proxy_.waitingRequests.end())
            return {};
        const QString name = next->Name();
        if (step.kind == StepKind::DelayAnswer)
            next->answer = ForwardRequest(*next);
        else
            PassRequest(next, RequestFault(1 + step.variant % 7));
        return name
               + (step.kind == StepKind::DelayAnswer ? " is carried out, but its answer is delayed" : " gets a fault");
    }
    default:
        return IsBusy() ? PassRequests(step) : QString();
    }
}

/// Adds some keywords as if the import had found them in the file, and has their meanings looked up.
QStringList UploadSimulation::AddKeywordsOfFile(const std::shared_ptr<Asset>& asset, int variant) {
    const bool isEnglish = &KeywordText::Language() == &Refs::Languages().DefaultLanguage();
    Keywords keywords = asset->Keywords();
    for (int count = variant % 3, next = variant / 3; count > 0; --count, ++next) {
        const Word& word = GetWords()[size_t(next) % GetWords().size()];
        keywords.Add(isEnglish ? word.first : word.second, true);
    }
    const QStringList words = keywords.Texts;
    asset->SetKeywords(std::move(keywords));
    Macros::LookupKeywords().Request(words, {asset});
    return words;
}

/// Types a word of the vocabulary in the current keyword language. If the asset has it already, it is removed, as in
/// the keyword field.
QString UploadSimulation::TypeWord(const std::shared_ptr<Asset>& asset, int variant) {
    if (!asset->AllowEdit())
        return {};
    const Word& word = GetWords()[size_t(variant) % GetWords().size()];
    UndoAssetTagTerms::Edit change;
    for (const qint32 id : asset->TermRefs().IDs)
        if (FindWord(Dbs::Terms()[id]->Text()) == &word)
            change.termsToRemove.push_back(id);
    for (const QString& text : asset->Keywords().Texts)
        if (FindWord(text) == &word)
            change.tagsToRemove << text;
    const bool isThere = GetShownContent({.id = asset->ID(), .file = {}}).contains(GetKeywordPart(word.first));
    const bool isEnglish = &KeywordText::Language() == &Refs::Languages().DefaultLanguage();
    const QString text = isEnglish ? word.first : word.second;
    if (!isThere) {
        const auto tag = Dbs::Tags()[text];
        if (const auto term = tag ? tag->AutoMatchTerm() : nullptr)
            change.termsToAdd = {term->ID()};
        change.tagsToAdd = {text};
    }
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetTagTerms>(AssetList{asset}, change));
    if (!isThere)
        Macros::LookupKeywords().Request({text}, {asset}, true);
    return (isThere ? "remove the keyword " : "type the keyword ") + text;
}

/// Sets or empties the country, the date, the event ID, the city or the copyright.
QString UploadSimulation::EditDetail(TrackedAsset& tracked, int variant) {
    const auto asset = Dbs::Assets()[tracked.id];
    const bool isRemoval = variant / 6 % 2 == 1;
    if (!asset->AllowEdit())
        return {};
    const auto edit = [&](FieldDef field, const FieldValue& value, const QString& what) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(AssetList{asset}, field, value));
        return isRemoval ? "no " + what : what;
    };
    const int number = ++lastTextNumber_;
    const auto editText = [&](FieldDef field, const QString& what) {
        return edit(field, isRemoval ? QString("") : what + ' ' + QString::number(number), what);
    };
    switch (variant % 6) {
    case 0:
    case 3: {
        const Country* country = Refs::Countries().GetForName(number % 2 ? "Norway" : "Sweden");
        return edit(FieldDef::ShootCountry, isRemoval ? nullptr : country, "country");
    }
    case 1: {
        const std::optional<DateTime> date(DateTime(2019, 1 + number % 12, 1 + number % 28));
        return edit(FieldDef::CameraShotDate, isRemoval ? std::nullopt : date, "date");
    }
    case 4:
        return site_ == AgencySite::Quarrin ? editText(FieldDef::City, "city") : QString();
    case 5:
        return site_ == AgencySite::Quarrin ? editText(FieldDef::Copyright, "copyright") : QString();
    default: {
        const QString batchID = asset->Batch()->BriefOrEventID();
        const QString id = batchID.isEmpty() ? QString::number(100'000 + number) : batchID;
        return edit(FieldDef::EventID, isRemoval ? QString("") : id, "event ID");
    }
    }
}

/// Changes a batch in the same way as its dialog: its type, or its name, note or brief.
QString UploadSimulation::ChangeBatch(int variant) {
    const auto stored = Dbs::Batches()[batches_[variant / 2 % 2]];
    const auto edited = std::make_shared<Batch>(*stored);
    if (variant % 2 == 0) {
        const bool isEditorial = stored->Type() == BatchType::EditorialPhoto;
        const BatchType type = isEditorial ? BatchType::Photo : BatchType::EditorialPhoto;
        if (!stored->CanMoveToBatchTypeStr(type).isEmpty())
            return {};
        // The form sets the brief again, since each type of batch stores it in another field.
        const QString briefOrEvent = edited->BriefOrEventID();
        edited->Change([type](BatchFields& f) { f.Type = type; });
        edited->SetBriefOrEventID(briefOrEvent);
        Dbs::Batches().AddOrUpdate(edited);
        for (const auto& asset : stored->Assets())
            WaitFor(MoveAsset(asset->ID(), stored->ID()));
        return "change the type of " + stored->Name() + " to " + stored->TypeStr();
    }
    if (!stored->AllowEdit())
        return {};
    if (variant / 4 % 3 == 0)
        edited->Change([&](BatchFields& f) { f.Name = "Renamed " + QString::number(++lastTextNumber_); });
    else if (variant / 4 % 3 == 1)
        edited->Change(
            [&](BatchFields& f) { f.Note = variant % 3 ? "Note " + QString::number(++lastTextNumber_) : QString(); });
    else
        edited->SetBriefOrEventID(variant % 5 ? QString::number(200'000 + ++lastTextNumber_) : QString());
    if (stored->IsOnKRT())
        edited->TrackEditForPortal(*stored);
    Dbs::Batches().AddOrUpdate(edited);
    if (stored->StockDirty())
        Macros::UpdateBatches().Request(stored->ID());
    for (const auto& asset : stored->Assets())
        if (asset->AllowEdit()) {
            const auto copy = std::make_shared<Asset>(*asset);
            copy->UpdateEventIDFromBatchIfAllowed();
            copy->TrackEditForPortal(*asset);
            Dbs::Assets().AddOrUpdate(copy, false);
        }
    return "edit a batch: name \"" + stored->Name() + "\", brief \"" + stored->BriefOrEventID() + "\", note \""
           + stored->Note() + '"';
}

/// Edits an asset on the portal's web site, if its upload has finished. During an upload the program writes all fields,
/// so such an edit could be lost.
QString UploadSimulation::EditOnWebSite(TrackedAsset& tracked, int variant) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto contribution = FindContribution(asset->KRTID());
    const auto portal = agency_.GetService<SimulatedPortal>();
    if (!contribution || !contribution->IsEditable() || portal->GetBatchOfContributionOrRelease(contribution->id).closed
        || asset->IsUploading() || asset->PartlyUploaded()
        || portal->GetUploadedFile(contribution->id) != tracked.confirmedFile)
        return {};
    // A write or a new file that the program is still sending would replace this edit.
    if (IsBeingWrittenToPortal(*asset) || (asset->ReImported() && asset->NeedsFullWrite()))
        return {};
    // The portal may report times without milliseconds, and this edit must be newer than the program's writes.
    clock_.Advance(1'000);
    const bool isQuarrin = site_ == AgencySite::Quarrin;
    const QString text = "site " + QString::number(++lastTextNumber_);
    const auto set = [&](const QString& part, const QString& value, const char* name, const QJsonValue& newValue) {
        tracked.edits.TrackWebSiteEdit(part, value);
        portal->Edit(contribution->id, {{name, newValue}});
        return "the web site sets the " + part + " \"" + value + '"';
    };
    switch (variant % 8) {
    case 0:
        return set("title", text, "headline", text);
    case 1: {
        // Don't empty the description before the portal has read the file: the portal could fill it again.
        const QString newValue = variant % 3 || !contribution->isFileRead ? text : QString();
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
        return isQuarrin ? set("city", text, "city", text) : set("title", text, "headline", text);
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

/// Edits and submits an asset on another computer, which has got it from the portal. In three cases out of four, the
/// reviewers send it back, and it is edited there again.
QString UploadSimulation::SubmitElsewhere(TrackedAsset& tracked, int variant) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto portal = agency_.GetService<SimulatedPortal>();
    const auto before = FindContribution(asset->KRTID());
    if (!before || !before->IsEditable() || before->state == PortalContribution::State::Invalid
        || !before->HasAllFiles() || before->isFileUnreadable
        || portal->GetBatchOfContributionOrRelease(before->id).closed || asset->IsUploading()
        || IsBeingWrittenToPortal(*asset))
        return {};
    PortalBatch& batch = portal->GetBatchOfContributionOrRelease(before->id);
    QJsonObject missingFields = BatchKind::GetForType(batch.Type()).FindMissingFields(before->fields);
    for (const char* editedField : {"headline", "caption", "keywords"})
        missingFields.remove(editedField);
    if (!missingFields.isEmpty())
        return {};
    // Let the portal read the files before.
    clock_.Advance(30'000);
    portal->ProcessDueFilesAndReviews();
    const auto edit = [&] {
        clock_.Advance(1'000);
        const QString text = "other " + QString::number(++lastTextNumber_);
        portal->Edit(before->id, {{"headline", text}, {"caption", "text of " + text}}, {.added = {text}});
    };
    edit();
    PortalContribution& contribution = portal->Contribution(before->id);
    contribution.wasWritten = true;
    portal->SubmitForReview(contribution);
    portal->MarkChanged(batch);
    const bool isSentBack = variant % 4 > 0;
    if (isSentBack) {
        clock_.Advance(20'000);
        portal->Review(contribution.id, Verdict::Revise);
        edit();
    }
    tracked.edits.TrackSubmissionElsewhere(GetEditableContent(contribution));
    tracked.wasSubmittedElsewhere = true;
    tracked.isShownAsSubmitted = false;
    return QString("the other computer submits it with other texts") + (isSentBack ? ", and revises them" : "");
}

QString UploadSimulation::EditBatchOnWebSite(int variant) {
    const auto batch = Dbs::Batches()[batches_[variant / 2 % 4]];
    const auto portal = agency_.GetService<SimulatedPortal>();
    if (!batch->IsOnKRT() || portal->Batch(batch->KRTID()).closed)
        return {};
    clock_.Advance(1'000);
    const QString part = variant % 2 ? "note" : "name", text = "Site " + QString::number(++lastTextNumber_);
    batchEdits_[batch->ID()].TrackWebSiteEdit(part, text);
    portal->Edit(batch->KRTID(), {{variant % 2 ? "note" : "submission_name", text}});
    return "the web site gives batch " + batch->Name() + " the " + part + " \"" + text + '"';
}

/// Begins to upload a photo or a release on another computer, under the same name as one that the user has here. The
/// program must not delete it.
QString UploadSimulation::UploadElsewhere(int variant) {
    const auto batch = Dbs::Batches()[batches_[variant % 2]];
    if (variant / 2 % 3 == 0)
        return UploadReleaseElsewhere(*batch);
    // Assets are ordered by their random IDs, so sort the names. Otherwise a seed would not always play alike.
    QStringList names;
    for (const auto& asset : batch->Assets())
        names << asset->FileOrigName();
    names.sort();
    const bool isInDoubt = creationLostAt_.isValid() && creationLostAt_.secsTo(GetCurrentUtcTime()) < 130;
    if (isInDoubt || !batch->IsOnKRT() || names.value(0).isEmpty())
        return {};
    const auto portal = agency_.GetService<SimulatedPortal>();
    PortalBatch& portalBatch = portal->Batch(batch->KRTID());
    if (portalBatch.closed)
        return {};
    const QString& name = names[0];
    contributionsElsewhere_ << portal
                                   ->Add(portalBatch, PortalContribution{.fields = {{"file_name", name},
                                                                                    {"mime_type", "image/jpeg"}}})
                                   .id;
    return "the other computer begins to upload " + name + " to " + batch->Name();
}

/// Begins to upload a release on another computer, which never sends the document.
QString UploadSimulation::UploadReleaseElsewhere(const Batch& batch) {
    const auto portal = agency_.GetService<SimulatedPortal>();
    if (isReleaseInDoubt_ || !batch.IsOnKRT() || portal->Batch(batch.KRTID()).closed)
        return {};
    const QString name = Dbs::Releases()[releases_[0]]->GetFilenameForKRT();
    releasesElsewhere_ << portal
                              ->Add(portal->Batch(batch.KRTID()),
                                    PortalRelease{.fields = {{"release_type", "property"}, {"file_name", name}}})
                              .id;
    return "the other computer begins to upload the release " + name + " to " + batch.Name();
}

QString UploadSimulation::MoveToOtherBatch(TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto target = Dbs::Batches()[batches_[asset->BatchID() == batches_[0]]];
    if (!asset->AllowMoveToBatch(target))
        return {};
    const auto before = target->Assets();
    const QString name = asset->FileOrigName();
    const auto contribution = FindContribution(asset->KRTID());
    // If the catalogue already knows that the asset was rejected, it may be moved.
    const bool isSubmittedElsewhere =
        tracked.wasSubmittedElsewhere && asset->AllowEdit() && contribution && !contribution->IsEditable();
    // With some options, the portal shows a submission only after 20 seconds.
    if (isSubmittedElsewhere)
        clock_.Advance(20'000);
    MoveAndWait(asset, target);
    if (asset->Batch() != target && !asset->IsDeleted())
        return "ask to move to " + target->Name() + ", but it stays";
    if (isSubmittedElsewhere)
        throw Violation{"an asset that was submitted elsewhere is moved", name};
    for (const auto& copy : target->Assets())
        if (copy != asset && std::ranges::count(before, copy) == 0)
            tracked = {.id = copy->ID(),
                       .file = tracked.file,
                       .textsInFiles = tracked.textsInFiles,
                       .edits = tracked.edits,
                       .isOverwritten = tracked.isOverwritten,
                       .namedVersions = tracked.namedVersions,
                       .acceptedVersions = tracked.acceptedVersions};
    abandonedUploads_ << asset->KRTID() << name;
    return "move to " + target->Name();
}

/// Moves an asset, and passes on only the requests of the move, which ask whether the asset was submitted elsewhere.
void UploadSimulation::MoveAndWait(const std::shared_ptr<Asset>& asset, const std::shared_ptr<Batch>& batch) {
    QSet<const void*> otherSockets;
    for (const auto& request : proxy_.waitingRequests)
        otherSockets << request.socket;
    Forget(Macros::MoveAssets().MoveAsync({asset}, batch));
    for (WaitUntilIdle(); Macros::MoveAssets().Running(); WaitUntilIdle()) {
        const auto request = std::ranges::find_if(
            proxy_.waitingRequests, [&](const auto& request) { return !otherSockets.contains(request.socket); });
        if (request != proxy_.waitingRequests.end())
            PassRequest(request, RequestFault::None);
        else if (!clock_.SkipToNextAlarm())
            throw Violation{"a move never ends", batch->Name()};
    }
}

QString UploadSimulation::Delete(int number) {
    TrackedAsset& tracked = trackedAssets_[number];
    const auto asset = Dbs::Assets()[tracked.id];
    if (asset->IsDeleted() || !IsCommandAllowed(AssetGridCommand::Delete, asset))
        return {};
    // The program may already have sent the submission. That can't be cancelled, so the submission is still allowed.
    tracked.isSubmissionWanted &= asset->IsUploading() && asset->Status() != AssetStatus::Queued;
    Platform().answers = {true};
    AssetGrid::CommandExec(AssetGridCommand::Delete, {asset});
    if (!asset->IsStored()) {
        abandonedUploads_ << asset->KRTID() << asset->FileOrigName();
        trackedAssets_.erase(number);
    }
    return "delete";
}

QString UploadSimulation::Review(const Asset& asset, int variant) {
    // In reality, a review takes much longer than an upload. So no asset is reviewed during its upload.
    if (const auto contribution = FindContribution(asset.KRTID());
        !contribution || !contribution->AwaitsReview() || asset.IsUploading())
        return {};
    clock_.Advance(20'000);
    const Verdict verdict = variant % 8 < 3 ? Verdict(variant % 8) : Verdict::Revise;
    agency_.GetService<SimulatedPortal>()->Review(asset.KRTID(), verdict);
    return "the reviewers " + QStringList{"accept it", "send it back", "reject it"}[int(verdict)];
}

QString UploadSimulation::ChangeSetting(int variant) {
    const auto& english = Refs::Languages().DefaultLanguage();
    const bool isEnglish = &KeywordText::Language() == &english;
    switch (variant % 4) {
    case 0:
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, !Dbs::Options().Is(MiscFlag::SubmitAfterUpload));
        return "switch \"submit after upload\"";
    case 1:
        Dbs::Admin().Change([](auto& f) { f.Flags.Set(AdminFlag::SyncToKRT, !f.Flags.Is(AdminFlag::SyncToKRT)); });
        return "switch \"send changes\"";
    case 3:
        SetKeywordLanguage(isEnglish ? Refs::Languages().GetForLocale("de") : english);
        return isEnglish ? "keywords in German" : "keywords in English";
    default:
        Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);
        return "upload several files at once";
    }
}

QString UploadSimulation::QueueAll() {
    QStringList queued;
    for (auto& [number, tracked] : trackedAssets_)
        if (!DoAssetStep({StepKind::Queue, number}).isEmpty())
            queued << GetAssetLabel(number);
    return queued.isEmpty() ? QString() : "queue " + queued.join(", ");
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

/// Changes a release in the same way as its dialog. Sometimes it has no date of birth afterwards, like a new release.
QString UploadSimulation::CorrectRelease(int variant) {
    const auto copy = std::make_shared<Release>(*Dbs::Releases()[releases_[1]]);
    const bool isEnhancement = variant % 4 == 2, isNew = variant % 8 == 3;
    copy->Change([&](ReleaseFields& f) {
        f.Type = ReleaseType::Model;
        if (!isEnhancement)
            f.BirthDate = isNew ? std::nullopt : std::optional(DateTime(1900 + ++lastTextNumber_ % 100, 3, 14));
        if (isEnhancement || f.Enhanced == ReleaseEnhanced::NotAnswered)
            f.Enhanced = f.Enhanced == ReleaseEnhanced::No ? ReleaseEnhanced::Yes : ReleaseEnhanced::No;
    });
    Dbs::Releases().AddOrUpdate(copy);
    return isEnhancement ? "Anna: correct \"enhanced\""
           : isNew       ? "Anna: no date of birth"
                         : "Anna: correct date of birth";
}

/// Corrects all errors, and uploads and syncs until nothing is left to do. Then checks the final state.
void UploadSimulation::FinishAndCheck() {
    outageRequestsLeft_ = 0;
    savesRegularly_ = false;
    TryStep({StepKind::RunToEnd});
    if (Dbs::Releases()[releases_[1]]->ErrorCount() > 0)
        TryStep({StepKind::CorrectRelease});
    for (int round = 0; round < 8; ++round) {
        bool isAnyQueued = false;
        for (const int number : std::views::keys(std::map(trackedAssets_))) {
            FixAndQueue(number, round > 0);
            isAnyQueued |= Dbs::Assets()[trackedAssets_[number].id]->IsInQueue();
        }
        if (!isAnyQueued && round > 0)
            break;
        for (const StepKind kind : {StepKind::Upload, StepKind::RunToEnd, StepKind::Sync, StepKind::RunToEnd}) {
            TryStep({kind});
            // The portal needs some time to show the results.
            clock_.Advance(10'000);
        }
    }
    CheckFinalState();
}

/// Does what a user must do to get an asset submitted. If `isSynced`, a sync has run after the last attempt, so the
/// user also follows the advice of the history.
void UploadSimulation::FixAndQueue(int number, bool isSynced) {
    const auto before = Dbs::Assets()[trackedAssets_[number].id];
    // The history advises to move the asset if the portal no longer has it, or if its batch is closed or full.
    if (isSynced
        && ((before->IsOnKRT() && !FindContribution(before->KRTID()))
            || before->Batch()->Status() == BatchStatus::Closed
            || (before->IsLocal() && IsBatchFull(*before->Batch()))))
        TryStep({StepKind::Move, number});
    const auto asset = Dbs::Assets()[trackedAssets_[number].id];
    for (const auto& [kind, variant, field] : {std::tuple{StepKind::EditTitle, 0, FieldDef::Title},
                                               {StepKind::EditDescription, 0, FieldDef::Description},
                                               {StepKind::EditKeyword, 0, FieldDef::Keywords},
                                               {StepKind::EditDetail, 0, FieldDef::ShootCountry},
                                               {StepKind::EditDetail, 1, FieldDef::CameraShotDate},
                                               {StepKind::EditDetail, 2, FieldDef::EventID}})
        while (!asset->ErrorStrings(field).isEmpty() && TryStep({kind, number, variant})) {
        }
    // The history has reported that the portal refuses texts with the word "cheap".
    if (isSynced && !agency_.GetService<SimulatedPortal>()->options.refusedText.isEmpty())
        for (const auto& [kind, text] :
             {std::pair{StepKind::EditTitle, asset->Title()}, {StepKind::EditDescription, asset->Description()}})
            if (text.startsWith("cheap"))
                TryStep({kind, number});
    if (isSynced && LacksFilesToSend(trackedAssets_[number]))
        TryStep({StepKind::ReplaceFile, number});
    if (!TryStep({StepKind::Queue, number}) && asset->AllowMoveToQueue() && TryStep({StepKind::ReplaceFile, number}))
        TryStep({StepKind::Queue, number});
}

} // namespace Velmora

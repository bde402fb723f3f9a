// Carries out the steps of a simulation. This file has those in which the user edits assets, releases, batches and
// settings.

#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "grids/AssetGrid.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macros.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "sync/Macro_Sync.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoAssetTagTerms.h"
#include "undo/UndoHandler.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/Macro_UploadAssets.h"
#include "upload/UploadSimulation.h"

namespace Velmora {

namespace {

using AssetList = std::vector<std::shared_ptr<Asset>>;

/// Runs an action if it is allowed, and returns its description. Otherwise returns nothing.
QString RunIfAllowed(bool isAllowed, const QString& description, auto action) {
    if (isAllowed)
        action();
    return isAllowed ? description : QString();
}

/// Edits the asset in the same way as its form, if that is allowed.
QString PushEdit(const std::shared_ptr<Asset>& asset, std::unique_ptr<UndoEntry> edit, const QString& description) {
    return RunIfAllowed(asset->AllowEdit(), description, [&] { Dbs::UndoHandler().PushAndDo(std::move(edit)); });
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
    const bool concernsAsset = step.kind < StepKind::UploadOnOtherComputer;
    const QString description = concernsAsset ? DoAssetStep(step) : DoGeneralStep(step);
    if (description.isEmpty()) {
        stepLog.removeAt(logIndex);
        return false;
    }
    stepLog[logIndex] = concernsAsset ? GetAssetLabel(step.assetNumber) + ": " + description : description;
    if (step.kind < StepKind::Upload) {
        WaitUntilIdle();
        TrackChangesMadeByUser(step.kind == StepKind::Undo);
        Save();
    }
    CheckAll();
    return true;
}

/// Notes what the user's latest step has changed in the catalogue.
void UploadSimulation::TrackChangesMadeByUser(bool isUndo) {
    for (TrackedAsset& tracked : std::views::values(trackedAssets_)) {
        const Content now = GetShownContent(tracked);
        Content before = tracked.edits.localContent;
        tracked.edits.TrackLocalEdit(now, isUndo);
        // A corrected release doesn't count as an edit of the asset. So a failure that the history has reported before
        // still counts.
        before["release data"] = now["release data"];
        if (FindDifference({}, before, now))
            tracked.isFailureInHistory = false;
    }
    for (const QUuid& id : batches_)
        batchEdits_[id].TrackLocalEdit(GetShownContent(*Dbs::Batches()[id]), false);
}

QString UploadSimulation::DoAssetStep(const Step& step) {
    const Choices choices(step.variant);
    if (!trackedAssets_.contains(step.assetNumber))
        return step.kind == StepKind::Add ? Add(step.assetNumber, choices) : QString();
    TrackedAsset& tracked = trackedAssets_[step.assetNumber];
    switch (step.kind) {
    case StepKind::EditTitle:
        return EditText(tracked, FieldDef::Title, choices);
    case StepKind::EditDescription:
        return EditText(tracked, FieldDef::Description, choices);
    case StepKind::EditKeyword:
        return EditKeyword(tracked, choices);
    case StepKind::TypeWord:
        return TypeWord(tracked, choices);
    case StepKind::EditDetail:
        return EditDetail(tracked, choices);
    case StepKind::ToggleRelease:
        return ToggleRelease(tracked, choices);
    case StepKind::ReplaceFile:
        return ReplaceFile(tracked, choices);
    case StepKind::ExportAgain:
        return ExportAgain(tracked, choices);
    case StepKind::RestoreFilesFromBackup:
        return RestoreFilesFromBackup(tracked, choices);
    case StepKind::EditFileMetadata:
        return EditFileMetadata(tracked, choices);
    case StepKind::SwapMemoryCard:
        return SwapMemoryCard(tracked);
    case StepKind::UnplugDrive:
        return UnplugDrive(tracked, choices);
    case StepKind::PlugDriveIn:
        return PlugDriveIn(tracked);
    case StepKind::DamageCopy:
        return DamageCopy(tracked, choices);
    case StepKind::FixAndQueue:
        FixAndQueue(step.assetNumber, false);
        return "correct the errors and queue";
    case StepKind::Queue:
        return Queue(tracked);
    case StepKind::Unqueue:
        return Unqueue(tracked);
    case StepKind::Move:
        return MoveToOtherBatch(tracked);
    case StepKind::Delete:
        return Delete(tracked);
    case StepKind::Undelete:
        return Undelete(tracked);
    case StepKind::EditOnWebSite:
        return EditOnWebSite(tracked, choices);
    case StepKind::SubmitOnOtherComputer:
        return SubmitOnOtherComputer(tracked, choices);
    case StepKind::Review:
        return Review(tracked, choices);
    default:
        return {};
    }
}

QString UploadSimulation::DoGeneralStep(const Step& step) {
    Choices choices(step.variant);
    switch (step.kind) {
    case StepKind::UploadOnOtherComputer:
        return UploadOnOtherComputer(choices);
    case StepKind::CorrectRelease:
        return CorrectRelease(choices);
    case StepKind::EditBatchOrItsType:
        return EditBatchOrItsType(choices);
    case StepKind::EditBatchOnWebSite:
        return EditBatchOnWebSite(choices);
    case StepKind::Undo:
        return RunIfAllowed(Dbs::UndoHandler().UndoIsPossible(), "undo", [] { Dbs::UndoHandler().Undo(); });
    case StepKind::ChangeSetting:
        return ChangeSetting(choices);
    case StepKind::QueueAll:
        return QueueAll();
    case StepKind::LookAtUploadPage:
        LookAtUploadPage();
        return "look at the Upload page";
    case StepKind::CloseBatch:
        return CloseBatch();
    case StepKind::Upload:
        return RunIfAllowed(!Macros::UploadAssets().Running(), "start upload",
                            [&] { StartUpload(/*isImpatient*/ choices.Next(4) == 3); });
    case StepKind::Sync:
        return RunIfAllowed(!Macros::Sync().Running(), "start sync", [this] {
            outageRequestsLeft_ = 0;
            Forget(Macros::Sync().StartAsync());
        });
    case StepKind::Cancel:
        return RunIfAllowed(IsBusy(), Macros::UploadAssets().Running() ? "cancel upload" : "cancel sync",
                            [this] { Cancel(); });
    case StepKind::LoseConnection:
        // It comes back when the user starts the next upload or sync.
        return RunIfAllowed(IsBusy(), "lose the connection",
                            [this] { outageRequestsLeft_ = std::numeric_limits<int>::max(); });
    case StepKind::Restart:
        WaitFor(Env::HandleApplicationClosing());
        EndProgram();
        StartProgram();
        return "quit and start again";
    case StepKind::Crash:
        EndProgram();
        StartProgram();
        return "crash and start again";
    case StepKind::DelayAnswer:
        return DelayAnswer();
    case StepKind::DisturbRequest:
        return DisturbRequest(choices);
    default:
        return IsBusy() ? PassRequests(step) : QString();
    }
}

/// Enters another text, or empties the field.
QString UploadSimulation::EditText(const TrackedAsset& tracked, FieldDef field, Choices choices) {
    const int choice = choices.Next(8);
    const bool isEmpty = choice == 3 || choice == 7, isRefused = choice == 5;
    const QString text = isEmpty ? QString("") : (isRefused ? "cheap " : "") + MakeUniqueText(tracked.number);
    const auto asset = Dbs::Assets()[tracked.id];
    return PushEdit(asset, std::make_unique<UndoAssetField>(AssetList{asset}, field, text),
                    (field == FieldDef::Title ? "title \"" : "description \"") + text + '"');
}

/// Adds a keyword that isn't in the vocabulary, or removes one.
QString UploadSimulation::EditKeyword(const TrackedAsset& tracked, Choices choices) {
    const auto asset = Dbs::Assets()[tracked.id];
    const bool isAdded = choices.Next(2) == 0 || asset->TermCount() == 0;
    UndoAssetTagTerms::Edit change;
    if (isAdded) {
        // The stand-in has an option with which the portal changes the IDs of keywords that contain "quay".
        const QString text = MakeUniqueText(tracked.number) + (choices.Next(2) == 0 ? " quay" : "");
        change.termsToAdd = {Dbs::Terms().FindOrAddTerm(text)->ID()};
    } else {
        change.termsToRemove = {asset->TermRefs().IDs.front()};
    }
    return PushEdit(asset, std::make_unique<UndoAssetTagTerms>(AssetList{asset}, change),
                    isAdded ? "add keyword" : "remove keyword");
}

/// Types a word of the vocabulary in the current keyword language. If the asset has it already, it is removed, as in
/// the keyword field.
QString UploadSimulation::TypeWord(const TrackedAsset& tracked, Choices choices) {
    const auto asset = Dbs::Assets()[tracked.id];
    if (!asset->AllowEdit())
        return {};
    const Word& word = GetWords()[size_t(choices.Next(int(GetWords().size())))];
    UndoAssetTagTerms::Edit change;
    for (const qint32 id : asset->TermRefs().IDs)
        if (FindWord(Dbs::Terms()[id]->Text()) == &word)
            change.termsToRemove.push_back(id);
    for (const QString& text : asset->Keywords().Texts)
        if (FindWord(text) == &word)
            change.tagsToRemove << text;
    const bool isThere = GetShownContent(tracked).contains(GetKeywordPart(word.first));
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
QString UploadSimulation::EditDetail(const TrackedAsset& tracked, Choices choices) {
    const auto asset = Dbs::Assets()[tracked.id];
    const int detail = choices.Next(6);
    const bool isRemoval = choices.Next(2) == 1;
    const auto edit = [&](FieldDef field, const FieldValue& value, const QString& name) {
        return PushEdit(asset, std::make_unique<UndoAssetField>(AssetList{asset}, field, value),
                        isRemoval ? "no " + name : name);
    };
    const int number = ++lastTextNumber_;
    const auto editText = [&](FieldDef field, const QString& name) {
        return edit(field, isRemoval ? QString("") : name + ' ' + QString::number(number), name);
    };
    switch (detail) {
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

QString UploadSimulation::ToggleRelease(const TrackedAsset& tracked, Choices choices) {
    const auto asset = Dbs::Assets()[tracked.id];
    const QUuid id = releases_[size_t(choices.Next(2))];
    const UndoAssetReleases::Edit change{.releases = {id}, .add = !asset->ReleaseRefs().Contains(id)};
    return PushEdit(asset, std::make_unique<UndoAssetReleases>(AssetList{asset}, change),
                    (change.add ? "add release " : "remove release ") + Dbs::Releases()[id]->Name());
}

QString UploadSimulation::Queue(TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    if (!IsCommandAllowed(AssetGridCommand::QueueUpload, asset))
        return {};
    WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(AssetList{asset})));
    if (!asset->IsInQueue())
        return {};
    tracked.isSubmissionWanted = tracked.shownSubmissionCount == tracked.submissionCount;
    return "queue";
}

QString UploadSimulation::Unqueue(TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    if (!asset->AllowMoveToNew())
        return {};
    WaitFor(AssetGrid::ExecUnqueueUpload(MakeSharedList(AssetList{asset})));
    tracked.isSubmissionWanted = false;
    return "remove from the queue";
}

QString UploadSimulation::MoveToOtherBatch(TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto target = Dbs::Batches()[batches_[asset->BatchID() == batches_[0]]];
    if (!asset->AllowMoveToBatch(target))
        return {};
    const auto before = target->Assets();
    const auto contribution = FindContribution(asset->KRTID());
    // If the catalogue already knows that the asset was rejected, it may be moved.
    const bool isSubmittedElsewhere =
        tracked.wasSubmittedOnOtherComputer && asset->AllowEdit() && contribution && !contribution->IsEditable();
    // With some options, the portal shows a submission only after 20 seconds.
    if (isSubmittedElsewhere)
        clock_.Advance(20'000);
    MoveAndWait(asset, target);
    if (asset->Batch() != target && !asset->IsDeleted())
        return "ask to move to " + target->Name() + ", but it stays";
    // A sync that goes on during the move may have reported the rejection. Then the move is right, too.
    if (isSubmittedElsewhere && asset->StoredStatus() != AssetStatus::Rejected)
        throw Violation{"an asset that was submitted elsewhere is moved", asset->FileOrigName()};
    for (const auto& copy : target->Assets())
        if (copy != asset && std::ranges::count(before, copy) == 0)
            tracked = {.number = tracked.number,
                       .id = copy->ID(),
                       .takenAt = tracked.takenAt,
                       .hasCorrectedTime = tracked.hasCorrectedTime,
                       .file = tracked.file,
                       .jpeg = tracked.jpeg,
                       .textsInFiles = tracked.textsInFiles,
                       .edits = tracked.edits};
    NoteAbandonedUpload(*asset);
    return "move to " + target->Name();
}

/// Moves an asset. Passes on only the requests of the move, which ask whether the asset was submitted elsewhere, and
/// those that other operations send again meanwhile.
void UploadSimulation::MoveAndWait(const std::shared_ptr<Asset>& asset, const std::shared_ptr<Batch>& batch) {
    QSet<const void*> earlierSockets;
    for (const auto& request : proxy_.waitingRequests)
        earlierSockets << request.socket;
    Forget(Macros::MoveAssets().MoveAsync({asset}, batch));
    for (WaitUntilIdle(); Macros::MoveAssets().Running(); WaitUntilIdle()) {
        const auto request = std::ranges::find_if(
            proxy_.waitingRequests, [&](const auto& request) { return !earlierSockets.contains(request.socket); });
        if (request != proxy_.waitingRequests.end())
            PassRequest(request, RequestFault::None);
        else if (!clock_.SkipToNextAlarm())
            throw Violation{"a move never ends", batch->Name()};
    }
}

/// Notes that an asset was deleted or moved to another batch. Its contribution may stay on the portal.
void UploadSimulation::NoteAbandonedUpload(const Asset& asset) {
    abandonedUploads_ << asset.KRTID();
    // If the portal's answer was lost, the program doesn't know the ID of the contribution. But the contribution has
    // the file names that were in the request.
    for (const QString& name : asset.AskedForFileNames())
        abandonedUploads_ << name;
}

QString UploadSimulation::Delete(TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    if (asset->IsDeleted() || !IsCommandAllowed(AssetGridCommand::Delete, asset))
        return {};
    // The program may already have sent the submission. That can't be cancelled, so the submission is still allowed.
    tracked.isSubmissionWanted &= asset->IsUploading() && asset->Status() != AssetStatus::Queued;
    Platform().answers = {true};
    AssetGrid::CommandExec(AssetGridCommand::Delete, {asset});
    if (!asset->IsStored()) {
        NoteAbandonedUpload(*asset);
        trackedAssets_.erase(tracked.number);
    }
    return "delete";
}

QString UploadSimulation::Undelete(TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    if (!IsCommandAllowed(AssetGridCommand::Undelete, asset))
        return {};
    AssetGrid::CommandExec(AssetGridCommand::Undelete, {asset});
    // This stays true if the submission was already on its way when the user deleted the asset.
    tracked.isSubmissionWanted |= asset->IsInQueue() && tracked.shownSubmissionCount == tracked.submissionCount;
    return "restore";
}

/// Changes a release in the same way as its dialog. Sometimes it has no date of birth afterwards, like a new release.
QString UploadSimulation::CorrectRelease(Choices choices) {
    const auto copy = std::make_shared<Release>(*Dbs::Releases()[releases_[1]]);
    const int choice = choices.Next(8);
    const bool isEnhancement = choice == 2 || choice == 6, isNew = choice == 3;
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

/// Changes a batch of photos in the same way as its dialog: its type, or its name, note or brief.
QString UploadSimulation::EditBatchOrItsType(Choices choices) {
    const auto batch = Dbs::Batches()[batches_[size_t(choices.Next(2))]];
    return choices.Next(2) == 0 ? ChangeBatchType(batch) : EditBatch(batch, choices);
}

QString UploadSimulation::ChangeBatchType(const std::shared_ptr<Batch>& batch) {
    const BatchType type = batch->Type() == BatchType::EditorialPhoto ? BatchType::Photo : BatchType::EditorialPhoto;
    if (!batch->CanMoveToBatchTypeStr(type).isEmpty())
        return {};
    const auto edited = std::make_shared<Batch>(*batch);
    // The form sets the brief again, since each type of batch stores it in another field.
    const QString briefOrEvent = edited->BriefOrEventID();
    edited->Change([type](BatchFields& f) { f.Type = type; });
    edited->SetBriefOrEventID(briefOrEvent);
    Dbs::Batches().AddOrUpdate(edited);
    for (const auto& asset : batch->Assets())
        WaitFor(MoveAsset(asset->ID(), batch->ID()));
    return "change the type of " + batch->Name() + " to " + batch->TypeStr();
}

QString UploadSimulation::EditBatch(const std::shared_ptr<Batch>& batch, Choices choices) {
    if (!batch->AllowEdit())
        return {};
    const auto edited = std::make_shared<Batch>(*batch);
    const int field = choices.Next(3), number = ++lastTextNumber_;
    const bool isEmpty = choices.Next(4) == 0;
    if (field == 0)
        edited->Change([&](BatchFields& f) { f.Name = "Renamed " + QString::number(number); });
    else if (field == 1)
        edited->Change([&](BatchFields& f) { f.Note = isEmpty ? QString() : "Note " + QString::number(number); });
    else
        edited->SetBriefOrEventID(isEmpty ? QString() : QString::number(200'000 + number));
    if (batch->IsOnKRT())
        edited->TrackEditForPortal(*batch);
    Dbs::Batches().AddOrUpdate(edited);
    if (batch->StockDirty())
        Macros::UpdateBatches().Request(batch->ID());
    for (const auto& asset : batch->Assets())
        if (asset->AllowEdit()) {
            const auto copy = std::make_shared<Asset>(*asset);
            copy->UpdateEventIDFromBatchIfAllowed();
            copy->TrackEditForPortal(*asset);
            Dbs::Assets().AddOrUpdate(copy, false);
        }
    return "edit a batch: name \"" + batch->Name() + "\", brief \"" + batch->BriefOrEventID() + "\", note \""
           + batch->Note() + '"';
}

QString UploadSimulation::ChangeSetting(Choices choices) {
    const auto& english = Refs::Languages().DefaultLanguage();
    const bool isEnglish = &KeywordText::Language() == &english;
    const auto switchCopies = [](std::initializer_list<BatchType> types) {
        for (const BatchType type : types)
            Dbs::Admin().SetCopyFileOnImport(type, !Dbs::Admin().CopyFileOnImport(type));
    };
    switch (choices.Next(6)) {
    case 0:
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, !Dbs::Options().Is(MiscFlag::SubmitAfterUpload));
        return "switch \"submit after upload\"";
    case 1:
        Dbs::Admin().Change([](auto& f) { f.Flags.Set(AdminFlag::SyncToKRT, !f.Flags.Is(AdminFlag::SyncToKRT)); });
        return "switch \"send changes\"";
    case 3:
        SetKeywordLanguage(isEnglish ? Refs::Languages().GetForLocale("de") : english);
        return isEnglish ? "keywords in German" : "keywords in English";
    case 4:
        switchCopies({BatchType::Photo, BatchType::EditorialPhoto});
        return "switch \"copy photos\"";
    case 5:
        switchCopies({BatchType::Video, BatchType::EditorialVideo});
        return "switch \"copy videos\"";
    default:
        Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);
        return "upload several files at once";
    }
}

QString UploadSimulation::QueueAll() {
    QStringList queued;
    for (auto& [number, tracked] : trackedAssets_)
        if (!Queue(tracked).isEmpty())
            queued << GetAssetLabel(number);
    return queued.isEmpty() ? QString() : "queue " + queued.join(", ");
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
    const auto asset = Dbs::Assets()[trackedAssets_[number].id];
    // The history advises to move the asset if the portal no longer has it, or if its batch is closed or full.
    if (isSynced
        && ((asset->IsOnKRT() && !FindContribution(asset->KRTID())) || asset->Batch()->Status() == BatchStatus::Closed
            || (asset->IsLocal() && IsBatchFull(*asset->Batch()))))
        TryStep({StepKind::Move, number});
    FixFieldsWithErrors(number, isSynced);
    if (isSynced && LacksFilesToSend(trackedAssets_[number])) {
        TryStep({StepKind::PlugDriveIn, number});
        if (LacksFilesToSend(trackedAssets_[number]))
            TryStep({StepKind::ReplaceFile, number});
    }
    // An asset whose files are missing can't be queued.
    if (!TryStep({StepKind::Queue, number}) && Dbs::Assets()[trackedAssets_[number].id]->AllowMoveToQueue()
        && (TryStep({StepKind::PlugDriveIn, number}) || TryStep({StepKind::ReplaceFile, number})))
        TryStep({StepKind::Queue, number});
}

/// Fills in all fields that have errors. If `isSynced`, also replaces the texts that the portal has refused.
void UploadSimulation::FixFieldsWithErrors(int number, bool isSynced) {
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
}

} // namespace Velmora

// What must hold after every step, and at the end.

#include "catalogue/Assets.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "operations/Macros.h"
#include "portal/PortalProtocol.h"
#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "sync/Macro_Sync.h"
#include "upload/UploadSimulation.h"

namespace Velmora {

namespace {

QString Listed(QStringList texts) {
    texts.sort();
    return texts.join(", ");
}

} // namespace

/// As the parts of a Content. A word of the vocabulary is the same keyword in every language.
QString UploadSimulation::GetKeywordPart(const QString& keyword) {
    const Word* word = FindWord(keyword);
    return "keyword:" + (word ? word->first : keyword);
}

QString UploadSimulation::GetFileLabel(const QByteArray& file) {
    return QString(file.mid(file.lastIndexOf('p')));
}

auto UploadSimulation::GetWords() -> std::span<const Word> {
    static const Word words[] = {{"twins", "zwillinge"},     {"herd", "herde"},        {"crowd", "menschenmenge"},
                                 {"audience", "publikum"},   {"pattern", "muster"},    {"order", "ordnung"},
                                 {"abundance", "überfluss"}, {"disorder", "unordnung"}};
    return words;
}

auto UploadSimulation::FindWord(const QString& text) -> const Word* {
    const auto found = std::ranges::find_if(
        GetWords(), [lower = text.toLower()](const Word& word) { return word.first == lower || word.second == lower; });
    return found == GetWords().end() ? nullptr : &*found;
}

Content UploadSimulation::GetShownContent(const TrackedAsset& work) {
    const auto asset = Dbs::Assets()[work.id];
    if (!asset)
        throw Violation{"an asset vanishes", work.edits.localContent["title"]};
    QStringList releases, models;
    for (const auto& release : asset->ReleaseRefs().Releases()) {
        releases << release->Name();
        if (const auto born = release->BirthDate(); release->Type() == ReleaseType::Model)
            models << (born ? born->Date().toString(Qt::ISODate) : "") + (release->EnhancedAsBool() ? "+" : "");
    }
    Content shown{{"title", asset->Title()},
                  {"description", asset->Description()},
                  {"file", GetFileLabel(work.file)},
                  {"raster", GetFileLabel(work.raster)},
                  {"releases", Listed(releases)},
                  {"release data", Listed(models)},
                  {"type", QString::number(int(asset->Type()))},
                  {"country", asset->ShootCountry() ? asset->ShootCountry()->KRTCode : QString()},
                  {"date", asset->ShootDate() ? asset->ShootDate()->Date().toString(Qt::ISODate) : QString()},
                  {"ID", asset->EventID()},
                  {"city", asset->City()},
                  {"copyright", asset->Copyright()}};
    for (size_t bit = 0; bit < PortalProtocol::ContentWarnings.size(); ++bit)
        if (asset->ContentWarnings().testFlag(AssetContentWarning(1 << bit)))
            shown["warning:" + PortalProtocol::ContentWarnings[bit].toString()] = "yes";
    for (const qint32 id : asset->TermRefs().IDs)
        shown[GetKeywordPart(Dbs::Terms()[id]->Text())] = "yes";
    // Some have yet to be looked up.
    for (const QString& text : asset->Keywords().Texts)
        if (FindWord(text) && (asset->Keywords().AutoMatch.contains(text) || !Dbs::Tags().ContainsKey(text)))
            shown[GetKeywordPart(text)] = "yes";
    return shown;
}

Content UploadSimulation::GetShownContent(const Batch& batch) {
    return {{"name", batch.Name()}, {"note", batch.Note()}, {"brief", batch.BriefOrEventID()}};
}

Content UploadSimulation::GetEditableContent(const PortalBatch& held) {
    const auto text = [&](const char* name) { return held.fields.value(name).toString(); };
    const char* brief = held.Type().contains("editorial") ? "event_id" : "brief_id";
    return {{"name", text("submission_name")}, {"note", text("note")}, {"brief", text(brief)}};
}

Content UploadSimulation::GetEditableContent(const PortalContribution& held) {
    const auto text = [&](const char* name) { return held.fields.value(name).toString(); };
    const QDate date = QDate::fromString(
        text(held.fields.contains("created_date") ? "created_date" : "camera_shot_date"), u"M/d/yyyy");
    const QDate filmed = QDate::fromString(text("recorded_date"), u"yyyy-M-d");
    Content written{{"title", text("headline")},
                    {"description", text("caption")},
                    {"country", text("country_of_shoot")},
                    {"date", (date.isValid() ? date : filmed).toString(Qt::ISODate)},
                    {"ID", text("event_id")},
                    {"city", text("city")},
                    {"copyright", text("copyright")}};
    for (const QJsonValue warning : held.fields["content_warnings"].toArray())
        written["warning:" + warning.toString()] = "yes";
    for (const QJsonValue keyword : held.fields["keywords"].toArray())
        // One of the vocabulary must not come as a mere text.
        if (const QString said = keyword["term"].toString(); FindWord(said) && !keyword["valid"].toBool())
            written["unknown word:" + said] = "yes";
        else
            written[GetKeywordPart(said)] = "yes";
    return written;
}

Content UploadSimulation::GetPortalContent(const PortalContribution& held) {
    const auto portal = agency_.GetService<Portal>();
    QStringList releases, models;
    static const QHash<QString, int> types{
        {"photo", 10}, {"editorial", 20}, {"illustration", 30}, {"video", 40}, {"editorial_video", 50}};
    for (const QString& id : held.releaseIDs) {
        releases << QString(portal->File(id));
        if (const QJsonObject said = portal->Release(id).fields; said["release_type"] == "model")
            models << said["model_date_of_birth"].toString() + (said["enhanced"].toBool() ? "+" : "");
    }
    Content all = GetEditableContent(held);
    all.insert({{"file", GetFileLabel(portal->File(held.id))},
                {"raster", GetFileLabel(portal->File(held.id, true))},
                {"releases", Listed(releases)},
                {"release data", Listed(models)},
                {"type", QString::number(types[portal->GetBatchContaining(held.id).Type().remove("lumbre_")])}});
    return all;
}

std::optional<PortalContribution> UploadSimulation::FindContribution(const QString& id) {
    const auto all = agency_.GetService<Portal>()->Contributions();
    const auto found = std::ranges::find(all, id, &PortalContribution::id);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

void UploadSimulation::CheckSubmission(const QString& id) {
    ++submissions;
    const auto asset = Dbs::Assets().GetForKRTID(id);
    const auto found =
        std::ranges::find(trackedAssets_, asset ? asset->ID() : QUuid(), [](auto& w) { return w.second.id; });
    if (found == trackedAssets_.end())
        throw Violation{"an asset that was given up is submitted", id};
    TrackedAsset& work = found->second;
    stepLog << "      the portal takes the submission of " + GetAssetLabel(found->first);
    if (!std::exchange(work.isSubmissionWanted, false))
        throw Violation{work.submissionCount ? "submitted again unasked" : "submitted unasked",
                        GetAssetLabel(found->first)};
    ++work.submissionCount;
    work.wasSubmittedElsewhere = false;
    const Content held = GetPortalContent(*FindContribution(id));
    TrackTextsOfFile(work, held);
    work.unreportedViolation = FindDifference("submitted with other ", work.edits.GetExpectedPortalContent(held), held);
    if (!work.unreportedViolation && asset->HasErrors())
        work.unreportedViolation = {"submitted with errors", asset->ErrorStringHtml()};
}

bool UploadSimulation::IsBatchFull(const Batch& batch) {
    const auto portal = agency_.GetService<Portal>();
    if (batch.IsLocal())
        return false;
    const PortalBatch& held = portal->Batch(batch.KRTID());
    return held.closed || int(held.contributions.size()) >= portal->options.maxBatchSizes.value(held.Type(), 100);
}

/// Both files of an illustration are replaced at once, and what waits on the portal can be submitted from elsewhere.
void UploadSimulation::CheckFilePair(TrackedAsset& work) {
    const auto asset = Dbs::Assets()[work.id];
    const auto held = FindContribution(asset->KRTID());
    const auto portal = agency_.GetService<Portal>();
    if (!held || !held->hasFile || !held->hasRaster || asset->IsUploading())
        return;
    if (GetFileLabel(portal->File(held->id)) == GetFileLabel(portal->File(held->id, true)))
        work.mayLackOneFile = false;
    else if (!work.mayLackOneFile)
        throw Violation{"the portal has files that don't belong together", GetFileLabel(work.file)};
}

/// Whenever the program has come to rest.
void UploadSimulation::CheckAll() {
    using enum AssetStatus;
    WaitUntilIdle();
    if (clock_.MonotonicMs() >= savedAt_ + 1000)
        Save();
    CheckBatches();
    for (auto& [number, work] : trackedAssets_) {
        CheckEdits(work);
        CheckFilePair(work);
        const auto asset = Dbs::Assets()[work.id];
        const auto held = FindContribution(asset->KRTID());
        // There is nothing to tell of an edit that is undone.
        if (work.unreportedViolation
            && (asset->IsDeleted()
                || (held && !asset->HasErrors()
                    && !FindDifference({}, work.edits.localContent, GetPortalContent(*held)))))
            work.unreportedViolation.reset();
        if (work.unreportedViolation && !asset->IsUploading())
            throw *work.unreportedViolation;
        if (IsOneOf(asset->StoredStatus(), {Submitted, Resubmitted, Revise, Active, Rejected}))
            work.shownSubmissionCount = work.submissionCount;
        const bool awaitsReview = held && held->AwaitsReview();
        if (awaitsReview && work.isShownAsSubmitted && asset->AllowEdit())
            throw Violation{"what awaits its review is shown as if it were not submitted", GetAssetLabel(number)};
        // What is shown may still be the submission before that.
        work.isShownAsSubmitted =
            awaitsReview && !work.wasSubmittedElsewhere && IsOneOf(asset->StoredStatus(), {Submitted, Resubmitted});
        if (std::exchange(statuses_[number], asset->Status()) != asset->Status())
            stepLog << "      " + GetAssetLabel(number) + " is " + QString::number(int(asset->Status()));
    }
}

void UploadSimulation::TrackTextsOfFile(TrackedAsset& work, const Content& held) {
    for (auto said = work.textsInFiles.begin(); said != work.textsInFiles.end(); ++said)
        if (held[said.key()] == *said)
            work.edits.TrackTextOfFile(said.key(), *said);
}

void UploadSimulation::CheckEdits(TrackedAsset& work) {
    const auto asset = Dbs::Assets()[work.id];
    EditTracker& ledger = work.edits;
    if (std::exchange(work.contribution, asset->KRTID()) != asset->KRTID()) {
        ledger.ForgetPortalSide();
        work.confirmedFile.clear();
        work.knowsFileIsRead = false;
    }
    const auto portals = FindContribution(asset->KRTID());
    const Content held = portals ? GetEditableContent(*portals) : Content();
    TrackTextsOfFile(work, held);
    const Content now = GetShownContent(work);
    bool hasNews = ledger.MergePortalChanges(now);
    // What was edited too late for the submission, as the history has said, gives way to what is on sale.
    if (asset->StoredStatus() == AssetStatus::Active)
        for (const QString& part : QStringList(now.keys() + ledger.localContent.keys()))
            if (now[part] != ledger.localContent[part] && now[part] == held[part]) {
                ledger.localContent[part] = now[part];
                hasNews = true;
            }
    // A crash before the next save would bring back what was there before, until the next sync.
    if (hasNews)
        Save();
    if (const auto lost = FindDifference("the catalogue loses the ", ledger.localContent, now))
        throw *lost;
    if (!portals)
        return;
    ledger.CheckPortalContent(held);
    if (asset->StockDirty() || asset->ReImported() || asset->PartlyUploaded())
        return;
    ledger.ConfirmEqualParts(held);
    work.confirmedFile = work.file;
}

void UploadSimulation::CheckBatches(bool isTheEnd) {
    for (const QUuid& id : batches_) {
        const auto batch = Dbs::Batches()[id];
        // Until the answer comes, either side's edit may be shown.
        if (IsBeingWritten(*batch))
            continue;
        EditTracker& ledger = batchEdits_[id];
        const Content now = GetShownContent(*batch);
        bool hasNews = ledger.MergePortalChanges(now);
        const auto portals = batch->IsLocal() ? PortalBatch() : agency_.GetService<Portal>()->Batch(batch->KRTID());
        const Content held = GetEditableContent(portals);
        // Nobody can edit a closed one any more.
        if (portals.closed && now == held)
            hasNews |= std::exchange(ledger.localContent, now) != now;
        if (hasNews)
            Save();
        if (const auto lost = FindDifference("the catalogue loses a batch's ", ledger.localContent, now))
            throw *lost;
        if (batch->IsLocal())
            continue;
        ledger.CheckPortalContent(held);
        if (batch->StockDirty())
            continue;
        if (const auto lost = FindDifference("the portal never gets a batch's ", now, held); lost && isTheEnd)
            throw *lost;
        ledger.ConfirmEqualParts(held);
    }
}

void UploadSimulation::CheckFinalState() {
    for (const auto& [number, work] : trackedAssets_)
        if (!Dbs::Assets()[work.id]->IsDeleted())
            CheckWork(number, work);
    CheckBatches(true);
    CheckThePortal();
    CheckTheCatalogue();
    // The last news arrive, whatever the portal has said before.
    agency_.GetService<Portal>()->ReviewAll(Verdict::Accept);
    clock_.Advance(20'000);
    // The first one may learn that an edit can't be sent any more.
    for (const StepKind act : {StepKind::Sync, StepKind::RunToEnd, StepKind::Sync, StepKind::RunToEnd})
        TryStep({act});
    for (const auto& [number, work] : trackedAssets_) {
        const auto asset = Dbs::Assets()[work.id];
        const auto held = FindContribution(asset->KRTID());
        if (held && held->state == PortalContribution::State::Published && asset->Status() != AssetStatus::Active)
            throw Violation{"on sale, but still " + QString::number(int(asset->Status())), GetAssetLabel(number)};
        if (held)
            CheckReasons(*asset);
    }
    if (const QString failure = Macros::Sync().FirstFailure(); !failure.isEmpty())
        throw Violation{"every sync fails", failure};
}

void UploadSimulation::CheckWork(int number, const TrackedAsset& work) {
    using enum AssetStatus;
    using State = PortalContribution::State;
    static const std::map<State, AssetStatus> Meanings{{State::AwaitingReview, Submitted},
                                                       {State::Resubmitted, Resubmitted},
                                                       {State::Revisable, Revise},
                                                       {State::Rejected, Rejected},
                                                       {State::Published, Active}};
    const auto asset = Dbs::Assets()[work.id];
    const auto held = FindContribution(asset->KRTID());
    QFile file(asset->FilePath());
    const bool isHere = file.exists() && file.open(QFile::ReadOnly) && file.readAll() == work.file;
    if (!isHere && !work.isOverwritten && !(held && agency_.GetService<Portal>()->File(held->id) == work.file))
        throw Violation{"a file is gone", GetAssetLabel(number)};
    // No batch may have room, and the portal may speak of a state that nobody knows.
    const bool isStuck = !held || !Meanings.contains(held->state) || Meanings.at(held->state) != asset->Status();
    if (!held && std::ranges::all_of(std::span(batches_).first(2), [&](auto& id) {
            return IsBatchFull(*Dbs::Batches()[id]);
        }))
        return;
    if (isStuck && !(held && held->AwaitsReview() && asset->Status() == Unknown))
        throw Violation{"stuck in " + QString::number(int(asset->Status())), GetAssetLabel(number)};
    // A release may be corrected for another work's sake.
    Content sent = GetPortalContent(*held);
    sent["release data"] = work.edits.localContent["release data"];
    if (const auto lost = FindDifference("the portal never gets the ", work.edits.localContent, sent))
        if (!work.isFailureInHistory && !work.wasSubmittedElsewhere && !asset->StockDirty() && !held->IsEditable())
            throw *lost;
}

/// The asset's page tells what the reviewers said last.
void UploadSimulation::CheckReasons(const Asset& asset) {
    QString said, told;
    QDateTime at;
    const auto portal = agency_.GetService<Portal>();
    for (const PortalReview& review : portal->GetBatchContaining(asset.KRTID()).reviews)
        if (!review.isOpen && review.contributionIDs.contains(asset.KRTID()) && !(review.updatedAt < at)) {
            at = review.updatedAt;
            said = review.reasons.empty() ? QString() : review.reasons[0].title;
        }
    if (const auto review = Dbs::Reviews().GetForAsset(asset))
        for (const auto& reason : review->ReasonList())
            told += reason->Title();
    if (said != told)
        throw Violation{"shows other reasons", '"' + told + "\" in place of \"" + said + '"'};
}

/// All that it holds is known, or was given up by the user. An empty batch does no harm.
void UploadSimulation::CheckThePortal() {
    QSet<QString> known = abandonedUploads_ + QSet(contributionsElsewhere_.begin(), contributionsElsewhere_.end());
    for (const auto& [number, work] : trackedAssets_)
        known << Dbs::Assets()[work.id]->KRTID();
    for (const QString& id : contributionsElsewhere_)
        if (!FindContribution(id))
            throw Violation{"an upload that is under way elsewhere is deleted", id};
    const auto portal = agency_.GetService<Portal>();
    QStringList releases;
    for (const auto& [id, batch] : portal->Batches())
        for (const PortalRelease& release : batch.releases)
            releases << release.id;
    for (const QString& id : releasesElsewhere_)
        if (!releases.contains(id))
            throw Violation{"a release that is under way elsewhere is deleted", id};
    for (const PortalContribution& held : portal->Contributions()) {
        const bool isBlank = !held.hasFile && !held.hasRaster && held.timesSubmitted == 0;
        const QString name = held.fields["file_name"].toString();
        // Where the answer to its creation was lost, its file's name is all that tells whose it is. In a closed batch
        // nothing can be deleted.
        const bool mayStay =
            isBlank && (abandonedUploads_.contains(name) || portal->GetBatchContaining(held.id).closed);
        if (!known.contains(held.id) && !mayStay)
            throw Violation{isBlank ? "a blank contribution is left behind" : "a contribution doubles",
                            held.id + ' ' + name};
    }
}

/// Each is there once, and nothing else but what the user gave up.
void UploadSimulation::CheckTheCatalogue() {
    QSet<QUuid> known;
    for (const auto& [number, work] : trackedAssets_)
        known << work.id;
    for (const auto& asset : Dbs::Assets()) {
        if (asset->IsDeleted())
            continue;
        if (asset->IsOnKRT() && Dbs::Assets().GetForKRTID(asset->KRTID()) != asset)
            throw Violation{"an asset doubles", asset->KRTID()};
        if (known.contains(asset->ID()))
            continue;
        if (asset->Title().isEmpty())
            throw Violation{"an asset without a name appears", asset->KRTID()};
        if (!FindContribution(asset->KRTID()) || !abandonedUploads_.contains(asset->KRTID()))
            throw Violation{"an asset appears that is nowhere", asset->KRTID()};
    }
    for (const auto& batch : Dbs::Batches())
        if (batch->IsOnKRT() && Dbs::Batches().GetForKRTID(batch->KRTID()) != batch)
            throw Violation{"a batch doubles", batch->Name()};
}

} // namespace Velmora

// Checks the catalogue and the portal after each step of a simulation, and at its end.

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

QString SortAndJoin(QStringList texts) {
    texts.sort();
    return texts.join(", ");
}

} // namespace

/// A word of the vocabulary gets the same name in every language, since it is the same keyword.
QString UploadSimulation::GetKeywordPart(const QString& keyword) {
    const Word* word = FindWord(keyword);
    return "keyword:" + (word ? word->first : keyword);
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

Content UploadSimulation::GetShownContent(const TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    if (!asset)
        throw Violation{"an asset disappears", tracked.edits.localContent["title"]};
    QStringList releases, models;
    for (const auto& release : asset->ReleaseRefs().Releases()) {
        releases << release->Name();
        if (const auto born = release->BirthDate(); release->Type() == ReleaseType::Model)
            models << (born ? born->Date().toString(Qt::ISODate) : "") + (release->EnhancedAsBool() ? "+" : "");
    }
    Content shown{{"title", asset->Title()},
                  {"description", asset->Description()},
                  {"file", tracked.file.Label()},
                  {"JPEG", tracked.jpeg.Label()},
                  {"releases", SortAndJoin(releases)},
                  {"release data", SortAndJoin(models)},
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
    // Typed keywords count, too, although the portal may not have been asked for their meanings yet.
    for (const QString& text : asset->Keywords().Texts)
        if (FindWord(text) && (asset->Keywords().AutoMatch.contains(text) || !Dbs::Tags().ContainsKey(text)))
            shown[GetKeywordPart(text)] = "yes";
    return shown;
}

Content UploadSimulation::GetShownContent(const Batch& batch) {
    return {{"name", batch.Name()}, {"note", batch.Note()}, {"brief", batch.BriefOrEventID()}};
}

Content UploadSimulation::GetEditableContent(const PortalBatch& batch) {
    const auto text = [&](const char* name) { return batch.fields.value(name).toString(); };
    const char* brief = batch.Type().contains("editorial") ? "event_id" : "brief_id";
    return {{"name", text("submission_name")}, {"note", text("note")}, {"brief", text(brief)}};
}

Content UploadSimulation::GetEditableContent(const PortalContribution& contribution) {
    const auto text = [&](const char* name) { return contribution.fields.value(name).toString(); };
    const QDate date = QDate::fromString(
        text(contribution.fields.contains("created_date") ? "created_date" : "camera_shot_date"), u"M/d/yyyy");
    const QDate filmed = QDate::fromString(text("recorded_date"), u"yyyy-M-d");
    Content content{{"title", text("headline")},
                    {"description", text("caption")},
                    {"country", text("country_of_shoot")},
                    {"date", (date.isValid() ? date : filmed).toString(Qt::ISODate)},
                    {"ID", text("event_id")},
                    {"city", text("city")},
                    {"copyright", text("copyright")}};
    for (const QJsonValue warning : contribution.fields["content_warnings"].toArray())
        content["warning:" + warning.toString()] = "yes";
    for (const QJsonValue keyword : contribution.fields["keywords"].toArray())
        // A word of the vocabulary must arrive with its ID, not as an unknown text.
        if (const QString term = keyword["term"].toString(); FindWord(term) && !keyword["valid"].toBool())
            content["unknown word:" + term] = "yes";
        else
            content[GetKeywordPart(term)] = "yes";
    return content;
}

Content UploadSimulation::GetPortalContent(const PortalContribution& contribution) {
    const auto portal = agency_.GetService<SimulatedPortal>();
    QStringList releases, models;
    static const QHash<QString, int> types{
        {"photo", 10}, {"editorial", 20}, {"illustration", 30}, {"video", 40}, {"editorial_video", 50}};
    for (const QString& id : contribution.releaseIDs) {
        releases << QString(portal->GetUploadedFile(id));
        if (const QJsonObject fields = portal->Release(id).fields; fields["release_type"] == "model")
            models << fields["model_date_of_birth"].toString() + (fields["enhanced"].toBool() ? "+" : "");
    }
    Content content = GetEditableContent(contribution);
    content.insert(
        {{"file", SimulatedMedia::GetPictureLabel(portal->GetUploadedFile(contribution.id))},
         {"JPEG", SimulatedMedia::GetPictureLabel(portal->GetUploadedFile(contribution.id, true))},
         {"releases", SortAndJoin(releases)},
         {"release data", SortAndJoin(models)},
         {"type",
          QString::number(types[portal->GetBatchOfContributionOrRelease(contribution.id).Type().remove("lumbre_")])}});
    return content;
}

std::optional<PortalContribution> UploadSimulation::FindContribution(const QString& id) {
    const auto all = agency_.GetService<SimulatedPortal>()->Contributions();
    const auto found = std::ranges::find(all, id, &PortalContribution::id);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

void UploadSimulation::CheckSubmission(const QString& id) {
    ++submissions;
    const auto asset = Dbs::Assets().GetForKRTID(id);
    const auto found = std::ranges::find(trackedAssets_, asset ? asset->ID() : QUuid(),
                                         [](const auto& entry) { return entry.second.id; });
    if (found == trackedAssets_.end())
        throw Violation{"an asset that was deleted or moved is submitted", id};
    TrackedAsset& tracked = found->second;
    stepLog << "      the portal accepts the submission of " + GetAssetLabel(tracked.number);
    if (!std::exchange(tracked.isSubmissionWanted, false))
        throw Violation{tracked.submissionCount ? "submitted again although the user didn't ask for it"
                                                : "submitted although the user didn't ask for it",
                        GetAssetLabel(tracked.number)};
    ++tracked.submissionCount;
    tracked.wasSubmittedOnOtherComputer = false;
    const Content portalContent = GetPortalContent(*FindContribution(id));
    TrackTextsOfFile(tracked, portalContent);
    tracked.unreportedViolation =
        FindDifference("submitted with a wrong ", tracked.edits.GetExpectedPortalContent(portalContent), portalContent);
    if (!tracked.unreportedViolation && asset->HasErrors())
        tracked.unreportedViolation = {"submitted with errors", asset->ErrorStringHtml()};
}

bool UploadSimulation::IsBatchFull(const Batch& batch) {
    const auto portal = agency_.GetService<SimulatedPortal>();
    if (batch.IsLocal())
        return false;
    const PortalBatch& portalBatch = portal->Batch(batch.KRTID());
    return portalBatch.closed
           || int(portalBatch.contributions.size()) >= portal->options.maxBatchSizes.value(portalBatch.Type(), 100);
}

/// Checks that the portal has both files of the same version of an illustration. Another computer could submit it at
/// any time.
void UploadSimulation::CheckFilePair(TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto contribution = FindContribution(asset->KRTID());
    const auto portal = agency_.GetService<SimulatedPortal>();
    if (!contribution || !contribution->hasFile || !contribution->hasRaster || asset->IsUploading())
        return;
    if (SimulatedMedia::GetPictureLabel(portal->GetUploadedFile(contribution->id))
        == SimulatedMedia::GetPictureLabel(portal->GetUploadedFile(contribution->id, true)))
        tracked.mayLackOneFile = false;
    else if (!tracked.mayLackOneFile)
        throw Violation{"the portal has files that don't belong together", tracked.file.Label()};
}

/// Throws the violation, unless the variable IGNORE contains a part of its kind.
void UploadSimulation::ThrowUnlessIgnored(const Violation& violation) {
    static const QStringList ignored = qEnvironmentVariable("IGNORE").split(',', Qt::SkipEmptyParts);
    if (std::ranges::none_of(ignored, [&](const QString& text) { return violation.kind.contains(text); }))
        throw violation;
}

/// Checks everything that must always be true. Waits first until the program is idle.
void UploadSimulation::CheckAll() {
    WaitUntilIdle();
    if (clock_.MonotonicMs() >= savedAt_ + 1000)
        Save();
    CheckSubmitRequests();
    if (const auto refusal = std::exchange(wrongRefusal_, {}))
        ThrowUnlessIgnored(*refusal);
    CheckBatches();
    for (TrackedAsset& tracked : std::views::values(trackedAssets_)) {
        CheckEdits(tracked);
        CheckFilePair(tracked);
        CheckThatCopiesAreKept(tracked);
        CheckStatus(tracked);
    }
}

/// Checks that the catalogue shows the asset's submissions, and that the history has reported what they lacked.
void UploadSimulation::CheckStatus(TrackedAsset& tracked) {
    using enum AssetStatus;
    const auto asset = Dbs::Assets()[tracked.id];
    const auto contribution = FindContribution(asset->KRTID());
    // If the user has undone the edit that came too late for the submission, there is nothing to report.
    if (tracked.unreportedViolation
        && (asset->IsDeleted()
            || (contribution && !asset->HasErrors()
                && !FindDifference({}, tracked.edits.localContent, GetPortalContent(*contribution)))))
        tracked.unreportedViolation.reset();
    if (tracked.unreportedViolation && !asset->IsUploading())
        throw *tracked.unreportedViolation;
    if (IsOneOf(asset->StoredStatus(), {Submitted, Resubmitted, Revise, Active, Rejected}))
        tracked.shownSubmissionCount = tracked.submissionCount;
    const bool awaitsReview = contribution && contribution->AwaitsReview();
    if (awaitsReview && tracked.isShownAsSubmitted && asset->AllowEdit())
        throw Violation{"an asset that awaits its review is shown as not submitted", GetAssetLabel(tracked.number)};
    // If another computer has submitted the asset, ignore the status in the catalogue, which may still be an older one.
    tracked.isShownAsSubmitted = awaitsReview && !tracked.wasSubmittedOnOtherComputer
                                 && IsOneOf(asset->StoredStatus(), {Submitted, Resubmitted});
    if (std::exchange(tracked.loggedStatus, asset->Status()) != asset->Status())
        stepLog << "      " + GetAssetLabel(tracked.number) + " is now: " + asset->StatusStr();
}

void UploadSimulation::TrackTextsOfFile(TrackedAsset& tracked, const Content& portalContent) {
    for (auto text = tracked.textsInFiles.begin(); text != tracked.textsInFiles.end(); ++text)
        if (portalContent[text.key()] == *text)
            tracked.edits.TrackTextOfFile(text.key(), *text);
}

void UploadSimulation::CheckEdits(TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    EditTracker& edits = tracked.edits;
    if (std::exchange(tracked.contribution, asset->KRTID()) != asset->KRTID()) {
        edits.ForgetPortalSide();
        tracked.confirmedFile.clear();
        tracked.knowsFileIsRead = false;
    }
    const auto contribution = FindContribution(asset->KRTID());
    const Content portalContent = contribution ? GetEditableContent(*contribution) : Content();
    TrackTextsOfFile(tracked, portalContent);
    const Content shownContent = GetShownContent(tracked);
    bool hasPortalChanges = edits.MergePortalChanges(shownContent);
    // Edits that missed the submission are replaced by the published values. The history has reported them.
    if (asset->StoredStatus() == AssetStatus::Active)
        for (const QString& part : QStringList(shownContent.keys() + edits.localContent.keys()))
            if (shownContent[part] != edits.localContent[part] && shownContent[part] == portalContent[part]) {
                edits.localContent[part] = shownContent[part];
                hasPortalChanges = true;
            }
    // Save the portal's changes. After a crash, the catalogue would otherwise show the old values until the next sync,
    // and the check below would fail.
    if (hasPortalChanges)
        Save();
    if (const auto difference = FindDifference("the catalogue loses the ", edits.localContent, shownContent))
        throw *difference;
    if (!contribution)
        return;
    edits.CheckPortalContent(portalContent);
    if (asset->StockDirty() || asset->ReImported() || asset->PartlyUploaded())
        return;
    edits.ConfirmEqualParts(portalContent);
    tracked.confirmedFile = tracked.file.Label();
}

void UploadSimulation::CheckBatches(bool isTheEnd) {
    for (const QUuid& id : batches_) {
        const auto batch = Dbs::Batches()[id];
        // Until the portal answers, the catalogue may show the edit of either side.
        if (IsBeingWrittenToPortal(*batch))
            continue;
        EditTracker& edits = batchEdits_[id];
        const Content shownContent = GetShownContent(*batch);
        bool hasPortalChanges = edits.MergePortalChanges(shownContent);
        const auto portalBatch =
            batch->IsLocal() ? PortalBatch() : agency_.GetService<SimulatedPortal>()->Batch(batch->KRTID());
        const Content portalContent = GetEditableContent(portalBatch);
        // The portal accepts no more edits of a closed batch, so the catalogue may go back to the portal's values.
        if (portalBatch.closed && shownContent == portalContent)
            hasPortalChanges |= std::exchange(edits.localContent, shownContent) != shownContent;
        if (hasPortalChanges)
            Save();
        if (const auto difference = FindDifference("the catalogue loses a batch's ", edits.localContent, shownContent))
            throw *difference;
        if (batch->IsLocal())
            continue;
        edits.CheckPortalContent(portalContent);
        if (batch->StockDirty())
            continue;
        if (const auto difference = FindDifference("the portal never gets a batch's ", shownContent, portalContent);
            difference && isTheEnd)
            throw *difference;
        edits.ConfirmEqualParts(portalContent);
    }
}

void UploadSimulation::CheckFinalState() {
    for (const TrackedAsset& tracked : std::views::values(trackedAssets_))
        if (!Dbs::Assets()[tracked.id]->IsDeleted())
            CheckAssetAtEnd(tracked);
    CheckBatches(true);
    CheckPortal();
    CheckCatalogue();
    // Publish everything. The next syncs must show that, whatever state the portal has reported before.
    agency_.GetService<SimulatedPortal>()->ReviewAll(Verdict::Accept);
    clock_.Advance(20'000);
    // The first sync may only find out that an edit can't be sent any more.
    for (const StepKind kind : {StepKind::Sync, StepKind::RunToEnd, StepKind::Sync, StepKind::RunToEnd})
        TryStep({kind});
    for (const TrackedAsset& tracked : std::views::values(trackedAssets_)) {
        const auto asset = Dbs::Assets()[tracked.id];
        const auto contribution = FindContribution(asset->KRTID());
        if (contribution && contribution->state == PortalContribution::State::Published
            && asset->Status() != AssetStatus::Active)
            throw Violation{"published, but still shown as " + asset->StatusStr(), GetAssetLabel(tracked.number)};
        if (contribution)
            CheckReasons(*asset);
    }
    if (const QString failure = Macros::Sync().FirstFailure(); !failure.isEmpty())
        throw Violation{"every sync fails", failure};
}

/// Checks that the asset is submitted with everything that the user has entered.
void UploadSimulation::CheckAssetAtEnd(const TrackedAsset& tracked) {
    using enum AssetStatus;
    using State = PortalContribution::State;
    static const std::map<State, AssetStatus> ExpectedStatuses{{State::AwaitingReview, Submitted},
                                                               {State::Resubmitted, Resubmitted},
                                                               {State::Revisable, Revise},
                                                               {State::Rejected, Rejected},
                                                               {State::Published, Active}};
    const auto asset = Dbs::Assets()[tracked.id];
    const auto contribution = FindContribution(asset->KRTID());
    // An asset is stuck if its status doesn't fit the portal's state. Two cases are no fault: both batches of photos
    // may be full, and with some options the portal reports a state that the program doesn't know.
    const bool isStuck = !contribution || !ExpectedStatuses.contains(contribution->state)
                         || ExpectedStatuses.at(contribution->state) != asset->Status();
    if (!contribution && std::ranges::all_of(std::span(batches_).first(2), [&](auto& id) {
            return IsBatchFull(*Dbs::Batches()[id]);
        }))
        return;
    if (isStuck && !(contribution && contribution->AwaitsReview() && asset->Status() == Unknown))
        throw Violation{"stuck with the status " + asset->StatusStr(), GetAssetLabel(tracked.number)};
    // The user may have corrected a release after this asset was submitted. So don't compare the data of releases.
    Content portalContent = GetPortalContent(*contribution);
    portalContent["release data"] = tracked.edits.localContent["release data"];
    if (const auto difference = FindDifference("the portal never gets the ", tracked.edits.localContent, portalContent))
        if (!tracked.isFailureInHistory && !tracked.wasSubmittedOnOtherComputer && !asset->StockDirty()
            && !contribution->IsEditable())
            throw *difference;
}

/// Checks that the catalogue shows the reasons of the latest review.
void UploadSimulation::CheckReasons(const Asset& asset) {
    QString expected, shown;
    QDateTime reviewedAt;
    const auto portal = agency_.GetService<SimulatedPortal>();
    for (const PortalReview& review : portal->GetBatchOfContributionOrRelease(asset.KRTID()).reviews)
        if (!review.isOpen && review.contributionIDs.contains(asset.KRTID()) && !(review.updatedAt < reviewedAt)) {
            reviewedAt = review.updatedAt;
            expected = review.reasons.empty() ? QString() : review.reasons[0].title;
        }
    if (const auto review = Dbs::Reviews().GetForAsset(asset))
        for (const auto& reason : review->ReasonList())
            shown += reason->Title();
    if (expected != shown)
        throw Violation{"the catalogue shows the wrong reasons of a review",
                        '"' + shown + "\" in place of \"" + expected + '"'};
}

/// Checks that the portal has no contributions left over, and still has all uploads of the other computer. Empty
/// batches may stay.
void UploadSimulation::CheckPortal() {
    QSet<QString> knownIDs =
        abandonedUploads_ + QSet(contributionsOfOtherComputer_.begin(), contributionsOfOtherComputer_.end());
    for (const TrackedAsset& tracked : std::views::values(trackedAssets_))
        knownIDs << Dbs::Assets()[tracked.id]->KRTID();
    for (const QString& id : contributionsOfOtherComputer_)
        if (!FindContribution(id))
            throw Violation{"the upload of another computer is deleted", id};
    const auto portal = agency_.GetService<SimulatedPortal>();
    QStringList releases;
    for (const auto& [id, batch] : portal->Batches())
        for (const PortalRelease& release : batch.releases)
            releases << release.id;
    for (const QString& id : releasesOfOtherComputer_)
        if (!releases.contains(id))
            throw Violation{"the release of another computer is deleted", id};
    for (const PortalContribution& contribution : portal->Contributions()) {
        const bool isBlank = !contribution.hasFile && !contribution.hasRaster && contribution.timesSubmitted == 0;
        const QString name = contribution.fields["file_name"].toString();
        // If the answer to its creation was lost, only the name of its file tells whose it is. And nothing can be
        // deleted from a closed batch.
        const bool mayStay =
            isBlank
            && (abandonedUploads_.contains(name) || portal->GetBatchOfContributionOrRelease(contribution.id).closed);
        if (!knownIDs.contains(contribution.id) && !mayStay)
            throw Violation{isBlank ? "an empty contribution is left over" : "an asset has two contributions",
                            contribution.id + ' ' + name};
    }
}

/// Checks that the catalogue has each asset once, and no others except originals that were moved or deleted.
void UploadSimulation::CheckCatalogue() {
    QSet<QUuid> knownIDs;
    for (const TrackedAsset& tracked : std::views::values(trackedAssets_))
        knownIDs << tracked.id;
    for (const auto& asset : Dbs::Assets()) {
        if (asset->IsDeleted())
            continue;
        if (asset->IsOnKRT() && Dbs::Assets().GetForKRTID(asset->KRTID()) != asset)
            throw Violation{"two assets have the same contribution", asset->KRTID()};
        if (knownIDs.contains(asset->ID()))
            continue;
        if (asset->Title().isEmpty())
            throw Violation{"an asset without a title appears", asset->KRTID()};
        if (!FindContribution(asset->KRTID()) || !abandonedUploads_.contains(asset->KRTID()))
            throw Violation{"an unknown asset appears", asset->KRTID()};
    }
    for (const auto& batch : Dbs::Batches())
        if (batch->IsOnKRT() && Dbs::Batches().GetForKRTID(batch->KRTID()) != batch)
            throw Violation{"two batches have the same ID on the portal", batch->Name()};
}

} // namespace Velmora

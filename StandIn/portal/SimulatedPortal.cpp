/*
 * Keeps the simulated portal's batches with their contributions, releases and reviews, and routes
 * requests to the API, the pictures or the web site. The batches own all records, and two indexes
 * lead from the ID of a contribution or release to its batch and from a master ID to its
 * contribution. No timer runs here: each request first catches up on file reading, delayed states
 * and reviews that have become due. Changes go through MarkChanged, which moves the batch's time
 * forward and saves it as one JSON file, from which the constructor restores it. Without a server
 * folder, nothing is saved.
 */
#include "StandIn/portal/SimulatedPortal.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/PortalJson.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "StandIn/portal/SimulatedPortalAPI.h"
#include "StandIn/portal/SimulatedPortalWebSite.h"
#include "StandIn/portal/Thumbnails.h"
#include "runtime/Literals.h"

#include <QDir>

namespace Velmora {

namespace {

// Both accounts share the common roles and add those of their own site. The Lumbre user ID stays
// empty for the account on Quarrin.
std::array<PortalAccount, 2> MakeAccounts() {
    const QStringList common = {"contributor",     "create_batch",    "submit_batch", "view_statements",
                                "view_statistics", "creative_briefs", "rewards"};
    const QStringList lumbre = {"lumbre_photo",           "lumbre_illustration",
                                "lumbre_video",           "lumbre_editorial_photo",
                                "lumbre_exclusive_photo", "lumbre_exclusive_illustration",
                                "lumbre_exclusive_video", "lumbre_exclusive_editorial_photo",
                                "nominate_photo"};
    const QStringList quarrin = {"quarrin_photo", "quarrin_video", "quarrin_editorial_photo", "quarrin_editorial_video",
                                 "events"};
    return {{
        {AgencySite::Lumbre, "410207", "maraokafor", "Mara", "Okafor", Literals::LumbreDomain.toString(), "LB-7731",
         "7731", common + lumbre},
        {AgencySite::Quarrin, "520318", "jlindqvist", "Jonas", "Lindqvist", Literals::QuarrinDomain.toString(), "", "",
         common + quarrin},
    }};
}

// Returns a reference into the vector, which becomes invalid when records are added to or removed
// from it. An unknown ID ends the request with status 404.
template <typename Record>
Record& FindRecord(std::vector<Record>& records, const QString& id) {
    const auto found = std::ranges::find(records, id, &Record::id);
    if (found == records.end())
        throw HttpError(404, QStringLiteral("There is nothing with the ID %1.").arg(id));
    return *found;
}

} // namespace

SimulatedPortal::SimulatedPortal(SimulatedAgency& server)
    : server_(server), accounts_(MakeAccounts()), webSite_(std::make_unique<SimulatedPortalWebSite>(server, *this)) {
    if (server_.Folder().isEmpty())
        return;
    // Each file holds the counter as it was when that batch was saved, so the highest one counts:
    // with 1040 and 1052, the next ID is 1053. StoreBatch is used instead of Add, which would
    // write the files again, reset the upload flags and report published contributions once more.
    for (const QFileInfo& file : QDir(server_.Folder() + "/batches").entryInfoList({"*.json"})) {
        const QJsonObject stored = LoadJsonFile(file.filePath());
        lastID_ = std::max(lastID_, stored["lastID"].toInt());
        StoreBatch(PortalJson::FromStoredJson(stored));
    }
}

// Defined here because deleting the web site through its unique_ptr needs the complete type.
SimulatedPortal::~SimulatedPortal() = default;

AgencyAnswer SimulatedPortal::Answer(const AgencyRequest& request) {
    // Must come first, so that the answer already shows everything that has become due since the
    // last request.
    ProcessDueFilesAndReviews();
    if (request.path.startsWith("portal/api/"))
        return SimulatedPortalAPI(server_, *this, request).Answer();
    // The path has the form that PictureAddress builds, with the size before the ID. The ID is the
    // text before the first dot. A size that isn't a number becomes 0 and is raised to 16, and
    // 5000 is lowered to 2048.
    if (const auto ids = MatchPath(u"portal/pictures/%1/%2", request.path))
        return {.body = Picture(ids->at(1).section('.', 0, 0), std::clamp(ids->at(0).toInt(), 16, 2048)),
                .headers = {{"Content-Type", "image/jpeg"}}};
    return webSite_->Answer(request);
}

std::optional<AgencySite> SimulatedPortal::FindSignedInSite(const AgencyRequest& request) const {
    return webSite_->FindSignedInSite(request);
}

void SimulatedPortal::EndWebSessions() {
    webSite_->EndSessions();
}

PortalBatch& SimulatedPortal::Batch(const QString& id) {
    const auto found = batches_.find(id);
    if (found == batches_.end())
        throw HttpError(404, QStringLiteral("There is no batch %1.").arg(id));
    return found->second;
}

// Contributions and releases share one index, so the caller needn't know which of them the ID
// belongs to. The ID of a batch isn't found here.
PortalBatch& SimulatedPortal::GetBatchOfContributionOrRelease(const QString& id) {
    if (!batchIDsByItem_.contains(id))
        throw HttpError(404, QStringLiteral("There is nothing with the ID %1.").arg(id));
    return Batch(batchIDsByItem_[id]);
}

PortalContribution& SimulatedPortal::Contribution(const QString& id) {
    return FindRecord(GetBatchOfContributionOrRelease(id).contributions, id);
}

PortalRelease& SimulatedPortal::Release(const QString& id) {
    return FindRecord(GetBatchOfContributionOrRelease(id).releases, id);
}

// Returns copies, so changes to them don't reach the portal.
std::vector<PortalContribution> SimulatedPortal::Contributions() const {
    std::vector<PortalContribution> all;
    for (const auto& [id, batch] : batches_)
        std::ranges::copy(batch.contributions, std::back_inserter(all));
    return all;
}

PortalContribution* SimulatedPortal::FindByMasterID(const QString& masterID) {
    // Remove leaves the master ID in its index. The second lookup is therefore needed to return
    // null for a removed contribution, and it also covers an unknown master ID, which gives an
    // empty ID.
    const QString id = idsByMasterID_.value(masterID);
    return batchIDsByItem_.contains(id) ? &Contribution(id) : nullptr;
}

// Goes by the real state, so it also visits contributions that are published but still have an
// earlier `shownState`. The visitor must not add or remove batches or contributions, because the
// loops run over the live containers.
void SimulatedPortal::ForEachPublished(
    AgencySite site, const std::function<void(const PortalBatch&, const PortalContribution&)>& visit) {
    ProcessDueFilesAndReviews();
    for (const auto& [id, batch] : batches_)
        for (const PortalContribution& contribution : batch.contributions)
            if (batch.site == site && contribution.state == PortalContribution::State::Published)
                visit(batch, contribution);
}

// Returns an empty array if the storage has no complete file, which is the case for sample
// contributions.
QByteArray SimulatedPortal::GetUploadedFile(const QString& contributionOrReleaseID, bool jpegOfIllustration) {
    QFile file(server_.GetService<SimulatedObjectStorage>()->GetPath(
        GetStorageKeyOfFile(contributionOrReleaseID, jpegOfIllustration)));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QByteArray SimulatedPortal::Picture(const QString& contributionID, int size) {
    const PortalContribution& contribution = Contribution(contributionID);
    QString path = contribution.picturePath;
    // A picture that was set explicitly wins over the uploaded file. If an illustration has a
    // JPEG, that is used instead of the vector file: ID 1042 then leads to the key "1042-raster".
    if (path.isEmpty() && contribution.WasUploaded())
        path = server_.GetService<SimulatedObjectStorage>()->GetPath(
            GetStorageKeyOfFile(contributionID, contribution.hasRaster));
    const QString posterTimecode = contribution.fields["poster_timecode"].toString();
    const QByteArray picture = path.isEmpty() ? QByteArray() : Thumbnails::MakeFromFile(path, size, posterTimecode);
    // The placeholder also steps in if no thumbnail could be made from an existing path.
    return picture.isEmpty() ? Thumbnails::GetPlaceholder(contributionID.toInt(), size) : picture;
}

QString SimulatedPortal::PictureAddress(const QString& contributionID, int size) const {
    return server_.Address(QStringLiteral("portal/pictures/%1/%2.jpg").arg(size).arg(contributionID));
}

PortalBatch& SimulatedPortal::Add(PortalBatch batch) {
    // Sample contributions count as uploaded, although the storage has no files for them.
    for (PortalContribution& contribution : batch.contributions) {
        contribution.hasFile = contribution.fields.contains("file_name");
        contribution.hasRaster = contribution.fields.contains("raster_file_name");
    }
    // The batch is stored and saved before `onPublished` runs, so the callback sees final IDs and
    // times.
    PortalBatch& added = StoreBatch(std::move(batch));
    Save(added);
    for (const PortalContribution& contribution : added.contributions)
        if (onPublished && contribution.state == PortalContribution::State::Published)
            onPublished(added, contribution);
    return added;
}

// Puts the batch into memory without saving it. The order matters: the batch needs its ID before
// its contributions and releases are indexed under it, and its times before they serve as defaults
// for contributions and reviews. A batch with the same ID is replaced.
PortalBatch& SimulatedPortal::StoreBatch(PortalBatch batch) {
    if (batch.id.isEmpty())
        batch.id = NextID();
    if (!batch.createdAt.isValid())
        batch.createdAt = GetCurrentUtcTime();
    if (!batch.updatedAt.isValid())
        batch.updatedAt = batch.createdAt;
    for (PortalContribution& contribution : batch.contributions)
        FillInMissingIDsAndTimes(batch, contribution, batch.createdAt);
    for (PortalRelease& release : batch.releases) {
        if (release.id.isEmpty())
            release.id = NextID();
        batchIDsByItem_[release.id] = batch.id;
    }
    for (PortalReview& review : batch.reviews)
        FillInMissingIDsAndTimes(review, batch.updatedAt);
    const QString id = batch.id;
    return batches_[id] = std::move(batch);
}

void SimulatedPortal::FillInMissingIDsAndTimes(const PortalBatch& batch, PortalContribution& contribution,
                                               const QDateTime& at) {
    // Only null values are filled in, so whatever the caller or a stored file has set is kept. A
    // string that is empty but not null counts as set.
    const auto fill = [](auto& value, const auto& defaultValue) {
        if (value.isNull())
            value = defaultValue;
    };
    if (contribution.id.isEmpty())
        contribution.id = NextID();
    // For the ID 1042, the defaults are the master ID "141042" and, on Lumbre, the ID "91042".
    fill(contribution.masterID, "14" + contribution.id);
    if (batch.site == AgencySite::Lumbre) {
        const bool isVideo = batch.Type().contains("video");
        // Gives a video the Lumbre ID of the latest contribution that isn't a video. The exchange
        // clears that ID, so it is used once: after photo 1042, video 1050 gets "91042", but video
        // 1051 finds nothing to reuse and gets "91051" from the next line.
        if (isVideo && options.reusesPhotoIDsForVideos)
            fill(contribution.lumbreID, std::exchange(reusablePhotoID_, {}));
        fill(contribution.lumbreID, '9' + contribution.id);
        if (!isVideo)
            reusablePhotoID_ = contribution.lumbreID;
    }
    fill(contribution.createdAt, at);
    fill(contribution.updatedAt, contribution.createdAt);
    // Relies on the order of the enum: every state after Open and Invalid means that the
    // contribution was submitted. The times are filled in from earliest to latest, since each one
    // is the default of the next.
    if (contribution.state > PortalContribution::State::Invalid)
        fill(contribution.submittedAt, contribution.createdAt);
    if (contribution.state == PortalContribution::State::Published)
        fill(contribution.publishedAt, contribution.submittedAt);
    // Indexing must wait until both IDs are final.
    batchIDsByItem_[contribution.id] = batch.id;
    idsByMasterID_[contribution.masterID] = contribution.id;
}

void SimulatedPortal::FillInMissingIDsAndTimes(PortalReview& review, const QDateTime& at) {
    if (review.id.isEmpty())
        review.id = NextID();
    if (!review.updatedAt.isValid())
        review.updatedAt = at;
    // The ID 0 marks a reason that has none yet.
    for (auto& reason : review.reasons)
        if (reason.id == 0)
            reason.id = NextID().toInt();
}

// Unlike the overload for a whole batch, this leaves `hasFile` as it is, because a new
// contribution still waits for its upload. The returned reference holds until the batch's
// contributions are next added to or removed.
PortalContribution& SimulatedPortal::Add(PortalBatch& batch, PortalContribution contribution) {
    FillInMissingIDsAndTimes(batch, contribution, GetNowButAfterLastChange(batch));
    batch.contributions.push_back(std::move(contribution));
    MarkChanged(batch);
    return batch.contributions.back();
}

PortalRelease& SimulatedPortal::Add(PortalBatch& batch, PortalRelease release) {
    // Replaces any ID that the release came with.
    release.id = NextID();
    batchIDsByItem_[release.id] = batch.id;
    batch.releases.push_back(std::move(release));
    MarkChanged(batch);
    return batch.releases.back();
}

// Takes the ID by value, because a caller may pass the `id` of the very record that is erased
// here, and erasing shifts other records into its place.
void SimulatedPortal::Remove(QString id) {
    if (const auto found = batches_.find(id); found != batches_.end()) {
        // The loops need a copy, since each nested call erases from the stored batch. Each of
        // those calls also saves the batch, so its JSON file can only be deleted after them.
        const PortalBatch batch = found->second;
        for (const auto& contribution : batch.contributions)
            Remove(contribution.id);
        for (const auto& release : batch.releases)
            Remove(release.id);
        batches_.erase(id);
        if (!server_.Folder().isEmpty())
            QFile::remove(GetPathOfStoredBatch(batch));
        return;
    }
    PortalBatch& batch = GetBatchOfContributionOrRelease(id);
    // The ID belongs to either a contribution or a release, so one of these two calls finds
    // nothing. For a release, the links from the remaining contributions must go too.
    std::erase_if(batch.contributions, [&](const auto& contribution) { return contribution.id == id; });
    std::erase_if(batch.releases, [&](const auto& release) { return release.id == id; });
    for (PortalContribution& contribution : batch.contributions)
        contribution.releaseIDs.removeAll(id);
    batchIDsByItem_.remove(id);
    // Both possible files are removed without checking which exist, as the storage ignores missing
    // ones.
    for (const bool raster : {false, true})
        server_.GetService<SimulatedObjectStorage>()->Remove(GetStorageKeyOfFile(id, raster));
    MarkChanged(batch);
}

// Starts the wait for confirmation and reading anew for each file that arrives. If both delays are
// 0, the call at the end finishes the work at once, so the caller may find the contribution's
// state and fields changed.
void SimulatedPortal::StartReadingFileMetadata(PortalContribution& contribution) {
    contribution.fileReceivedAt = GetCurrentUtcTime();
    contribution.pollsUntilExtracted = options.pollsUntilExtracted;
    contribution.isFileConfirmed = contribution.isFileRead = false;
    // Counts down, so a value of 2 makes the next two files unreadable.
    if (options.unreadableFileCount > 0) {
        --options.unreadableFileCount;
        contribution.isFileUnreadable = true;
    }
    if (!idsWithUnreadFile_.contains(contribution.id))
        idsWithUnreadFile_ << contribution.id;
    ReadMetadataOfNewFiles();
}

// Since this runs on demand, a file that was due at 12:00 is read at 12:05 if the next request
// comes then, and its `updatedAt` says 12:05.
void SimulatedPortal::ProcessDueFilesAndReviews() {
    ReadMetadataOfNewFiles();
    RevealDelayedContributionStates();
    ReviewDueContributions();
}

// Must be called before the state changes, because it records the current state and times as those
// to show. With 0 seconds, nothing is recorded and a new state is visible immediately.
void SimulatedPortal::DelayNewState(PortalContribution& contribution, int seconds) {
    if (seconds == 0)
        return;
    contribution.shownState = {contribution.state, contribution.submittedAt, contribution.publishedAt,
                               GetCurrentUtcTime().addSecs(seconds)};
    idsWithHiddenState_ << contribution.id;
}

void SimulatedPortal::RevealDelayedContributionStates() {
    // Returning true drops an ID from the list. This also clears out contributions that were
    // removed while their state was hidden.
    idsWithHiddenState_.removeIf([&](const QString& id) {
        if (!batchIDsByItem_.contains(id))
            return true;
        PortalContribution& contribution = Contribution(id);
        if (contribution.shownState && contribution.shownState->shownUntil > GetCurrentUtcTime())
            return false;
        contribution.shownState.reset();
        // Moves the batch's time forward at the moment when the new state becomes visible, not
        // only when it was set.
        MarkChanged(GetBatchOfContributionOrRelease(id));
        return true;
    });
}

void SimulatedPortal::ReadMetadataOfNewFiles() {
    const QDateTime now = GetCurrentUtcTime();
    idsWithUnreadFile_.removeIf([&](const QString& id) {
        if (!batchIDsByItem_.contains(id))
            return true;
        PortalBatch& batch = GetBatchOfContributionOrRelease(id);
        PortalContribution& contribution = Contribution(id);
        // The read delay starts at the confirmation, not at the upload. With a confirmation delay
        // of 5 seconds and a read delay of 3, the file is confirmed after 5 seconds and read after
        // 8.
        const QDateTime confirmedAt = contribution.fileReceivedAt.addSecs(options.confirmDelaySeconds);
        if (!contribution.isFileConfirmed && confirmedAt <= now) {
            contribution.isFileConfirmed = true;
            MarkChanged(batch);
        }
        // For reads during writes, at least 10 seconds must lie between confirmation and reading.
        // Otherwise the file would often be read here before a client's write could trigger it.
        const int readDelay = std::max(options.readDelaySeconds, options.readsDuringWrites ? 10 : 0);
        if (!contribution.isFileRead && confirmedAt.addSecs(readDelay) <= now)
            FinishReadingFileMetadata(contribution);
        return contribution.isFileRead;
    });
}

void SimulatedPortal::FinishReadingFileMetadata(PortalContribution& contribution) {
    PortalBatch& batch = GetBatchOfContributionOrRelease(contribution.id);
    // Set for unreadable files too, because the ID would otherwise stay in the waiting list and be
    // processed again with each request.
    contribution.isFileRead = true;
    if (contribution.isFileUnreadable)
        contribution.state = PortalContribution::State::Invalid;
    else
        FillInFieldsFromUploadedFile(batch, contribution);
    contribution.updatedAt = GetCurrentUtcTime();
    MarkChanged(batch);
}

// Acts only between confirmation and reading. The ID remains in the waiting list, and the next
// ReadMetadataOfNewFiles drops it because the file is then marked as read.
void SimulatedPortal::ExtractFileMetadataDuringClientWrite(PortalContribution& contribution) {
    if (options.readsDuringWrites && contribution.isFileConfirmed && !contribution.isFileRead)
        FinishReadingFileMetadata(contribution);
}

void SimulatedPortal::MarkChanged(PortalBatch& batch) {
    batch.updatedAt = GetNowButAfterLastChange(batch);
    Save(batch);
}

// Makes each change of a batch later than the one before, even within the same millisecond or
// after the clock was set back. Two changes at 12:00:00.000 get .000 and .001, so a client that
// compares times notices both.
QDateTime SimulatedPortal::GetNowButAfterLastChange(const PortalBatch& batch) {
    return std::max(GetCurrentUtcTime(), batch.updatedAt.addMSecs(1));
}

// One counter serves batches, contributions, releases, reviews and reasons, so generated IDs don't
// collide in the shared index, and Remove can tell a batch from an item by its ID.
QString SimulatedPortal::NextID() {
    return QString::number(++lastID_);
}

void SimulatedPortal::Save(const PortalBatch& batch) const {
    if (server_.Folder().isEmpty())
        return;
    QJsonObject stored = PortalJson::ToStoredJson(batch);
    // The counter is stored with each batch, so that after a restart new IDs continue above those
    // in the saved files.
    stored["lastID"] = lastID_;
    SaveJsonFile(GetPathOfStoredBatch(batch), stored);
}

QString SimulatedPortal::GetPathOfStoredBatch(const PortalBatch& batch) const {
    return QStringLiteral("%1/batches/%2.json").arg(server_.Folder(), batch.id);
}

} // namespace Velmora

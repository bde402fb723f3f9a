/*
 * Holds the simulated portal's batches and answers requests for them. Contributions and releases
 * live inside their batch, and an index from their IDs to the batch's ID leads to them. Delayed
 * effects, such as reading an uploaded file, are carried out by CatchUp when a request arrives, as
 * soon as their time has passed. Changed gives a modified batch a new time and saves it. If the
 * server has a folder, each batch is kept there as a JSON file, from which the constructor
 * restores it.
 */
#include "StandIn/portal/Portal.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/Wire.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/PortalAPI.h"
#include "StandIn/portal/PortalJson.h"
#include "StandIn/portal/PortalWebSite.h"
#include "StandIn/portal/Thumbnails.h"
#include "runtime/Literals.h"

#include <QDir>

namespace Velmora {

namespace {

std::array<PortalAccount, 2> MakeAccounts() {
    // The roles of both accounts. The lists below add those that depend on the agency, including
    // the names in BatchKind::assetType that allow an account to create such batches.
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

// The reference points into the vector, so it is valid only until records are added or removed.
template <typename Record>
Record& Among(std::vector<Record>& records, const QString& id) {
    const auto found = std::ranges::find(records, id, &Record::id);
    if (found == records.end())
        throw Refusal(404, QStringLiteral("There is nothing with the ID %1.").arg(id));
    return *found;
}

} // namespace

Portal::Portal(AgencyServer& server)
    : server_(server), accounts_(MakeAccounts()), webSite_(std::make_unique<PortalWebSite>(server, *this)) {
    if (server_.Folder().isEmpty())
        return;
    for (const QFileInfo& file : QDir(server_.Folder() + "/batches").entryInfoList({"*.json"})) {
        const QJsonObject kept = LoadState(file.filePath());
        // Each file holds the counter as it was when that batch was saved. The largest is the
        // latest: after files with 40 and 57, the next ID is 58.
        lastID_ = std::max(lastID_, kept["lastID"].toInt());
        // Take, unlike Add, neither saves the batch nor reports its published contributions, which
        // would be wrong for a batch that is merely restored.
        Take(PortalJson::FromKept(kept));
    }
}

// Defined here because the unique_ptr needs the complete PortalWebSite to delete it.
Portal::~Portal() = default;

AgencyAnswer Portal::Answer(const AgencyRequest& request) {
    // Must come first, so that the answer includes everything that has become due since the last
    // request.
    CatchUp();
    if (request.path.startsWith("portal/api/"))
        return PortalAPI(server_, *this, request).Answer();
    // For "portal/pictures/300/1234.jpg", the size is 300 and the ID is "1234". A size that isn't
    // a number reads as 0 and becomes 16.
    if (const auto ids = MatchPath(u"portal/pictures/%1/%2", request.path))
        return {.body = Picture(ids->at(1).section('.', 0, 0), std::clamp(ids->at(0).toInt(), 16, 2048)),
                .headers = {{"Content-Type", "image/jpeg"}}};
    return webSite_->Answer(request);
}

std::optional<AgencySite> Portal::Visitor(const AgencyRequest& request) const {
    return webSite_->Visitor(request);
}

void Portal::EndWebSessions() {
    webSite_->EndSessions();
}

PortalBatch& Portal::Batch(const QString& id) {
    const auto found = batches_.find(id);
    if (found == batches_.end())
        throw Refusal(404, QStringLiteral("There is no batch %1.").arg(id));
    return found->second;
}

// Accepts the ID of a contribution or a release. The ID of a batch itself isn't in this index and
// gives a 404.
PortalBatch& Portal::BatchOf(const QString& id) {
    if (!batchIDs_.contains(id))
        throw Refusal(404, QStringLiteral("There is nothing with the ID %1.").arg(id));
    return Batch(batchIDs_[id]);
}

PortalContribution& Portal::Contribution(const QString& id) {
    return Among(BatchOf(id).contributions, id);
}

PortalRelease& Portal::Release(const QString& id) {
    return Among(BatchOf(id).releases, id);
}

// Returns copies, so changing them doesn't change the portal.
std::vector<PortalContribution> Portal::Contributions() const {
    std::vector<PortalContribution> all;
    for (const auto& [id, batch] : batches_)
        std::ranges::copy(batch.contributions, std::back_inserter(all));
    return all;
}

// Remove leaves the master ID in its index, so the contribution's ID must be checked too.
// Otherwise Contribution would throw for a removed one, instead of a null result.
PortalContribution* Portal::ForMasterID(const QString& masterID) {
    const QString id = idsByMasterID_.value(masterID);
    return batchIDs_.contains(id) ? &Contribution(id) : nullptr;
}

// `visit` receives references into the batches while they are iterated, so it must not add or
// remove any.
void Portal::ForEachPublished(AgencySite site,
                              const std::function<void(const PortalBatch&, const PortalContribution&)>& visit) {
    CatchUp();
    for (const auto& [id, batch] : batches_)
        for (const PortalContribution& contribution : batch.contributions)
            if (batch.site == site && contribution.state == PortalContribution::State::Published)
                visit(batch, contribution);
}

QByteArray Portal::File(const QString& id, bool raster) {
    QFile file(server_.The<ObjectStorage>()->PathOf(StorageKey(id, raster)));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QByteArray Portal::Picture(const QString& contributionID, int size) {
    const PortalContribution& contribution = Contribution(contributionID);
    // A picture assigned to the contribution takes precedence over its uploaded file. If neither
    // gives a thumbnail, one is painted from the ID, so the same contribution gets the same input
    // for it each time.
    QString path = contribution.picture;
    if (path.isEmpty() && contribution.WasUploaded())
        path = server_.The<ObjectStorage>()->PathOf(StorageKey(contributionID, contribution.hasRaster));
    const QString posterTimecode = contribution.fields["poster_timecode"].toString();
    const QByteArray picture = path.isEmpty() ? QByteArray() : Thumbnails::Of(path, size, posterTimecode);
    return picture.isEmpty() ? Thumbnails::Painted(contributionID.toInt(), size) : picture;
}

QString Portal::PictureAddress(const QString& contributionID, int size) const {
    return server_.Address(QStringLiteral("portal/pictures/%1/%2.jpg").arg(size).arg(contributionID));
}

PortalBatch& Portal::Add(PortalBatch batch) {
    // What was never uploaded here counts as if it had been.
    for (PortalContribution& contribution : batch.contributions) {
        contribution.hasFile = contribution.fields.contains("file_name");
        contribution.hasRaster = contribution.fields.contains("raster_file_name");
    }
    // Take must run before Save, because it assigns the ID that the file is named after. Listeners
    // are called last, when the batch is already stored.
    PortalBatch& taken = Take(std::move(batch));
    Save(taken);
    for (const PortalContribution& contribution : taken.contributions)
        if (published && contribution.state == PortalContribution::State::Published)
            published(taken, contribution);
    return taken;
}

// Fills in what is missing and registers the IDs, but doesn't save. The batch's ID and times come
// first, because its contributions and reviews take theirs from them.
PortalBatch& Portal::Take(PortalBatch batch) {
    if (batch.id.isEmpty())
        batch.id = NextID();
    if (!batch.createdAt.isValid())
        batch.createdAt = AgencyNow();
    if (!batch.updatedAt.isValid())
        batch.updatedAt = batch.createdAt;
    for (PortalContribution& contribution : batch.contributions)
        Enter(batch, contribution, batch.createdAt);
    for (PortalRelease& release : batch.releases) {
        if (release.id.isEmpty())
            release.id = NextID();
        batchIDs_[release.id] = batch.id;
    }
    for (PortalReview& review : batch.reviews)
        Enter(review, batch.updatedAt);
    // A batch with the same ID is replaced. The returned reference is the stored batch.
    const QString id = batch.id;
    return batches_[id] = std::move(batch);
}

// Completes a contribution and registers it in both indexes. `batch` must already have its ID.
// Each time falls back on the one before it, so the order of these steps matters.
void Portal::Enter(const PortalBatch& batch, PortalContribution& contribution, const QDateTime& at) {
    // Fills only null values, so IDs and times that the caller has set stay.
    const auto fill = [](auto& value, const auto& usual) {
        if (value.isNull())
            value = usual;
    };
    if (contribution.id.isEmpty())
        contribution.id = NextID();
    // The contribution 1007 gets the master ID "141007".
    fill(contribution.masterID, "14" + contribution.id);
    if (batch.site == AgencySite::Lumbre) {
        const bool isVideo = batch.Type().contains("video");
        // With this habit, a video takes the ID of the latest picture, and the exchange makes sure
        // that no second video gets it too. If picture 1007 has "91007", the next video shares it.
        // If no ID is free, the value stays null and the line below assigns the video's own.
        if (isVideo && habits.sharedLumbreIDs)
            fill(contribution.lumbreID, std::exchange(freeLumbreID_, {}));
        fill(contribution.lumbreID, '9' + contribution.id);
        if (!isVideo)
            freeLumbreID_ = contribution.lumbreID;
    }
    fill(contribution.createdAt, at);
    fill(contribution.updatedAt, contribution.createdAt);
    // Relies on the order of the enumerators: states after Invalid count as submitted.
    if (contribution.state > PortalContribution::State::Invalid)
        fill(contribution.submittedAt, contribution.createdAt);
    if (contribution.state == PortalContribution::State::Published)
        fill(contribution.publishedAt, contribution.submittedAt);
    batchIDs_[contribution.id] = batch.id;
    idsByMasterID_[contribution.masterID] = contribution.id;
}

void Portal::Enter(PortalReview& review, const QDateTime& at) {
    if (review.id.isEmpty())
        review.id = NextID();
    if (!review.at.isValid())
        review.at = at;
    // Reasons have numeric IDs, with 0 for none yet. They are drawn from the same counter as the
    // other IDs.
    for (auto& reason : review.reasons)
        if (reason.id == 0)
            reason.id = NextID().toInt();
}

// Adding may move the batch's other contributions in memory, so references to them must be fetched
// again.
PortalContribution& Portal::Add(PortalBatch& batch, PortalContribution contribution) {
    Enter(batch, contribution, NextMoment(batch));
    batch.contributions.push_back(std::move(contribution));
    Changed(batch);
    return batch.contributions.back();
}

// Always assigns a new ID, even if the release already has one, unlike the method for
// contributions.
PortalRelease& Portal::Add(PortalBatch& batch, PortalRelease release) {
    release.id = NextID();
    batchIDs_[release.id] = batch.id;
    batch.releases.push_back(std::move(release));
    Changed(batch);
    return batch.releases.back();
}

// `id` is a copy on purpose: callers may pass the ID of the very record that is erased below, and
// a reference to it would then dangle.
void Portal::Remove(QString id) {
    if (const auto found = batches_.find(id); found != batches_.end()) {
        // Loops over a copy, because each nested call erases a record from the stored batch.
        const PortalBatch batch = found->second;
        for (const auto& contribution : batch.contributions)
            Remove(contribution.id);
        for (const auto& release : batch.releases)
            Remove(release.id);
        // The batch must exist until its records are gone, since the nested calls look it up. They
        // also save it, so its file is deleted last; otherwise it would be written again.
        batches_.erase(id);
        if (!server_.Folder().isEmpty())
            QFile::remove(PathOf(batch));
        return;
    }
    PortalBatch& batch = BatchOf(id);
    std::erase_if(batch.contributions, [&](const auto& contribution) { return contribution.id == id; });
    std::erase_if(batch.releases, [&](const auto& release) { return release.id == id; });
    // If `id` is a release, contributions must not refer to it any longer.
    for (PortalContribution& contribution : batch.contributions)
        contribution.releaseIDs.removeAll(id);
    batchIDs_.remove(id);
    for (const bool raster : {false, true})
        server_.The<ObjectStorage>()->Remove(StorageKey(id, raster));
    Changed(batch);
}

// Starts the clock for a new file and resets both flags, so that a replaced file is confirmed and
// read again. With no delays set, ReadDue does both before this method returns.
void Portal::TakeFile(PortalContribution& contribution) {
    contribution.fileAt = AgencyNow();
    contribution.extractionLooks = habits.extractionLooks;
    contribution.isConfirmed = contribution.isRead = false;
    // The habit is a countdown: with 2, this file and the next one are unreadable.
    if (habits.unreadableFiles > 0) {
        --habits.unreadableFiles;
        contribution.isUnreadable = true;
    }
    if (!unread_.contains(contribution.id))
        unread_ << contribution.id;
    ReadDue();
}

void Portal::CatchUp() {
    ReadDue();
    ShowDue();
    ReviewDue();
}

// Records the present state as the one to show for now, so call it before changing the
// contribution. ShowDue ends this period.
void Portal::ShowLater(PortalContribution& contribution, int seconds) {
    if (seconds == 0)
        return;
    contribution.former = {contribution.state, contribution.submittedAt, contribution.publishedAt,
                           AgencyNow().addSecs(seconds)};
    hidden_ << contribution.id;
}

void Portal::ShowDue() {
    hidden_.removeIf([&](const QString& id) {
        // The contribution may have been removed in the meantime. Contribution would throw, so
        // just forget the ID.
        if (!batchIDs_.contains(id))
            return true;
        PortalContribution& contribution = Contribution(id);
        if (contribution.former && contribution.former->until > AgencyNow())
            return false;
        contribution.former.reset();
        // The new state becomes visible only now, so the batch gets a new time now as well.
        Changed(BatchOf(id));
        return true;
    });
}

// Confirms files and then reads them. With confirmsAfter = 5 and readsAfter = 20, a file is
// confirmed 5 seconds after its upload and read after 25. If both times have passed, both happen
// in one call. An ID leaves the list once its file is read.
void Portal::ReadDue() {
    const QDateTime now = AgencyNow();
    unread_.removeIf([&](const QString& id) {
        if (!batchIDs_.contains(id))
            return true;
        PortalBatch& batch = BatchOf(id);
        PortalContribution& contribution = Contribution(id);
        const QDateTime confirmed = contribution.fileAt.addSecs(habits.confirmsAfter);
        if (!contribution.isConfirmed && confirmed <= now) {
            contribution.isConfirmed = true;
            Changed(batch);
        }
        // Leaves at least 10 seconds between confirmation and reading, so that a write can come in
        // between and trigger the reading in TakeWrite.
        const int readsAfter = std::max(habits.readsAfter, habits.readsDuringWrites ? 10 : 0);
        if (!contribution.isRead && confirmed.addSecs(readsAfter) <= now)
            Read(contribution);
        return contribution.isRead;
    });
}

void Portal::Read(PortalContribution& contribution) {
    PortalBatch& batch = BatchOf(contribution.id);
    // Also stops ReadDue from reading the file a second time if TakeWrite came first: the ID is
    // still in `unread_` then.
    contribution.isRead = true;
    if (contribution.isUnreadable)
        contribution.state = PortalContribution::State::Invalid;
    else
        ReadFile(batch, contribution);
    contribution.updatedAt = AgencyNow();
    Changed(batch);
}

void Portal::TakeWrite(PortalContribution& contribution) {
    if (habits.readsDuringWrites && contribution.isConfirmed && !contribution.isRead)
        Read(contribution);
}

void Portal::Changed(PortalBatch& batch) {
    batch.updatedAt = NextMoment(batch);
    Save(batch);
}

// Guarantees that a batch's time grows with each change, even for two changes in the same
// millisecond: after 12:00:00.500, the second gets 12:00:00.501.
QDateTime Portal::NextMoment(const PortalBatch& batch) {
    return std::max(AgencyNow(), batch.updatedAt.addMSecs(1));
}

// Batches, contributions, releases and reviews share one counter, so that a new ID identifies a
// record without its kind. The index in `batchIDs_` depends on this.
QString Portal::NextID() {
    return QString::number(++lastID_);
}

void Portal::Save(const PortalBatch& batch) const {
    if (server_.Folder().isEmpty())
        return;
    QJsonObject kept = PortalJson::Kept(batch);
    // The counter has no file of its own. The constructor takes the largest value from all
    // batches.
    kept["lastID"] = lastID_;
    SaveState(PathOf(batch), kept);
}

// Must match the folder and the "*.json" pattern that the constructor searches.
QString Portal::PathOf(const PortalBatch& batch) const {
    return QStringLiteral("%1/batches/%2.json").arg(server_.Folder(), batch.id);
}

} // namespace Velmora

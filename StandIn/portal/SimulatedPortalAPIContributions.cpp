/*
 * Answers the portal API's requests about contributions, from their creation and the upload of
 * their files to metadata, submission and deletion. Handlers read the request's path, query or
 * JSON body, change the contribution in place inside `portal_`, and refuse by throwing HttpError.
 * Those that change an existing contribution get it from GetEditableContribution, so the ownership
 * and state checks lie in one place. A client first creates a contribution that merely names its
 * files, then uploads the parts and completes the file, writes the metadata and submits. Answers
 * that describe a contribution come from MakeContributionJson, which can show an older state than
 * the stored one.
 */
#include "StandIn/SimulatedAgency.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/PortalJson.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/portal/SimulatedPortalAPI.h"
#include "portal/PortalProtocol.h"

#include <QFileInfo>
#include <QImageReader>
#include <QJsonDocument>

namespace Velmora {

namespace {

using State = PortalContribution::State;

constexpr int ThumbnailSize = 800;

// Compares the whole name, case included. A request without a bucket arrives here as an empty
// string and is refused like an unknown one.
void RequireKnownBucket(const QString& bucket) {
    constexpr QStringView Buckets[] = {u"sydney", u"tokyo",    u"ireland", u"frankfurt",
                                       u"oregon", u"virginia", u"saopaulo"};
    if (std::ranges::count(Buckets, bucket) == 0)
        throw HttpError({{"upload_bucket", QJsonArray{"is not known"}}});
}

// The presence of this member in `fields` records that the contribution was announced with that
// kind of file. RequireFileName and ReplaceFile depend on it.
QString GetFileNameMember(bool raster) {
    return raster ? "raster_file_name" : "file_name";
}

void RequireFileName(const PortalContribution& contribution, bool raster) {
    if (!contribution.fields.contains(GetFileNameMember(raster)))
        throw HttpError(400, "The contribution was created without such a file.");
}

} // namespace

// GetOwnBatch is called for its check alone, and its result is dropped. The check has to come
// before the contribution is handed out.
PortalContribution& SimulatedPortalAPI::GetOwnContribution(const QString& id) {
    GetOwnBatch(portal_.GetBatchOfContributionOrRelease(id).id);
    return portal_.Contribution(id);
}

// Checks ownership first, then the state of the contribution, then whether its batch is open. The
// refusal for a wrong state begins with the AlreadySubmitted marker, so that clients can tell it
// from other 422 answers.
PortalContribution& SimulatedPortalAPI::GetEditableContribution(const QString& id) {
    PortalContribution& contribution = GetOwnContribution(id);
    if (!contribution.IsEditable())
        throw HttpError(422, PortalProtocol::Marker::AlreadySubmitted.toString()
                                 + ": The contribution can't be changed any more.");
    GetOpenBatch(portal_.GetBatchOfContributionOrRelease(id).id);
    return contribution;
}

// Stamps the contribution itself and then has the portal mark the batch that holds it, because a
// change to a contribution is also a change to its batch.
void SimulatedPortalAPI::MarkChanged(PortalContribution& contribution) {
    contribution.updatedAt = GetCurrentUtcTime();
    portal_.MarkChanged(portal_.GetBatchOfContributionOrRelease(contribution.id));
}

// Takes the contribution by value, because the shown state is written over the copy. The stored
// contribution must keep its real state, on which the other handlers base their checks.
QJsonObject SimulatedPortalAPI::MakeContributionJson(PortalContribution contribution, const PortalBatch& batch) {
    // For example, a contribution that is Published but has a shownState of AwaitingReview is
    // reported as still waiting, with the times that belong to that state.
    if (const auto shown = contribution.shownState) {
        contribution.state = shown->state;
        contribution.submittedAt = shown->submittedAt;
        contribution.publishedAt = shown->publishedAt;
    }
    QJsonObject json = PortalJson::ToJson(contribution, batch);
    const auto& options = portal_.options;
    // The option can rename states in the answer. A state without an entry keeps its usual name.
    json["status"] = options.stateNames.value(json["status"].toString(), json["status"].toString());
    // This tests the state after the replacement above, so a publication that isn't shown yet
    // doesn't reveal itself through its IDs. Both members are then null rather than absent.
    if (options.assignsMasterIDOnPublication && contribution.state != State::Published)
        json["master_id"] = json["lumbre_master_id"] = QJsonValue();
    // Until the files are complete and confirmed, the answer carries none of the addresses and
    // picture sizes added below.
    if (!contribution.HasAllFiles() || !contribution.isFileConfirmed)
        return json;
    json["thumbnail_url"] = portal_.PictureAddress(contribution.id, ThumbnailSize);
    for (const bool raster : {false, true}) {
        if (!(raster ? contribution.hasRaster : contribution.hasFile))
            continue;
        const QString member = raster ? "raster_storage_url" : "storage_url";
        // Without an upload there is no stored file to link to, so the address of a picture is
        // given instead, and the size isn't measured.
        if (!contribution.WasUploaded()) {
            json[member] = portal_.PictureAddress(contribution.id, 2048);
            continue;
        }
        const auto storage = server_.GetService<SimulatedObjectStorage>();
        const QString key = GetStorageKeyOfFile(contribution.id, raster);
        json[member] = storage->GetDownloadAddress(key, contribution.fields[GetFileNameMember(raster)].toString());
        QImageReader reader(storage->GetPath(key), "jpeg");
        // A file that can't be read as a picture, such as a video, leaves the size invalid, and
        // then the two members aren't touched.
        if (const QSize size = reader.canRead() ? reader.size() : QSize(); size.isValid()) {
            // The reader's size ignores the orientation noted in the file. The bit of
            // TransformationRotate90 is also set in the 270° turn and in the mirrored quarter
            // turns, so one test covers them all. A file of 6000 x 4000 pixels with a quarter turn
            // is reported as 4000 x 6000.
            const bool isRotated = reader.transformation() & QImageIOHandler::TransformationRotate90;
            json["image_width"] = isRotated ? size.height() : size.width();
            json["image_height"] = isRotated ? size.width() : size.height();
        }
    }
    return json;
}

QJsonValue SimulatedPortalAPI::ListContributions() {
    const PortalBatch& batch = GetOwnBatch(pathValues_[0]);
    QJsonArray contributions;
    for (const PortalContribution& contribution : batch.contributions)
        contributions << MakeContributionJson(contribution, batch);
    return contributions;
}

// Reading a single contribution counts as a poll, while ListContributions doesn't count. The JSON
// is made before the count drops: with a count of 2, successive reads are answered at 2, 1 and 0,
// and it then stays at 0.
QJsonValue SimulatedPortalAPI::GetContribution() {
    PortalContribution& contribution = GetOwnContribution(GetItemIDFromPath());
    const QJsonObject json = MakeContributionJson(contribution, GetOwnBatch(pathValues_[0]));
    contribution.pollsUntilExtracted = std::max(0, contribution.pollsUntilExtracted - 1);
    return json;
}

QJsonValue SimulatedPortalAPI::CreateContribution() {
    QJsonObject fields = ParseJsonBody(request_);
    // The batch's ID is taken out of `fields`, so it is neither validated nor stored as metadata
    // of the contribution.
    PortalBatch& batch = GetOpenBatch(fields.take("submission_batch_id").toString());
    const BatchKind& kind = BatchKind::GetForType(batch.Type());
    if (int(batch.contributions.size()) >= GetMaxBatchSize(kind))
        throw HttpError(422, "The batch is full.");
    // Simulates a portal that is busy for a while. With a count of 2, two creations are refused
    // and the third goes on. Requests that failed the checks above don't use up the count.
    if (portal_.options.busyCreationCount > 0) {
        --portal_.options.busyCreationCount;
        throw HttpError(400, PortalProtocol::Marker::CreationBusy.toString() + ": The portal is busy.");
    }
    RequireKnownBucket(fields.value("upload_bucket").toString());
    // The medium of the batch's kind is the index, so the order here must follow the values of
    // that enumeration.
    constexpr QStringView Types[] = {u"image/jpeg", u"video/quicktime", u"application/postscript"};
    const bool hasFile = fields.contains("file_name"), hasRaster = fields.contains("raster_file_name");
    if (!hasFile && !hasRaster)
        throw HttpError({{"file_name", QJsonArray{"is required"}}});
    if (hasFile && fields.value("mime_type").toString() != Types[kind.medium])
        throw HttpError({{"mime_type", QJsonArray{"doesn't suit the batch"}}});
    // Only illustrations can have a second file beside the main one, and it must be a JPEG.
    if (hasRaster && (kind.medium != BatchKind::Illustration || fields.value("raster_mime_type") != "image/jpeg"))
        throw HttpError({{"raster_mime_type", QJsonArray{"doesn't suit the batch"}}});
    // Merging into an empty object treats what was sent as new. The count of refused part requests
    // is copied from the options, so each contribution counts down its own.
    const PortalContribution created{.fields = kind.ValidateAndMergeFields({}, fields),
                                     .partRequestsNotFound = portal_.options.partRequestsNotFound};
    return QJsonObject{{"contribution_id", portal_.Add(batch, created).id}};
}

QJsonValue SimulatedPortalAPI::DeleteContribution() {
    portal_.Remove(GetEditableContribution(GetItemIDFromPath()).id);
    return {};
}

// Makes room for a new upload: it clears the mark of a complete file, without which
// AuthorizeUploadOfFilePart would answer 409, and removes the stored file. The other file of an
// illustration stays.
QJsonValue SimulatedPortalAPI::ReplaceFile() {
    PortalContribution& contribution = GetEditableContribution(pathValues_[0]);
    RequireKnownBucket(GetQueryValue(u"upload_bucket"));
    const bool raster = GetQueryValue(u"raster_file") == "true";
    // An illustration can consist of a vector file and a JPEG, and one of them may be uploaded later. Its name isn't
    // known yet, so it is called "file" until the next write of metadata.
    if (!contribution.fields.contains(GetFileNameMember(raster))) {
        // The name is known to be absent here, so RequireFileName always throws for other media.
        // Only illustrations reach the assignment below.
        if (BatchKind::GetForType(portal_.GetBatchOfContributionOrRelease(pathValues_[0]).Type()).medium
            != BatchKind::Illustration)
            RequireFileName(contribution, raster);
        contribution.fields[GetFileNameMember(raster)] = "file";
    }
    contribution.fields["upload_bucket"] = GetQueryValue(u"upload_bucket");
    contribution.picturePath.clear();
    (raster ? contribution.hasRaster : contribution.hasFile) = false;
    contribution.isFileRead = true;
    contribution.isFileUnreadable = false;
    // Undoes the Invalid state. A contribution that was submitted before becomes Revisable, which
    // SubmitForReview turns into Resubmitted, and a new one becomes Open again.
    if (contribution.state == State::Invalid)
        contribution.state = contribution.timesSubmitted > 0 ? State::Revisable : State::Open;
    // The key is made from the contribution's ID and the kind of file, so the next upload uses the
    // same key as the removed file.
    server_.GetService<SimulatedObjectStorage>()->Remove(GetStorageKeyOfFile(contribution.id, raster));
    MarkChanged(contribution);
    return {};
}

// The `try` block encloses every check, including those in GetEditableContribution, so that all
// refusals of this request get the list form of `errors`.
QJsonValue SimulatedPortalAPI::AuthorizeUploadOfFilePart() {
    try {
        PortalContribution& contribution = GetEditableContribution(pathValues_[0]);
        // Answers as if the contribution didn't exist yet. With a count of 2, the first two
        // requests get a 404 and the third is handled.
        if (contribution.partRequestsNotFound > 0) {
            --contribution.partRequestsNotFound;
            throw HttpError(404, "There is nothing with the ID " + contribution.id);
        }
        const bool raster = GetQueryValue(u"raster_file") == "true";
        RequireFileName(contribution, raster);
        // A complete file takes no more parts until ReplaceFile has cleared its flag.
        if (raster ? contribution.hasRaster : contribution.hasFile)
            throw HttpError(409, "The file is whole already.");
        return server_.GetService<SimulatedObjectStorage>()->AuthorizeUploadOfFilePart(
            GetStorageKeyOfFile(contribution.id, raster), GetQueryValue(u"part_number").toInt(),
            GetQueryValue(u"sha256"));
    } catch (const HttpError& refusal) {
        // In the answer to this request, `errors` is a list. In all other answers, it's an object with the names of
        // fields.
        throw refusal.WithBodyField("errors", QJsonArray{refusal.Message()});
    }
}

QJsonValue SimulatedPortalAPI::CompleteFileUpload() {
    PortalContribution& contribution = GetEditableContribution(pathValues_[0]);
    const QJsonObject body = ParseJsonBody(request_);
    if (body["id"] != contribution.id || !body["raster_file"].isBool() || !body["etags"].isArray())
        throw HttpError(400, "The completion needs id, etags and raster_file.");
    const bool raster = body["raster_file"].toBool();
    RequireFileName(contribution, raster);
    // The parts are joined before the flag is set. If that throws, the file still counts as
    // incomplete, and the client can go on uploading.
    server_.GetService<SimulatedObjectStorage>()->JoinParts(GetStorageKeyOfFile(contribution.id, raster),
                                                            body["etags"].toArray());
    (raster ? contribution.hasRaster : contribution.hasFile) = true;
    // FillInFieldsFromUploadedFile chooses between the two stored files by `hasFile`, so the flags
    // have to be up to date before the reading starts.
    portal_.StartReadingFileMetadata(contribution);
    // Completing a file without any parts is accepted, but Submit then refuses the contribution
    // until ReplaceFile resets its state.
    if (body["etags"].toArray().isEmpty())
        contribution.state = State::Invalid;
    MarkChanged(contribution);
    // `errors` lists the fields that must be filled in before the submission. The file itself was accepted.
    const PortalBatch& batch = portal_.GetBatchOfContributionOrRelease(contribution.id);
    QJsonObject json = MakeContributionJson(contribution, batch);
    json["errors"] = BatchKind::GetForType(batch.Type()).FindMissingFields(contribution.fields);
    return json;
}

/// Removes the values that contain `refusedText` from `sent`, and returns an error for each.
QJsonObject SimulatedPortalAPI::RemoveRefusedFields(QJsonObject& sent) const {
    QJsonObject errors;
    const QString& refused = portal_.options.refusedText;
    // The list of keys is a copy, so removing members doesn't disturb the loop. The value is
    // wrapped in an array because a JSON document can't hold a bare string, and searching its text
    // also finds matches deep inside, as in a list of keywords.
    for (const QString& name : sent.keys())
        if (!refused.isEmpty() && QJsonDocument(QJsonArray{sent[name]}).toJson().contains(refused.toUtf8())) {
            sent.remove(name);
            errors[name] = QJsonArray{QStringLiteral("must not contain \"%1\"").arg(refused)};
        }
    return errors;
}

// Gives keywords that the portal has renumbered their new ID, whatever ID the client sent. Other
// keywords pass unchanged, and the order is kept.
QJsonObject SimulatedPortalAPI::ReplaceIDsOfRenumberedKeywords(QJsonObject fields) const {
    QJsonArray keywords;
    for (const QJsonValue keyword : fields["keywords"].toArray())
        if (const QString text = keyword["term"].toString(), id = portal_.GetNewIDOfRenumberedKeyword(text);
            !id.isEmpty())
            keywords << QJsonObject{{"term_id", id}, {"term", text}, {"valid", true}};
        else
            keywords << keyword;
    // Without this test, fields that have no keywords would gain an empty list.
    if (!keywords.isEmpty())
        fields["keywords"] = keywords;
    return fields;
}

// Refused values don't fail the request. They are left out and reported in the contribution's
// `errors`, while the rest is merged and stored.
QJsonValue SimulatedPortalAPI::WriteContributionMetadata() {
    PortalContribution& contribution = GetEditableContribution(GetItemIDFromPath());
    QJsonObject sent = ParseJsonBody(request_).value("contribution").toObject();
    if (sent["id"] != contribution.id)
        throw HttpError(400, "The body must hold this contribution.");
    const PortalBatch& batch = GetOwnBatch(pathValues_[0]);
    // The flag is set and its old value read in one step. A body that failed the check above
    // doesn't count as the first write.
    const bool isFirst = !std::exchange(contribution.wasWritten, true);
    // The refusal is an ordinary answer with an error inside, not an HttpError, and nothing that
    // was sent is stored. The second write is handled normally.
    if (isFirst && portal_.options.refusesFirstWrites) {
        contribution.errors = {{"headline", QJsonArray{"can't be taken yet"}}};
        return MakeContributionJson(contribution, batch);
    }
    const QJsonObject refused = RemoveRefusedFields(sent);
    // This loss is silent: no error is added, so a client notices it only by comparing the
    // keywords in the answer.
    if (isFirst && portal_.options.dropsKeywordsOfFirstWrite)
        sent.remove("keywords");
    contribution.fields = ReplaceIDsOfRenumberedKeywords(
        BatchKind::GetForType(batch.Type()).ValidateAndMergeFields(contribution.fields, sent));
    // Replaces the errors of earlier writes, so a write without refused values clears them.
    contribution.errors = refused;
    MarkChanged(contribution);
    // Runs after the client's fields are stored and before the answer is made, so the answer shows
    // its effect too.
    portal_.ExtractFileMetadataDuringClientWrite(contribution);
    return MakeContributionJson(contribution, batch);
}

QJsonValue SimulatedPortalAPI::Submit() {
    PortalContribution& contribution = GetEditableContribution(GetItemIDFromPath());
    if (contribution.state == State::Invalid || !contribution.IsMetadataExtracted())
        throw HttpError(422, "The file is not ready.");
    // The missing fields are the same ones that CompleteFileUpload lists as `errors`. There they
    // are a hint, but here they stop the submission.
    if (const auto missing =
            BatchKind::GetForType(GetOwnBatch(pathValues_[0]).Type()).FindMissingFields(contribution.fields);
        !missing.isEmpty())
        throw HttpError(missing);
    // Changes the state, after which GetEditableContribution decides anew whether further requests
    // may touch the contribution.
    portal_.SubmitForReview(contribution);
    MarkChanged(contribution);
    return {};
}

} // namespace Velmora

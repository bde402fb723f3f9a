/*
 * Answers the portal API's requests about releases: it creates, lists and deletes them, receives
 * their files, and links them to contributions. A release starts as checked fields without a file,
 * and CompleteReleaseUpload sets `hasFile`, which LinkRelease normally demands. With the option
 * `usesReleaseUploadIDs`, clients see a second form of the ID, which GetUploadID makes and
 * GetReleaseForUpload turns back. Uploads and deletions insist on the form that the option
 * prescribes, while links accept the plain ID as well.
 */
#include "StandIn/SimulatedAgency.h"
#include "StandIn/portal/PortalJson.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/portal/SimulatedPortalAPI.h"
#include "portal/PortalProtocol.h"

namespace Velmora {

namespace {

/// With the option `usesReleaseUploadIDs`, GetUploadID replaces the first digit of a release's ID with this one. The
/// IDs of releases always begin with 1.
constexpr QChar UploadIDPrefix = u'9';

// Collects the errors of all fields instead of stopping at the first, so that a client can correct
// them together. An empty result means that the fields are acceptable.
QJsonObject FindReleaseErrors(const QJsonObject& fields) {
    QJsonObject errors;
    // The message depends on whether the field was sent at all: an absent one "is required", a
    // wrong one "is not valid".
    const auto check = [&](const QString& name, bool isValid) {
        if (!isValid)
            errors[name] = QJsonArray{fields.contains(name) ? "is not valid" : "is required"};
    };
    const QString type = fields["release_type"].toString();
    check("release_type", type == PortalProtocol::ModelRelease || type == PortalProtocol::PropertyRelease);
    check("file_name", !fields["file_name"].toString().isEmpty());
    check("mime_type", fields["mime_type"] == "image/jpeg" || fields["mime_type"] == "application/pdf");
    // These fields may be absent, but if sent they must be valid and belong to a model release.
    // For example, `enhanced` with the value true is refused in a property release.
    const auto checkModelField = [&](const QString& name, bool isValid) {
        check(name, !fields.contains(name) || (isValid && type == PortalProtocol::ModelRelease));
    };
    // This tests the type and not the value, so false is accepted too.
    checkModelField("enhanced", fields["enhanced"].isBool());
    checkModelField("model_gender", std::ranges::count(PortalProtocol::Genders, fields["model_gender"].toString()) > 0);
    checkModelField("model_date_of_birth",
                    QDate::fromString(fields["model_date_of_birth"].toString(), u"yyyy-MM-dd").isValid());
    checkModelField("model_ethnicities", fields["model_ethnicities"].isArray());
    return errors;
}

} // namespace

// As in GetOwnContribution, GetOwnBatch is called just for its check, before the release is handed
// out.
PortalRelease& SimulatedPortalAPI::GetOwnRelease(const QString& id) {
    GetOwnBatch(portal_.GetBatchOfContributionOrRelease(id).id);
    return portal_.Release(id);
}

// With the option, the release 1234 gets the upload ID 9234. Without it, both are the same.
QString SimulatedPortalAPI::GetUploadID(const QString& releaseID) const {
    return portal_.options.usesReleaseUploadIDs ? UploadIDPrefix + releaseID.sliced(1) : releaseID;
}

// Refuses the wrong form in both directions: a plain ID while the option is on, and an ID with the
// prefix while it is off.
PortalRelease& SimulatedPortalAPI::GetReleaseForUpload(const QString& uploadID) {
    if (uploadID.startsWith(UploadIDPrefix) != portal_.options.usesReleaseUploadIDs)
        throw HttpError(404, "There is no upload " + uploadID);
    // Puts back the 1 that GetUploadID replaced, which works because release IDs always begin with
    // it.
    return GetOwnRelease(portal_.options.usesReleaseUploadIDs ? '1' + uploadID.sliced(1) : uploadID);
}

QJsonValue SimulatedPortalAPI::ListReleases() {
    QJsonArray releases;
    for (const PortalRelease& release : GetOwnBatch(pathValues_[0]).releases) {
        QJsonObject json = PortalJson::ToJson(release);
        json["release_id"] = GetUploadID(release.id);
        // With a delay of 5 seconds, a file received at 12:00:00 has no address until 12:00:05. A
        // release without a time of receipt isn't held back by this test.
        const bool isUnconfirmed =
            release.fileReceivedAt.isValid()
            && release.fileReceivedAt.addSecs(portal_.options.confirmDelaySeconds) > GetCurrentUtcTime();
        // Only releases with a complete file have this address. Clients have no other way to recognise an interrupted
        // upload.
        if (release.hasFile && !isUnconfirmed)
            json["storage_url"] = server_.GetService<SimulatedObjectStorage>()->GetDownloadAddress(
                GetStorageKeyOfFile(release.id), release.fields["file_name"].toString());
        releases << json;
    }
    return releases;
}

QJsonValue SimulatedPortalAPI::CreateRelease() {
    QJsonObject fields = ParseJsonBody(request_);
    // Taking the batch's ID out keeps it from being stored among the release's fields.
    PortalBatch& batch = GetOpenBatch(fields.take("submission_batch_id").toString());
    if (const QJsonObject errors = FindReleaseErrors(fields); !errors.isEmpty())
        throw HttpError(errors);
    QJsonObject json = PortalJson::ToJson(portal_.Add(batch, PortalRelease{.fields = fields}));
    // `id` stays the release's own ID, while `release_id` is the one to use for the upload.
    json["release_id"] = GetUploadID(json["id"].toString());
    return json;
}

QJsonValue SimulatedPortalAPI::DeleteRelease() {
    // The path may hold an upload ID, so it is replaced by the release's own ID before
    // GetItemIDFromPath reads it.
    pathValues_[1] = GetReleaseForUpload(pathValues_[1]).id;
    portal_.Remove(GetItemIDFromPath());
    return {};
}

QJsonValue SimulatedPortalAPI::AuthorizeUploadOfReleaseFilePart() {
    const PortalRelease& release = GetReleaseForUpload(pathValues_[0]);
    // No handler here clears this flag, so a complete release file can't be replaced. The client
    // has to delete the release and create another.
    if (release.hasFile)
        throw HttpError(409, "The file is whole already.");
    return server_.GetService<SimulatedObjectStorage>()->AuthorizeUploadOfFilePart(
        GetStorageKeyOfFile(release.id), GetQueryValue(u"part_number").toInt(), GetQueryValue(u"sha256"));
}

QJsonValue SimulatedPortalAPI::CompleteReleaseUpload() {
    PortalRelease& release = GetReleaseForUpload(pathValues_[0]);
    const QJsonObject body = ParseJsonBody(request_);
    // The body must repeat the ID from the path, which is the upload ID. It differs from
    // `release.id` when the option is on.
    if (body["id"] != pathValues_[0] || !body["etags"].isArray())
        throw HttpError(400, "The completion needs id and etags.");
    server_.GetService<SimulatedObjectStorage>()->JoinParts(GetStorageKeyOfFile(release.id), body["etags"].toArray());
    release.hasFile = true;
    // Starts the delay after which ListReleases shows the file's address.
    release.fileReceivedAt = GetCurrentUtcTime();
    portal_.MarkChanged(portal_.GetBatchOfContributionOrRelease(release.id));
    return {};
}

/// Returns the ID of the release in the request's path. Clients may also send the result of GetUploadID, which this
/// function converts back.
QString SimulatedPortalAPI::GetReleaseIDFromPath() {
    // The first digit tells the two forms apart. An ID with the prefix is still refused by
    // GetReleaseForUpload if the option is off.
    return pathValues_[1].startsWith(UploadIDPrefix) ? GetReleaseForUpload(pathValues_[1]).id
                                                     : GetOwnRelease(pathValues_[1]).id;
}

QJsonValue SimulatedPortalAPI::LinkRelease() {
    const QString releaseID = GetReleaseIDFromPath();
    // This comes before the check for editing. A client that repeats a link after the submission
    // therefore learns that the release is already there, not that the contribution is locked.
    if (GetOwnContribution(pathValues_[0]).releaseIDs.contains(releaseID))
        throw HttpError(422,
                        PortalProtocol::Marker::AlreadyAssociated.toString() + ": The contribution has this release.");
    PortalContribution& contribution = GetEditableContribution(pathValues_[0]);
    const bool isLinkable = GetOwnRelease(releaseID).hasFile || portal_.options.linksReleasesWithoutFile;
    // Both calls return references to the portal's own batches, so comparing the addresses tells
    // whether it is the same batch.
    if (!isLinkable
        || &portal_.GetBatchOfContributionOrRelease(releaseID)
               != &portal_.GetBatchOfContributionOrRelease(pathValues_[0]))
        throw HttpError(422, "The release has no file, or is in another batch.");
    contribution.releaseIDs << releaseID;
    MarkChanged(contribution);
    return {};
}

QJsonValue SimulatedPortalAPI::UnlinkRelease() {
    PortalContribution& contribution = GetEditableContribution(pathValues_[0]);
    // LinkRelease refuses duplicates, so removing one entry is enough. The release itself stays in
    // the batch.
    if (!contribution.releaseIDs.removeOne(GetReleaseIDFromPath()))
        throw HttpError(404, "The contribution doesn't have this release.");
    MarkChanged(contribution);
    return {};
}

} // namespace Velmora

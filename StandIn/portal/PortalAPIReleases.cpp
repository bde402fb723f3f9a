/*
 * Answers requests about releases: listing, creating, deleting and uploading them, and linking
 * them to contributions. With the habit releaseUploadIDs a release goes by two IDs, its own and
 * one for its upload. UploadIDOf and ReleaseOfUpload convert between them, and what is stored,
 * such as the storage key and a contribution's releaseIDs, uses the release's own ID. A release is
 * created first, then its file is authorized in parts and completed, and normally only then can
 * Associate link it.
 */
#include "StandIn/AgencyServer.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Portal.h"
#include "StandIn/portal/PortalAPI.h"
#include "StandIn/portal/PortalJson.h"
#include "portal/PortalWire.h"

namespace Velmora {

namespace {

/// All other IDs begin with 1.
constexpr QChar UploadMark = u'9';

// Gathers the faults of all members instead of stopping at the first, so that one refusal can name
// them together. An empty result means that the release can be created.
QJsonObject FaultsOfRelease(const QJsonObject& fields) {
    QJsonObject errors;
    const auto check = [&](const QString& name, bool isValid) {
        if (!isValid)
            errors[name] = QJsonArray{fields.contains(name) ? "is not valid" : "is required"};
    };
    const QString type = fields["release_type"].toString();
    check("release_type", type == PortalWire::ModelRelease || type == PortalWire::PropertyRelease);
    check("file_name", !fields["file_name"].toString().isEmpty());
    check("mime_type", fields["mime_type"] == "image/jpeg" || fields["mime_type"] == "application/pdf");
    // These members are optional, but only a model release may have them. A valid model_gender on
    // a property release is therefore told as not valid, while a missing one passes.
    const auto checkOfModel = [&](const QString& name, bool isValid) {
        check(name, !fields.contains(name) || (isValid && type == PortalWire::ModelRelease));
    };
    checkOfModel("enhanced", fields["enhanced"].isBool());
    checkOfModel("model_gender", std::ranges::count(PortalWire::Genders, fields["model_gender"].toString()) > 0);
    // The date must also exist: 1990-02-28 passes, 1990-02-30 doesn't.
    checkOfModel("model_date_of_birth",
                 QDate::fromString(fields["model_date_of_birth"].toString(), u"yyyy-MM-dd").isValid());
    checkOfModel("model_ethnicities", fields["model_ethnicities"].isArray());
    return errors;
}

} // namespace

PortalRelease& PortalAPI::OwnRelease(const QString& id) {
    OwnBatch(portal_.BatchOf(id).id);
    return portal_.Release(id);
}

// Only the first digit differs. With the habit, release 1234 has the upload ID 9234. Without it,
// both are 1234.
QString PortalAPI::UploadIDOf(const QString& releaseID) const {
    return portal_.habits.releaseUploadIDs ? UploadMark + releaseID.sliced(1) : releaseID;
}

// The mark must be there exactly when the habit is on. With it, 9234 leads to release 1234 and a
// plain 1234 gets a 404. Without it, 9234 gets the 404.
PortalRelease& PortalAPI::ReleaseOfUpload(const QString& uploadID) {
    if (uploadID.startsWith(UploadMark) != portal_.habits.releaseUploadIDs)
        throw Refusal(404, "There is no upload " + uploadID);
    return OwnRelease(portal_.habits.releaseUploadIDs ? '1' + uploadID.sliced(1) : uploadID);
}

QJsonValue PortalAPI::ListReleases() {
    QJsonArray releases;
    for (const PortalRelease& release : OwnBatch(ids_[0]).releases) {
        QJsonObject json = PortalJson::Of(release);
        json["release_id"] = UploadIDOf(release.id);
        // With confirmsAfter at 30, a file completed at 12:00:00 is told from 12:00:30 on. A
        // release without a valid fileAt isn't held back.
        const bool isLate =
            release.fileAt.isValid() && release.fileAt.addSecs(portal_.habits.confirmsAfter) > AgencyNow();
        // Only this tells one that is whole from one whose upload broke off.
        if (release.hasFile && !isLate)
            json["storage_url"] =
                server_.The<ObjectStorage>()->AddressOf(StorageKey(release.id), release.fields["file_name"].toString());
        releases << json;
    }
    return releases;
}

QJsonValue PortalAPI::CreateRelease() {
    QJsonObject fields = BodyOf(request_);
    PortalBatch& batch = OpenBatch(fields.take("submission_batch_id").toString());
    if (const QJsonObject errors = FaultsOfRelease(fields); !errors.isEmpty())
        throw Refusal(errors);
    QJsonObject json = PortalJson::Of(portal_.Add(batch, PortalRelease{.fields = fields}));
    // The member id keeps the release's own ID, while release_id names the upload.
    json["release_id"] = UploadIDOf(json["id"].toString());
    return json;
}

QJsonValue PortalAPI::DeleteRelease() {
    // IDInBatch takes no argument, so the release's own ID has to be put into ids_ before it is
    // called.
    ids_[1] = ReleaseOfUpload(ids_[1]).id;
    portal_.Remove(IDInBatch());
    return {};
}

QJsonValue PortalAPI::AuthorizeReleasePart() {
    const PortalRelease& release = ReleaseOfUpload(ids_[0]);
    if (release.hasFile)
        throw Refusal(409, "The file is whole already.");
    return server_.The<ObjectStorage>()->Authorize(StorageKey(release.id), Query(u"part_number").toInt(),
                                                   Query(u"sha256"));
}

QJsonValue PortalAPI::CompleteRelease() {
    PortalRelease& release = ReleaseOfUpload(ids_[0]);
    const QJsonObject body = BodyOf(request_);
    // The body must repeat the ID of the request, which may be the upload ID. Comparing with
    // release.id would refuse 9234 for release 1234.
    if (body["id"] != ids_[0] || !body["etags"].isArray())
        throw Refusal(400, "The completion needs id and etags.");
    server_.The<ObjectStorage>()->Join(StorageKey(release.id), body["etags"].toArray());
    release.hasFile = true;
    // Starts the delay after which ListReleases tells the storage address.
    release.fileAt = AgencyNow();
    portal_.Changed(portal_.BatchOf(release.id));
    return {};
}

/// A release that was just created is named by its upload, and one that was listed by its own ID.
QString PortalAPI::NamedRelease() {
    return ids_[1].startsWith(UploadMark) ? ReleaseOfUpload(ids_[1]).id : OwnRelease(ids_[1]).id;
}

QJsonValue PortalAPI::Associate() {
    const QString release = NamedRelease();
    // Asked before EditableContribution, so linking a release twice gets the AlreadyAssociated
    // marker even if the contribution can't be changed any more.
    if (OwnContribution(ids_[0]).releaseIDs.contains(release))
        throw Refusal(422, PortalWire::Marker::AlreadyAssociated.toString() + ": The contribution has this release.");
    PortalContribution& contribution = EditableContribution(ids_[0]);
    // The habit linksEmptyReleases waives the file, but not the common batch.
    const bool isFit = OwnRelease(release).hasFile || portal_.habits.linksEmptyReleases;
    // Compares addresses, so both must lie in the very same batch object.
    if (!isFit || &portal_.BatchOf(release) != &portal_.BatchOf(ids_[0]))
        throw Refusal(422, "The release has no file, or is in another batch.");
    contribution.releaseIDs << release;
    Changed(contribution);
    return {};
}

QJsonValue PortalAPI::Dissociate() {
    PortalContribution& contribution = EditableContribution(ids_[0]);
    // Associate keeps duplicates out, so removing one entry removes the link. The name is resolved
    // first because the list holds the releases' own IDs.
    if (!contribution.releaseIDs.removeOne(NamedRelease()))
        throw Refusal(404, "The contribution doesn't have this release.");
    Changed(contribution);
    return {};
}

} // namespace Velmora

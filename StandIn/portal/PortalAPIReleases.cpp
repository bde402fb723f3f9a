#include "StandIn/AgencyServer.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Portal.h"
#include "StandIn/portal/PortalAPI.h"
#include "StandIn/portal/PortalJson.h"
#include "portal/PortalWire.h"

namespace Velmora {

namespace {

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
    const auto checkOfModel = [&](const QString& name, bool isValid) {
        check(name, !fields.contains(name) || (isValid && type == PortalWire::ModelRelease));
    };
    checkOfModel("enhanced", fields["enhanced"].isBool());
    checkOfModel("model_gender", std::ranges::count(PortalWire::Genders, fields["model_gender"].toString()) > 0);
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

QJsonValue PortalAPI::ListReleases() {
    QJsonArray releases;
    for (const PortalRelease& release : OwnBatch(ids_[0]).releases) {
        // One whose upload broke off would be found by its name, and never be sent again.
        if (!release.hasFile)
            continue;
        QJsonObject json = PortalJson::Of(release);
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
    return PortalJson::Of(portal_.Add(batch, PortalRelease{.fields = fields}));
}

QJsonValue PortalAPI::DeleteRelease() {
    portal_.Remove(OwnRelease(IDInBatch()).id);
    return {};
}

QJsonValue PortalAPI::AuthorizeReleasePart() {
    if (OwnRelease(ids_[0]).hasFile)
        throw Refusal(409, "The file is whole already.");
    return server_.The<ObjectStorage>()->Authorize(StorageKey(ids_[0]), Query(u"part_number").toInt(),
                                                   Query(u"sha256"));
}

QJsonValue PortalAPI::CompleteRelease() {
    PortalRelease& release = OwnRelease(ids_[0]);
    const QJsonObject body = BodyOf(request_);
    if (body["id"] != release.id || !body["etags"].isArray())
        throw Refusal(400, "The completion needs id and etags.");
    server_.The<ObjectStorage>()->Join(StorageKey(release.id), body["etags"].toArray());
    release.hasFile = true;
    portal_.Changed(portal_.BatchOf(release.id));
    return {};
}

QJsonValue PortalAPI::Associate() {
    if (OwnContribution(ids_[0]).releaseIDs.contains(ids_[1]))
        throw Refusal(422, PortalWire::Marker::AlreadyAssociated.toString() + ": The contribution has this release.");
    PortalContribution& contribution = EditableContribution(ids_[0]);
    if (!OwnRelease(ids_[1]).hasFile || &portal_.BatchOf(ids_[1]) != &portal_.BatchOf(ids_[0]))
        throw Refusal(422, "The release has no file, or is in another batch.");
    contribution.releaseIDs << ids_[1];
    Changed(contribution);
    return {};
}

QJsonValue PortalAPI::Dissociate() {
    PortalContribution& contribution = EditableContribution(ids_[0]);
    if (!contribution.releaseIDs.removeOne(ids_[1]))
        throw Refusal(404, "The contribution doesn't have this release.");
    Changed(contribution);
    return {};
}

} // namespace Velmora

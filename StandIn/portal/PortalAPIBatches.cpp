#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/Portal.h"
#include "StandIn/portal/PortalAPI.h"
#include "StandIn/portal/PortalJson.h"
#include "portal/PortalWire.h"

namespace Velmora {

PortalBatch& PortalAPI::OwnBatch(const QString& id) {
    PortalBatch& batch = portal_.Batch(id);
    if (batch.site != account_.site)
        throw Refusal(404, QStringLiteral("There is no batch %1.").arg(id));
    return batch;
}

PortalBatch& PortalAPI::OpenBatch(const QString& id) {
    PortalBatch& batch = OwnBatch(id);
    if (batch.closed)
        throw Refusal(422, "The batch is closed.");
    return batch;
}

QString PortalAPI::IDInBatch() {
    if (&portal_.BatchOf(ids_[1]) != &OwnBatch(ids_[0]))
        throw Refusal(404, QStringLiteral("Batch %1 has no %2.").arg(ids_[0], ids_[1]));
    return ids_[1];
}

QJsonValue PortalAPI::ListBatches() {
    const qsizetype size = Query(u"page_size").toInt(), page = Query(u"page").toInt();
    if (size < 1 || page < 1)
        throw Refusal(400, "Pages count from 1, and need a size.");
    const QString filter = Query(u"integration_id");
    std::vector<const PortalBatch*> own;
    for (const auto& [id, batch] : portal_.Batches())
        if (batch.site == account_.site && (filter.isNull() || filter == account_.integrationID))
            own.push_back(&batch);
    std::ranges::sort(own, std::greater(),
                      [](const PortalBatch* batch) { return std::tie(batch->updatedAt, batch->id); });
    QJsonArray items;
    for (qsizetype i = (page - 1) * size; i < std::min(page * size, std::ssize(own) + qsizetype()); ++i)
        items << PortalJson::Of(*own[size_t(i)], account_);
    return QJsonObject{{"items", items}, {"meta", QJsonObject{{"total_items", int(own.size())}}}};
}

QJsonValue PortalAPI::GetBatch() {
    return PortalJson::Of(OwnBatch(ids_[0]), account_);
}

QJsonObject PortalAPI::BatchFields(const QJsonObject& body, const QString& type, const QString& ownID) {
    // What isn't named stays.
    QJsonObject fields = ownID.isEmpty() ? QJsonObject{{"submission_type", type}} : portal_.Batch(ownID).fields;
    QJsonObject errors;
    for (const QString name : {"submission_name", "note", "brief_id", "event_id", "event_type"})
        if (body.contains(name) && IsEmptyValue(body[name]))
            fields.remove(name);
        else if (body[name].isString())
            fields[name] = body[name];
    const QString name = fields["submission_name"].toString();
    const auto hasName = [&](const auto& other) {
        const PortalBatch& batch = other.second;
        return batch.id != ownID && batch.site == account_.site && batch.Type() == type
               && batch.fields["submission_name"] == name;
    };
    const bool keepsName = !ownID.isEmpty() && portal_.Batch(ownID).fields.value("submission_name") == name;
    if (name.trimmed().isEmpty())
        errors["submission_name"] = QJsonArray{"is required"};
    else if (!keepsName && std::ranges::any_of(portal_.Batches(), hasName))
        errors["submission_name"] = QJsonArray{PortalWire::Marker::BatchNameTaken.toString()};
    if (fields.contains("event_type")
        && (type != PortalWire::SubmissionType::EditorialVideo
            || std::ranges::count(PortalWire::EventTypes, fields["event_type"].toString()) == 0))
        errors["event_type"] = QJsonArray{"is not valid"};
    if (!errors.isEmpty())
        throw Refusal(errors);
    return fields;
}

QJsonValue PortalAPI::CreateBatch() {
    const QJsonObject body = BodyOf(request_);
    const QString type = body["submission_type"].toString();
    if (account_.terminated || !account_.roles.contains(BatchKind::Of(type).assetType))
        throw Refusal(403, "The account may not submit this type.");
    return PortalJson::Of(portal_.Add({.site = account_.site, .fields = BatchFields(body, type, {})}), account_);
}

QJsonValue PortalAPI::UpdateBatch() {
    PortalBatch& batch = OpenBatch(ids_[0]);
    batch.fields = BatchFields(BodyOf(request_), batch.Type(), batch.id);
    portal_.Changed(batch);
    return PortalJson::Of(batch, account_);
}

QJsonValue PortalAPI::ListReviews() {
    QJsonArray reviews;
    for (const PortalReview& review : OwnBatch(ids_[0]).reviews)
        reviews << PortalJson::Of(review);
    return reviews;
}

} // namespace Velmora

/*
 * Lists, creates and updates the account's batches and lists their reviews. Operations reach a
 * batch by ID through OwnBatch, which hides those of the other site, and writes go through
 * OpenBatch, which also refuses closed ones. The references lead to the portal's own records, so a
 * change must be reported to the portal.
 */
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
    // Ownership comes first: a closed batch of the other site gives 404, not 422.
    PortalBatch& batch = OwnBatch(id);
    if (batch.closed)
        throw Refusal(422, "The batch is closed.");
    return batch;
}

QString PortalAPI::IDInBatch() {
    // Comparing addresses works because both calls return the portal's stored batch, not a copy.
    if (&portal_.BatchOf(ids_[1]) != &OwnBatch(ids_[0]))
        throw Refusal(404, QStringLiteral("Batch %1 has no %2.").arg(ids_[0], ids_[1]));
    return ids_[1];
}

QJsonValue PortalAPI::ListBatches() {
    // A missing or unreadable number becomes 0, and is refused below.
    const qsizetype size = Query(u"page_size").toInt(), page = Query(u"page").toInt();
    if (size < 1 || page < 1)
        throw Refusal(400, "Pages count from 1, and need a size.");
    const QString filter = Query(u"integration_id");
    std::vector<const PortalBatch*> own;
    for (const auto& [id, batch] : portal_.Batches())
        if (batch.site == account_.site && (filter.isNull() || filter == account_.integrationID))
            own.push_back(&batch);
    // Latest change first; at equal times the higher ID leads, which keeps pages stable.
    std::ranges::sort(own, std::greater(),
                      [](const PortalBatch* batch) { return std::tie(batch->updatedAt, batch->id); });
    QJsonArray items;
    // With 45 batches and size 20, page 3 runs from 40 to 44 and page 4 is empty. Adding
    // qsizetype() gives both arguments of min the same type.
    for (qsizetype i = (page - 1) * size; i < std::min(page * size, std::ssize(own) + qsizetype()); ++i)
        items << PortalJson::Of(*own[size_t(i)], account_);
    return QJsonObject{{"items", items}, {"meta", QJsonObject{{"total_items", int(own.size())}}}};
}

QJsonValue PortalAPI::GetBatch() {
    return PortalJson::Of(OwnBatch(ids_[0]), account_);
}

QJsonValue PortalAPI::CreateBatch() {
    const QJsonObject body = BodyOf(request_);
    const QString type = body["submission_type"].toString();
    if (account_.terminated || !account_.roles.contains(BatchKind::Of(type).assetType))
        throw Refusal(403, "The account may not submit this type.");
    return PortalJson::Of(
        portal_.Add({.site = account_.site, .fields = portal_.BatchFields(account_.site, type, body)}), account_);
}

QJsonValue PortalAPI::UpdateBatch() {
    PortalBatch& batch = OpenBatch(ids_[0]);
    // The type is the batch's own, not the body's. A refusal is thrown before the assignment, so
    // the old fields stay.
    batch.fields = portal_.BatchFields(account_.site, batch.Type(), BodyOf(request_), batch.id);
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

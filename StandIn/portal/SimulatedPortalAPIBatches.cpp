/*
 * Implements the API operations that list, read, create and change batches and list their reviews.
 * Each operation on an existing batch gets it through GetOwnBatch or GetOpenBatch, which enforce
 * the rules on ownership and closed batches. The records themselves live in the portal, and these
 * functions work on references to them.
 */
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/PortalJson.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/portal/SimulatedPortalAPI.h"
#include "portal/PortalProtocol.h"

namespace Velmora {

// A batch of the other site gives 404, as if it didn't exist.
PortalBatch& SimulatedPortalAPI::GetOwnBatch(const QString& id) {
    PortalBatch& batch = portal_.Batch(id);
    if (batch.site != account_.site)
        throw HttpError(404, QStringLiteral("There is no batch %1.").arg(id));
    return batch;
}

// Closed batches can still be read through GetOwnBatch, but changing one gives 422.
PortalBatch& SimulatedPortalAPI::GetOpenBatch(const QString& id) {
    PortalBatch& batch = GetOwnBatch(id);
    if (batch.closed)
        throw HttpError(422, "The batch is closed.");
    return batch;
}

QString SimulatedPortalAPI::GetItemIDFromPath() {
    // Comparing addresses is enough, because both calls return references to the batches that the
    // portal stores.
    if (&portal_.GetBatchOfContributionOrRelease(pathValues_[1]) != &GetOwnBatch(pathValues_[0]))
        throw HttpError(404, QStringLiteral("Batch %1 has no %2.").arg(pathValues_[0], pathValues_[1]));
    return pathValues_[1];
}

QJsonValue SimulatedPortalAPI::ListBatches() {
    // A missing or unreadable number becomes 0 and is rejected below.
    const qsizetype size = GetQueryValue(u"page_size").toInt(), page = GetQueryValue(u"page").toInt();
    if (size < 1 || page < 1)
        throw HttpError(400, "Pages count from 1, and need a size.");
    const QString filter = GetQueryValue(u"integration_id");
    std::vector<const PortalBatch*> own;
    for (const auto& [id, batch] : portal_.Batches())
        if (batch.site == account_.site && (filter.isNull() || filter == account_.integrationID))
            own.push_back(&batch);
    // Puts the latest change first. The ID breaks ties, so batches with equal times keep a fixed
    // order across pages.
    std::ranges::sort(own, std::greater(),
                      [](const PortalBatch* batch) { return std::tie(batch->updatedAt, batch->id); });
    QJsonArray items;
    // With 70 batches, page 2 of size 50 covers indexes 50 to 69. A page past the end is empty but
    // still reports the total. Adding `qsizetype()` gives both arguments of std::min the same
    // type.
    for (qsizetype i = (page - 1) * size; i < std::min(page * size, std::ssize(own) + qsizetype()); ++i)
        items << PortalJson::ToJson(*own[size_t(i)], account_);
    return QJsonObject{{"items", items}, {"meta", QJsonObject{{"total_items", int(own.size())}}}};
}

QJsonValue SimulatedPortalAPI::GetBatch() {
    return PortalJson::ToJson(GetOwnBatch(pathValues_[0]), account_);
}

QJsonValue SimulatedPortalAPI::CreateBatch() {
    const QJsonObject body = ParseJsonBody(request_);
    const QString type = body["submission_type"].toString();
    if (account_.terminated || !account_.roles.contains(BatchKind::GetForType(type).assetType))
        throw HttpError(403, "The account may not submit this type.");
    return PortalJson::ToJson(
        portal_.Add({.site = account_.site, .fields = portal_.ValidateAndMergeBatchFields(account_.site, type, body)}),
        account_);
}

QJsonValue SimulatedPortalAPI::UpdateBatch() {
    PortalBatch& batch = GetOpenBatch(pathValues_[0]);
    // The type comes from the stored batch, not from the body. If validation throws, the
    // assignment doesn't happen and the batch keeps its old fields.
    batch.fields = portal_.ValidateAndMergeBatchFields(account_.site, batch.Type(), ParseJsonBody(request_), batch.id);
    // Without this, the batch would keep its old time and place in ListBatches, and the change
    // wouldn't be saved.
    portal_.MarkChanged(batch);
    return PortalJson::ToJson(batch, account_);
}

QJsonValue SimulatedPortalAPI::ListReviews() {
    QJsonArray reviews;
    for (const PortalReview& review : GetOwnBatch(pathValues_[0]).reviews)
        reviews << PortalJson::ToJson(review);
    return reviews;
}

} // namespace Velmora

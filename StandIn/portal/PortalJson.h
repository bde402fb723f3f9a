#pragma once

#include "StandIn/portal/PortalRecords.h"

/// Converts the portal's records to and from JSON.
namespace Velmora::PortalJson {

/// These functions return records as the API sends them. The caller adds the addresses of files and pictures.
QJsonObject ToJson(const PortalAccount& account);
QJsonObject ToJson(const PortalBatch& batch, const PortalAccount& owner);
QJsonObject ToJson(const PortalContribution& contribution, const PortalBatch& batch);
QJsonObject ToJson(const PortalRelease& release);
QJsonObject ToJson(const PortalReview& review);

QString GetStateName(PortalContribution::State state);

/// Returns the name of the collection in which Lumbre, one of the agency's sites, sells this contribution.
QString GetStockCollectionName(const PortalContribution& contribution);

/// These functions convert a whole batch to and from the form in which the simulated portal saves it on disk.
QJsonObject ToStoredJson(const PortalBatch& batch);
PortalBatch FromStoredJson(const QJsonObject& stored);

} // namespace Velmora::PortalJson

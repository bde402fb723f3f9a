#pragma once

#include "StandIn/portal/PortalRecords.h"

/// The portal's records as JSON.
namespace Velmora::PortalJson {

/// As the API tells them. The addresses of files and pictures are for the caller to add.
QJsonObject ToJson(const PortalAccount& account);
QJsonObject ToJson(const PortalBatch& batch, const PortalAccount& owner);
QJsonObject ToJson(const PortalContribution& contribution, const PortalBatch& batch);
QJsonObject ToJson(const PortalRelease& release);
QJsonObject ToJson(const PortalReview& review);

QString GetStateName(PortalContribution::State state);

/// On the second brand's site.
QString GetCollection(const PortalContribution& contribution);

/// A batch with all that is in it, as it is kept across restarts.
QJsonObject ToStoredJson(const PortalBatch& batch);
PortalBatch FromStoredJson(const QJsonObject& stored);

} // namespace Velmora::PortalJson

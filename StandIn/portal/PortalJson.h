#pragma once

#include "StandIn/portal/PortalRecords.h"

/// The portal's records as JSON.
namespace Velmora::PortalJson {

/// As the API tells them. The addresses of files and pictures are for the caller to add.
QJsonObject Of(const PortalAccount& account);
QJsonObject Of(const PortalBatch& batch, const PortalAccount& owner);
QJsonObject Of(const PortalContribution& contribution, const PortalBatch& batch);
QJsonObject Of(const PortalRelease& release);
QJsonObject Of(const PortalReview& review);

QString NameOf(PortalContribution::State state);

/// On the second brand's site.
QString CollectionOf(const PortalContribution& contribution);

/// A batch with all that is in it, as it is kept across restarts.
QJsonObject Kept(const PortalBatch& batch);
PortalBatch FromKept(const QJsonObject& kept);

} // namespace Velmora::PortalJson

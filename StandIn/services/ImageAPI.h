#pragma once

#include "StandIn/services/Library.h"
#include "StandIn/services/Likeness.h"

#include <QHash>

namespace Velmora {

/// The agency's public image API: the Library as either brand shows it.
class ImageAPI : public AgencyService {
public:
    explicit ImageAPI(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    /// A request, and the brand whose key it has.
    struct Call {
        const AgencyRequest& request;
        AgencySite brand;
    };

    QJsonObject ByIDs(const Call& call, const QString& kind);
    QJsonObject ByArtist(const Call& call, const QString& kind);
    QJsonObject Search(const Call& call, const QString& segment);
    QJsonObject SearchByImage(const Call& call);
    void TakeUpload(const AgencyRequest& request);
    QJsonObject Boards(const Call& call, const QString& id);

    /// The page of these works that is asked for.
    QJsonObject Results(const Call& call, const QString& kind, const QStringList& masterIDs);

    AgencyServer& server_;
    /// By their addresses.
    QHash<QString, Likeness> uploads_;
    /// By master ID.
    std::map<QString, Likeness> looks_;
};

} // namespace Velmora

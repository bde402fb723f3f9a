#pragma once

#include "StandIn/AgencyMessages.h"
#include "backend/UiData.h"

#include <QJsonObject>

#include <functional>

namespace Velmora {

class SimulatedAgency;

/// Our own backend (VL). It receives the program's reports, announces new versions and relays sign-ins.
class SimulatedBackend : public SimulatedService {
public:
    struct Event {
        UiData data;
        QString content;
    };

    /// The answer to a request for the latest versions: `versions["ReleaseVersion"] = "1.2.0"`.
    QJsonObject versions;

    /// Called with each received report, on the server's thread.
    std::function<void(const Event&)> onEventReceived;

    explicit SimulatedBackend(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    const std::vector<Event>& Events() const { return events_; }

private:
    SimulatedAgency& server_;
    std::vector<Event> events_;
};

} // namespace Velmora

#pragma once

#include "StandIn/AgencyMessages.h"
#include "backend/UiData.h"

#include <QJsonObject>

#include <functional>

namespace Velmora {

class AgencyServer;

/// The product's own backend. It reads the events that the program reports, knows the latest versions, and relays
/// sign-ins.
class Backend : public AgencyService {
public:
    struct Event {
        UiData data;
        QString content;
    };

    /// What it tells of the latest versions: `versions["ReleaseVersion"] = "1.2.0"`.
    QJsonObject versions;

    /// Hears of each event, on the stand-in's thread.
    std::function<void(const Event&)> onEventReceived;

    explicit Backend(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    const std::vector<Event>& Events() const { return events_; }

private:
    AgencyServer& server_;
    std::vector<Event> events_;
};

} // namespace Velmora

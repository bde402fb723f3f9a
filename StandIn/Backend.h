#pragma once

#include "StandIn/AgencyMessages.h"
#include "backend/UiData.h"

namespace Velmora {

/// The product's own backend. It reads the events that the program reports.
class Backend : public AgencyService {
public:
    struct Event {
        UiData data;
        QString content;
    };

    AgencyAnswer Answer(const AgencyRequest& request) override;

    const std::vector<Event>& Events() const { return events_; }

private:
    std::vector<Event> events_;
};

} // namespace Velmora

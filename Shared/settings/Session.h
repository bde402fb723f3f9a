#pragma once

#include "settings/UIEvent.h"
#include "store/Records.h"

#include <array>

namespace Velmora {

/// How often each command was given during one run. The account record keeps it and stores it among its own fields.
struct Session {
    std::array<quint32, 156> UIEvents = {};
    std::optional<DateTime> StartedOn = DateTime::Now();
    /// None while the session runs, and for ever if the program did not close in order.
    std::optional<DateTime> StoppedOn = {};

    /// Counts one use. What has no counter is reported.
    void IncUIEvent(UIEvent event);

    QString AsJson() const;

    /// The session's own fields, without a length in front.
    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);

    bool operator==(const Session&) const = default;

    template <class V>
    void Fields(V& v) {
        v("UIEvents", UIEvents)("StartedOn", StartedOn)("StoppedOn", StoppedOn);
    }
};

} // namespace Velmora

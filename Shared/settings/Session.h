#pragma once

#include "settings/UIEvent.h"
#include "store/Records.h"

#include <array>

namespace Velmora {

/// Counts how often the user has run each command since the program was started. The next start reports the counts to
/// the backend and begins a new session.
struct Session {
    std::array<quint32, 156> UIEvents = {};
    std::optional<DateTime> StartedOn = DateTime::Now();
    /// The time when the program quit. Empty while it runs, and also if it was killed or has crashed.
    std::optional<DateTime> StoppedOn = {};

    /// Counts one use of a command. If there is no counter for this command, reports that to the backend.
    void IncUIEvent(UIEvent event);

    QString AsJson() const;

    /// In a file, other records begin with their length. The session doesn't, because it is a part of the account's
    /// record.
    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);

    bool operator==(const Session&) const = default;

    template <class V>
    void Fields(V& v) {
        v("UIEvents", UIEvents)("StartedOn", StartedOn)("StoppedOn", StoppedOn);
    }
};

} // namespace Velmora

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

    /// The session is stored within the account's record. So unlike other records, it has no length of its own.
    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);

    bool operator==(const Session&) const = default;

    template <class V>
    void Fields(V& v) {
        v("UIEvents", UIEvents)("StartedOn", StartedOn)("StoppedOn", StoppedOn);
    }
};

} // namespace Velmora

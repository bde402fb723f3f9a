#pragma once

#include <QString>

#include <optional>

namespace Velmora {

/// The message that reports one event to our backend.
struct UiData {
    QString username;
    std::optional<QString> softVersion;
    QString id;
    int type = 0;
    /// `gSeq` is how often the program was started, and `uSeq` how often the account was loaded. `eSeq` counts the
    /// events of this run, beginning with 0.
    int gSeq = 0;
    int uSeq = 0;
    int eSeq = 0;
    std::optional<QString> osVersion;
    QString domain;
    /// The encrypted details of the event.
    QString e240054;

    template <class V>
    void Fields(V& v) {
        v("username", username)("softVersion", softVersion)("id", id)("type", type)("gSeq", gSeq)("uSeq", uSeq);
        v("eSeq", eSeq)("osVersion", osVersion)("domain", domain)("e240054", e240054);
    }
};

} // namespace Velmora

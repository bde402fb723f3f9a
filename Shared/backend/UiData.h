#pragma once

#include <QString>

#include <optional>

namespace Velmora {

/// One event on its way to the product's backend.
struct UiData {
    QString username;
    std::optional<QString> softVersion;
    QString id;
    int type = 0;
    /// Which run of the installation, which of the account, and which event of the run it was.
    int gSeq = 0;
    int uSeq = 0;
    int eSeq = 0;
    std::optional<QString> osVersion;
    QString domain;
    /// What happened, encrypted under the event passphrase.
    QString e240054;

    template <class V>
    void Fields(V& v) {
        v("username", username)("softVersion", softVersion)("id", id)("type", type)("gSeq", gSeq)("uSeq", uSeq);
        v("eSeq", eSeq)("osVersion", osVersion)("domain", domain)("e240054", e240054);
    }
};

} // namespace Velmora

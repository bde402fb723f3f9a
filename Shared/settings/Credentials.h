#pragma once

#include "store/Records.h"

namespace Velmora {

/// A user name and password for an outside site. Both are encrypted in the account's file.
struct Credentials {
    QString UserName = {};
    QString Password = {};
    qint32 Flags = 0;

    bool ArePresent() const { return !UserName.isEmpty() && !Password.isEmpty(); }

    /// The password is good for this run and is not stored.
    bool ForgetPassword() const { return Flags & 0x1; }

    void SetForgetPassword(bool forget) { Flags = forget ? Flags | 0x1 : Flags & ~0x1; }

    /// Whether there is a password, as 1 or 0. Its length is nobody's business.
    QString PLen() const { return Password.isEmpty() ? "0" : "1"; }

    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);
    bool operator==(const Credentials&) const = default;
};

/// The sign-in at the portal.
struct LoginData {
    /// The user who signed in last.
    QString UserName = {};
    /// Renews the sign-in. The relay encrypts it.
    QString RefreshToken = {};
    /// The key for the portal. It is encrypted in the account's file.
    QString Handle = {};
    qint32 Flags = 0;
    /// When the sign-in changed, in UTC.
    std::optional<DateTime> ChangedOn = {};
    std::optional<DateTime> ReservedDate = {};

    bool ArePresent() const { return !UserName.isEmpty(); }

    bool AuthRefreshIsPossible() const { return !RefreshToken.isEmpty(); }

    bool LoginIsOk() const { return !UserName.isEmpty() && !RefreshToken.isEmpty(); }

    /// The sign-in is good for this run and is not stored.
    bool ForgetHandle() const { return Flags & 0x1; }

    void SetForgetHandle(bool forget) { Flags = forget ? Flags | 0x1 : Flags & ~0x1; }

    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);
    bool operator==(const LoginData&) const = default;
};

} // namespace Velmora

#pragma once

#include "store/Records.h"

namespace Velmora {

/// A user name and password for one of the agency's sites. Both are only written to files in encrypted form.
struct Credentials {
    QString UserName = {};
    QString Password = {};
    qint32 Flags = 0;

    bool ArePresent() const { return !UserName.isEmpty() && !Password.isEmpty(); }

    /// True if the password is only for this run of the program and isn't stored.
    bool ForgetPassword() const { return Flags & 0x1; }

    void SetForgetPassword(bool forget) { Flags = forget ? Flags | 0x1 : Flags & ~0x1; }

    /// Returns "1" if there is a password, and otherwise "0". Reports contain this text, because they must not reveal
    /// anything else about the password.
    QString PLen() const { return Password.isEmpty() ? "0" : "1"; }

    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);
    bool operator==(const Credentials&) const = default;
};

/// The sign-in at the portal.
struct LoginData {
    /// The name of the user who has last signed in.
    QString UserName = {};
    /// The token that renews the sign-in. Unlike the other members, it is encrypted even in memory.
    QString RefreshToken = {};
    /// The API key for requests to the portal. It is only written to files in encrypted form.
    QString Handle = {};
    qint32 Flags = 0;
    /// When the user last signed in, or the sign-in ended, in UTC.
    std::optional<DateTime> ChangedOn = {};
    std::optional<DateTime> ReservedDate = {};

    bool ArePresent() const { return !UserName.isEmpty(); }

    bool AuthRefreshIsPossible() const { return !RefreshToken.isEmpty(); }

    bool LoginIsOk() const { return !UserName.isEmpty() && !RefreshToken.isEmpty(); }

    /// True if the sign-in is only for this run of the program and isn't stored.
    bool ForgetHandle() const { return Flags & 0x1; }

    void SetForgetHandle(bool forgetSignInAtExit) { Flags = forgetSignInAtExit ? Flags | 0x1 : Flags & ~0x1; }

    void PersistData(BinaryWriter& to) const;
    void UnpersistData(BinaryReader& from);
    bool operator==(const LoginData&) const = default;
};

} // namespace Velmora

#include "settings/Credentials.h"

#include "runtime/AppEvent.h"
#include "runtime/Crypto.h"
#include "runtime/Deployment.h"
#include "runtime/VL.h"

namespace Velmora {

/// Encrypts a text for a file. If that fails, returns an empty text, because a secret must never be stored unencrypted.
static QString Encrypt(QString Deployment::Passphrases::* passphrase, const QString& text) {
    try {
        return Crypto::EncryptAesToString(Deployment::Current().passphrases.*passphrase, text);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::EncryptionFailed, std::current_exception());
        return {};
    }
}

/// Decrypts a text of a file. If that fails, returns an empty text, so that the user must sign in again.
static QString Decrypt(QString Deployment::Passphrases::* passphrase, const QString& encryptedText) {
    try {
        return Crypto::DecryptAesString(Deployment::Current().passphrases.*passphrase, encryptedText);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::DecryptionFailed, std::current_exception());
        return {};
    }
}

void Credentials::PersistData(BinaryWriter& to) const {
    to.WriteString(Encrypt(&Deployment::Passphrases::UserName, UserName));
    to.WriteString(Encrypt(&Deployment::Passphrases::Password, ForgetPassword() ? QString() : Password));
    to.WriteInt32(Flags);
}

void Credentials::UnpersistData(BinaryReader& from) {
    UserName = Decrypt(&Deployment::Passphrases::UserName, from.ReadString());
    Password = Decrypt(&Deployment::Passphrases::Password, from.ReadString());
    if (from.MinorVersion() >= 5)
        Flags = from.ReadInt32();
}

void LoginData::PersistData(BinaryWriter& to) const {
    to.WriteString(ForgetHandle() ? QString() : RefreshToken);
    to.WriteString(ForgetHandle() || Handle.isEmpty() ? QString() : Encrypt(&Deployment::Passphrases::Handle, Handle));
    to.WriteNullableDateTime(ChangedOn);
    to.WriteNullableDateTime(ReservedDate);
    to.WriteString(UserName);
    to.WriteInt32(Flags);
}

void LoginData::UnpersistData(BinaryReader& from) {
    RefreshToken = from.ReadString();
    Handle = Decrypt(&Deployment::Passphrases::Handle, from.ReadString());
    ChangedOn = from.ReadNullableDateTime();
    ReservedDate = from.ReadNullableDateTime();
    UserName = from.ReadString();
    Flags = from.ReadInt32();
}

} // namespace Velmora

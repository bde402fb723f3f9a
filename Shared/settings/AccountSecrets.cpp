#include "settings/AccountSecrets.h"

#include "runtime/AppEvent.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "store/RootFiles.h"

#include <QDirIterator>

#include <map>

namespace Velmora {

namespace {

constexpr Credentials AdminFields::* CredentialFields[] = {&AdminFields::ReservedCredentials, &AdminFields::TRU,
                                                           &AdminFields::LUMBRE, &AdminFields::QUARRIN};

bool IsSignedIn(const LoginData& login) {
    return !login.Handle.isEmpty() || !login.RefreshToken.isEmpty();
}

bool HasSecrets(const AdminFields& account) {
    return IsSignedIn(account.LoginData)
           || std::ranges::any_of(CredentialFields, [&](auto site) { return !(account.*site).Password.isEmpty(); });
}

void RemoveSecrets(AdminFields& account) {
    account.LoginData.Handle.clear();
    account.LoginData.RefreshToken.clear();
    for (const auto site : CredentialFields)
        (account.*site).Password.clear();
}

AdminFields ReadRecord(const QString& path) {
    return ReadRecordFile<AdminFields>(ReadWholeFile(path), Admin::Format);
}

/// Searches a folder and its subfolders for copies of the account's record that contain passwords or sign-ins. Returns
/// them by their paths.
std::map<QString, AdminFields> FindRecordsWithSecrets(const QString& folder) {
    std::map<QString, AdminFields> found;
    for (QDirIterator files(folder, {"Admin*"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
        try {
            const QString path = files.next();
            if (const AdminFields record = ReadRecord(path); HasSecrets(record))
                found.emplace(path, record);
        } catch (const std::exception&) {
            // Skip a damaged record: the program can't remove secrets from a record that it can't read.
        }
    return found;
}

/// Removes the secrets from these records. If a record can't be written, continues with the others.
void RemoveSecretsFromRecords(const std::map<QString, AdminFields>& records) {
    for (auto [path, record] : records)
        try {
            RemoveSecrets(record);
            WriteFileAtomically(path, EncodeRecordFile(record, Admin::Format));
        } catch (const std::exception&) {
            VL::ReportAppEvent(AppEvent::FileNotWritten, std::current_exception(), path);
        }
}

void WriteFile(const QString& path, const AdminFields& account) {
    AdminFields stored;
    stored.AccountID = account.AccountID;
    stored.Session.StartedOn = {};
    stored.LoginData = account.LoginData;
    for (const auto site : CredentialFields)
        stored.*site = account.*site;
    const QByteArray bytes = EncodeRecordFile(stored, Admin::Format);
    if (QFile::exists(path) && ReadWholeFile(path) == bytes)
        return;
    constexpr auto Private = QFile::ReadOwner | QFile::WriteOwner;
    const QString folder = QFileInfo(path).path();
    Util::CreateDirIfNotExists(folder);
    // Ignore a failure, because some file systems don't support permissions.
    QFile::setPermissions(folder, Private | QFile::ExeOwner);
    WriteFileAtomically(path, bytes);
    QFile::setPermissions(path, Private);
    FlushFolderToDisk(folder);
}

} // namespace

void AccountSecrets::MoveToFileAndEraseElsewhere(const QString& path, AdminFields& account, const QString& dbsFolder,
                                                 const QString& backupsFolder, bool areBackupsDue) {
    // Clean the backups once in each run (`areBackupsDue`), because an earlier run may have failed to do so. Also clean
    // them if a record in `dbsFolder` contains secrets, because backups are copies of such records.
    const auto records = FindRecordsWithSecrets(dbsFolder);
    if (areBackupsDue || !records.empty())
        RemoveSecretsFromRecords(FindRecordsWithSecrets(backupsFolder));
    WriteFile(path, account);
    RemoveSecretsFromRecords(records);
    RemoveSecrets(account);
}

AdminFields AccountSecrets::ReadFile(const QString& path) {
    try {
        if (QFile::exists(path))
            return ReadRecord(path);
    } catch (const std::exception&) {
        // Don't report FileUnreadable, because that event also tells the user that the catalogue is damaged.
        VL::ReportAppEvent(AppEvent::DecryptionFailed, std::current_exception(), path);
    }
    return {};
}

void AccountSecrets::FillInMissingSecrets(AdminFields& account, const AdminFields& stored) {
    for (const auto site : CredentialFields)
        if (Credentials& user = account.*site; user.Password.isEmpty() && user.UserName == (stored.*site).UserName)
            user.Password = (stored.*site).Password;
    LoginData& login = account.LoginData;
    if (!IsSignedIn(login) && login.UserName == stored.LoginData.UserName) {
        login.Handle = stored.LoginData.Handle;
        login.RefreshToken = stored.LoginData.RefreshToken;
    }
}

} // namespace Velmora

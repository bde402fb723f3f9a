#pragma once

#include <QString>

namespace Velmora {

struct AdminFields;

/// Keeps the passwords and sign-ins of an account out of the data folder, which people copy and share between
/// computers. Each computer has a file of its own for them. Any thread may call these functions.
namespace AccountSecrets {

/// Stores the account's secrets in this file, and removes them from the account and from all records in the two
/// folders. Throws Exception if it can't write the file. The account and the records in the first folder are unchanged
/// then. To save time, it reads the backups only if they are due or the first folder has secrets.
void MoveToFile(const QString& path, AdminFields& account, const QString& dbsFolder, const QString& backupsFolder,
                bool areBackupsDue);

/// Returns an account that has only the secrets of this file. There are none if the file can't be read, which is
/// reported.
AdminFields ReadFile(const QString& path);

/// Gives the account the stored secrets that it lacks, but none of another user.
void Restore(AdminFields& account, const AdminFields& stored);

} // namespace AccountSecrets

} // namespace Velmora

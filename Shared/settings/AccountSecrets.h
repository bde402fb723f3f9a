#pragma once

#include <QString>

namespace Velmora {

struct AdminFields;

/// Keeps the passwords and sign-ins of an account out of the data folder, which people copy and share between
/// computers. Each computer stores them in a file outside that folder. Any thread may call these functions.
namespace AccountSecrets {

/// Stores the account's passwords and sign-ins in the file `path`, and removes them from `account` and from all copies
/// of the account's record in `dbsFolder`. If the file can't be written, throws Exception and leaves `account` and
/// `dbsFolder` unchanged.
///
/// Also removes them from the backups if `areBackupsDue` is true, or if `dbsFolder` contained any. Otherwise, skips the
/// backups to save time.
void MoveToFileAndEraseElsewhere(const QString& path, AdminFields& account, const QString& dbsFolder,
                                 const QString& backupsFolder, bool areBackupsDue);

/// Returns an account that contains only the passwords and sign-ins of this file. If the file can't be read, reports
/// this to our backend and returns an account without any.
AdminFields ReadFile(const QString& path);

/// Copies the stored passwords and sign-ins to the account where it has none, but only if they belong to the same user.
void FillInMissingSecrets(AdminFields& account, const AdminFields& stored);

} // namespace AccountSecrets

} // namespace Velmora

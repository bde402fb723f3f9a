#include "media/Img.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"

#include <QDir>
#include <QDirIterator>
#include <QStorageInfo>
#include <QStringBuilder>
#include <QThread>

namespace Velmora {

namespace {

const QString OlderLayoutDirName = QStringLiteral("Account");

/// Deletes a folder, and those files in its parent folder that match the pattern. Returns the paths of some files that
/// couldn't be deleted.
QStringList DeleteFolderAndMatchingFiles(const QString& folder, QDir parent, const QString& pattern) {
    constexpr qsizetype MaxReportedFiles = 3;
    QStringList remaining;
    if (!QDir(folder).removeRecursively()) {
        QDirIterator files(folder, QDir::Files | QDir::Hidden | QDir::System, QDirIterator::Subdirectories);
        while (files.hasNext() && remaining.size() < MaxReportedFiles)
            remaining << files.next();
    }
    for (const QString& name : parent.entryList({pattern}, QDir::Files | QDir::Hidden))
        if (!parent.remove(name))
            remaining << parent.filePath(name);
    return remaining;
}

} // namespace

void Env::Init(const QString& accountDirName) {
    Current().AccountDirName = accountDirName;
    try {
        CreateDataFoldersIfNotExists();
    } catch (const Exception&) {
        // The account may be on a drive that isn't connected. This exception lets the user open another account.
        throw AccountUnreadable(rsc(Phrase::StoredDataCannotBeRead) % QStringLiteral("\n\n") % rsc(Phrase::DataFolder)
                                % Literals::LabelSeparator % DataPathAccount());
    }
    Current().Initialized = true;
}

void Env::CreateDataFoldersIfNotExists() {
    Util::CreateDirIfNotExists(DataPath());
    // Let no other user of the computer read the data, because they include personal data of models and royalties.
    // Ignore a failure: some file systems have no permissions, and the program must run there, too.
    QFile::setPermissions(DataPath(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    for (const QString& path : {DataPathUpdates(), DataPathRuntime(), DataPathAccountDbs(), DataPathAccountBackups()})
        Util::CreateDirIfNotExists(path);
    for (const auto& [size, name] : EnumMembers<ImgSize>)
        Util::CreateDirIfNotExists(DataPathAccountAssets() + '/' + name.toString());
}

QStringList Env::ListAccountDirNames() {
    QStringList names =
        QDir(DataPath()).entryList({"Account*"}, QDir::Dirs | QDir::NoDotAndDotDot | QDir::CaseSensitive);
    names.removeAll(OlderLayoutDirName);
    return names;
}

QString Env::FindNextFreeAccountDirName() {
    for (int i = 4;; ++i)
        if (const QString name = "Account" + QString::number(i); !QFile::exists(DataPath() + '/' + name))
            return name;
}

void Env::CreateAccountDir(const QString& name) {
    Util::CreateDirIfNotExists(DataPath() + '/' + name);
}

Task<QStringList> Env::DeleteDataPathRecursive(bool olderLayout) {
    const QString folder = olderLayout ? DataPath() + '/' + OlderLayoutDirName : DataPathAccount();
    const QString pattern = olderLayout ? "*.v2" : "*.tmp";
    return OnPool([=, parent = QDir(DataPath())] { return DeleteFolderAndMatchingFiles(folder, parent, pattern); });
}

int Env::OptimalParallelCount() {
    return std::max(2, QThread::idealThreadCount() / 2);
}

qint64 Env::AvailableDiskSpace() {
    return QStorageInfo(DataPathAccountDbs()).bytesAvailable();
}

} // namespace Velmora

#include "store/Backup.h"

#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/VL.h"

#include <QDir>
#include <QScopeGuard>

namespace Velmora {

namespace {

constexpr int MaxOlderBackups = 7;
constexpr qint64 MinuteMs = 60'000;
const QString NamePattern = QStringLiteral("yyyy-MM-dd HH.mm.ss");
const QString UnfinishedSuffix = QStringLiteral(".unfinished");

QString FormatFolderName(const DateTime& date) {
    return QLocale::c().toString(date.ToQDateTime(), NamePattern);
}

/// Returns a number that changes whenever a file is written, added or removed. It is 0 if there are no files.
quint64 HashFileTimes(const QDir& dbs) {
    quint64 hash = 0;
    for (const QFileInfo& file : dbs.entryInfoList(QDir::Files))
        hash += quint64(file.lastModified().toMSecsSinceEpoch());
    return hash;
}

void CopyDatabases(const QDir& dbs, QDir backups, const QString& name) {
    if (backups.exists(name))
        return;
    const QString folder = name + UnfinishedSuffix;
    // If copying fails, delete the incomplete backup. On a full disk, it would take the space that the next save needs.
    const auto discard = qScopeGuard([&] { QDir(backups.filePath(folder)).removeRecursively(); });
    if (!backups.mkpath(folder))
        throw Exception("Cannot create " + backups.filePath(folder));
    for (const QFileInfo& file : dbs.entryInfoList({"*.db"}, QDir::Files)) {
        QFile source(file.filePath());
        if (!source.copy(backups.filePath(folder + '/' + file.fileName())))
            throw Exception(file.fileName() + ": " + source.errorString());
    }
    if (!backups.rename(folder, name))
        throw Exception("Cannot rename " + backups.filePath(folder));
}

std::vector<DateTime> FindBackupDates(const QDir& backups) {
    std::vector<DateTime> dates;
    for (const QString& name : backups.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QDateTime date = QLocale::c().toDateTime(name, NamePattern);
        if (date.isValid())
            dates.push_back(DateTime::FromQDateTime(date));
        else
            VL::ReportAppEvent(AppEvent::UnknownBackupFolder, nullptr, "Not a backup: " + name);
    }
    std::ranges::sort(dates);
    return dates;
}

void DeleteBackup(const QDir& backups, const QString& name) {
    if (!QDir(backups.filePath(name)).removeRecursively())
        throw Exception("Cannot delete " + backups.filePath(name));
}

void MakeBackup(const QDir& dbs, const QDir& backups, const DateTime& now) {
    // Delete incomplete backups of earlier runs. They remain if the program is killed while it copies.
    for (const QString& name : backups.entryList({'*' + UnfinishedSuffix}, QDir::Dirs))
        DeleteBackup(backups, name);
    std::vector<DateTime> olderDates = FindBackupDates(backups);
    CopyDatabases(dbs, backups, FormatFolderName(now));
    while (olderDates.size() > MaxOlderBackups) {
        const auto pruned = olderDates.begin() + Backup::FindPruneCandidate(now, olderDates);
        DeleteBackup(backups, FormatFolderName(*pruned));
        olderDates.erase(pruned);
    }
}

} // namespace

Backup::Backup() : nextCheckAt_(Clock::Current().MonotonicMs() + MinuteMs) {}

Task<> Backup::BackupIfNeeded() {
    const qint64 now = Clock::Current().MonotonicMs();
    if (now < nextCheckAt_)
        co_return;
    std::exception_ptr failure;
    try {
        const QDir dbs(Env::DataPathAccountDbs());
        const QDir backups(Env::DataPathAccountBackups());
        const quint64 hash = co_await OnPool([=, last = lastFilesHash_, date = DateTime::Now()] {
            const quint64 current = HashFileTimes(dbs);
            // If there are no files, their drive is disconnected. Don't create a backup folder then.
            if (current == 0)
                return last;
            if (current != last)
                MakeBackup(dbs, backups, date);
            return current;
        });
        if (hash == lastFilesHash_)
            co_return;
        lastFilesHash_ = hash;
        // If nothing was saved for several hours, skip the backups of these hours.
        while (nextCheckAt_ <= now)
            nextCheckAt_ += 60 * MinuteMs;
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure)
        co_return;
    VL::ReportAppEvent(AppEvent::BackupFailed, failure);
    // This function is called before each save, and that may be every second. Wait a minute, so that a full disk isn't
    // kept busy by copies that fail.
    nextCheckAt_ = now + MinuteMs;
}

int Backup::FindPruneCandidate(const DateTime& now, const std::vector<DateTime>& dates) {
    int found = 0;
    double smallest = std::numeric_limits<double>::infinity();
    for (int i = 1; i + 1 < int(dates.size()); ++i) {
        const qint64 before = dates[i - 1].Ticks();
        const double gap = double(dates[i + 1].Ticks() - before) / double(now.Ticks() - before);
        if (gap < smallest) {
            smallest = gap;
            found = i;
        }
    }
    return found;
}

} // namespace Velmora

/*
 * Builds a text listing of the account's database and backup folders, and sends it as a single app
 * event. AppendListing adds one folder's files and subfolders to a shared string, and calls itself
 * for the subfolders if asked to.
 */
#include "store/DbsFolderReport.h"

#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/VL.h"

#include <QDir>

namespace Velmora {

namespace {

// Returns an empty text for an invalid time, such as the creation time on file systems that don't
// record it.
QString FormatTime(const QDateTime& time) {
    return time.toString(Qt::ISODateWithMs);
}

void AppendListing(QString& to, const QString& path, bool recurse) {
    const QDir folder(path);
    to += QStringLiteral("Folder %1:\n").arg(folder.dirName());
    if (!folder.exists()) {
        to += "It does not exist.\n";
        return;
    }
    const auto files = folder.entryInfoList(QDir::Files | QDir::Hidden | QDir::System);
    // Symbolic links are left out, so the recursion can't run in circles through them.
    const auto folders = folder.entryInfoList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    to += QStringLiteral("Files: %1, folders: %2\n").arg(files.size()).arg(folders.size());
    for (const QFileInfo& file : files)
        to += QStringLiteral("%1, %2 bytes, created %3, written %4, read %5, read-only: %6, mode %7\n")
                  .arg(file.fileName())
                  .arg(file.size())
                  .arg(FormatTime(file.birthTime()), FormatTime(file.lastModified()), FormatTime(file.lastRead()))
                  .arg(!file.isWritable())
                  .arg(int(file.permissions()), 0, 16);
    for (const QFileInfo& inner : folders) {
        to += QStringLiteral("%1, created %2, written %3\n")
                  .arg(inner.fileName(), FormatTime(inner.birthTime()), FormatTime(inner.lastModified()));
        if (recurse)
            AppendListing(to, inner.filePath(), true);
    }
}

} // namespace

void ReportDbsFolderContents() {
    // The flag is set before the listing is built, so a later call does nothing even if this one
    // fails.
    if (std::exchange(Env::Current().DbsFolderReported, true))
        return;
    QString listing;
    AppendListing(listing, Env::DataPathAccountDbs(), false);
    // Each backup is a folder of its own, so its files only appear with recursion.
    AppendListing(listing, Env::DataPathAccountBackups(), true);
    VL::ReportAppEvent(AppEvent::DbsFolderContents, nullptr, listing);
}

} // namespace Velmora

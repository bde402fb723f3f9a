#include "operations/FileSizesAndTimes.h"

#include <QFileInfo>

#include <algorithm>

namespace Velmora {

Task<FileSizesAndTimes> FileSizesAndTimes::ReadAsync(QStringList paths) {
    return OnPool([paths = std::move(paths)] {
        FileSizesAndTimes files;
        for (const QString& path : paths) {
            const QFileInfo file(path);
            files.states_.insert(path, {file.size(), file.lastModified()});
        }
        return files;
    });
}

bool FileSizesAndTimes::HasChanged(const QString& path, const State& before) {
    // Some file systems round the time of a file to two seconds, and may do so only later. So the time can change
    // although the file stays the same.
    constexpr qint64 MaxRoundingMs = 2'000;
    const QFileInfo now(path);
    return now.exists()
           && (now.size() != before.size || std::abs(before.modifiedAt.msecsTo(now.lastModified())) > MaxRoundingMs);
}

Task<bool> FileSizesAndTimes::HaveChangedAsync(const FileGroup& group) const {
    return OnPool([states = states_, paths = QStringList{group.MainPath, group.RasterPath}] {
        return std::ranges::any_of(paths, [&](const QString& path) {
            const auto before = states.constFind(path);
            return before != states.cend() && HasChanged(path, *before);
        });
    });
}

} // namespace Velmora

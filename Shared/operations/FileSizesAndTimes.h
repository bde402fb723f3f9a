#pragma once

#include "base/Task.h"
#include "operations/FileGroup.h"

#include <QDateTime>
#include <QHash>

namespace Velmora {

/// The sizes and times that files had when the user chose them. They show whether the program has read the same files.
/// If the user has put another memory card in meanwhile, other photos may have these names, because cameras use the
/// same names on each card. Another program may also still have been writing a file.
class FileSizesAndTimes {
public:
    /// Reads the sizes and times on the pool. Call this as soon as the user has chosen the files.
    static Task<FileSizesAndTimes> ReadAsync(QStringList paths);

    /// True if a file of the group now has another size or time. A file that is missing now doesn't count, and neither
    /// does one that the user hasn't chosen.
    Task<bool> HaveChangedAsync(const FileGroup& group) const;

private:
    struct State {
        qint64 size;
        QDateTime modifiedAt;
    };

    static bool HasChanged(const QString& path, const State& before);

    QHash<QString, State> states_;
};

} // namespace Velmora

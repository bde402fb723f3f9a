#pragma once

#include "base/Task.h"
#include "operations/FileGroup.h"

#include <QDateTime>
#include <QHash>

namespace Velmora {

/// Remembers the sizes and times of the files that the user has chosen, until the program has read these files. They
/// change if the user puts in another memory card meanwhile, because cameras use the same file names on each card. They
/// also change if another program is still writing a file.
class ChosenFiles {
public:
    /// Reads the sizes and times on the pool. Call this as soon as the user has chosen the files.
    static Task<ChosenFiles> RememberAsync(QStringList paths);

    /// True if a file of the group has another size or time than before. A file that is missing now doesn't count, and
    /// neither does one that the user hasn't chosen.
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

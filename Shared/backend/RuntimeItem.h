#pragma once

#include <QString>

namespace Velmora {

enum class RuntimeExe { FFMpeg = 0, FFProbe = 1 };

/// A file that the program downloads while it runs, and of which it keeps the newest version.
struct RuntimeItem {
    enum class Kind { Tool, TermData, Phrases };

    Kind kind;
    /// Its name in the blob store.
    QString key;
    /// Its file name without version and extension.
    QString name;
    /// The version in use. 0: there is none.
    int activeVersion = 0;
    /// Whether the update that runs, if any, has yet to get to it.
    bool isUpdatePending = false;

    bool IsActive() const { return activeVersion > 0; }

    /// Whether this account and these settings have a use for it.
    bool IsWanted() const;

    /// The blob store has tools for each platform.
    QString FullKey() const;
    QString Blobname(int version) const;

    QString FullFilename(int version) const;
    QString FullPath(int version) const;

    /// When there is none, that of a file that doesn't exist.
    QString FullActivePath() const { return FullPath(activeVersion); }
};

} // namespace Velmora

#pragma once

#include <QString>

namespace Velmora {

enum class RuntimeExe { FFMpeg = 0, FFProbe = 1 };

/// A file that isn't installed with the program but downloaded later: a video tool, a vocabulary or the texts of an
/// interface language.
struct RuntimeItem {
    enum class Kind { Tool, TermData, Phrases };

    Kind kind;
    /// The key of the file in the index of our file store (see AZU::RuntimeItems). The keys of video tools also need a
    /// suffix, which FullKey adds.
    QString key;
    /// The name of the local file, without version and extension.
    QString name;
    /// The installed version, or 0 if the file isn't installed.
    int activeVersion = 0;
    /// True while RuntimeItems::DownloadMissingItemsAsync is running and hasn't finished with this file yet. Has no
    /// meaning at any other time.
    bool isUpdatePending = false;

    bool IsActive() const { return activeVersion > 0; }

    /// True if the user needs this file: a video tool if the account may upload videos, and any other file if its
    /// language is English or one that the user has chosen.
    bool IsWanted() const;

    /// Returns the file's complete key in the index of our file store. For a video tool, it includes the platform.
    QString FullKey() const;
    QString Blobname(int version) const;

    QString FullFilename(int version) const;
    QString FullPath(int version) const;

    /// Returns the path of the installed version. If there is none, no file exists at this path.
    QString FullActivePath() const { return FullPath(activeVersion); }
};

} // namespace Velmora

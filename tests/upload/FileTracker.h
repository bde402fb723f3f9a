#pragma once

#include "upload/EditTracker.h"
#include "upload/SimulatedMedia.h"

#include <optional>
#include <vector>

namespace Velmora {

/// Returns the content of a file, or nothing if the file doesn't exist.
QByteArray ReadFileIfExists(const QString& path);

/// Writes a file, and sets the time of its last change.
void WriteFileAt(const QDateTime& time, const QString& path, const QByteArray& content);

/// What is at the path of a file now, compared with the version that the agency must get.
enum class FileState { SameVersion, OtherVersion, OtherPhotoOrClip, Missing };

/// Tracks one file of a simulated asset: which version the agency must get, what the user has done with the file since,
/// and whether the user knows that the agency gets an old version.
///
/// The labels of SimulatedMedia tell versions apart. Files with the same label differ only in their metadata, so they
/// count as the same version.
class FileTracker {
public:
    struct Version {
        QByteArray content;
        QDateTime modifiedAt;

        QString Label() const { return SimulatedMedia::GetPictureLabel(content); }
    };

    FileTracker() = default;

    explicit FileTracker(SimulatedMedia::Format format) : format_(format) {}

    /// Notes that the user has added this file, or has chosen it with "Replace File". From now on, the agency must get
    /// this version. The file needn't exist any more.
    void Choose(const QString& path, const Version& version);

    /// Notes that the user has chosen the version that is at the path now.
    void ChooseFileAtPath() { Choose(path_, lastSaved_); }

    /// False for the second file of an asset that has only one.
    bool Exists() const { return !path_.isEmpty(); }

    /// Where the user keeps the file.
    const QString& Path() const { return path_; }

    SimulatedMedia::Format Format() const { return format_; }

    /// The version that the agency must get.
    const Version& Chosen() const { return chosen_; }

    /// The label of the version that the agency must get.
    QString Label() const { return chosen_.Label(); }

    /// The label of the file that is at the path now. Empty if there is none.
    QString CurrentLabel() const { return SimulatedMedia::GetPictureLabel(ReadFileIfExists(path_)); }

    FileState GetState() const;

    /// Saves another version, or the same one with other metadata, in place of the file.
    void Save(const Version& version);

    /// Puts another memory card in, which has another photo or clip with the same name.
    void InsertOtherMemoryCard(const Version& version);

    /// Puts the right drive or memory card in again, with the version that was there last.
    void ConnectDriveAgain();

    /// Removes the file, for example with its drive. Returns false if it wasn't there.
    bool Remove();

    /// Returns the versions that the user can restore, because they aren't at the path now.
    std::vector<Version> ListVersionsToRestore() const;

    /// Notes what the Upload page says about this file now. If it doesn't name the file, this is SameVersion.
    void SetStateOnUploadPage(FileState state);

    /// Returns what is wrong if the Upload page names the file, but says something else about it than is true.
    std::optional<Violation> FindWrongStateOnUploadPage() const;

    /// Notes that the user has started an upload. If the Upload page names another version of the file, the user agrees
    /// that this run submits the old one.
    void OnUploadStarted();

    /// True if the user has another version, and hasn't agreed that this run submits the old one. While the drive or
    /// the memory card is away, the program can't read the file. Then only a version counts that the Upload page has
    /// named before.
    bool IsNewVersionUnknownToUser() const;

    /// True if the program had a reason to refuse the file at any time since the user started the upload.
    bool WasChangedDuringRun() const { return wasChangedDuringRun_; }

    /// True if the program had a copy of this version at the last check.
    bool hasCopy = false;

private:
    void RememberVersion(const Version& version);

    SimulatedMedia::Format format_{};
    QString path_;
    Version chosen_;
    /// All versions that the user has saved so far, each with its first metadata.
    std::vector<Version> versions_;
    /// What was at the path before the user removed the drive or put another memory card in.
    Version lastSaved_;
    /// What the Upload page says about the file now.
    FileState stateOnUploadPage_ = FileState::SameVersion;
    /// The label of the other version that the user had when the Upload page last said that the file had changed. Empty
    /// if the old version was at the path since.
    QString namedVersion_;
    /// The label of the version that the user knew of when starting this run. Empty if there was none.
    QString versionKnownInRun_;
    bool wasChangedDuringRun_ = false;
};

} // namespace Velmora

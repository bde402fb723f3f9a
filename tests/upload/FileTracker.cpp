/*
 * Models one file of the user at a path on disk, the versions it has had, and what the Upload page
 * says about it. Some methods change the file as a user would, by saving, swapping the memory card
 * or removing it. The real state is always worked out afresh from the label of what is at the
 * path, and is then compared with the state last set for the page.
 */
#include "upload/FileTracker.h"

#include "StandIn/ServiceTools.h"
#include "support/SampleUploads.h"

#include <QFile>

namespace Velmora {

// A file that can't be opened gives the same empty array as an empty file.
QByteArray ReadFileIfExists(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

void WriteFileAt(const QDateTime& time, const QString& path, const QByteArray& content) {
    SampleUploads::WriteFile(path, content);
    QFile file(path);
    // ReadWrite keeps the content, whereas WriteOnly alone would truncate it. The time comes last,
    // since writing would change it again.
    if (!file.open(QFile::ReadWrite) || !file.setFileTime(time, QFile::FileModificationTime))
        throw Exception("Time not set: " + path);
}

// Versions from earlier choices stay in the list, so they still count as other versions of this
// file.
void FileTracker::Choose(const QString& path, const Version& version) {
    path_ = path;
    chosen_ = lastSaved_ = version;
    RememberVersion(version);
    SetStateOnUploadPage(FileState::SameVersion);
    namedVersion_.clear();
    versionKnownInRun_.clear();
    hasCopy = false;
}

// With A and B remembered and A chosen, B at the path gives OtherVersion, and an unknown C gives
// OtherPhotoOrClip.
FileState FileTracker::GetState() const {
    const QString label = CurrentLabel();
    if (label.isEmpty())
        return FileState::Missing;
    if (label == Label())
        return FileState::SameVersion;
    return std::ranges::count(versions_, label, &Version::Label) ? FileState::OtherVersion
                                                                 : FileState::OtherPhotoOrClip;
}

// The chosen version stays as it is, so saving a different one makes the state OtherVersion.
// lastSaved_ must be set first, because ConnectDriveAgain() writes it to the path.
void FileTracker::Save(const Version& version) {
    lastSaved_ = version;
    RememberVersion(version);
    ConnectDriveAgain();
}

void FileTracker::RememberVersion(const Version& version) {
    if (std::ranges::count(versions_, version.Label(), &Version::Label) == 0)
        versions_.push_back(version);
}

// The version is not remembered, and lastSaved_ is kept so that ConnectDriveAgain() can bring it
// back.
void FileTracker::InsertOtherMemoryCard(const Version& version) {
    WriteFileAt(version.modifiedAt, path_, version.content);
    wasChangedDuringRun_ = true;
}

void FileTracker::ConnectDriveAgain() {
    WriteFileAt(lastSaved_.modifiedAt, path_, lastSaved_.content);
    if (GetState() == FileState::SameVersion)
        namedVersion_.clear();
    else
        wasChangedDuringRun_ = true;
}

bool FileTracker::Remove() {
    const bool wasThere = QFile::remove(path_);
    // Removing a missing file changes nothing, and an earlier change in the run stays noted.
    wasChangedDuringRun_ |= wasThere;
    return wasThere;
}

std::vector<FileTracker::Version> FileTracker::ListVersionsToRestore() const {
    const QString current = CurrentLabel();
    std::vector<Version> others;
    std::ranges::copy_if(versions_, std::back_inserter(others),
                         [&](const Version& version) { return version.Label() != current; });
    return others;
}

void FileTracker::SetStateOnUploadPage(FileState state) {
    stateOnUploadPage_ = state;
    // If the two labels are the same, the user has just chosen the new version with "Replace File". The page names the
    // old change until it has checked the file again.
    if (state == FileState::OtherVersion && lastSaved_.Label() != Label())
        namedVersion_ = lastSaved_.Label();
}

std::optional<Violation> FileTracker::FindWrongStateOnUploadPage() const {
    if (stateOnUploadPage_ == FileState::SameVersion || stateOnUploadPage_ == GetState())
        return {};
    // The page may name a change that it has seen before the user removed the drive or the memory card. It may only not
    // do so while the version that the agency must get is at the path.
    if (stateOnUploadPage_ == FileState::OtherVersion && GetState() != FileState::SameVersion)
        return {};
    // The order must match the values of FileState, which serve as indexes.
    static const QStringList descriptions{"is the same, or has only other metadata", "has changed",
                                          "is another photo or clip", "is missing"};
    return Violation{"the Upload page says that a file " + descriptions[int(stateOnUploadPage_)] + ", but it "
                         + descriptions[int(GetState())],
                     Label()};
}

void FileTracker::OnUploadStarted() {
    // An empty string means that the user knew of no change when the upload started.
    versionKnownInRun_ = stateOnUploadPage_ == FileState::SameVersion ? QString() : namedVersion_;
    wasChangedDuringRun_ = GetState() != FileState::SameVersion;
}

// If the page named B before the start, B gives false, but a C saved during the run gives true.
// When the file is missing, the version last named on the page counts instead.
bool FileTracker::IsNewVersionUnknownToUser() const {
    const QString version = GetState() == FileState::OtherVersion ? CurrentLabel() : namedVersion_;
    return !version.isEmpty() && version != versionKnownInRun_;
}

} // namespace Velmora

#pragma once

#include "backend/APIExceptions.h"
#include "portal/KRT_Contribution.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

/// Thrown when the portal already has a submission of the asset that the catalogue doesn't know of. Somebody may have
/// submitted the asset on the web site, or the answer to an earlier attempt was lost.
class SubmittedAlready : public APIFatalException {
public:
    explicit SubmittedAlready(KRT_Contribution contribution)
        : APIFatalException(Env::rsc(Phrase::AlreadySubmitted)), contribution_(std::move(contribution)) {}

    /// The submitted contribution, as the portal returned it.
    const KRT_Contribution& Contribution() const { return contribution_; }

private:
    KRT_Contribution contribution_;
};

/// Thrown when a file of an asset is missing or can't be read. Messages usually name the asset by its main file. If
/// this concerns another file, such as a release or the JPEG file of an illustration, the message begins with its name.
class AssetFileFailure : public APIFatalException {
public:
    explicit AssetFileFailure(Phrase reason = Phrase::UploadFileNotReadable, const QString& otherFileName = {})
        : APIFatalException(otherFileName.isEmpty() ? Env::rsc(reason)
                                                    : otherFileName % Literals::LabelSeparator % Env::rsc(reason)),
          reason_(reason),
          otherFileName_(otherFileName) {}

    Phrase Reason() const { return reason_; }

    /// Returns the name of the file, if it isn't the main file of an asset. Otherwise, returns an empty text.
    const QString& OtherFileName() const { return otherFileName_; }

private:
    Phrase reason_;
    QString otherFileName_;
};

/// Thrown when the portal can't read the uploaded file, or when the file on the disk is no longer the one that the user
/// added. The program doesn't retry by itself: the user has to choose "Replace File", put the original file back, or
/// upload the asset again.
class UnusableFile : public AssetFileFailure {
public:
    explicit UnusableFile(Phrase reason = Phrase::PortalCannotUseUploadedFile, const QString& rasterName = {})
        : AssetFileFailure(reason, rasterName) {}
};

/// Thrown when an asset isn't submitted because the user has changed its file, for example by retouching a photo, and
/// doesn't know yet that the program would send the old picture. The portal may have the only copy of the file that was
/// added, so it stays there.
class NoConsentToOldPicture : public APIFatalException {
public:
    explicit NoConsentToOldPicture(const QString& name)
        : APIFatalException(Env::rsc(Phrase::ChangedFileNotSubmitted, name)) {}
};

/// Thrown when an asset can't be submitted because the portal hasn't confirmed its files. The portal may never confirm
/// them, so the files have to be sent again.
class FilesNotConfirmed : public Exception {
public:
    using Exception::Exception;
};

/// Thrown when the portal has not accepted all fields and keywords of an asset. The message contains the portal's
/// reason, if it gave one.
class MetadataRefused : public Exception {
public:
    MetadataRefused(const QString& reason, KRT_Contribution answer) : Exception(reason), answer_(std::move(answer)) {}

    /// The contribution after the refusal, as the portal returned it.
    const KRT_Contribution& Answer() const { return answer_; }

private:
    KRT_Contribution answer_;
};

} // namespace Velmora

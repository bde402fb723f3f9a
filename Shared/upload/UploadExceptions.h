#pragma once

#include "backend/APIExceptions.h"
#include "portal/KRT_Contribution.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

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

/// Thrown when the portal can't read the uploaded file, or when the file on the disk is no longer the one that the user
/// added. The program doesn't retry by itself: the user has to choose "Replace File", put the original file back, or
/// upload the asset again.
class UnusableFile : public APIFatalException {
public:
    explicit UnusableFile(const QString& reason = Env::rsc(Phrase::PortalCannotUseUploadedFile))
        : APIFatalException(reason) {}
};

/// Thrown when an asset isn't submitted because there is a newer version of its file, such as a retouched photo, and
/// the user doesn't know yet that the program would send the old one. The portal may have the only copy of the old
/// version, so it stays there.
class NewerVersionFound : public APIFatalException {
public:
    explicit NewerVersionFound(const QString& name)
        : APIFatalException(Env::rsc(Phrase::NewerVersionNotSubmitted, name)) {}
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

#pragma once

#include "backend/APIExceptions.h"
#include "portal/KRT_Contribution.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

namespace Velmora {

/// Nothing is left to be done for this submission.
class SubmittedAlready : public APIFatalException {
public:
    explicit SubmittedAlready(KRT_Contribution contribution)
        : APIFatalException(Env::rsc(Phrase::AlreadySubmitted)), contribution_(std::move(contribution)) {}

    const KRT_Contribution& Contribution() const { return contribution_; }

private:
    KRT_Contribution contribution_;
};

/// The portal has the file and can't read it, or it isn't the one that was added. Only "Replace File" helps.
class UnusableFile : public APIFatalException {
public:
    explicit UnusableFile(const QString& reason = Env::rsc(Phrase::PortalCannotUseUploadedFile))
        : APIFatalException(reason) {}
};

/// The portal doesn't say that it has the files, and may never do so.
class FilesNotConfirmed : public Exception {
public:
    using Exception::Exception;
};

/// The portal has not taken all that an asset has. The message says why, in the portal's words if it has some.
class MetadataRefused : public Exception {
public:
    MetadataRefused(const QString& reason, KRT_Contribution answer) : Exception(reason), answer_(std::move(answer)) {}

    /// The contribution as it is now.
    const KRT_Contribution& Answer() const { return answer_; }

private:
    KRT_Contribution answer_;
};

} // namespace Velmora

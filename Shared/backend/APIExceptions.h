#pragma once

#include "base/Exception.h"

#include <optional>

namespace Velmora {

/// The service did not answer in time.
class APITimeoutException : public Exception {
public:
    APITimeoutException();
};

/// The exchange with a service failed, or the service refused.
class APIHttpException : public Exception {
public:
    /// Without a status when no answer came. The text is the service's own.
    APIHttpException(std::optional<int> status, const QString& text);

    std::optional<int> Status() const { return status_; }

    const QString& Text() const { return text_; }

    /// Without the 0 that stands for no status.
    QString UserMessage() const override { return status_ ? Message() : text_; }

    bool WorthRetrying() const;

private:
    std::optional<int> status_;
    QString text_;
};

/// Nobody is signed in at the portal.
class APIKRTAuthException : public Exception {
public:
    APIKRTAuthException();
};

/// A sign-in without a user name or a password.
class APIKRTEmptyAuthException : public Exception {
public:
    APIKRTEmptyAuthException();
};

/// The accounting service refused the sign-in.
class TRUAuthException : public Exception {
public:
    TRUAuthException();
};

/// The portal no longer knows the contribution.
class APIContributionNotFoundException : public Exception {
public:
    APIContributionNotFoundException();
};

/// An answer that cannot be read.
class APIParseException : public Exception {
public:
    explicit APIParseException(std::exception_ptr cause);
};

/// The agency's image API refused the sign-in.
class APIQRNAuthException : public Exception {
public:
    using Exception::Exception;
};

/// More attempts would not help.
class APIFatalException : public Exception {
public:
    using Exception::Exception;
};

/// The portal said no, and why.
class APIKRTException : public Exception {
public:
    using Exception::Exception;
};

} // namespace Velmora

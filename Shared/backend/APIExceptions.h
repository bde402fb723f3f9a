#pragma once

#include "base/Exception.h"

#include <optional>

namespace Velmora {

/// The service did not answer in time.
class APITimeoutException : public Exception {
public:
    APITimeoutException();
};

/// A service answered a request with an error, or the connection failed.
class APIHttpException : public Exception {
public:
    /// `status` is the HTTP status, or none if no answer came. `text` explains the failure to the user.
    APIHttpException(std::optional<int> status, const QString& text);

    std::optional<int> Status() const { return status_; }

    const QString& Text() const { return text_; }

    /// If no answer came, Message() begins with the status 0, which users shouldn't see.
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

/// The user name or the password for a sign-in is missing.
class APIKRTEmptyAuthException : public Exception {
public:
    APIKRTEmptyAuthException();
};

/// The accounting service refused the sign-in.
class TRUAuthException : public Exception {
public:
    TRUAuthException();
};

/// The contribution no longer exists on the portal.
class APIContributionNotFoundException : public Exception {
public:
    APIContributionNotFoundException();
};

/// A service sent an answer that the program can't parse or that lacks necessary data.
class APIParseException : public Exception {
public:
    explicit APIParseException(std::exception_ptr cause);
};

/// The agency's image API refused the sign-in.
class APIQRNAuthException : public Exception {
public:
    using Exception::Exception;
};

/// A failure that would occur again if the program repeated the operation.
class APIFatalException : public Exception {
public:
    using Exception::Exception;
};

/// The portal refused a request. The message tells the user why.
class APIKRTException : public Exception {
public:
    using Exception::Exception;
};

} // namespace Velmora

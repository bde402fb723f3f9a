#pragma once

#include <QString>

#include <exception>

class QFileDevice;

namespace Velmora {

/// The base class of the program's exceptions. It has a message and, if another exception has caused it, that inner
/// exception.
class Exception : public std::exception {
public:
    explicit Exception(QString message, std::exception_ptr inner = nullptr);

    const QString& Message() const { return message_; }

    const std::exception_ptr& Inner() const { return inner_; }

    /// Returns the part of the message that means something to the user.
    virtual QString UserMessage() const { return message_; }

    const char* what() const noexcept override { return utf8_.constData(); }

private:
    QString message_;
    QByteArray utf8_;
    std::exception_ptr inner_;
};

/// Thrown by a waiting coroutine when its stop token requests a stop.
class TaskCancelled : public Exception {
public:
    TaskCancelled();
};

/// Returns the message of any exception, including those of the standard library. Returns an empty text for a null
/// pointer.
QString GetMessage(const std::exception_ptr& failure);

/// Returns why writing to this file has failed. Call it directly after the failure: if only a part of the data fitted
/// on a full disk, Qt stores no error, and this function uses the system's last error instead.
QString GetWriteError(const QFileDevice& file);

/// Returns the exception that has caused this one, or null.
std::exception_ptr GetInnerException(const std::exception_ptr& failure);

} // namespace Velmora

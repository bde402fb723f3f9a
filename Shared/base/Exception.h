#pragma once

#include <QString>

#include <exception>

class QFileDevice;

namespace Velmora {

/// The base of every failure of the program: a message for people and, where there is one, the failure behind it.
class Exception : public std::exception {
public:
    explicit Exception(QString message, std::exception_ptr inner = nullptr);

    const QString& Message() const { return message_; }

    const std::exception_ptr& Inner() const { return inner_; }

    /// The part of the message that means something to the user.
    virtual QString UserMessage() const { return message_; }

    const char* what() const noexcept override { return utf8_.constData(); }

private:
    QString message_;
    QByteArray utf8_;
    std::exception_ptr inner_;
};

/// A wait that was cancelled through its stop token.
class TaskCancelled : public Exception {
public:
    TaskCancelled();
};

/// The message of any exception, ours or the standard library's. Empty for none.
QString GetMessage(const std::exception_ptr& failure);

/// Why a file could not be written, asked at once. Qt keeps no reason when only a part had room on a full disk.
QString GetWriteError(const QFileDevice& file);

/// The failure that stands behind another one, if any.
std::exception_ptr GetInnerException(const std::exception_ptr& failure);

} // namespace Velmora

/*
 * Builds the program's exceptions and reads messages and causes out of a std::exception_ptr, which
 * is possible only by throwing the exception again and catching it.
 */
#include "base/Exception.h"

#include <QFileDevice>

namespace Velmora {

// what() must not throw, so the UTF-8 text is made here and kept. It is made from message_, which
// is initialized first, because the parameter has been moved from by then.
Exception::Exception(QString message, std::exception_ptr inner)
    : message_(std::move(message)), utf8_(message_.toUtf8()), inner_(std::move(inner)) {}

TaskCancelled::TaskCancelled() : Exception(QStringLiteral("The operation was cancelled.")) {}

QString GetMessage(const std::exception_ptr& failure) {
    if (!failure)
        return {};
    try {
        // Exception must be caught before its base class std::exception.
        std::rethrow_exception(failure);
    } catch (const Exception& e) {
        return e.Message();
    } catch (const std::exception& e) {
        return QString::fromUtf8(e.what());
    } catch (...) {
        return QStringLiteral("Unknown failure");
    }
}

QString GetWriteError(const QFileDevice& file) {
    return file.error() == QFileDevice::NoError ? qt_error_string() : file.errorString();
}

std::exception_ptr GetInnerException(const std::exception_ptr& failure) {
    if (!failure)
        return nullptr;
    try {
        std::rethrow_exception(failure);
    } catch (const Exception& e) {
        return e.Inner();
    } catch (...) {
        return nullptr;
    }
}

} // namespace Velmora

#pragma once

#include <QStringList>

#include <exception>

namespace Velmora {

/// The files that could not be taken in, and why: kept for the one alert at the end.
class IntakeFailures {
public:
    /// Notes a file, and returns the reason for the job history.
    QString Add(const QString& fileName, const std::exception_ptr& failure);
    void Add(const QString& fileName, const QString& reason);

    bool IsEmpty() const { return lines_.isEmpty(); }

    /// Tells the user and forgets them. Without any it does nothing. The event loop runs meanwhile.
    void ShowAlert();

private:
    QStringList lines_;
};

} // namespace Velmora

#pragma once

#include <QStringList>

#include <exception>

namespace Velmora {

/// The files that could not be taken in, and what metadata files said in vain: kept for the one alert at the end.
class IntakeFailures {
public:
    /// Notes a file, and returns the reason for the job history.
    QString Add(const QString& fileName, const std::exception_ptr& failure);
    void Add(const QString& fileName, const QString& reason);

    /// Notes what was not understood in a metadata file. What it says of many media files is told once.
    void AddMisread(const QString& fileName, const QString& what);

    bool IsEmpty() const { return failed_.isEmpty() && misread_.isEmpty(); }

    /// Tells the user and forgets them. Without any it does nothing. The event loop runs meanwhile.
    void ShowAlert();

private:
    QStringList failed_;
    QStringList misread_;
};

} // namespace Velmora

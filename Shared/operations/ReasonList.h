#pragma once

#include <QStringList>

#include <vector>

namespace Velmora {

/// Why files failed, for an alert: one line for each reason, with all files or values that it applies to.
class ReasonList {
public:
    /// Adds an item to the line that consists of `before`, its items and `after`.
    void Add(const QString& before, const QString& item, const QString& after);

    /// Adds a file, or the reason alone if it concerns no single file.
    void AddFile(const QString& fileName, const QString& reason);

    bool IsEmpty() const { return lines_.empty(); }

    /// The lines for an alert. An ellipsis replaces what would make the list too long to read at a glance.
    QStringList Texts() const;

private:
    struct Line {
        QString before;
        QStringList items;
        QString after;

        QString Text() const;
    };

    std::vector<Line> lines_;
};

} // namespace Velmora

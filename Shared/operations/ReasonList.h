#pragma once

#include <QStringList>

#include <vector>

namespace Velmora {

/// Collects the reasons why files or values were refused, for an alert. Each reason is one line, with all files or
/// values that it applies to.
class ReasonList {
public:
    /// Adds an item to a line such as "Invalid value for Color: Pinkish, Blueish. Allowed: …". `before` and `after` are
    /// the texts around the items. If there is no line with these texts yet, this adds one.
    void Add(const QString& before, const QString& item, const QString& after);

    /// Adds a file to the line of this reason. `fileName` is empty if the reason concerns no single file.
    void AddFile(const QString& fileName, const QString& reason);

    bool IsEmpty() const { return lines_.empty(); }

    /// Returns the lines for an alert. If there are too many lines, or too many items in a line, an ellipsis replaces
    /// the rest.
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

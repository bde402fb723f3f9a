#pragma once

#include "base/DateTime.h"

#include <QString>

namespace Velmora {

class FilterData;

/// The kind of work that an entry of the history describes. Download includes everything that a sync does.
enum class HistoryItemType {
    AssetImport = 0,
    ReleaseImport = 1,
    Upload = 2,
    Download = 3,
    StatementImport = 4,
};

/// An entry of the history. An operation creates it when it starts, and adds it to the history when it has finished.
class HistoryItem {
public:
    explicit HistoryItem(HistoryItemType type) : Type(type) {}

    HistoryItemType Type;
    qint32 SequenceNr = 0;
    DateTime StartedAt = DateTime::Now();
    DateTime EndedAt;
    QString Action;
    QString Result;
    /// True if Result describes a failure. The history then shows it like an error.
    bool Failed = false;
    /// The size of the files that the operation has processed, in bytes.
    qint64 FileSize = 0;
    QString BatchName;

    bool PassesFilter(const FilterData& filter) const;

    /// Returns how long the operation took, beginning with the largest unit that isn't 0: "2 min 5 s".
    QString DurationStr() const;
    QString StartedAtStr() const;
    QString EndedAtStr() const;
    QString FileSizeStr() const;
};

} // namespace Velmora

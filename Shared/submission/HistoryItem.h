#pragma once

#include "base/DateTime.h"

#include <QString>

namespace Velmora {

class FilterData;

/// What a job in the history did.
enum class HistoryItemType {
    AssetImport = 0,
    ReleaseImport = 1,
    Upload = 2,
    Download = 3,
    StatementImport = 4,
};

/// A finished job as the history lists it. A job makes one when it starts, fills it in, and adds it when it ends.
class HistoryItem {
public:
    explicit HistoryItem(HistoryItemType type) : Type(type) {}

    HistoryItemType Type;
    qint32 SequenceNr = 0;
    DateTime StartedAt = DateTime::Now();
    DateTime EndedAt;
    QString Action;
    QString Result;
    /// The result tells of a failure, and is shown like one.
    bool Failed = false;
    /// The bytes that the job handled.
    qint64 FileSize = 0;
    QString BatchName;

    bool PassesFilter(const FilterData& filter) const;

    /// How long the job took, without the hours and minutes that it did not take.
    QString DurationStr() const;
    QString StartedAtStr() const;
    QString EndedAtStr() const;
    QString FileSizeStr() const;
};

} // namespace Velmora

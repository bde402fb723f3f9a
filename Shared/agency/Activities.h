#pragma once

#include "agency/EditableCollection.h"

namespace Velmora {

struct ActivityFields : PersistableObject {
    /// Not stored: the program creates new IDs each time it loads the records.
    QUuid ID = QUuid::createUuid();
    /// Only the day is stored, not the time.
    DateTime Date = {};
    /// The downloads since the beginning of the year, and the recent views and interactions of all assets.
    qint32 ImageDownloads = 0, ImageViews = 0, ImageInteractions = 0;
    qint32 IllustrationDownloads = 0, IllustrationViews = 0, IllustrationInteractions = 0;
    qint32 VideoDownloads = 0, VideoViews = 0, VideoInteractions = 0;

    qint64 TotalViews() const { return qint64(ImageViews) + IllustrationViews + VideoViews; }

    qint64 TotalInteractions() const {
        return qint64(ImageInteractions) + IllustrationInteractions + VideoInteractions;
    }

    /// True if there are no views and no interactions at all. Then the agency probably hadn't counted them yet on that
    /// day.
    bool IsSpurious() const { return TotalViews() == 0 && TotalInteractions() == 0; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ActivityFields&) const = default;
};

/// The downloads, views and interactions of the user's assets, as they were counted on one day.
class Activity : public Record<ActivityFields> {
public:
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    bool IsValidForYear(int year, bool skipSpurious) const;

    /// True if this day has more downloads than `other` for photos, illustrations or videos.
    bool MoreDownloadsThan(const Activity& other) const;

    /// Returns the increase since `other`. All numbers are 0 if `other` is null. So far, only tests use this.
    std::shared_ptr<Activity> Difference(const Activity* other) const;
};

/// The downloads, views and interactions of the user's assets over time, with one entry for each day.
/// GetProfileYTDCountsAsync adds the entries, but no sync calls it yet.
class Activities final : public EditableCollection<Activity> {
public:
    PersistID FileFormat() const override { return PersistID::Make(15); }

    QString NameForFile() const override { return QStringLiteral("Activities"); }

    bool DateExists(const DateTime& date) const;

    /// Returns the entries of a year, sorted by date. In early January, the agency may still report the downloads of
    /// the previous year. If the first entry has such old numbers, it is omitted. `skipSpurious` omits all entries
    /// without views and interactions.
    std::vector<Item> GetForYear(int year, bool skipSpurious, bool descending) const;

    /// Adds an entry with these downloads, and with the current views and interactions of all assets. Does nothing if
    /// the day already has an entry.
    void RegisterNewEntry(const DateTime& date, int imageDownloads, int illustrationDownloads, int videoDownloads);
};

} // namespace Velmora

#pragma once

#include "agency/EditableCollection.h"

namespace Velmora {

struct ActivityFields : PersistableObject {
    /// Good for this run alone: it is not stored.
    QUuid ID = QUuid::createUuid();
    /// The day alone is stored.
    DateTime Date = {};
    /// Downloads are those of the year so far.
    qint32 ImageDownloads = 0, ImageViews = 0, ImageInteractions = 0;
    qint32 IllustrationDownloads = 0, IllustrationViews = 0, IllustrationInteractions = 0;
    qint32 VideoDownloads = 0, VideoViews = 0, VideoInteractions = 0;

    qint64 TotalViews() const { return qint64(ImageViews) + IllustrationViews + VideoViews; }

    qint64 TotalInteractions() const {
        return qint64(ImageInteractions) + IllustrationInteractions + VideoInteractions;
    }

    /// Nobody looked at anything: the agency had not counted yet.
    bool IsSpurious() const { return TotalViews() == 0 && TotalInteractions() == 0; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ActivityFields&) const = default;
};

/// What happened to the user's assets up to some day.
class Activity : public Record<ActivityFields> {
public:
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    bool IsValidForYear(int year, bool skipSpurious) const;

    /// Of at least one kind of media.
    bool MoreDownloadsThan(const Activity& other) const;

    /// What came since another day; nothing when there is none.
    std::shared_ptr<Activity> Difference(const Activity* other) const;
};

/// The user's activity over time: an entry for each day with a sync.
class Activities final : public EditableCollection<Activity> {
public:
    PersistID FileFormat() const override { return PersistID::Make(15); }

    QString NameForFile() const override { return QStringLiteral("Activities"); }

    bool DateExists(const DateTime& date) const;

    /// The entries of a year in the order of their days, without one that still counts the year before.
    std::vector<Item> GetForYear(int year, bool skipSpurious, bool descending) const;

    /// Notes these downloads, and how much all assets were looked at. The first entry of a day stays.
    void RegisterNewEntry(const DateTime& date, int imageDownloads, int illustrationDownloads, int videoDownloads);
};

} // namespace Velmora

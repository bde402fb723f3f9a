#pragma once

#include <QDateTime>
#include <QJsonObject>
#include <QStringList>

#include <optional>
#include <vector>

namespace Velmora {

/// Where the storage keeps the file of a contribution or a release.
inline QString StorageKey(const QString& id, bool raster = false) {
    return raster ? id + "-raster" : id;
}

/// The stand-in has one contributor of each of the agency's sites.
enum class AgencySite { Lumbre, Quarrin };

struct PortalAccount {
    AgencySite site;
    QString id, username, firstName, lastName, domain, integrationID;
    /// Empty on the agency's own site.
    QString lumbreUserID;
    QStringList roles;
    /// The keyword language that the program set last.
    QString keywordLocale = {};
    bool terminated = false;

    QString Name() const { return firstName + ' ' + lastName; }
};

struct PortalContribution {
    enum class State { Open, Invalid, AwaitingReview, Resubmitted, Revisable, Rejected, Published };

    /// What the portal still tells of it for a while.
    struct ShownState {
        State state;
        QDateTime submittedAt, publishedAt, shownUntil;
    };

    /// Portal::Add gives these where they are empty; the last only on the second brand's site.
    QString id = {}, masterID = {}, lumbreID = {};
    State state = State::Open;
    /// Under their names on the wire, as they were sent last: `fields["headline"]`, `fields["file_name"]`.
    QJsonObject fields = {};
    /// Whether the storage has the whole file.
    bool hasFile = false, hasRaster = false;
    /// For one that was never uploaded: the file that shows it. Without any, a picture is painted.
    QString picturePath = {};
    /// The submissions that were taken. One that is refused doesn't count.
    int timesSubmitted = 0;
    QStringList releaseIDs = {};
    /// What the web site tells of its recent days.
    int views = 0, interactions = 0;
    QDateTime createdAt = {}, updatedAt = {}, submittedAt = {}, publishedAt = {};
    /// So many more looks at it find its metadata not yet extracted.
    int pollsUntilExtracted = 0;
    /// So many more requests to authorize a part of its file don't find it.
    int partRequestsNotFound = 0;
    /// When its latest file came, and what the portal knows of that.
    QDateTime fileReceivedAt = {};
    bool isFileConfirmed = true, isFileRead = true, isFileUnreadable = false;
    std::optional<ShownState> shownState = {};
    bool wasWritten = false;
    /// What is wrong with the members that the latest write named, by their names. They were not taken.
    QJsonObject errors = {};

    /// An illustration may have either file, or both.
    bool HasAllFiles() const {
        return (hasFile || !fields.contains("file_name")) && (hasRaster || !fields.contains("raster_file_name"));
    }

    /// Whether the program sent it. Else it was made up, and the storage has no file of it.
    bool WasUploaded() const { return fields.contains("upload_bucket"); }

    bool IsMetadataExtracted() const { return HasAllFiles() && isFileRead && pollsUntilExtracted == 0; }

    bool AwaitsReview() const { return state == State::AwaitingReview || state == State::Resubmitted; }

    bool IsEditable() const { return state == State::Open || state == State::Revisable || state == State::Invalid; }
};

/// By their texts.
struct PortalKeywordChange {
    QStringList added = {}, removed = {};
};

struct PortalRelease {
    QString id = {};
    QJsonObject fields = {};
    bool hasFile = false;
    QDateTime fileReceivedAt = {};
};

enum class Verdict { Accept, Revise, Reject };

struct PortalReview {
    struct Reason {
        QString title, description;
        int id = 0;
    };

    QString id = {};
    Verdict verdict = Verdict::Accept;
    QString note = {};
    QStringList contributionIDs = {};
    std::vector<Reason> reasons = {};
    QDateTime updatedAt = {};
    bool isOpen = false;
};

struct PortalBatch {
    QString id = {};
    AgencySite site = AgencySite::Lumbre;
    /// As they were sent last: `submission_name`, `submission_type`, `note`, `brief_id`, `event_id`, `event_type`.
    QJsonObject fields = {};
    bool closed = false;
    QDateTime createdAt = {}, updatedAt = {};
    std::vector<PortalContribution> contributions = {};
    std::vector<PortalRelease> releases = {};
    std::vector<PortalReview> reviews = {};

    QString Type() const { return fields["submission_type"].toString(); }
};

} // namespace Velmora

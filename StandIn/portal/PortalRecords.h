#pragma once

#include <QDateTime>
#include <QJsonObject>
#include <QStringList>

#include <optional>
#include <vector>

namespace Velmora {

/// Returns the name under which the object storage keeps the file of a contribution or release. An illustration can
/// have a second file, a raster image.
inline QString GetStorageKeyOfFile(const QString& contributionOrReleaseID, bool jpegOfIllustration = false) {
    return jpegOfIllustration ? contributionOrReleaseID + "-raster" : contributionOrReleaseID;
}

/// The agency's two sites. On each site, one simulated contributor has an account.
enum class AgencySite { Lumbre, Quarrin };

struct PortalAccount {
    AgencySite site;
    QString id, username, firstName, lastName, domain, integrationID;
    /// Only set for the account on Lumbre.
    QString lumbreUserID;
    QStringList roles;
    /// The keyword language that the program set last.
    QString keywordLocale = {};
    bool terminated = false;

    QString Name() const { return firstName + ' ' + lastName; }
};

/// A photo, illustration or video that was uploaded to the portal.
struct PortalContribution {
    enum class State { Open, Invalid, AwaitingReview, Resubmitted, Revisable, Rejected, Published };

    /// An earlier state that the API still reports. This simulates a portal that shows changes late.
    struct ShownState {
        State state;
        QDateTime submittedAt, publishedAt, shownUntil;
    };

    /// `id` is the portal's own ID. The agency's other services use `masterID`, and Lumbre also uses `lumbreID`.
    /// `SimulatedPortal::Add` fills in missing IDs.
    QString id = {}, masterID = {}, lumbreID = {};
    State state = State::Open;
    /// Metadata and file names, by the names that the API uses: `fields["headline"]`, `fields["file_name"]`. Dates are
    /// formatted as in the API's requests. Its answers have another format.
    QJsonObject fields = {};
    /// True if the upload of the file is complete. `hasRaster` says the same about the JPEG that an illustration can
    /// have besides its vector file. Sample contributions count as uploaded, although the storage has no file for them.
    bool hasFile = false, hasRaster = false;
    /// The picture that represents a sample contribution. Without such a picture, a painted landscape is shown.
    QString picturePath = {};
    /// How often this contribution was submitted. Submissions that the portal refused don't count.
    int timesSubmitted = 0;
    QStringList releaseIDs = {};
    /// Recent views and interactions on the agency's site, which the portal's web site reports.
    int views = 0, interactions = 0;
    QDateTime createdAt = {}, updatedAt = {}, submittedAt = {}, publishedAt = {};
    /// While this is above 0, the API says that the portal hasn't read the file's metadata yet. Each request for this
    /// contribution lowers it by 1.
    int pollsUntilExtracted = 0;
    /// How many more requests to upload a part of the file fail with status 404. This simulates a portal that doesn't
    /// find a new contribution at first.
    int partRequestsNotFound = 0;
    /// When the upload of the latest file finished, and whether the portal has since confirmed and read that file.
    QDateTime fileReceivedAt = {};
    bool isFileConfirmed = true, isFileRead = true, isFileUnreadable = false;
    /// Set while the API still reports an earlier state than `state`.
    std::optional<ShownState> shownState = {};
    /// True if a client has written metadata to the contribution since it was created.
    bool wasWritten = false;
    /// The fields that the latest write couldn't change, each with the reason.
    QJsonObject errors = {};

    /// True if all files of the contribution were uploaded. An illustration has a vector file, a JPEG, or both.
    bool HasAllFiles() const {
        return (hasFile || !fields.contains("file_name")) && (hasRaster || !fields.contains("raster_file_name"));
    }

    /// True if the program uploaded this contribution. Otherwise it is sample data, and the storage has no file for it.
    bool WasUploaded() const { return fields.contains("upload_bucket"); }

    bool IsMetadataExtracted() const { return HasAllFiles() && isFileRead && pollsUntilExtracted == 0; }

    bool AwaitsReview() const { return state == State::AwaitingReview || state == State::Resubmitted; }

    bool IsEditable() const { return state == State::Open || state == State::Revisable || state == State::Invalid; }
};

/// The texts of the keywords that an edit adds and removes.
struct PortalKeywordChange {
    QStringList added = {}, removed = {};
};

/// A signed document in which a person or an owner allows the use of contributions.
struct PortalRelease {
    QString id = {};
    QJsonObject fields = {};
    bool hasFile = false;
    QDateTime fileReceivedAt = {};
};

enum class Verdict { Accept, Revise, Reject };

/// The reviewers' decision about one or more contributions of a batch.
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

/// A group of contributions of one type, with their releases and reviews.
struct PortalBatch {
    QString id = {};
    AgencySite site = AgencySite::Lumbre;
    /// The values by the names that the API uses: `submission_name`, `submission_type`, `note`, `brief_id`, `event_id`,
    /// `event_type`.
    QJsonObject fields = {};
    bool closed = false;
    QDateTime createdAt = {}, updatedAt = {};
    std::vector<PortalContribution> contributions = {};
    std::vector<PortalRelease> releases = {};
    std::vector<PortalReview> reviews = {};

    QString Type() const { return fields["submission_type"].toString(); }
};

} // namespace Velmora

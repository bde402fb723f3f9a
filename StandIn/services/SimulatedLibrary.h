#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <QImage>

#include <map>

namespace Velmora {

class SimulatedAgency;

/// A photo, illustration or video that customers can buy.
struct PublishedWork {
    struct Keyword {
        QString id, text;
    };

    /// If these IDs are empty, SimulatedLibrary::Publish assigns them. A work from Quarrin gets no Lumbre ID.
    QString masterID = {}, lumbreID = {};
    /// The site whose contributor submitted the work. Quarrin also sells the works of Lumbre's contributors, unless
    /// `onQuarrin` is false.
    AgencySite site = AgencySite::Lumbre;
    bool onQuarrin = true;
    /// The artist's name. If it is empty, the work belongs to the simulated contributor who has an account on this
    /// site.
    QString artist = {};
    /// If this is false, searches don't find the work. Requests for its ID still do.
    bool inSearchIndex = true;
    bool isVideo = false, isIllustration = false, isEditorial = false, isReleased = false;
    /// True if the work belongs to Tallisk, the better one of Lumbre's two collections.
    bool isTallisk = false;
    QString title = {}, caption = {}, country = {}, city = {}, province = {};
    std::vector<Keyword> keywords = {};
    QDateTime created = {}, submitted = {};
    /// The source of the picture: `pixels`, `file`, or the portal's picture of the contribution with the ID
    /// `contributionID`. Without a source, the picture is grey.
    QImage pixels = {};
    QString file = {}, contributionID = {};

    bool IsSoldBy(AgencySite brand) const { return brand == AgencySite::Quarrin ? onQuarrin : site == brand; }
};

/// A board: a collection of works that a user keeps on one of the agency's sites.
struct LibraryBoard {
    QString id = {};
    AgencySite brand = AgencySite::Lumbre;
    QString user = {};
    /// True if the board belongs to another user, who has invited `user` to see it.
    bool invited = false;
    QString name = {}, description = {};
    QStringList masterIDs = {};
    QDateTime created = {}, updated = {};
};

/// All works that the agency sells: those that the portal's reviewers have accepted, and those that tests add with
/// Publish. This class only serves the pictures. SimulatedImageAPI and SimulatedBrandSite answer requests about the
/// works.
///
///     agency.GetService<SimulatedLibrary>()->Publish(
///         {.artist = "Somebody Else", .keywords = {{"12", "red"}}, .pixels = red});
class SimulatedLibrary : public SimulatedService {
public:
    /// All boards, in the order in which they were added.
    std::vector<LibraryBoard> boards;

    explicit SimulatedLibrary(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Puts a work on sale without the portal. Returns its master ID.
    QString Publish(PublishedWork work);

    /// Removes a work that was added with Publish.
    void Withdraw(const QString& masterID) { works_.erase(masterID); }

    /// Adds a board. If its ID or its times are missing, this function sets them.
    LibraryBoard& Add(LibraryBoard board);

    /// Finds a work by its master ID. Returns nullopt if this brand doesn't sell it.
    std::optional<PublishedWork> Find(AgencySite brand, const QString& masterID);

    /// Returns the master IDs of all works that this brand's search can find. With an artist, returns only the works of
    /// this artist.
    QStringList GetIDsOfSearchableWorks(AgencySite brand, bool videos, const QString& artist = {});

    /// Returns the name of the work's artist as this brand shows it.
    QString GetArtistName(const PublishedWork& work, AgencySite brand);

    /// Returns the work's picture as a JPEG that fits a square of this size.
    QByteArray Picture(const PublishedWork& work, int size, bool watermarked);

    /// Returns the address of the work's picture. Everybody can download it.
    QString PictureAddress(const QString& masterID, int size, bool watermarked) const;

    /// Returns the address of the work's page on the brand's web site.
    QString PageAddress(AgencySite brand, const QString& masterID) const;

private:
    SimulatedAgency& server_;
    /// The works that were added with Publish, by master ID.
    std::map<QString, PublishedWork> works_;
    int lastNumber_ = 0;
};

} // namespace Velmora

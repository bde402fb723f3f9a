#pragma once

#include "StandIn/AgencyMessages.h"
#include "StandIn/portal/PortalRecords.h"

#include <QImage>

#include <map>

namespace Velmora {

class AgencyServer;

/// A picture or a clip that customers can buy.
struct PublishedWork {
    struct Keyword {
        QString id, text;
    };

    /// Library::Publish gives these where they are empty; the last only on the second brand's site.
    QString masterID = {}, lumbreID = {};
    /// Where it was handed in. The agency's own site sells the second brand's works too, unless `onQuarrin` is off.
    AgencySite site = AgencySite::Lumbre;
    bool onQuarrin = true;
    /// Empty: the stand-in's contributor of that site.
    QString artist = {};
    /// Without it, only who knows its ID finds it.
    bool inSearchIndex = true;
    bool isVideo = false, isIllustration = false, isEditorial = false, isReleased = false;
    /// In the second brand's better collection.
    bool isTallisk = false;
    QString title = {}, caption = {}, country = {}, city = {}, province = {};
    std::vector<Keyword> keywords = {};
    QDateTime created = {}, submitted = {};
    /// What shows it: these pixels, this file, or what the portal has of this contribution. Else it is plain grey.
    QImage pixels = {};
    QString file = {}, contributionID = {};

    bool IsSoldBy(AgencySite brand) const { return brand == AgencySite::Quarrin ? onQuarrin : site == brand; }
};

/// Works that a user of a site has put together.
struct LibraryBoard {
    QString id = {};
    AgencySite brand = AgencySite::Lumbre;
    QString user = {};
    /// Somebody else's, which the user may see.
    bool invited = false;
    QString name = {}, description = {};
    QStringList masterIDs = {};
    QDateTime created = {}, updated = {};
};

/// All that the agency has on sale: what the portal has accepted, and what is put in here. It serves their pictures;
/// ImageAPI and the sites speak for the rest.
///
///     agency.The<Library>()->Publish({.artist = "Somebody Else", .keywords = {{"12", "red"}}, .pixels = red});
class Library : public AgencyService {
public:
    /// In the order of their coming.
    std::vector<LibraryBoard> boards;

    explicit Library(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Puts a work on sale that the portal knows nothing of. Returns its master ID.
    QString Publish(PublishedWork work);

    /// Takes such a work off sale.
    void Withdraw(const QString& masterID) { works_.erase(masterID); }

    /// Fills in the ID and the times that are missing.
    LibraryBoard& Add(LibraryBoard board);

    /// None unless that brand sells it.
    std::optional<PublishedWork> Find(AgencySite brand, const QString& masterID);

    /// The master IDs of what a brand's search knows, by one artist or by all.
    QStringList GetSearchableIDs(AgencySite brand, bool videos, const QString& artist = {});

    /// The name under which a brand shows the maker of a work.
    QString GetArtistName(const PublishedWork& work, AgencySite brand);

    /// A JPEG that fits a square of this size.
    QByteArray Picture(const PublishedWork& work, int size, bool watermarked);

    /// Where anybody may fetch it.
    QString PictureAddress(const QString& masterID, int size, bool watermarked) const;

    /// Its page on a brand's site.
    QString PageAddress(AgencySite brand, const QString& masterID) const;

private:
    AgencyServer& server_;
    /// By master ID.
    std::map<QString, PublishedWork> works_;
    int lastNumber_ = 0;
};

} // namespace Velmora

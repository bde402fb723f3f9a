#pragma once

#include "StandIn/services/ColorHistogram.h"
#include "StandIn/services/SimulatedLibrary.h"

#include <QHash>

namespace Velmora {

/// The agency's image API (QRN). It finds works in the SimulatedLibrary. The API key of a request belongs to one of the
/// agency's two sites, and the answer contains only what this site sells.
class SimulatedImageAPI : public SimulatedService {
public:
    /// Things that the real API does only sometimes.
    struct ServiceOptions {
        /// Adds an empty list of videos to an answer with images, and an empty list of images to one with videos.
        bool addsEmptyListOfOtherKind = false;
        /// Sends creation dates in the time zone +02:00 instead of UTC.
        bool sendsDatesWithOffset = false;
        /// Sorts boards by name instead of showing the latest change first.
        bool sortsBoardsByName = false;
        /// Doesn't list the works of a board that are no longer on sale, but still counts them.
        bool countsWithdrawnWorks = false;
        /// Leaves empty lists out of its answers.
        bool omitsEmptyLists = false;
    } options;

    explicit SimulatedImageAPI(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    /// A request with the brand to which its API key belongs.
    struct Call {
        const AgencyRequest& request;
        AgencySite brand;
    };

    QJsonObject OmitEmptyListsIfEnabled(QJsonObject answer) const;
    /// Returns a JSON object that describes this work. It contains only the ID and the fields that the request names.
    QJsonObject MakeHit(const Call& call, const PublishedWork& work);
    QJsonObject FindByIDs(const Call& call, const QString& kind);
    QJsonObject FindByArtist(const Call& call, const QString& kind);
    QJsonObject Search(const Call& call, const QString& segment);
    QJsonObject SearchByImage(const Call& call);
    void StoreUpload(const AgencyRequest& request);
    QJsonObject GetBoardOrAllBoards(const Call& call, const QString& boardID);

    /// Returns one page of this list of works. The request contains the number of the page and its size.
    QJsonObject MakeResultPage(const Call& call, const QString& kind, const QStringList& masterIDs);

    SimulatedAgency& server_;
    /// The colours of the pictures that clients have uploaded for a search, by the address of the upload.
    QHash<QString, ColorHistogram> uploadedHistograms_;
    /// The colours of the works on sale, by master ID.
    std::map<QString, ColorHistogram> histograms_;
};

} // namespace Velmora

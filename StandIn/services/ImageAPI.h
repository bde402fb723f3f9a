#pragma once

#include "StandIn/services/ColorHistogram.h"
#include "StandIn/services/Library.h"

#include <QHash>

namespace Velmora {

/// The agency's public image API: the Library as either brand shows it.
class ImageAPI : public AgencyService {
public:
    /// Where its answers are odder than usual.
    struct ServiceOptions {
        /// Whoever asks for images gets an empty list of videos too, and the other way round.
        bool addsEmptyListOfOtherKind = false;
        /// The day of a picture begins at midnight of a zone east of Greenwich.
        bool sendsDatesWithOffset = false;
        /// Boards come by name, not with the latest change first.
        bool sortsBoardsByName = false;
        /// A board counts what is no longer on sale, but doesn't list it.
        bool countsWithdrawnWorks = false;
        /// An answer names only the lists in which there is something.
        bool omitsEmptyLists = false;
    } options;

    explicit ImageAPI(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    /// A request, and the brand whose key it has.
    struct Call {
        const AgencyRequest& request;
        AgencySite brand;
    };

    QJsonObject RemoveEmptyListsIfSet(QJsonObject answer) const;
    /// What an answer tells of one work, as far as it was asked for.
    QJsonObject MakeHit(const Call& call, const PublishedWork& work);
    QJsonObject FindByIDs(const Call& call, const QString& kind);
    QJsonObject FindByArtist(const Call& call, const QString& kind);
    QJsonObject Search(const Call& call, const QString& segment);
    QJsonObject SearchByImage(const Call& call);
    void StoreUpload(const AgencyRequest& request);
    QJsonObject GetBoards(const Call& call, const QString& id);

    /// The page of these works that is asked for.
    QJsonObject MakeResultPage(const Call& call, const QString& kind, const QStringList& masterIDs);

    AgencyServer& server_;
    /// By their addresses.
    QHash<QString, ColorHistogram> uploadedHistograms_;
    /// By master ID.
    std::map<QString, ColorHistogram> histograms_;
};

} // namespace Velmora

#pragma once

#include "StandIn/ServiceTools.h"
#include "StandIn/portal/PortalRecords.h"

namespace Velmora {

class SimulatedAgency;
class SimulatedPortal;
struct BatchKind;

/// Answers one request to the portal's API. Invalid requests throw an HttpError, which becomes the answer.
class SimulatedPortalAPI {
public:
    SimulatedPortalAPI(SimulatedAgency& server, SimulatedPortal& portal, const AgencyRequest& request);

    AgencyAnswer Answer();

private:
    static constexpr int MaxBatchSize = 100;

    // The account, and data that is the same for all accounts
    QJsonValue SetKeywordsLocale();
    QJsonValue GetAccount();
    QJsonValue GetFieldRestrictions();
    QJsonValue LookUpKeywords();
    QJsonValue SuggestKeywords();
    QJsonValue GetAllowedFieldValues();
    QJsonValue GetEvent();
    QJsonValue GetBriefs();

    // Batches
    QJsonValue ListBatches();
    QJsonValue GetBatch();
    QJsonValue CreateBatch();
    QJsonValue UpdateBatch();
    QJsonValue ListReviews();

    // Contributions
    QJsonValue ListContributions();
    QJsonValue GetContribution();
    QJsonValue CreateContribution();
    QJsonValue DeleteContribution();
    QJsonValue ReplaceFile();
    QJsonValue AuthorizeUploadOfFilePart();
    QJsonValue CompleteFileUpload();
    QJsonValue WriteContributionMetadata();
    QJsonValue Submit();

    // Releases
    QJsonValue ListReleases();
    QJsonValue CreateRelease();
    QJsonValue DeleteRelease();
    QJsonValue AuthorizeUploadOfReleaseFilePart();
    QJsonValue CompleteReleaseUpload();
    QJsonValue LinkRelease();
    QJsonValue UnlinkRelease();

    /// These functions throw an HttpError with status 404 if the record belongs to another account.
    PortalBatch& GetOwnBatch(const QString& id);
    PortalBatch& GetOpenBatch(const QString& id);
    PortalContribution& GetOwnContribution(const QString& id);
    PortalRelease& GetOwnRelease(const QString& id);

    /// Returns the ID with which clients upload the release's file or delete the release. With the option
    /// `usesReleaseUploadIDs`, this isn't the release's own ID.
    QString GetUploadID(const QString& releaseID) const;
    PortalRelease& GetReleaseForUpload(const QString& uploadID);
    QString GetReleaseIDFromPath();

    /// Returns the second ID of a path such as "batches/1/contributions/2". Throws an HttpError if that contribution or
    /// release isn't in the batch with the first ID.
    QString GetItemIDFromPath();
    PortalContribution& GetEditableContribution(const QString& id);
    void MarkChanged(PortalContribution& contribution);

    QJsonObject MakeContributionJson(PortalContribution contribution, const PortalBatch& batch);

    QString GetQueryValue(QStringView name) const { return FormValue(request_.rawQuery, name); }

    int GetMaxBatchSize(const BatchKind& kind) const;
    QString GetKeywordLocale() const;
    QJsonObject ReplaceIDsOfRenumberedKeywords(QJsonObject fields) const;
    QJsonObject RemoveRefusedFields(QJsonObject& sent) const;

    SimulatedAgency& server_;
    SimulatedPortal& portal_;
    const AgencyRequest& request_;
    PortalAccount& account_;
    /// The variable parts of the request's path, such as IDs.
    QStringList pathValues_;
};

} // namespace Velmora

#pragma once

#include "StandIn/ServiceTools.h"
#include "StandIn/portal/PortalRecords.h"

namespace Velmora {

class AgencyServer;
class Portal;
struct BatchKind;

/// One request to the portal's API. Whatever is wrong with it is thrown as a Refusal.
class PortalAPI {
public:
    PortalAPI(AgencyServer& server, Portal& portal, const AgencyRequest& request);

    AgencyAnswer Answer();

private:
    static constexpr int MaxBatchSize = 100;

    // The account, and what is the same for all
    QJsonValue SetKeywordsLocale();
    QJsonValue GetAccount();
    QJsonValue GetFieldRestrictions();
    QJsonValue LookUpKeywords();
    QJsonValue SuggestKeywords();
    QJsonValue GetControlledValues();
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
    QJsonValue AuthorizePart();
    QJsonValue CompleteFile();
    QJsonValue WriteMetadata();
    QJsonValue Submit();

    // Releases
    QJsonValue ListReleases();
    QJsonValue CreateRelease();
    QJsonValue DeleteRelease();
    QJsonValue AuthorizeReleasePart();
    QJsonValue CompleteRelease();
    QJsonValue LinkRelease();
    QJsonValue UnlinkRelease();

    /// What belongs to another account is not there.
    PortalBatch& GetOwnBatch(const QString& id);
    PortalBatch& GetOpenBatch(const QString& id);
    PortalContribution& GetOwnContribution(const QString& id);
    PortalRelease& GetOwnRelease(const QString& id);

    /// The ID of the upload of a release's file. It stands for the release wherever a file is in question.
    QString GetUploadID(const QString& releaseID) const;
    PortalRelease& GetReleaseForUpload(const QString& uploadID);
    QString GetReleaseIDFromPath();

    /// The ID that the path gives second, which must be in the batch that it gives first.
    QString GetItemIDFromPath();
    PortalContribution& GetEditableContribution(const QString& id);
    void MarkChanged(PortalContribution& contribution);

    QJsonObject MakeContributionJson(PortalContribution contribution, const PortalBatch& batch);

    QString GetQueryValue(QStringView name) const { return FormValue(request_.rawQuery, name); }

    int GetMaxBatchSize(const BatchKind& kind) const;
    QString GetKeywordLocale() const;
    QJsonObject RenumberKeywords(QJsonObject fields) const;
    QJsonObject RemoveRefusedFields(QJsonObject& sent) const;

    AgencyServer& server_;
    Portal& portal_;
    const AgencyRequest& request_;
    PortalAccount& account_;
    /// The values in the path.
    QStringList pathValues_;
};

} // namespace Velmora

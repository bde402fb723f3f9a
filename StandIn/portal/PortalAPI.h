#pragma once

#include "StandIn/Wire.h"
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
    static constexpr int LargestBatch = 100;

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
    QJsonValue Associate();
    QJsonValue Dissociate();

    /// What belongs to another account is not there.
    PortalBatch& OwnBatch(const QString& id);
    PortalBatch& OpenBatch(const QString& id);
    PortalContribution& OwnContribution(const QString& id);
    PortalRelease& OwnRelease(const QString& id);

    /// The ID of the upload of a release's file. It stands for the release wherever a file is in question.
    QString UploadIDOf(const QString& releaseID) const;
    PortalRelease& ReleaseOfUpload(const QString& uploadID);
    QString NamedRelease();

    /// The ID that the path gives second, which must be in the batch that it gives first.
    QString IDInBatch();
    PortalContribution& EditableContribution(const QString& id);
    void Changed(PortalContribution& contribution);

    QJsonObject Told(PortalContribution contribution, const PortalBatch& batch);

    QString Query(QStringView name) const { return FormValue(request_.rawQuery, name); }

    int LargestBatchOf(const BatchKind& kind) const;
    QString KeywordLocale() const;
    QJsonObject WithOwnKeywordIDs(QJsonObject fields) const;
    QJsonObject TakeRefused(QJsonObject& sent) const;

    AgencyServer& server_;
    Portal& portal_;
    const AgencyRequest& request_;
    PortalAccount& account_;
    /// The values in the path.
    QStringList ids_;
};

} // namespace Velmora

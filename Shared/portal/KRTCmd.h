#pragma once

#include "portal/KRT_Contribution.h"
#include "portal/KRT_FieldRestrictions.h"
#include "portal/KRT_Release.h"
#include "portal/KRT_Review.h"
#include "portal/KRT_SubmissionBatch.h"
#include "portal/KRT_UserAccount.h"
#include "portal/UploadMessages.h"

namespace Velmora {

struct DO_Briefs;
struct Language;

/// The requests to the portal's API. Each function reports its failure and throws the exceptions of KRT. None changes
/// the catalogue. A function reads its asset, batch or release before it returns, so the caller may change or delete
/// this object while the request runs. All IDs are those of the portal.
class KRTCmd {
public:
    using StopToken = std::stop_token;

    // The account

    /// `signIn` contains the headers of a sign-in that isn't stored yet (KRTAuth::MakeHeaders). If it is empty, the
    /// request uses the account's sign-in.
    static Task<KRT_UserAccount> GetAccountAsync(const QString& accountID, StopToken stop,
                                                 const HttpHeaders& signIn = {});
    static Task<KRT_FieldRestrictions> GetFieldRestrictionsAsync(const QString& userID, AssetAPIType type,
                                                                 StopToken stop);
    static Task<KRT_ControlledValues> GetControlledValuesAsync(StopToken stop);
    static Task<std::optional<KRT_Event>> GetEvent(QString eventID, StopToken stop);
    static Task<DO_Briefs> GetBriefsAsync(StopToken stop);

    // Keywords

    static Task<> SetKeywordsLocaleAsync(const Language& language, StopToken stop);
    /// Returns the terms of the agency's vocabulary that match each keyword. The keywords are in the user's keyword
    /// language, unless `locale` names another one.
    static Task<KRT_SubmissionKeywords> GetSubmissionKeywordsAsync(QStringList keywords, StopToken stop,
                                                                   QString locale = {});
    static Task<KRT_KeywordSuggestions> GetKeywordSuggestionsAsync(const QString& query, StopToken stop);

    // Batches

    /// Returns one page of the portal's list of batches. The first page has the number 1. Pass the user's integration
    /// ID, which GetAccountAsync returns, to get only the batches of this user. Without it, the portal doesn't filter
    /// the list.
    static Task<KRT_SubmissionBatches> GetSubmissionBatchesAsync(int page, const QString& integrationID,
                                                                 StopToken stop);
    static Task<KRT_SubmissionBatch> GetSubmissionBatchAsync(const QString& batchID, StopToken stop);
    static Task<KRT_SubmissionBatch> CreateSubmissionBatchAsync(const Batch& batch, StopToken stop);
    static Task<KRT_SubmissionBatch> UpdateSubmissionBatchAsync(const Batch& batch, StopToken stop);
    static Task<KRT_Contributions> GetContributionsAsync(const QString& batchID, StopToken stop);
    static Task<KRT_Reviews> GetReviewsAsync(const QString& batchID, StopToken stop);
    static Task<KRT_Releases> GetReleaseMetadataAsync(const QString& batchID, StopToken stop);

    // Contributions

    /// Creates a contribution, the portal's record of an asset. The portal can create only one at a time, so further
    /// calls wait until this one has finished.
    static Task<KRT_ContributionIngestionResult> CreateContributionAsync(const Asset& asset, const QString& bucket,
                                                                         StopToken stop);
    static Task<> ReplaceContributionAsync(const Asset& asset, const QString& bucket, bool raster, StopToken stop);
    /// Returns the address to which one part of a file can be uploaded. The first part has the number 1. Throws
    /// APIContributionNotFoundException if the portal has no such contribution.
    static Task<KRT_ContributionAuth> AuthorizeContributionAsync(QString contributionID, int part, QString digest,
                                                                 bool raster, StopToken stop);
    /// Tells the portal that all parts of a file are uploaded.
    static Task<> UpdateContributionAsync(const QString& contributionID, std::vector<ETag> parts, bool raster,
                                          StopToken stop);
    /// Sends the fields with edits that the portal doesn't have yet. If the portal hasn't read the asset's file yet,
    /// sends all fields, because reading the file may overwrite them. Returns the contribution with all its fields.
    static Task<KRT_Contribution> UpdateContributionMetadataAsync(
        const Asset& asset, const std::optional<std::vector<KRT_SubmissionTermUpdate>>& keywords, StopToken stop);
    static Task<> SubmitContributionAsync(const Asset& asset, StopToken stop);
    static Task<KRT_Contribution> GetContributionAsync(const QString& batchID, const QString& contributionID,
                                                       StopToken stop);
    static Task<KRT_Contribution> GetUploadSignatureAsync(const QString& batchID, const QString& contributionID,
                                                          StopToken stop);
    static Task<> DeleteContributionAsync(const QString& batchID, const QString& contributionID, StopToken stop);
    /// Deletes a contribution that is no longer needed. Can't be cancelled, and returns false instead of throwing.
    static Task<bool> SafeDeleteContributionAsync(const QString& batchID, const QString& contributionID);

    // Releases

    static Task<KRT_Release> CreateReleaseAsync(const Batch& batch, const Release& release, StopToken stop);
    static Task<KRT_ReleaseAuth> AuthorizeReleaseAsync(const QString& releaseID, int part, const QString& digest,
                                                       StopToken stop);
    /// Tells the portal that all parts of the release's file are uploaded.
    static Task<> UpdateReleaseAsync(const QString& releaseID, std::vector<ETag> parts, StopToken stop);
    static Task<> DeleteReleaseAsync(const QString& batchID, const QString& releaseID, StopToken stop);
    static Task<bool> SafeDeleteReleaseAsync(const QString& batchID, const QString& releaseID);
    /// Links a release to a contribution. Also succeeds if they are already linked.
    static Task<> CreateReleaseAssociation(QString contributionID, QString releaseID, StopToken stop);
    static Task<> DeleteReleaseAssociation(QString contributionID, QString releaseID, bool ignoreFailure,
                                           StopToken stop);
};

} // namespace Velmora

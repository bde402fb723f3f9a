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

/// All that the portal's API can be asked. Each reports its failure and throws as KRT does. None changes the catalogue.
/// Records are read at once: they may change or go while the answer is awaited. IDs are the portal's.
class KRTCmd {
public:
    using StopToken = std::stop_token;

    // The account

    /// A sign-in that isn't the account's comes as its headers.
    static Task<KRT_UserAccount> GetAccountAsync(const QString& accountID, StopToken stop,
                                                 const HttpHeaders& signIn = {});
    static Task<KRT_FieldRestrictions> GetFieldRestrictionsAsync(const QString& userID, AssetAPIType type,
                                                                 StopToken stop);
    static Task<KRT_ControlledValues> GetControlledValuesAsync(StopToken stop);
    static Task<std::optional<KRT_Event>> GetEvent(QString eventID, StopToken stop);
    static Task<DO_Briefs> GetBriefsAsync(StopToken stop);

    // Keywords

    static Task<> SetKeywordsLocaleAsync(const Language& language, StopToken stop);
    /// In the keyword language, unless a locale is given.
    static Task<KRT_SubmissionKeywords> GetSubmissionKeywordsAsync(QStringList keywords, StopToken stop,
                                                                   QString locale = {});
    static Task<KRT_KeywordSuggestions> GetKeywordSuggestionsAsync(const QString& query, StopToken stop);

    // Batches

    /// Pages count from 1. The filter is the account's integration ID, or empty.
    static Task<KRT_SubmissionBatches> GetSubmissionBatchesAsync(int page, const QString& filter, StopToken stop);
    static Task<KRT_SubmissionBatch> GetSubmissionBatchAsync(const QString& batchID, StopToken stop);
    static Task<KRT_SubmissionBatch> CreateSubmissionBatchAsync(const Batch& batch, StopToken stop);
    static Task<KRT_SubmissionBatch> UpdateSubmissionBatchAsync(const Batch& batch, StopToken stop);
    static Task<KRT_Contributions> GetContributionsAsync(const QString& batchID, StopToken stop);
    static Task<KRT_Reviews> GetReviewsAsync(const QString& batchID, StopToken stop);
    static Task<KRT_Releases> GetReleaseMetadataAsync(const QString& batchID, StopToken stop);

    // Contributions

    /// The portal creates one at a time, so callers take turns.
    static Task<KRT_ContributionIngestionResult> CreateContributionAsync(const Asset& asset, const QString& bucket,
                                                                         StopToken stop);
    static Task<> ReplaceContributionAsync(const Asset& asset, const QString& bucket, bool raster, StopToken stop);
    /// Parts count from 1. Throws APIContributionNotFoundException when the portal has no such contribution.
    static Task<KRT_ContributionAuth> AuthorizeContributionAsync(QString contributionID, int part, QString digest,
                                                                 bool raster, StopToken stop);
    static Task<> UpdateContributionAsync(const QString& contributionID, std::vector<ETag> parts, bool raster,
                                          StopToken stop);
    /// Sends what the portal lacks of the asset, or all of it (KRT_Contribution_PUT). The answer is the whole
    /// contribution.
    static Task<KRT_Contribution> UpdateContributionMetadataAsync(
        const Asset& asset, const std::optional<std::vector<KRT_SubmissionTermUpdate>>& keywords, StopToken stop);
    static Task<> SubmitContributionAsync(const Asset& asset, StopToken stop);
    static Task<KRT_Contribution> GetContributionAsync(const QString& batchID, const QString& contributionID,
                                                       StopToken stop);
    static Task<KRT_Contribution> GetUploadSignatureAsync(const QString& batchID, const QString& contributionID,
                                                          StopToken stop);
    static Task<> DeleteContributionAsync(const QString& batchID, const QString& contributionID, StopToken stop);
    /// For cleaning up: it can't be cancelled, and a failure is just false.
    static Task<bool> SafeDeleteContributionAsync(const QString& batchID, const QString& contributionID);

    // Releases

    static Task<KRT_Release> CreateReleaseAsync(const Batch& batch, const Release& release, StopToken stop);
    static Task<KRT_ReleaseAuth> AuthorizeReleaseAsync(const QString& releaseID, int part, const QString& digest,
                                                       StopToken stop);
    static Task<> UpdateReleaseAsync(const QString& releaseID, std::vector<ETag> parts, StopToken stop);
    static Task<> DeleteReleaseAsync(const QString& batchID, const QString& releaseID, StopToken stop);
    static Task<bool> SafeDeleteReleaseAsync(const QString& batchID, const QString& releaseID);
    /// It is no failure that the two belong together already.
    static Task<> CreateReleaseAssociation(QString contributionID, QString releaseID, StopToken stop);
    static Task<> DeleteReleaseAssociation(QString contributionID, QString releaseID, bool ignoreFailure,
                                           StopToken stop);
};

} // namespace Velmora

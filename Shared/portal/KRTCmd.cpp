#include "portal/KRTCmd.h"

#include "catalogue/Asset.h"
#include "catalogue/Language.h"
#include "portal/KRT.h"
#include "portal/KRT_Contribution_PUT.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "services/Addresses.h"
#include "services/DO_Briefs.h"

namespace Velmora {

namespace {

namespace Path = PortalProtocol::Path;
namespace Marker = PortalProtocol::Marker;
using enum AppEvent;
using StopToken = KRTCmd::StopToken;

HttpRequest MakeGetRequest(QString address) {
    return {.address = std::move(address)};
}

HttpRequest MakeRequest(const char* method, QString address) {
    return {.method = method, .address = std::move(address)};
}

HttpRequest MakeJsonRequest(const char* method, QString address, const auto& message) {
    return {.method = method, .address = std::move(address), .body = HttpBody::Json(API::Serialize(message))};
}

template <typename T>
Task<T> SendAndParse(AppEvent failureEvent, HttpRequest request, StopToken stop, QString content = {}) {
    return ReportFailureAs(failureEvent, KRT::ClientSendAndParseAsync<T>(std::move(request), std::move(stop)),
                           std::move(content));
}

Task<> Send(AppEvent failureEvent, HttpRequest request, StopToken stop, QString content = {}) {
    co_await SendAndParse<APIVoid>(failureEvent, std::move(request), std::move(stop), std::move(content));
}

Task<> SendOnce(AppEvent failureEvent, HttpRequest request, StopToken stop) {
    co_await ReportFailureAs(failureEvent, KRT::SendOnceAsync<APIVoid>(std::move(request), std::move(stop)));
}

/// Reports that a request could not be built, and returns a task that throws this failure when it is awaited. So
/// callers handle it like a failure of the request itself.
template <typename T = void>
Task<T> MakeFailedTask(AppEvent failureEvent, std::exception_ptr failure) {
    VL::ReportAppEvent(failureEvent, failure);
    co_await Yield();
    std::rethrow_exception(failure);
}

QString GetBatchID(const Asset& asset) {
    const auto batch = asset.Batch();
    if (!batch)
        throw Exception(Env::rsc(Phrase::AssetWithoutBatch));
    return batch->KRTID();
}

/// Calls `send`, which builds and starts the request. If `send` throws, returns a task that throws this exception when
/// it is awaited. This function is no coroutine, so `send` can safely read the caller's asset or batch.
template <typename T = void>
Task<T> StartRequest(AppEvent failureEvent, const auto& send) {
    try {
        return send();
    } catch (const std::exception&) {
        return MakeFailedTask<T>(failureEvent, std::current_exception());
    }
}

Task<KRT_SubmissionBatch> WriteBatch(AppEvent failureEvent, HttpRequest request, StopToken stop) {
    try {
        auto answer = co_await SendAndParse<KRT_SubmissionBatch>(failureEvent, std::move(request), std::move(stop));
        if (answer.IsRefusal())
            throw APIHttpException(200, answer.ErrorStr());
        // The caller stores this ID in its batch. With an empty ID, the batch would lose the link to its record on the
        // portal.
        if (answer.id.isEmpty())
            throw APIParseException(nullptr);
        co_return answer;
    } catch (const Exception& e) {
        if (e.Message().contains(Marker::BatchNameTaken))
            throw APIKRTException(Env::rsc(Phrase::BatchNotAccepted));
        throw;
    }
}

struct CreationLock {
    std::shared_ptr<AsyncMutex> mutex = std::make_shared<AsyncMutex>();
};

Task<KRT_ContributionIngestionResult> CreateOneAtATime(HttpRequest request, StopToken stop) {
    try {
        const auto mutex = Singleton<CreationLock>::Instance().mutex;
        const auto guard = co_await mutex->LockAsync(stop);
        co_return co_await KRT::SendOnceAsync<KRT_ContributionIngestionResult>(std::move(request), stop);
    } catch (const APIHttpException& e) {
        const bool isTemporary = e.Status() == 400 && e.Text().contains(Marker::CreationBusy);
        VL::ReportAppEvent(CreateContributionRefused, std::current_exception(),
                           (isTemporary ? "Worth another attempt: " : "Final: ") + e.Message());
        // Callers try again after status 500, but not after 400.
        if (isTemporary)
            throw APIHttpException(500, e.Text());
        throw;
    } catch (const std::exception&) {
        VL::ReportAppEvent(CreateContributionFailed, std::current_exception());
        throw;
    }
}

/// Throws unless the answer contains the contribution with this ID. Otherwise, an empty answer would look as if
/// somebody had cleared all fields on the portal.
Task<KRT_Contribution> RequireMatchingID(QString id, Task<KRT_Contribution> task) {
    auto contribution = co_await std::move(task);
    if (contribution.id != id)
        throw APIParseException(nullptr);
    co_return contribution;
}

/// Deletes a contribution or release of a batch. Refuses an empty ID, since the address would then mean all
/// contributions or releases of the batch.
Task<> Delete(AppEvent failureEvent, QStringView path, const QString& batchID, const QString& id, StopToken stop) {
    if (batchID.isEmpty() || id.isEmpty())
        return MakeFailedTask(
            failureEvent,
            std::make_exception_ptr(Exception(QStringLiteral("Can't delete \"%1\" of batch \"%2\"").arg(id, batchID))));
    return StartRequest(
        failureEvent, [&] { return Send(failureEvent, MakeRequest("DELETE", BuildAddress(path, batchID, id)), stop); });
}

/// Waits for the task, and returns false if it throws. The task has reported the failure itself.
Task<bool> Succeeds(Task<> task) {
    try {
        co_await std::move(task);
        co_return true;
    } catch (const std::exception&) {
        co_return false;
    }
}

std::vector<ETag> SortParts(std::vector<ETag> parts) {
    std::ranges::sort(parts, {}, &ETag::part_number);
    return parts;
}

/// Returns the type of batch that each request about keywords must contain. The portal finds the same keywords for
/// photos, illustrations and videos, so this is always the type for photos.
QString GetKeywordSubmissionType() {
    return KRT_SubmissionBatchCreate::BatchTypeToString(BatchType::Photo);
}

} // namespace

// The account

Task<KRT_UserAccount> KRTCmd::GetAccountAsync(const QString& accountID, StopToken stop, const HttpHeaders& signIn) {
    return SendAndParse<KRT_UserAccount>(GetAccountFailed,
                                         {.address = BuildAddress(Path::Account, accountID), .headers = signIn}, stop);
}

Task<KRT_FieldRestrictions> KRTCmd::GetFieldRestrictionsAsync(const QString& userID, AssetAPIType type,
                                                              StopToken stop) {
    const QString address = BuildAddress(Path::FieldRestrictions, userID, Enum<AssetAPIType>::GetName(type).toString());
    return SendAndParse<KRT_FieldRestrictions>(GetFieldRestrictionsFailed, MakeGetRequest(address), stop);
}

Task<KRT_ControlledValues> KRTCmd::GetControlledValuesAsync(StopToken stop) {
    return ReportFailureAs(GetControlledValuesFailed,
                           KRT::ClientSendAndParseAsync<KRT_ControlledValues>(
                               MakeGetRequest(Path::ControlledValues.toString()), stop, PortalAnswer));
}

Task<std::optional<KRT_Event>> KRTCmd::GetEvent(QString eventID, StopToken stop) {
    const auto answer =
        co_await SendAndParse<KRT_Events>(GetEventFailed, MakeGetRequest(BuildAddress(Path::Event, eventID)), stop);
    co_return answer.events.empty() ? std::nullopt : std::optional(answer.events.front());
}

Task<DO_Briefs> KRTCmd::GetBriefsAsync(StopToken stop) {
    return SendAndParse<DO_Briefs>(GetPortalBriefsFailed, MakeGetRequest(Path::Briefs.toString()), stop);
}

// Keywords

Task<> KRTCmd::SetKeywordsLocaleAsync(const Language& language, StopToken stop) {
    return Send(SetKeywordsLocaleFailed, MakeRequest("PUT", BuildAddress(Path::KeywordsLocale, language.Locale)), stop);
}

Task<KRT_SubmissionKeywords> KRTCmd::GetSubmissionKeywordsAsync(QStringList keywords, StopToken stop, QString locale) {
    QStringList encoded;
    for (const QString& keyword : keywords)
        encoded += EncodeQueryValue(keyword);
    auto request = MakeGetRequest(
        Path::KeywordLookup.arg(GetKeywordSubmissionType(), encoded.join(PortalProtocol::KeywordSeparator)));
    if (!locale.isEmpty())
        request.headers.Set(PortalProtocol::Header::Language, locale.toLatin1());
    try {
        auto answer = co_await KRT::ClientSendAndParseAsync<KRT_SubmissionKeywords>(std::move(request), stop);
        // Without this check, an answer without `keywords` would look as if the vocabulary had none of these keywords.
        if (!answer.keywords)
            throw APIParseException(nullptr);
        co_return answer;
    } catch (const std::exception&) {
        if (!stop.stop_requested())
            VL::ReportAppEvent(GetSubmissionKeywordsFailed, std::current_exception(),
                               "Keywords: " + keywords.join(", "));
        throw;
    }
}

Task<KRT_KeywordSuggestions> KRTCmd::GetKeywordSuggestionsAsync(const QString& query, StopToken stop) {
    return SendAndParse<KRT_KeywordSuggestions>(
        GetKeywordSuggestionsFailed,
        MakeGetRequest(Path::KeywordSuggestions.arg(GetKeywordSubmissionType(), EncodeQueryValue(query))), stop);
}

// Batches

Task<KRT_SubmissionBatches> KRTCmd::GetSubmissionBatchesAsync(int page, const QString& integrationID, StopToken stop) {
    const QString address =
        Path::BatchPage.arg(QString::number(PortalProtocol::BatchPageSize), QString::number(page),
                            integrationID.isEmpty() ? QString() : BuildAddress(Path::BatchFilter, integrationID));
    return SendAndParse<KRT_SubmissionBatches>(GetBatchesFailed, MakeGetRequest(address), stop);
}

Task<KRT_SubmissionBatch> KRTCmd::GetSubmissionBatchAsync(const QString& batchID, StopToken stop) {
    return SendAndParse<KRT_SubmissionBatch>(GetBatchFailed, MakeGetRequest(BuildAddress(Path::Batch, batchID)), stop);
}

Task<KRT_SubmissionBatch> KRTCmd::CreateSubmissionBatchAsync(const Batch& batch, StopToken stop) {
    return WriteBatch(CreateBatchFailed,
                      MakeJsonRequest("POST", Path::Batches.toString(), KRT_SubmissionBatchCreate(batch)), stop);
}

Task<KRT_SubmissionBatch> KRTCmd::UpdateSubmissionBatchAsync(const Batch& batch, StopToken stop) {
    return WriteBatch(
        UpdateBatchFailed,
        MakeJsonRequest("PUT", BuildAddress(Path::Batch, batch.KRTID()), KRT_SubmissionBatchUpdate(batch)), stop);
}

Task<KRT_Contributions> KRTCmd::GetContributionsAsync(const QString& batchID, StopToken stop) {
    return SendAndParse<KRT_Contributions>(GetContributionsFailed,
                                           MakeGetRequest(BuildAddress(Path::BatchContributions, batchID)), stop,
                                           "Batch " + batchID);
}

Task<KRT_Reviews> KRTCmd::GetReviewsAsync(const QString& batchID, StopToken stop) {
    return SendAndParse<KRT_Reviews>(GetReviewsFailed, MakeGetRequest(BuildAddress(Path::BatchReviews, batchID)), stop);
}

Task<KRT_Releases> KRTCmd::GetReleaseMetadataAsync(const QString& batchID, StopToken stop) {
    return SendAndParse<KRT_Releases>(GetReleasesFailed, MakeGetRequest(BuildAddress(Path::BatchReleases, batchID)),
                                      stop);
}

// Contributions

Task<KRT_ContributionIngestionResult> KRTCmd::CreateContributionAsync(const Asset& asset, const QString& bucket,
                                                                      StopToken stop) {
    return StartRequest<KRT_ContributionIngestionResult>(CreateContributionFailed, [&] {
        const KRT_ContributionCreate message = {GetBatchID(asset), bucket, KRT_ContributionFiles(asset)};
        return CreateOneAtATime(MakeJsonRequest("POST", Path::Contributions.toString(), message), stop);
    });
}

Task<> KRTCmd::ReplaceContributionAsync(const Asset& asset, const QString& bucket, bool raster, StopToken stop) {
    const QString address = Path::Replace.arg(EncodePathSegment(asset.KRTID()), EncodePathSegment(bucket),
                                              raster ? Path::RasterSuffix : QStringView());
    return Send(ReplaceContributionFailed, MakeRequest("PUT", address), stop);
}

Task<KRT_ContributionAuth> KRTCmd::AuthorizeContributionAsync(QString contributionID, int part, QString digest,
                                                              bool raster, StopToken stop) {
    const QString address =
        BuildAddress(Path::ContributionPart, contributionID, QString::number(part), digest, raster ? "true" : "false");
    try {
        co_return co_await SendAndParse<KRT_ContributionAuth>(AuthorizeContributionFailed, MakeGetRequest(address),
                                                              stop);
    } catch (const APIHttpException& e) {
        if (e.Status() == 404)
            throw APIContributionNotFoundException();
        throw;
    }
}

Task<> KRTCmd::UpdateContributionAsync(const QString& contributionID, std::vector<ETag> parts, bool raster,
                                       StopToken stop) {
    const KRT_ContributionUpdate message = {contributionID, SortParts(std::move(parts)), raster};
    return Send(UpdateContributionFailed,
                MakeJsonRequest("PUT", BuildAddress(Path::ContributionComplete, contributionID), message), stop);
}

Task<KRT_Contribution> KRTCmd::UpdateContributionMetadataAsync(
    const Asset& asset, const std::optional<std::vector<KRT_SubmissionTermUpdate>>& keywords, StopToken stop) {
    return StartRequest<KRT_Contribution>(UpdateMetadataFailed, [&] {
        const QString address = BuildAddress(Path::Contribution, GetBatchID(asset), asset.KRTID());
        const KRT_ContributionUpdateMetadata message = {{asset, keywords}};
        return SendAndParse<KRT_Contribution>(UpdateMetadataFailed, MakeJsonRequest("PUT", address, message), stop);
    });
}

Task<> KRTCmd::SubmitContributionAsync(const Asset& asset, StopToken stop) {
    return StartRequest(SubmitContributionFailed, [&] {
        return SendOnce(SubmitContributionFailed,
                        MakeRequest("PUT", BuildAddress(Path::Submit, GetBatchID(asset), asset.KRTID())), stop);
    });
}

Task<KRT_Contribution> KRTCmd::GetContributionAsync(const QString& batchID, const QString& contributionID,
                                                    StopToken stop) {
    return RequireMatchingID(
        contributionID,
        SendAndParse<KRT_Contribution>(
            GetContributionFailed, MakeGetRequest(BuildAddress(Path::Contribution, batchID, contributionID)), stop));
}

Task<KRT_Contribution> KRTCmd::GetUploadSignatureAsync(const QString& batchID, const QString& contributionID,
                                                       StopToken stop) {
    return SendAndParse<KRT_Contribution>(
        GetUploadSignatureFailed, MakeGetRequest(BuildAddress(Path::Contribution, batchID, contributionID)), stop);
}

Task<> KRTCmd::DeleteContributionAsync(const QString& batchID, const QString& contributionID, StopToken stop) {
    return Delete(DeleteContributionFailed, Path::Contribution, batchID, contributionID, stop);
}

Task<bool> KRTCmd::SafeDeleteContributionAsync(const QString& batchID, const QString& contributionID) {
    return Succeeds(DeleteContributionAsync(batchID, contributionID, {}));
}

// Releases

Task<KRT_Release> KRTCmd::CreateReleaseAsync(const Batch& batch, const Release& release, StopToken stop) {
    const KRT_ReleaseCreate message(batch, release);
    return ReportFailureAs(
        CreateReleaseFailed,
        KRT::SendOnceAsync<KRT_Release>(MakeJsonRequest("POST", Path::Releases.toString(), message), stop),
        "Date of birth: " + (message.model_date_of_birth ? Literals::Ellipsis.toString() : "none"));
}

Task<KRT_ReleaseAuth> KRTCmd::AuthorizeReleaseAsync(const QString& releaseID, int part, const QString& digest,
                                                    StopToken stop) {
    return SendAndParse<KRT_ReleaseAuth>(
        AuthorizeReleaseFailed,
        MakeGetRequest(BuildAddress(Path::ReleasePart, releaseID, QString::number(part), digest)), stop);
}

Task<> KRTCmd::UpdateReleaseAsync(const QString& releaseID, std::vector<ETag> parts, StopToken stop) {
    const KRT_ReleaseUpdate message = {releaseID, SortParts(std::move(parts))};
    return Send(UpdateReleaseFailed, MakeJsonRequest("PUT", BuildAddress(Path::ReleaseComplete, releaseID), message),
                stop);
}

Task<> KRTCmd::DeleteReleaseAsync(const QString& batchID, const QString& releaseID, StopToken stop) {
    return Delete(DeleteReleaseFailed, Path::Release, batchID, releaseID, stop);
}

Task<bool> KRTCmd::SafeDeleteReleaseAsync(const QString& batchID, const QString& releaseID) {
    return Succeeds(DeleteReleaseAsync(batchID, releaseID, {}));
}

Task<> KRTCmd::CreateReleaseAssociation(QString contributionID, QString releaseID, StopToken stop) {
    try {
        co_await KRT::ClientSendAndParseAsync<APIVoid>(
            MakeRequest("POST", BuildAddress(Path::ReleaseAssociation, contributionID, releaseID)), stop);
    } catch (const Exception& e) {
        if (e.Message().contains(Marker::AlreadyAssociated))
            co_return;
        VL::ReportAppEvent(LinkReleaseFailed, std::current_exception());
        throw;
    }
}

Task<> KRTCmd::DeleteReleaseAssociation(QString contributionID, QString releaseID, bool ignoreFailure, StopToken stop) {
    Task<> deletion = Send(UnlinkReleaseFailed,
                           MakeRequest("DELETE", BuildAddress(Path::ReleaseAssociation, contributionID, releaseID)),
                           stop, ignoreFailure ? "Ignored" : "Not ignored");
    if (ignoreFailure)
        co_await Succeeds(std::move(deletion));
    else
        co_await std::move(deletion);
}

} // namespace Velmora

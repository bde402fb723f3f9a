#include "portal/KRTCmd.h"

#include "catalogue/Asset.h"
#include "catalogue/Language.h"
#include "portal/KRT.h"
#include "portal/KRT_Contribution_PUT.h"
#include "portal/PortalWire.h"
#include "runtime/AppEvent.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "services/Addresses.h"
#include "services/DO_Briefs.h"

namespace Velmora {

namespace {

namespace Path = PortalWire::Path;
namespace Marker = PortalWire::Marker;
using enum AppEvent;
using Stop = KRTCmd::Stop;

HttpRequest Get(QString address) {
    return {.address = std::move(address)};
}

HttpRequest Bare(const char* method, QString address) {
    return {.method = method, .address = std::move(address)};
}

HttpRequest With(const char* method, QString address, const auto& message) {
    return {.method = method, .address = std::move(address), .body = HttpBody::Json(API::Serialize(message))};
}

template <typename T>
Task<T> Ask(AppEvent failed, HttpRequest request, Stop stop, QString content = {}) {
    return ReportingAs(failed, KRT::ClientSendAndParseAsync<T>(std::move(request), std::move(stop)),
                       std::move(content));
}

Task<> Tell(AppEvent failed, HttpRequest request, Stop stop, QString content = {}) {
    co_await Ask<APIVoid>(failed, std::move(request), std::move(stop), std::move(content));
}

Task<> SendOnce(AppEvent failed, HttpRequest request, Stop stop) {
    co_await ReportingAs(failed, KRT::SendOnceAsync<APIVoid>(std::move(request), std::move(stop)));
}

/// For a request that can't even be made. The failure comes where its answer is awaited.
template <typename T = void>
Task<T> Refuse(AppEvent failed, std::exception_ptr failure) {
    VL::ReportAppEvent(failed, failure);
    co_await Yield();
    std::rethrow_exception(failure);
}

QString BatchIDOf(const Asset& asset) {
    const auto batch = asset.Batch();
    if (!batch)
        throw Exception(Env::rsc(Phrase::AssetWithoutBatch));
    return batch->KRTID();
}

/// Makes the request at once, while the records that it is about are there.
template <typename T = void>
Task<T> Making(AppEvent failed, const auto& send) {
    try {
        return send();
    } catch (const std::exception&) {
        return Refuse<T>(failed, std::current_exception());
    }
}

Task<KRT_SubmissionBatch> WriteBatch(AppEvent failed, HttpRequest request, Stop stop) {
    try {
        auto answer = co_await Ask<KRT_SubmissionBatch>(failed, std::move(request), std::move(stop));
        if (answer.IsRefusal())
            throw APIHttpException(200, answer.ErrorStr());
        // It would cut the batch off from the portal.
        if (answer.id.isEmpty())
            throw APIParseException(nullptr);
        co_return answer;
    } catch (const Exception& e) {
        if (e.Message().contains(Marker::BatchNameTaken))
            throw APIKRTException(Env::rsc(Phrase::BatchNotAccepted));
        throw;
    }
}

struct CreationSlot {
    std::shared_ptr<Gate> gate = std::make_shared<Gate>();
};

Task<KRT_ContributionIngestionResult> CreateInTurn(HttpRequest request, Stop stop) {
    try {
        const auto gate = Singleton<CreationSlot>::Instance().gate;
        const auto pass = co_await gate->Enter(stop);
        co_return co_await KRT::SendOnceAsync<KRT_ContributionIngestionResult>(std::move(request), stop);
    } catch (const APIHttpException& e) {
        const bool mayPass = e.Status() == 400 && e.Text().contains(Marker::CreationBusy);
        VL::ReportAppEvent(CreateContributionRefused, std::current_exception(),
                           (mayPass ? "Worth another attempt: " : "Final: ") + e.Message());
        if (mayPass)
            throw APIHttpException(500, e.Text());
        throw;
    } catch (const std::exception&) {
        VL::ReportAppEvent(CreateContributionFailed, std::current_exception());
        throw;
    }
}

/// An empty answer would pass for a contribution that somebody has emptied.
Task<KRT_Contribution> About(QString id, Task<KRT_Contribution> asked) {
    auto contribution = co_await std::move(asked);
    if (contribution.id != id)
        throw APIParseException(nullptr);
    co_return contribution;
}

/// With an ID missing, the address would name more than is meant.
Task<> Delete(AppEvent failed, QStringView path, const QString& batchID, const QString& id, Stop stop) {
    if (batchID.isEmpty() || id.isEmpty())
        return Refuse(failed, std::make_exception_ptr(
                                  Exception(QStringLiteral("Can't delete \"%1\" of batch \"%2\"").arg(id, batchID))));
    return Making(failed, [&] { return Tell(failed, Bare("DELETE", AddressOf(path, batchID, id)), stop); });
}

Task<bool> Succeeds(Task<> reportedTask) {
    try {
        co_await std::move(reportedTask);
        co_return true;
    } catch (const std::exception&) {
        co_return false;
    }
}

std::vector<ETag> InOrder(std::vector<ETag> parts) {
    std::ranges::sort(parts, {}, &ETag::part_number);
    return parts;
}

/// Keywords are the same for all kinds, but each site has its own.
QString KeywordType() {
    return KRT_SubmissionBatchCreate::BatchTypeToString(BatchType::Photo);
}

} // namespace

// The account

Task<KRT_UserAccount> KRTCmd::GetAccountAsync(const QString& accountID, Stop stop, const HttpHeaders& signIn) {
    return Ask<KRT_UserAccount>(GetAccountFailed, {.address = AddressOf(Path::Account, accountID), .headers = signIn},
                                stop);
}

Task<KRT_FieldRestrictions> KRTCmd::GetFieldRestrictionsAsync(const QString& userID, AssetAPIType type, Stop stop) {
    const QString address = AddressOf(Path::FieldRestrictions, userID, Enum<AssetAPIType>::NameOf(type).toString());
    return Ask<KRT_FieldRestrictions>(GetFieldRestrictionsFailed, Get(address), stop);
}

Task<KRT_ControlledValues> KRTCmd::GetControlledValuesAsync(Stop stop) {
    return ReportingAs(GetControlledValuesFailed, KRT::ClientSendAndParseAsync<KRT_ControlledValues>(
                                                      Get(Path::ControlledValues.toString()), stop, PortalAnswer));
}

Task<std::optional<KRT_Event>> KRTCmd::GetEvent(QString eventID, Stop stop) {
    const auto answer = co_await Ask<KRT_Events>(GetEventFailed, Get(AddressOf(Path::Event, eventID)), stop);
    co_return answer.events.empty() ? std::nullopt : std::optional(answer.events.front());
}

Task<DO_Briefs> KRTCmd::GetBriefsAsync(Stop stop) {
    return Ask<DO_Briefs>(GetPortalBriefsFailed, Get(Path::Briefs.toString()), stop);
}

// Keywords

Task<> KRTCmd::SetKeywordsLocaleAsync(const Language& language, Stop stop) {
    return Tell(SetKeywordsLocaleFailed, Bare("PUT", AddressOf(Path::KeywordsLocale, language.Locale)), stop);
}

Task<KRT_SubmissionKeywords> KRTCmd::GetSubmissionKeywordsAsync(QStringList keywords, Stop stop, QString locale) {
    QStringList encoded;
    for (const QString& keyword : keywords)
        encoded += AsQueryValue(keyword);
    auto request = Get(Path::KeywordLookup.arg(KeywordType(), encoded.join(PortalWire::KeywordSeparator)));
    if (!locale.isEmpty())
        request.headers.Set(PortalWire::Header::Language, locale.toLatin1());
    try {
        auto answer = co_await KRT::ClientSendAndParseAsync<KRT_SubmissionKeywords>(std::move(request), stop);
        // It would pass for "the vocabulary has none of these".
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

Task<KRT_KeywordSuggestions> KRTCmd::GetKeywordSuggestionsAsync(const QString& query, Stop stop) {
    return Ask<KRT_KeywordSuggestions>(GetKeywordSuggestionsFailed,
                                       Get(Path::KeywordSuggestions.arg(KeywordType(), AsQueryValue(query))), stop);
}

// Batches

Task<KRT_SubmissionBatches> KRTCmd::GetSubmissionBatchesAsync(int page, const QString& filter, Stop stop) {
    const QString address = Path::BatchPage.arg(QString::number(PortalWire::BatchPageSize), QString::number(page),
                                                filter.isEmpty() ? QString() : AddressOf(Path::BatchFilter, filter));
    return Ask<KRT_SubmissionBatches>(GetBatchesFailed, Get(address), stop);
}

Task<KRT_SubmissionBatch> KRTCmd::GetSubmissionBatchAsync(const QString& batchID, Stop stop) {
    return Ask<KRT_SubmissionBatch>(GetBatchFailed, Get(AddressOf(Path::Batch, batchID)), stop);
}

Task<KRT_SubmissionBatch> KRTCmd::CreateSubmissionBatchAsync(const Batch& batch, Stop stop) {
    return WriteBatch(CreateBatchFailed, With("POST", Path::Batches.toString(), KRT_SubmissionBatchCreate(batch)),
                      stop);
}

Task<KRT_SubmissionBatch> KRTCmd::UpdateSubmissionBatchAsync(const Batch& batch, Stop stop) {
    return WriteBatch(UpdateBatchFailed,
                      With("PUT", AddressOf(Path::Batch, batch.KRTID()), KRT_SubmissionBatchUpdate(batch)), stop);
}

Task<KRT_Contributions> KRTCmd::GetContributionsAsync(const QString& batchID, Stop stop) {
    return Ask<KRT_Contributions>(GetContributionsFailed, Get(AddressOf(Path::BatchContributions, batchID)), stop,
                                  "Batch " + batchID);
}

Task<KRT_Reviews> KRTCmd::GetReviewsAsync(const QString& batchID, Stop stop) {
    return Ask<KRT_Reviews>(GetReviewsFailed, Get(AddressOf(Path::BatchReviews, batchID)), stop);
}

Task<KRT_Releases> KRTCmd::GetReleaseMetadataAsync(const QString& batchID, Stop stop) {
    return Ask<KRT_Releases>(GetReleasesFailed, Get(AddressOf(Path::BatchReleases, batchID)), stop);
}

// Contributions

Task<KRT_ContributionIngestionResult> KRTCmd::CreateContributionAsync(const Asset& asset, const QString& bucket,
                                                                      Stop stop) {
    return Making<KRT_ContributionIngestionResult>(CreateContributionFailed, [&] {
        const KRT_ContributionCreate message = {BatchIDOf(asset), bucket, KRT_ContributionFiles(asset)};
        return CreateInTurn(With("POST", Path::Contributions.toString(), message), stop);
    });
}

Task<> KRTCmd::ReplaceContributionAsync(const Asset& asset, const QString& bucket, bool raster, Stop stop) {
    const QString address = Path::Replace.arg(AsPathSegment(asset.KRTID()), AsPathSegment(bucket),
                                              raster ? Path::RasterSuffix : QStringView());
    return Tell(ReplaceContributionFailed, Bare("PUT", address), stop);
}

Task<KRT_ContributionAuth> KRTCmd::AuthorizeContributionAsync(QString contributionID, int part, QString digest,
                                                              bool raster, Stop stop) {
    const QString address =
        AddressOf(Path::ContributionPart, contributionID, QString::number(part), digest, raster ? "true" : "false");
    try {
        co_return co_await Ask<KRT_ContributionAuth>(AuthorizeContributionFailed, Get(address), stop);
    } catch (const APIHttpException& e) {
        if (e.Status() == 404)
            throw APIContributionNotFoundException();
        throw;
    }
}

Task<> KRTCmd::UpdateContributionAsync(const QString& contributionID, std::vector<ETag> parts, bool raster, Stop stop) {
    const KRT_ContributionUpdate message = {contributionID, InOrder(std::move(parts)), raster};
    return Tell(UpdateContributionFailed, With("PUT", AddressOf(Path::ContributionComplete, contributionID), message),
                stop);
}

Task<KRT_Contribution> KRTCmd::UpdateContributionMetadataAsync(
    const Asset& asset, const std::optional<std::vector<KRT_SubmissionTermUpdate>>& keywords, Stop stop) {
    return Making<KRT_Contribution>(UpdateMetadataFailed, [&] {
        const QString address = AddressOf(Path::Contribution, BatchIDOf(asset), asset.KRTID());
        const KRT_ContributionUpdateMetadata message = {{asset, keywords}};
        return Ask<KRT_Contribution>(UpdateMetadataFailed, With("PUT", address, message), stop);
    });
}

Task<> KRTCmd::SubmitContributionAsync(const Asset& asset, Stop stop) {
    return Making(SubmitContributionFailed, [&] {
        return SendOnce(SubmitContributionFailed, Bare("PUT", AddressOf(Path::Submit, BatchIDOf(asset), asset.KRTID())),
                        stop);
    });
}

Task<KRT_Contribution> KRTCmd::GetContributionAsync(const QString& batchID, const QString& contributionID, Stop stop) {
    return About(contributionID,
                 Ask<KRT_Contribution>(GetContributionFailed,
                                       Get(AddressOf(Path::Contribution, batchID, contributionID)), stop));
}

Task<KRT_Contribution> KRTCmd::GetUploadSignatureAsync(const QString& batchID, const QString& contributionID,
                                                       Stop stop) {
    return Ask<KRT_Contribution>(GetUploadSignatureFailed, Get(AddressOf(Path::Contribution, batchID, contributionID)),
                                 stop);
}

Task<> KRTCmd::DeleteContributionAsync(const QString& batchID, const QString& contributionID, Stop stop) {
    return Delete(DeleteContributionFailed, Path::Contribution, batchID, contributionID, stop);
}

Task<bool> KRTCmd::SafeDeleteContributionAsync(const QString& batchID, const QString& contributionID) {
    return Succeeds(DeleteContributionAsync(batchID, contributionID, {}));
}

// Releases

Task<KRT_Release> KRTCmd::CreateReleaseAsync(const Batch& batch, const Release& release, Stop stop) {
    const KRT_ReleaseCreate message(batch, release);
    return ReportingAs(CreateReleaseFailed,
                       KRT::SendOnceAsync<KRT_Release>(With("POST", Path::Releases.toString(), message), stop),
                       "Date of birth: " + (message.model_date_of_birth ? Literals::Ellipsis.toString() : "none"));
}

Task<KRT_ReleaseAuth> KRTCmd::AuthorizeReleaseAsync(const QString& releaseID, int part, const QString& digest,
                                                    Stop stop) {
    return Ask<KRT_ReleaseAuth>(AuthorizeReleaseFailed,
                                Get(AddressOf(Path::ReleasePart, releaseID, QString::number(part), digest)), stop);
}

Task<> KRTCmd::UpdateReleaseAsync(const QString& releaseID, std::vector<ETag> parts, Stop stop) {
    const KRT_ReleaseUpdate message = {releaseID, InOrder(std::move(parts))};
    return Tell(UpdateReleaseFailed, With("PUT", AddressOf(Path::ReleaseComplete, releaseID), message), stop);
}

Task<> KRTCmd::DeleteReleaseAsync(const QString& batchID, const QString& releaseID, Stop stop) {
    return Delete(DeleteReleaseFailed, Path::Release, batchID, releaseID, stop);
}

Task<bool> KRTCmd::SafeDeleteReleaseAsync(const QString& batchID, const QString& releaseID) {
    return Succeeds(DeleteReleaseAsync(batchID, releaseID, {}));
}

Task<> KRTCmd::CreateReleaseAssociation(QString contributionID, QString releaseID, Stop stop) {
    try {
        co_await KRT::ClientSendAndParseAsync<APIVoid>(
            Bare("POST", AddressOf(Path::ReleaseAssociation, contributionID, releaseID)), stop);
    } catch (const Exception& e) {
        if (e.Message().contains(Marker::AlreadyAssociated))
            co_return;
        VL::ReportAppEvent(LinkReleaseFailed, std::current_exception());
        throw;
    }
}

Task<> KRTCmd::DeleteReleaseAssociation(QString contributionID, QString releaseID, bool ignoreFailure, Stop stop) {
    Task<> deletion =
        Tell(UnlinkReleaseFailed, Bare("DELETE", AddressOf(Path::ReleaseAssociation, contributionID, releaseID)), stop,
             ignoreFailure ? "Ignored" : "Not ignored");
    if (ignoreFailure)
        co_await Succeeds(std::move(deletion));
    else
        co_await std::move(deletion);
}

} // namespace Velmora

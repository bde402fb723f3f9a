#include "upload/ReleaseUpload.h"

#include "catalogue/AssetTexts.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "upload/AWS.h"
#include "upload/ChunkedUpload.h"
#include "upload/RetrySchedule.h"

namespace Velmora {

namespace {

constexpr QChar EnhancedMark = u'+';
constexpr QChar PlainMark = u'-';

/// The portal may need some time to show that it has received a document. So ask for up to one minute.
constexpr int MaxPolls = 12;
constexpr qint64 PollPauseMs = 5'000;

/// Builds the key by which the program finds a release on the portal. The release's file name there already depends on
/// the document and on most data of the photographed person. The key adds what is missing: whether the person's
/// appearance was changed digitally.
QString BuildReleaseKey(const Release& release) {
    return (release.EnhancedAsBool() ? EnhancedMark : PlainMark) + release.GetFilenameForKRT();
}

bool HasKey(const KRT_Release& release, const QString& key) {
    const bool isEnhanced = key.startsWith(EnhancedMark);
    return release.file_name == key.sliced(1) && release.enhanced.value_or(isEnhanced) == isEnhanced;
}

/// True if the portal refuses to link a release, although it knows that release.
bool IsRefused(const std::exception_ptr& failure) {
    const auto* http = CastFailure<APIHttpException>(failure);
    return http && !http->WorthRetrying() && !IsNotFound(failure);
}

/// Returns the ID that the portal gave the release when it was created. The portal's own records have it in
/// `release_id`. Records that FindOrUploadReleaseAsync has made have it in `id`.
QString GetUploadID(const KRT_Release& release) {
    return release.release_id.isEmpty() ? release.id : release.release_id;
}

Task<QString> UploadChunkAsync(ChunkedUpload::Chunk chunk, QString releaseID, std::stop_token stop) {
    const auto target = co_await KRTCmd::AuthorizeReleaseAsync(releaseID, chunk.Number, chunk.Digest, stop);
    co_return co_await Singleton<AWS>::Instance().UploadWithProxyRetryAsync(
        target.upload_url, target.headers, chunk.Bytes, !Dbs::Options().Is(Switch::SkipAWSReleaseProxy), stop,
        chunk.OnBytesSent);
}

} // namespace

QStringList ReleaseUpload::GetKeysToFindReleasesOnPortal(const Asset& asset) {
    QStringList keys;
    for (const auto& release : asset.ReleaseRefs().Releases())
        keys << BuildReleaseKey(*release);
    return keys;
}

bool ReleaseUpload::AreReleasesLinkedToContribution(const Context& context) {
    const QStringList keys = GetKeysToFindReleasesOnPortal(*context.Asset);
    return context.Links.value(context.Asset->KRTID()).contains(QSet(keys.begin(), keys.end()))
           && !FindReleaseToUnlinkFromContribution(*context.Asset);
}

bool ReleaseUpload::HaveReleasesChanged(const Asset& asset) {
    const QStringList current = GetKeysToFindReleasesOnPortal(asset), linked = asset.LinkedReleases();
    return QSet(current.begin(), current.end()) != QSet(linked.begin(), linked.end());
}

std::optional<QString> ReleaseUpload::FindReleaseToUnlinkFromContribution(const Asset& asset) {
    const QStringList currentKeys = GetKeysToFindReleasesOnPortal(asset);
    for (const QString& key : asset.LinkedReleases())
        if (!currentKeys.contains(key))
            return key;
    return {};
}

Task<> ReleaseUpload::UploadReleasesAsync() {
    const auto job = CreateHistoryItem(AssetTexts::DescribeAction(Phrase::UploadingReleases, asset_));
    if (const auto failure = co_await CatchFailure(RunAndDetectDeletedContributionAsync(LinkReleasesAsync()))) {
        if (IsSubmittedAlready(failure))
            co_return QueueToFetchSubmissionResult();
        if (!isFailureInHistory_)
            AddToHistory(job, failure);
        LeaveQueue(AssetStatus::ReadyReleases, failure);
        std::rethrow_exception(failure);
    }
    QueueSubmissionIfEnabled();
    co_await SendUnsentEditsAsync();
}

Task<> ReleaseUpload::LinkReleasesAsync() {
    try {
        const auto lock = co_await context_.ReleaseMutex.LockAsync(stop_);
        co_await LinkAndUnlinkReleasesAsync();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::ReleasesUploadFailed, std::current_exception());
        throw;
    }
}

Task<> ReleaseUpload::LinkAndUnlinkReleasesAsync() {
    releasesOnPortal_ = co_await KRTCmd::GetReleaseMetadataAsync(BatchKRTID(), stop_);
    const QString contributionID = asset_.KRTID();
    context_.Links.remove(contributionID);
    for (;;) {
        if (const auto release = FindReleaseToLinkToContribution()) {
            const QString key = BuildReleaseKey(*release);
            co_await LinkReleaseToContributionAsync(*release);
            context_.Links[contributionID] << key;
        } else if (const auto staleKey = FindReleaseToUnlinkFromContribution(asset_)) {
            co_await UnlinkReleasesFromContributionAsync(*staleKey, {});
            QStringList linkedKeys = asset_.LinkedReleases();
            linkedKeys.removeAll(*staleKey);
            asset_.SetLinkedReleasesAndNotify(linkedKeys);
            context_.Links[contributionID].remove(*staleKey);
        } else {
            co_return;
        }
    }
}

std::shared_ptr<Release> ReleaseUpload::FindReleaseToLinkToContribution() const {
    const QSet<QString> linked = context_.Links.value(asset_.KRTID());
    for (const auto& release : asset_.ReleaseRefs().Releases())
        if (!linked.contains(BuildReleaseKey(*release)))
            return release;
    return {};
}

Task<> ReleaseUpload::LinkReleaseToContributionAsync(Release release) {
    const QString key = BuildReleaseKey(release);
    for (bool isRetry = false;; isRetry = true) {
        const QString id = co_await UploadReleaseWithRetriesAsync(release);
        co_await SaveReleaseKeyBeforeLinkingAsync(key);
        // The portal may have further copies of this release, and a copy from an interrupted upload has no document. So
        // first remove the contribution's links to these copies.
        co_await UnlinkReleasesFromContributionAsync(key, id);
        const auto failure = co_await CatchFailure(KRTCmd::CreateReleaseAssociation(asset_.KRTID(), id, stop_));
        if (!failure)
            co_return;
        if (isRetry || !IsRefused(failure) || !co_await ForgetUploadIfPortalLostFileAsync(key, id))
            std::rethrow_exception(failure);
    }
}

/// Checks whether the portal may have lost the document of a release. If so, forgets the release, so that it is
/// uploaded again, and returns true.
Task<bool> ReleaseUpload::ForgetUploadIfPortalLostFileAsync(QString releaseKey, QString idOnPortal) {
    const auto isLost = [&](const KRT_Release& release) { return release.id == idOnPortal && !release.HasDocument(); };
    if (std::ranges::none_of(releasesOnPortal_, isLost))
        co_return false;
    // The portal may have linked the release nevertheless, if the answer to the first request was lost and the second
    // one was refused. So remove this link. Otherwise, the contribution would have two copies of the release.
    co_await UnlinkReleasesFromContributionAsync(releaseKey, {});
    std::erase_if(releasesOnPortal_, isLost);
    SetBegunReleaseID(releaseKey, {});
    co_return true;
}

/// Stores in the asset that its contribution is possibly linked to this release. This is saved before the program sends
/// the request for the link, because it can't ask the portal later which releases are linked.
Task<> ReleaseUpload::SaveReleaseKeyBeforeLinkingAsync(QString key) {
    const QStringList linkedKeys = asset_.LinkedReleases();
    if (linkedKeys.contains(key))
        co_return;
    asset_.SetLinkedReleasesAndNotify(linkedKeys + QStringList(key));
    co_await SaveCatalogueOrThrowAsync();
}

Task<> ReleaseUpload::UnlinkReleasesFromContributionAsync(QString key, QString exceptID) {
    for (const KRT_Release& release : releasesOnPortal_) {
        if (!HasKey(release, key) || release.id == exceptID)
            continue;
        const auto failure =
            co_await CatchFailure(KRTCmd::DeleteReleaseAssociation(asset_.KRTID(), release.id, false, stop_));
        if (failure && !IsNotFound(failure))
            std::rethrow_exception(failure);
    }
}

Task<QString> ReleaseUpload::UploadReleaseWithRetriesAsync(Release release) {
    for (RetrySchedule attempts({2'000});; co_await attempts.PauseAsync(stop_)) {
        const bool isRetry = attempts.GetRetryNumber() > 0;
        HistoryItem job(HistoryItemType::Upload);
        job.Action = Env::rsc(isRetry ? Phrase::UploadingReleaseAgain : Phrase::UploadingRelease, release.Name());
        try {
            // The first attempt may have succeeded although its answer was lost. So get the list of releases again.
            if (isRetry)
                releasesOnPortal_ = co_await KRTCmd::GetReleaseMetadataAsync(BatchKRTID(), stop_);
            const QString id = co_await FindOrUploadReleaseAsync(release);
            AddToHistory(job, nullptr);
            co_return id;
        } catch (...) {
            const auto failure = std::current_exception();
            VL::ReportAppEvent(AppEvent::ReleaseUploadFailed, failure);
            AddToHistory(job, failure);
            // Usually, an APIFatalException would occur again. But here it means that the program couldn't save the
            // catalogue or read the document, and both may work after the pause. After an AddressRefused, the next
            // attempt gets a new URL for the upload.
            const bool mayBeTemporary = CastFailure<APIFatalException>(failure) || CastFailure<AddressRefused>(failure);
            if (!attempts.ShouldRetryAfter(failure, mayBeTemporary)) {
                isFailureInHistory_ = true;
                throw;
            }
        }
    }
}

Task<QString> ReleaseUpload::FindOrUploadReleaseAsync(Release release) {
    const QString key = BuildReleaseKey(release);
    QString id = co_await FindUploadedReleaseAsync(key);
    if (!id.isEmpty())
        co_return id;

    co_await RetryWhileBusyAsync([&] { return CreateReleaseAsync(release, &id); }, stop_);
    if (const auto failure = co_await CatchFailure(UploadFileAsync(release, id))) {
        if (co_await KRTCmd::SafeDeleteReleaseAsync(BatchKRTID(), id))
            SetBegunReleaseID(key, {});
        std::rethrow_exception(failure);
    }
    SetBegunReleaseID(key, id);
    KRT_Release& added = releasesOnPortal_.emplace_back();
    added.id = id;
    added.file_name = release.GetFilenameForKRT();
    added.enhanced = release.EnhancedAsBool();
    co_return id;
}

/// Returns the ID of the release if the portal already has its document. Otherwise returns an empty text, and the
/// release has to be uploaded.
Task<QString> ReleaseUpload::FindUploadedReleaseAsync(QString key) {
    for (int poll = 0;; ++poll) {
        const auto begunID = GetBegunReleaseID(key);
        bool isListed = false;
        for (const KRT_Release& release : releasesOnPortal_) {
            if (!HasKey(release, key))
                continue;
            if (release.HasDocument())
                SetBegunReleaseID(key, {});
            if (release.HasDocument() || GetUploadID(release) == begunID)
                co_return release.id;
            isListed = true;
        }
        // The caller uploads the release if this function returns an empty text. Return it at once if the portal
        // doesn't list the release, or if this program's own upload was interrupted (`begunID` is then an empty text).
        // Otherwise, another computer may be uploading the release right now. So first wait up to a minute for its
        // document.
        if (begunID == QString() || !isListed || poll == MaxPolls)
            co_return QString();
        co_await Delay(PollPauseMs, stop_);
        releasesOnPortal_ = co_await KRTCmd::GetReleaseMetadataAsync(BatchKRTID(), stop_);
    }
}

/// Deletes the releases with this key that have no document. An earlier attempt has left them: its answer was lost, or
/// the upload was interrupted.
Task<> ReleaseUpload::DeleteIncompleteReleasesAsync(QString key) {
    releasesOnPortal_ = co_await KRTCmd::GetReleaseMetadataAsync(BatchKRTID(), stop_);
    const auto isIncomplete = [&](const KRT_Release& release) {
        return HasKey(release, key) && !release.HasDocument();
    };
    for (const KRT_Release& release : releasesOnPortal_)
        if (isIncomplete(release))
            co_await KRTCmd::SafeDeleteReleaseAsync(BatchKRTID(), GetUploadID(release));
    std::erase_if(releasesOnPortal_, isIncomplete);
}

Task<> ReleaseUpload::CreateReleaseAsync(Release release, QString* id) {
    const QString key = BuildReleaseKey(release);
    if (GetBegunReleaseID(key) == QString())
        co_await DeleteIncompleteReleasesAsync(key);
    SetBegunReleaseID(key, QString());
    // Save that this program is creating the release. If the upload is interrupted, the next attempt then knows that it
    // may delete the incomplete release.
    co_await SaveCatalogueOrThrowAsync();
    const auto batch = asset_.Batch();
    if (!batch)
        throw Exception(Env::rsc(Phrase::AssetDeletedMeanwhile));
    try {
        *id = (co_await KRTCmd::CreateReleaseAsync(*batch, release, stop_)).release_id;
        if (id->isEmpty())
            throw APIParseException(nullptr);
    } catch (const APIHttpException& refusal) {
        if (!refusal.WorthRetrying())
            SetBegunReleaseID(key, {});
        throw;
    }
}

std::optional<QString> ReleaseUpload::GetBegunReleaseID(const QString& key) const {
    const auto batch = asset_.Batch();
    if (!batch || !batch->Data().BegunReleases.contains(key))
        return {};
    return batch->Data().BegunReleases[key];
}

void ReleaseUpload::SetBegunReleaseID(const QString& key, const std::optional<QString>& id) const {
    if (!asset_.Batch() || GetBegunReleaseID(key) == id)
        return;
    const auto batch = std::make_shared<Batch>(*asset_.Batch());
    batch->Change([&](BatchFields& f) {
        if (id)
            f.BegunReleases[key] = *id;
        else
            f.BegunReleases.remove(key);
    });
    Dbs::Batches().AddOrUpdate(batch);
}

Task<> ReleaseUpload::UploadFileAsync(Release release, QString releaseID) {
    const QString path = release.GetPathOfFileToUpload();
    const qint64 length = co_await ChunkedUpload::GetFileSizeAsync(path, release.Name(), stop_);
    ChunkedUpload upload(
        path, length, [&](auto chunk) { return UploadChunkAsync(std::move(chunk), releaseID, stop_); },
        context_.Progress, stop_);
    const auto etags = co_await upload.SendFileAsync(ChunkedUpload::MaxParallelChunks);
    co_await KRTCmd::UpdateReleaseAsync(releaseID, etags, stop_);
}

} // namespace Velmora

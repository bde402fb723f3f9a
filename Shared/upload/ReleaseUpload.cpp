#include "upload/ReleaseUpload.h"

#include "portal/KRTCmd.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"
#include "settings/Options.h"
#include "submission/Batch.h"
#include "upload/AWS.h"
#include "upload/Attempts.h"
#include "upload/ChunkedUpload.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

constexpr qint64 PauseMs = 2'000;

Task<QString> UploadChunkAsync(ChunkedUpload::Chunk chunk, QString releaseID, std::stop_token stop) {
    const auto target = co_await KRTCmd::AuthorizeReleaseAsync(releaseID, chunk.Number, chunk.Digest, stop);
    co_return co_await Singleton<AWS>::Instance().UploadWithProxyRetryAsync(
        target.upload_url, target.headers, chunk.Bytes, !Dbs::Options().Is(Switch::SkipAWSReleaseProxy), stop,
        chunk.OnSent);
}

} // namespace

QSet<QString> ReleaseUpload::NamesOf(const Asset& asset) {
    QSet<QString> names;
    for (const auto& release : asset.ReleaseRefs().Releases())
        names << release->GetFilenameForKRT();
    return names;
}

std::optional<QString> ReleaseUpload::StaleLinkOf(const Context& context) {
    const QSet<QString> wanted = NamesOf(*context.Asset);
    for (const QString& name : context.Links.value(context.Asset->KRTID()).keys())
        if (!wanted.contains(name))
            return name;
    return {};
}

Task<> ReleaseUpload::UploadReleasesAsync() {
    const auto job = NewJob(Env::rsc(Phrase::UploadingReleases) % Literals::LabelSeparator % LabelOf(asset_));
    if (const auto failure = co_await FailureOf(NoticingLossAsync(LinkReleasesAsync()))) {
        if (!isTold_)
            AddToHistory(job, failure);
        MoveOn(AssetStatus::ReadyReleases);
        std::rethrow_exception(failure);
    }
    MoveOnToSubmission();
}

Task<> ReleaseUpload::LinkReleasesAsync() {
    try {
        const auto pass = co_await context_.ReleaseUploads.Enter(stop_);
        co_await LinkEachAsync();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::ReleasesUploadFailed, std::current_exception());
        throw;
    }
}

Task<> ReleaseUpload::LinkEachAsync() {
    onPortal_ = co_await KRTCmd::GetReleaseMetadataAsync(BatchKRTID(), stop_);
    QSet<QString> linked;
    const auto next = [&]() -> std::shared_ptr<Release> {
        for (const auto& release : asset_.ReleaseRefs().Releases())
            if (!linked.contains(release->GetFilenameForKRT()))
                return release;
        return {};
    };
    for (;;) {
        if (const auto release = next()) {
            const QString name = release->GetFilenameForKRT();
            linked << name;
            const QString id = co_await UploadReleaseWithRetriesAsync(*release);
            // Before it is asked for, since only the answer may get lost.
            context_.Links[asset_.KRTID()][name] = id;
            co_await KRTCmd::CreateReleaseAssociation(asset_.KRTID(), id, stop_);
        } else if (const auto stale = StaleLinkOf(context_)) {
            linked.remove(*stale);
            co_await UnlinkAsync(*stale);
        } else {
            co_return;
        }
    }
}

Task<> ReleaseUpload::UnlinkAsync(QString name) {
    const QString contribution = asset_.KRTID();
    const auto failure = co_await FailureOf(
        KRTCmd::DeleteReleaseAssociation(contribution, context_.Links[contribution][name], false, stop_));
    if (failure && !IsNotFound(failure))
        std::rethrow_exception(failure);
    context_.Links[contribution].remove(name);
}

Task<QString> ReleaseUpload::UploadReleaseWithRetriesAsync(Release release) {
    for (bool isRetry = false;; isRetry = true) {
        HistoryItem job(HistoryItemType::Upload);
        job.Action = Env::rsc(isRetry ? Phrase::UploadingReleaseAgain : Phrase::UploadingRelease, release.Name());
        try {
            const QString id = co_await FindOrUploadAsync(release);
            AddToHistory(job, nullptr);
            co_return id;
        } catch (...) {
            const auto failure = std::current_exception();
            VL::ReportAppEvent(AppEvent::ReleaseUploadFailed, failure);
            AddToHistory(job, failure);
            isTold_ = isRetry || !(Attempts::IsWorthRetrying(failure) || FailureAs<APIFatalException>(failure));
            if (isTold_)
                throw;
        }
        co_await Delay(PauseMs, stop_);
    }
}

Task<QString> ReleaseUpload::FindOrUploadAsync(Release release) {
    if (const QString id = onPortal_.FindReleaseKRTID(release.GetFilenameForKRT()); !id.isEmpty())
        co_return id;

    const auto batch = asset_.Batch();
    if (!batch)
        throw Exception(Env::rsc(Phrase::AssetDeletedMeanwhile));
    const auto created = co_await KRTCmd::CreateReleaseAsync(*batch, release, stop_);
    if (created.release_id.isEmpty())
        throw APIParseException(nullptr);
    if (const auto failure = co_await FailureOf(UploadFileAsync(release.UploadPath(), created.release_id))) {
        co_await KRTCmd::SafeDeleteReleaseAsync(BatchKRTID(), created.release_id);
        std::rethrow_exception(failure);
    }
    co_return created.release_id;
}

Task<> ReleaseUpload::UploadFileAsync(QString path, QString releaseID) {
    ChunkedUpload file(
        path, [&](auto chunk) { return UploadChunkAsync(std::move(chunk), releaseID, stop_); }, context_.Progress);
    const auto etags = co_await file.RunAsync(ChunkedUpload::Window);
    co_await KRTCmd::UpdateReleaseAsync(releaseID, etags, stop_);
}

} // namespace Velmora

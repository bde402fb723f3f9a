#include "upload/AssetUpload.h"

#include "operations/Macros.h"
#include "portal/KRT.h"
#include "portal/KRTCmd.h"
#include "portal/PortalWire.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batch.h"
#include "upload/AssetFileUpload.h"
#include "upload/AssetMetadata.h"
#include "upload/Attempts.h"
#include "upload/BatchOnKRT.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/ReleaseUpload.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// Whether the user can mend what the portal has not taken without sending the file again.
bool IsMendable(const KRT_Contribution& answer) {
    static const QStringList tolerated{"keywords", "caption", "headline", "release"};
    return !answer.keywords.empty()
           && (!answer.HasErrors() || std::ranges::any_of(*answer.errors, [](const auto& error) {
                  return tolerated.contains(error.first);
              }));
}

} // namespace

Task<> AssetUpload::UploadAssetWithRetriesAsync() {
    for (Attempts attempts;;) {
        HistoryItem job = NewJob(Phrase::Upload, Phrase::UploadingAgain, attempts.Retry());
        const QString bucket = Dbs::Options().UploadRegionBucket(asset_.Type(), attempts.Retry() > 0);
        const auto failure = co_await FailureOf(UploadAssetAsync(bucket, &job));
        const bool goesOn = failure && attempts.MayFollow(failure);
        if (failure)
            VL::ReportAppEvent(AppEvent::AssetUploadFailed, failure);
        // The portal loses a new contribution now and then. That is worth telling only when it is the end.
        if (!goesOn || !FailureAs<APIContributionNotFoundException>(failure))
            AddToHistory(job, failure);
        if (goesOn)
            co_await attempts.PauseAsync(stop_);
        else if (failure)
            LeaveQueue(AssetStatus::Ready, failure);

        // Only its counts are at stake, and the client has reported what went wrong.
        if (!stop_.stop_requested())
            co_await FailureOf(BatchOnKRT::UpdateFromKRT(asset_.BatchID(), stop_));
        if (!failure)
            co_return co_await WriteRestAsync(refusal_);
        if (!goesOn)
            std::rethrow_exception(failure);
    }
}

Task<> AssetUpload::UploadAssetAsync(QString bucket, HistoryItem* job) {
    AssetMetadata::RequireRules(asset_);
    const Left left = asset_.IsOnKRT() ? co_await SettleInterruptedUploadAsync() : Left::Nothing;
    if (left == Left::Submission)
        co_return LeaveToSubmission();
    if (left == Left::Nothing) {
        co_await RequireFilesAsync();
        co_await CreateContributionAsync(bucket);
    }
    if (const auto failure = co_await FailureOf(FillContributionAsync(job, left == Left::WholeFile))) {
        if (IsSubmittedAlready(failure))
            co_return LeaveToSubmission();
        // The portal's file may be the only one that is left.
        if (!portalGotFiles_ || co_await AreFilesThereAsync())
            co_await DiscardContributionAsync();
        RequireBatchThere();
        std::rethrow_exception(failure);
    }
    asset_.SetCorePartlyUploaded(false);

    if (asset_.HasLocalReleases())
        MoveOn(AssetStatus::QueuedReleases);
    else
        MoveOnToSubmission();
    if (portalHasFiles_)
        co_await DeleteFullResFilesAsync();
}

Task<AssetUpload::Left> AssetUpload::SettleInterruptedUploadAsync() {
    std::optional<KRT_Contribution> left;
    try {
        left = co_await GetContributionAsync(stop_);
    } catch (const APIHttpException&) {
        if (!IsNotFound(std::current_exception()))
            throw;
    }
    if (left && left->HasSubmissionUnknownTo(asset_))
        co_return Left::Submission;
    if (left && co_await IsWholeAsync(*left))
        co_return Left::WholeFile;
    co_await RequireFilesAsync();
    if (const auto failure = co_await DiscardContributionAsync())
        std::rethrow_exception(failure);
    co_return Left::Nothing;
}

/// Whether it has the file that the asset has now.
Task<bool> AssetUpload::IsWholeAsync(KRT_Contribution contribution) const {
    // An illustration may have two files, and the portal speaks of one.
    const bool isSure = asset_.AssetMediaType() != MediaType::Illustration
                        || !co_await OnPool([copy = Asset(asset_)] { return copy.PhysicalUploadFilesFound(); });
    co_return contribution.file_uploaded && !contribution.UploadIsInvalid() && !asset_.ReImported() && isSure;
}

void AssetUpload::RequireBatchThere() const {
    if (const auto batch = asset_.Batch(); batch && batch->IsGoneFromKRT())
        throw APIFatalException(Env::rsc(Phrase::BatchGoneMoveAssets, batch->Name()));
}

void AssetUpload::RequireRoomInBatch() const {
    const auto batch = asset_.Batch();
    if (!batch || batch->Status() == BatchStatus::New)
        throw APIFatalException(Env::rsc(Phrase::NoUploadToUnreadyBatch, asset_.BatchName()));
    if (batch->IsPortfolio())
        throw APIFatalException(Env::rsc(Phrase::NoUploadToPortfolioBatch) % Literals::LabelSeparator % batch->Name());
    if (batch->Status() == BatchStatus::Closed)
        throw APIFatalException(Env::rsc(Phrase::NoUploadToClosedBatch, batch->Name()));
    RequireBatchThere();
    if (Asset::TypeForBatchType(batch->Type()) != asset_.Type())
        throw APIFatalException(Env::rsc(Phrase::AssetTypeDoesNotFitBatch, asset_.TypeStr(), batch->TypeStr()));
    if (batch->Data().AssetCount >= batch->Slots())
        throw APIFatalException(Env::rsc(Phrase::NoUploadToFullBatch, batch->Name()));
}

Task<> AssetUpload::CreateContributionAsync(QString bucket) {
    co_await BatchOnKRT::UpdateFromKRTAndCleanupIfNeededAsync(asset_.BatchID(), context_.Asset, stop_);
    RequireRoomInBatch();
    if (asset_.Batch()->StockDirty())
        Macros::UpdateBatches().Request(asset_.BatchID());
    co_await AskWhileBusyAsync([&] { return AskForContributionAsync(bucket); }, stop_);
}

Task<> AssetUpload::AskForContributionAsync(QString bucket) {
    if (asset_.PartlyUploaded())
        co_await BatchOnKRT::DeleteLostCreationsAsync(context_.Asset, stop_);
    ThrowIfStopped(stop_);
    // If no answer comes, this alone tells whose the contribution is.
    asset_.AskForContribution(KRT::Now());
    co_await RequireSavedAsync();
    try {
        const auto created = co_await KRTCmd::CreateContributionAsync(asset_, bucket, stop_);
        if (created.contribution_id.isEmpty())
            throw APIParseException(nullptr);
        asset_.BeginContribution(created.contribution_id, ReleaseUpload::NamesOf(asset_));
    } catch (const std::exception&) {
        const auto* refusal = FailureAs<APIHttpException>(std::current_exception());
        const bool isBusy = refusal && refusal->Text().contains(PortalWire::Marker::CreationBusy);
        if (isBusy || (refusal && !refusal->WorthRetrying()))
            asset_.SetCorePartlyUploaded(false);
        else
            asset_.MissContribution(KRT::Now());
        throw;
    }
}

Task<> AssetUpload::FillContributionAsync(HistoryItem* job, bool hasFiles) {
    portalGotFiles_ = hasFiles;
    // Or the next start would make another contribution for it.
    co_await RequireSavedAsync();
    AssetFileUpload files(context_, *job);
    if (!hasFiles)
        co_await files.UploadAsync();
    portalGotFiles_ = true;
    asset_.SetRawUploadedAt(DateTime::UtcNow());

    AssetMetadata metadata(context_.Asset, stop_);
    auto contribution = co_await WriteMetadataAsync(&metadata);
    // What the portal has yet to read may replace what was written. A submission writes it again anyway.
    if (asset_.StockDirty() && !contribution.MetadataExtractionDone()
        && !Dbs::Options().Is(MiscFlag::SubmitAfterUpload)) {
        co_await WaitForSubmittable();
        contribution = co_await WriteMetadataAsync(&metadata);
    }
    co_await files.RequireUnchangedAsync();
    if (asset_.ReImported())
        asset_.SetCoreReImported(false);
    // Until it has read them it may find that they are damaged, and ours are the only other ones.
    portalHasFiles_ = contribution.file_uploaded && contribution.MetadataExtractionDone();
    if (!contribution.master_id.isEmpty())
        asset_.SetCoreMasterID(contribution.master_id);
    asset_.SetRawUploadedAt(DateTime::UtcNow());
    Dbs::Admin().Change([](AdminFields& f) { f.LastUploadOn = DateTime::UtcNow(); });
}

Task<KRT_Contribution> AssetUpload::WriteMetadataAsync(AssetMetadata* metadata) {
    KRT_Contribution answer;
    refusal_ = {};
    try {
        answer = co_await metadata->WriteAsync();
    } catch (const MetadataRefused& refusal) {
        answer = refusal.Answer();
        if (!IsMendable(answer))
            throw;
        refusal_ = std::current_exception();
    }
    if (!answer.file_uploaded)
        VL::ReportAppEvent(AppEvent::FileNotMarkedUploaded, nullptr,
                           metadata->AsLogStr() + "\nAnswer: " + QString::fromUtf8(Json::Write(answer)));
    co_return answer;
}

} // namespace Velmora

#include "operations/Macro_AddAssets.h"

#include "agency/Briefs.h"
#include "backend/RuntimeItems.h"
#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "operations/AssetImporter.h"
#include "operations/FileSizesAndTimes.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macro_PrefetchVisualSuggestions.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "portal/AccountRefresh.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"

#include <QFileInfo>
#include <QStringBuilder>

namespace Velmora {

namespace {

struct MetadataSheets {
    CSV_MetadataGroup rows;
    /// The result of CSV_MetadataGroup::ParseFromPaths.
    QString result;
};

Task<MetadataSheets> ReadSheetsAsync(QStringList paths) {
    MetadataSheets sheets;
    sheets.result = co_await sheets.rows.ParseFromPaths(std::move(paths));
    co_return std::move(sheets);
}

} // namespace

struct Macro_AddAssets::Job {
    /// The batch as it was when the user added the files. AssignToCurrentBatch applies changes that the user has made
    /// to the batch since then.
    Batch batch;
    /// The country for assets whose files name no country. It is read before the import, because captions in these
    /// files can change the account's default country.
    const Country* defaultCountry;
    std::vector<FileGroup> groups;
    // These two tasks start as soon as the user has chosen the files. The job itself may have to wait for another one,
    // and the user may change the memory card or the sheets meanwhile.
    Task<FileSizesAndTimes> chosenFilesTask;
    Task<MetadataSheets> sheetsTask;
    // The results of the tasks.
    FileSizesAndTimes chosenFiles = {};
    CSV_MetadataGroup rows = {};
    size_t nextGroup = 0;
    size_t finishedCount = 0;
};

namespace {

void LogMetadataProblem(const Batch& batch, const QString& result) {
    HistoryItem item(HistoryItemType::AssetImport);
    item.BatchName = batch.Name();
    item.Action = Env::rsc(Phrase::ImportingFiles, QStringLiteral("CSV"));
    Dbs::History().Add(std::move(item), result);
}

/// True if the batch would have more assets than the portal accepts, once all its new assets are uploaded.
bool IsOverfull(const Batch& batch) {
    const auto isNotQueuedYet = [](const auto& asset) { return asset->IsLocal() && !asset->TakesUpVirtualSlot(); };
    return batch.VirtualAssetCount() + std::ranges::count_if(batch.Assets(), isNotQueuedYet) > batch.MaxAssetCount();
}

/// Assigns the asset to the batch as it is now. The user may have changed or deleted the batch while the files were
/// read.
void AssignToCurrentBatch(Asset& asset, const Batch& batchAtStart) {
    const auto batch = Dbs::Batches()[batchAtStart.ID()];
    if (!batch)
        throw Exception(batchAtStart.Name() % Literals::LabelSeparator % Env::rsc(Phrase::Deleted));
    if (!asset.AllowMoveToBatchType(batch->Type()))
        throw Exception(Env::rsc(Phrase::AssetTypeDoesNotFitBatch, asset.TypeStr(), batch->TypeStr()));
    asset.AssignToBatch(*batch);
}

void AddKeywords(Asset& asset) {
    const auto batch = asset.Batch();
    Keywords keywords = asset.Keywords();
    const auto& language = KeywordText::Language();
    for (const QString& keyword : Util::ConditionKeywordString(asset.IptcKeywords(), true, language.CultureInfo()))
        keywords.Add(keyword, true);
    const auto brief = batch->LockedToBrief() ? Dbs::Briefs().GetForMEID(batch->BriefOrEventID()) : nullptr;
    // A brief is a request of the agency for certain pictures. Its keywords are in English, so they can only be used if
    // English is the keyword language.
    if (brief && &language == &Refs::Languages().List().front()
        && !Dbs::Options().Is(Switch::SkipAutoKeywordAddFromBrief))
        for (const QString& keyword : brief->Data().Keywords.Texts)
            keywords.Add(keyword, true);
    asset.SetKeywords(std::move(keywords));
}

std::shared_ptr<Asset> FindDuplicate(const Asset& asset) {
    const auto& assets = Dbs::Assets();
    return asset.FileHash().isEmpty() ? assets.GetForRasterHash(asset.RasterHash())
                                      : assets.GetForFileHash(asset.FileHash());
}

} // namespace

bool Macro_AddAssets::TestAndReportBatchIsOpen(const Batch& batch) {
    if (batch.Status() != BatchStatus::Closed)
        return true;
    Env::Platform().ShowAlertDialog(batch.IsPortfolio() ? Env::rsc(Phrase::NoFilesToPortfolioBatch)
                                                        : Env::rsc(Phrase::NoFilesToClosedBatch, batch.Name()),
                                    AlertStyle::Warning);
    return false;
}

Task<> Macro_AddAssets::ImportAsync(std::shared_ptr<Batch> batch, QStringList paths) {
    if (!TestAndReportExecIsAllowed())
        co_return;
    if (!TestAndReportBatchIsOpen(*batch))
        co_return;
    auto groups = FileGroup::CreateListFromPaths(paths, batch->Type());
    for (const FileGroup& group : groups)
        failures_.MarkFileUnfinished(group.FileName());
    jobs_.push_back(std::make_shared<Job>(Job{Batch(*batch), Dbs::Admin().ShootCountry(), std::move(groups),
                                              FileSizesAndTimes::ReadAsync(paths), ReadSheetsAsync(paths)}));
    if (Running())
        co_return;
    {
        const Run run(*this);
        while (!jobs_.empty()) {
            const auto job = jobs_.front();
            jobs_.pop_front();
            co_await ImportJobAsync(job, run.Token());
        }
        if (run.Token().stop_requested()) {
            // The program is quitting, or the user has deleted all data. The next message must not count the files of
            // this import.
            addedFileCount_ = 0;
            extendedBatchIDs_.clear();
            co_return;
        }
    }
    ShowFailures();
    ShowAddedFiles();
}

void Macro_AddAssets::ShowAddedFiles() {
    const int count = std::exchange(addedFileCount_, 0);
    QStringList names, warnings;
    for (const QUuid& id : std::exchange(extendedBatchIDs_, {}))
        if (const auto batch = Dbs::Batches()[id]) {
            names << batch->Name();
            if (IsOverfull(*batch))
                warnings = {Env::rsc(Phrase::OnlySomeFitIntoBatch, batch->MaxAssetCount())};
        }
    // The user may have deleted the batch, and with it the new assets.
    if (names.isEmpty())
        return;
    const QString batches = names.join(QStringLiteral(", "));
    const QString note = count == 1 ? Env::rsc(Phrase::OneFileAddedToBatch, batches)
                                    : Env::rsc(Phrase::ManyFilesAddedToBatch, count, batches);
    Env::Platform().ShowNoteInMainWindow((QStringList(note) + warnings).join(QStringLiteral(". ")));
}

void Macro_AddAssets::ShowFailures() {
    QStringList missing;
    for (const Phrase phrase : std::exchange(missingPrerequisites_, {}))
        missing << Env::rsc(phrase);
    failures_.ShowAlert(missing);
}

Task<std::optional<Phrase>> Macro_AddAssets::FindMissingPrerequisiteAsync(MediaType type, std::stop_token stop) {
    // Without the portal's rules for fields, the program would treat all fields as forbidden and silently ignore the
    // metadata.
    const auto hasFieldRules = [] { return !Dbs::Admin().Data().FieldRestrictions.ByType.empty(); };
    if (!hasFieldRules() && Dbs::Admin().Data().LoginData.AuthRefreshIsPossible()
        && !missingPrerequisites_.contains(Phrase::FieldRulesNotReadyYet))
        co_await FetchFieldRestrictionsFromKRTAsync(stop);
    if (!hasFieldRules())
        co_return Phrase::FieldRulesNotReadyYet;
    const auto& items = Singleton<RuntimeItems>::Instance();
    const bool hasTools =
        type != MediaType::Video
        || (items.GetExeItem(RuntimeExe::FFMpeg).IsActive() && items.GetExeItem(RuntimeExe::FFProbe).IsActive())
        || (!missingPrerequisites_.contains(Phrase::VideoToolsNotReadyYet)
            && co_await Macros::UpdateRuntime().HasVideoToolsAsync(stop));
    co_return hasTools ? std::nullopt : std::optional(Phrase::VideoToolsNotReadyYet);
}

Task<> Macro_AddAssets::ImportJobAsync(std::shared_ptr<Job> job, std::stop_token stop) {
    MetadataSheets sheets = co_await std::move(job->sheetsTask);
    job->rows = std::move(sheets.rows);
    if (!sheets.result.isEmpty())
        LogMetadataProblem(job->batch, sheets.result);
    for (const auto& [fileName, problem] : job->rows.Problems())
        failures_.AddSheetProblem(fileName, problem);
    QStringList mediaFiles;
    for (const FileGroup& group : job->groups)
        mediaFiles << group.RasterOrMainPath();
    for (const QString& sheet : job->rows.FindUnrelatedSheets(mediaFiles))
        failures_.AddSheetProblem(sheet, Env::rsc(Phrase::SheetNamesNoneOfTheFiles));
    ReportAction(Env::rsc(Phrase::ImportingFiles, qint64(job->groups.size())) % Literals::Ellipsis);
    const std::optional<Phrase> missing = co_await FindMissingPrerequisiteAsync(job->batch.BatchMediaType(), stop);
    job->chosenFiles = co_await std::move(job->chosenFilesTask);
    if (missing && !stop.stop_requested()) {
        missingPrerequisites_.insert(*missing);
        for (const FileGroup& group : job->groups)
            failures_.MarkFileFinished(group.FileName());
        HistoryItem item(HistoryItemType::AssetImport);
        item.BatchName = job->batch.Name();
        item.Action = Env::rsc(Phrase::ImportingFiles, qint64(job->groups.size()));
        item.Failed = true;
        Dbs::History().Add(std::move(item), Env::rsc(*missing));
        co_return;
    }
    std::vector<Task<>> workers;
    for (int i = 0; i < Env::OptimalParallelCount(); ++i)
        workers.push_back(ImportRemainingFileGroupsAsync(job, stop));
    for (auto& worker : workers)
        co_await std::move(worker);
}

void Macro_AddAssets::ReportMetadataSheetErrors(const Batch& batch, const QString& sheet, const QString& mediaFile,
                                                const QStringList& cellErrors) {
    LogMetadataProblem(batch, Env::rsc(Phrase::Error) % Literals::LabelSeparator % sheet % ", " % mediaFile
                                  % Literals::LabelSeparator % cellErrors.join("; "));
    for (const QString& cellError : cellErrors)
        failures_.AddSheetProblem(sheet, cellError);
}

Task<> Macro_AddAssets::ImportRemainingFileGroupsAsync(std::shared_ptr<Job> job, std::stop_token stop) {
    while (job->nextGroup < job->groups.size() && !stop.stop_requested()) {
        co_await ImportFileGroupAsync(job, job->nextGroup++, stop);
        SetProgress(qsizetype(++job->finishedCount), qsizetype(job->groups.size()));
    }
}

Task<> Macro_AddAssets::ImportFileGroupAsync(std::shared_ptr<Job> job, size_t index, std::stop_token stop) {
    const FileGroup group = job->groups[index];
    ReportAction(Env::rsc(Phrase::ImportingFile, group.FileName()));
    HistoryItem item(HistoryItemType::AssetImport);
    item.BatchName = job->batch.Name();
    item.Action = group.HistoryAction();
    if (!group.IsValid()) {
        item.Failed = true;
        failures_.Add(group.FileName(), group.HistoryResult());
        Dbs::History().Add(std::move(item), group.HistoryResult());
        co_return;
    }
    AssetImporter importer(std::make_shared<Asset>(job->batch), group);
    const auto& asset = importer.Result();
    const CSV_Metadata* row = job->rows.GetForFilePath(group.RasterOrMainPath(), group.MainPath);
    std::exception_ptr failure;
    try {
        co_await importer.ReadFiles();
        item.FileSize = asset->FileSize();
        if (const QStringList cellErrors = co_await importer.FillInFields(row, &job->rows, job->defaultCountry);
            !cellErrors.isEmpty())
            ReportMetadataSheetErrors(job->batch, row->Header().FileName(), group.FileName(), cellErrors);
        co_await importer.MakePreviewsAndCopyFiles(stop);
    } catch (...) {
        failure = std::current_exception();
    }
    // Check this even after a failure: a clip that is still being copied, for example, looks damaged.
    const bool hasChanged = !stop.stop_requested() && co_await job->chosenFiles.HaveChangedAsync(group);
    try {
        ThrowIfStopped(stop);
        if (hasChanged)
            throw Exception(Env::rsc(Phrase::FileChangedSinceChosen));
        if (failure)
            std::rethrow_exception(failure);
        if (row && !importer.PosterTimecodeError().isEmpty())
            ReportMetadataSheetErrors(job->batch, row->Header().FileName(), group.FileName(),
                                      {importer.PosterTimecodeError()});
        AssignToCurrentBatch(*asset, job->batch);
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure) {
        co_await importer.DeleteWrittenFiles();
        if (stop.stop_requested())
            co_return;
        VL::ReportAppEvent(AppEvent::FileNotImported, failure);
        Dbs::History().Add(std::move(item), failures_.Add(group.FileName(), failure));
        // Name both files of an illustration. If the user added only the JPEG file again, it would be sold without its
        // vector file.
        if (hasChanged && !group.MainPath.isEmpty() && !group.RasterPath.isEmpty())
            failures_.Add(QFileInfo(group.MainPath).fileName(), failure);
        co_return;
    }
    AddKeywords(*asset);
    item.Result = Env::rsc(Phrase::ImportedAs, asset->TypeStr());
    if (const auto duplicate = FindDuplicate(*asset))
        item.Result += AssetImporter::GetDuplicateWarning(*duplicate);
    Dbs::Assets().AddOrUpdate(asset, true);
    failures_.MarkFileFinished(group.FileName());
    // An illustration can have two files.
    addedFileCount_ += int(!group.MainPath.isEmpty()) + int(!group.RasterPath.isEmpty());
    if (!extendedBatchIDs_.contains(asset->BatchID()))
        extendedBatchIDs_ << asset->BatchID();
    Macros::LookupKeywords().Request(asset->Keywords().Texts, {asset});
    Macros::PrefetchVisualSuggestions().Request(asset->ID());
    Dbs::History().Add(std::move(item));
}

} // namespace Velmora

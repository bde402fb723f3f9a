#pragma once

#include <QString>

namespace Velmora {

/// A benchmark. Each one runs in its own process, with an account on disk that has 100,000 assets, 20,000 terms and
/// 1,000,000 sales.
struct Case {
    const char* name;
    /// Runs the benchmark and returns its result as text.
    QString (*measure)();
};

QString MeasureSaveFreeze();
QString MeasureEditSaveFreeze();
QString MeasureAssetsLoad();
QString MeasureCatalogueLoad();
QString MeasureCatalogueMemory();
QString MeasureStart();
QString MeasureAssetDigest();
QString MeasureCharts();
QString MeasureChartsFreeze();
QString MeasureSaleTotals();
QString MeasureKeywordEntry();
QString MeasureNextAssetFreeze();
QString MeasureAddKeywordFreeze();
QString MeasureSelectManyFreeze();
QString MeasureEditManyFreeze();
QString MeasurePasteFreeze();
QString MeasureLookupFreeze();
QString MeasureAssetSearch();
QString MeasureSearchFreeze();
QString MeasureSortFreeze();
QString MeasureScrollFreeze();
QString MeasureReleaseDeletionFreeze();
QString MeasureBatchDeletionFreeze();
QString MeasureBatchesDeletionFreeze();
QString MeasureQueueFreeze();
QString MeasureMoveDialogFreeze();
QString MeasureMoveFreeze();
QString MeasureStatementDeletionFreeze();
QString MeasureSalesOpenFreeze();
QString MeasureSalesSearchFreeze();
QString MeasureSalesSortFreeze();
QString MeasureSalesSelectFreeze();
QString MeasureSalesCopyAndExportFreeze();
QString MeasureScatteredSelectionFreeze();
QString MeasureKeywordListFreeze();
QString MeasureKeywordPageFreeze();
QString MeasureVocabularyFreeze();
QString MeasureSortKeys();
QString MeasureBatchStatistics();
QString MeasureImport();
QString MeasureImportFreeze();
QString MeasureStatementImport();
QString MeasureStatementImportFreeze();
QString MeasureExportFreeze();
QString MeasureCopyFreeze();
QString MeasureUpload();
QString MeasureFileUpload();
QString MeasureUploadFreeze();
QString MeasureUploadMemory();
QString MeasurePreview();
QString MeasurePreviewFreeze();
QString MeasureSyncFreeze();
QString MeasureSyncGrowth();

/// All benchmarks, with the names that bench/run accepts. If a name ends in "-hold", the result is the longest time for
/// which the window didn't respond.
inline constexpr Case Cases[] = {
    {"save-hold", MeasureSaveFreeze},
    {"edit-save-hold", MeasureEditSaveFreeze},
    {"root-load", MeasureAssetsLoad},
    {"catalogue-load", MeasureCatalogueLoad},
    {"catalogue-memory", MeasureCatalogueMemory},
    {"start", MeasureStart},
    {"digest", MeasureAssetDigest},
    {"charts", MeasureCharts},
    {"charts-hold", MeasureChartsFreeze},
    {"totals", MeasureSaleTotals},
    {"keyword-entry", MeasureKeywordEntry},
    {"keyword-step-hold", MeasureNextAssetFreeze},
    {"keyword-many-hold", MeasureAddKeywordFreeze},
    {"select-many-hold", MeasureSelectManyFreeze},
    {"edit-many-hold", MeasureEditManyFreeze},
    {"paste-hold", MeasurePasteFreeze},
    {"lookup-hold", MeasureLookupFreeze},
    {"asset-search", MeasureAssetSearch},
    {"search-hold", MeasureSearchFreeze},
    {"sort-hold", MeasureSortFreeze},
    {"scroll-hold", MeasureScrollFreeze},
    {"release-deletion-hold", MeasureReleaseDeletionFreeze},
    {"batch-deletion-hold", MeasureBatchDeletionFreeze},
    {"batches-deletion-hold", MeasureBatchesDeletionFreeze},
    {"queue-hold", MeasureQueueFreeze},
    {"move-hold", MeasureMoveDialogFreeze},
    {"moving-hold", MeasureMoveFreeze},
    {"statement-deletion-hold", MeasureStatementDeletionFreeze},
    {"sales-open-hold", MeasureSalesOpenFreeze},
    {"sales-search-hold", MeasureSalesSearchFreeze},
    {"sales-sort-hold", MeasureSalesSortFreeze},
    {"sales-select-hold", MeasureSalesSelectFreeze},
    {"sales-take-hold", MeasureSalesCopyAndExportFreeze},
    {"scattered-hold", MeasureScatteredSelectionFreeze},
    {"keywords-hold", MeasureKeywordListFreeze},
    {"keyword-page-hold", MeasureKeywordPageFreeze},
    {"vocabulary-hold", MeasureVocabularyFreeze},
    {"sort-keys", MeasureSortKeys},
    {"batch-figures", MeasureBatchStatistics},
    {"intake", MeasureImport},
    {"intake-hold", MeasureImportFreeze},
    {"statement-import", MeasureStatementImport},
    {"statement-import-hold", MeasureStatementImportFreeze},
    {"export-hold", MeasureExportFreeze},
    {"copy-hold", MeasureCopyFreeze},
    {"upload", MeasureUpload},
    {"upload-files", MeasureFileUpload},
    {"upload-hold", MeasureUploadFreeze},
    {"upload-memory", MeasureUploadMemory},
    {"preview", MeasurePreview},
    {"preview-hold", MeasurePreviewFreeze},
    {"sync-hold", MeasureSyncFreeze},
    {"sync-growth", MeasureSyncGrowth},
};

/// Opens the account and loads its records.
void OpenCatalogue();

/// Makes the program use the account in this folder, and a TestPlatform, which answers its questions to the user.
void UseAccountFolder(const QString& folder);

/// Starts the program as usual, prints a line as soon as the first list is drawn, and exits. The benchmark `start` runs
/// this in a process of its own and waits for that line.
[[noreturn]] void LaunchUntilFirstList(const QString& folder);

} // namespace Velmora

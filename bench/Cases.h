#pragma once

#include <QString>

namespace Velmora {

/// Something that must be fast. Each case runs in a process of its own, over an account with 100,000 assets, 20,000
/// terms and 1,000,000 sales that lies saved on the disk.
struct Case {
    const char* name;
    /// Returns what there is to say about it.
    QString (*measure)();
};

QString SaveHold();
QString EditSaveHold();
QString RootLoad();
QString CatalogueLoad();
QString CatalogueMemory();
QString Start();
QString Digest();
QString ChartsTime();
QString ChartsHold();
QString Totals();
QString KeywordEntry();
QString KeywordStepHold();
QString KeywordManyHold();
QString SelectManyHold();
QString EditManyHold();
QString PasteHold();
QString LookupHold();
QString AssetSearch();
QString SearchHold();
QString SortHold();
QString ScrollHold();
QString ReleaseDeletionHold();
QString BatchDeletionHold();
QString BatchesDeletionHold();
QString QueueHold();
QString MoveHold();
QString MovingHold();
QString StatementDeletionHold();
QString SalesOpenHold();
QString SalesSearchHold();
QString SalesSortHold();
QString SalesSelectHold();
QString SalesTakeHold();
QString ScatteredHold();
QString KeywordsHold();
QString KeywordPageHold();
QString VocabularyHold();
QString KeyReading();
QString BatchFigures();
QString Intake();
QString IntakeHold();
QString StatementImport();
QString StatementImportHold();
QString ExportHold();
QString CopyHold();
QString Upload();
QString UploadFiles();
QString UploadHold();
QString UploadMemory();
QString PreviewTime();
QString PreviewHold();
QString SyncHold();
QString SyncGrowth();

inline constexpr Case Cases[] = {
    {"save-hold", SaveHold},
    {"edit-save-hold", EditSaveHold},
    {"root-load", RootLoad},
    {"catalogue-load", CatalogueLoad},
    {"catalogue-memory", CatalogueMemory},
    {"start", Start},
    {"digest", Digest},
    {"charts", ChartsTime},
    {"charts-hold", ChartsHold},
    {"totals", Totals},
    {"keyword-entry", KeywordEntry},
    {"keyword-step-hold", KeywordStepHold},
    {"keyword-many-hold", KeywordManyHold},
    {"select-many-hold", SelectManyHold},
    {"edit-many-hold", EditManyHold},
    {"paste-hold", PasteHold},
    {"lookup-hold", LookupHold},
    {"asset-search", AssetSearch},
    {"search-hold", SearchHold},
    {"sort-hold", SortHold},
    {"scroll-hold", ScrollHold},
    {"release-deletion-hold", ReleaseDeletionHold},
    {"batch-deletion-hold", BatchDeletionHold},
    {"batches-deletion-hold", BatchesDeletionHold},
    {"queue-hold", QueueHold},
    {"move-hold", MoveHold},
    {"moving-hold", MovingHold},
    {"statement-deletion-hold", StatementDeletionHold},
    {"sales-open-hold", SalesOpenHold},
    {"sales-search-hold", SalesSearchHold},
    {"sales-sort-hold", SalesSortHold},
    {"sales-select-hold", SalesSelectHold},
    {"sales-take-hold", SalesTakeHold},
    {"scattered-hold", ScatteredHold},
    {"keywords-hold", KeywordsHold},
    {"keyword-page-hold", KeywordPageHold},
    {"vocabulary-hold", VocabularyHold},
    {"sort-keys", KeyReading},
    {"batch-figures", BatchFigures},
    {"intake", Intake},
    {"intake-hold", IntakeHold},
    {"statement-import", StatementImport},
    {"statement-import-hold", StatementImportHold},
    {"export-hold", ExportHold},
    {"copy-hold", CopyHold},
    {"upload", Upload},
    {"upload-files", UploadFiles},
    {"upload-hold", UploadHold},
    {"upload-memory", UploadMemory},
    {"preview", PreviewTime},
    {"preview-hold", PreviewHold},
    {"sync-hold", SyncHold},
    {"sync-growth", SyncGrowth},
};

/// Opens the account and loads what it has.
void OpenCatalogue();

/// Has the account lie in this folder, and the questions to the user answered.
void UseFolder(const QString& folder);

/// What the process does that the case `start` waits for: it starts as the program does, prints a line when the
/// first list is drawn, and ends.
[[noreturn]] void LaunchUntilFirstList(const QString& folder);

} // namespace Velmora

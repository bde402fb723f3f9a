#pragma once

#include "catalogue/Asset.h"
#include "settings/Export.h"
#include "submission/Batch.h"
#include "submission/Release.h"

namespace Velmora {

/// Opens file dialogs, and starts to import the chosen files. For each kind of files, the dialog opens in the folder
/// that was used last time.
class FileChoosers {
public:
    /// Adds files to this batch, or to the active one if `batch` is null.
    static void AddAssets(std::shared_ptr<Batch> batch);
    static void AddReleases(ReleaseType type, std::vector<std::shared_ptr<Asset>> assets);
    /// Replaces the file of this asset.
    static void ReImport(const std::shared_ptr<Asset>& asset);
    static void AddStatements();

    /// Asks where to save an export. Returns an empty path if the user cancels.
    static QString ChooseExportFilePath(ExportFormat format, const QString& suggestedName);
};

} // namespace Velmora

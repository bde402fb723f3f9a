#pragma once

#include "catalogue/Asset.h"
#include "settings/Export.h"
#include "submission/Batch.h"
#include "submission/Release.h"

namespace Velmora {

/// Has the user choose files, and starts to take them in. Each kind of files opens in the folder it came from last.
class FileChoosers {
public:
    /// For the active batch when none is given.
    static void AddAssets(std::shared_ptr<Batch> batch);
    static void AddReleases(ReleaseType type, std::vector<std::shared_ptr<Asset>> assets);
    static void ReImport(const std::shared_ptr<Asset>& asset);
    static void AddStatements();

    /// Where an export is to go. Empty when the user cancels.
    static QString ChooseExportFilePath(ExportFormat format, const QString& suggestedName);
};

} // namespace Velmora

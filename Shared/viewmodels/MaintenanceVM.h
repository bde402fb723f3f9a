#pragma once

#include "base/Task.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The part of the preferences that shows where the data is stored, and resets, deletes or imports data.
class MaintenanceVM final : public VM {
public:
    struct Controls {
        ILabelVM& systemInfo;
        ILabelVM& dataFolder;
        IButtonVM& openDataFolder;
        IButtonVM& clearPreferences;
        IButtonVM& clearLocalDbs;
        ILabelVM& portfolioImported;
        IButtonVM& importPortfolio;
    };

    /// Raised after a reset, so that the preferences show the default values.
    Event<> WasReset;
    /// Raised when the preferences should close.
    Event<> Done;

    explicit MaintenanceVM(Controls controls) : ui_(controls) {}

    void ModelToView();

    // These functions delete or import the data of the program's older version. So far, no button calls them.

    static void DeleteV2Data_Clicked();
    void ImportV2DataNow_Clicked();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    void ClearPreferences_Clicked();
    void ClearLocalDbs_Clicked();
    /// Deletes the data of the open account, and then closes the preferences. `preferencesLifetime` expires if the user
    /// closes them earlier.
    Task<> DeleteLocalData(std::weak_ptr<void> preferencesLifetime);
    void ImportPortfolio_Clicked();
    bool AlertIfSyncing();

    Controls ui_;
    std::shared_ptr<void> lifetimeGuard_ = std::make_shared<int>();
    std::vector<Connection> listeners_;
};

} // namespace Velmora

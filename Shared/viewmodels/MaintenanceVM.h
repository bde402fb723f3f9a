#pragma once

#include "base/Task.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The part of the preferences that tells where the data are, and resets, deletes or imports them.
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

    /// Settings and account have their defaults again.
    Event<> WasReset;
    /// A command wants the preferences closed.
    Event<> Done;

    explicit MaintenanceVM(Controls controls) : ui_(controls) {}

    void ModelToView();

    // For the data of the older layout. No control leads here.

    static void DeleteV2Data_Clicked();
    void ImportV2DataNow_Clicked();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    void ClearPreferences_Clicked();
    void ClearLocalDbs_Clicked();
    /// The preferences stay open until all is gone, unless the user closes them.
    Task<> DeleteLocalData(std::weak_ptr<void> preferencesLifetime);
    void ImportPortfolio_Clicked();
    bool AlertIfSyncing();

    Controls ui_;
    std::shared_ptr<void> lifetimeGuard_ = std::make_shared<int>();
    std::vector<Connection> listeners_;
};

} // namespace Velmora

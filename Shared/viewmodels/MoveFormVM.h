#pragma once

#include "grids/SharedList.h"
#include "viewmodels/AssetSummaryVM.h"
#include "viewmodels/BatchFormVM.h"

#include <QHash>
#include <QSet>

#include <map>

namespace Velmora {

/// The dialog that moves assets into a new batch or one that there is. It says how many can go, and why not the others.
class MoveFormVM final : public VM {
public:
    using Assets = std::vector<std::shared_ptr<Asset>>;

    struct Controls {
        IViewVM& window;
        AssetSummaryVM source;
        /// The new batch first, then the existing ones.
        ITabContainerVM& actionTabs;
        ILabelVM& toNew;
        ILabelVM& toExisting;
        BatchFormVM& batchForm;
        /// Shows those that BatchMayShowInList.
        ITableVM<Batch>& batchList;
        ILabelVM& noTargetBatches;
        ILabelVM& moveCount;
        ILabelVM& errors;
        ICheckBoxVM& setBatchActive;
        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit MoveFormVM(const Controls& controls) : controls_(controls) {}

    /// The assets are on their way, or the user knows why not.
    Event<> Done;

    void ModelToView(Assets assets);

    /// Whether any of the assets may go there.
    bool BatchMayShowInList(const Batch& batch) const;

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    /// Who can go to the target that is chosen just now.
    struct Plan {
        size_t allowed = 0;
        /// Without those that have left the catalogue.
        size_t total = 0;
        /// What is wrong with the target, or else why the others stay, and what the portal does with those that go.
        QStringList notes;
    };

    /// What decides whether an asset may go to a batch, unless it is there already, and what it would leave behind.
    struct Kind {
        AssetType type;
        bool allowsMove;
        bool isInQueue;
        bool needsSyncToKnowStatus;
        Phrase holdReason;
        bool awaitsSubmissionOnPortal;
        bool isPortfolio;
        bool isInPortfolioBatch;
        bool isEPSIllustration;
        bool willNeedFiles;

        auto operator<=>(const Kind&) const = default;
    };

    /// The assets of a kind.
    struct Group {
        struct Member {
            std::shared_ptr<Asset> example;
            size_t count = 0;
        };

        size_t count = 0;
        QHash<QUuid, Member> byBatch;
    };

    bool IsMoveToNew() const { return controls_.actionTabs.SelectedIndex() == 0; }

    std::shared_ptr<Batch> SelectedBatch() const;
    const std::map<Kind, Group>& Groups() const;

    /// Calls `action` with one asset for all that are alike to the target, or to a new batch, and their number.
    template <typename Action>
    void ForEachKind(const std::shared_ptr<Batch>& target, Action action) const;

    Plan MakePlan() const;
    Task<> FindMissingFilesAsync(std::stop_token stop);
    void ShowAssetsToMove();
    void ProposeBatch();
    void Localize();
    void UpdateUI();
    void OnOkClicked();

    Controls controls_;
    SharedList<Asset> assets_ = MakeSharedList<Asset>({});
    /// The selection summed up, so that a thousand batches can ask it. Made anew when assets have changed.
    mutable std::optional<std::map<Kind, Group>> groups_;
    /// Uploaded assets whose files are not on this computer. Their successors in the other batch will need them.
    QSet<QUuid> assetsWithoutFiles_;
    std::stop_source findFilesStop_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora

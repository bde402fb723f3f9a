#pragma once

#include "grids/SharedList.h"
#include "viewmodels/AssetSummaryVM.h"
#include "viewmodels/BatchFormVM.h"

#include <QHash>
#include <QSet>

#include <map>

namespace Velmora {

/// The dialog that moves assets to a new batch or to an existing one. Shows how many assets can be moved, and why the
/// others can't.
class MoveFormVM final : public VM {
public:
    using Assets = std::vector<std::shared_ptr<Asset>>;

    struct Controls {
        IViewVM& window;
        AssetSummaryVM source;
        /// The first tab creates a new batch, the second one lists the existing batches.
        ITabContainerVM& actionTabs;
        ILabelVM& toNew;
        ILabelVM& toExisting;
        BatchFormVM& batchForm;
        /// Lists the batches to which at least one of the assets can be moved.
        ITableVM<Batch>& batchList;
        ILabelVM& noTargetBatches;
        ILabelVM& moveCount;
        ILabelVM& errors;
        ICheckBoxVM& setBatchActive;
        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit MoveFormVM(const Controls& controls) : controls_(controls) {}

    /// Raised when the user has started the move.
    Event<> Done;

    void ModelToView(Assets assets);

    /// True if any of the assets can be moved to this batch.
    bool BatchMayShowInList(const Batch& batch) const;

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    /// Says what happens if the user moves the assets to the selected batch.
    struct Plan {
        size_t allowed = 0;
        /// Doesn't include assets that were removed from the catalogue.
        size_t total = 0;
        /// Messages for the user: why the batch can't be used, why some assets can't be moved, or which consequences
        /// the move has.
        QStringList notes;
    };

    /// The properties that decide whether an asset can be moved and which notes the dialog shows. Assets with the same
    /// properties are checked only once.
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

    /// Counts the assets of one Kind, in total and for each batch that they are in now. Keeps one asset of each batch
    /// as an example.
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
    const std::map<Kind, Group>& GroupAssetsToMove() const;

    /// Calls action(asset, count) for each group of assets that have the same Kind. `asset` is one of them, and `count`
    /// is the size of the group. Assets that are already in `targetBatch` form a group of their own, because they can't
    /// be moved there. `targetBatch` is null for a new batch.
    template <typename Action>
    void ForEachGroupOfAssetsToMove(const std::shared_ptr<Batch>& targetBatch, Action action) const;

    Plan MakePlan() const;
    Task<> FindAssetsWithMissingFilesAsync(std::stop_token stop);
    void ShowAssetsToMove();
    void ProposeBatch();
    void Localize();
    void UpdateUI();
    void OnMoveAssetsToBatchClicked();

    Controls controls_;
    SharedList<Asset> assets_ = MakeSharedList<Asset>({});
    /// The assets, grouped by their Kind. The dialog has to find out for each batch whether any asset can be moved
    /// there, and checking every single asset would take too long. Reset when assets have changed.
    mutable std::optional<std::map<Kind, Group>> groups_;
    /// The uploaded assets that lack a file on this computer, each with the name of this file. Moving such an asset
    /// makes a copy that must be uploaded again, which needs all files.
    QHash<QUuid, QString> assetsWithoutFiles_;
    std::stop_source findFilesStop_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora

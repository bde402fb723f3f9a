#pragma once

#include "undo/UndoEntry.h"

namespace Velmora {

/// Adds releases to assets, or removes them.
class UndoAssetReleases final : public UndoAssetsEntry {
public:
    struct Edit {
        std::vector<QUuid> releases = {};
        bool add = true;
        /// If true, removes all releases that the asset has, before adding the new ones.
        bool replaceAll = false;
    };

    UndoAssetReleases(const AssetList& assets, Edit edit) : UndoAssetsEntry(assets), edit_(std::move(edit)) {}

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString DescribeEdit(bool undone) const override;

    bool EditsReleases() const override { return true; }

private:
    const Edit edit_;
};

} // namespace Velmora

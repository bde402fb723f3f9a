#pragma once

#include "catalogue/Assets.h"
#include "lists/AgencyGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of keywords: those that the assets of the active batch have, or all assets, and what these sold.
class TermListController final : public ListController<TermGridVM> {
public:
    TermListController();

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;

    /// The collection also has terms that no asset has.
    qsizetype RecordCount() const override {
        return std::ranges::any_of(Dbs::Assets(), [](const auto& asset) { return asset->TermCount() > 0; });
    }

private:
    Connection onActiveBatch_;
};

} // namespace Velmora

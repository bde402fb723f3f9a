#pragma once

#include "catalogue/Assets.h"
#include "lists/AgencyGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of keywords. It shows the keywords of the assets in the active batch, or of all assets if no batch is
/// active. Its columns show what these assets have earned.
class TermListController final : public ListController<TermGridVM> {
public:
    TermListController();

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;

    /// Returns 1 if any asset has a keyword, else 0. The exact number isn't needed: the section only checks whether it
    /// is 0. The collection's own count doesn't help, because it includes terms that no asset has.
    qsizetype RecordCount() const override {
        return std::ranges::any_of(Dbs::Assets(), [](const auto& asset) { return asset->TermCount() > 0; });
    }

private:
    Connection onActiveBatch_;
};

} // namespace Velmora

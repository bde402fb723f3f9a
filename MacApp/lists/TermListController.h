#pragma once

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

    qsizetype RecordCount() const override { return Dbs::Terms().Count(); }

private:
    Connection onActiveBatch_;
};

} // namespace Velmora

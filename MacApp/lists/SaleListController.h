#pragma once

#include "lists/AgencyGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of all sales from the imported royalty statements.
class SaleListController final : public ListController<SaleGridVM> {
public:
    SaleListController();

protected:
    QWidget* MakeView() override;
    bool KeyDown(const QKeyEvent& event) override;

    qsizetype RecordCount() const override { return Dbs::Sales().Count(); }
};

} // namespace Velmora

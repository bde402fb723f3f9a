#pragma once

#include "lists/ListController.h"
#include "lists/RoyaltyGrids.h"

namespace Velmora {

/// The list of royalty statements.
class StatementListController final : public ListController<StatementGridVM> {
public:
    StatementListController();

protected:
    QWidget* MakeView() override;
    bool KeyDown(const QKeyEvent& event) override;

    qsizetype RecordCount() const override { return Dbs::Statements().Count(); }
};

} // namespace Velmora

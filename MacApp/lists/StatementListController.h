/*
 * Declares the statement list, which owns the view-models of its two extra buttons besides what
 * the shared list controller provides.
 */
#pragma once

#include "controls/ButtonVM.h"
#include "lists/AgencyGrids.h"
#include "lists/ListController.h"
#include "viewmodels/StatementsVM.h"

namespace Velmora {

/// The list of royalty statements.
class StatementListController final : public ListController<StatementGridVM> {
public:
    StatementListController();

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;

    qsizetype RecordCount() const override { return Dbs::Statements().Count(); }

private:
    // Members are destroyed in reverse order, so buttonsVM_ goes before the two buttons it was
    // built from.
    std::unique_ptr<ButtonVM> help_;
    std::unique_ptr<ButtonVM> import_;
    std::unique_ptr<StatementsVM> buttonsVM_;
};

} // namespace Velmora

#pragma once

#include "lists/AgencyGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of boards, the collections of assets that the user keeps on the agency's sites.
class BoardListController final : public ListController<BoardGridVM> {
public:
    BoardListController();

protected:
    QWidget* MakeView() override;

    qsizetype RecordCount() const override { return Dbs::Boards().Count(); }
};

} // namespace Velmora

#pragma once

#include "lists/AgencyGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of briefs, the agency's requests for certain pictures or videos.
class BriefListController final : public ListController<BriefGridVM> {
public:
    BriefListController();

protected:
    QWidget* MakeView() override;

    qsizetype RecordCount() const override { return Dbs::Briefs().Count(); }
};

} // namespace Velmora

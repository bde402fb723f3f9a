#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of model and property releases.
class ReleaseListController final : public ListController<ReleaseGridVM> {
public:
    ReleaseListController();

protected:
    qsizetype RecordCount() const override { return Dbs::Releases().Count(); }
};

} // namespace Velmora

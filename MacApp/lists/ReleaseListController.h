#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of model and property releases.
class ReleaseListController final : public ListController<ReleaseGridVM> {
public:
    ReleaseListController();

protected:
    bool KeyDown(const QKeyEvent& event) override;

    qsizetype RecordCount() const override { return Dbs::Releases().Count(); }
};

} // namespace Velmora

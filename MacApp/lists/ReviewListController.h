#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of reviews: those of the active batch, or all if no batch is active.
class ReviewListController final : public ListController<ReviewGridVM> {
public:
    ReviewListController();

protected:
    bool KeyDown(const QKeyEvent& event) override;

    qsizetype RecordCount() const override { return Dbs::Reviews().Count(); }
};

} // namespace Velmora

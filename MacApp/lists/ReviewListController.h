#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of what the agency's reviewers said: about the active batch, or about all.
class ReviewListController final : public ListController<ReviewGridVM> {
public:
    ReviewListController();

protected:
    bool KeyDown(const QKeyEvent& event) override;

    qsizetype RecordCount() const override { return Dbs::Reviews().Count(); }
};

} // namespace Velmora

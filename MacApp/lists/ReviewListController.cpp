#include "lists/ReviewListController.h"

#include "runtime/Phrase.h"

namespace Velmora {

ReviewListController::ReviewListController()
    : ListController({.section = UISection::Reviews,
                      .view = ViewSectionID::Reviews,
                      .singular = Phrase::CountOfOneReview,
                      .plural = Phrase::CountOfReviews,
                      .events = {AppEvent::ReviewListNotRefreshed, AppEvent::ReviewListNotUnloaded,
                                 AppEvent::ReviewListNotRefreshed, AppEvent::ReviewListNotRefreshed,
                                 AppEvent::ReviewListNotRetitled}}) {}

bool ReviewListController::KeyDown(const QKeyEvent& event) {
    using enum ReviewGridCommand;
    return List()->KeyDown(event, {{Qt::Key_Backspace, Qt::NoModifier, Delete},
                                   {Qt::Key_Delete, Qt::NoModifier, Delete},
                                   {Qt::Key_C, Qt::ControlModifier, Copy},
                                   {Qt::Key_B, Qt::ControlModifier, ViewOnKRTSite}});
}

} // namespace Velmora

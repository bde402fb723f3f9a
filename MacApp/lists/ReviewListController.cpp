/*
 * Sets up the shared list controller for reviews, with its section, phrases and events, and adds
 * one keyboard shortcut to the key handling of the list.
 */
#include "lists/ReviewListController.h"

#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

ReviewListController::ReviewListController()
    : ListController({.section = UISection::Reviews,
                      .view = ViewSectionID::Reviews,
                      .singular = Phrase::CountOfOneReview,
                      .plural = Phrase::CountOfReviews,
                      .events = {AppEvent::ReviewListNotRefreshed, AppEvent::ReviewListNotUnloaded,
                                 AppEvent::ReviewListNotRefreshed, AppEvent::ReviewListNotRefreshed,
                                 AppEvent::ReviewListNotLocalized}}) {}

// Hands the event to the list together with the extra shortcut, and returns the list's own result.
bool ReviewListController::KeyDown(const QKeyEvent& event) {
    return List()->KeyDown(event, {{Qt::Key_B, Qt::ControlModifier, ReviewGridCommand::ViewOnKRTSite}});
}

} // namespace Velmora

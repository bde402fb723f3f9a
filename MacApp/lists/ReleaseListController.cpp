/*
 * Sets up the shared list controller for releases by passing it the section and view, the singular
 * and plural phrases for the count, and the events to report. The events are told apart by their
 * position.
 */
#include "lists/ReleaseListController.h"

#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

ReleaseListController::ReleaseListController()
    : ListController({.section = UISection::Releases,
                      .view = ViewSectionID::Releases,
                      .singular = Phrase::CountOfOneRelease,
                      .plural = Phrase::CountOfReleases,
                      .events = {AppEvent::ReleaseListNotRefreshed, AppEvent::ReleaseListNotUnloaded,
                                 AppEvent::ReleaseListNotRefreshed, AppEvent::ReleaseListNotRefreshed,
                                 AppEvent::ReleaseListNotLocalized}}) {}

} // namespace Velmora

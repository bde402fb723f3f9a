#include "lists/ReleaseListController.h"

#include "runtime/Phrase.h"

namespace Velmora {

ReleaseListController::ReleaseListController()
    : ListController({.section = UISection::Releases,
                      .view = ViewSectionID::Releases,
                      .singular = Phrase::CountOfOneRelease,
                      .plural = Phrase::CountOfReleases,
                      .events = {AppEvent::ReleaseListNotRefreshed, AppEvent::ReleaseListNotUnloaded,
                                 AppEvent::ReleaseListNotRefreshed, AppEvent::ReleaseListNotRefreshed,
                                 AppEvent::ReleaseListNotRetitled}}) {}

bool ReleaseListController::KeyDown(const QKeyEvent& event) {
    using enum ReleaseGridCommand;
    return List()->KeyDown(event, {{Qt::Key_Return, Qt::NoModifier, Edit},
                                   {Qt::Key_Backspace, Qt::NoModifier, Delete},
                                   {Qt::Key_Delete, Qt::NoModifier, Delete},
                                   {Qt::Key_C, Qt::ControlModifier, Copy}});
}

} // namespace Velmora

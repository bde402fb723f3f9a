/*
 * Keeps a choice control and the stored view of one list section in step. Activate copies the
 * stored index into the control; a selection change writes the control's index back, between the
 * events WillChange and Changed.
 */
#include "viewmodels/ViewSelectorVM.h"

#include "catalogue/Refs.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "settings/Options.h"

namespace Velmora {

void ViewSelectorVM::OnLoad() {
    onSelection_ = choice_.SelectionChanged.connect([this] { OnSelectionChanged(); });
    onLanguage_ = Dbs::Refs().Phrases().LanguageChanged.connect([this] { Localize(); });
}

void ViewSelectorVM::OnUnload() {
    onSelection_.disconnect();
    onLanguage_.disconnect();
}

// OnLoad sets no tooltips, so this call provides the first ones.
void ViewSelectorVM::Activate() {
    choice_.SetSelectedIndex(Dbs::Options().View(section_).Settings.ActiveIndex);
    Localize();
}

void ViewSelectorVM::Localize() {
    for (int i = 0; i < int(names_.size()); ++i)
        choice_.SetTooltip(i, Env::rsc(names_[i], i + 1));
}

void ViewSelectorVM::OnSelectionChanged() {
    WillChange();
    Dbs::Options().EditViewSettings(section_,
                                    [&](ViewSection& view) { view.Settings.ActiveIndex = choice_.SelectedIndex(); });
    Changed();
}

} // namespace Velmora

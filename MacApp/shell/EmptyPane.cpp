/*
 * Fills the placeholder of an empty section with an icon, a title and advice, all chosen by the
 * section's enum value. MakeView only creates the view, and Localize sets its content through
 * Describe.
 */
#include "shell/EmptyPane.h"

#include "appkit/EmptyState.h"
#include "runtime/Env.h"
#include "shell/Sections.h"

namespace Velmora {

namespace {

QString AdviceFor(UISection section) {
    switch (section) {
    case UISection::Batches:
    case UISection::Assets:
    case UISection::Releases:
    case UISection::Upload:
        return Env::rsc(1118);
    case UISection::Terms:
        // Terms and Stats share text 1002 and differ only in the text passed into it, 179 or 525.
        return Env::rsc(1002, Env::rsc(179));
    case UISection::Boards:
        return Env::rsc(967);
    case UISection::Sync:
        return Env::rsc(993);
    case UISection::Statements:
        return Env::rsc(1311);
    case UISection::Sales:
        return Env::rsc(865);
    case UISection::Stats:
        return Env::rsc(1002, Env::rsc(525));
    case UISection::Reviews:
    case UISection::Briefs:
    case UISection::History:
        break;
    }
    return Env::rsc(1005);
}

} // namespace

void EmptyPane::Describe(EmptyState& state, UISection section) {
    const bool isFirst = section == UISection::Batches;
    // The enum value is the index here, so the table must keep the enum's order.
    const Section& about = Sections()[size_t(section)];
    state.SetImage(about.icon);
    state.SetTexts(Env::rsc(isFirst ? 1117 : about.titleID), AdviceFor(section));
}

QWidget* EmptyPane::MakeView() {
    return state_ = new EmptyState;
}

void EmptyPane::Localize() {
    // MakeView must have run before, because state_ is null until then.
    Describe(*state_, section_);
}

} // namespace Velmora

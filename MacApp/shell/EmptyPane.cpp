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

QWidget* EmptyPane::MakeView() {
    state_ = new EmptyState;
    state_->SetImage(Sections()[size_t(section_)].icon);
    return state_;
}

void EmptyPane::Localize() {
    const bool isFirst = section_ == UISection::Batches;
    state_->SetTexts(Env::rsc(isFirst ? 1117 : Sections()[size_t(section_)].titleID), AdviceFor(section_));
}

} // namespace Velmora

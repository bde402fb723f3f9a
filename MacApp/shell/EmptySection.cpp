#include "shell/EmptySection.h"

#include "appkit/EmptyState.h"
#include "previews/BoardPreview.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "shell/Sections.h"

namespace Velmora {

namespace {

QString AdviceFor(UISection section) {
    switch (section) {
    case UISection::Batches:
    case UISection::Assets:
    case UISection::Upload:
        return Env::rsc(Dbs::Admin().ActiveBatch() ? Phrase::ChooseFilesToAdd : Phrase::FirstStepsAdvice);
    case UISection::Releases:
        return Env::rsc(Phrase::ReleasesAdvice);
    case UISection::Terms:
        return Env::rsc(Phrase::NoKeywordsInUse);
    case UISection::Boards:
        return Env::rsc(BoardPreview::WhyThereAreNone());
    case UISection::Sync:
        return Env::rsc(Phrase::SignInAdvice);
    case UISection::Statements:
        return Env::rsc(Phrase::ImportStatementsAdvice);
    case UISection::Sales:
        return Env::rsc(Phrase::ThereAreNoSalesYet);
    case UISection::Stats:
        return Env::rsc(Phrase::PageNeedsDataFrom, Env::rsc(Phrase::Statements));
    case UISection::Briefs:
        // A sync brings none unless that box is ticked.
        return Env::rsc(Phrase::PageNeedsDataFrom, Env::rsc(Phrase::Sync) + " › " + Env::rsc(Phrase::GetBriefs));
    case UISection::Reviews:
    case UISection::History:
        break;
    }
    return Env::rsc(Phrase::PageNeedsSync);
}

} // namespace

void DescribeEmptySection(EmptyState& state, UISection section) {
    const bool isFirst = section == UISection::Batches;
    const Section& about = Sections()[size_t(section)];
    state.SetImage(about.icon);
    state.SetTexts(Env::rsc(isFirst ? Phrase::Welcome : about.titleID), AdviceFor(section));
}

} // namespace Velmora

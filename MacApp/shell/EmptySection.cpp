#include "shell/EmptySection.h"

#include "appkit/ControlText.h"
#include "appkit/EmptyState.h"
#include "appkit/NSButton.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macros.h"
#include "previews/BoardPreview.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "shell/Sections.h"
#include "sync/Macro_Sync.h"

namespace Velmora {

namespace {

struct Advice {
    QStringList paragraphs;
    std::optional<FirstStep> step = {};
    /// False if users may as well do something else first.
    bool isStepNeeded = true;
};

/// Reviews and briefs come with each sync, not only with the first one.
Advice AdviceToSync(const QString& text) {
    const FirstStep step = NextFirstStep().value_or(FirstStep::OpenSync);
    return {{step == FirstStep::SignIn ? Env::rsc(Phrase::SignInAdvice) : text}, step};
}

/// For records that users add themselves. The first sync also brings those that the agency already has.
Advice AdviceToAdd(Phrase how) {
    const auto step = NextFirstStep();
    QStringList paragraphs(Env::rsc(how));
    if (step)
        paragraphs << Env::rsc(step == FirstStep::SignIn ? Phrase::SignInAdvice : Phrase::SyncBringsWork);
    return {paragraphs, step, step == FirstStep::SignIn};
}

Advice AdviceFor(UISection section) {
    switch (section) {
    case UISection::Batches:
    case UISection::Assets:
        // Nobody can create a batch before the first sign-in.
        if (NextFirstStep() == FirstStep::SignIn)
            return {{Env::rsc(Phrase::SignInAdvice)}, FirstStep::SignIn};
        return AdviceToAdd(Dbs::Admin().ActiveBatch() ? Phrase::DropFilesAdvice : Phrase::FirstStepsAdvice);
    case UISection::Releases:
        return AdviceToAdd(Phrase::ReleasesAdvice);
    case UISection::Terms:
        return {{Env::rsc(NextFirstStep() == FirstStep::SignIn ? Phrase::NoKeywordsInUse : Phrase::NoKeywordsAddedYet)},
                NextFirstStep()};
    case UISection::Boards: {
        const Phrase reason = BoardPreview::WhyThereAreNone();
        return {{Env::rsc(reason)}, reason == Phrase::ThereAreNoBoardsYet ? NextFirstStep() : std::nullopt};
    }
    case UISection::Statements:
        // The list has the button itself.
        return {{Env::rsc(Phrase::ImportStatementsAdvice)}};
    case UISection::Sales:
        return {{Env::rsc(Phrase::ThereAreNoSalesYet) + ' ' + Env::rsc(Phrase::ImportStatementsAdvice)},
                FirstStep::ImportStatements};
    case UISection::Briefs:
        // A sync brings none unless that box is ticked.
        return AdviceToSync(
            Env::rsc(Phrase::PageNeedsDataFrom, Env::rsc(Phrase::Sync) + " › " + Env::rsc(Phrase::GetBriefs)));
    case UISection::History:
        return {{Env::rsc(Phrase::HistoryBeginsAnew)}, NextFirstStep()};
    default:
        return AdviceToSync(Env::rsc(Phrase::PageNeedsSync));
    }
}

} // namespace

EmptySection::EmptySection(EmptyState& state, UISection section)
    : state_(state), section_(section), button_(new NSButton) {
    button_->setObjectName(QStringLiteral("firstStep"));
    state.AddActions(button_);
    listeners_.push_back(button_->Activated.connect([this] { StartFirstStep(step_); }));
    listeners_.push_back(Dbs::Admin().CredentialsChanged.connect([this] { Update(); }));
    listeners_.push_back(Macros::AfterLogin().SignedIn.connect([this] { Update(); }));
    listeners_.push_back(Macros::Sync().StatusChanged.connect([this](bool) { Update(); }));
}

void EmptySection::Update() {
    const bool isFirst = section_ == UISection::Batches;
    const Section& about = Sections()[size_t(section_)];
    const Advice advice = AdviceFor(section_);
    state_.SetImage(about.icon);
    state_.SetTexts(Env::rsc(isFirst ? Phrase::Welcome : about.titleID), advice.paragraphs.join("\n\n"));
    button_->setVisible(advice.step.has_value());
    if (advice.step) {
        step_ = *advice.step;
        button_->setProperty("accent", advice.isStepNeeded);
        button_->setText(ControlText(Env::rsc(TitleOf(step_))));
    }
}

} // namespace Velmora

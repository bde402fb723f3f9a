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
    std::optional<SetupStep> step = {};
    /// False if the user can also fill the list without this step. Then the button isn't highlighted.
    bool isStepNeeded = true;
};

/// Returns the advice for an empty list that only a sync can fill, such as the list of reviews. There is always a
/// button that leads to the sync, since the next one may bring records even if earlier ones brought none. If the user
/// isn't signed in, the button leads to the sign-in instead.
Advice GetSyncAdvice(const QString& text) {
    const SetupStep step = GetNextSetupStep().value_or(SetupStep::OpenSync);
    return {{step == SetupStep::SignIn ? Env::rsc(Phrase::SignInAdvice) : text}, step};
}

/// Returns the advice for an empty list that users fill themselves. Until the first sync, there is also a button that
/// leads to the sign-in or to the sync, because a sync fetches the records that the agency already has.
Advice GetAddingAdvice(Phrase instructions) {
    const auto step = GetNextSetupStep();
    QStringList paragraphs(Env::rsc(instructions));
    if (step)
        paragraphs << Env::rsc(step == SetupStep::SignIn ? Phrase::SignInAdvice : Phrase::SyncAdviceForSellers);
    return {paragraphs, step, step == SetupStep::SignIn};
}

Advice GetAdvice(UISection section) {
    switch (section) {
    case UISection::Batches:
    case UISection::Assets:
        // Nobody can create a batch before the first sign-in, so show only this step.
        if (GetNextSetupStep() == SetupStep::SignIn)
            return {{Env::rsc(Phrase::SignInAdvice)}, SetupStep::SignIn};
        return GetAddingAdvice(Dbs::Admin().ActiveBatch() ? Phrase::DropFilesAdvice : Phrase::FirstStepsAdvice);
    case UISection::Releases:
        return GetAddingAdvice(Phrase::ReleasesAdvice);
    case UISection::Terms:
        return {
            {Env::rsc(GetNextSetupStep() == SetupStep::SignIn ? Phrase::NoKeywordsInUse : Phrase::NoKeywordsAddedYet)},
            GetNextSetupStep()};
    case UISection::Boards: {
        const Phrase reason = BoardPreview::GetNoBoardsReason();
        return {{Env::rsc(reason)}, reason == Phrase::ThereAreNoBoardsYet ? GetNextSetupStep() : std::nullopt};
    }
    case UISection::Statements:
        // This section has its own import button, so don't add another one.
        return {{Env::rsc(Phrase::ImportStatementsAdvice)}};
    case UISection::Sales:
        return {{Env::rsc(Phrase::ThereAreNoSalesYet) + ' ' + Env::rsc(Phrase::ImportStatementsAdvice)},
                SetupStep::ImportStatements};
    case UISection::Briefs:
        // A sync fetches briefs only if its option "Get Briefs" is selected, so name this option.
        return GetSyncAdvice(
            Env::rsc(Phrase::PageNeedsDataFrom, Env::rsc(Phrase::Sync) + " › " + Env::rsc(Phrase::GetBriefs)));
    case UISection::History:
        return {{Env::rsc(Phrase::HistoryBeginsAnew)}, GetNextSetupStep()};
    default:
        return GetSyncAdvice(Env::rsc(Phrase::PageNeedsSync));
    }
}

} // namespace

EmptySection::EmptySection(EmptyState& state, UISection section)
    : emptyState_(state), section_(section), button_(new NSButton) {
    button_->setObjectName(QStringLiteral("firstStep"));
    state.AddActions(button_);
    connections_.push_back(button_->Activated.connect([this] { StartSetupStep(setupStep_); }));
    connections_.push_back(Dbs::Admin().CredentialsChanged.connect([this] { Update(); }));
    connections_.push_back(Macros::AfterLogin().SignedIn.connect([this] { Update(); }));
    connections_.push_back(Macros::Sync().StatusChanged.connect([this](bool) { Update(); }));
}

void EmptySection::Update() {
    const bool showsWelcome = section_ == UISection::Batches;
    const Section& section = Sections()[size_t(section_)];
    const Advice advice = GetAdvice(section_);
    emptyState_.SetImage(section.icon);
    emptyState_.SetTexts(Env::rsc(showsWelcome ? Phrase::Welcome : section.titleID), advice.paragraphs.join("\n\n"));
    button_->setVisible(advice.step.has_value());
    if (advice.step) {
        setupStep_ = *advice.step;
        button_->setProperty("accent", advice.isStepNeeded);
        button_->setText(EscapeAmpersands(Env::rsc(GetSetupStepTitle(setupStep_))));
    }
}

} // namespace Velmora

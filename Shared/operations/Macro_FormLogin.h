#pragma once

#include "operations/Macro.h"
#include "runtime/Phrase.h"

namespace Velmora {

struct PortalSignIn;

/// The sign-in in the browser. It opens the portal's page and then asks the relay, for two minutes, whether the user is
/// through. Its progress is the time gone by.
class Macro_FormLogin final : public Macro {
public:
    /// Ends the stored sign-in and begins a new one.
    void Request();

    /// Once a second. A cancellation takes effect here too.
    void OnTimerTick();

    bool IsPolling() const { return isPollActive_; }

    /// Why the last one came to nothing, if the user must know.
    std::optional<Phrase> Failure() const { return failure_; }

private:
    Task<> RequestAsync();
    Task<> PollAsync();
    Task<bool> AcceptSignInAsync(PortalSignIn signIn);

    std::stop_token stop_;
    /// Seconds since the page was opened. None while nobody waits for the user.
    std::optional<int> waitedSeconds_;
    bool isPollActive_ = false;
    std::optional<Phrase> failure_;
};

} // namespace Velmora

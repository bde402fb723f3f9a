#pragma once

#include "operations/Macro.h"
#include "runtime/Phrase.h"

namespace Velmora {

struct PortalSignIn;

/// Signs the user in through the browser. Opens the portal's sign-in page, and then asks our backend for up to two
/// minutes whether the user has signed in. The progress shows how much of this time has passed.
class Macro_FormLogin final : public Macro {
public:
    /// Deletes the stored sign-in and begins a new one.
    void Request();

    /// Must be called once a second. Asks our backend whether the user has signed in, and ends the operation after a
    /// call of Cancel.
    void PollForSignInOnTimerTick();

    bool IsPolling() const { return isPollActive_; }

    /// The message for the user if the last sign-in has failed. Empty after a success or a cancellation.
    std::optional<Phrase> Failure() const { return failure_; }

private:
    Task<> RequestAsync();
    Task<> PollForFinishedSignInAsync();
    Task<bool> AcceptSignInAsync(PortalSignIn signIn);

    std::stop_token stop_;
    /// How many seconds ago the sign-in page was opened. Empty if the program isn't waiting for the user to sign in.
    std::optional<int> waitedSeconds_;
    bool isPollActive_ = false;
    std::optional<Phrase> failure_;
};

} // namespace Velmora

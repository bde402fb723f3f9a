#pragma once

#include "backend/RuntimeItem.h"
#include "base/Clock.h"
#include "operations/Macro.h"

namespace Velmora {

/// Brings the run-time items up to date: vocabularies, phrases and video tools. Then it loads the vocabulary. A store
/// that doesn't tell what it has is asked again after a while.
class Macro_UpdateRuntime final : public Macro {
public:
    Macro_UpdateRuntime() : retryTimer_([this] { Request(); }) {}

    /// Starts it. While it runs, it goes on with one more round then: the settings may ask for other items by now.
    void Request();

    /// Whether a video tool is there. One that is missing is fetched: it may have failed to come after the sign-in.
    /// That is waited for up to 30 seconds, or until it is told to stop.
    Task<bool> HasToolAsync(RuntimeExe tool, std::stop_token stop = {});

    /// The same for both: one tells the facts of a clip, the other makes its picture.
    Task<bool> HasVideoToolsAsync(std::stop_token stop);

    void Cancel() override {
        retryTimer_.Stop();
        Macro::Cancel();
    }

private:
    Task<> RequestAsync();

    bool requested_ = false;
    Timer retryTimer_;
};

} // namespace Velmora

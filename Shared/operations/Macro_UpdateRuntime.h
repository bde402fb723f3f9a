#pragma once

#include "backend/RuntimeItem.h"
#include "base/Clock.h"
#include "operations/Macro.h"

namespace Velmora {

/// Downloads new versions of vocabularies, translated texts and video tools, and then loads the vocabulary. If the
/// server doesn't say which versions it has, tries again after ten minutes.
class Macro_UpdateRuntime final : public Macro {
public:
    Macro_UpdateRuntime() : retryTimer_([this] { Request(); }) {}

    /// Starts a run. If one is active, it checks everything again at its end: the user may have chosen another keyword
    /// language, which needs another vocabulary.
    void Request();

    /// Returns true if a video tool is installed. If the tool is missing, downloads it, and waits up to 30 seconds for
    /// it, or until a stop is requested.
    Task<bool> HasToolAsync(RuntimeExe tool, std::stop_token stop = {});

    /// Returns true if both video tools are installed. If one is missing, downloads it like HasToolAsync. FFProbe reads
    /// the properties of a video, and FFMpeg extracts its preview frame.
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

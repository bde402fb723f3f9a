/*
 * Sorts failures into kinds that callers treat differently: not worth repeating, not found, busy
 * or outage. The retry loop asks again only after a busy answer and hands other failures to its
 * caller. The history functions turn the same exception pointer into a result text, where null
 * means success.
 */
#include "upload/Attempts.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "submission/History.h"

#include <QStringBuilder>

namespace Velmora {

// An HTTP failure decides for itself. Other failures are worth another attempt unless they are a
// cancellation, a fatal error or a failed authentication.
bool Attempts::IsWorthRetrying(const std::exception_ptr& failure) {
    if (const auto* http = FailureAs<APIHttpException>(failure))
        return http->WorthRetrying();
    return !FailureAs<TaskCancelled>(failure) && !FailureAs<APIFatalException>(failure)
           && !FailureAs<APIKRTAuthException>(failure);
}

bool IsNotFound(const std::exception_ptr& failure) {
    const auto* http = FailureAs<APIHttpException>(failure);
    return http && (http->Status() == 404 || http->Status() == 410);
}

// Needs a status, so a request that got no HTTP answer isn't busy, even if it is worth retrying.
bool IsBusy(const std::exception_ptr& failure) {
    const auto* http = FailureAs<APIHttpException>(failure);
    return http && http->Status() && http->WorthRetrying();
}

bool IsOutage(const std::exception_ptr& failure) {
    if (const auto* http = FailureAs<APIHttpException>(failure))
        // These come from what stands before a service that is away.
        return !http->Status() || (*http->Status() >= 502 && *http->Status() <= 504);
    return FailureAs<APITimeoutException>(failure) || FailureAs<APIParseException>(failure)
           || FailureAs<NotSaved>(failure);
}

// `ask` is called anew for each attempt, because a task stands for one request only. It is held by
// value so that it outlives the pauses.
Task<> AskWhileBusyAsync(std::function<Task<>()> ask, std::stop_token stop) {
    for (Attempts attempts({5'000, 30'000});; co_await attempts.PauseAsync(stop)) {
        const auto failure = co_await FailureOf(ask());
        if (!failure)
            co_return;
        // The busy check comes first, so a cancellation or a refusal is rethrown at once, without
        // a pause.
        if (!IsBusy(failure) || !attempts.MayFollow(failure))
            std::rethrow_exception(failure);
    }
}

QString ResultOf(const std::exception_ptr& failure) {
    if (!failure)
        return Env::rsc(Phrase::OK);
    if (FailureAs<TaskCancelled>(failure))
        return Env::rsc(Phrase::Canceled);
    return Env::rsc(Phrase::Error) % Literals::LabelSeparator % ReasonOf(failure);
}

void AddToHistory(HistoryItem job, const std::exception_ptr& failure) {
    // A cancelled job isn't marked as failed, though its result text says that it was canceled.
    job.Failed = failure && !FailureAs<TaskCancelled>(failure);
    Dbs::History().Add(std::move(job), ResultOf(failure));
}

Task<> RequireSavedAsync() {
    if (!co_await Dbs::SaveAsync())
        throw NotSaved(Env::rsc(Phrase::ChangesNotSavedYet, Dbs::SaveTrouble()));
}

} // namespace Velmora

/*
 * Sorts the failures of uploads by type and HTTP status, and acts on the result: repeat a request,
 * rethrow the failure, or record it in the history. The status is optional, and the checks treat a
 * failure without one differently: it can be an outage, but neither "not found" nor a refusal.
 */
#include "upload/RetrySchedule.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "submission/History.h"

#include <QStringBuilder>

namespace Velmora {

bool RetrySchedule::IsWorthRetrying(const std::exception_ptr& failure) {
    if (const auto* http = CastFailure<APIHttpException>(failure))
        return http->WorthRetrying();
    // NotSaved is an APIFatalException, so it isn't retried here, although IsOutage accepts it.
    return !CastFailure<TaskCancelled>(failure) && !CastFailure<APIFatalException>(failure)
           && !CastFailure<APIKRTAuthException>(failure);
}

bool IsNotFound(const std::exception_ptr& failure) {
    const auto* http = CastFailure<APIHttpException>(failure);
    return http && (http->Status() == 404 || http->Status() == 410);
}

bool IsTemporaryRefusal(const std::exception_ptr& failure) {
    const auto* http = CastFailure<APIHttpException>(failure);
    return http && http->Status() && http->WorthRetrying();
}

bool IsOutage(const std::exception_ptr& failure) {
    // Without a status, there was no answer to judge. A 503 counts as an outage, but a 500
    // doesn't.
    if (const auto* http = CastFailure<APIHttpException>(failure))
        // Gateways answer with 502 to 504 while the service behind them is down.
        return !http->Status() || (*http->Status() >= 502 && *http->Status() <= 504);
    return CastFailure<APITimeoutException>(failure) || CastFailure<APIParseException>(failure)
           || CastFailure<NotSaved>(failure);
}

// Makes at most three attempts: after the first refusal it waits 5 seconds, after the second 30,
// and the third is rethrown. Other failures, such as a timeout, are rethrown at once.
Task<> RetryWhileBusyAsync(std::function<Task<>()> sendRequest, std::stop_token stop) {
    for (RetrySchedule attempts({5'000, 30'000});; co_await attempts.PauseAsync(stop)) {
        const auto failure = co_await CatchFailure(sendRequest());
        if (!failure)
            co_return;
        if (!IsTemporaryRefusal(failure) || !attempts.ShouldRetryAfter(failure))
            std::rethrow_exception(failure);
    }
}

QString GetResultTextForUser(const std::exception_ptr& failure) {
    if (!failure)
        return Env::rsc(Phrase::OK);
    if (CastFailure<TaskCancelled>(failure))
        return Env::rsc(Phrase::Canceled);
    return Env::rsc(Phrase::Error) % Literals::LabelSeparator % GetUserReason(failure);
}

void AddToHistory(HistoryItem job, const std::exception_ptr& failure) {
    // A cancelled job isn't marked as failed, but its result text still says that it was
    // cancelled.
    job.Failed = failure && !CastFailure<TaskCancelled>(failure);
    Dbs::History().Add(std::move(job), GetResultTextForUser(failure));
}

Task<> SaveCatalogueOrThrowAsync() {
    if (!co_await Dbs::SaveAsync())
        throw NotSaved(Env::rsc(Phrase::ChangesNotSavedYet, Dbs::GetErrorOfLastSave()));
}

} // namespace Velmora

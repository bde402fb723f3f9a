#pragma once

#include "StandIn/SimulatedAgency.h"
#include "base/Clock.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Literals.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

namespace Velmora {

/// The base class of tests for the clients of the agency's services. Each test sets the answers that the client gets.
/// Pauses between the client's requests are skipped.
class ScriptedServiceTest : public TestWorld {
protected:
    ScriptedServiceTest() {
        agency_.RedirectProgramHere();
        // Don't send reports to the backend: their time-outs would also wait for the test's clock.
        auto deployment = Deployment::Current();
        deployment.addresses.Backend.clear();
        Deployment::SetCurrent(deployment);
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "en"; });
        SetDomain(Literals::QuarrinDomain);
    }

    static void SetDomain(QStringView domain) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Domain = domain.toString(); });
    }

    void SetJsonAnswer(const QString& path, const QByteArray& json, int status = 200, int times = -1) {
        agency_.SetAnswer(path, AgencyAnswer::Json(json, status), times);
    }

    /// Answers each request for an access token with a new one: "token-1", "token-2" and so on.
    void AnswerTokenRequests(const QByteArray& expiresIn = "3600") {
        agency_.SetAnswer("auth/", [expiresIn, count = std::make_shared<int>(0)](const AgencyRequest&) {
            return AgencyAnswer::Json(R"({"access_token":"token-)" + QByteArray::number(++*count) + R"(","expires_in":)"
                                      + expiresIn + "}");
        });
    }

    /// Waits for the task and skips its pauses. Timers of more than `maxPauseMs` count as time-outs, and don't expire.
    template <typename T>
    T WaitForSkippingPauses(Task<T> task, qint64 maxPauseMs = 30'000) {
        RunUntil([&] {
            while (!task.isReady() && clock_.GetMsUntilNextAlarm() >= 0 && clock_.GetMsUntilNextAlarm() <= maxPauseMs)
                clock_.Advance(clock_.GetMsUntilNextAlarm());
            return task.isReady();
        });
        return WaitFor(std::move(task));
    }

    /// Returns the exception of type `Failure` that the task throws, or nullopt if the task succeeds.
    template <typename Failure, typename T>
    std::optional<Failure> CatchFailure(Task<T> task, qint64 maxPauseMs = 30'000) {
        try {
            WaitForSkippingPauses(std::move(task), maxPauseMs);
        } catch (const Failure& failure) {
            return failure;
        }
        return {};
    }

    AgencyRequest GetLastRequest(const QString& path) const {
        const auto all = agency_.Requests(path);
        return all.empty() ? AgencyRequest() : all.back();
    }

    /// Returns the path and the encoded query of the last request.
    QString GetLastAddress(const QString& path) const {
        const AgencyRequest last = GetLastRequest(path);
        return last.query.isEmpty() ? last.path : last.path + '?' + last.query.toString(QUrl::FullyEncoded);
    }

    ManualClock clock_;
    SimulatedAgency agency_;
};

} // namespace Velmora

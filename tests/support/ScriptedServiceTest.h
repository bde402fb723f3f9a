#pragma once

#include "StandIn/AgencyServer.h"
#include "base/Clock.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Literals.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

namespace Velmora {

/// A test of the agency's services that writes their answers itself, and doesn't sit through the clients' waits.
class ScriptedServiceTest : public TestWorld {
protected:
    ScriptedServiceTest() {
        agency_.RedirectClients();
        // Reports under way would have time-outs of their own on the clock.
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

    /// Each sign-in gets a token of its own: "token-1", "token-2" …
    void AnswerTokenRequests(const QByteArray& expiresIn = "3600") {
        agency_.SetAnswer("auth/", [expiresIn, count = std::make_shared<int>(0)](const AgencyRequest&) {
            return AgencyAnswer::Json(R"({"access_token":"token-)" + QByteArray::number(++*count) + R"(","expires_in":)"
                                      + expiresIn + "}");
        });
    }

    /// Awaits the task, and lets the clock jump over every wait of up to so many milliseconds. Time-outs are longer.
    template <typename T>
    T WaitForSkippingPauses(Task<T> task, qint64 maxPauseMs = 30'000) {
        RunUntil([&] {
            while (!task.isReady() && clock_.GetMsUntilNextAlarm() >= 0 && clock_.GetMsUntilNextAlarm() <= maxPauseMs)
                clock_.Advance(clock_.GetMsUntilNextAlarm());
            return task.isReady();
        });
        return WaitFor(std::move(task));
    }

    /// What the task fails with. None when it succeeds.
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

    /// The path and the query as they went over the wire.
    QString GetLastAddress(const QString& path) const {
        const AgencyRequest last = GetLastRequest(path);
        return last.query.isEmpty() ? last.path : last.path + '?' + last.query.toString(QUrl::FullyEncoded);
    }

    ManualClock clock_;
    AgencyServer agency_;
};

} // namespace Velmora

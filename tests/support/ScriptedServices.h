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
class ScriptedServices : public TestWorld {
protected:
    ScriptedServices() {
        agency_.Deploy();
        // Reports under way would have time-outs of their own on the clock.
        auto unreported = Deployment::Current();
        unreported.addresses.Backend.clear();
        Deployment::Use(unreported);
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "en"; });
        SetDomain(Literals::QuarrinDomain);
    }

    static void SetDomain(QStringView domain) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Domain = domain.toString(); });
    }

    void Say(const QString& path, const QByteArray& json, int status = 200, int times = -1) {
        agency_.Answer(path, AgencyAnswer::Json(json, status), times);
    }

    /// Each sign-in gets a token of its own: "token-1", "token-2" …
    void GrantTokens(const QByteArray& expiresIn = "3600") {
        agency_.Answer("auth/", [expiresIn, count = std::make_shared<int>(0)](const AgencyRequest&) {
            return AgencyAnswer::Json(R"({"access_token":"token-)" + QByteArray::number(++*count) + R"(","expires_in":)"
                                      + expiresIn + "}");
        });
    }

    /// Awaits the task, and lets the clock jump over every wait of up to so many milliseconds. Time-outs are longer.
    template <typename T>
    T Finish(Task<T> task, qint64 longestWait = 30'000) {
        RunUntil([&] {
            while (!task.isReady() && clock_.NextDue() >= 0 && clock_.NextDue() <= longestWait)
                clock_.Advance(clock_.NextDue());
            return task.isReady();
        });
        return Await(std::move(task));
    }

    /// What the task fails with. None when it succeeds.
    template <typename Failure, typename T>
    std::optional<Failure> FailureOf(Task<T> task, qint64 longestWait = 30'000) {
        try {
            Finish(std::move(task), longestWait);
        } catch (const Failure& failure) {
            return failure;
        }
        return {};
    }

    AgencyRequest Last(const QString& path) const {
        const auto all = agency_.Requests(path);
        return all.empty() ? AgencyRequest() : all.back();
    }

    /// The path and the query as they went over the wire.
    QString LastAddress(const QString& path) const {
        const AgencyRequest last = Last(path);
        return last.query.isEmpty() ? last.path : last.path + '?' + last.query.toString(QUrl::FullyEncoded);
    }

    ManualClock clock_;
    AgencyServer agency_;
};

} // namespace Velmora

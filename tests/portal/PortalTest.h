#pragma once

#include "StandIn/portal/SimulatedPortal.h"
#include "backend/APIExceptions.h"
#include "base/Clock.h"
#include "catalogue/CatalogueTest.h"
#include "support/SignedIn.h"

#include <gmock/gmock.h>

namespace Velmora {

/// A test with an empty catalogue, a stand-in for the agency's services, and a clock that moves only when the test
/// moves it.
class PortalTest : public CatalogueTest {
protected:
    PortalTest() { agency_.RedirectProgramHere(); }

    /// Makes the portal send this JSON in answer to requests whose path starts with `path`. After `times` requests, it
    /// answers normally again; -1 means never.
    void SetJsonAnswer(const QString& path, const QByteArray& json, int status = 200, int times = -1) {
        agency_.SetAnswer("portal/api/" + path, AgencyAnswer::Json(json, status), times);
    }

    /// Waits until the program pauses for exactly this time, and then moves the clock forward by it. Fails if no such
    /// pause begins.
    void SkipPause(qint64 milliseconds) {
        ASSERT_TRUE(RunUntil([&] { return clock_.GetMsUntilNextAlarm() == milliseconds; }))
            << "the program doesn't pause for " << milliseconds << " ms";
        clock_.Advance(milliseconds);
    }

    /// Waits for the task and returns the exception that it throws, or none if it succeeds.
    template <typename Failure = Exception, typename T>
    static std::optional<Failure> CatchFailure(Task<T> task) {
        try {
            WaitFor(std::move(task));
        } catch (const Failure& failure) {
            return failure;
        }
        return {};
    }

    static const AdminFields& Account() { return Dbs::Admin().Data(); }

    ManualClock clock_;
    SimulatedAgency agency_;
};

} // namespace Velmora

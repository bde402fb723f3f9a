#pragma once

#include "StandIn/portal/Portal.h"
#include "backend/APIExceptions.h"
#include "base/Clock.h"
#include "catalogue/CatalogueTest.h"
#include "support/SignedIn.h"

#include <gmock/gmock.h>

namespace Velmora {

/// An empty catalogue, the stand-in, and a clock that stands still.
class PortalTest : public CatalogueTest {
protected:
    PortalTest() { agency_.RedirectClients(); }

    void SetJsonAnswer(const QString& path, const QByteArray& json, int status = 200, int times = -1) {
        agency_.SetAnswer("portal/api/" + path, AgencyAnswer::Json(json, status), times);
    }

    /// Lets the clock jump once something waits for just so long.
    void SkipPause(qint64 milliseconds) {
        ASSERT_TRUE(RunUntil([&] { return clock_.GetMsUntilNextAlarm() == milliseconds; })) << milliseconds;
        clock_.Advance(milliseconds);
    }

    /// What the task fails with. None when it succeeds.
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
    AgencyServer agency_;
};

} // namespace Velmora

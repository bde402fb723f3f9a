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
    PortalTest() { agency_.Deploy(); }

    void Say(const QString& path, const QByteArray& json, int status = 200, int times = -1) {
        agency_.Answer("portal/api/" + path, AgencyAnswer::Json(json, status), times);
    }

    /// Lets the clock jump once something waits for just so long.
    void SitOut(qint64 milliseconds) {
        ASSERT_TRUE(RunUntil([&] { return clock_.NextDue() == milliseconds; })) << milliseconds;
        clock_.Advance(milliseconds);
    }

    /// What the task fails with. None when it succeeds.
    template <typename Failure = Exception, typename T>
    static std::optional<Failure> FailureOf(Task<T> task) {
        try {
            Await(std::move(task));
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

#pragma once

#include "agency/AgencyMessages.h"

#include <map>
#include <memory>
#include <mutex>
#include <vector>

class QThread;

namespace Velmora {

class AgencyListener;

/// The other side of every wire: one HTTP server on this machine that speaks as the outside services do. It has a
/// thread of its own, so a test may wait for it and ask it from the main thread.
///
///     AgencyServer agency;
///     agency.Answer("backend/events", AgencyAnswer::Fail(), 2); // twice, then as usual
///     …
///     EXPECT_EQ(agency.Requests("backend/events").size(), 3);
class AgencyServer {
public:
    using Handler = std::function<AgencyAnswer(const AgencyRequest&)>;

    /// Without a port it takes a free one. Throws Exception when it can't listen.
    explicit AgencyServer(quint16 port = 0);
    ~AgencyServer();

    /// The address of a path here.
    QString Address(const QString& path = {}) const;

    /// The resource file deployment.json, with its addresses leading here.
    void Deploy() const;

    /// What paths that start so are answered from now on, in place of their service; the latest rule holds. It is used
    /// up after so many times.
    void Answer(const QString& path, Handler handler, int times = -1);
    void Answer(const QString& path, AgencyAnswer answer, int times = -1);

    /// Lets the services speak for themselves again.
    void Behave();

    /// Sends the answers that were held back.
    void Release();

    /// What came in so far for paths that start so, in its order.
    std::vector<AgencyRequest> Requests(const QString& path = {}) const;
    int CountOf(const QString& path) const;

    /// Looks into a service: `agency.Ask([](Backend& backend) { return backend.Events(); })`.
    template <typename Service, typename Result>
    Result Ask(Result (*question)(Service&));

private:
    friend class AgencyListener;

    struct Rule {
        QString path;
        Handler handler;
        int times;
    };

    AgencyAnswer AnswerTo(AgencyRequest request);

    mutable std::mutex mutex_;
    std::map<QString, std::unique_ptr<AgencyService>> services_;
    std::vector<Rule> rules_;
    std::vector<AgencyRequest> requests_;

    std::unique_ptr<QThread> thread_;
    std::unique_ptr<AgencyListener> listener_;
    quint16 port_ = 0;
};

} // namespace Velmora

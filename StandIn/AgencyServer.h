#pragma once

#include "StandIn/AgencyMessages.h"

#include <QThread>

#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace Velmora {

class AgencyListener;

/// The other side of every wire: one HTTP server on this machine that speaks as the outside services do. It has a
/// thread of its own, so a test may wait for it and ask it from the main thread.
///
///     AgencyServer agency;
///     agency.Deploy();
///     agency.Answer("backend/events", AgencyAnswer::Fail(), 2); // twice, then as usual
///     …
///     EXPECT_EQ(agency.CountOf("backend/events"), 3);
class AgencyServer {
public:
    using Handler = std::function<AgencyAnswer(const AgencyRequest&)>;

    /// Without a port it takes a free one. With a folder, its services keep their state there, and it doesn't note what
    /// it is sent: it may run for days. Throws Exception when it can't listen.
    explicit AgencyServer(quint16 port = 0, QString folder = {});
    ~AgencyServer();

    /// The address of a path here.
    QString Address(const QString& path = {}) const;

    /// Where services keep their state. Empty: only in memory.
    QString Folder() const { return folder_; }

    /// Makes every client speak to this server, and else as deployment.json says.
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

    /// Looks into a service, from a test or from another service:
    /// `agency.Ask<Backend>([](Backend& backend) { return backend.Events(); })`.
    template <typename Service>
    auto Ask(auto question) {
        const std::scoped_lock lock(mutex_);
        for (const auto& [name, service] : services_)
            if (const auto found = dynamic_cast<Service*>(service.get()))
                return question(*found);
        throw Exception("The stand-in has no such service");
    }

private:
    friend class AgencyListener;

    struct Rule {
        QString path;
        Handler handler;
        int times;
    };

    /// All services, by the first part of their paths.
    static std::map<QString, std::shared_ptr<AgencyService>> MakeServices(AgencyServer& server);

    /// On the server's thread.
    AgencyAnswer AnswerTo(const AgencyRequest& request);
    Handler TakeRule(const QString& path);

    const QString folder_;
    /// Services may ask one another.
    mutable std::recursive_mutex mutex_;
    std::map<QString, std::shared_ptr<AgencyService>> services_;
    std::vector<Rule> rules_;
    std::vector<AgencyRequest> requests_;

    QThread thread_;
    AgencyListener* listener_;
    quint16 port_ = 0;
};

} // namespace Velmora

#pragma once

#include "StandIn/AgencyMessages.h"

#include <QThread>

#include <atomic>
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
///     EXPECT_EQ(agency.CountRequests("backend/events"), 3);
class AgencyServer {
public:
    using Handler = std::function<AgencyAnswer(const AgencyRequest&)>;

    /// Without a port it takes a free one. With a folder, its services keep their state there, and it doesn't note what
    /// it is sent: it may run for days. Throws Exception when it can't listen.
    explicit AgencyServer(quint16 port = 0, QString folder = {});
    ~AgencyServer();

    /// Unless it is 0, a connection that has served so many requests serves one more, and ends without its answer.
    std::atomic<int> maxAnswersPerConnection = 0;

    /// The address of a path here.
    QString Address(const QString& path = {}) const;

    /// Has all addresses that it gives lead to this port, where a test stands before it.
    void SetProxyPort(quint16 port) { port_ = port; }

    /// Where services keep their state. Empty: only in memory.
    QString Folder() const { return folder_; }

    /// Makes every client speak to this server, and else as deployment.json says.
    void RedirectClients() const { RedirectClientsTo(Address()); }

    /// Deploy for a server in another process.
    static void RedirectClientsTo(const QString& address);

    /// What paths that start so are answered from now on, in place of their service; the latest rule holds. It is used
    /// up after so many times.
    void SetAnswer(const QString& pathPrefix, Handler handler, int times = -1);
    void SetAnswer(const QString& pathPrefix, AgencyAnswer answer, int times = -1);

    /// Spoils the nth request from now, counted from 1, of those whose paths start so, and then so many in a row. The
    /// program's reports of events don't count. It takes the place of an earlier disturbance.
    void InjectFault(int nth, ServiceFault fault, const QString& pathPrefix = {}, int times = 1);

    /// The request that it struck first, as "PUT portal/api/…". Empty while the nth has not come.
    QString GetFaultyRequest() const;

    /// Makes all connections share one line of this speed, whose answers come so much later. 0, 0: as fast as can be.
    void Throttle(double bytesPerSecond, int latencyMilliseconds);

    struct SecurePort {
        QString address;
        /// The digest of its public key, as deployment.json lists them.
        QString pin;
        /// A PEM file of the certificate, which signs itself.
        QString certificatePath;
    };

    /// Listens over TLS too, at a free port and with a new key.
    SecurePort ListenSecurely();

    /// Lets the services speak for themselves again.
    void ClearAnswersAndFaults();

    /// Sends the answers that were held back.
    void SendHeldAnswers();

    /// What came in so far for paths that start so, in its order. The large bodies that the storage took are left out.
    std::vector<AgencyRequest> Requests(const QString& pathPrefix = {}) const;
    int CountRequests(const QString& pathPrefix) const;

    /// Holds the server still until the end of the statement.
    template <typename Service>
    struct LockedService {
        std::unique_lock<std::recursive_mutex> lock;
        Service& service;

        Service* operator->() const { return &service; }
    };

    /// One thing of a service: `agency.The<Portal>()->ReviewAll()`. Don't wait for the program in that statement.
    template <typename Service>
    LockedService<Service> GetService() {
        std::unique_lock lock(mutex_);
        for (const auto& [name, service] : services_)
            if (const auto found = dynamic_cast<Service*>(service.get()))
                return {std::move(lock), *found};
        throw Exception("The stand-in has no such service");
    }

    /// Looks into a service, from a test or from another service:
    /// `agency.Ask<Backend>([](Backend& backend) { return backend.Events(); })`.
    template <typename Service>
    auto UseService(auto action) {
        const auto locked = GetService<Service>();
        return action(locked.service);
    }

private:
    friend class AgencyListener;

    struct AnswerRule {
        QString pathPrefix;
        Handler handler;
        int times;
    };

    struct InjectedFault {
        /// So many requests pass before it strikes.
        int requestsBefore = 0;
        int times = 0;
        ServiceFault fault = {};
        QString pathPrefix = {};
        QString faultyRequest = {};
    };

    /// All services, by the first part of their paths.
    static std::map<QString, std::shared_ptr<AgencyService>> MakeServices(AgencyServer& server);

    /// On the server's thread.
    AgencyAnswer HandleRequest(const AgencyRequest& request);
    void RecordRequest(const AgencyRequest& request);
    AgencyAnswer HandleWithoutFault(const AgencyRequest& request);
    Handler ConsumeAnswerRule(const QString& path);
    std::optional<ServiceFault> ConsumeFault(const AgencyRequest& request);

    const QString folder_;
    /// Services may ask one another.
    mutable std::recursive_mutex mutex_;
    std::map<QString, std::shared_ptr<AgencyService>> services_;
    std::vector<AnswerRule> answerRules_;
    InjectedFault injectedFault_;
    std::vector<AgencyRequest> requests_;

    QThread thread_;
    AgencyListener* listener_;
    quint16 port_ = 0;
};

} // namespace Velmora

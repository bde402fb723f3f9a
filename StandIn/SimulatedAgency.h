#pragma once

#include "StandIn/AgencyMessages.h"

#include <QThread>

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace Velmora {

class SimulatedAgencyListener;

/// The stand-in: an HTTP server on this machine that simulates all outside services. It runs on its own thread, so a
/// test can wait for its answers and call its functions on the main thread.
///
///     SimulatedAgency agency;
///     agency.RedirectProgramHere();
///     agency.SetAnswer("backend/events", AgencyAnswer::Unavailable(), 2); // The third request succeeds.
///     …
///     EXPECT_EQ(agency.CountRequests("backend/events"), 3);
class SimulatedAgency {
public:
    using Handler = std::function<AgencyAnswer(const AgencyRequest&)>;

    /// Listens at this port, or at a free one if `port` is 0. With a `folder`, the services store their data there. The
    /// server then doesn't record its requests, because it may run for days and they would fill the memory. Throws
    /// Exception if it can't listen.
    explicit SimulatedAgency(quint16 port = 0, QString folder = {});
    ~SimulatedAgency();

    /// How many requests are answered on each connection. The server still carries out the next request, but then
    /// closes the connection without an answer. 0 means no limit.
    std::atomic<int> maxAnswersPerConnection = 0;

    /// Returns the URL of this path on the server.
    QString Address(const QString& path = {}) const;

    /// Makes Address return URLs with this port. Tests use it to put a proxy between the program and the server.
    void PointAddressToProxy(quint16 proxyPort) { port_ = proxyPort; }

    /// Returns the folder in which the services store their data. It is empty if they only keep their data in memory.
    QString Folder() const { return folder_; }

    /// Makes the program send all its requests to this server.
    void RedirectProgramHere() const { RedirectProgramTo(Address()); }

    /// Makes the program send all its requests to the server at this address. It may run in another process.
    static void RedirectProgramTo(const QString& address);

    /// Sets the answer to all requests whose paths begin with `pathPrefix`. Their service doesn't get these requests.
    /// If several answers match, the server sends the one that was set last. With `times`, only that many requests get
    /// the answer.
    void SetAnswer(const QString& pathPrefix, Handler handler, int times = -1);
    void SetAnswer(const QString& pathPrefix, AgencyAnswer answer, int times = -1);

    /// Makes a future request fail: the next one if `nth` is 1. `times` is the number of requests that fail, beginning
    /// with this one. Counts only requests whose paths begin with `pathPrefix`, and never the program's reports to the
    /// backend. A new call replaces the previous fault.
    void InjectFault(int nth, ServiceFault fault, const QString& pathPrefix = {}, int times = 1);

    /// Returns the first request that failed since the last call of InjectFault, such as "PUT portal/api/batches/7".
    /// Returns an empty string if none has failed yet.
    QString GetRequestHitByInjectedFault() const;

    /// Simulates a slow connection, which all clients share. The latency is added to each answer.
    /// Throttle(0, 0) ends the simulation.
    void Throttle(double bytesPerSecond, int latencyMilliseconds);

    struct SecurePort {
        QString address;
        /// The digest of the server's public key, in the format of `pins` in deployment.json.
        QString pin;
        /// A PEM file with the server's self-signed certificate.
        QString certificatePath;
    };

    /// Also listens over TLS, at a free port and with a new key.
    SecurePort ListenSecurely();

    /// Removes everything that SetAnswer and InjectFault have set.
    void ClearAnswersAndFaults();

    /// Sends the answers that ServiceFault::Stall and AgencyAnswer::Stall have held back.
    void SendHeldAnswers();

    /// Returns all recorded requests whose paths begin with `pathPrefix`, in the order of their arrival. To save
    /// memory, the server doesn't keep the body of a PUT request of more than 1 MB that a service has answered.
    std::vector<AgencyRequest> Requests(const QString& pathPrefix = {}) const;
    int CountRequests(const QString& pathPrefix) const;

    /// Gives access to a service. The server answers no requests as long as this object exists.
    template <typename Service>
    struct LockedService {
        std::unique_lock<std::recursive_mutex> lock;
        Service& service;

        Service* operator->() const { return &service; }
    };

    /// Returns a service, for a single call: `agency.GetService<SimulatedPortal>()->ReviewAll()`. The result locks the
    /// server, so no request is answered while it exists. Never keep it while the test waits for the program.
    template <typename Service>
    LockedService<Service> GetService() {
        std::unique_lock lock(mutex_);
        for (const auto& [name, service] : services_)
            if (const auto found = dynamic_cast<Service*>(service.get()))
                return {std::move(lock), *found};
        throw Exception("The stand-in has no such service");
    }

    /// Calls a function with a service, and returns its result. The server answers no requests meanwhile.
    ///
    ///     const auto events = agency.RunWithLockedService<SimulatedBackend>(
    ///         [](SimulatedBackend& backend) { return backend.Events(); });
    template <typename Service>
    auto RunWithLockedService(auto action) {
        const auto locked = GetService<Service>();
        return action(locked.service);
    }

private:
    friend class SimulatedAgencyListener;

    /// An answer that a test has set with SetAnswer.
    struct CannedAnswer {
        QString pathPrefix;
        Handler handler;
        int times;
    };

    struct InjectedFault {
        /// How many requests succeed before the first one fails.
        int requestsBefore = 0;
        int times = 0;
        ServiceFault fault = {};
        QString pathPrefix = {};
        QString faultyRequest = {};
    };

    /// Creates all services. The keys are the first parts of their paths.
    static std::map<QString, std::shared_ptr<SimulatedService>> MakeServices(SimulatedAgency& server);

    /// Answers a request. SimulatedAgencyListener calls this on the server's thread.
    AgencyAnswer HandleRequest(const AgencyRequest& request);
    void RecordRequest(const AgencyRequest& request);
    AgencyAnswer HandleWithoutInjectedFault(const AgencyRequest& request);
    Handler ConsumeCannedAnswer(const QString& path);
    std::optional<ServiceFault> TakeInjectedFaultIfDue(const AgencyRequest& request);

    const QString folder_;
    /// This mutex is recursive because services call each other.
    mutable std::recursive_mutex mutex_;
    std::map<QString, std::shared_ptr<SimulatedService>> services_;
    std::vector<CannedAnswer> cannedAnswers_;
    InjectedFault injectedFault_;
    std::vector<AgencyRequest> requests_;

    QThread thread_;
    SimulatedAgencyListener* listener_;
    quint16 port_ = 0;
};

} // namespace Velmora

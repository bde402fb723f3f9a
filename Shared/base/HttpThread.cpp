/*
 * Runs libcurl's multi interface on one background thread, which is created on first use. Other
 * threads append actions to a list under a mutex and wake that thread, which takes the whole list
 * and runs it between rounds of transfer work. A transfer stays in a map from its start until it
 * ends or is cancelled, and its resources are released on the same thread.
 */
#include "base/HttpThread.h"

#include <QCoreApplication>

#include <atomic>
#include <mutex>
#include <thread>
#include <unordered_map>

namespace Velmora {

namespace {

constexpr long MaxConnectionsPerHost = 1000;

class TransferLoop {
public:
    TransferLoop() : thread_([this] { Run(); }) {}

    ~TransferLoop() {
        PostAction([this] { isStopping_ = true; });
        thread_.join();
    }

    void PostAction(std::function<void()> action) {
        const std::scoped_lock lock(mutex_);
        postedActions_.push_back(std::move(action));
        // This is null until Run has created the multi handle. An action posted earlier just waits
        // in the list, which Run reads before its first wait.
        if (handleToWake_)
            curl_multi_wakeup(handleToWake_);
    }

    void Start(std::shared_ptr<HttpTransfer> transfer) {
        // Counted here and not in Add, so that a transfer still waiting in the list is included.
        ++runningCount;
        PostAction([this, transfer = std::move(transfer)] { Add(transfer); });
    }

    void Cancel(std::shared_ptr<HttpTransfer> transfer) {
        PostAction([this, transfer = std::move(transfer)] {
            // A transfer that has already ended has a null handle and is no longer in the map, so
            // a late cancel does nothing.
            if (transfers_.contains(transfer->GetHandle()))
                Remove(transfer->GetHandle())->FreeResources();
        });
    }

    std::atomic<size_t> runningCount = 0;

private:
    void Add(std::shared_ptr<HttpTransfer> transfer) {
        CURL* handle = transfer->CreateHandle();
        curl_multi_add_handle(multi_, handle);
        transfers_.emplace(handle, std::move(transfer));
    }

    // Detaches the handle before the caller frees it. The returned pointer keeps the transfer
    // alive until then.
    std::shared_ptr<HttpTransfer> Remove(CURL* handle) {
        curl_multi_remove_handle(multi_, handle);
        --runningCount;
        return transfers_.extract(handle).mapped();
    }

    void Run() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        multi_ = curl_multi_init();
        curl_multi_setopt(multi_, CURLMOPT_MAX_HOST_CONNECTIONS, MaxConnectionsPerHost);
        SetHandleToWake(multi_);
        while (RunPosted()) {
            int unusedCount = 0;
            curl_multi_perform(multi_, &unusedCount);
            int remainingMessages = 0;
            while (const CURLMsg* message = curl_multi_info_read(multi_, &remainingMessages)) {
                // Copy the result first, because the message becomes invalid once its handle is
                // removed.
                const auto result = message->data.result;
                Remove(message->easy_handle)->HandleResult(result);
            }
            // Wait until there is something to do. Data, libcurl's own timers and posted actions all end this wait.
            curl_multi_poll(multi_, nullptr, 0, 60'000, nullptr);
        }
        // From here on, no other thread can wake the handle that is cleaned up below.
        SetHandleToWake(nullptr);
        while (!transfers_.empty())
            Remove(transfers_.begin()->first)->FreeResources();
        curl_multi_cleanup(multi_);
    }

    void SetHandleToWake(CURLM* multi) {
        const std::scoped_lock lock(mutex_);
        handleToWake_ = multi;
    }

    bool RunPosted() {
        std::vector<std::function<void()>> actions;
        {
            const std::scoped_lock lock(mutex_);
            // Run the actions without the lock, so that they can post further ones without a
            // deadlock.
            actions.swap(postedActions_);
        }
        for (const auto& action : actions)
            action();
        return !isStopping_;
    }

    CURLM* multi_ = nullptr;
    std::unordered_map<CURL*, std::shared_ptr<HttpTransfer>> transfers_;
    bool isStopping_ = false;

    std::mutex mutex_;
    std::vector<std::function<void()>> postedActions_;
    CURLM* handleToWake_ = nullptr;

    // Must stay the last member: the thread starts in the constructor and uses the others at once.
    std::thread thread_;
};

std::unique_ptr<TransferLoop> loop;

TransferLoop& GetLoop() {
    if (!loop) {
        loop = std::make_unique<TransferLoop>();
        qAddPostRoutine([] { loop.reset(); });
    }
    return *loop;
}

} // namespace

void HttpThread::PostAction(std::function<void()> action) {
    GetLoop().PostAction(std::move(action));
}

void HttpThread::Start(std::shared_ptr<HttpTransfer> transfer) {
    GetLoop().Start(std::move(transfer));
}

void HttpThread::Cancel(std::shared_ptr<HttpTransfer> transfer) {
    GetLoop().Cancel(std::move(transfer));
}

size_t HttpThread::GetRunningCount() {
    return GetLoop().runningCount;
}

} // namespace Velmora

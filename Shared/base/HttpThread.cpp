#include "base/HttpThread.h"

#include <QCoreApplication>

#include <atomic>
#include <mutex>
#include <thread>
#include <unordered_map>

namespace Velmora {

namespace {

constexpr long ConnectionsPerHost = 1000;

class Loop {
public:
    Loop() : thread_([this] { Run(); }) {}

    ~Loop() {
        Post([this] { stopping_ = true; });
        thread_.join();
    }

    void Post(std::function<void()> action) {
        const std::scoped_lock lock(mutex_);
        posted_.push_back(std::move(action));
        if (wakeable_)
            curl_multi_wakeup(wakeable_);
    }

    void Start(std::shared_ptr<HttpTransfer> transfer) {
        ++underWay;
        Post([this, transfer = std::move(transfer)] { Add(transfer); });
    }

    void Drop(std::shared_ptr<HttpTransfer> transfer) {
        Post([this, transfer = std::move(transfer)] {
            if (running_.contains(transfer->Handle()))
                Remove(transfer->Handle())->Release();
        });
    }

    std::atomic<size_t> underWay = 0;

private:
    void Add(std::shared_ptr<HttpTransfer> transfer) {
        CURL* easy = transfer->Prepare();
        curl_multi_add_handle(multi_, easy);
        running_.emplace(easy, std::move(transfer));
    }

    std::shared_ptr<HttpTransfer> Remove(CURL* easy) {
        curl_multi_remove_handle(multi_, easy);
        --underWay;
        return running_.extract(easy).mapped();
    }

    void Run() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        multi_ = curl_multi_init();
        curl_multi_setopt(multi_, CURLMOPT_MAX_HOST_CONNECTIONS, ConnectionsPerHost);
        SetWakeable(multi_);
        while (RunPosted()) {
            int running = 0;
            curl_multi_perform(multi_, &running);
            int left = 0;
            while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
                const auto result = message->data.result;
                Remove(message->easy_handle)->Finish(result);
            }
            // It returns early for curl's own timers and when something is posted.
            curl_multi_poll(multi_, nullptr, 0, 60'000, nullptr);
        }
        SetWakeable(nullptr);
        while (!running_.empty())
            Remove(running_.begin()->first)->Release();
        curl_multi_cleanup(multi_);
    }

    void SetWakeable(CURLM* multi) {
        const std::scoped_lock lock(mutex_);
        wakeable_ = multi;
    }

    bool RunPosted() {
        std::vector<std::function<void()>> due;
        {
            const std::scoped_lock lock(mutex_);
            due.swap(posted_);
        }
        for (const auto& action : due)
            action();
        return !stopping_;
    }

    CURLM* multi_ = nullptr;
    std::unordered_map<CURL*, std::shared_ptr<HttpTransfer>> running_;
    bool stopping_ = false;

    std::mutex mutex_;
    std::vector<std::function<void()>> posted_;
    CURLM* wakeable_ = nullptr;

    std::thread thread_;
};

std::unique_ptr<Loop> loop;

Loop& Running() {
    if (!loop) {
        loop = std::make_unique<Loop>();
        qAddPostRoutine([] { loop.reset(); });
    }
    return *loop;
}

} // namespace

void HttpThread::Post(std::function<void()> action) {
    Running().Post(std::move(action));
}

void HttpThread::Start(std::shared_ptr<HttpTransfer> transfer) {
    Running().Start(std::move(transfer));
}

void HttpThread::Drop(std::shared_ptr<HttpTransfer> transfer) {
    Running().Drop(std::move(transfer));
}

size_t HttpThread::UnderWay() {
    return Running().underWay;
}

} // namespace Velmora

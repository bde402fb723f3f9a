#pragma once

#include "backend/API.h"

#include <QMap>

namespace Velmora {

/// The client of the product's blob store, from which the program downloads its tools, vocabularies and phrases. Reach
/// it through Singleton<AZU>.
class AZU {
public:
    /// What the store has of one run-time item.
    struct RuntimeItem {
        int version = 0;
        /// The MD5 digest of the unpacked file.
        QString sig;

        template <class V>
        void Fields(V& v) {
            v("version", version)("sig", sig);
        }
    };

    /// The store's index.
    struct RuntimeItems {
        QMap<QString, RuntimeItem> items;

        template <class V>
        void Fields(V& v) {
            v("items", items);
        }
    };

    AZU();

    /// Reads a JSON document of the store. Reports its failures, and throws them as the API family does.
    template <typename T>
    Task<T> RequestBlobAsync(QString name, std::stop_token stop) {
        HttpResponse answer;
        try {
            answer = co_await ClientSendWithRetryAsync({.address = name}, stop);
            answer.RequireSuccess();
            co_return API::Deserialize<T>(answer.body);
        } catch (const TaskCancelled&) {
            throw;
        } catch (...) {
            ReportAndRethrow(name, answer, std::current_exception());
        }
    }

private:
    /// Up to four times, while the store refuses for a reason that may pass.
    Task<HttpResponse> ClientSendWithRetryAsync(HttpRequest request, std::stop_token stop);

    [[noreturn]] static void ReportAndRethrow(const QString& name, const HttpResponse& answer,
                                              const std::exception_ptr& failure);

    HttpClient client_;
};

} // namespace Velmora

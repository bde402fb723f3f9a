#pragma once

#include "backend/API.h"

#include <QMap>

namespace Velmora {

/// Downloads JSON documents from our file store. Use `Singleton<AZU>::Instance()`. The class Velmora::RuntimeItems
/// downloads the store's other files, such as vocabularies.
class AZU {
public:
    /// The latest version of one file in our file store.
    struct RuntimeItem {
        int version = 0;
        /// The MD5 digest of the unpacked file.
        QString sig;

        template <class V>
        void Fields(V& v) {
            v("version", version)("sig", sig);
        }
    };

    /// The index of our file store. It lists the files that the program can download, such as vocabularies and video
    /// tools. Velmora::RuntimeItem::FullKey returns the key of a file in `items`.
    struct RuntimeItems {
        QMap<QString, RuntimeItem> items;

        template <class V>
        void Fields(V& v) {
            v("items", items);
        }
    };

    AZU();

    /// Downloads and parses a JSON document. Reports a failure to our backend, and throws it as one of the exceptions
    /// in APIExceptions.h. Doesn't report a cancellation.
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
    /// Sends a request. Repeats it up to three times if the status of the answer shows an error that may be temporary.
    Task<HttpResponse> ClientSendWithRetryAsync(HttpRequest request, std::stop_token stop);

    [[noreturn]] static void ReportAndRethrow(const QString& name, const HttpResponse& answer,
                                              const std::exception_ptr& failure);

    HttpClient client_;
};

} // namespace Velmora

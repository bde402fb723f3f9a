#include "base/CookieJar.h"

#include "base/CookieStore.h"
#include "base/HttpThread.h"

#include <QList>

namespace Velmora {

CookieStore::~CookieStore() {
    curl_easy_cleanup(editHandle_);
    curl_share_cleanup(shareHandle_);
}

CURLSH* CookieStore::GetShareHandle() {
    if (!shareHandle_) {
        shareHandle_ = curl_share_init();
        curl_share_setopt(shareHandle_, CURLSHOPT_SHARE, CURL_LOCK_DATA_COOKIE);
    }
    return shareHandle_;
}

CURL* CookieStore::GetEditHandle() {
    if (!editHandle_) {
        editHandle_ = curl_easy_init();
        curl_easy_setopt(editHandle_, CURLOPT_SHARE, GetShareHandle());
    }
    return editHandle_;
}

void CookieStore::Add(const QByteArray& line) {
    curl_easy_setopt(GetEditHandle(), CURLOPT_COOKIELIST, line.constData());
}

void CookieStore::Clear(const QByteArray& host) {
    curl_slist* lines = nullptr;
    curl_easy_getinfo(GetEditHandle(), CURLINFO_COOKIELIST, &lines);
    Add("ALL");
    for (const auto* line = lines; line; line = line->next) {
        const auto fields = QByteArray(line->data).replace("#HttpOnly_", "").split('\t');
        auto domain = fields.value(0).toLower();
        if (domain.startsWith('.'))
            domain.remove(0, 1);
        const bool isSent = host == domain || (fields.value(1) == "TRUE" && host.endsWith('.' + domain));
        if (!isSent)
            Add(line->data);
    }
    curl_slist_free_all(lines);
}

CookieJar::CookieJar() : store_(std::make_shared<CookieStore>()) {}

void CookieJar::Add(const Cookie& cookie) {
    const QStringList fields = {cookie.domain, QStringLiteral("TRUE"),
                                cookie.path,   cookie.secure ? QStringLiteral("TRUE") : QStringLiteral("FALSE"),
                                u"0"_qs,       cookie.name,
                                cookie.value};
    HttpThread::PostAction([store = store_, line = fields.join(u'\t').toUtf8()] { store->Add(line); });
}

void CookieJar::Clear(const QString& host) {
    HttpThread::PostAction([store = store_, name = host.toLower().toLatin1()] { store->Clear(name); });
}

} // namespace Velmora

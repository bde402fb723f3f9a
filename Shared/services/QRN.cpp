#include "services/QRN.h"

#include "media/Img.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Literals.h"
#include "services/QRNAuth.h"
#include "services/ServiceProtocol.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <QFile>

namespace Velmora {

namespace {

Task<HttpResponse> DropRefusedToken(QRNKey key, HttpResponse answer) {
    if (answer.status == 401)
        Singleton<QRNAuth>::Instance().InvalidateAuthToken(key);
    co_return answer;
}

QByteArray ReadAll(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw Exception(QStringLiteral("%1: %2").arg(path, file.errorString()));
    return file.readAll();
}

} // namespace

QRN::QRN()
    : client_({.baseAddress = Dbs::Options().GetServiceAddress(Service::QRNAPI),
               .headers = API::JsonHeaders(),
               .maxRedirects = 25,
               .maxAnswerBytes = 100'000'000,
               .timeout = 180'000},
              {.failureEvent = AppEvent::ImageApiCallFailed, .retryDelaySeconds = GetRetryDelaySeconds()}) {}

bool QRN::KeyIsQuarrin(QRNKey key) {
    return key == QRNKey::Agency || (key == QRNKey::AccountSite && Dbs::Admin().DomainIsQUARRIN());
}

const Deployment::Client& QRN::GetImageApiCredentialsOfBrand(QRNKey key) {
    const auto& keys = Deployment::Current().keys;
    return KeyIsQuarrin(key) ? keys.Quarrin : keys.Lumbre;
}

QString QRN::QRNKeyStr(QRNKey key) {
    if (key == QRNKey::AccountSite)
        return Dbs::Admin().Data().Domain;
    return (key == QRNKey::Agency ? Literals::QuarrinDomain : Literals::LumbreDomain).toString();
}

Task<QByteArray> QRN::ClientSendAsync(QRNKey key, HttpRequest request, const Language& language, QRNAuthenticate mode,
                                      std::stop_token stop) const {
    request.headers.Set(ServiceProtocol::ApiKeyHeader, GetImageApiCredentialsOfBrand(key).ApiKey.toUtf8());
    request.headers.Set(ServiceProtocol::LanguageHeader, language.Locale.toUtf8());
    ServiceCall call{std::move(request), stop};
    if (mode != QRNAuthenticate::ApiKeyOnly) {
        call.authorize = [key, mode, stop](HttpRequest plainRequest) {
            return QRNAuth::AuthorizeRequestAsync(key, std::move(plainRequest), mode == QRNAuthenticate::UserOrFallback,
                                                  stop);
        };
        call.onAnswer = std::bind_front(DropRefusedToken, key);
    }
    return client_.SendAndParseAsync<QByteArray>(std::move(call));
}

Task<QString> QRN::UploadThumb(QUuid assetID, std::stop_token stop) {
    const QString address = Dbs::Options().GetServiceAddress(Service::QRNAPI) + ServiceProtocol::Images::UploadsPath
                            + assetID.toString(QUuid::WithoutBraces) + ".jpg";
    const HttpClient client({.headers = {{ServiceProtocol::ApiKeyHeader,
                                          GetImageApiCredentialsOfBrand(QRNKey::AccountSite).ApiKey.toUtf8()}}});
    const QString path = Img::GetFilePathForImage(ImgSize::Large, assetID, ImgType::jpg);
    const QByteArray picture = co_await OnPool([path] { return ReadAll(path); });
    const HttpResponse answer =
        co_await client.Send({.method = "PUT", .address = address, .body = HttpBody{picture, "image/jpeg"}}, stop);
    answer.RequireSuccess();
    co_return address;
}

} // namespace Velmora

#include "services/QRNAuth.h"

#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "services/QRN.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

Credentials GetCredentials(QRNKey key, bool allowFallback) {
    const Admin& admin = Dbs::Admin();
    const Credentials& own = key == QRNKey::SecondBrand ? admin.Data().LUMBRE
                             : key == QRNKey::Agency    ? admin.Data().QUARRIN
                                                        : admin.DomainCredentials();
    const auto& keys = Deployment::Current().keys;
    return own.ArePresent() || !allowFallback ? own : Credentials{keys.FallbackUser, keys.FallbackPassword};
}

QString GetRefusalText(QRNKey key) {
    return QStringLiteral("%1: %2 › %3 › %4, %5")
        .arg(Env::rsc(Phrase::CheckYourSignInDetails), Env::rsc(Phrase::Preferences), QRN::QRNKeyStr(key),
             Env::rsc(Phrase::UserName), Env::rsc(Phrase::Password));
}

} // namespace

// Discard the tokens when the user enters other credentials. Otherwise, the sync would fetch the boards of the previous
// user.
QRNAuth::QRNAuth()
    : onCredentialsChanged_(Dbs::Admin().CredentialsChanged.connect([this] {
          lumbre_ = MakeEmptyToken();
          quarrin_ = MakeEmptyToken();
      })) {}

SharedToken& QRNAuth::Token(QRNKey key) {
    return QRN::KeyIsQuarrin(key) ? quarrin_ : lumbre_;
}

Task<QRN_AuthToken> QRNAuth::GetLoginAsync(QRNKey key, Credentials user, std::stop_token stop) {
    const auto& client = QRN::GetImageApiCredentialsOfBrand(key);
    return PasswordGrant::SignInAsync({.address = Dbs::Options().GetServiceAddress(Service::QRNAUTH),
                                       .clientID = client.ID,
                                       .clientSecret = client.Secret,
                                       .failureEvent = AppEvent::ImageApiSignInFailed,
                                       .getUsableSeconds = [](int expiresIn) { return std::max(60, expiresIn - 60); }},
                                      std::move(user), std::move(stop));
}

Task<HttpRequest> QRNAuth::AuthorizeRequestAsync(QRNKey key, HttpRequest request, bool allowFallback,
                                                 std::stop_token stop) {
    try {
        const QString token = co_await PasswordGrant::GetTokenAsync(Singleton<QRNAuth>::Instance().Token(key), [=] {
            return GetLoginAsync(key, GetCredentials(key, allowFallback), stop);
        });
        if (token.isEmpty())
            throw APIQRNAuthException(GetRefusalText(key));
        co_return PasswordGrant::AddBearerToken(std::move(request), token);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::ImageApiAuthorizationFailed, std::current_exception());
        throw;
    }
}

} // namespace Velmora

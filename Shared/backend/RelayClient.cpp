#include "backend/RelayClient.h"

#include "backend/API.h"
#include "backend/Secrets.h"
#include "runtime/AppEvent.h"
#include "runtime/Crypto.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "store/GuidTools.h"

namespace Velmora {

namespace {

using Passphrases = Deployment::Passphrases;
using Counter = qint32 AdminFields::*;

/// The encrypted content of a request to the relay, or of its answer. Each message uses only some of these members.
struct EnvelopeContent {
    std::optional<QString> state = {}, userName = {}, pageAddress = {}, token = {}, handle = {}, key = {}, runID = {},
                           proof = {}, installID = {}, accountID = {}, dataFolder = {};
    std::optional<qint64> step = {}, lifetime = {};
    std::optional<qint32> ticks = {};

    PortalSignIn ConvertAnswerToPortalSignIn() const {
        return {key.value_or(QString()), token.value_or(QString()), handle.value_or(QString()),
                qint32(lifetime.value_or(0))};
    }

    template <class V>
    void Fields(V& v) {
        v("F1", state)("F2", step)("F3", userName)("F4", pageAddress)("F6", token)("F7", handle)("F8", lifetime);
        v("F10", key)("F12", runID)("F14", ticks)("F15", proof)("F16", installID)("F17", accountID)("F19", dataFolder);
    }
};

struct Envelope {
    /// The JSON name of `cipher`, which is different for each step of the sign-in.
    const char* cipherName = nullptr;
    QString SoftVersion = {}, Username = {}, cipher = {};

    template <class V>
    void Fields(V& v) {
        v("SoftVersion", SoftVersion)("Username", Username)(cipherName, cipher);
    }
};

struct RelayStep {
    qint64 code;
    QStringView path;
    const char* cipherName;
    QString Passphrases::* requestPassphrase;
    QString Passphrases::* answerPassphrase;
    Counter wrongProofCounter;
    AppEvent wrongProofEvent;
    AppEvent failureEvent;
};

constexpr RelayStep PageStep = {1910,
                                Relay::PagePath,
                                "C840013",
                                &Passphrases::PageRequest,
                                &Passphrases::PageAnswer,
                                &AdminFields::RelayCount1,
                                AppEvent::PageRelayProofWrong,
                                AppEvent::PageRelayFailed};
constexpr RelayStep TokenStep = {1920,
                                 Relay::TokenPath,
                                 "C942611",
                                 &Passphrases::TokenRequest,
                                 &Passphrases::TokenAnswer,
                                 &AdminFields::RelayCount2,
                                 AppEvent::TokenRelayProofWrong,
                                 AppEvent::TokenRelayFailed};
constexpr RelayStep RenewStep = {1930,
                                 Relay::RenewPath,
                                 "C035959",
                                 &Passphrases::RenewRequest,
                                 &Passphrases::RenewAnswer,
                                 &AdminFields::RelayCount3,
                                 AppEvent::RenewalRelayProofWrong,
                                 AppEvent::RenewalRelayFailed};

/// Reads the members of a JSON object. Ignores upper and lower case in their names, and accepts numbers in quotes,
/// because the backend may write them so.
class LenientReader {
public:
    explicit LenientReader(const QByteArray& text) : members_(Json::Read<OrderedMap<JsonValue>>(text)) {}

    template <class T>
    LenientReader& operator()(const char* name, T& value) {
        for (const auto& [key, found] : members_)
            if (key.compare(QLatin1String(name), Qt::CaseInsensitive) == 0) {
                const bool isQuotedNumber = std::same_as<T, std::optional<qint32>> && found.is_string();
                value = Json::Read<T>(isQuotedNumber ? found.template get<std::string>() : found.dump());
            }
        return *this;
    }

private:
    OrderedMap<JsonValue> members_;
};

template <typename T>
T ReadLeniently(const QByteArray& text, T record) {
    LenientReader reader(text);
    record.Fields(reader);
    return record;
}

QString FormatForReport(const auto& sent, const auto& received) {
    return RedactSecrets(QString::fromUtf8("Sent " + Json::Write(sent) + ", received " + Json::Write(received)));
}

qint32 GetElapsedMs() {
    return qint32(Clock::Current().MonotonicMs());
}

QString UserName() {
    return Dbs::Admin().Data().LoginData.UserName;
}

QString InstallID() {
    return GuidTools::ToBase64(Dbs::Options().Data().InstallID);
}

QString AccountID() {
    return GuidTools::ToBase64(Dbs::Admin().Data().AccountID);
}

Task<HttpResponse> Post(QStringView path, QByteArray json, HttpHeaders headers = {}) {
    headers.Set(Relay::ComputerInfoHeader, Relay::ComputerInfo::Current().ToHttpHeader());
    HttpResponse answer = co_await VL::ClientRequestWithFallbackAsync(
        {.method = "POST", .address = path.toString(), .body = HttpBody::Json(std::move(json)), .headers = headers});
    answer.RequireSuccess();
    co_return answer;
}

/// Rejects an answer that doesn't prove that our sign-in relay has sent it. It may come from an attacker, who could
/// send the user to a false sign-in page or sign the user out.
[[noreturn]] void ThrowWrongProof(Counter wrongProofs, AppEvent event, const QString& exchange) {
    Dbs::Admin().Change([&](AdminFields& f) { ++(f.*wrongProofs); });
    VL::ReportAppEvent(event, nullptr, exchange);
    throw Exception(QStringLiteral("The proof of the relay is wrong"));
}

[[noreturn]] void ReportAndRethrow(AppEvent event, const QString& exchange) {
    VL::ReportAppEvent(event, std::current_exception(), exchange);
    try {
        throw;
    } catch (const HttpTimeout&) {
        throw APITimeoutException();
    } catch (const std::exception&) {
        // Throw an exception without a status, which means an outage. So uploads wait until the relay answers again.
        throw APIHttpException({}, Env::rsc(Phrase::SignInServiceFailed));
    }
}

Task<EnvelopeContent> SendStep(RelayStep step, EnvelopeContent sent, Relay::Proofs proofs) {
    std::optional<EnvelopeContent> received;
    try {
        sent.step = step.code;
        sent.userName = UserName();
        sent.runID = Env::RunId();
        sent.proof = proofs.request;
        sent.installID = InstallID();
        sent.accountID = AccountID();
        const Passphrases passphrases = Deployment::Current().passphrases;
        const Envelope envelope = {
            step.cipherName, Env::Current().SoftVersion.toString(), UserName(),
            Crypto::EncryptAesToString(passphrases.*step.requestPassphrase, QString::fromUtf8(Json::Write(sent)))};
        const HttpResponse answer = co_await Post(step.path, Json::Write(envelope));
        const QString cipher = ReadLeniently(answer.body, Envelope{step.cipherName}).cipher;
        // Don't use API::Deserialize: it would report a text that it can't parse, and this text is confidential.
        received =
            Json::Read<EnvelopeContent>(Crypto::DecryptAesString(passphrases.*step.answerPassphrase, cipher).toUtf8());
        if (received->proof != proofs.answer)
            ThrowWrongProof(step.wrongProofCounter, step.wrongProofEvent, FormatForReport(sent, received));
        co_return *received;
    } catch (const std::exception&) {
        ReportAndRethrow(step.failureEvent, FormatForReport(sent, received));
    }
}

} // namespace

PortalSignIn VL_Knock::ConvertAnswerToPortalSignIn() const {
    return {Key.value_or(QString()), Token.value_or(QString()), Handle.value_or(QString()), Exp.value_or(0)};
}

Task<QString> RelayClient::GetSignInPageAsync(QString state) {
    const qint32 ticks = GetElapsedMs();
    const EnvelopeContent answer =
        co_await SendStep(PageStep, {.state = state, .ticks = ticks},
                          Relay::ComputeAuthenticityProofsForSignInPage(Relay::ComputerInfo::Current(), state, ticks));
    co_return answer.pageAddress.value_or(QString());
}

Task<PortalSignIn> RelayClient::GetSignInAsync(std::optional<QString> state) {
    const qint32 ticks = GetElapsedMs();
    const EnvelopeContent answer =
        co_await SendStep(TokenStep, {.state = state, .ticks = ticks},
                          Relay::ComputeAuthenticityProofsForTokenRequest(Relay::ComputerInfo::Current(), Env::RunId(),
                                                                          UserName(), ticks));
    if (!answer.ConvertAnswerToPortalSignIn().IsComplete() && !answer.ConvertAnswerToPortalSignIn().IsEmpty())
        VL::ReportAppEvent(AppEvent::TokenRelayAnswerIncomplete, nullptr,
                           RedactSecrets(QString::fromUtf8("Received " + Json::Write(answer))));
    co_return answer.ConvertAnswerToPortalSignIn();
}

Task<PortalSignIn> RelayClient::RenewSignInAsync(std::optional<QString> state) {
    const qint32 ticks = GetElapsedMs();
    const LoginData login = Dbs::Admin().Data().LoginData;
    const EnvelopeContent request = {
        .state = state,
        .handle = Crypto::DecryptAesString(Deployment::Current().passphrases.Handle, login.RefreshToken),
        .key = login.Handle,
        .dataFolder = Env::DataPath(),
        .ticks = ticks};
    co_return (
        co_await SendStep(RenewStep, request,
                          Relay::ComputeAuthenticityProofsForTokenRenewal(Relay::ComputerInfo::Current(), ticks)))
        .ConvertAnswerToPortalSignIn();
}

Task<VL_Knock> RelayClient::Knock(VL_Knock knock) {
    std::optional<VL_Knock> received;
    try {
        const int seq = knock.Seq.value_or(0);
        const QString nonce = QString::number(GetElapsedMs());
        const auto proofs = Relay::ComputeAuthenticityProofsForUnencryptedRequest(
            seq, Relay::ComputerInfo::Current(), Env::RunId(), knock.Id.value_or(QString()),
            knock.Username.value_or(QString()), nonce);
        const HttpResponse answer = co_await Post(Relay::KnockPath, Json::Write(knock),
                                                  {{Relay::RunHeader, Env::RunId().toLatin1()},
                                                   {Relay::NonceHeader, nonce.toLatin1()},
                                                   {Relay::ProofHeader, proofs.request.toLatin1()},
                                                   {Relay::InstallHeader, InstallID().toLatin1()},
                                                   {Relay::AccountHeader, AccountID().toLatin1()}});
        received = ReadLeniently(answer.body, VL_Knock());
        const RelayStep& step = seq == Relay::PageKnock ? PageStep : seq == Relay::TokenKnock ? TokenStep : RenewStep;
        if (answer.headers.Get(Relay::ProofHeader) != proofs.answer.toLatin1())
            ThrowWrongProof(step.wrongProofCounter, AppEvent::RelayProofWrong, FormatForReport(knock, received));
        co_return *received;
    } catch (const std::exception&) {
        ReportAndRethrow(AppEvent::RelayCallFailed, FormatForReport(knock, received));
    }
}

} // namespace Velmora

#include "StandIn/SignInRelay.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/Wire.h"
#include "StandIn/portal/Portal.h"
#include "backend/RelayProofs.h"
#include "runtime/Crypto.h"
#include "runtime/Deployment.h"

#include <QJsonDocument>

namespace Velmora {

namespace {

struct RelayStep {
    QStringView path;
    int code;
    QStringView cipherMember;
    QString Deployment::Passphrases::* requestPassphrase;
    QString Deployment::Passphrases::* answerPassphrase;
};

using Passphrases = Deployment::Passphrases;

constexpr RelayStep Steps[] = {
    {Relay::PagePath, 1910, u"C840013", &Passphrases::PageRequest, &Passphrases::PageAnswer},
    {Relay::TokenPath, 1920, u"C942611", &Passphrases::TokenRequest, &Passphrases::TokenAnswer},
    {Relay::RenewPath, 1930, u"C035959", &Passphrases::RenewRequest, &Passphrases::RenewAnswer},
};

struct Choice {
    AgencySite site;
    QStringView name, title, color, sells;
};

constexpr Choice Choices[] = {
    {AgencySite::Lumbre, u"lumbre", u"Lumbre", u"#c2410c", u"Photos, illustrations and videos"},
    {AgencySite::Quarrin, u"quarrin", u"Quarrin", u"#2f62d9", u"Creative and editorial work"},
};

QJsonObject Deciphered(const QString& passphrase, const QString& cipher) {
    try {
        return QJsonDocument::fromJson(Crypto::DecryptAesString(passphrase, cipher).toUtf8()).object();
    } catch (const Exception&) {
        throw Refusal(403, "The bundle can't be deciphered.");
    }
}

Relay::Machine MachineOf(const AgencyRequest& request) {
    return Relay::Machine::FromHeader(request.headers.Get(Relay::MachineHeader));
}

} // namespace

SignInRelay::SignInRelay(AgencyServer& server) : server_(server) {
    if (server_.Folder().isEmpty())
        return;
    const QJsonObject state = LoadState(server_.Folder() + "/sign-ins.json");
    const QJsonObject handles = state["handles"].toObject();
    for (auto handle = handles.begin(); handle != handles.end(); ++handle)
        handles_[handle.key()] = AgencySite(handle->toInt());
    if (state.contains("latest"))
        latest_ = AgencySite(state["latest"].toInt());
}

void SignInRelay::Save() const {
    if (server_.Folder().isEmpty())
        return;
    QJsonObject handles;
    for (const auto& [handle, site] : handles_.asKeyValueRange())
        handles[handle] = int(site);
    QJsonObject state{{"handles", handles}};
    if (latest_)
        state["latest"] = int(*latest_);
    SaveState(server_.Folder() + "/sign-ins.json", state);
}

AgencyAnswer SignInRelay::Answer(const AgencyRequest& request) {
    const QString state = FormValue(request.rawQuery, u"state");
    if (!signIns_.contains(state)) {
        auto page = AgencyPage("This sign-in has run out", "<p>Go back to Velmora, and choose Sign In again.</p>");
        page.status = 404;
        return page;
    }
    const auto portal = server_.The<Portal>();
    QString choices;
    for (const Choice& choice : Choices) {
        const PortalAccount& account = portal->Account(choice.site);
        if (FormValue(request.rawQuery, u"as") == choice.name) {
            signIns_[state] = Admit(choice.site);
            return AgencyPage("Welcome, " + account.firstName,
                              QStringLiteral("<p>You are signed in as a %1 contributor. You can close this page and go "
                                             "back to Velmora.</p>")
                                  .arg(choice.title));
        }
        choices += QStringLiteral("<a class=choice href='?state=%1&amp;as=%2'>"
                                  "<span class=badge style='background: %3'>%4</span>"
                                  "<span><b>%5</b><small>%6 · %7</small></span></a>")
                       .arg(QString::fromLatin1(QUrl::toPercentEncoding(state)), choice.name, choice.color,
                            QString(account.firstName.left(1) + account.lastName.left(1)), account.Name(), choice.title,
                            choice.sells);
    }
    return AgencyPage("Sign in to Velmora", "<p>Choose a contributor. No password is needed.</p>" + choices);
}

AgencyAnswer SignInRelay::Step(const AgencyRequest& request) {
    const QString path = request.path.section('/', 1);
    return path == Relay::KnockPath ? Knock(request) : Exchange(request, path);
}

AgencyAnswer SignInRelay::Exchange(const AgencyRequest& request, QStringView path) {
    const RelayStep* step = std::ranges::find(Steps, path, &RelayStep::path);
    if (step == std::end(Steps))
        throw Refusal(404, "There is no such step.");
    const Passphrases& passphrases = Deployment::Current().passphrases;
    QJsonObject envelope = BodyOf(request);
    const QJsonObject bundle =
        Deciphered(passphrases.*step->requestPassphrase, envelope[step->cipherMember].toString());
    const auto lacks = [&](const char* member) { return bundle[member].toString().isEmpty(); };
    if (envelope["SoftVersion"].toString().count('.') != 3 || bundle["F2"] != step->code || !bundle["F14"].isDouble()
        || lacks("F12") || lacks("F16") || lacks("F17"))
        throw Refusal(400, "The bundle is not whole.");

    const QString state = bundle["F1"].toString();
    const int ticks = bundle["F14"].toInt();
    const auto machine = MachineOf(request);
    const auto proofs = path == Relay::PagePath ? Relay::PageProofs(machine, state, ticks)
                        : path == Relay::TokenPath
                            ? Relay::TokenProofs(machine, bundle["F12"].toString(), bundle["F3"].toString(), ticks)
                            : Relay::RenewProofs(machine, ticks);
    if (bundle["F15"] != proofs.request)
        throw Refusal(403, "The proof is wrong.");

    QJsonObject answer{{"F2", step->code}, {"F15", proofs.answer}};
    if (path == Relay::PagePath) {
        answer["F4"] = Begin(state);
    } else if (const auto grant = path == Relay::TokenPath ? signIns_.value(state)
                                                           : Renew(bundle["F10"].toString(), bundle["F7"].toString())) {
        answer["F6"] = grant->token;
        answer["F7"] = grant->handle;
        answer["F8"] = tokenLifetime;
        answer["F10"] = grant->key;
    }
    envelope[step->cipherMember] = Crypto::EncryptAesToString(passphrases.*step->answerPassphrase,
                                                              QString::fromUtf8(QJsonDocument(answer).toJson()));
    return JsonAnswer(envelope);
}

AgencyAnswer SignInRelay::Knock(const AgencyRequest& request) {
    const QJsonObject knock = BodyOf(request);
    const auto header = [&](const char* name) {
        if (request.headers.Get(name).isEmpty())
            throw Refusal(400, QStringLiteral("The header %1 is missing.").arg(name));
        return QString::fromUtf8(request.headers.Get(name));
    };
    header(Relay::InstallHeader);
    header(Relay::AccountHeader);
    const int seq = knock["Seq"].toInt();
    const QString state = knock["Id"].toString();
    const auto proofs = Relay::KnockProofs(seq, MachineOf(request), header(Relay::RunHeader), state,
                                           knock["Username"].toString(), header(Relay::NonceHeader));
    if (header(Relay::ProofHeader) != proofs.request)
        throw Refusal(403, "The proof is wrong.");

    QJsonObject reply{{"Seq", seq}};
    auto grant = signIns_.value(state);
    if (seq == Relay::RenewKnock && grant)
        grant = Renew(grant->key, grant->handle);
    if (seq == Relay::PageKnock)
        reply["Form"] = Begin(state);
    else if (seq != Relay::TokenKnock && seq != Relay::RenewKnock)
        throw Refusal(400, "There is no such step.");
    else if (grant)
        reply = {{"Seq", seq},
                 {"Token", grant->token},
                 {"Handle", grant->handle},
                 {"Key", grant->key},
                 {"Exp", tokenLifetime}};
    auto answer = JsonAnswer(reply);
    answer.headers.Set(Relay::ProofHeader, proofs.answer.toUtf8());
    return answer;
}

QString SignInRelay::Begin(const QString& state) {
    if (state.isEmpty())
        throw Refusal(400, "A sign-in needs a state value.");
    signIns_[state] = {};
    lastState_ = state;
    return server_.Address("sign-in/?state=" + QString::fromLatin1(QUrl::toPercentEncoding(state)));
}

void SignInRelay::ClickSignIn(AgencySite site) {
    if (!signIns_.contains(lastState_))
        throw Exception("No sign-in was begun");
    signIns_[lastState_] = Admit(site);
}

SignInRelay::Grant SignInRelay::Admit(AgencySite site) {
    const QString handle = RandomText();
    handles_[handle] = site;
    latest_ = site;
    Save();
    return {KeyOf(site), handle, NewToken(site)};
}

std::optional<SignInRelay::Grant> SignInRelay::Renew(const QString& key, const QString& handle) {
    const auto site = handles_.constFind(handle);
    if (site == handles_.constEnd() || key != KeyOf(*site))
        return {};
    if (std::exchange(latest_, *site) != *site)
        Save();
    const QString token = NewToken(*site);
    if (renewsKeys)
        tokens_[token].key = RandomText();
    return Grant{KeyFor(token), handle, token};
}

QString SignInRelay::NewToken(AgencySite site) {
    const QString token = RandomText();
    tokens_[token] = {site, AgencyNow().addSecs(tokenLifetime), KeyOf(site)};
    return token;
}

void SignInRelay::RevokeAll() {
    ExpireTokens();
    signIns_.clear();
    handles_.clear();
    latest_.reset();
    Save();
}

std::optional<AgencySite> SignInRelay::HolderOf(const QString& token) const {
    const auto found = tokens_.constFind(token);
    return found != tokens_.constEnd() && AgencyNow() <= found->until ? std::optional(found->site) : std::nullopt;
}

QString SignInRelay::KeyOf(AgencySite site) {
    return QString::fromLatin1(Sha256Hex("portal key " + QByteArray::number(int(site))).first(24));
}

} // namespace Velmora

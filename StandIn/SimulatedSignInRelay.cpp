/*
 * Connects the two sides of a sign-in: the program calls AnswerSignInRequest, and the user's
 * browser calls Answer. They meet in signIns_, under the state value that the program has chosen.
 * A page request adds an empty entry, the click on a contributor fills it, and a token request
 * reads it. The program can speak two protocols, one with encrypted bundles and one with plain
 * JSON and headers, and both must prove themselves before anything changes. Refresh tokens are
 * saved if the server has a folder, while open sign-ins and access tokens exist only in memory.
 */
#include "StandIn/SimulatedSignInRelay.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "backend/RelayProofs.h"
#include "runtime/Crypto.h"
#include "runtime/Deployment.h"

#include <QJsonDocument>

namespace Velmora {

namespace {

// Describes one kind of encrypted request. The passphrases are pointers to members, so the table
// can be constant while the values come from the current Deployment at each request.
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

// `name` is the value of "as" in the link on the sign-in page. The other texts are only shown.
struct SiteChoice {
    AgencySite site;
    QStringView name, title, color, description;
};

constexpr SiteChoice Choices[] = {
    {AgencySite::Lumbre, u"lumbre", u"Lumbre", u"#c2410c", u"Photos, illustrations and videos"},
    {AgencySite::Quarrin, u"quarrin", u"Quarrin", u"#2f62d9", u"Creative and editorial work"},
};

// Text that deciphers but holds no JSON object gives an empty object, which the caller then
// rejects with status 400.
QJsonObject DecryptObject(const QString& passphrase, const QString& cipher) {
    try {
        return QJsonDocument::fromJson(Crypto::DecryptAesString(passphrase, cipher).toUtf8()).object();
    } catch (const Exception&) {
        throw HttpError(403, "The bundle can't be deciphered.");
    }
}

Relay::ComputerInfo ReadComputerInfo(const AgencyRequest& request) {
    return Relay::ComputerInfo::FromHttpHeader(request.headers.Get(Relay::ComputerInfoHeader));
}

} // namespace

SimulatedSignInRelay::SimulatedSignInRelay(SimulatedAgency& server) : server_(server) {
    if (server_.Folder().isEmpty())
        return;
    const QJsonObject state = LoadJsonFile(server_.Folder() + "/sign-ins.json");
    const QJsonObject handles = state["handles"].toObject();
    // The file holds sites as numbers, so changing the numeric values of AgencySite would give
    // saved sign-ins another meaning.
    for (auto handle = handles.begin(); handle != handles.end(); ++handle)
        sitesByRefreshToken_[handle.key()] = AgencySite(handle->toInt());
    // Without this check, a missing entry would be read as 0 and converted to a site.
    if (state.contains("latest"))
        lastSignedInSite_ = AgencySite(state["latest"].toInt());
}

// Must write the same members that the constructor reads. Call it after each change to
// sitesByRefreshToken_ or lastSignedInSite_.
void SimulatedSignInRelay::Save() const {
    if (server_.Folder().isEmpty())
        return;
    QJsonObject handles;
    for (const auto& [refreshToken, site] : sitesByRefreshToken_.asKeyValueRange())
        handles[refreshToken] = int(site);
    QJsonObject state{{"handles", handles}};
    if (lastSignedInSite_)
        state["latest"] = int(*lastSignedInSite_);
    SaveJsonFile(server_.Folder() + "/sign-ins.json", state);
}

AgencyAnswer SimulatedSignInRelay::Answer(const AgencyRequest& request) {
    const QString state = FormValue(request.rawQuery, u"state");
    // Only BeginSignIn adds states, so a link from before a restart or before RevokeAllTokens ends
    // here.
    if (!signIns_.contains(state)) {
        auto page = MakePageAnswer("This sign-in has run out", "<p>Go back to Velmora, and choose Sign In again.</p>");
        page.status = 404;
        return page;
    }
    const auto portal = server_.GetService<SimulatedPortal>();
    QString choices;
    for (const SiteChoice& choice : Choices) {
        const PortalAccount& account = portal->Account(choice.site);
        // The first visit has no "as", so the loop runs through and collects the links. A click
        // comes back with "as" and leaves the loop early. Loading that address again signs in anew
        // and replaces the result.
        if (FormValue(request.rawQuery, u"as") == choice.name) {
            signIns_[state] = SignInWithoutWebPage(choice.site);
            return MakePageAnswer(
                "Welcome, " + account.firstName,
                QStringLiteral("<p>You are signed in as a %1 contributor. You can close this page and go "
                               "back to Velmora.</p>")
                    .arg(choice.title));
        }
        // All values must go into a single arg call. An encoded state such as "a%2Fb" contains
        // "%2", which a second call would take for a placeholder.
        choices += QStringLiteral("<a class=choice href='?state=%1&amp;as=%2'>"
                                  "<span class=badge style='background: %3'>%4</span>"
                                  "<span><b>%5</b><small>%6 · %7</small></span></a>")
                       .arg(QString::fromLatin1(QUrl::toPercentEncoding(state)), choice.name, choice.color,
                            QString(account.firstName.left(1) + account.lastName.left(1)), account.Name(), choice.title,
                            choice.description);
    }
    return MakePageAnswer("Sign in to Velmora", "<p>Choose a contributor. No password is needed.</p>" + choices);
}

AgencyAnswer SimulatedSignInRelay::AnswerSignInRequest(const AgencyRequest& request) {
    const QString path = request.path.section('/', 1);
    return path == Relay::KnockPath ? AnswerPlainJsonSignInRequest(request)
                                    : AnswerEncryptedSignInRequest(request, path);
}

AgencyAnswer SimulatedSignInRelay::AnswerEncryptedSignInRequest(const AgencyRequest& request, QStringView path) {
    const RelayStep* step = std::ranges::find(Steps, path, &RelayStep::path);
    if (step == std::end(Steps))
        throw HttpError(404, "There is no such step.");
    const Passphrases& passphrases = Deployment::Current().passphrases;
    QJsonObject envelope = ParseJsonBody(request);
    const QJsonObject bundle =
        DecryptObject(passphrases.*step->requestPassphrase, envelope[step->cipherMember].toString());
    const auto lacks = [&](const char* member) { return bundle[member].toString().isEmpty(); };
    if (envelope["SoftVersion"].toString().count('.') != 3 || bundle["F2"] != step->code || !bundle["F14"].isDouble()
        || lacks("F12") || lacks("F16") || lacks("F17"))
        throw HttpError(400, "The bundle is not whole.");

    const QString state = bundle["F1"].toString();
    const int ticks = bundle["F14"].toInt();
    const auto computer = ReadComputerInfo(request);
    // Each step proves different values: the page request covers the state, the token request
    // covers F12 and F3, and the renewal covers only the computer and the ticks.
    const auto proofs = path == Relay::PagePath ? Relay::ComputeAuthenticityProofsForSignInPage(computer, state, ticks)
                        : path == Relay::TokenPath
                            ? Relay::ComputeAuthenticityProofsForTokenRequest(computer, bundle["F12"].toString(),
                                                                              bundle["F3"].toString(), ticks)
                            : Relay::ComputeAuthenticityProofsForTokenRenewal(computer, ticks);
    // Must stay ahead of BeginSignIn and RenewSignIn, which change the stored sign-ins.
    if (bundle["F15"] != proofs.request)
        throw HttpError(403, "The proof is wrong.");

    QJsonObject answer{{"F2", step->code}, {"F15", proofs.answer}};
    // While the user hasn't chosen yet, or if a renewal is refused, the answer has only F2 and
    // F15. That is no HTTP error, so the program can ask again with the same state.
    if (path == Relay::PagePath) {
        answer["F4"] = BeginSignIn(state);
    } else if (const auto result = path == Relay::TokenPath
                                       ? signIns_.value(state)
                                       : RenewSignIn(bundle["F10"].toString(), bundle["F7"].toString())) {
        answer["F6"] = result->token;
        answer["F7"] = result->refreshToken;
        answer["F8"] = tokenLifetimeSeconds;
        answer["F10"] = result->apiKey;
    }
    // The answer replaces the request's cipher under the same member, but with the other
    // passphrase. The rest of the envelope goes back unchanged.
    envelope[step->cipherMember] = Crypto::EncryptAesToString(passphrases.*step->answerPassphrase,
                                                              QString::fromUtf8(QJsonDocument(answer).toJson()));
    return MakeJsonAnswer(envelope);
}

// A single path serves all three steps here, and Seq tells them apart.
AgencyAnswer SimulatedSignInRelay::AnswerPlainJsonSignInRequest(const AgencyRequest& request) {
    const QJsonObject knock = ParseJsonBody(request);
    const auto header = [&](const char* name) {
        if (request.headers.Get(name).isEmpty())
            throw HttpError(400, QStringLiteral("The header %1 is missing.").arg(name));
        return QString::fromUtf8(request.headers.Get(name));
    };
    // These two calls only check that the headers are there; their values aren't used.
    header(Relay::InstallHeader);
    header(Relay::AccountHeader);
    const int seq = knock["Seq"].toInt();
    const QString state = knock["Id"].toString();
    const auto proofs = Relay::ComputeAuthenticityProofsForUnencryptedRequest(
        seq, ReadComputerInfo(request), header(Relay::RunHeader), state, knock["Username"].toString(),
        header(Relay::NonceHeader));
    if (header(Relay::ProofHeader) != proofs.request)
        throw HttpError(403, "The proof is wrong.");

    QJsonObject reply{{"Seq", seq}};
    auto result = signIns_.value(state);
    // The request carries no refresh token, so the stored result supplies it. The renewed result
    // isn't stored: with renewsApiKeys it has a new API key, and RenewSignIn would refuse that key
    // next time.
    if (seq == Relay::RenewKnock && result)
        result = RenewSignIn(result->apiKey, result->refreshToken);
    if (seq == Relay::PageKnock)
        reply["Form"] = BeginSignIn(state);
    else if (seq != Relay::TokenKnock && seq != Relay::RenewKnock)
        throw HttpError(400, "There is no such step.");
    else if (result)
        reply = {{"Seq", seq},
                 {"Token", result->token},
                 {"Handle", result->refreshToken},
                 {"Key", result->apiKey},
                 {"Exp", tokenLifetimeSeconds}};
    auto answer = MakeJsonAnswer(reply);
    answer.headers.Set(Relay::ProofHeader, proofs.answer.toUtf8());
    return answer;
}

// Beginning again with the same state discards an earlier result, so the user must choose again.
QString SimulatedSignInRelay::BeginSignIn(const QString& state) {
    if (state.isEmpty())
        throw HttpError(400, "A sign-in needs a state value.");
    signIns_[state] = {};
    lastState_ = state;
    return server_.Address("sign-in/?state=" + QString::fromLatin1(QUrl::toPercentEncoding(state)));
}

void SimulatedSignInRelay::SimulateUserSigningIn(AgencySite site) {
    // An empty state is never a key, so this also catches the case that no sign-in was begun at
    // all.
    if (!signIns_.contains(lastState_))
        throw Exception("No sign-in was begun");
    signIns_[lastState_] = SignInWithoutWebPage(site);
}

// Adds a refresh token without removing older ones, so several sign-ins at one site stay renewable
// side by side.
SimulatedSignInRelay::SignInResult SimulatedSignInRelay::SignInWithoutWebPage(AgencySite site) {
    const QString refreshToken = RandomText();
    sitesByRefreshToken_[refreshToken] = site;
    lastSignedInSite_ = site;
    Save();
    return {GetApiKeyForSite(site), refreshToken, CreateToken(site)};
}

// Compares the API key with the fixed one of the site, not with the one of the latest token. The
// refresh token stays the same and can be used again.
std::optional<SimulatedSignInRelay::SignInResult> SimulatedSignInRelay::RenewSignIn(const QString& apiKey,
                                                                                    const QString& refreshToken) {
    const auto site = sitesByRefreshToken_.constFind(refreshToken);
    if (site == sitesByRefreshToken_.constEnd() || apiKey != GetApiKeyForSite(*site))
        return {};
    // Saves only if the site changes, since a renewal alters nothing else that the file contains.
    if (std::exchange(lastSignedInSite_, *site) != *site)
        Save();
    const QString token = CreateToken(*site);
    if (renewsApiKeys)
        tokens_[token].apiKey = RandomText();
    return SignInResult{GetApiKeyForToken(token), refreshToken, token};
}

QString SimulatedSignInRelay::CreateToken(AgencySite site) {
    const QString token = RandomText();
    // The expiry is fixed here, so a later change of tokenLifetimeSeconds affects only new tokens.
    tokens_[token] = {site, GetCurrentUtcTime().addSecs(tokenLifetimeSeconds), GetApiKeyForSite(site)};
    return token;
}

void SimulatedSignInRelay::RevokeAllTokens() {
    ExpireTokens();
    signIns_.clear();
    sitesByRefreshToken_.clear();
    lastSignedInSite_.reset();
    // Writes the emptied state, so that a restart doesn't bring the old refresh tokens back.
    Save();
}

std::optional<AgencySite> SimulatedSignInRelay::FindSiteForToken(const QString& token) const {
    const auto found = tokens_.constFind(token);
    // A token is still valid at the very moment of its expiry: with 3600 seconds, one made at
    // 12:00:00 works up to and including 13:00:00.
    return found != tokens_.constEnd() && GetCurrentUtcTime() <= found->expiresAt ? std::optional(found->site)
                                                                                  : std::nullopt;
}

// Derives the key from the site's number alone, so it is the same after a restart. RenewSignIn
// relies on this, because the file contains no API keys.
QString SimulatedSignInRelay::GetApiKeyForSite(AgencySite site) {
    return QString::fromLatin1(Sha256Hex("portal key " + QByteArray::number(int(site))).first(24));
}

} // namespace Velmora

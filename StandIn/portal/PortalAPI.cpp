/*
 * Answers one request to the portal's API: it finds out who is calling, picks an operation by
 * method and path, and wraps the JSON that this returns. Authentication comes first, in the
 * constructor, so operations can rely on a known account. They share that account, the request and
 * the values matched from the path, and work on the portal's own records. Failures leave as a
 * thrown Refusal with a status, so what an operation returns is the body of a success.
 */
#include "StandIn/portal/PortalAPI.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/SignInRelay.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/Portal.h"
#include "StandIn/portal/PortalJson.h"
#include "portal/PortalWire.h"

#include <QJsonDocument>
#include <QRegularExpression>
#include <QTimeZone>

namespace Velmora {

namespace {

// The first failure decides: token, then API key, both with 401, then language with 400. A request
// that lacks both token and language thus gets 401.
AgencySite CallerOf(AgencyServer& server, const AgencyRequest& request) {
    using namespace PortalWire::Header;
    const QByteArray authorization = request.headers.Get(Authorization);
    // Cuts by length alone; whether the prefix was really there is tested below. A header shorter
    // than the prefix gives an empty token.
    const QString token = QString::fromLatin1(authorization.mid(qsizetype(qstrlen(BearerPrefix))));
    const auto relay = server.The<SignInRelay>();
    const auto site = relay->HolderOf(token);
    if (!authorization.startsWith(BearerPrefix) || !site)
        throw Refusal(401, "The token is missing or has run out.");
    // The expected key depends on the token, so this has to follow the token's own check.
    if (request.headers.Get(ApiKey) != relay->KeyFor(token).toLatin1())
        throw Refusal(401, "The API key is missing or wrong.");
    if (request.headers.Get(PortalWire::Header::Language).isEmpty())
        throw Refusal(400, "The language is missing.");
    return *site;
}

/// Tells all times in it as clocks show them so many minutes east of Greenwich, or only to the second.
QJsonValue WithTimes(const QJsonValue& value, int minutes, bool wholeSeconds) {
    // Without this exit, UTC times would be rewritten too, and one without milliseconds would gain
    // ".000".
    if (minutes == 0 && !wholeSeconds)
        return value;
    if (value.isArray()) {
        QJsonArray items;
        for (const QJsonValue item : value.toArray())
            items << WithTimes(item, minutes, wholeSeconds);
        return items;
    }
    if (value.isObject()) {
        QJsonObject members = value.toObject();
        for (auto member = members.begin(); member != members.end(); ++member)
            *member = WithTimes(*member, minutes, wholeSeconds);
        return members;
    }
    // Numbers, booleans and null give an empty text here, so they pass unchanged, as does a date
    // alone such as "2024-05-01".
    static const QRegularExpression time(R"(^\d{4}-\d\d-\d\dT.*Z$)");
    if (!time.match(value.toString()).hasMatch())
        return value;
    const QTimeZone zone = minutes == 0 ? QTimeZone::utc() : QTimeZone(minutes * 60);
    // A day begins there at midnight.
    const auto at = QDateTime::fromString(value.toString(), Qt::ISODateWithMs);
    // With 120 minutes, "2024-05-01T22:30:00Z" is converted to "2024-05-02T00:30:00.000+02:00".
    // "2024-05-01T00:00:00Z" stands for a day and keeps its clock time:
    // "2024-05-01T00:00:00.000+02:00". Midnight written with milliseconds doesn't match, and is
    // converted like other times.
    const bool isDay = value.toString().endsWith("T00:00:00Z");
    return (isDay ? QDateTime(at.date(), at.time(), zone) : at.toTimeZone(zone))
        .toString(wholeSeconds ? Qt::ISODate : Qt::ISODateWithMs);
}

} // namespace

// A caller who is refused makes the constructor throw, so no operation runs without an account.
// The account is the portal's record and not a copy: what is written to it outlasts the request.
PortalAPI::PortalAPI(AgencyServer& server, Portal& portal, const AgencyRequest& request)
    : server_(server), portal_(portal), request_(request), account_(portal.Account(CallerOf(server, request))) {}

AgencyAnswer PortalAPI::Answer() {
    struct Route {
        const char* method;
        QStringView path;
        QJsonValue (PortalAPI::*operation)();
    };

    namespace Path = PortalWire::Path;
    // An operation is reached through its row here. A path may stand in several rows with
    // different methods.
    static constexpr Route Routes[] = {
        {"PUT", Path::KeywordsLocale, &PortalAPI::SetKeywordsLocale},
        {"GET", Path::Account, &PortalAPI::GetAccount},
        {"GET", Path::FieldRestrictions, &PortalAPI::GetFieldRestrictions},
        {"GET", Path::KeywordLookup, &PortalAPI::LookUpKeywords},
        {"GET", Path::KeywordSuggestions, &PortalAPI::SuggestKeywords},
        {"GET", Path::ControlledValues, &PortalAPI::GetControlledValues},
        {"GET", Path::Event, &PortalAPI::GetEvent},
        {"GET", Path::Briefs, &PortalAPI::GetBriefs},
        {"GET", Path::BatchPage, &PortalAPI::ListBatches},
        {"POST", Path::Batches, &PortalAPI::CreateBatch},
        {"GET", Path::Batch, &PortalAPI::GetBatch},
        {"PUT", Path::Batch, &PortalAPI::UpdateBatch},
        {"GET", Path::BatchReviews, &PortalAPI::ListReviews},
        {"GET", Path::BatchContributions, &PortalAPI::ListContributions},
        {"POST", Path::Contributions, &PortalAPI::CreateContribution},
        {"GET", Path::Contribution, &PortalAPI::GetContribution},
        {"PUT", Path::Contribution, &PortalAPI::WriteMetadata},
        {"DELETE", Path::Contribution, &PortalAPI::DeleteContribution},
        {"PUT", Path::Replace, &PortalAPI::ReplaceFile},
        {"GET", Path::ContributionPart, &PortalAPI::AuthorizePart},
        {"PUT", Path::ContributionComplete, &PortalAPI::CompleteFile},
        {"PUT", Path::Submit, &PortalAPI::Submit},
        {"GET", Path::BatchReleases, &PortalAPI::ListReleases},
        {"POST", Path::Releases, &PortalAPI::CreateRelease},
        {"DELETE", Path::Release, &PortalAPI::DeleteRelease},
        {"GET", Path::ReleasePart, &PortalAPI::AuthorizeReleasePart},
        {"PUT", Path::ReleaseComplete, &PortalAPI::CompleteRelease},
        {"POST", Path::ReleaseAssociation, &PortalAPI::Associate},
        {"DELETE", Path::ReleaseAssociation, &PortalAPI::Dissociate},
    };
    // Drops the leading slash and the first segment: "/x/y/z" becomes "y/z", the form that is
    // matched with the patterns.
    const QString path = request_.path.section('/', 2);
    for (const Route& route : Routes)
        if (const auto ids = request_.method == route.method ? MatchPath(route.path, path) : std::nullopt) {
            // Has to be set before the call, since operations read their path values from here by
            // position.
            ids_ = *ids;
            return JsonAnswer(
                WithTimes((this->*route.operation)(), portal_.habits.utcOffset, portal_.habits.wholeSeconds));
        }
    // A known path with a method that has no row ends here as well, with 404.
    throw Refusal(404, "The portal has no such operation.");
}

QJsonValue PortalAPI::SetKeywordsLocale() {
    // Stays with the account for later requests. The keyword operations below take their language
    // from the request's header instead.
    account_.locale = ids_[0];
    return {};
}

QJsonValue PortalAPI::GetAccount() {
    if (ids_[0] != PortalWire::OwnAccount && ids_[0] != account_.id)
        throw Refusal(404, "There is no such account.");
    QJsonObject account = PortalJson::Of(account_);
    if (portal_.habits.splitsAccount) {
        const QStringList ofSelf{"id",       "email",     "integration_id", "lumbre_username", "signatory_id",
                                 "username", "vendor_id", "roles",          "needs_enrollment"};
        // Asked for as OwnAccount, the answer keeps the listed members; asked for by ID, it keeps
        // the others. The loop runs over a copy of the names, so members can be removed meanwhile.
        for (const QString& name : account.keys())
            if (ofSelf.contains(name) != (ids_[0] == PortalWire::OwnAccount))
                account.remove(name);
    }
    return account;
}

// A size set for the submission type wins over the general one.
int PortalAPI::LargestBatchOf(const BatchKind& kind) const {
    return portal_.habits.batchSizes.value(kind.submissionType.toString(), LargestBatch);
}

QJsonValue PortalAPI::GetFieldRestrictions() {
    const auto kinds = BatchKind::All();
    const auto kind = std::ranges::find(kinds, QStringView(ids_[1]), &BatchKind::assetType);
    // The end of the list is tested before the kind is used. The account must be named by its ID
    // here; the OwnAccount form that GetAccount takes is not accepted.
    if (ids_[0] != account_.id || kind == kinds.end() || !account_.roles.contains(kind->assetType))
        throw Refusal(404, "The account has no rules for this type.");
    // The ID is the kind's place in the list, counted from 1, so it shifts if the kinds are
    // reordered.
    return QJsonObject{{"id", int(kind - kinds.begin()) + 1},
                       {"user_id", account_.id.toInt()},
                       {"model_class", ids_[1]},
                       {"max_batch_size", LargestBatchOf(*kind)},
                       {"body", kind->Rules()}};
}

// Both keyword operations get their language here, and with it the check that the submission type
// belongs to the caller's site.
QString PortalAPI::KeywordLocale() const {
    if (BatchKind::Of(Query(u"submission_type")).site != account_.site)
        throw Refusal(400, "That type belongs to the other site.");
    return QString::fromLatin1(request_.headers.Get(PortalWire::Header::Language));
}

QJsonValue PortalAPI::LookUpKeywords() {
    QStringList texts;
    // Split before decoding, so that an encoded separator stays within its keyword: were it a
    // comma, "a%2Cb,c" would give "a,b" and "c". An empty list is skipped, as splitting it would
    // give one empty keyword.
    if (const QByteArray list = RawFormValues(request_.rawQuery, u"keywords").value(0); !list.isEmpty())
        for (const QByteArray& text : list.split(PortalWire::KeywordSeparator[0].toLatin1()))
            texts << FormDecoded(text);
    QJsonObject found = Lexicon::LookUpAll(texts, KeywordLocale());
    // Goes through a copy of the keys, because the loop replaces and removes members. A keyword
    // with an ID of the portal's own gets that single term, even where the vocabulary found none,
    // and so is never left out as unknown.
    for (const QString& text : found.keys())
        if (const QString id = portal_.OwnKeywordID(text); !id.isEmpty())
            found[text] = QJsonArray{QJsonObject{{"term_id", id}, {"term", text}}};
        else if (portal_.habits.omitsUnknownKeywords && found[text].toArray().isEmpty())
            found.remove(text);
    return QJsonObject{{"keywords", found}};
}

QJsonValue PortalAPI::SuggestKeywords() {
    QJsonArray suggestions;
    for (const auto& term : Lexicon::Suggest(Query(u"phrase"), KeywordLocale()))
        suggestions << QJsonObject{{"term_id", QString::number(term.id)}, {"term", term.text}};
    return suggestions;
}

QJsonValue PortalAPI::GetControlledValues() {
    return PortalValueLists();
}

// An unknown event gives an empty list and no refusal: "123456" is found, "99999" is not. Text
// that isn't a number converts to 0 and finds nothing either.
QJsonValue PortalAPI::GetEvent() {
    const QString day = AgencyNow().date().toString(Qt::ISODate);
    QJsonArray events;
    // Every number of six digits or more is an event.
    if (ids_[0].toInt() >= 100'000)
        events << QJsonObject{{"event_id", ids_[0].toInt()},
                              {"headline", "Event " + ids_[0]},
                              {"source", "Quarrin"},
                              {"date_from", day},
                              {"date_to", day},
                              {"last_mod_date", day}};
    return QJsonObject{{"events", events}};
}

QJsonValue PortalAPI::GetBriefs() {
    if (!portal_.briefs)
        return QJsonObject{{"briefsById", QJsonObject()}};
    // The text is parsed rather than passed on, so times in it are adapted like those of other
    // answers. If it isn't a JSON object, the answer is an empty one.
    return QJsonDocument::fromJson(portal_.briefs(account_)).object();
}

} // namespace Velmora

/*
 * Handles the general part of a request to the simulated portal: it identifies the caller, picks
 * the operation for the method and path, and sends the operation's JSON back with adjusted times.
 * The constructor authenticates the caller and fixes the account, so operations can use `account_`
 * without checking the token again. Answer then stores the variable parts of the path in
 * `pathValues_`, which operations read by position, and calls the operation through a table. The
 * operations defined here cover the account, its field rules, keywords, events and briefs. An
 * operation refuses a request by throwing an HttpError.
 */
#include "StandIn/portal/SimulatedPortalAPI.h"

#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedSignInRelay.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/PortalJson.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "portal/PortalProtocol.h"

#include <QJsonDocument>
#include <QRegularExpression>
#include <QTimeZone>

namespace Velmora {

namespace {

// The token decides the site, and the API key must be the one that the relay pairs with this
// token. A wrong token or key gives 401, but a missing language gives 400, because the caller is
// known by then.
AgencySite AuthenticateCaller(SimulatedAgency& server, const AgencyRequest& request) {
    using namespace PortalProtocol::Header;
    const QByteArray authorization = request.headers.Get(Authorization);
    // This cuts off the prefix's length without looking at it. The check of `startsWith` below
    // rejects a header with another prefix.
    const QString token = QString::fromLatin1(authorization.mid(qsizetype(qstrlen(BearerPrefix))));
    const auto relay = server.GetService<SimulatedSignInRelay>();
    const auto site = relay->FindSiteForToken(token);
    if (!authorization.startsWith(BearerPrefix) || !site)
        throw HttpError(401, "The token is missing or has run out.");
    if (request.headers.Get(ApiKey) != relay->GetApiKeyForToken(token).toLatin1())
        throw HttpError(401, "The API key is missing or wrong.");
    if (request.headers.Get(PortalProtocol::Header::Language).isEmpty())
        throw HttpError(400, "The language is missing.");
    return *site;
}

/// Converts all times in a JSON value to another offset from UTC, and removes their milliseconds if `wholeSeconds` is
/// true.
QJsonValue ConvertTimes(const QJsonValue& value, int minutes, bool wholeSeconds) {
    // Without these options, the answer goes out exactly as the operation made it.
    if (minutes == 0 && !wholeSeconds)
        return value;
    if (value.isArray()) {
        QJsonArray items;
        for (const QJsonValue item : value.toArray())
            items << ConvertTimes(item, minutes, wholeSeconds);
        return items;
    }
    if (value.isObject()) {
        QJsonObject members = value.toObject();
        for (auto member = members.begin(); member != members.end(); ++member)
            *member = ConvertTimes(*member, minutes, wholeSeconds);
        return members;
    }
    static const QRegularExpression timePattern(R"(^\d{4}-\d\d-\d\dT.*Z$)");
    // Numbers, booleans and null give an empty text here, which doesn't match, so they stay as
    // they are. So do texts that don't start with a date and end with Z.
    if (!timePattern.match(value.toString()).hasMatch())
        return value;
    const QTimeZone zone = minutes == 0 ? QTimeZone::utc() : QTimeZone(minutes * 60);
    // Midnight in UTC stands for a date without a time, so it becomes midnight in the other time zone.
    const auto time = QDateTime::fromString(value.toString(), Qt::ISODateWithMs);
    // With an offset of 120 minutes, "2024-05-01T22:30:00.000Z" becomes
    // "2024-05-02T00:30:00.000+02:00", which is the same moment. "2024-05-01T00:00:00Z" keeps its
    // date and clock time and only gets the new offset. Midnight written with milliseconds doesn't
    // count as a day.
    const bool isDay = value.toString().endsWith("T00:00:00Z");
    return (isDay ? QDateTime(time.date(), time.time(), zone) : time.toTimeZone(zone))
        .toString(wholeSeconds ? Qt::ISODate : Qt::ISODateWithMs);
}

} // namespace

// Authentication runs while the members are initialized, because `account_` is a reference and
// needs the caller's site. If it throws, no object exists and no operation can run.
SimulatedPortalAPI::SimulatedPortalAPI(SimulatedAgency& server, SimulatedPortal& portal, const AgencyRequest& request)
    : server_(server),
      portal_(portal),
      request_(request),
      account_(portal.Account(AuthenticateCaller(server, request))) {}

AgencyAnswer SimulatedPortalAPI::Answer() {
    struct Route {
        const char* method;
        QStringView path;
        QJsonValue (SimulatedPortalAPI::*operation)();
    };

    namespace Path = PortalProtocol::Path;
    // The first route whose method and path both match wins. A known path with a method that isn't
    // listed for it gets the same 404 as an unknown path.
    static constexpr Route Routes[] = {
        {"PUT", Path::KeywordsLocale, &SimulatedPortalAPI::SetKeywordsLocale},
        {"GET", Path::Account, &SimulatedPortalAPI::GetAccount},
        {"GET", Path::FieldRestrictions, &SimulatedPortalAPI::GetFieldRestrictions},
        {"GET", Path::KeywordLookup, &SimulatedPortalAPI::LookUpKeywords},
        {"GET", Path::KeywordSuggestions, &SimulatedPortalAPI::SuggestKeywords},
        {"GET", Path::ControlledValues, &SimulatedPortalAPI::GetAllowedFieldValues},
        {"GET", Path::Event, &SimulatedPortalAPI::GetEvent},
        {"GET", Path::Briefs, &SimulatedPortalAPI::GetBriefs},
        {"GET", Path::BatchPage, &SimulatedPortalAPI::ListBatches},
        {"POST", Path::Batches, &SimulatedPortalAPI::CreateBatch},
        {"GET", Path::Batch, &SimulatedPortalAPI::GetBatch},
        {"PUT", Path::Batch, &SimulatedPortalAPI::UpdateBatch},
        {"GET", Path::BatchReviews, &SimulatedPortalAPI::ListReviews},
        {"GET", Path::BatchContributions, &SimulatedPortalAPI::ListContributions},
        {"POST", Path::Contributions, &SimulatedPortalAPI::CreateContribution},
        {"GET", Path::Contribution, &SimulatedPortalAPI::GetContribution},
        {"PUT", Path::Contribution, &SimulatedPortalAPI::WriteContributionMetadata},
        {"DELETE", Path::Contribution, &SimulatedPortalAPI::DeleteContribution},
        {"PUT", Path::Replace, &SimulatedPortalAPI::ReplaceFile},
        {"GET", Path::ContributionPart, &SimulatedPortalAPI::AuthorizeUploadOfFilePart},
        {"PUT", Path::ContributionComplete, &SimulatedPortalAPI::CompleteFileUpload},
        {"PUT", Path::Submit, &SimulatedPortalAPI::Submit},
        {"GET", Path::BatchReleases, &SimulatedPortalAPI::ListReleases},
        {"POST", Path::Releases, &SimulatedPortalAPI::CreateRelease},
        {"DELETE", Path::Release, &SimulatedPortalAPI::DeleteRelease},
        {"GET", Path::ReleasePart, &SimulatedPortalAPI::AuthorizeUploadOfReleaseFilePart},
        {"PUT", Path::ReleaseComplete, &SimulatedPortalAPI::CompleteReleaseUpload},
        {"POST", Path::ReleaseAssociation, &SimulatedPortalAPI::LinkRelease},
        {"DELETE", Path::ReleaseAssociation, &SimulatedPortalAPI::UnlinkRelease},
    };
    // Drops everything up to the second slash, so "/x/batches/7" becomes "batches/7", the form
    // that the routes are compared with.
    const QString path = request_.path.section('/', 2);
    for (const Route& route : Routes)
        if (const auto ids = request_.method == route.method ? MatchPath(route.path, path) : std::nullopt) {
            // Must be set before the call, since the operations take their IDs from here.
            pathValues_ = *ids;
            return MakeJsonAnswer(ConvertTimes((this->*route.operation)(), portal_.options.utcOffsetMinutes,
                                               portal_.options.omitsMilliseconds));
        }
    throw HttpError(404, "The portal has no such operation.");
}

QJsonValue SimulatedPortalAPI::SetKeywordsLocale() {
    // GetKeywordLocale doesn't read this value. It uses the language header of each request.
    account_.keywordLocale = pathValues_[0];
    return {};
}

QJsonValue SimulatedPortalAPI::GetAccount() {
    // The path may name the account by the general word for the caller's own account or by its ID.
    // Another account's ID gives 404.
    if (pathValues_[0] != PortalProtocol::OwnAccount && pathValues_[0] != account_.id)
        throw HttpError(404, "There is no such account.");
    QJsonObject account = PortalJson::ToJson(account_);
    if (portal_.options.splitsAccount) {
        const QStringList ownAccountMembers{
            "id",       "email",     "integration_id", "lumbre_username", "signatory_id",
            "username", "vendor_id", "roles",          "needs_enrollment"};
        // A member stays only if its half fits the kind of request: "email" is in the list, so it
        // is sent for the own account and removed for a request by ID. Members that aren't listed
        // do the opposite. `keys()` returns a copy, so removing members during the loop is fine.
        for (const QString& name : account.keys())
            if (ownAccountMembers.contains(name) != (pathValues_[0] == PortalProtocol::OwnAccount))
                account.remove(name);
    }
    return account;
}

int SimulatedPortalAPI::GetMaxBatchSize(const BatchKind& kind) const {
    return portal_.options.maxBatchSizes.value(kind.submissionType.toString(), MaxBatchSize);
}

QJsonValue SimulatedPortalAPI::GetFieldRestrictions() {
    const auto kinds = BatchKind::All();
    const auto kind = std::ranges::find(kinds, QStringView(pathValues_[1]), &BatchKind::assetType);
    // Unlike GetAccount, this accepts only the account's ID. The account also needs the role for
    // the asset type.
    if (pathValues_[0] != account_.id || kind == kinds.end() || !account_.roles.contains(kind->assetType))
        throw HttpError(404, "The account has no rules for this type.");
    // The ID is the kind's position in the list, counted from 1, so reordering BatchKind::All
    // changes it.
    return QJsonObject{{"id", int(kind - kinds.begin()) + 1},
                       {"user_id", account_.id.toInt()},
                       {"model_class", pathValues_[1]},
                       {"max_batch_size", GetMaxBatchSize(*kind)},
                       {"body", kind->GetFieldRules()}};
}

// Used by both keyword operations, so each of them also rejects a submission type of the other
// site. AuthenticateCaller has already made sure that the header isn't empty.
QString SimulatedPortalAPI::GetKeywordLocale() const {
    if (BatchKind::GetForType(GetQueryValue(u"submission_type")).site != account_.site)
        throw HttpError(400, "That type belongs to the other site.");
    return QString::fromLatin1(request_.headers.Get(PortalProtocol::Header::Language));
}

QJsonValue SimulatedPortalAPI::LookUpKeywords() {
    QStringList texts;
    // The list is split before it is decoded, so an encoded separator inside a keyword doesn't cut
    // it in two. An empty list is skipped because splitting it would give one empty keyword.
    if (const QByteArray list = RawFormValues(request_.rawQuery, u"keywords").value(0); !list.isEmpty())
        for (const QByteArray& text : list.split(PortalProtocol::KeywordSeparator[0].toLatin1()))
            texts << DecodeFormText(text);
    QJsonObject found = Lexicon::LookUpAsJson(texts, GetKeywordLocale());
    // Renumbering comes first, so a keyword that it affects gets a term even if the vocabulary has
    // none, and `omitsUnknownKeywords` doesn't remove it.
    for (const QString& text : found.keys())
        if (const QString id = portal_.GetNewIDOfRenumberedKeyword(text); !id.isEmpty())
            found[text] = QJsonArray{QJsonObject{{"term_id", id}, {"term", text}}};
        else if (portal_.options.omitsUnknownKeywords && found[text].toArray().isEmpty())
            found.remove(text);
    return QJsonObject{{"keywords", found}};
}

QJsonValue SimulatedPortalAPI::SuggestKeywords() {
    QJsonArray suggestions;
    // Suggestions carry the vocabulary's IDs even for keywords that LookUpKeywords renumbers.
    for (const auto& term : Lexicon::SuggestTerms(GetQueryValue(u"phrase"), GetKeywordLocale()))
        suggestions << QJsonObject{{"term_id", QString::number(term.id)}, {"term", term.text}};
    return suggestions;
}

QJsonValue SimulatedPortalAPI::GetAllowedFieldValues() {
    return GetAllowedValuesByField();
}

// An ID below 100000, such as "99999", gives an empty list instead of an error. Text that can't be
// read as an int counts as 0 and does the same.
QJsonValue SimulatedPortalAPI::GetEvent() {
    const QString day = GetCurrentUtcTime().date().toString(Qt::ISODate);
    QJsonArray events;
    // There is an event for every number with at least six digits.
    if (pathValues_[0].toInt() >= 100'000)
        events << QJsonObject{{"event_id", pathValues_[0].toInt()},
                              {"headline", "Event " + pathValues_[0]},
                              {"source", "Quarrin"},
                              {"date_from", day},
                              {"date_to", day},
                              {"last_mod_date", day}};
    return QJsonObject{{"events", events}};
}

QJsonValue SimulatedPortalAPI::GetBriefs() {
    // Calling an empty std::function would throw, so a portal without this callback reports no
    // briefs.
    if (!portal_.makeBriefList)
        return QJsonObject{{"briefsById", QJsonObject()}};
    // If the callback's text isn't a valid JSON object, the answer is an empty object.
    return QJsonDocument::fromJson(portal_.makeBriefList(account_)).object();
}

} // namespace Velmora

/*
 * Answers image queries over HTTP for the brand whose API key the request carries, with the shared
 * Library as its stock. Answer pairs the request with that brand in a Call and picks a handler by
 * path. The searches gather master IDs, and Results cuts out the page asked for and turns it into
 * JSON, work by work, through Hit and Select. A picture must be uploaded before a search by image,
 * which looks it up by its address. Refusals are thrown, and the habits switch on odd forms of the
 * answers.
 */
#include "StandIn/services/ImageAPI.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/Wire.h"
#include "StandIn/services/ImageAnswers.h"
#include "StandIn/services/TokenService.h"
#include "runtime/Deployment.h"
#include "services/ServiceWire.h"

#include <QJsonArray>
#include <QRegularExpression>

namespace Velmora {

namespace {

using namespace ServiceWire::Images;

AgencySite BrandOf(const AgencyRequest& request) {
    const auto& keys = Deployment::Current().keys;
    const QString key = request.headers.Get(ServiceWire::ApiKeyHeader);
    if (key != keys.Quarrin.ApiKey && key != keys.Lumbre.ApiKey)
        throw Refusal(403, "The API key is missing or wrong.");
    return key == keys.Quarrin.ApiKey ? AgencySite::Quarrin : AgencySite::Lumbre;
}

QString Required(const AgencyRequest& request, const char* name) {
    const QString value = FormValue(request.rawQuery, QString(name));
    if (value.isEmpty())
        throw Refusal(400, QStringLiteral("The parameter %1 is missing.").arg(name));
    return value;
}

// Duplicates pass and keep their places. An empty piece fails the pattern, which wants at least
// one character, so "12,,13" is refused and not read as two IDs.
QStringList IDsOf(const AgencyRequest& request) {
    static const QRegularExpression WellFormed("^[A-Za-z0-9]+$");
    const QStringList ids = Required(request, "ids").split(',');
    if (ids.size() > PageSize)
        throw Refusal(400, "There are too many IDs.");
    for (const QString& id : ids)
        if (!id.contains(WellFormed))
            throw Refusal(400, QStringLiteral("\"%1\" is no ID.").arg(id));
    return ids;
}

// Text that is no number becomes 0 in toInt() and is refused as out of range. The check covers the
// default too, so usual must lie between 1 and most.
int NumberOf(const AgencyRequest& request, const char* name, int usual, int most) {
    const int number = request.query.hasQueryItem(name) ? FormValue(request.rawQuery, QString(name)).toInt() : usual;
    if (number < 1 || number > most)
        throw Refusal(400, QStringLiteral("The parameter %1 is out of range.").arg(name));
    return number;
}

template <typename T>
QList<T> PageOf(const AgencyRequest& request, const QList<T>& all) {
    const qsizetype size = NumberOf(request, "page_size", 30, PageSize);
    // Pages count from 1: page 3 with a page size of 20 starts at (3 - 1) * 20 = 40 and takes the
    // items 40 to 59. A page past the end comes out empty and isn't refused.
    return all.mid((NumberOf(request, "page", 1, 10'000) - 1) * size, size);
}

/// Only what was asked for, and always the ID.
QJsonObject Select(const AgencyRequest& request, const QJsonObject& whole) {
    // The whole object must hold fields without a value as null, because contains() tells an
    // unknown field, which is refused, from an empty one, which is left out. This runs per object,
    // so without hits an unknown field goes unnoticed.
    QJsonObject chosen{{"id", whole["id"]}};
    for (const QString& field : FormValue(request.rawQuery, u"fields").split(',', Qt::SkipEmptyParts)) {
        if (!whole.contains(field))
            throw Refusal(400, QStringLiteral("There is no field \"%1\" here.").arg(field));
        if (!whole[field].isNull())
            chosen[field] = whole[field];
    }
    return chosen;
}

QString OtherKind(const QString& kind) {
    return kind == ImageKind ? VideoKind : ImageKind;
}

// The words of the phrase may occur in any order and within longer words, so "cat" finds
// "Catalogue". An empty phrase splits into one empty word, which matches any text, so it filters
// nothing.
bool Mentions(const Published& work, const QString& phrase) {
    QString text = work.title + ' ' + work.caption;
    for (const auto& keyword : work.keywords)
        text += ' ' + keyword.text;
    return std::ranges::all_of(phrase.split(' '), [&](auto& word) { return text.contains(word, Qt::CaseInsensitive); });
}

} // namespace

AgencyAnswer ImageAPI::Answer(const AgencyRequest& request) {
    const Call call{request, BrandOf(request)};
    const QString path = request.path.section('/', 1);
    const QString rest = path.section('/', 1);
    // Uploads must be handled before the check for GET. They need no language header, but BrandOf
    // has already asked for a key.
    if (request.method == "PUT" && path.startsWith(UploadsPath)) {
        TakeUpload(request);
        return {};
    }
    if (request.method != "GET")
        throw Refusal(405, "This is only to be read.");
    if (request.headers.Get(ServiceWire::LanguageHeader).isEmpty())
        throw Refusal(400, "The language is missing.");
    if (path == ImageKind || path == VideoKind)
        return JsonAnswer(ByIDs(call, path));
    if (path == SearchByImagePath)
        return JsonAnswer(SearchByImage(call));
    if (path.startsWith(SearchPath)
        && QStringList{ImageKind, VideoKind, CreativeVideoKind, EditorialVideoKind}.contains(rest))
        return JsonAnswer(Search(call, rest));
    if (path.startsWith(ArtistsPath) && (rest == ImageKind || rest == VideoKind))
        return JsonAnswer(ByArtist(call, rest));
    if (path.section('/', 0, 0) == BoardsPath)
        return JsonAnswer(Boards(call, rest));
    throw Refusal(404, "There is no such address.");
}

QJsonObject ImageAPI::Hit(const Call& call, const Published& work) {
    QJsonObject hit = ImageAnswers::Hit(server_.The<Library>().service, work, call.brand);
    // The digits stay and just the zone changes: 2024-05-01T00:00:00Z would become
    // 2024-05-01T00:00:00+02:00, a moment two hours earlier. This must happen before Select,
    // because indexing a non-const QJsonObject inserts a missing key, and the date would then
    // appear unasked.
    if (habits.datesWithOffset && !hit["date_created"].isNull())
        hit["date_created"] = hit["date_created"].toString().replace('Z', "+02:00");
    return Select(call.request, hit);
}

QJsonObject ImageAPI::WithLists(QJsonObject answer) const {
    // keys() returns a separate list, so removing entries doesn't disturb the loop. A result_count
    // of 0 stays, as it is no array.
    for (const QString& name : answer.keys())
        if (habits.omitsEmptyLists && answer.value(name) == QJsonValue(QJsonValue::Array))
            answer.remove(name);
    return answer;
}

QJsonObject ImageAPI::ByIDs(const Call& call, const QString& kind) {
    const auto library = server_.The<Library>();
    QJsonArray found, missing;
    // A work of the other kind counts as missing, just like one that the brand doesn't sell. IDsOf
    // limits the number of IDs, so nothing is paged here.
    for (const QString& id : IDsOf(call.request))
        if (const auto work = library->Find(call.brand, id); work && work->isVideo == (kind == VideoKind))
            found << Hit(call, *work);
        else
            missing << id;
    QJsonObject answer{{kind, found}, {kind + "_not_found", missing}};
    if (habits.bothKinds)
        answer[OtherKind(kind)] = answer[OtherKind(kind) + "_not_found"] = QJsonArray();
    return WithLists(answer);
}

QJsonObject ImageAPI::ByArtist(const Call& call, const QString& kind) {
    // A missing page reads as 0 here, which keeps the request public, and PageOf later takes it as
    // page 1.
    if (FormValue(call.request.rawQuery, u"page").toInt() > LastPublicPage)
        server_.The<TokenService>()->HolderOf(call.request, call.brand);
    const QString artist = Required(call.request, "artist_name");
    return Results(call, kind, server_.The<Library>()->Indexed(call.brand, kind == VideoKind, artist));
}

QJsonObject ImageAPI::Search(const Call& call, const QString& segment) {
    const auto library = server_.The<Library>();
    const bool videos = segment != ImageKind;
    const QString phrase = FormValue(call.request.rawQuery, u"phrase");
    // Given IDs replace the index as the source, so the artists parameter then has no effect. The
    // filter below applies either way.
    QStringList ids = call.request.query.hasQueryItem("ids")
                          ? IDsOf(call.request)
                          : library->Indexed(call.brand, videos, FormValue(call.request.rawQuery, u"artists"));
    // Works are dropped before paging, so that result_count and the pages agree. An editorial work
    // yields CreativeVideoKind in the last test and so drops out of that segment. ImageKind and
    // VideoKind match neither name and keep both sorts.
    ids.removeIf([&](const QString& id) {
        const auto work = library->Find(call.brand, id);
        return !work || !work->inSearchIndex || work->isVideo != videos || !Mentions(*work, phrase)
               || segment == (work->isEditorial ? CreativeVideoKind : EditorialVideoKind);
    });
    return Results(call, videos ? VideoKind : ImageKind, ids);
}

void ImageAPI::TakeUpload(const AgencyRequest& request) {
    const QImage picture = QImage::fromData(request.body, "JPG");
    if (request.headers.Get("Content-Type") != "image/jpeg" || picture.isNull())
        throw Refusal(415, "This is no JPEG.");
    // The key is the full address because SearchByImage gets that in image_url. Another upload to
    // the same address replaces the first.
    uploads_.insert(server_.Address(request.path), Likeness(picture));
}

QJsonObject ImageAPI::SearchByImage(const Call& call) {
    const auto upload = uploads_.constFind(Required(call.request, "image_url"));
    if (upload == uploads_.cend())
        throw Refusal(400, "No picture was uploaded to that address.");
    const auto library = server_.The<Library>();
    std::multimap<double, QString, std::greater<>> ranked;
    for (const QString& id : library->Indexed(call.brand, false)) {
        if (!looks_.contains(id))
            looks_.emplace(id, QImage::fromData(library->Picture(*library->Find(call.brand, id), 64, false)));
        ranked.emplace(upload->To(looks_.at(id)), id);
    }
    // What lags far behind the best would only water down the keywords.
    QStringList alike;
    // The best likeness comes first and sets the limit: 0.9 gives 0.63, while 0.25 gives 0.2, as
    // 0.175 is lower. If even the best is below 0.2, nothing is left. begin() is read only inside
    // the loop, so it needs no check for an empty ranking.
    for (const auto& [likeness, id] : ranked)
        if (likeness >= std::max(0.2, 0.7 * ranked.begin()->first))
            alike << id;
    return Results(call, ImageKind, alike);
}

QJsonObject ImageAPI::Boards(const Call& call, const QString& id) {
    const auto library = server_.The<Library>();
    const QString user = server_.The<TokenService>()->HolderOf(call.request, call.brand).user;
    // These pointers lead into library->boards, which must not grow or shrink until the answer is
    // complete.
    QList<const LibraryBoard*> boards;
    for (const LibraryBoard& board : library->boards)
        if (board.brand == call.brand && board.user == user) {
            // A single board comes without Select, so the fields parameter has no effect on it.
            // Another user's board gets the same 404 as an unknown one.
            if (board.id == id)
                return ImageAnswers::Board(library.service, board, true, habits.countsWithdrawn);
            boards << &board;
        }
    if (!id.isEmpty())
        throw Refusal(404, "There is no such board.");
    if (habits.boardsByName)
        std::ranges::stable_sort(boards, {}, &LibraryBoard::name);
    else
        std::ranges::stable_sort(boards, std::greater(), &LibraryBoard::updated);
    QJsonArray listed;
    for (const LibraryBoard* board : PageOf(call.request, boards))
        listed << Select(call.request, ImageAnswers::Board(library.service, *board, false));
    return {{"board_count", boards.size()}, {"boards", listed}};
}

QJsonObject ImageAPI::Results(const Call& call, const QString& kind, const QStringList& masterIDs) {
    const auto library = server_.The<Library>();
    QJsonArray hits;
    // Find must know these IDs for this brand, because its result is used unchecked. Search
    // filters out the others, and the remaining callers pass on what Indexed returned. The count
    // below is that of all works, not of this page.
    for (const QString& id : PageOf(call.request, masterIDs))
        hits << Hit(call, *library->Find(call.brand, id));
    QJsonObject answer{{"result_count", masterIDs.size()}, {kind, hits}};
    if (habits.bothKinds)
        answer[OtherKind(kind)] = QJsonArray();
    return WithLists(answer);
}

} // namespace Velmora

/*
 * Finds works by ID, artist, phrase or similar picture, and lists a user's boards, all as JSON.
 * Answer derives the brand from the API key and passes it on in a Call, so that each lookup in the
 * SimulatedLibrary is limited to what that brand sells. The searches only collect master IDs, and
 * MakeResultPage then cuts out the requested page and describes its works. A search by picture
 * takes two requests: the upload must come first, because the search refers to its address.
 * Problems in a request are reported by throwing HttpError.
 */
#include "StandIn/services/SimulatedImageAPI.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/services/ImageAnswers.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "runtime/Deployment.h"
#include "services/ServiceProtocol.h"

#include <QJsonArray>
#include <QRegularExpression>

namespace Velmora {

namespace {

using namespace ServiceProtocol::Images;

AgencySite GetBrand(const AgencyRequest& request) {
    const auto& keys = Deployment::Current().keys;
    const QString key = request.headers.Get(ServiceProtocol::ApiKeyHeader);
    if (key != keys.Quarrin.ApiKey && key != keys.Lumbre.ApiKey)
        throw HttpError(403, "The API key is missing or wrong.");
    return key == keys.Quarrin.ApiKey ? AgencySite::Quarrin : AgencySite::Lumbre;
}

QString GetRequiredParameter(const AgencyRequest& request, const char* name) {
    const QString value = FormValue(request.rawQuery, QString(name));
    if (value.isEmpty())
        throw HttpError(400, QStringLiteral("The parameter %1 is missing.").arg(name));
    return value;
}

// Splitting keeps empty parts, and these fail the pattern. "12,,13" is therefore refused rather
// than read as two IDs.
QStringList ParseIDs(const AgencyRequest& request) {
    static const QRegularExpression WellFormed("^[A-Za-z0-9]+$");
    const QStringList ids = GetRequiredParameter(request, "ids").split(',');
    if (ids.size() > PageSize)
        throw HttpError(400, "There are too many IDs.");
    for (const QString& id : ids)
        if (!id.contains(WellFormed))
            throw HttpError(400, QStringLiteral("\"%1\" is no ID.").arg(id));
    return ids;
}

// The default applies only if the parameter is absent. Text that is no number becomes 0 and is
// refused as out of range.
int ParseNumber(const AgencyRequest& request, const char* name, int defaultValue, int maxValue) {
    const int number =
        request.query.hasQueryItem(name) ? FormValue(request.rawQuery, QString(name)).toInt() : defaultValue;
    if (number < 1 || number > maxValue)
        throw HttpError(400, QStringLiteral("The parameter %1 is out of range.").arg(name));
    return number;
}

// Pages count from 1. Page 3 with a size of 30 begins at index 60, and a page beyond the end is
// empty, not an error.
template <typename T>
QList<T> GetPage(const AgencyRequest& request, const QList<T>& all) {
    const qsizetype size = ParseNumber(request, "page_size", 30, PageSize);
    return all.mid((ParseNumber(request, "page", 1, 10'000) - 1) * size, size);
}

/// Returns the ID and those fields that the request names.
QJsonObject SelectRequestedFields(const AgencyRequest& request, const QJsonObject& allFields) {
    QJsonObject selected{{"id", allFields["id"]}};
    for (const QString& field : FormValue(request.rawQuery, u"fields").split(',', Qt::SkipEmptyParts)) {
        if (!allFields.contains(field))
            throw HttpError(400, QStringLiteral("There is no field \"%1\" here.").arg(field));
        // A null stands for a field that exists but has no value for this work. It is left out,
        // while an unknown name is an error.
        if (!allFields[field].isNull())
            selected[field] = allFields[field];
    }
    return selected;
}

QString GetOtherKind(const QString& kind) {
    return kind == ImageKind ? VideoKind : ImageKind;
}

// Each word must occur somewhere in the title, caption or keywords, in any order and also inside a
// longer word: "cat" matches "education". An empty phrase splits into one empty word, which every
// text contains, so it matches all works.
bool Mentions(const PublishedWork& work, const QString& phrase) {
    QString text = work.title + ' ' + work.caption;
    for (const auto& keyword : work.keywords)
        text += ' ' + keyword.text;
    return std::ranges::all_of(phrase.split(' '), [&](auto& word) { return text.contains(word, Qt::CaseInsensitive); });
}

} // namespace

AgencyAnswer SimulatedImageAPI::Answer(const AgencyRequest& request) {
    const Call call{request, GetBrand(request)};
    const QString path = request.path.section('/', 1);
    const QString rest = path.section('/', 1);
    // Uploads are handled before the two checks below, because they aren't GET requests and need
    // no language.
    if (request.method == "PUT" && path.startsWith(UploadsPath)) {
        StoreUpload(request);
        return {};
    }
    if (request.method != "GET")
        throw HttpError(405, "This is only to be read.");
    if (request.headers.Get(ServiceProtocol::LanguageHeader).isEmpty())
        throw HttpError(400, "The language is missing.");
    if (path == ImageKind || path == VideoKind)
        return MakeJsonAnswer(FindByIDs(call, path));
    if (path == SearchByImagePath)
        return MakeJsonAnswer(SearchByImage(call));
    if (path.startsWith(SearchPath)
        && QStringList{ImageKind, VideoKind, CreativeVideoKind, EditorialVideoKind}.contains(rest))
        return MakeJsonAnswer(Search(call, rest));
    if (path.startsWith(ArtistsPath) && (rest == ImageKind || rest == VideoKind))
        return MakeJsonAnswer(FindByArtist(call, rest));
    // Only the first segment is compared, so this covers the address with and without a board ID.
    // Without one, `rest` is empty, and all boards are listed.
    if (path.section('/', 0, 0) == BoardsPath)
        return MakeJsonAnswer(GetBoardOrAllBoards(call, rest));
    throw HttpError(404, "There is no such address.");
}

QJsonObject SimulatedImageAPI::MakeHit(const Call& call, const PublishedWork& work) {
    QJsonObject hit = ImageAnswers::MakeHit(server_.GetService<SimulatedLibrary>().service, work, call.brand);
    // This must precede the selection of fields, which may drop the date. Only the suffix changes
    // and the clock time stays: 10:00 with +02:00 is 08:00 in UTC.
    if (options.sendsDatesWithOffset && !hit["date_created"].isNull())
        hit["date_created"] = hit["date_created"].toString().replace('Z', "+02:00");
    return SelectRequestedFields(call.request, hit);
}

// keys() returns a list of its own, so members can be removed during the loop. Only empty arrays
// are equal to the value compared here; counts and filled lists stay.
QJsonObject SimulatedImageAPI::OmitEmptyListsIfEnabled(QJsonObject answer) const {
    for (const QString& name : answer.keys())
        if (options.omitsEmptyLists && answer.value(name) == QJsonValue(QJsonValue::Array))
            answer.remove(name);
    return answer;
}

// Each requested ID ends up in exactly one of the two lists. A work of the other kind counts as
// not found, just like one that the brand doesn't sell.
QJsonObject SimulatedImageAPI::FindByIDs(const Call& call, const QString& kind) {
    const auto library = server_.GetService<SimulatedLibrary>();
    QJsonArray found, missing;
    for (const QString& id : ParseIDs(call.request))
        if (const auto work = library->Find(call.brand, id); work && work->isVideo == (kind == VideoKind))
            found << MakeHit(call, *work);
        else
            missing << id;
    QJsonObject answer{{kind, found}, {kind + "_not_found", missing}};
    // These lists are added before the last step, so they disappear again if omitsEmptyLists is
    // also set.
    if (options.addsEmptyListOfOtherKind)
        answer[GetOtherKind(kind)] = answer[GetOtherKind(kind) + "_not_found"] = QJsonArray();
    return OmitEmptyListsIfEnabled(answer);
}

QJsonObject SimulatedImageAPI::FindByArtist(const Call& call, const QString& kind) {
    // Pages up to LastPublicPage need only the API key. For later ones, the owner of the token is
    // requested as well, although the name isn't used. A missing page number becomes 0 here and
    // counts as public.
    if (FormValue(call.request.rawQuery, u"page").toInt() > LastPublicPage)
        server_.GetService<SimulatedTokenService>()->GetTokenOwner(call.request, call.brand);
    const QString artist = GetRequiredParameter(call.request, "artist_name");
    return MakeResultPage(
        call, kind,
        server_.GetService<SimulatedLibrary>()->GetIDsOfSearchableWorks(call.brand, kind == VideoKind, artist));
}

QJsonObject SimulatedImageAPI::Search(const Call& call, const QString& segment) {
    const auto library = server_.GetService<SimulatedLibrary>();
    const bool videos = segment != ImageKind;
    const QString phrase = FormValue(call.request.rawQuery, u"phrase");
    // If the request names IDs, they replace the list from the library, and the parameter
    // "artists" has no effect.
    QStringList ids =
        call.request.query.hasQueryItem("ids")
            ? ParseIDs(call.request)
            : library->GetIDsOfSearchableWorks(call.brand, videos, FormValue(call.request.rawQuery, u"artists"));
    // IDs from the request may belong to unknown works, to the other kind or to works outside the
    // search index, so all this is checked here again. The segment for creative videos drops
    // editorial ones and vice versa. The plain segments equal neither constant and keep both.
    ids.removeIf([&](const QString& id) {
        const auto work = library->Find(call.brand, id);
        return !work || !work->inSearchIndex || work->isVideo != videos || !Mentions(*work, phrase)
               || segment == (work->isEditorial ? CreativeVideoKind : EditorialVideoKind);
    });
    return MakeResultPage(call, videos ? VideoKind : ImageKind, ids);
}

void SimulatedImageAPI::StoreUpload(const AgencyRequest& request) {
    const QImage picture = QImage::fromData(request.body, "JPG");
    if (request.headers.Get("Content-Type") != "image/jpeg" || picture.isNull())
        throw HttpError(415, "This is no JPEG.");
    // Only the histogram is kept, not the picture. The key is the full address, since
    // SearchByImage looks it up by the unchanged "image_url". Another upload to the same address
    // replaces the first.
    uploadedHistograms_.insert(server_.Address(request.path), ColorHistogram(picture));
}

QJsonObject SimulatedImageAPI::SearchByImage(const Call& call) {
    const auto upload = uploadedHistograms_.constFind(GetRequiredParameter(call.request, "image_url"));
    if (upload == uploadedHistograms_.cend())
        throw HttpError(400, "No picture was uploaded to that address.");
    const auto library = server_.GetService<SimulatedLibrary>();
    // The map sorts the highest similarity first, and as a multimap it keeps works with equal
    // values.
    std::multimap<double, QString, std::greater<>> ranked;
    for (const QString& id : library->GetIDsOfSearchableWorks(call.brand, false)) {
        // A work's histogram is computed once, from a small picture without a watermark, and then
        // reused. A later change of the picture has no effect on it.
        if (!histograms_.contains(id))
            histograms_.emplace(id, QImage::fromData(library->Picture(*library->Find(call.brand, id), 64, false)));
        ranked.emplace(upload->GetSimilarity(histograms_.at(id)), id);
    }
    // Leave out works that are much less similar than the best one. Their keywords would make the program's suggestions
    // worse.
    QStringList similarIDs;
    // With a best value of 0.9, the limit is 0.63. With 0.25, the fixed minimum of 0.2 applies
    // instead of 0.175, and if the best is 0.1, nothing is left. Without any works, the loop
    // doesn't run and begin() isn't read.
    for (const auto& [similarity, id] : ranked)
        if (similarity >= std::max(0.2, 0.7 * ranked.begin()->first))
            similarIDs << id;
    return MakeResultPage(call, ImageKind, similarIDs);
}

// Only boards of the token's owner on this brand's site are considered, so another user's board
// gives the same 404 as an unknown one.
QJsonObject SimulatedImageAPI::GetBoardOrAllBoards(const Call& call, const QString& boardID) {
    const auto library = server_.GetService<SimulatedLibrary>();
    const QString user = server_.GetService<SimulatedTokenService>()->GetTokenOwner(call.request, call.brand).user;
    QList<const LibraryBoard*> boards;
    for (const LibraryBoard& board : library->boards)
        if (board.brand == call.brand && board.user == user) {
            // A single board is returned directly, without paging or the selection of fields.
            if (board.id == boardID)
                return ImageAnswers::MakeBoard(library.service, board, true, options.countsWithdrawnWorks);
            boards << &board;
        }
    if (!boardID.isEmpty())
        throw HttpError(404, "There is no such board.");
    // The sort is stable, so boards with equal names or times keep their order in the library.
    if (options.sortsBoardsByName)
        std::ranges::stable_sort(boards, {}, &LibraryBoard::name);
    else
        std::ranges::stable_sort(boards, std::greater(), &LibraryBoard::updated);
    QJsonArray listed;
    for (const LibraryBoard* board : GetPage(call.request, boards))
        listed << SelectRequestedFields(call.request, ImageAnswers::MakeBoard(library.service, *board, false));
    // The count covers all of the user's boards, not just this page.
    return {{"board_count", boards.size()}, {"boards", listed}};
}

// Each ID must belong to a work that the call's brand sells, because the result of Find is used
// without a check. The count is that of the whole list: for 70 IDs, page 3 with a size of 30 has
// 10 hits and a "result_count" of 70.
QJsonObject SimulatedImageAPI::MakeResultPage(const Call& call, const QString& kind, const QStringList& masterIDs) {
    const auto library = server_.GetService<SimulatedLibrary>();
    QJsonArray hits;
    for (const QString& id : GetPage(call.request, masterIDs))
        hits << MakeHit(call, *library->Find(call.brand, id));
    QJsonObject answer{{"result_count", masterIDs.size()}, {kind, hits}};
    if (options.addsEmptyListOfOtherKind)
        answer[GetOtherKind(kind)] = QJsonArray();
    return OmitEmptyListsIfEnabled(answer);
}

} // namespace Velmora

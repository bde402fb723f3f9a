#include "services/QRNCmd.h"

#include "catalogue/Refs.h"
#include "runtime/AppEvent.h"
#include "services/Addresses.h"
#include "services/QRN.h"
#include "services/ServiceProtocol.h"

namespace Velmora {

using namespace ServiceProtocol::Images;

namespace {

const QString ImageOnlyFields = ",alternative_ids,graphical_style";
const QString DetailedFields = "id,title,caption,artist,asset_family,collection_id,collection_name,collection_code,"
                               "license_model,date_created,date_submitted,allowed_use,keywords,display_sizes,"
                               "referral_destinations";
const QString BoardFields = "id,name,description,asset_count,board_relationship,date_created,date_last_updated";

QString GetMediaKind(bool videos) {
    return videos ? VideoKind : ImageKind;
}

QString BuildAssetsPath(bool videos, const QStringList& ids, const QString& fields) {
    return GetMediaKind(videos) + "?ids=" + EncodeQueryList(ids) + "&fields=" + fields;
}

QString BuildPageQuery(int page, int size) {
    return QStringLiteral("page=%1&page_size=%2").arg(page).arg(size);
}

Task<QByteArray> Get(QRNKey key, const QString& path, const Language& language, std::stop_token stop,
                     QRNAuthenticate mode = QRNAuthenticate::ApiKeyOnly) {
    return Singleton<QRN>::Instance().ClientSendAsync(key, {.address = path}, language, mode, std::move(stop));
}

struct ResultCount {
    std::optional<qint32> result_count;

    template <class V>
    void Fields(V& v) {
        v("result_count", result_count);
    }
};

Task<QRN_Assets> ReadAssets(Task<QByteArray> answer) {
    co_return co_await QRNCmd::ParseAssetsFromAnswerAsync(co_await std::move(answer));
}

Task<QByteArray> MakeFailedTask(QString reason) {
    throw Exception(reason);
    co_return {};
}

} // namespace

const QString QRNCmd::FieldsRecentVideos =
    "id,caption,asset_family,collection_code,country,date_created,date_submitted,allowed_use,keywords";
const QString QRNCmd::FieldsRecentImages = FieldsRecentVideos + ImageOnlyFields;
const QString QRNCmd::FieldsPortfolioVideos =
    FieldsRecentVideos + ",title,artist,copyright,city,state_province,color_type,object_name,quality_rank";
const QString QRNCmd::FieldsPortfolioImages = FieldsPortfolioVideos + ImageOnlyFields;
const QString QRNCmd::FieldsPresence = "id,artist,collection_code";
const QString QRNCmd::FieldsArtist = "id,collection_code,display_sizes";
const QString QRNCmd::FieldsKeywords = "id,keywords";
const QString QRNCmd::FieldsThumbs = "id,display_sizes";
const QString QRNCmd::FieldsDetailedImages = DetailedFields + ImageOnlyFields + ",max_dimensions";
const QString QRNCmd::FieldsDetailedVideos = DetailedFields + ",download_sizes";

Task<QByteArray> QRNCmd::GetSearchPhraseAsync(QRNKey key, const QString& phrase, const Language& language,
                                              const QString& fields, std::stop_token stop) {
    const QString path = SearchPath + GetMediaKind(false) + "?phrase=" + EncodeQueryValue(phrase) + "&fields=" + fields;
    return ReportFailureAs(AppEvent::SearchImagesFailed, Get(key, path, language, std::move(stop)));
}

Task<QByteArray> QRNCmd::GetSearchIDsAsync(QRNKey key, const QString& kind, const QStringList& ids,
                                           std::stop_token stop) {
    const QString path =
        SearchPath + kind + "?ids=" + EncodeQueryList(ids) + "&fields=id&page_size=" + QString::number(PageSize);
    return ReportFailureAs(AppEvent::SearchImagesFailed,
                           Get(key, path, Refs::Languages().DefaultLanguage(), std::move(stop)));
}

Task<QRN_Assets> QRNCmd::GetDetailedSearchAsync(QRNKey key, const QString& kind, const QString& phrase,
                                                const QString& artist, const QString& sortOrder, int page, int pageSize,
                                                std::stop_token stop) {
    const QString& fields = kind.startsWith(ImageKind) ? FieldsDetailedImages : FieldsDetailedVideos;
    QString path = SearchPath + kind + "?fields=" + fields + '&' + BuildPageQuery(page, pageSize)
                   + "&sort_order=" + EncodeQueryValue(sortOrder);
    if (!phrase.isEmpty())
        path += "&phrase=" + EncodeQueryValue(phrase);
    if (!artist.isEmpty())
        path += "&artists=" + EncodeQueryValue(artist);
    return ReportFailureAs(AppEvent::DetailedSearchFailed,
                           ReadAssets(Get(key, path, Refs::Languages().DefaultLanguage(), std::move(stop))));
}

Task<QByteArray> QRNCmd::GetArtistsAsync(QRNKey key, const QString& artist, bool videos, const QString& fields,
                                         int page, const Language& language, std::stop_token stop) {
    const QString path = ArtistsPath + GetMediaKind(videos) + "?fields=" + fields
                         + "&artist_name=" + EncodeQueryValue(artist) + '&' + BuildPageQuery(page, PageSize);
    const auto mode = page > LastPublicPage ? QRNAuthenticate::UserOrFallback : QRNAuthenticate::ApiKeyOnly;
    return ReportFailureAs(AppEvent::GetArtistsFailed, artist.isEmpty()
                                                           ? MakeFailedTask("The artist has no name.")
                                                           : Get(key, path, language, std::move(stop), mode));
}

Task<QByteArray> QRNCmd::GetKeywordsAsync(QRNKey key, bool videos, const QStringList& ids, const Language& language,
                                          std::stop_token stop) {
    const QString path = BuildAssetsPath(videos, ids, videos ? FieldsKeywords : FieldsKeywords + ImageOnlyFields);
    return ReportFailureAs(AppEvent::GetImageKeywordsFailed, Get(key, path, language, std::move(stop)));
}

Task<QByteArray> QRNCmd::GetAssetsAsync(QRNKey key, bool videos, const QStringList& ids, const QString& fields,
                                        const Language& language, std::stop_token stop) {
    return ReportFailureAs(AppEvent::GetImagesFailed,
                           Get(key, BuildAssetsPath(videos, ids, fields), language, std::move(stop)));
}

Task<QRN_Assets> QRNCmd::GetAssetsByIDAsync(QRNKey key, bool videos, const QStringList& ids, const QString& fields,
                                            const Language& language, std::stop_token stop) {
    return ReportFailureAs(AppEvent::GetImagesByIDFailed,
                           ReadAssets(Get(key, BuildAssetsPath(videos, ids, fields), language, std::move(stop))));
}

Task<QByteArray> QRNCmd::GetBoardsAsync(QRNKey key, int page, const Language& language, std::stop_token stop,
                                        QRNAuthenticate mode) {
    const QString path = QString(BoardsPath) + '?' + BuildPageQuery(page, PageSize) + "&fields=" + BoardFields;
    return ReportFailureAs(AppEvent::GetBoardsFailed, Get(key, path, language, std::move(stop), mode));
}

Task<QByteArray> QRNCmd::GetBoardAsync(QRNKey key, const QString& boardID, const Language& language,
                                       std::stop_token stop, QRNAuthenticate mode) {
    const QString path = QString(BoardsPath) + '/' + EncodePathSegment(boardID);
    return ReportFailureAs(AppEvent::GetBoardFailed, Get(key, path, language, std::move(stop), mode));
}

Task<QByteArray> QRNCmd::GetSearchByImageAsync(QRNKey key, const QString& image, const Language& language,
                                               std::stop_token stop) {
    const QString path =
        QString(SearchByImagePath) + "?image_url=" + EncodeQueryValue(image) + "&fields=" + FieldsKeywords;
    return ReportFailureAs(AppEvent::SearchByImageFailed, Get(key, path, language, std::move(stop)));
}

Task<QRN_Assets> QRNCmd::ParseAssetsFromAnswerAsync(QByteArray text) {
    QRN_Assets answer = co_await DeserializeAsync<QRN_Assets>(text);
    // If nothing was found, the API may leave out the empty lists, and only say that there are 0 results.
    if (!answer.images && !answer.videos && (co_await DeserializeAsync<ResultCount>(text)).result_count == 0) {
        answer.images.emplace();
        answer.videos.emplace();
    }
    if (!answer.images && !answer.videos && !answer.images_not_found && !answer.videos_not_found)
        throw APIParseException(nullptr);
    co_return answer;
}

} // namespace Velmora

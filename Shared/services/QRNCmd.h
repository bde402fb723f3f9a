#pragma once

#include "base/Task.h"
#include "catalogue/Language.h"
#include "services/QRNKey.h"
#include "services/QRN_Assets.h"

namespace Velmora {

/// The requests to the agency's image API. Each function reports a failure to our backend, and throws it as one of the
/// exceptions in APIExceptions.h.
///
/// Functions that return a QByteArray don't parse the answer. If it contains assets, parse it with
/// ParseAssetsFromAnswerAsync, otherwise as QRN_Boards or QRN_Board.
class QRNCmd {
public:
    // Lists of the fields that a request asks for

    static const QString FieldsRecentVideos, FieldsRecentImages, FieldsPortfolioVideos, FieldsPortfolioImages,
        FieldsPresence, FieldsArtist, FieldsKeywords, FieldsThumbs, FieldsDetailedImages, FieldsDetailedVideos;

    /// So far, only tests use this.
    static Task<QByteArray> GetSearchPhraseAsync(QRNKey key, const QString& phrase, const Language& language,
                                                 const QString& fields, std::stop_token stop);

    /// Searches for assets by their IDs. The answer lacks assets that are missing in the API's search index. `kind` is
    /// one of the kinds in ServiceProtocol::Images.
    static Task<QByteArray> GetSearchIDsAsync(QRNKey key, const QString& kind, const QStringList& ids,
                                              std::stop_token stop);

    /// Searches for a phrase, an artist or both. Ignores an empty text. So far, only tests use this.
    static Task<QRN_Assets> GetDetailedSearchAsync(QRNKey key, const QString& kind, const QString& phrase,
                                                   const QString& artist, const QString& sortOrder, int page,
                                                   int pageSize, std::stop_token stop);

    /// Returns one page of the assets that the artist has published. The first page is number 1.
    static Task<QByteArray> GetArtistsAsync(QRNKey key, const QString& artist, bool videos, const QString& fields,
                                            int page, const Language& language, std::stop_token stop);

    /// So far, only tests use this.
    static Task<QByteArray> GetKeywordsAsync(QRNKey key, bool videos, const QStringList& ids, const Language& language,
                                             std::stop_token stop);

    /// These two functions return assets by their master IDs, which are the agency's IDs. A request may contain up to
    /// 100 IDs.
    static Task<QByteArray> GetAssetsAsync(QRNKey key, bool videos, const QStringList& ids, const QString& fields,
                                           const Language& language, std::stop_token stop);
    static Task<QRN_Assets> GetAssetsByIDAsync(QRNKey key, bool videos, const QStringList& ids, const QString& fields,
                                               const Language& language, std::stop_token stop);

    static Task<QByteArray> GetBoardsAsync(QRNKey key, int page, const Language& language, std::stop_token stop,
                                           QRNAuthenticate mode);
    static Task<QByteArray> GetBoardAsync(QRNKey key, const QString& boardID, const Language& language,
                                          std::stop_token stop, QRNAuthenticate mode);

    /// Searches for images that look like the one at the address `image`, and returns their keywords. QRN::UploadThumb
    /// uploads an image and returns its address.
    static Task<QByteArray> GetSearchByImageAsync(QRNKey key, const QString& image, const Language& language,
                                                  std::stop_token stop);

    /// Parses an answer on the thread pool. Throws if the text isn't an answer with assets, so that an error doesn't
    /// look like an empty result. An answer without any list is only valid if it says that there are 0 results.
    static Task<QRN_Assets> ParseAssetsFromAnswerAsync(QByteArray text);
};

} // namespace Velmora

#pragma once

#include "base/Task.h"
#include "catalogue/Language.h"
#include "services/QRNKey.h"
#include "services/QRN_Assets.h"

namespace Velmora {

/// The operations of the agency's public image API. Each reports its failure and throws it as QRN does. Most give the
/// answer's text: read that with `co_await QRNCmd::ReadAssetsAsync(text)`, or as QRN_Boards or QRN_Board.
class QRNCmd {
public:
    // What each use needs to be told of an asset

    static const QString FieldsRecentVideos, FieldsRecentImages, FieldsPortfolioVideos, FieldsPortfolioImages,
        FieldsPresence, FieldsArtist, FieldsKeywords, FieldsThumbs, FieldsDetailedImages, FieldsDetailedVideos;

    static Task<QByteArray> GetSearchPhraseAsync(QRNKey key, const QString& phrase, const Language& language,
                                                 const QString& fields, std::stop_token stop);

    /// Which of these assets the search finds. The kind is one of ServiceProtocol::Images.
    static Task<QByteArray> GetSearchIDsAsync(QRNKey key, const QString& kind, const QStringList& ids,
                                              std::stop_token stop);

    /// An empty phrase or artist narrows nothing.
    static Task<QRN_Assets> GetDetailedSearchAsync(QRNKey key, const QString& kind, const QString& phrase,
                                                   const QString& artist, const QString& sortOrder, int page,
                                                   int pageSize, std::stop_token stop);

    /// A page of what the artist has published. The first is page 1.
    static Task<QByteArray> GetArtistsAsync(QRNKey key, const QString& artist, bool videos, const QString& fields,
                                            int page, const Language& language, std::stop_token stop);

    static Task<QByteArray> GetKeywordsAsync(QRNKey key, bool videos, const QStringList& ids, const Language& language,
                                             std::stop_token stop);

    /// Up to 100 assets by their master IDs.
    static Task<QByteArray> GetAssetsAsync(QRNKey key, bool videos, const QStringList& ids, const QString& fields,
                                           const Language& language, std::stop_token stop);
    static Task<QRN_Assets> GetAssetsByIDAsync(QRNKey key, bool videos, const QStringList& ids, const QString& fields,
                                               const Language& language, std::stop_token stop);

    static Task<QByteArray> GetBoardsAsync(QRNKey key, int page, const Language& language, std::stop_token stop,
                                           QRNAuthenticate mode);
    static Task<QByteArray> GetBoardAsync(QRNKey key, const QString& boardID, const Language& language,
                                          std::stop_token stop, QRNAuthenticate mode);

    /// Images like the one that QRN::UploadThumb put at that address, with their keywords.
    static Task<QByteArray> GetSearchByImageAsync(QRNKey key, const QString& image, const Language& language,
                                                  std::stop_token stop);

    /// Off the main thread. Throws when the text is no such answer, also when it lists nothing, found or not: that must
    /// never pass for "there is none".
    static Task<QRN_Assets> ReadAssetsAsync(QByteArray text);
};

} // namespace Velmora

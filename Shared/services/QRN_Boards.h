#pragma once

#include "agency/Board.h"

#include <QMap>

namespace Velmora {

struct QRN_DisplaySize {
    QString name, uri;

    template <class V>
    void Fields(V& v) {
        v("name", name)("uri", uri);
    }
};

struct QRN_BoardAsset {
    /// The agency's ID of the asset, which the catalogue calls MasterID.
    QString id;
    QString asset_type;
    std::optional<DateTime> date_added;
    std::vector<QRN_DisplaySize> display_sizes;

    QString CompUrl() const;

    template <class V>
    void Fields(V& v) {
        v("id", id)("asset_type", asset_type)("date_added", date_added)("display_sizes", display_sizes);
    }
};

/// A board as the image API sends it. Only a request for a single board returns its assets; the list of boards doesn't
/// contain them.
struct QRN_Board {
    QString id, name;
    qint32 asset_count = 0;
    QString description;
    QRN_BoardAsset hero_asset;
    std::optional<std::vector<QRN_BoardAsset>> assets;
    QMap<QString, bool> permissions;
    QString board_relationship;
    std::optional<DateTime> date_created, date_last_updated;

    BoardType Type() const;
    QString GetThumbURL() const;

    template <class V>
    void Fields(V& v) {
        v("id", id)("name", name)("asset_count", asset_count)("description", description)("hero_asset", hero_asset);
        v("assets", assets)("permissions", permissions)("board_relationship", board_relationship);
        v("date_created", date_created)("date_last_updated", date_last_updated);
    }
};

/// One page of the list of the user's boards.
struct QRN_Boards {
    std::optional<std::vector<QRN_Board>> boards;
    /// The number of boards on all pages together.
    qint32 board_count = 0;

    /// Always empty, because the service reports errors only by the HTTP status.
    static QString ErrorStr() { return {}; }

    template <class V>
    void Fields(V& v) {
        v("boards", boards)("board_count", board_count);
    }
};

/// Copies a received board to a board of the catalogue. If the message comes from the list of boards (`fromList`), it
/// has no assets, so the board keeps its old ones. Otherwise, the board keeps its old type.
void ReadFromAPI(BoardFields& board, const QRN_Board& message, bool fromList);

} // namespace Velmora

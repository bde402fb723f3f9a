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
    /// The master ID.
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

/// A board as the image API tells it: in the list without its assets, by itself with them.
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

/// A page of the user's boards.
struct QRN_Boards {
    std::optional<std::vector<QRN_Board>> boards;
    /// On all pages.
    qint32 board_count = 0;

    /// This service refuses by its status, never within such an answer.
    static QString ErrorStr() { return {}; }

    template <class V>
    void Fields(V& v) {
        v("boards", boards)("board_count", board_count);
    }
};

/// Takes over what the agency says: from the list the board's type too, else its assets.
void ReadFromAPI(BoardFields& board, const QRN_Board& message, bool fromList);

} // namespace Velmora

#include "services/QRN_Boards.h"

#include "services/ServiceProtocol.h"

namespace Velmora {

namespace {

QString FindRenditionUrl(const QRN_BoardAsset& asset, const QString& sizeName) {
    const auto found = std::ranges::find(asset.display_sizes, sizeName, &QRN_DisplaySize::name);
    return found == asset.display_sizes.end() ? QString() : found->uri;
}

} // namespace

QString QRN_BoardAsset::CompUrl() const {
    return FindRenditionUrl(*this, ServiceProtocol::Images::CompSize);
}

BoardType QRN_Board::Type() const {
    return board_relationship == ServiceProtocol::Images::InvitedBoard ? BoardType::Shared : BoardType::Own;
}

QString QRN_Board::GetThumbURL() const {
    return FindRenditionUrl(hero_asset, ServiceProtocol::Images::ThumbSize);
}

void ReadFromAPI(BoardFields& board, const QRN_Board& message, bool fromList) {
    board.APIID = message.id;
    board.Name = message.name;
    board.Description = message.description;
    board.AssetCount = message.asset_count;
    board.APIDateCreated = message.date_created;
    board.APIDateLastUpdated = message.date_last_updated;
    if (fromList) {
        board.Type = message.Type();
    } else if (message.assets) {
        board.AssetMasterIDs.clear();
        for (const auto& asset : *message.assets)
            board.AssetMasterIDs << asset.id;
    }
}

} // namespace Velmora

/*
 * Describes library records as JSON and leaves it to the caller to match a work or a board to the
 * brand beforehand. MakeHit joins the stored texts with fixed values and a list of renditions.
 * MakeBoard builds on the master IDs of the board, so it can also describe works that the library
 * no longer finds. Both give addresses of pictures, not the pictures, and keep nothing between
 * calls.
 */
#include "StandIn/services/ImageAnswers.h"

#include "StandIn/ServiceTools.h"
#include "services/ServiceProtocol.h"

#include <QJsonArray>

namespace Velmora::ImageAnswers {

namespace {

using namespace ServiceProtocol::Images;

struct Rendition {
    const char* name;
    int size;
    bool watermarked;
};

// A name can occur twice, with and without watermark, so a reader has to look at is_watermarked as
// well. The video table has no ThumbSize.
constexpr Rendition ImageRenditions[] = {{CompSize, 612, true},  {CompSize, 612, false}, {Size507, 507, true},
                                         {Size1024, 1024, true}, {Size2048, 2048, true}, {ThumbSize, 170, false}};
constexpr Rendition VideoRenditions[] = {{VideoSize, 640, true}, {VideoSize, 640, false}, {CompSize, 640, true}};

QJsonArray MakeRenditions(const SimulatedLibrary& library, const PublishedWork& work) {
    QJsonArray all;
    // The two tables differ in length and so in type. The explicit span gives both branches of the
    // choice one common type.
    for (const auto& [name, size, watermarked] :
         work.isVideo ? std::span<const Rendition>(VideoRenditions) : ImageRenditions)
        all << QJsonObject{{"name", name},
                           {"is_watermarked", watermarked},
                           {"uri", library.PictureAddress(work.masterID, size, watermarked)}};
    return all;
}

/// Returns the code and the name of the collection to which the work belongs.
std::pair<const char*, const char*> GetCollection(const PublishedWork& work, AgencySite brand) {
    // This comes first, so for works handed in at Quarrin neither the brand nor isTallisk matters.
    if (work.site == AgencySite::Quarrin)
        return {"ATL", "Atlas"};
    // The code depends on who shows the work: a Tallisk video is "TMO" on Quarrin but has the
    // usual code on Lumbre. The name is the same on both.
    if (work.isTallisk)
        return {brand == AgencySite::Quarrin && work.isVideo ? "TMO" : TalliskCollection, "Tallisk"};
    return {BriselCollection, "Brisel"};
}

QJsonObject MakeBoardAsset(SimulatedLibrary& library, const LibraryBoard& board, const QString& masterID) {
    // The work may be gone from sale. It is still described then, but as an image, since its kind
    // can no longer be looked up. The board keeps no date per work, so date_added below is the day
    // the board was created.
    const auto work = library.Find(board.brand, masterID);
    QJsonArray sizes;
    for (const auto& [name, size] : {std::pair(CompSize, 612), {ThumbSize, 170}})
        sizes << QJsonObject{{"name", name}, {"uri", library.PictureAddress(masterID, size, name == CompSize)}};
    return {{"id", masterID},
            {"asset_type", work && work->isVideo ? "video" : "image"},
            {"date_added", TimeAsJson(board.created)},
            {"display_sizes", sizes}};
}

} // namespace

QJsonObject MakeHit(SimulatedLibrary& library, const PublishedWork& work, AgencySite brand) {
    const QString artist = library.GetArtistName(work, brand);
    const auto [code, collection] = GetCollection(work, brand);
    // The dimensions are fixed by kind and not measured. They appear twice in the hit, as
    // max_dimensions and as a frame_size such as "6000x4000".
    const QSize size = work.isVideo ? QSize(3840, 2160) : QSize(6000, 4000);
    QJsonArray keywords;
    for (const auto& keyword : work.keywords)
        keywords << QJsonObject{{"keyword_id", keyword.id}, {"text", keyword.text}, {"type", "Unknown"}};
    const QString site = brand == AgencySite::Quarrin ? "quarrin" : "lumbre";
    // The collection ID is 400 plus the character code of the first letter: "ATL" gives 400 + 65 =
    // 465, and "TMO" gives 400 + 84 = 484. Codes with the same first letter therefore share an ID.
    // object_name is null and not left out, so that Select knows the field and accepts a request
    // for it.
    QJsonObject hit{
        {"id", work.masterID},
        {"artist", artist},
        {"copyright", artist},
        {"title", work.title},
        {"caption", work.caption},
        {"asset_family", work.isEditorial ? EditorialFamily : CreativeFamily},
        {"collection_id", QString::number(400 + code[0])},
        {"collection_name", collection},
        {"collection_code", code},
        {"country", work.country},
        {"city", work.city},
        {"state_province", work.province},
        {"color_type", Color},
        {"object_name", QJsonValue()},
        {"quality_rank", 3},
        {"license_model", work.isEditorial ? "rightsmanaged" : "royaltyfree"},
        {"date_created", TimeAsJson(work.created)},
        {"date_submitted", TimeAsJson(work.submitted)},
        {"allowed_use",
         QJsonObject{{"how_can_i_use_it", work.isEditorial ? "For editorial use only" : "For all permitted uses"},
                     {"release_info", work.isReleased ? "Model released" : "Not released"}}},
        {"max_dimensions", QJsonObject{{"width", size.width()}, {"height", size.height()}}},
        {"keywords", keywords},
        {"referral_destinations",
         QJsonArray{QJsonObject{{"site_name", site}, {"uri", library.PageAddress(brand, work.masterID)}}}},
        {"display_sizes", MakeRenditions(library, work)},
        {"download_sizes",
         QJsonArray{QJsonObject{{"frame_size", QStringLiteral("%1x%2").arg(size.width()).arg(size.height())}}}},
    };
    // Videos lack these keys altogether, so Select refuses a request that names them for a video.
    // An image without a Lumbre ID has an empty object instead.
    if (!work.isVideo) {
        hit["graphical_style"] = work.isIllustration ? IllustrationStyle : PhotoStyle;
        hit["alternative_ids"] = work.lumbreID.isEmpty() ? QJsonObject() : QJsonObject{{"LumbrePhoto", work.lumbreID}};
    }
    return hit;
}

QJsonObject MakeBoard(SimulatedLibrary& library, const LibraryBoard& board, bool withAssets, bool onlyOnSale) {
    // The hero is the first work in the board's order, whether or not it is still on sale. The
    // test for an empty board must stay, since there is no element 0 then. An invited user may add
    // works but not delete the board.
    QJsonObject answer{
        {"id", board.id},
        {"name", board.name},
        {"description", board.description},
        {"asset_count", board.masterIDs.size()},
        {"hero_asset", board.masterIDs.isEmpty() ? QJsonValue() : MakeBoardAsset(library, board, board.masterIDs[0])},
        {"permissions", QJsonObject{{"can_add_assets", true}, {"can_delete_board", !board.invited}}},
        {"board_relationship", board.invited ? InvitedBoard : "owned"},
        {"date_created", TimeAsJson(board.created)},
        {"date_last_updated", TimeAsJson(board.updated)},
    };
    if (withAssets) {
        QJsonArray assets;
        // With onlyOnSale, a board of three works of which one was withdrawn lists two, while
        // asset_count says 3.
        for (const QString& id : board.masterIDs)
            if (!onlyOnSale || library.Find(board.brand, id))
                assets << MakeBoardAsset(library, board, id);
        answer["assets"] = assets;
    }
    return answer;
}

} // namespace Velmora::ImageAnswers

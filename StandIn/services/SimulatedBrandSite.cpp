/*
 * Serves the web site of one brand, with preview pictures, a page per work and the addresses under
 * "api" and "portfolio" that programs read. Answer splits the path into a folder and a name,
 * handles the folders common to both brands and passes the rest to the method for its brand. The
 * two brands differ in their paths, in how they take the language and in what they return. Works
 * come from the shared SimulatedLibrary, mostly through GetWork, which throws a 404 if the brand
 * doesn't sell them.
 */
#include "StandIn/services/SimulatedBrandSite.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "services/ServiceProtocol.h"

#include <QJsonArray>

namespace Velmora {

AgencyAnswer SimulatedBrandSite::Answer(const AgencyRequest& request) {
    if (request.method != "GET")
        throw HttpError(405, "This is only to be read.");
    const auto library = server_.GetService<SimulatedLibrary>();
    const QString path = request.path.section('/', 1);
    const QString folder = path.section('/', 0, 0);
    const QString name = path.section('/', 1);
    if (folder == "thumbs" || folder == "posters") {
        // A poster may be asked for with or without its ending: "123.jpg" loses four characters
        // and becomes "123". Under "thumbs" the name is taken as it is.
        const PublishedWork work = GetWork(folder == "posters" ? name.chopped(name.endsWith(".jpg") ? 4 : 0) : name);
        if (folder == "posters" && !work.isVideo)
            throw HttpError(404, "This is no video.");
        return {200, library->Picture(work, 612, true), {{"Content-Type", "image/jpeg"}}};
    }
    const QString site = brand_ == AgencySite::Quarrin ? "Quarrin" : "Lumbre";
    if (folder == "assets") {
        const PublishedWork work = GetWork(name);
        return MakePageAnswer(work.title,
                              QStringLiteral("<img src='%1'><p>%2<p>By %3, on %4")
                                  .arg(library->PictureAddress(work.masterID, 612, true), work.caption.toHtmlEscaped(),
                                       library->GetArtistName(work, brand_).toHtmlEscaped(), site));
    }
    if (folder == "api" || folder == "portfolio")
        return brand_ == AgencySite::Quarrin ? AnswerAsQuarrin(request, path) : AnswerAsLumbre(request, path);
    // Other folders get this page too, not a 404.
    return MakePageAnswer(site, "<p>The stand-in for the outside services shows this site on this machine.");
}

AgencyAnswer SimulatedBrandSite::AnswerAsQuarrin(const AgencyRequest& request, const QString& path) {
    using namespace ServiceProtocol::Site;
    const auto library = server_.GetService<SimulatedLibrary>();
    if (GetCookie(request, u"locale").isEmpty())
        throw HttpError(400, "The language is missing.");
    if (path == PhotoPortfolioPath || path == VideoPortfolioPath) {
        const QString artist = FormValue(request.rawQuery, u"artist");
        if (artist.isEmpty() || FormValue(request.rawQuery, u"page").toInt() < 1)
            throw HttpError(400, "The artist or the page is missing.");
        // The page number has been checked but isn't used, since the answer holds just the total.
        // The number is grouped in the attribute as well, so 1234 reads "1,234" and a reader has
        // to remove the comma.
        const qsizetype count = library->GetIDsOfSearchableWorks(brand_, path == VideoPortfolioPath, artist).size();
        return MakePageAnswer(
            artist,
            QStringLiteral("<p data-result-count=\"%1\">%1 results").arg(QLocale(QLocale::English).toString(count)));
    }
    QJsonArray assets;
    if (path == AssetsPath) {
        // IDs that the brand doesn't sell are skipped without an error. The answer can be shorter
        // than the request, so a client must match by ID and not by position.
        for (const QString& id : FormValue(request.rawQuery, u"ids").split(','))
            if (const auto work = library->Find(brand_, id))
                assets << MakeDetails(*work);
        return MakeJsonAnswer(assets);
    }
    for (const LibraryBoard& board : library->boards)
        if (board.brand == brand_ && path == BoardsPath + board.id + BoardAssetsSuffix) {
            // The library isn't asked about these IDs, so works that are no longer on sale are
            // listed too.
            for (const QString& id : board.masterIDs)
                assets << QJsonObject{{"uri", "asset:" + id}};
            return MakeJsonAnswer(QJsonObject{{"Status", "OK"}, {"assets", assets}});
        }
    throw HttpError(404, "There is no such address.");
}

AgencyAnswer SimulatedBrandSite::AnswerAsLumbre(const AgencyRequest& request, const QString& path) {
    using namespace ServiceProtocol::Lumbre;
    if (request.headers.Get(ServiceProtocol::LanguageHeader).isEmpty())
        throw HttpError(400, "The language is missing.");
    // GetWork also accepts a master ID, and the kind is known only once the work is found. The
    // path is therefore rebuilt from the work and compared as a whole, which refuses a wrong kind,
    // and a master ID where the Lumbre ID differs.
    const PublishedWork work = GetWork(path.section('/', -1));
    if (path != ApiPath + QString(work.isVideo ? VideoKind : PhotoKind) + '/' + work.lumbreID)
        throw HttpError(404, "There is no such address.");
    return MakeJsonAnswer(QJsonObject{{"id", work.lumbreID}, {"master_id", work.masterID}, {"title", work.title}});
}

QJsonObject SimulatedBrandSite::MakeDetails(const PublishedWork& work) {
    QJsonObject addresses;
    // Four names, each with and without the suffix, make eight addresses, such as "comp" and
    // "comp_watermarked". The loop must run before film_comp is set, which reuses the plain "comp"
    // address.
    for (const auto& [name, size] : {std::pair("thumb612", 612), {"comp", 507}, {"comp1024", 1024}, {"thumb256", 256}})
        for (const bool watermarked : {false, true})
            addresses[name + QString(watermarked ? "_watermarked" : "")] =
                server_.GetService<SimulatedLibrary>()->PictureAddress(work.masterID, size, watermarked);
    if (work.isVideo)
        addresses["film_comp"] = QJsonObject{{"url", addresses.value("comp")}, {"aspect_ratio", "16:9"}};
    // Both sizes are constants for photos and videos alike. The large one is also given as
    // largest_size, so a bigger one added here must take its place there.
    const QJsonObject small{{"name", "small"}, {"width_px", 724}, {"height_px", 483}, {"dpi", 72}};
    const QJsonObject large{{"name", "large"}, {"width_px", 6000}, {"height_px", 4000}, {"dpi", 300}};
    return {{"id", work.masterID},
            {"asset_type", work.isVideo ? ServiceProtocol::Site::VideoType : "image"},
            {"media_type", work.isVideo ? "film" : "photography"},
            {"delivery_urls", addresses},
            {"sizes", QJsonArray{small, large}},
            {"largest_size", large}};
}

PublishedWork SimulatedBrandSite::GetWork(const QString& id) {
    const auto library = server_.GetService<SimulatedLibrary>();
    // Master IDs come first for both brands. Lumbre's own IDs have no index, so the loops below go
    // through its searchable photos and then its videos. A work outside the search is thus found
    // by its master ID alone. The inner Find is used unchecked and relies on the listed IDs being
    // on sale. The result is a copy, which stays valid if the work is withdrawn later.
    if (const auto work = library->Find(brand_, id))
        return *work;
    if (brand_ == AgencySite::Lumbre)
        for (const bool videos : {false, true})
            for (const QString& masterID : library->GetIDsOfSearchableWorks(brand_, videos))
                if (const auto work = library->Find(brand_, masterID); work->lumbreID == id)
                    return *work;
    throw HttpError(404, "There is no such work on sale.");
}

} // namespace Velmora

/*
 * Offers works from two sources as one stock: those passed to Publish, and those published in the
 * SimulatedPortal, which are converted to a PublishedWork at each lookup. Find and
 * GetIDsOfSearchableWorks both read the two sources and filter them by what a brand sells. Answer
 * sends the pictures at the addresses that PictureAddress makes, so these two must agree on the
 * form of the path. The library keeps no copy of the portal's works, and their changes there show
 * at once.
 */
#include "StandIn/services/SimulatedLibrary.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/portal/PortalJson.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/portal/Thumbnails.h"
#include "portal/PortalProtocol.h"

#include <QBuffer>
#include <QJsonArray>

namespace Velmora {

namespace {

bool IsVideo(const PortalBatch& batch) {
    return batch.Type().contains("video");
}

// The artist isn't set, so GetArtistName takes the name from the account. The contribution's ID
// tells Picture to get the image from the portal.
PublishedWork FromPortal(const PortalBatch& batch, const PortalContribution& contribution) {
    const auto text = [&](const char* name) { return contribution.fields[name].toString(); };
    PublishedWork work{.masterID = contribution.masterID,
                       .lumbreID = contribution.lumbreID,
                       .site = batch.site,
                       .isVideo = IsVideo(batch),
                       .isIllustration = batch.Type().contains("illustration"),
                       .isEditorial = batch.Type().contains("editorial"),
                       .isReleased = !contribution.releaseIDs.isEmpty(),
                       .isTallisk =
                           PortalJson::GetStockCollectionName(contribution) == PortalProtocol::Collection::Tallisk,
                       .title = text("headline"),
                       .caption = text("caption"),
                       .country = text("country_of_shoot"),
                       .city = text("city"),
                       .province = text("province_state"),
                       .submitted = contribution.submittedAt,
                       .contributionID = contribution.id};
    // The loops don't stop at the first match, so the last field with a valid date wins:
    // "camera_shot_date" overrides "created_date", which overrides "recorded_date". If none is
    // valid, `created` keeps its default.
    for (const char* name : {"recorded_date", "created_date", "camera_shot_date"})
        for (const char* form : {"M/d/yyyy", "yyyy-M-d"})
            if (const QDate day = QDate::fromString(text(name), form); day.isValid())
                work.created = day.startOfDay(Qt::UTC);
    // Keywords without an ID are left out.
    for (const QJsonValue keyword : contribution.fields["keywords"].toArray())
        if (const QString id = keyword["term_id"].toString(); !id.isEmpty())
            work.keywords.push_back({id, keyword["term"].toString()});
    return work;
}

/// Draws a pale band in the lower right part of the picture.
void Watermark(QImage& image) {
    // In this format, setPixel takes a colour, as the formula below needs, and not an index into a
    // palette.
    image.convertTo(QImage::Format_RGB32);
    // In a picture of 100 by 100 pixels, the band covers rows 62 to 71 and columns 55 to 99. Each
    // colour channel is halved and raised by 128, so 0 becomes 128, 64 becomes 160 and 255 stays
    // 255. The mask removes the bit that the shift moves in from the neighbouring channel.
    for (int y = image.height() * 62 / 100; y < image.height() * 72 / 100; ++y)
        for (int x = image.width() * 55 / 100; x < image.width(); ++x)
            image.setPixel(x, y, 0xFF808080 + (image.pixel(x, y) >> 1 & 0x7F7F7F));
}

} // namespace

// The path consists of "library", the master ID, the size and the file name. Missing parts read as
// empty, so a missing size becomes 0 and leads to the 404. Each file name except "clean.jpg" gives
// a watermarked picture.
AgencyAnswer SimulatedLibrary::Answer(const AgencyRequest& request) {
    const QStringList path = request.path.split('/');
    const int size = path.value(2).toInt();
    for (const AgencySite brand : {AgencySite::Quarrin, AgencySite::Lumbre})
        if (const auto work = Find(brand, path.value(1)); work && size > 0 && size <= 2048)
            return {200, Picture(*work, size, path.value(3) != "clean.jpg"), {{"Content-Type", "image/jpeg"}}};
    throw HttpError(404, "There is no such picture.");
}

QString SimulatedLibrary::Publish(PublishedWork work) {
    ++lastNumber_;
    if (work.masterID.isEmpty())
        work.masterID = QString::number(480'000'000 + lastNumber_);
    // Begin with a high number. Lumbre gave the lower ones to its assets until 2017, and the program derives the day of
    // an upload from them.
    if (work.lumbreID.isEmpty() && work.site == AgencySite::Lumbre)
        work.lumbreID = QString::number(210'000'000 + lastNumber_);
    // Publishing a work under an existing master ID replaces the earlier one.
    return works_.insert_or_assign(work.masterID, work).first->first;
}

// The first board without an ID gets "b84001" if the list is empty. The creation time must be set
// before the update time, which falls back to it.
LibraryBoard& SimulatedLibrary::Add(LibraryBoard board) {
    if (board.id.isEmpty())
        board.id = QStringLiteral("b%1").arg(84'001 + boards.size());
    if (!board.created.isValid())
        board.created = GetCurrentUtcTime();
    if (!board.updated.isValid())
        board.updated = board.created;
    return boards.emplace_back(std::move(board));
}

// A work from Publish hides a contribution with the same master ID. Contributions count only in
// the state Published. The result is a copy, so changing it doesn't change the library.
std::optional<PublishedWork> SimulatedLibrary::Find(AgencySite brand, const QString& masterID) {
    std::optional<PublishedWork> work;
    const auto portal = server_.GetService<SimulatedPortal>();
    if (const auto publishedHere = works_.find(masterID); publishedHere != works_.end())
        work = publishedHere->second;
    else if (const auto* found = portal->FindByMasterID(masterID);
             found && found->state == PortalContribution::State::Published)
        work = FromPortal(portal->GetBatchOfContributionOrRelease(found->id), *found);
    return work && work->IsSoldBy(brand) ? work : std::nullopt;
}

QStringList SimulatedLibrary::GetIDsOfSearchableWorks(AgencySite brand, bool videos, const QString& artist) {
    QStringList ids;
    const auto isWanted = [&](const PublishedWork& work) {
        return work.IsSoldBy(brand) && (artist.isEmpty() || artist == GetArtistName(work, brand));
    };
    for (const auto& [id, work] : works_)
        if (work.inSearchIndex && work.isVideo == videos && isWanted(work))
            ids << id;
    // An otherwise blank work stands for all contributions of a site, since they have no artist of
    // their own. This one test can skip the whole site.
    for (const AgencySite site : {AgencySite::Lumbre, AgencySite::Quarrin})
        if (isWanted({.site = site})) {
            const PortalBatch* lastBatch = nullptr;
            bool isRequestedKind = false;
            server_.GetService<SimulatedPortal>()->ForEachPublished(
                site, [&](const PortalBatch& batch, const auto& contribution) {
                    // exchange stores the current batch and returns the previous one, so the type
                    // is examined only when the batch changes.
                    if (std::exchange(lastBatch, &batch) != &batch)
                        isRequestedKind = IsVideo(batch) == videos;
                    if (isRequestedKind)
                        ids << contribution.masterID;
                });
        }
    return ids;
}

QString SimulatedLibrary::GetArtistName(const PublishedWork& work, AgencySite brand) {
    if (!work.artist.isEmpty())
        return work.artist;
    // The account is that of the site to which the work belongs, while the brand decides which of
    // its names is shown.
    const PortalAccount& account = server_.GetService<SimulatedPortal>()->Account(work.site);
    return brand == AgencySite::Lumbre ? account.username : account.Name();
}

// The sources are tried in this order: the portal, the file, the pixels in the work, and finally a
// plain grey picture.
QByteArray SimulatedLibrary::Picture(const PublishedWork& work, int size, bool watermarked) {
    const QByteArray original = !work.contributionID.isEmpty()
                                    ? server_.GetService<SimulatedPortal>()->Picture(work.contributionID, size)
                                : !work.file.isEmpty() ? Thumbnails::MakeFromFile(work.file, size)
                                                       : QByteArray();
    // Without a watermark, the data is passed on as it is and isn't compressed again.
    if (!original.isEmpty() && !watermarked)
        return original;
    QImage image = original.isEmpty() ? work.pixels : QImage::fromData(original);
    // This also covers data that can't be decoded. The grey picture has the ratio 3:2, so a size
    // of 300 gives 300 by 200 pixels.
    if (image.isNull()) {
        image = QImage(3, 2, QImage::Format_RGB32);
        image.fill(Qt::gray);
    }
    // The size limits the longer side, and smaller pictures are enlarged to it.
    image = image.scaled(size, size, Qt::KeepAspectRatio);
    if (watermarked)
        Watermark(image);
    QBuffer jpeg;
    image.save(&jpeg, "JPG", 85);
    return jpeg.data();
}

// Builds an address such as library/480000001/64/clean.jpg without checking that the work exists.
QString SimulatedLibrary::PictureAddress(const QString& masterID, int size, bool watermarked) const {
    return server_.Address(
        QStringLiteral("library/%1/%2/%3.jpg").arg(masterID).arg(size).arg(watermarked ? "marked" : "clean"));
}

QString SimulatedLibrary::PageAddress(AgencySite brand, const QString& masterID) const {
    return server_.Address((brand == AgencySite::Quarrin ? "quarrin/assets/" : "lumbre/assets/") + masterID);
}

} // namespace Velmora

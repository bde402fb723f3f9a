/*
 * Builds the sample catalogue in memory order: vocabulary, batches and releases first, then the
 * assets that refer to them, then the records derived from assets. An asset's number decides its
 * photo, batch, series, release and most of its IDs, so the steps agree without lookups. The rest
 * comes from one seeded generator that all steps share, so an added, removed or moved draw changes
 * the values of everything after it. Pictures are a separate step that needs the IDs from a
 * completed fill.
 */
#include "support/SampleCatalogue.h"

#include "StandIn/SamplePhotos.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "submission/Batches.h"

#include <QDir>
#include <QImage>

namespace Velmora {

namespace {

constexpr int AssetsPerBatch = 100;
/// How many photos a series has. The photos of a series were taken on the same day and need the same release.
constexpr int AssetsPerSeries = 8;

constexpr const char* Adjectives[] = {
    "bright", "calm",   "old",    "new",    "small",  "large", "wooden", "blue",   "green",     "red",
    "wild",   "quiet",  "busy",   "narrow", "wide",   "dry",   "wet",    "frozen", "sunlit",    "dark",
    "round",  "broken", "empty",  "full",   "soft",   "rough", "smooth", "high",   "low",       "distant",
    "urban",  "rural",  "modern", "golden", "silver", "foggy", "snowy",  "rusty",  "colourful", "transparent",
};

constexpr const char* Nouns[] = {
    "harbour", "street",  "window", "door",   "bridge",  "tower",   "garden", "river",  "lake",      "island",
    "market",  "station", "train",  "boat",   "bicycle", "kitchen", "table",  "chair",  "lamp",      "book",
    "bread",   "apple",   "lemon",  "cheese", "horse",   "sheep",   "bird",   "fish",   "butterfly", "tree",
    "leaf",    "stone",   "wall",   "roof",   "stairs",  "path",    "fence",  "field",  "vineyard",  "valley",
    "cliff",   "beach",   "wave",   "cloud",  "rain",    "snow",    "shadow", "mirror", "pattern",   "texture",
};

// Scales the picture to fit a square and keeps its proportions, so 3:2 becomes 800 by 533 pixels.
// The folders must exist, since QImage::save doesn't create them.
void SavePictures(const QImage& picture, const QUuid& owner) {
    for (const auto& [size, pixels] : {std::pair(ImgSize::Large, 800), {ImgSize::Small, 300}})
        picture.scaled(pixels, pixels, Qt::KeepAspectRatio, Qt::SmoothTransformation)
            .save(Img::GetFilePathForImage(size, owner, ImgType::jpg), "JPG", 85);
}

} // namespace

// MakeAsset reads the terms, batches and releases, and MakeReviews, MakeSales and MakeBoards read
// assets_. Assets are added in ascending order, so the position in assets_ is the asset's number.
void SampleCatalogue::Fill() {
    MakeTerms();
    MakeBatches();
    MakeReleases();
    for (int i = 0; i < sizes_.assets; ++i)
        assets_.push_back(Dbs::Assets().AddOrUpdate(MakeAsset(i), true)->ID());
    MakeReviews();
    MakeSales();
    MakeBoards();
    MakeBriefs();
}

// Takes 11 draws from random_ instead of asking Qt for a new UUID, which would differ in each run.
QUuid SampleCatalogue::NewID() {
    QUuid id;
    id.data1 = random_();
    id.data2 = ushort(random_());
    // Replaces the top four bits by 4, the version of random UUIDs. For example, 0xABCD becomes
    // 0x4BCD.
    id.data3 = ushort((random_() & 0x0FFF) | 0x4000);
    for (uchar& byte : id.data4)
        byte = uchar(random_());
    return id;
}

void SampleCatalogue::MakeTerms() {
    QHash<QString, qint32> ids;
    const auto findOrAddTerm = [&](const QString& text) {
        // A text that isn't in the hash yet is inserted with 0, which marks it as new. The size
        // already includes it, so the first ID is 60007 and the second 60014.
        qint32& id = ids[text];
        if (!id) {
            id = 60'000 + 7 * qint32(ids.size());
            Dbs::Terms().AddOrUpdate(std::make_shared<Term>(id, text));
        }
        return id;
    };
    for (const SamplePhoto& photo : SamplePhoto::All()) {
        TermRefs& terms = termsByPhoto_.emplace_back();
        for (const QString& keyword : QString(photo.keywords).split(','))
            terms.Add(findOrAddTerm(keyword));
    }
    // Adds invented terms until there are enough. If the photos' keywords already suffice,
    // rareTerms_ stays empty.
    for (int number = 0; ids.size() < sizes_.terms; ++number) {
        const int adjectives = int(std::size(Adjectives));
        const int nouns = int(std::size(Nouns));
        // There are 40 * 50 = 2000 pairs, from "bright harbour" on. Later rounds append a second
        // noun to get new texts: number 2000 becomes "bright harbour and street".
        const int series = number / (adjectives * nouns);
        QString text = QStringLiteral("%1 %2").arg(Adjectives[number % adjectives], Nouns[number / adjectives % nouns]);
        if (series > 0)
            text += QStringLiteral(" and %1").arg(Nouns[(number + series) % nouns]);
        rareTerms_.push_back(findOrAddTerm(text));
    }
}

void SampleCatalogue::MakeBatches() {
    for (int first = 0; first < sizes_.assets; first += AssetsPerBatch) {
        const auto batch = std::make_shared<Batch>();
        const SampleTrip& trip = SampleTrip::GetByNumber(first / AssetsPerBatch);
        // True for exactly one batch, even if it is full. With 250 assets, it is the one that
        // starts at 200. It isn't submitted yet, so it has no KRTID.
        const bool isLast = first + AssetsPerBatch >= sizes_.assets;
        batch->Change([&](BatchFields& f) {
            f.ID = NewID();
            // The year advances every 12 batches and starts again after 9 years. Batch 25 gets
            // 2012 + 2 = 2014.
            f.Name = QStringLiteral("%1 %2").arg(trip.city).arg(2012 + first / AssetsPerBatch / 12 % 9);
            f.Status = isLast ? BatchStatus::Ready : BatchStatus::Active;
            if (!isLast)
                f.KRTID = QString::number(5'000'000 + first);
            f.AssetCount = isLast ? 0 : AssetsPerBatch;
        });
        batches_.push_back(Dbs::Batches().AddOrUpdate(batch)->ID());
    }
}

std::shared_ptr<Asset> SampleCatalogue::MakeAsset(int number) {
    const int series = number / AssetsPerSeries;
    const int batch = number / AssetsPerBatch;
    const size_t photoIndex = size_t(number) % SamplePhoto::All().size();
    const SamplePhoto& photo = SamplePhoto::All()[photoIndex];
    const SampleTrip& trip = SampleTrip::GetByNumber(batch);
    // Must pick the same batch as `isLast` in MakeBatches, so that the assets of the unsubmitted
    // batch are unsubmitted too.
    const bool isNew = batch + 1 == int(batches_.size());
    // Photos of a series share the day and the hour, from 6 to 18, and differ in the minute. The
    // days repeat after 3200 series.
    const DateTime shotAt = DateTime(2012, 3, 1, 6 + series % 13, Random(60)).AddDays(series % 3200);

    auto fields = std::make_shared<AssetFields>();
    AssetFields& f = *fields;
    f.ID = NewID();
    f.BatchID = batches_[batch];
    f.Type = AssetType::Photo;
    f.Title = SamplePhoto::GetTitle(number);
    f.Description = QString(photo.description) + QStringLiteral(" Near %1, %2.").arg(trip.city, trip.province);
    f.TermRefs = termsByPhoto_[photoIndex];
    if (!rareTerms_.empty())
        f.TermRefs.Add(rareTerms_[size_t(number) % rareTerms_.size()]);
    if (const auto release = GetReleaseForSeries(series))
        f.ReleaseRefs.Edit().Add(*release);
    f.ShootCountry = Refs::Countries().GetForIsoCode(trip.country);
    f.ShootDate = shotAt;
    // The file number has four digits with leading zeros and wraps around: asset 7 gives DSC_0007,
    // asset 12345 gives DSC_2345.
    f.FileOrigPath = QStringLiteral("/home/ada/Pictures/%1/%2/DSC_%3.jpg")
                         .arg(shotAt.Year())
                         .arg(trip.city)
                         .arg(number % 10'000, 4, 10, QChar('0'));
    // No file is read. The digest is the 16 bytes of a new ID.
    f.File.Digest = NewID().toRfc4122();
    f.File.Size = 6'000'000 + Random(9'000'000);
    f.ImageWidth = 6000;
    f.ImageHeight = 4000;
    f.AddedAt = shotAt.AddDays(2 + Random(20));
    f.Details.Edit().City = trip.city;
    f.Details.Edit().ProvinceState = trip.province;
    f.Embedded.Edit().ExifDateTimeOriginal = shotAt;
    if (isNew) {
        f.Status = number % 4 == 0 ? AssetStatus::Queued : AssetStatus::Ready;
        // Adds 1 so that asset 0 also gets a position other than 0, the value for assets that
        // aren't queued.
        f.UploadOrder = f.Status == AssetStatus::Queued ? number + 1 : 0;
        return std::make_shared<Asset>(std::move(fields));
    }
    // Of 100 outcomes, 88 are active, 5 rejected, 3 to revise and 4 submitted. The same number is
    // used again below: outcomes under 30, about a third of the active assets, get statistics.
    const int outcome = Random(100);
    f.Status = outcome < 88   ? AssetStatus::Active
               : outcome < 93 ? AssetStatus::Rejected
               : outcome < 96 ? AssetStatus::Revise
                              : AssetStatus::Submitted;
    f.KRTID = QString::number(40'000'000 + number);
    f.RawUploadedAt = f.AddedAt.AddHours(5);
    // MakeReviews reads this date without a check, so each asset that can get a review needs it.
    f.KRTUpdatedAt = f.AddedAt.AddDays(3);
    f.Set(AssetFlag::SubmittedWithVL, true);
    if (f.Status == AssetStatus::Active) {
        // Only active assets get a master ID. MakeBoards and MakeSales recognise published assets
        // by it.
        f.MasterID = QString::number(1'100'000'000 + 13 * number);
        f.CollectionCode = "TPS";
        f.KRTPublishedAt = f.KRTUpdatedAt;
        f.Set(AssetFlag::PublishedValid, true);
        f.Set(AssetFlag::PublishedQUARRIN, true);
        if (outcome < 30) {
            AssetStatistics& statistics = f.Statistics.Edit();
            statistics.RecentViews = 1 + Random(200);
            statistics.ViewChanges = Random(21) - 10;
            statistics.LastViewDate = DateTime(2020, 12, 1).AddDays(Random(30));
        }
    }
    return std::make_shared<Asset>(std::move(fields));
}

void SampleCatalogue::MakePictures(int assets) const {
    for (const ImgSize size : {ImgSize::Large, ImgSize::Small})
        QDir().mkpath(Img::GetFilePathForImgSize(size));
    // Comes before the photos are read, so it doesn't depend on them.
    MakeReleasePictures();
    const int photoCount = int(SamplePhoto::All().size());
    // Goes through the photos rather than the assets, so that each file is read just once.
    // `assets` must not exceed the number of stored assets.
    for (int photoIndex = 0; photoIndex < std::min(photoCount, assets); ++photoIndex) {
        const QImage scaled = SamplePhoto::All()[photoIndex].ReadImage(1600);
        if (scaled.isNull())
            continue;
        // Visits all assets with this photo. If there were 24 photos, photo 5 would serve the
        // assets 5, 29, 53 and so on.
        for (int number = photoIndex; number < assets; number += photoCount)
            SavePictures(SamplePhoto::MakeVariation(scaled, number), assets_[number]);
        // Briefs use the variation number of the eighth asset with this photo, not that of the
        // first.
        for (const QUuid& brief : FindBriefsWithPhoto(size_t(photoIndex)))
            SavePictures(SamplePhoto::MakeVariation(scaled, photoIndex + 7 * photoCount), brief);
    }
}

} // namespace Velmora

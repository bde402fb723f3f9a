#pragma once

#include "catalogue/Asset.h"

#include <random>

namespace Velmora {

/// Fills the open account with the sample data of a busy photographer: photos that wait for their upload, are being
/// reviewed, were rejected or are on sale, and releases, reviews, boards, briefs and sales. The same sizes always give
/// the same records, except that the dates of briefs depend on today.
///
///     SampleCatalogue({.assets = 100'000, .terms = 20'000, .sales = 1'000'000}).Fill();
class SampleCatalogue {
public:
    struct Sizes {
        int assets = 200;
        /// The number of vocabulary terms. There are always enough for the keywords of the sample photos.
        int terms = 0;
        int sales = 0;
    };

    explicit SampleCatalogue(Sizes sizes) : sizes_(sizes) {}

    /// Adds all records to `Dbs`, which must be loaded and empty. Writes no files.
    void Fill();

    /// Writes the previews of the first `assets` assets, and those of releases and briefs. Only releases get previews
    /// if the sample photos aren't installed on this machine.
    void MakePictures(int assets) const;

private:
    int Random(int limit) { return int(random_() % quint32(limit)); }

    QUuid NewID();
    void MakeTerms();
    void MakeBatches();
    void MakeReleases();
    /// Returns the release that the photos of a series need, if any. A series is a few photos of the same day.
    std::optional<QUuid> GetReleaseForSeries(int series) const;
    std::shared_ptr<Asset> MakeAsset(int number);
    void MakeReviews();
    void MakeSales();
    void MakeReleasePictures() const;
    void MakeBoards();
    void MakeBriefs();
    /// Returns the briefs that are illustrated with this sample photo.
    std::vector<QUuid> FindBriefsWithPhoto(size_t photoIndex) const;

    Sizes sizes_;
    std::mt19937 random_{20'210'131};
    /// The vocabulary terms of each sample photo.
    std::vector<TermRefs> termsByPhoto_;
    /// The terms that describe no sample photo. Each asset gets one of them in addition to the terms of its photo.
    std::vector<qint32> rareTerms_;
    std::vector<QUuid> batches_;
    std::vector<QUuid> releases_;
    std::vector<QUuid> assets_;
    std::vector<QUuid> briefs_;
};

} // namespace Velmora

#pragma once

#include "catalogue/Asset.h"

#include <random>

namespace Velmora {

/// Fills the open account with the work of a busy photographer: real photos in series, with titles, keywords, dates and
/// places, in batches at every stage of their way to the agency, with releases, reviews, boards, briefs and what they
/// sold. The same sizes always give the same catalogue.
///
///     SampleCatalogue({.assets = 100'000, .terms = 20'000, .sales = 1'000'000}).Fill();
class SampleCatalogue {
public:
    struct Sizes {
        int assets = 200;
        /// At least those that the assets need.
        int terms = 0;
        int sales = 0;
    };

    explicit SampleCatalogue(Sizes sizes) : sizes_(sizes) {}

    /// Adds them to Dbs, which should be loaded and empty. Pictures aside, nothing touches the disk.
    void Fill();

    /// Makes the cached pictures of the first assets. Does nothing where the photos aren't installed.
    void MakePictures(int assets) const;

private:
    int Random(int limit) { return int(random_() % quint32(limit)); }

    QUuid NewID();
    void MakeTerms();
    void MakeBatches();
    void MakeReleases();
    /// What covers a series of photos, if anything needs to.
    std::optional<QUuid> GetReleaseForSeries(int series) const;
    std::shared_ptr<Asset> MakeAsset(int number);
    void MakeReviews();
    void MakeSales();
    void MakeReleasePictures() const;
    void MakeBoards();
    void MakeBriefs();
    /// The briefs whose picture shows it.
    std::vector<QUuid> FindBriefsWithPhoto(size_t photoIndex) const;

    Sizes sizes_;
    std::mt19937 random_{20'210'131};
    /// Of each photo.
    std::vector<TermRefs> termsByPhoto_;
    /// The others: each asset has one.
    std::vector<qint32> rareTerms_;
    std::vector<QUuid> batches_;
    std::vector<QUuid> releases_;
    std::vector<QUuid> assets_;
    std::vector<QUuid> briefs_;
};

} // namespace Velmora

#include "catalogue/CatalogueTest.h"
#include "operations/Macros.h"
#include "previews/ActivityPreview.h"
#include "previews/StatsPreview.h"
#include "previews/SyncPreview.h"
#include "previews/UploadCounts.h"
#include "previews/YearChart.h"
#include "runtime/AppEvent.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "submission/Reviews.h"
#include "sync/Macro_Sync.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

using enum PreviewMode;

constexpr qint64 ExclusiveToLumbre = 0x1E0;

class StatsPagesTest : public CatalogueTest {
protected:
    StatsPagesTest() {
        Macros::Init();
        SetDomain(Literals::LumbreDomain.toString());
        Dbs::Admin().Change([](AdminFields& f) {
            f.Roles.RoleFlags = ExclusiveToLumbre;
            f.LastSyncOn = f.ActivityFetchedOn = DateTime(2021, 7, 10);
        });
    }

    ~StatsPagesTest() override {
        WaitForPoolWork();
        Macros::Close();
    }

    static QString BuildPage(PreviewMode mode) {
        return WaitFor(mode >= StatsUploads ? StatsPreview::AppendHTML(mode) : SyncPreview::AppendHTML(mode))
            .ToString();
    }

    /// Returns the text that the user reads on a page, with a space between the elements.
    static QString BuildText(PreviewMode mode) {
        return BuildPage(mode).replace(QRegularExpression("<[^>]*>"), " ").simplified();
    }

    std::shared_ptr<Asset> AddAssetWithStatus(
        AssetStatus status, const QString& title, const std::function<void(Asset&)>& edit = [](Asset&) {}) const {
        const auto asset = std::make_shared<Asset>(*batch);
        asset->Change([&](AssetFields& f) {
            f.Status = status;
            f.KRTID = f.Title = title;
        });
        edit(*asset);
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    void AddUploadedPhoto(AssetStatus status, DateTime uploadedAt, const QString& artist = "Ada") const {
        AddAssetWithStatus(status, /*title*/ QString::number(Dbs::Assets().Count()), [&](Asset& asset) {
            asset.SetRawUploadedAt(uploadedAt);
            asset.SetArtistName(artist);
            asset.SetPublishedValid(true);
            asset.SetPublishedLUMBRE(true);
        });
    }

    /// Returns a row of a table on the page of uploads. The columns are: label, photos, illustrations, videos,
    /// editorial photos, total. Some tables have one more.
    static QString MakeUploadRow(const QString& label, int photos, const QString& lastColumn = {}) {
        return QString("%1 %2 0 0 0 %2 %3").arg(label).arg(photos).arg(lastColumn).trimmed();
    }

    static ActivityFields MakeEntry(DateTime date, int downloads) {
        return {.Date = date, .ImageDownloads = downloads, .ImageViews = 1};
    }

    const std::shared_ptr<Batch> batch = AddBatch(BatchType::Photo);
};

TEST_F(StatsPagesTest, APageWithoutDataSaysWhatIsMissing) {
    // This account has made a sync, but without the parts that some pages need.
    EXPECT_TRUE(BuildText(StatsActivity).contains("needs data from: Sales and activity"));
    EXPECT_TRUE(BuildText(SyncPortfolio).contains("needs data from: Portfolio import"));
    EXPECT_TRUE(BuildText(SyncReviewQueue).contains(Env::rsc(Phrase::NoAssetsWaitForReview)));
    EXPECT_TRUE(BuildText(SyncLatestViews).contains(Env::rsc(Phrase::NoRecentViews)));
}

TEST_F(StatsPagesTest, PagesThatAreOnlyForLumbreSaySoToUsersOfQuarrin) {
    SetDomain(Literals::QuarrinDomain.toString());
    for (const auto mode : {StatsActivity, SyncLatestViews, SyncLatestInteractions, SyncPortfolio})
        EXPECT_TRUE(BuildText(mode).contains(Env::rsc(Phrase::PageNotForQuarrin))) << "page " << int(mode);
}

TEST_F(StatsPagesTest, BeforeTheFirstSyncPagesAskForOneUnlessItIsRunning) {
    Dbs::Admin().Change([](AdminFields& f) { f.LastSyncOn.reset(); });
    for (const auto mode : {StatsUploads, SyncReviewQueue, SyncReviews}) {
        EXPECT_TRUE(BuildText(mode).contains(Env::rsc(Phrase::PageNeedsSync))) << "page " << int(mode);
        Macros::Sync().SetRunning(true);
        EXPECT_TRUE(BuildText(mode).endsWith(Env::rsc(Phrase::Syncing) + "…")) << "page " << int(mode);
        Macros::Sync().SetRunning(false);
    }
}

TEST_F(StatsPagesTest, TheTabKeyStopsOnceAtEachAssetAndScreenReadersReadItsTitleAndStatus) {
    // The waiting time ends with the last sync, which was at the beginning of July 10.
    for (const char* title : {"Heron", "Otter"})
        AddAssetWithStatus(AssetStatus::Submitted, title,
                           [](Asset& asset) { asset.SetRawUploadedAt(DateTime(2021, 7, 8)); });
    // Each asset has several links on the page. The Tab key skips those with the attribute tabindex="-1", and screen
    // readers read the attribute aria-label of the others.
    QStringList spokenTexts;
    const QString page = BuildPage(SyncReviewQueue);
    for (const auto& link : QRegularExpression("<a ([^>]*)>").globalMatch(page))
        if (const QString attributes = link.captured(1); !attributes.contains("tabindex=\"-1\""))
            spokenTexts << attributes.section("aria-label=", 1);
    EXPECT_EQ(spokenTexts,
              QStringList({"\"Heron, Waiting for 2 d 0 h 0 min\"", "\"Otter, Waiting for 2 d 0 h 0 min\""}));
}

TEST_F(StatsPagesTest, ThePageOfUploadsCountsTheUploadsOfEachMonthAndHowManyAreOnSale) {
    AddUploadedPhoto(AssetStatus::Active, DateTime(1999, 5, 1));
    AddUploadedPhoto(AssetStatus::Active, DateTime(2000, 3, 1));
    AddUploadedPhoto(AssetStatus::Withdrawn, DateTime(2000, 3, 9));
    const QStringList rows = {
        MakeUploadRow("03/2000", 2, /*on sale*/ "1"),
        MakeUploadRow("02/2000", 0, /*on sale*/ "0"),
        // The last row includes all earlier uploads.
        MakeUploadRow("≤ 01/2000", 1, /*on sale*/ "1"),
        MakeUploadRow("TOTAL", 3, /*on sale*/ "2"),
    };
    const QString text = BuildText(StatsUploads);
    EXPECT_TRUE(text.contains(rows.join(' '))) << qPrintable(text);
}

TEST_F(StatsPagesTest, ThePageOfUploadsCountsWithdrawnAssetsAsUnknown) {
    // The table of statuses has no row for withdrawn assets.
    AddUploadedPhoto(AssetStatus::Active, DateTime(2000, 3, 1));
    AddUploadedPhoto(AssetStatus::Active, DateTime(2000, 3, 1));
    AddUploadedPhoto(AssetStatus::Withdrawn, DateTime(2000, 3, 9));
    const QString text = BuildText(StatsUploads);
    EXPECT_TRUE(text.contains(MakeUploadRow("Unknown", 1, /*percent*/ "33.3") + ' ' + MakeUploadRow("TOTAL", 3)))
        << qPrintable(text);
}

TEST_F(StatsPagesTest, ThePageOfUploadsCountsOnlyAssetsOnSaleForTheSiteAndForArtists) {
    AddUploadedPhoto(AssetStatus::Active, DateTime(2000, 3, 1), "Ada");
    AddUploadedPhoto(AssetStatus::Active, DateTime(2000, 3, 1), /*artist*/ "");
    AddUploadedPhoto(AssetStatus::Withdrawn, DateTime(2000, 3, 9), "Withdrawn Artist");
    const QString text = BuildText(StatsUploads);
    EXPECT_TRUE(text.contains(MakeUploadRow("Published on Lumbre", 2))) << qPrintable(text);
    const QStringList artists = {
        // The header ends with "%", so the photo without an artist is in the first row.
        "%",
        MakeUploadRow("None", 1, /*percent*/ "50.0"),
        MakeUploadRow("Ada", 1, /*percent*/ "50.0"),
        MakeUploadRow("TOTAL", 2),
    };
    EXPECT_TRUE(text.contains(artists.join(' '))) << qPrintable(text);
    EXPECT_FALSE(text.contains("Withdrawn Artist"));
}

TEST_F(StatsPagesTest, MarkupInTheNameOfAnArtistAppearsAsText) {
    AddUploadedPhoto(AssetStatus::Active, DateTime(2000, 3, 1), "<script>");
    EXPECT_TRUE(BuildText(StatsUploads).contains(MakeUploadRow("&lt;script&gt;", 1)));
}

TEST_F(StatsPagesTest, TheProjectionContinuesFromTheLastEntryToTheEndOfTheYear) {
    const Roles roles = {ExclusiveToLumbre};
    // An entry has the downloads since January 1, as they were counted on its day. This user has ten downloads a day.
    const std::vector entries = {MakeEntry(DateTime(2021, 1, 11), /*downloads*/ 100),
                                 MakeEntry(DateTime(2021, 1, 21), /*downloads*/ 200)};
    // The projection must not begin at the last sync, because that day has no entry.
    const DateTime lastSync(2021, 12, 1);
    const YearChart chart(entries, lastSync, MediaType::Photo, roles);
    ASSERT_EQ(chart.projection.size(), 2u) << "the projection isn't a line between two points";
    EXPECT_EQ(chart.projection[0].count, 200) << "the projection doesn't begin at the last entry";
    // December 31 is 364 days after January 1.
    const int downloadsAtEndOfYear = chart.projection[1].count;
    EXPECT_NEAR(downloadsAtEndOfYear, 10 * 364, 1);
    EXPECT_EQ(chart.maxY, downloadsAtEndOfYear) << "the axis doesn't end with the projection";
}

TEST_F(StatsPagesTest, ASingleEntryIsNotEnoughForAProjection) {
    // The chart of a year's downloads continues with a projection up to December 31, but only from the second entry on.
    const Roles roles = {ExclusiveToLumbre};
    const auto entry = MakeEntry(DateTime(2021, 1, 11), /*downloads*/ 100);
    const YearChart chart({entry}, entry.Date, MediaType::Photo, roles);
    EXPECT_TRUE(chart.projection.empty());
    // The agency has targets for downloads. The next one is always visible.
    constexpr int NextTarget = 1000;
    EXPECT_EQ(chart.maxY, NextTarget) << "the axis doesn't end at the next target";
}

TEST_F(StatsPagesTest, AProjectionFromEntriesOfOnlyJanuary1HasNoEnd) {
    // The projection is a line from the last entry to December 31. Its slope comes from the entries and from the start
    // of the year. If all of them are from the same day, there is no slope, so the line has only its first point.
    const Roles roles = {ExclusiveToLumbre};
    const auto january1 = MakeEntry(DateTime(2021, 1, 1), /*downloads*/ 5);
    const YearChart chart({january1, january1}, january1.Date, MediaType::Photo, roles);
    EXPECT_EQ(chart.projection.size(), 1u);
}

TEST_F(StatsPagesTest, AChartShowsTheNextTargetAndAllOthersThatTheProjectionReaches) {
    // The agency's targets are 0, 1,000, 10,700, 43,500 and 648,650 downloads. The user has 12,000 so far, so the next
    // target is 43,500.
    const auto targets = YearChart::GetTargets(MediaType::Photo, {ExclusiveToLumbre});
    const auto getShownTargets = [&](int projectedDownloads) {
        std::vector<int> thresholds;
        for (const auto& target : YearChart::GetApplicableTargets(targets, /*current*/ 12'000, projectedDownloads))
            thresholds.push_back(target.Threshold);
        return thresholds;
    };
    const std::vector upToNextTarget = {0, 1'000, 10'700, 43'500}, all = {0, 1'000, 10'700, 43'500, 648'650};
    EXPECT_EQ(getShownTargets(13'000), upToNextTarget) << "the projection doesn't reach the next target";
    EXPECT_EQ(getShownTargets(50'000), upToNextTarget) << "the projection reaches only the next target";
    EXPECT_EQ(getShownTargets(700'000), all) << "the projection reaches all targets";
}

TEST_F(StatsPagesTest, EachEntryOfTheActivityShowsTheNewDownloadsSinceThePreviousEntryOfTheSameYear) {
    for (const auto& entry :
         {MakeEntry(DateTime(2020, 12, 30), /*downloads*/ 900), MakeEntry(DateTime(2021, 1, 5), /*downloads*/ 7),
          MakeEntry(DateTime(2021, 2, 5), /*downloads*/ 30)})
        Dbs::Activities().AddOrUpdate(std::make_shared<Activity>(std::make_shared<const ActivityFields>(entry)));
    const QString text = BuildText(StatsActivity);
    EXPECT_TRUE(text.contains(" 30 +23 ")) << qPrintable(text);
    // The agency counts downloads from January 1, so the first entry of a year is compared with 0.
    EXPECT_TRUE(text.contains(" 7 +7 ")) << qPrintable(text);
    EXPECT_TRUE(text.contains(" 900 0 "))
        << "the very first entry has nothing to be compared with. " << qPrintable(text);
    EXPECT_EQ(CountEvents(AppEvent::StatsPreviewFailed), 0);
}

TEST_F(StatsPagesTest, ThePageOfActivityListsTheFiftyKeywordsWithTheMostViewsAndTheirShareInPercent) {
    // Without any entry, the page would only ask for a sync.
    Dbs::Activities().AddOrUpdate(std::make_shared<Activity>(
        std::make_shared<const ActivityFields>(MakeEntry(DateTime(2021, 1, 5), /*downloads*/ 7))));
    // One keyword has 41 views, and 59 others have one view each. Together, that's 100 views.
    for (int i = 0; i < 60; ++i)
        AddAssetWithStatus(AssetStatus::Active, QString::number(i), [&](Asset& asset) {
            asset.SetRecentViews(i == 30 ? 41 : 1);
            asset.Change([&](AssetFields& f) { f.TermRefs.Add(i + 1); });
        });
    const QString text = BuildText(StatsActivity);
    EXPECT_EQ(text.count(" 41.0"), 1) << qPrintable(text);
    EXPECT_EQ(text.count(" 1.0"), 49) << qPrintable(text);
    EXPECT_LT(text.indexOf(" 41.0"), text.indexOf(" 1.0")) << "the list doesn't begin with the keyword with most views";
    EXPECT_EQ(CountEvents(AppEvent::StatsPreviewFailed), 0);
}

TEST_F(StatsPagesTest, TheReviewQueueBeginsWithTheAssetThatHasWaitedLongest) {
    const auto uploadedAt = [](DateTime time) { return [=](Asset& asset) { asset.SetRawUploadedAt(time); }; };
    AddAssetWithStatus(AssetStatus::Submitted, "second", uploadedAt(DateTime(2021, 7, 9)));
    AddAssetWithStatus(AssetStatus::Resubmitted, "first", uploadedAt(DateTime(2021, 7, 6).AddHours(19).AddSeconds(1)));
    // The portal doesn't have this asset.
    AddAssetWithStatus(AssetStatus::Submitted, "unsent",
                       [](Asset& asset) { asset.Change([](AssetFields& f) { f.KRTID.clear(); }); });
    // The waiting time ends with the last sync, which was at the beginning of July 10.
    const QString text = BuildText(SyncReviewQueue);
    EXPECT_TRUE(text.contains(QRegularExpression("Assets: 2 Waiting for 3 d 4 h 59 min first.*second")))
        << qPrintable(text);
    EXPECT_FALSE(text.contains("unsent"));
}

TEST_F(StatsPagesTest, AnAssetIsListedOnlyWithItsLatestReview) {
    const QUuid accepted = AddAssetWithStatus(AssetStatus::Active, "Heron")->ID();
    // The user has submitted this asset again since both reviews, so neither is its latest state.
    const QUuid waiting = AddAssetWithStatus(AssetStatus::Resubmitted, "waiting")->ID();
    const QUuid notInCatalogue = QUuid::createUuid();
    for (const auto& [status, day] : {std::pair(ReviewStatus::ToRevise, 1), {ReviewStatus::Accepted, 2}}) {
        const auto review = std::make_shared<Review>();
        review->Change([&](ReviewFields& f) {
            f.Status = status;
            f.UpdatedAt = DateTime(2021, 7, day);
            f.AssetIDs = {notInCatalogue, waiting, accepted};
        });
        Dbs::Reviews().AddOrUpdate(review);
    }
    const QString text = BuildText(SyncReviews);
    EXPECT_TRUE(text.contains("Latest reviews: 1 Accepted Heron")) << qPrintable(text);
    EXPECT_FALSE(text.contains("waiting"));
}

} // namespace

} // namespace Velmora

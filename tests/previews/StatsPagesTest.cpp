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

    static ActivityFields MakeEntry(DateTime date, int downloads) {
        return {.Date = date, .ImageDownloads = downloads, .ImageViews = 1};
    }

    const std::shared_ptr<Batch> batch = AddBatch(BatchType::Photo);
};

TEST_F(StatsPagesTest, APageWithoutDataSaysWhatIsMissing) {
    EXPECT_TRUE(BuildText(StatsActivity).contains("needs data from: Sales and activity"));
    EXPECT_TRUE(BuildText(SyncPortfolio).contains("needs data from: Portfolio import"));
    EXPECT_TRUE(BuildText(SyncReviewQueue).contains(Env::rsc(Phrase::NoAssetsWaitForReview)));
    EXPECT_TRUE(BuildText(SyncLatestViews).contains(Env::rsc(Phrase::NoRecentViews)));
    SetDomain(Literals::QuarrinDomain.toString());
    for (const auto mode : {StatsActivity, SyncLatestViews, SyncLatestInteractions, SyncPortfolio})
        EXPECT_TRUE(BuildText(mode).contains(Env::rsc(Phrase::PageNotForQuarrin))) << int(mode);
    Dbs::Admin().Change([](AdminFields& f) { f.LastSyncOn.reset(); });
    for (const auto mode : {StatsUploads, SyncReviewQueue, SyncReviews}) {
        EXPECT_TRUE(BuildText(mode).contains(Env::rsc(Phrase::PageNeedsSync))) << int(mode);
        Macros::Sync().SetRunning(true);
        EXPECT_TRUE(BuildText(mode).endsWith(Env::rsc(Phrase::Syncing) + "…"))
            << "the page asks for a sync, although one is running";
        Macros::Sync().SetRunning(false);
    }
}

TEST_F(StatsPagesTest, TabStopsOnceAtEachCardAndScreenReadersReadItsTitle) {
    for (const char* title : {"Heron", "Otter"})
        AddAssetWithStatus(AssetStatus::Submitted, title);
    QStringList stops;
    const QString page = BuildPage(SyncReviewQueue);
    for (const auto& link : QRegularExpression("<a ([^>]*)>").globalMatch(page))
        if (!link.captured(1).contains("tabindex=\"-1\""))
            stops << link.captured(1).section("aria-label=", 1);
    EXPECT_EQ(stops, QStringList({"\"Heron\"", "\"Otter\""}));
}

TEST_F(StatsPagesTest, UploadsAreCountedByMonthStatusSiteAndArtist) {
    const auto uploaded = [](DateTime date, const char* artist) {
        return [=](Asset& asset) {
            asset.SetRawUploadedAt(date);
            asset.SetArtistName(artist);
            asset.SetPublishedValid(true);
            asset.SetPublishedLUMBRE(true);
        };
    };
    AddAssetWithStatus(AssetStatus::Active, "a", uploaded(DateTime(1999, 5, 1), "<script>"));
    AddAssetWithStatus(AssetStatus::Active, "b", uploaded(DateTime(2000, 3, 1), ""));
    AddAssetWithStatus(AssetStatus::Withdrawn, "c", uploaded(DateTime(2000, 3, 9), "gone"));

    const QString text = BuildText(StatsUploads);
    // A row has the uploads of four types, their total, and the number of active assets or the share in percent.
    for (const char* row : {"03/2000 2 0 0 0 2 1 02/2000 0 0 0 0 0 0 ≤ 01/2000 1 0 0 0 1 1 TOTAL 3 0 0 0 3 2",
                            "Unknown 1 0 0 0 1 33.3 TOTAL 3", "Published on Lumbre 2 0 0 0 2",
                            "% None 1 0 0 0 1 50.0 &lt;script&gt; 1 0 0 0 1 50.0 TOTAL 2"})
        EXPECT_TRUE(text.contains(row)) << row << '\n' << qPrintable(text);
    EXPECT_FALSE(text.contains("gone"));
}

TEST_F(StatsPagesTest, TheProjectionContinuesFromTheLastEntryToTheEndOfTheYear) {
    const Roles roles = {ExclusiveToLumbre};
    // The user has ten downloads a day. The last sync was long after the last entry.
    const std::vector entries = {MakeEntry(DateTime(2021, 1, 11), 100), MakeEntry(DateTime(2021, 1, 21), 200)};
    const YearChart chart(entries, DateTime(2021, 12, 1), MediaType::Photo, roles);
    ASSERT_EQ(chart.projection.size(), 2u);
    // December 31 is 364 days after January 1.
    EXPECT_NEAR(chart.projection[1].count, 10 * 364, 1);
    EXPECT_EQ(chart.maxY, chart.projection[1].count);

    const YearChart early({entries[0]}, DateTime(2021, 1, 11), MediaType::Photo, roles);
    EXPECT_TRUE(early.projection.empty());
    EXPECT_EQ(early.maxY, 1000) << "the axis doesn't end at the next target";

    // Entries of a single day can't show how fast the downloads grow.
    const auto sameDay = MakeEntry(DateTime(2021, 1, 1), 5);
    EXPECT_EQ(YearChart({sameDay, sameDay}, sameDay.Date, MediaType::Photo, roles).projection.size(), 1u);

    const auto targets = YearChart::GetTargets(MediaType::Photo, roles);
    EXPECT_EQ(YearChart::GetApplicableTargets(targets, /*current*/ 12'000, /*projected*/ 50'000).back().Threshold,
              43'500);
    EXPECT_EQ(YearChart::GetApplicableTargets(targets, /*current*/ 12'000, /*projected*/ 700'000).back().Threshold,
              648'650);
}

TEST_F(StatsPagesTest, DownloadsAreComparedWithinAYearAndKeywordsShowTheirShareOfAllViews) {
    for (const auto& entry : {MakeEntry(DateTime(2020, 12, 30), 900), MakeEntry(DateTime(2021, 1, 5), 7),
                              MakeEntry(DateTime(2021, 2, 5), 30)})
        Dbs::Activities().AddOrUpdate(std::make_shared<Activity>(std::make_shared<const ActivityFields>(entry)));
    // Each of 60 keywords has one view, except one that has 41. Together, they have 100 views, so one view is 1.0
    // percent. The table shows only the 50 best keywords.
    for (int i = 0; i < 60; ++i)
        AddAssetWithStatus(AssetStatus::Active, QString::number(i), [&](Asset& asset) {
            asset.SetRecentViews(i == 30 ? 41 : 1);
            asset.Change([&](AssetFields& f) { f.TermRefs.Add(i + 1); });
        });
    const QString text = BuildText(StatsActivity);
    EXPECT_TRUE(text.contains(" 30 +23 ") && text.contains(" 7 +7 ") && text.contains(" 900 0 ")) << qPrintable(text);
    EXPECT_EQ(text.count(" 1.0"), 49);
    EXPECT_LT(text.indexOf(" 41.0"), text.indexOf(" 1.0"));
    EXPECT_EQ(CountEvents(AppEvent::StatsPreviewFailed), 0);
}

TEST_F(StatsPagesTest, TheReviewQueueBeginsWithTheAssetThatHasWaitedLongest) {
    AddAssetWithStatus(AssetStatus::Submitted, "second",
                       [](Asset& asset) { asset.SetRawUploadedAt(DateTime(2021, 7, 9)); });
    AddAssetWithStatus(AssetStatus::Resubmitted, "first",
                       [](Asset& asset) { asset.SetRawUploadedAt(DateTime(2021, 7, 6).AddHours(19).AddSeconds(1)); });
    AddAssetWithStatus(AssetStatus::Submitted, "unsent",
                       [](Asset& asset) { asset.Change([](AssetFields& f) { f.KRTID.clear(); }); });
    // The waiting time ends with the last sync, which was on July 10.
    const QString text = BuildText(SyncReviewQueue);
    EXPECT_TRUE(text.contains(QRegularExpression("Assets: 2 Waiting for 3 d 4 h 59 min first.*second")))
        << qPrintable(text);
    EXPECT_FALSE(text.contains("unsent"));
}

TEST_F(StatsPagesTest, AnAssetIsListedOnlyWithItsLatestReview) {
    const QUuid twice = AddAssetWithStatus(AssetStatus::Active, "twice")->ID();
    const QUuid again = AddAssetWithStatus(AssetStatus::Resubmitted, "again")->ID();
    for (const auto& [status, day] : {std::pair(ReviewStatus::ToRevise, 1), {ReviewStatus::Accepted, 2}}) {
        const auto review = std::make_shared<Review>();
        review->Change([&](ReviewFields& f) {
            f.Status = status;
            f.UpdatedAt = DateTime(2021, 7, day);
            f.AssetIDs = {QUuid::createUuid(), again, twice};
        });
        Dbs::Reviews().AddOrUpdate(review);
    }
    const QString text = BuildText(SyncReviews);
    EXPECT_TRUE(text.contains("Latest reviews: 1 Accepted twice")) << qPrintable(text);
    EXPECT_FALSE(text.contains("again"));
}

} // namespace

} // namespace Velmora

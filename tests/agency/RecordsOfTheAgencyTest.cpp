#include "agency/Activities.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Rewards.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/Clock.h"
#include "catalogue/Assets.h"
#include "catalogue/FilterData.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class AgencyRecords : public TestWorld {
protected:
    AgencyRecords() { Env::Init("Account3"); }
};

/// Writes a record and reads it again, as if it came from a file with this version of the format.
template <typename F>
F WriteAndRead(const F& record, int minorVersion = PersistID::CurrentMinor) {
    BinaryWriter to;
    record.PersistData(to);
    BinaryReader from(to.Bytes(), PersistID::Make(1, 1, minorVersion));
    F read;
    EXPECT_TRUE(read.UnpersistData(from));
    return read;
}

// Statements

TEST_F(AgencyRecords, AStatementIsStoredWithAllItsAmounts) {
    StatementFields stored;
    stored.Type = StatementType::Connect;
    stored.Status = StatementStatus::Imported;
    stored.Period = DateTime(2021, 7, 1);
    stored.ContactID = "contact";
    stored.ContractID = "contract";
    stored.ContractName = "name";
    stored.ItemCount = 5;
    stored.FileOrigPath = "/tmp/July 2021.txt";
    stored.UpdatedAt = DateTime(2021, 8, 1);
    stored.FileHash = "hash";
    stored.RoyaltyPayDate = DateTime(2021, 8, 25);
    stored.ContributorsNetPayment = Decimal::FromLiteral("1.50");
    stored.US_NetPayment = Decimal::FromLiteral("-2.5");
    stored.NonUS_NetEarnings = Decimal::FromLiteral("3.5");
    stored.Totals_EstimatedTaxOnAmountInCurrency = Decimal::FromLiteral("4.5");
    stored.ExchangeRate = Decimal::FromLiteral("1.125");
    stored.Actual_LicenseFee = Decimal::FromLiteral("6");
    EXPECT_EQ(WriteAndRead(stored), stored);

    constexpr int VersionWithoutActualSums = 26;
    const StatementFields older = WriteAndRead(stored, VersionWithoutActualSums);
    EXPECT_TRUE(older.Actual_LicenseFee.IsZero());
    EXPECT_EQ(older.Totals_EstimatedTaxOnAmountInCurrency, Decimal::FromLiteral("4.5"));

    const Statement statement(std::make_shared<StatementFields>(stored));
    EXPECT_EQ(statement.ContractAndPeriod(), "contract 2021-07");
    EXPECT_EQ(statement.FileOrigName(), "July 2021.txt");
    EXPECT_EQ(statement.AmountStr(&StatementFields::ExchangeRate), "1.12");
    EXPECT_EQ(statement.AmountStr(&StatementFields::US_NetPayment), "-2.50000");
    EXPECT_TRUE(statement.PassesFilter(FilterData("connect import")));
    constexpr qint32 ConnectStatements = 0x2;
    Dbs::Options().SetFlag(FlagBank::StatementListType, false, ConnectStatements);
    EXPECT_FALSE(statement.PassesFilter({}));
}

TEST_F(AgencyRecords, AStatementIsFoundByItsContractAndMonth) {
    const auto statement = std::make_shared<Statement>();
    statement->Change([](StatementFields& f) {
        f.ContractID = "A1";
        f.Period = DateTime(2021, 7, 1);
    });
    auto& statements = Dbs::Statements();
    statements.AddOrUpdate(statement);
    using enum StatementType;
    EXPECT_EQ(statements.GetForPeriod("A1", DateTime(2021, 7, 1), Regular), statement);
    EXPECT_EQ(statements.GetForPeriod("a1", DateTime(2021, 7, 1), Regular), nullptr);
    EXPECT_EQ(statements.GetForPeriod("A1", DateTime(2021, 7, 2), Regular), nullptr);
    EXPECT_EQ(statements.GetForPeriod("A1", DateTime(2021, 7, 1), Connect), nullptr);
}

// Boards

TEST_F(AgencyRecords, ABoardIsStoredWithItsAssets) {
    BoardFields stored;
    stored.APIID = "77";
    stored.Source = BoardSource::Quarrin;
    stored.Type = BoardType::Shared;
    stored.Name = "Sea";
    stored.Description = "Waves";
    stored.AssetCount = 3;
    stored.APIDateCreated = DateTime(2020, 1, 2);
    stored.AssetMasterIDs = {"123", "abc"};
    EXPECT_EQ(WriteAndRead(stored), stored);
    constexpr int VersionWithNumericIDs = 22;
    EXPECT_EQ(WriteAndRead(stored, VersionWithNumericIDs).AssetMasterIDs, (QStringList{"123", "-1"}));

    stored.Source = BoardSource(7);
    stored.Type = BoardType(15);
    EXPECT_EQ(WriteAndRead(stored).Source, BoardSource::Local);
    EXPECT_EQ(WriteAndRead(stored).Type, BoardType::Unknown);
}

TEST_F(AgencyRecords, ABoardHasTheDateOfItsLastChangeAndTheSalesOfItsAssets) {
    auto& boards = Dbs::Boards();
    const auto board = boards.AddOrUpdate(std::make_shared<Board>());
    EXPECT_FALSE(board->Data().UpdatedAt);
    const auto copy = std::make_shared<Board>(*board);
    EXPECT_EQ(boards.AddOrUpdate(copy), board);
    EXPECT_FALSE(board->Data().UpdatedAt) << "an identical copy counts as a change";
    copy->Change([](BoardFields& f) { f.AssetMasterIDs = {"foreign", "1", "1", "2"}; });
    boards.AddOrUpdate(copy);
    EXPECT_TRUE(board->Data().UpdatedAt);

    const auto asset = std::make_shared<Asset>();
    asset->SetMasterID("1");
    Dbs::Assets().AddOrUpdate(asset, true);
    EXPECT_EQ(board->FirstAsset(), asset);
    const auto sale = std::make_shared<Sale>();
    sale->Change([](SaleFields& f) {
        f.AssetMasterID = "1";
        f.GrossRoyalty = Money(Decimal(4));
    });
    Dbs::Sales().AddOrUpdate(sale);
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateBoardSales());
    EXPECT_EQ(board->SaleAggregate().UseCount(), 2) << "an asset that is on the board twice must count twice";
    EXPECT_EQ(board->SaleAggregate().Royalty.ToDecimal(), Decimal(8));
    EXPECT_EQ(board->ForeignMasterIDs(), (QStringList{"foreign", "2"}));

    board->RemoveAsset("1");
    EXPECT_EQ(board->Data().AssetMasterIDs, (QStringList{"foreign", "1", "2"}));
    board->Delete();
    EXPECT_EQ(boards.Count(), 0);
}

TEST_F(AgencyRecords, TheBoardListFiltersByTypeAndWords) {
    Board board;
    board.Change([](BoardFields& f) {
        f.Type = BoardType::Shared;
        f.Name = "Sea";
        f.Description = "Waves at night";
    });
    EXPECT_TRUE(board.PassesFilter(FilterData("sea night")));
    EXPECT_FALSE(board.PassesFilter(FilterData("sea day")));
    constexpr qint32 SharedBoards = 0x2;
    Dbs::Options().SetFlag(FlagBank::BoardListType, false, SharedBoards);
    EXPECT_FALSE(board.PassesFilter({}));
}

TEST_F(AgencyRecords, ASyncDetectsWhetherABoardOrBriefHasChanged) {
    Board board;
    Board newBoard = board;
    EXPECT_TRUE(BoardChanges(nullptr).SetNewAndHasChanged(board));
    newBoard.Change([](BoardFields& f) { f.AssetMasterIDs = {"1"}; });
    EXPECT_FALSE(BoardChanges(&board).SetNewAndHasChanged(newBoard)) << "the IDs of the assets must not be compared";
    newBoard.Change([](BoardFields& f) { f.Description = "new"; });
    EXPECT_TRUE(BoardChanges(&board).SetNewAndHasChanged(newBoard));

    const Brief brief;
    EXPECT_TRUE(BriefChanges(nullptr).IsNew());

    const struct {
        const char* label;
        std::function<void(BriefFields&)> edit;
        bool hasChanged;
    } Cases[] = {
        {"no change", [](BriefFields&) {}, false},
        {"address of the picture", [](BriefFields& f) { f.ThumbUrl = "x"; }, false},
        {"mark of the user", [](BriefFields& f) { f.Set(BriefFlag::Interested, true); }, false},
        {"flag of the agency", [](BriefFields& f) { f.Set(BriefFlag::ExclusivesOnly, true); }, true},
        {"date", [](BriefFields& f) { f.ExpiresAt = DateTime(2030, 1, 1); }, true},
        {"keywords", [](BriefFields& f) { f.Keywords.Texts << "sea"; }, true},
    };

    for (const auto& [label, edit, hasChanged] : Cases) {
        Brief updated = brief;
        updated.Change(edit);
        EXPECT_EQ(BriefChanges(&brief).SetNewAndHasChanged(updated), hasChanged) << label;
    }
}

// Briefs

TEST_F(AgencyRecords, ABriefIsReadFromCurrentAndOlderFiles) {
    BriefFields stored;
    for (const BriefFlag flag : {BriefFlag::IsStills, BriefFlag::IsIllustration, BriefFlag::Interested})
        stored.Set(flag, true);
    stored.MEID = " ME1 ";
    stored.Type = BriefType::Custom;
    stored.Title = "Title";
    stored.Headline = "Headline";
    stored.Body = "<p>Body</p>";
    stored.Regions = "Asia";
    stored.ModelType = ModelType::Required;
    stored.StartsAt = DateTime(2021, 1, 1);
    stored.Keywords.Texts = {"sea", "sky"};
    stored.RewardPoints = 5;
    stored.KRTID = "k";
    stored.ExampleImages = "<img>";
    stored.TitleInEnglish = "English";
    stored.ThumbUrl = "not stored";
    BriefFields expected = stored;
    expected.MEID = "ME1";
    expected.ThumbUrl.clear();
    EXPECT_EQ(WriteAndRead(stored), expected);
    expected.KRTID = expected.ExampleImages = expected.TitleInEnglish = QString();
    constexpr int VersionWithoutFeedTexts = 33, VersionWithoutRewardPoints = 29;
    EXPECT_EQ(WriteAndRead(stored, VersionWithoutFeedTexts), expected);
    expected.RewardPoints = 0;
    EXPECT_EQ(WriteAndRead(stored, VersionWithoutRewardPoints), expected);
}

TEST_F(AgencyRecords, TheDatesOfABriefDetermineItsStatus) {
    const DateTime now = DateTime::Now();
    const DateTime past = now.AddDays(-1);
    const DateTime future = now.AddDays(1);

    const struct {
        std::optional<DateTime> starts = {}, expires = {};
        BriefStatus status;
    } Cases[] = {
        {.status = BriefStatus::Running},
        {.starts = past, .expires = future, .status = BriefStatus::Running},
        {.starts = future, .status = BriefStatus::NotStarted},
        {.starts = future, .expires = past, .status = BriefStatus::Ended},
    };

    for (const auto& [starts, expires, status] : Cases) {
        Brief brief;
        brief.Change([&](BriefFields& f) {
            f.StartsAt = starts;
            f.ExpiresAt = expires;
        });
        EXPECT_EQ(brief.Status(), status);
    }
}

TEST_F(AgencyRecords, ABriefIsShownAndAcceptsBatchesForItsTypesOfMedia) {
    Brief brief;
    EXPECT_TRUE(brief.AllowedForMediaType(MediaType::Video)) << "a brief without types of media must accept all";
    brief.Change([](BriefFields& f) {
        f.Set(BriefFlag::IsStills, true);
        f.Set(BriefFlag::IsIllustration, true);
        f.Set(BriefFlag::ExclusivesOnly, true);
    });
    EXPECT_FALSE(brief.AllowedForMediaType(MediaType::Video));
    const auto hide = [](BriefFlag mediaType) {
        Dbs::Options().SetFlag(FlagBank::BriefListMediaType, false, qint32(mediaType));
    };
    hide(BriefFlag::IsStills);
    hide(BriefFlag::IsVideo);
    EXPECT_TRUE(brief.AllowShowInList()) << "a brief for illustrations is hidden, although the list shows those";
    hide(BriefFlag::IsIllustration);
    EXPECT_FALSE(brief.AllowShowInList());

    Admin& admin = Dbs::Admin();
    EXPECT_FALSE(brief.AllowCreateBatch(MediaType::Photo));
    constexpr qint64 CanUploadPhotosToLumbre = 0x2;
    admin.Change([](AdminFields& f) { f.Roles.RoleFlags = CanUploadPhotosToLumbre; });
    EXPECT_FALSE(brief.AllowCreateBatch(MediaType::Photo)) << "the brief is open to an account that isn't exclusive";
    admin.Change([](AdminFields& f) { f.Domain = "quarrin.example"; });
    EXPECT_TRUE(brief.AllowCreateBatch(MediaType::Photo));
    EXPECT_FALSE(brief.AllowCreateBatch(MediaType::Illustration));
}

TEST_F(AgencyRecords, ASearchFindsABriefByItsTextAndNotByItsHtmlTags) {
    Brief brief;
    brief.Change([](BriefFields& f) { f.Body = "<p class=\"wide\"><b>Snow &amp; ice</b></p><ul><li>Sledges</ul>"; });
    for (const char* words : {"snow", "& ice", "sledges ice"})
        EXPECT_TRUE(brief.PassesFilter(FilterData(words))) << words;
    for (const char* words : {"class", "wide", "amp", "li"})
        EXPECT_FALSE(brief.PassesFilter(FilterData(words))) << words;
}

TEST_F(AgencyRecords, TheUsersMarkOnABriefIsStored) {
    auto& briefs = Dbs::Briefs();
    const auto brief = std::make_shared<Brief>();
    brief->Change([](BriefFields& f) { f.KRTID = "k1"; });
    briefs.AddOrUpdate(brief);
    briefs.SetDiskDirty(false);
    brief->SetCoreInterested(true);
    EXPECT_TRUE(briefs.DiskDirty());
    EXPECT_TRUE(briefs.GetForKRTID("k1")->Is(BriefFlag::Interested));
    EXPECT_EQ(briefs.GetForMEID(""), nullptr);
}

// Rewards and activity

TEST_F(AgencyRecords, RewardsAndActivitySurviveARestart) {
    const auto load = [] {
        WaitFor(Dbs::Rewards().UnpersistFromFile());
        WaitFor(Dbs::Activities().UnpersistFromFile());
    };
    // Only a collection that was loaded can be saved.
    load();
    EXPECT_EQ(Dbs::Rewards().LastReward(), nullptr);
    for (const int month : {3, 1}) {
        const auto reward = std::make_shared<Reward>();
        reward->Change([&](RewardFields& f) {
            f.Date = DateTime(2024, month, 1);
            f.RewardLevel = month;
        });
        Dbs::Rewards().AddOrUpdate(reward);
    }
    Dbs::Activities().RegisterNewEntry(DateTime(2023, 5, 7, 14, 30), 1, 2, 3);
    ASSERT_TRUE(WaitFor(Dbs::Rewards().PersistToFile()));
    ASSERT_TRUE(WaitFor(Dbs::Activities().PersistToFile()));
    const auto before = Dbs::Rewards().LastReward();

    Dbs::Close();
    load();
    EXPECT_EQ(Dbs::Rewards().Count(), 2);
    EXPECT_EQ(Dbs::Rewards().LastReward()->Data().RewardLevel, 3);
    EXPECT_TRUE(Dbs::Rewards().LastReward()->ValuesEqual(*before));
    ASSERT_EQ(Dbs::Activities().Count(), 1);
    const auto activity = *Dbs::Activities().begin();
    EXPECT_EQ(activity->Data().Date, DateTime(2023, 5, 7));
    EXPECT_EQ(activity->Data().VideoDownloads, 3);
}

TEST_F(AgencyRecords, OnlyTheFirstActivityOfADayIsStored) {
    const auto asset = std::make_shared<Asset>();
    asset->SetType(AssetType::Illustration);
    asset->SetRecentViews(5);
    Dbs::Assets().AddOrUpdate(asset, true);
    auto& activities = Dbs::Activities();
    const DateTime morning(2023, 5, 7, 1), night(2023, 5, 7, 23, 59);
    activities.RegisterNewEntry(morning, 1, 0, 0);
    activities.RegisterNewEntry(night, 9, 9, 9);
    ASSERT_EQ(activities.Count(), 1);
    const auto entry = *activities.begin();
    EXPECT_EQ(entry->Data().ImageDownloads, 1);
    EXPECT_EQ(entry->Data().IllustrationViews, 5);
    EXPECT_EQ(entry->Difference(entry.get())->Data().IllustrationViews, 0);
}

TEST_F(AgencyRecords, AYearOmitsAFirstEntryWithTheDownloadsOfThePreviousYear) {
    struct Entry {
        int day, downloads, views;
    };

    // Stores entries for three days of January, and returns the days that GetForYear lists.
    const auto getDays = [](int firstDownloads, bool skipSpurious, bool descending) {
        Activities activities;
        for (const auto& [day, downloads, views] :
             {Entry{.day = 3, .downloads = 12, .views = 1}, Entry{.day = 2, .downloads = firstDownloads, .views = 1},
              Entry{.day = 4, .downloads = 13, .views = 0}}) {
            const auto entry = std::make_shared<Activity>();
            entry->Change([&](ActivityFields& f) {
                f.Date = DateTime(2023, 1, day);
                f.ImageDownloads = downloads;
                f.ImageViews = views;
            });
            activities.AddOrUpdate(entry);
        }
        std::vector<int> found;
        for (const auto& entry : activities.GetForYear(2023, skipSpurious, descending))
            found.push_back(entry->Data().Date.Day());
        EXPECT_TRUE(activities.GetForYear(2022, false, false).empty());
        return found;
    };
    // The agency counts downloads from the beginning of each year. So if the first entry has more of them than the
    // second, it still belongs to the previous year.
    constexpr int DownloadsOfPreviousYear = 500, DownloadsOfThisYear = 10;
    EXPECT_EQ(getDays(DownloadsOfPreviousYear, false, false), (std::vector{3, 4}));
    EXPECT_EQ(getDays(DownloadsOfPreviousYear, true, true), (std::vector{3})) << "the entry without views is listed";
    EXPECT_EQ(getDays(DownloadsOfThisYear, false, true), (std::vector{4, 3, 2}));
}

} // namespace

} // namespace Velmora

/*
 * Tests how statements, boards, briefs, rewards and daily activity are stored, found, filtered and
 * compared. Fields of the first three go through WriteAndRead, which serializes them in memory and
 * can read them back as an older version of the format; rewards and activity are saved to a file
 * and loaded again. Other tests edit a record with Change and ask it directly, or add it to its
 * collection in Dbs first if a lookup or a total depends on that. Collections, options and account
 * data are global, so a test sets the ones it relies on before it checks anything.
 */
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
    // The test framework creates a new fixture for each test, so this runs before each test body,
    // after the constructor of TestWorld.
    AgencyRecords() { Env::Init("Account3"); }

    // A day has one view unless a test says otherwise, so only an explicit 0 creates an entry
    // without views.
    struct DayOfJanuary {
        int day, downloads, views = 1;
    };

    // Adds the entry directly instead of calling RegisterNewEntry. That method takes the views
    // from the assets in the catalogue, while these tests need to choose them freely.
    static void AddActivityOfJanuary(const DayOfJanuary& values) {
        const auto entry = std::make_shared<Activity>();
        entry->Change([&](ActivityFields& f) {
            f.Date = DateTime(2023, 1, values.day);
            f.ImageDownloads = values.downloads;
            f.ImageViews = values.views;
        });
        Dbs::Activities().AddOrUpdate(entry);
    }

    // Keeps the order of the entries, so one comparison checks both which days were returned and
    // how they are sorted. The day alone identifies an entry, because the helper above only
    // creates dates in January 2023.
    static std::vector<int> GetDays(const std::vector<Activities::Item>& entries) {
        std::vector<int> days;
        for (const auto& entry : entries)
            days.push_back(entry->Data().Date.Day());
        return days;
    }
};

/// Writes a record and reads it again, as if it came from a file with this version of the format.
template <typename F>
F WriteAndRead(const F& record, int minorVersion = PersistID::CurrentMinor) {
    // The writer isn't told the version, so the bytes are the same for each `minorVersion`. An
    // older version therefore tests which of these bytes the reader takes and how it interprets
    // them.
    BinaryWriter to;
    record.PersistData(to);
    BinaryReader from(to.Bytes(), PersistID::Make(1, 1, minorVersion));
    F read;
    // ASSERT_TRUE can't be used in a function that returns a value. After a failure, the test goes
    // on with whatever was read, so the caller's comparison may fail as well.
    EXPECT_TRUE(read.UnpersistData(from));
    return read;
}

// Statements

TEST_F(AgencyRecords, AStatementIsStoredWithAllItsValues) {
    // Fields of the same type get different values, so that two of them read in the wrong order
    // are noticed. A field that is added to the format needs a value here, too: if it kept its
    // default, it would compare as equal even if it was never written.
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
}

TEST_F(AgencyRecords, AStatementFromAnOlderFileHasNoSumsOfItsSales) {
    // A statement contains the agency's totals, such as the estimated tax. In later versions, it also has the sums that
    // the program has added up from the sales, such as Actual_LicenseFee.
    constexpr int VersionWithoutActualSums = 26;
    StatementFields stored;
    stored.Status = StatementStatus::Imported;
    stored.Totals_EstimatedTaxOnAmountInCurrency = Decimal(4);
    // This value is written in spite of the older version. A reader that ignores the version would
    // return 6 instead of the default 0.
    stored.Actual_LicenseFee = Decimal(6);
    const StatementFields read = WriteAndRead(stored, VersionWithoutActualSums);
    EXPECT_EQ(read.Totals_EstimatedTaxOnAmountInCurrency, Decimal(4));
    EXPECT_EQ(read.Actual_LicenseFee, Decimal(0)) << "bytes of another value were read as this sum";
}

TEST_F(AgencyRecords, TheListOfStatementsShowsAmountsWithFiveDecimalsAndRatesWithTwo) {
    Statement statement;
    statement.Change([](StatementFields& f) {
        f.ContractID = "contract";
        f.Period = DateTime(2021, 7, 1);
        f.FileOrigPath = "/tmp/July 2021.txt";
        f.ExchangeRate = Decimal::FromLiteral("1.125");
        f.US_NetPayment = Decimal::FromLiteral("-2.5");
    });
    // The period is a full date, but only its year and month are shown.
    EXPECT_EQ(statement.ContractAndPeriod(), "contract 2021-07");
    EXPECT_EQ(statement.FileOrigName(), "July 2021.txt");
    // The field is passed as a pointer to a member, so the same method formats amounts and rates.
    // The amount -2.5 is filled up with zeros to five decimals.
    EXPECT_EQ(statement.AmountStr(&StatementFields::US_NetPayment), "-2.50000");
    // 1.125 lies exactly between 1.12 and 1.13, and the lower one is expected. Rounding halves up
    // would break this.
    EXPECT_EQ(statement.AmountStr(&StatementFields::ExchangeRate), "1.12");
}

TEST_F(AgencyRecords, TheListOfStatementsFiltersByWordsAndType) {
    Statement statement;
    statement.Change([](StatementFields& f) {
        f.Type = StatementType::Connect;
        f.Status = StatementStatus::Imported;
    });
    // The statement has no name, contract or file here, so the two words can only match texts that
    // come from its type and status.
    EXPECT_TRUE(statement.PassesFilter(FilterData("connect import")))
        << "a search for its type and status doesn't find the statement";
    // The list shows a type of statements while its flag is on.
    constexpr qint32 FlagOfConnectStatements = 0x2;
    Dbs::Options().SetFlag(FlagBank::StatementListType, false, FlagOfConnectStatements);
    // An empty filter has no words that could exclude the statement, so only the hidden type can
    // cause this result.
    EXPECT_FALSE(statement.PassesFilter({})) << "the list shows a type that the user has hidden";
}

TEST_F(AgencyRecords, AStatementIsFoundByItsContractMonthAndType) {
    const DateTime july(2021, 7, 1), august(2021, 8, 1);
    const auto statement = std::make_shared<Statement>();
    statement->Change([&](StatementFields& f) {
        f.ContractID = "A1";
        f.Period = july;
    });
    auto& statements = Dbs::Statements();
    statements.AddOrUpdate(statement);
    using enum StatementType;
    // The type wasn't set above, so this also shows that a new statement is a regular one. Each of
    // the next three lookups differs from this one in a single part of the key, which must be
    // enough to find nothing.
    EXPECT_EQ(statements.GetForPeriod("A1", july, Regular), statement);
    EXPECT_EQ(statements.GetForPeriod("a1", july, Regular), nullptr) << "this is the ID of another contract";
    EXPECT_EQ(statements.GetForPeriod("A1", august, Regular), nullptr);
    EXPECT_EQ(statements.GetForPeriod("A1", july, Connect), nullptr);
}

// Boards

TEST_F(AgencyRecords, ABoardIsStoredWithItsAssets) {
    BoardFields stored;
    stored.APIID = "77";
    stored.Source = BoardSource::Quarrin;
    stored.Type = BoardType::Shared;
    stored.Name = "Sea";
    stored.Description = "Waves";
    // The number differs from the two IDs below on purpose: it is a stored value of its own and
    // must not be recalculated from the list when the board is read.
    stored.AssetCount = 3;
    stored.APIDateCreated = DateTime(2020, 1, 2);
    stored.AssetMasterIDs = {"123", "abc"};
    EXPECT_EQ(WriteAndRead(stored), stored);
}

TEST_F(AgencyRecords, ABoardFromAnOlderFileHasOnlyNumbersAsTheIDsOfItsAssets) {
    // Older versions stored these IDs as numbers, and -1 for an ID that is no number.
    constexpr int VersionWithNumericIDs = 22;
    BoardFields stored;
    stored.AssetMasterIDs = {"123", "abc"};
    // The ID that is no number keeps its place as -1, so the list still has two entries. The
    // parentheses around the expected list are needed because the preprocessor would otherwise
    // split the macro's arguments at its comma.
    EXPECT_EQ(WriteAndRead(stored, VersionWithNumericIDs).AssetMasterIDs, (QStringList{"123", "-1"}));
}

TEST_F(AgencyRecords, AnUnknownSourceOrTypeOfABoardIsReplacedByAValidOne) {
    // A newer version of the program may have stored these values.
    BoardFields stored;
    // The casts create values that the enums don't name. Each field has its own replacement: an
    // unknown source becomes Local, and an unknown type becomes Unknown.
    stored.Source = BoardSource(7);
    stored.Type = BoardType(15);
    EXPECT_EQ(WriteAndRead(stored).Source, BoardSource::Local);
    EXPECT_EQ(WriteAndRead(stored).Type, BoardType::Unknown);
}

TEST_F(AgencyRecords, ABoardHasTheDateOfItsLastChange) {
    auto& boards = Dbs::Boards();
    const auto board = boards.AddOrUpdate(std::make_shared<Board>());
    EXPECT_FALSE(board->Data().UpdatedAt) << "a new board counts as changed";
    // The copy has the same identity as the original. AddOrUpdate therefore transfers its values
    // to the board that is already in the collection and returns that one. This is why the checks
    // look at `board`, although only `copy` is edited.
    const auto copy = std::make_shared<Board>(*board);
    EXPECT_EQ(boards.AddOrUpdate(copy), board) << "a copy was added as another board";
    EXPECT_FALSE(board->Data().UpdatedAt) << "an identical copy counts as a change";
    copy->Change([](BoardFields& f) { f.AssetMasterIDs = {"1"}; });
    boards.AddOrUpdate(copy);
    // Only the assets differ, and that is enough to set the date. Compare this with BoardChanges,
    // which ignores them.
    EXPECT_TRUE(board->Data().UpdatedAt);
}

TEST_F(AgencyRecords, ABoardHasTheTotalSalesOfItsAssets) {
    // One asset is on the board twice, so it counts twice. The other one isn't in the catalogue, so it doesn't count.
    const auto board = std::make_shared<Board>();
    board->Change([](BoardFields& f) { f.AssetMasterIDs = {"1", "1", "foreign"}; });
    Dbs::Boards().AddOrUpdate(board);
    const auto asset = std::make_shared<Asset>();
    asset->SetMasterID("1");
    Dbs::Assets().AddOrUpdate(asset, true);
    const auto sale = std::make_shared<Sale>();
    sale->Change([](SaleFields& f) {
        // The master ID is the only link between the three records: the board lists it, the asset
        // has it and the sale refers to it.
        f.AssetMasterID = "1";
        f.GrossRoyalty = Money(Decimal(4));
    });
    Dbs::Sales().AddOrUpdate(sale);
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateBoardSales());
    // Of the three entries on the board, the two with the ID 1 count. That makes 2 assets, and 2 ×
    // 4 = 8 as their royalty.
    EXPECT_EQ(board->SaleAggregate().AssetCount, 2);
    EXPECT_EQ(board->SaleAggregate().Royalty.ToDecimal(), Decimal(8));
}

TEST_F(AgencyRecords, ABoardDistinguishesAssetsOfTheCatalogueFromForeignOnes) {
    const auto asset = std::make_shared<Asset>();
    asset->SetMasterID("1");
    Dbs::Assets().AddOrUpdate(asset, true);
    Board board;
    // A foreign ID comes first, so FirstAsset has to skip it instead of giving up. The ID 2 looks
    // like the one in the catalogue but is foreign as well: what counts is whether an asset with
    // this ID exists.
    board.Change([](BoardFields& f) { f.AssetMasterIDs = {"foreign", "1", "2"}; });
    EXPECT_EQ(board.FirstAsset(), asset);
    EXPECT_EQ(board.ForeignMasterIDs(), (QStringList{"foreign", "2"}));
}

TEST_F(AgencyRecords, AnAssetThatIsOnABoardTwiceIsRemovedOnce) {
    const auto board = std::make_shared<Board>();
    board->Change([](BoardFields& f) { f.AssetMasterIDs = {"2", "1", "1"}; });
    Dbs::Boards().AddOrUpdate(board);
    // One of the two equal entries goes and the others keep their order, so 2, 1, 1 becomes 2, 1.
    board->RemoveAsset("1");
    EXPECT_EQ(board->Data().AssetMasterIDs, (QStringList{"2", "1"}));
}

TEST_F(AgencyRecords, ADeletedBoardIsNoLongerInTheCatalogue) {
    const auto board = Dbs::Boards().AddOrUpdate(std::make_shared<Board>());
    // The local pointer keeps the object alive after the collection has dropped it.
    board->Delete();
    EXPECT_EQ(Dbs::Boards().Count(), 0);
}

TEST_F(AgencyRecords, TheListOfBoardsFiltersByWordsAndType) {
    Board board;
    board.Change([](BoardFields& f) {
        f.Type = BoardType::Shared;
        f.Name = "Sea";
        f.Description = "Waves at night";
    });
    // One word is in the name and the other in the description, so the words are searched in both
    // texts together and without regard to case. In the next search, "sea" still matches, but all
    // words have to.
    EXPECT_TRUE(board.PassesFilter(FilterData("sea night")));
    EXPECT_FALSE(board.PassesFilter(FilterData("sea day")));
    // The list shows a type of boards while its flag is on.
    constexpr qint32 FlagOfSharedBoards = 0x2;
    Dbs::Options().SetFlag(FlagBank::BoardListType, false, FlagOfSharedBoards);
    EXPECT_FALSE(board.PassesFilter({})) << "the list shows a type that the user has hidden";
}

TEST_F(AgencyRecords, ASyncDetectsWhetherABoardHasChanged) {
    // The sync compares each stored board with the site's list of boards. This list doesn't contain the assets of a
    // board. The sync requests them only if something else has changed, such as their number.
    const Board stored;
    Board updated = stored;
    // The board is still identical to `stored`. It counts as a change only because there is no
    // stored board to compare it with.
    EXPECT_TRUE(BoardChanges(nullptr).SetNewAndHasChanged(updated)) << "a new board should count as a change";
    updated.Change([](BoardFields& f) { f.AssetMasterIDs = {"1"}; });
    EXPECT_FALSE(BoardChanges(&stored).SetNewAndHasChanged(updated)) << "the assets must not be compared";
    // The edit of the assets is still in `updated`, and it made no difference in the check before.
    // So the new description alone must cause the different result.
    updated.Change([](BoardFields& f) { f.Description = "new"; });
    EXPECT_TRUE(BoardChanges(&stored).SetNewAndHasChanged(updated));
}

TEST_F(AgencyRecords, ASyncDetectsWhetherTheAgencyHasChangedABrief) {
    EXPECT_TRUE(BriefChanges(nullptr).IsNew());

    // The agency's flags and the user's own marks are in the same set of flags, so the comparison
    // has to tell them apart: ExclusivesOnly counts as a change, Interested doesn't. If the user's
    // marks counted, each marked brief would look as if the agency had edited it.
    const struct {
        const char* label;
        std::function<void(BriefFields&)> edit;
        bool isChange;
    } cases[] = {
        {.label = "nothing", .edit = [](BriefFields&) {}, .isChange = false},
        {.label = "the date", .edit = [](BriefFields& f) { f.ExpiresAt = DateTime(2030, 1, 1); }, .isChange = true},
        {.label = "the keywords", .edit = [](BriefFields& f) { f.Keywords.Texts << "sea"; }, .isChange = true},
        {.label = "a flag of the agency",
         .edit = [](BriefFields& f) { f.Set(BriefFlag::ExclusivesOnly, true); },
         .isChange = true},
        {.label = "a flag that the user sets",
         .edit = [](BriefFields& f) { f.Set(BriefFlag::Interested, true); },
         .isChange = false},
        {.label = "the address of the picture, which the agency often changes",
         .edit = [](BriefFields& f) { f.ThumbUrl = "x"; },
         .isChange = false},
    };

    const Brief stored;
    for (const auto& [label, edit, isChange] : cases) {
        // Each case starts from an unchanged copy, so the edits don't add up and the label names
        // the only difference.
        Brief updated = stored;
        updated.Change(edit);
        EXPECT_EQ(BriefChanges(&stored).SetNewAndHasChanged(updated), isChange) << label;
    }
}

// Briefs

TEST_F(AgencyRecords, ABriefIsStoredWithAllItsValuesExceptTheAddressOfItsPicture) {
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
    // Starting from a copy means that only the intended differences have to be listed. All other
    // fields must come back as they were written.
    BriefFields expected = stored;
    expected.ThumbUrl.clear();
    // Spaces around this ID are removed.
    expected.MEID = "ME1";
    EXPECT_EQ(WriteAndRead(stored), expected);
}

TEST_F(AgencyRecords, ABriefFromAnOlderFileLacksValuesThatWereAddedLater) {
    // The test goes from the newer version to the older one, so `expected` loses its values step
    // by step. Version 33 lacks the three texts but still has the 5 points; version 29 lacks both.
    // The title is in both and must survive.
    constexpr int VersionWithoutFeedTexts = 33, VersionWithoutRewardPoints = 29;
    BriefFields stored;
    stored.Title = "Title";
    stored.RewardPoints = 5;
    stored.KRTID = "k";
    stored.ExampleImages = "<img>";
    stored.TitleInEnglish = "English";
    BriefFields expected = stored;
    expected.KRTID = expected.ExampleImages = expected.TitleInEnglish = QString();
    EXPECT_EQ(WriteAndRead(stored, VersionWithoutFeedTexts), expected);
    expected.RewardPoints = 0;
    EXPECT_EQ(WriteAndRead(stored, VersionWithoutRewardPoints), expected);
}

TEST_F(AgencyRecords, TheDatesOfABriefDetermineItsStatus) {
    // All dates are derived from one reading of the clock. A whole day of distance keeps the
    // status from depending on how long the test takes.
    const DateTime now = DateTime::Now(), yesterday = now.AddDays(-1), tomorrow = now.AddDays(1);

    // A date that is left out sets no limit. In the last case both dates would decide differently:
    // starting tomorrow means NotStarted, having expired yesterday means Ended. The expiry must
    // win.
    const struct {
        const char* label;
        std::optional<DateTime> starts = {}, expires = {};
        BriefStatus status;
    } cases[] = {
        {.label = "no dates", .status = BriefStatus::Running},
        {.label = "it has started", .starts = yesterday, .expires = tomorrow, .status = BriefStatus::Running},
        {.label = "it starts later", .starts = tomorrow, .status = BriefStatus::NotStarted},
        {.label = "it expires before it starts",
         .starts = tomorrow,
         .expires = yesterday,
         .status = BriefStatus::Ended},
    };

    for (const auto& [label, starts, expires, status] : cases) {
        Brief brief;
        brief.Change([&](BriefFields& f) {
            f.StartsAt = starts;
            f.ExpiresAt = expires;
        });
        EXPECT_EQ(brief.Status(), status) << label;
    }
}

TEST_F(AgencyRecords, ABriefIsForItsTypesOfMediaOrForAllIfItHasNone) {
    Brief brief;
    // No type of media is set yet, which means no restriction. As soon as the first one is set
    // below, the others are excluded.
    EXPECT_TRUE(brief.AllowedForMediaType(MediaType::Video));
    brief.Change([](BriefFields& f) { f.Set(BriefFlag::IsStills, true); });
    EXPECT_TRUE(brief.AllowedForMediaType(MediaType::Photo));
    EXPECT_FALSE(brief.AllowedForMediaType(MediaType::Video));
}

TEST_F(AgencyRecords, TheListHidesABriefIfTheUserHasHiddenAllItsTypesOfMedia) {
    Brief brief;
    brief.Change([](BriefFields& f) {
        f.Set(BriefFlag::IsStills, true);
        f.Set(BriefFlag::IsIllustration, true);
    });
    // The options use the values of BriefFlag as their bits, so the flag can be cast directly.
    // Passing false clears the bit, which hides this type.
    const auto hide = [](BriefFlag mediaType) {
        Dbs::Options().SetFlag(FlagBank::BriefListMediaType, false, qint32(mediaType));
    };
    hide(BriefFlag::IsStills);
    // The brief isn't for videos, so hiding them must not matter. One visible type is enough to
    // show it, and illustrations are still visible here.
    hide(BriefFlag::IsVideo);
    EXPECT_TRUE(brief.AllowShowInList()) << "the list still shows briefs for illustrations";
    hide(BriefFlag::IsIllustration);
    EXPECT_FALSE(brief.AllowShowInList());
}

TEST_F(AgencyRecords, ABatchForABriefNeedsTheRightToUploadAndSometimesAnExclusiveAccount) {
    Brief brief;
    // The brief accepts both types of media that are tried below, so each refusal must come from
    // the user's rights or account.
    brief.Change([](BriefFields& f) {
        f.Set(BriefFlag::IsStills, true);
        f.Set(BriefFlag::IsIllustration, true);
        f.Set(BriefFlag::ExclusivesOnly, true);
    });
    EXPECT_FALSE(brief.AllowCreateBatch(MediaType::Photo)) << "this user may not upload photos";

    constexpr qint64 CanUploadPhotos = 0x2;
    // This assignment replaces all role flags, so photos are the only thing that the user may
    // upload. The last check depends on this.
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = CanUploadPhotos; });
    EXPECT_FALSE(brief.AllowCreateBatch(MediaType::Photo)) << "this account isn't exclusive";

    // All accounts at Quarrin are exclusive.
    Dbs::Admin().Change([](AdminFields& f) { f.Domain = "quarrin.example"; });
    // Only the domain has changed since the previous refusal, so it alone makes the account
    // exclusive.
    EXPECT_TRUE(brief.AllowCreateBatch(MediaType::Photo));
    EXPECT_FALSE(brief.AllowCreateBatch(MediaType::Illustration)) << "this user may only upload photos";
}

TEST_F(AgencyRecords, ASearchFindsABriefByItsTextAndNotByItsHtmlTags) {
    Brief brief;
    // The text has an attribute, an entity and a list item without a closing tag. The search has
    // to see "Snow & ice" and "Sledges", with the entity decoded and the tags removed.
    brief.Change([](BriefFields& f) { f.Body = "<p class=\"wide\"><b>Snow &amp; ice</b></p><ul><li>Sledges</ul>"; });
    // The last search has its words in the opposite order of the text, since each word is looked
    // up by itself.
    for (const char* wordsInText : {"snow", "& ice", "sledges ice"})
        EXPECT_TRUE(brief.PassesFilter(FilterData(wordsInText))) << wordsInText;
    // None of these occurs in the visible text, not even as a part of a word. A match would mean
    // that the raw HTML was searched.
    for (const char* wordInTags : {"class", "wide", "amp", "li"})
        EXPECT_FALSE(brief.PassesFilter(FilterData(wordInTags))) << wordInTags;
}

TEST_F(AgencyRecords, AfterTheUserMarksABriefTheMarkWillBeSaved) {
    const auto brief = Dbs::Briefs().AddOrUpdate(std::make_shared<Brief>());
    // Clears whatever adding the brief has left behind, so that the last check can only succeed
    // because of the mark.
    Dbs::Briefs().SetDiskDirty(false);
    brief->SetInterestedAndNotify(true);
    EXPECT_TRUE(brief->Is(BriefFlag::Interested));
    EXPECT_TRUE(Dbs::Briefs().DiskDirty());
}

TEST_F(AgencyRecords, ABriefIsFoundByItsIDAndNotByAnEmptyOne) {
    const auto brief = std::make_shared<Brief>();
    // Only this ID is set. A plain comparison of the other one with an empty text would match this
    // brief, and any other that lacks it.
    brief->Change([](BriefFields& f) { f.KRTID = "k1"; });
    Dbs::Briefs().AddOrUpdate(brief);
    EXPECT_EQ(Dbs::Briefs().GetForKRTID("k1"), brief);
    // This brief has no ME ID.
    EXPECT_EQ(Dbs::Briefs().GetForMEID(""), nullptr);
}

// Rewards and activity

TEST_F(AgencyRecords, RewardsAreStoredAndTheLastOneHasTheLatestDate) {
    // Only a collection that was loaded can be saved.
    WaitFor(Dbs::Rewards().UnpersistFromFile());
    EXPECT_EQ(Dbs::Rewards().LastReward(), nullptr);
    // The reward of March is added first. If LastReward went by the order of adding, it would
    // return January. The level equals the month, so it tells later which reward was returned.
    for (const int month : {3, 1}) {
        const auto reward = std::make_shared<Reward>();
        reward->Change([&](RewardFields& f) {
            f.Date = DateTime(2024, month, 1);
            f.RewardLevel = month;
        });
        Dbs::Rewards().AddOrUpdate(reward);
    }
    // This pointer keeps the reward alive after the collections are closed, so the loaded one can
    // be compared with it.
    const auto rewardOfMarch = Dbs::Rewards().LastReward();
    ASSERT_TRUE(WaitFor(Dbs::Rewards().PersistToFile()));

    // Without closing, the checks below could succeed with the records that are still in memory,
    // even if the file was wrong.
    Dbs::Close();
    WaitFor(Dbs::Rewards().UnpersistFromFile());
    EXPECT_EQ(Dbs::Rewards().Count(), 2);
    // Stops the test here if there is no reward, because the next lines dereference it.
    ASSERT_TRUE(Dbs::Rewards().LastReward());
    EXPECT_EQ(Dbs::Rewards().LastReward()->Data().RewardLevel, 3);
    EXPECT_TRUE(Dbs::Rewards().LastReward()->ValuesEqual(*rewardOfMarch));
}

TEST_F(AgencyRecords, TheActivityOfADayIsStoredWithoutTheTime) {
    // Only a collection that was loaded can be saved.
    WaitFor(Dbs::Activities().UnpersistFromFile());
    const DateTime afternoon(2023, 5, 7, 14, 30);
    // The three numbers differ, so a mix-up of the types of media would be noticed.
    constexpr int ImageDownloads = 1, IllustrationDownloads = 2, VideoDownloads = 3;
    Dbs::Activities().RegisterNewEntry(afternoon, ImageDownloads, IllustrationDownloads, VideoDownloads);
    ASSERT_TRUE(WaitFor(Dbs::Activities().PersistToFile()));

    Dbs::Close();
    WaitFor(Dbs::Activities().UnpersistFromFile());
    ASSERT_EQ(Dbs::Activities().Count(), 1);
    const auto activity = *Dbs::Activities().begin();
    EXPECT_EQ(activity->Data().Date, DateTime(2023, 5, 7));
    EXPECT_EQ(activity->Data().VideoDownloads, VideoDownloads);
}

TEST_F(AgencyRecords, OnlyTheFirstActivityOfADayIsStored) {
    auto& activities = Dbs::Activities();
    // The two times are almost 23 hours apart but on the same date, and only the date decides. The
    // second entry is dropped completely: the result stays 1, and becomes neither 9 nor the sum
    // 10.
    const DateTime morning(2023, 5, 7, 1), night(2023, 5, 7, 23, 59);
    constexpr int DownloadsInTheMorning = 1, DownloadsAtNight = 9;
    activities.RegisterNewEntry(morning, DownloadsInTheMorning, 0, 0);
    activities.RegisterNewEntry(night, DownloadsAtNight, 0, 0);
    ASSERT_EQ(activities.Count(), 1);
    EXPECT_EQ((*activities.begin())->Data().ImageDownloads, DownloadsInTheMorning);
}

TEST_F(AgencyRecords, TheActivityOfADayContainsTheViewsOfAllAssets) {
    // RegisterNewEntry has no parameter for views. It adds them up from the catalogue, so the
    // assets must be there before it is called.
    for (const int views : {5, 2}) {
        const auto illustration = std::make_shared<Asset>();
        illustration->SetType(AssetType::Illustration);
        illustration->SetRecentViews(views);
        Dbs::Assets().AddOrUpdate(illustration, true);
    }
    constexpr int NoDownloads = 0;
    Dbs::Activities().RegisterNewEntry(DateTime(2023, 5, 7), NoDownloads, NoDownloads, NoDownloads);
    ASSERT_EQ(Dbs::Activities().Count(), 1);
    EXPECT_EQ((*Dbs::Activities().begin())->Data().IllustrationViews, 5 + 2);
}

TEST_F(AgencyRecords, AnActivityHasNoDifferenceFromItself) {
    AddActivityOfJanuary({.day = 2, .downloads = 12, .views = 5});
    const auto entry = *Dbs::Activities().begin();
    // The difference is an activity of its own, with 5 - 5 = 0 views. The entry needs some views
    // for this, or returning them unchanged would look correct, too.
    EXPECT_EQ(entry->Difference(entry.get())->Data().ImageViews, 0);
}

TEST_F(AgencyRecords, AYearOmitsAFirstEntryWithTheDownloadsOfThePreviousYear) {
    // The agency counts downloads from the beginning of each year. So if the first entry has more of them than the
    // second, it still belongs to the previous year.
    AddActivityOfJanuary({.day = 2, .downloads = 500});
    AddActivityOfJanuary({.day = 3, .downloads = 12});
    AddActivityOfJanuary({.day = 4, .downloads = 13});
    // 500 is more than 12, so day 2 is omitted. 12 is not more than 13, so day 3 stays.
    EXPECT_EQ(GetDays(Dbs::Activities().GetForYear(2023, false, false)), (std::vector{3, 4}));
}

TEST_F(AgencyRecords, TheEntriesOfAYearAreSortedByDate) {
    constexpr bool IsDescending = true;
    // The entries are added out of order, so the sorting can't be skipped. Their downloads rise
    // with the date, 10, 12 and 13, because GetForYear would otherwise omit the first one as part
    // of the previous year.
    AddActivityOfJanuary({.day = 3, .downloads = 12});
    AddActivityOfJanuary({.day = 2, .downloads = 10});
    AddActivityOfJanuary({.day = 4, .downloads = 13});
    EXPECT_EQ(GetDays(Dbs::Activities().GetForYear(2023, false, !IsDescending)), (std::vector{2, 3, 4}));
    EXPECT_EQ(GetDays(Dbs::Activities().GetForYear(2023, false, IsDescending)), (std::vector{4, 3, 2}));
    // A year without entries gives an empty list, and the entries of 2023 must not appear in it.
    EXPECT_EQ(GetDays(Dbs::Activities().GetForYear(2022, false, IsDescending)), std::vector<int>());
}

TEST_F(AgencyRecords, EntriesWithoutViewsCanBeLeftOut) {
    // On such a day, the agency probably hadn't counted the views yet.
    constexpr bool SkipEntriesWithoutViews = true;
    AddActivityOfJanuary({.day = 3, .downloads = 12, .views = 1});
    // Only the views are 0 here. The downloads keep rising, so the rule about the first entry of a
    // year doesn't affect the result.
    AddActivityOfJanuary({.day = 4, .downloads = 13, .views = 0});
    EXPECT_EQ(GetDays(Dbs::Activities().GetForYear(2023, SkipEntriesWithoutViews, false)), std::vector{3});
    EXPECT_EQ(GetDays(Dbs::Activities().GetForYear(2023, !SkipEntriesWithoutViews, false)), (std::vector{3, 4}));
}

} // namespace

} // namespace Velmora

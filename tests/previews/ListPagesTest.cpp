#include "previews/ListPages.h"

#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/CatalogueTest.h"
#include "catalogue/Tags.h"
#include "previews/PageText.h"
#include "runtime/AppEvent.h"
#include "submission/History.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"

namespace Velmora {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

struct StatementAmounts {
    int items = 0;
    int gross = 0;
};

struct NewSale {
    QString masterID;
    /// The day of the year 2021.
    int day;
    int cents;
    /// In hundredths of a percent.
    quint16 rate = 2000;
};

class ListPagesTest : public CatalogueTest {
protected:
    ListPagesTest() { QLocale::setDefault(QLocale(QLocale::English, QLocale::UnitedStates)); }

    ~ListPagesTest() override { QLocale::setDefault(locale_); }

    template <typename T>
    static Html BuildPage(std::vector<std::shared_ptr<T>> records, PreviewMode mode = PreviewMode::Info,
                          ViewSectionID section = ViewSectionID::Assets) {
        return WaitFor(CreateListHTML(MakeSharedList(std::move(records)), section, mode));
    }

    template <typename T>
    static std::string BuildText(std::vector<std::shared_ptr<T>> records, PreviewMode mode = PreviewMode::Info) {
        return GetPageText(BuildPage(std::move(records), mode));
    }

    template <typename T, typename Collection, typename Edit>
    static std::shared_ptr<T> AddRecord(Collection& collection, Edit edit) {
        const auto record = std::make_shared<T>();
        record->Change(edit);
        return collection.AddOrUpdate(record);
    }

    std::shared_ptr<Asset> AddPublishedAsset(const QString& masterID) {
        return AddAsset(batch_, [&](AssetFields& f) {
            f.MasterID = masterID;
            f.Status = AssetStatus::Active;
        });
    }

    static std::shared_ptr<Statement> AddStatement(int month, StatementType type, StatementAmounts amounts = {}) {
        return AddRecord<Statement>(Dbs::Statements(), [&](StatementFields& f) {
            f.Period = DateTime(2021, month, 1);
            f.ContractID = "C1";
            f.Type = type;
            f.ItemCount = amounts.items;
            f.Totals_Gross = amounts.gross;
            f.Actual_GrossRoyalty = amounts.items;
            f.ContributorsPercentage = 10 * month;
        });
    }

    static std::shared_ptr<Sale> AddSale(const Statement& statement, const NewSale& sale) {
        return AddRecord<Sale>(Dbs::Sales(), [&](SaleFields& f) {
            f.AssetMasterID = sale.masterID;
            f.StatementID = statement.ID();
            f.SalesDate = DateTime(2021, 1, 1).AddDays(sale.day - 1);
            f.InvoiceNumber = QString::number(Dbs::Sales().Count());
            f.GrossRoyalty = Money::FromUnits(sale.cents * 1000);
            f.RoyaltyRate = sale.rate;
        });
    }

    static int CountThumbs(const Html& page) {
        return int(page.ToString().count(R"(class="thumb)") - page.ToString().count(R"(class="thumbs)"));
    }

    const QLocale locale_;
    const std::shared_ptr<Batch> batch_ = AddBatch(BatchType::Photo);
};

TEST_F(ListPagesTest, TheStatusOfAnAssetDecidesWhatItsPageShows) {
    const auto asset = AddAsset(batch_, [](AssetFields& f) {
        f.Title = "Dune";
        f.MasterID = "77";
        f.Status = AssetStatus::Rejected;
        f.Keywords.Edit().Texts = {"sand", "beach"};
    });
    const auto review = AddRecord<Review>(Dbs::Reviews(), [&](ReviewFields& f) {
        f.BatchID = batch_->ID();
        f.AssetIDs = {asset->ID()};
        f.Status = ReviewStatus::Rejected;
        f.Note = "Sorry";
    });
    AddRecord<Reason>(Dbs::Reasons(), [&](ReasonFields& f) {
        f.ReviewID = review->ID();
        f.Type = ReasonType::Rejection;
        f.Title = "Focus";
        f.Description = "Too soft";
    });
    EXPECT_EQ(BuildText<Asset>({asset}), "|Dune|Edit|Move|Replace File|Queue for Upload|Web|Delete|77|Rejected"
                                         "|Review|Focus|Too soft|Sorry|Keywords|beach|sand|");
    EXPECT_EQ(BuildText<Review>({review}), "|Photo|Rejected|Rejection|Focus|Too soft|Sorry|");

    asset->SetCoreIsDeleted(true);
    EXPECT_THAT(BuildText<Asset>({asset}), HasSubstr("|Restore|77|Deleted|Rejected|"));
    EXPECT_THAT(GetLinkTargets(BuildPage<Asset>({asset})), testing::Contains("#vl:Undelete:"));

    asset->SetCoreIsDeleted(false);
    asset->SetCoreStatus(AssetStatus::Active);
    EXPECT_THAT(BuildText<Asset>({asset}), testing::AllOf(Not(HasSubstr("Focus")), HasSubstr("|More Information|")));
    EXPECT_THAT(BuildText<Asset>({AddAsset(batch_)}), HasSubstr("|Errors|"));
}

TEST_F(ListPagesTest, ATermThatTheUserHasChosenReplacesItsKeywordOnThePageOfTheAsset) {
    TermRefs meanings;
    for (const char* meaning : {"drum - instrument", "drum - container"})
        meanings.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(meanings.Count() + 1, meaning))->ID());
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>("drum", meanings));
    const auto asset = AddAsset(batch_, [](AssetFields& f) { f.Keywords.Edit().Texts = {"drum", "not looked up"}; });
    EXPECT_THAT(BuildText<Asset>({asset}), HasSubstr("|Keywords|drum|not looked up|"));
    asset->Change([&](AssetFields& f) { f.TermRefs.IDs = {meanings.IDs[0]}; });
    EXPECT_THAT(BuildText<Asset>({asset}), HasSubstr("|Keywords|drum - instrument|not looked up|"));
}

TEST_F(ListPagesTest, ThePageOfAnAssetHasARowForEachFieldThatThePortalShows) {
    const auto video = AddAsset(AddBatch(BatchType::Video));
    video->SetCity("Oslo");
    video->SetProvinceState("Viken");
    video->SetCopyright("Ada");
    video->SetEventID("123456");
    const auto allowAllFields = [&] {
        Dbs::Admin().Change([&](AdminFields& f) {
            auto& rules = f.FieldRestrictions.ByType[video->APIType()].Fields;
            for (const auto& [field, name] : EnumMembers<FieldDef>)
                rules[field] = {};
            rules[FieldDef::ProvinceState].Flags = FieldRestriction::Hidden;
        });
    };
    SetDomain("lumbre.example");
    EXPECT_THAT(BuildText<Asset>({video}),
                testing::AllOf(HasSubstr("|Video codec|Pixel format|"), Not(HasSubstr("Oslo"))));
    allowAllFields();
    EXPECT_THAT(BuildText<Asset>({video}), testing::AllOf(HasSubstr("|City|Oslo|"), HasSubstr("|Brief ID|123456|"),
                                                          Not(HasSubstr("Viken")), Not(HasSubstr("Ada"))));
    SetDomain("quarrin.example");
    allowAllFields();
    AddRecord<Brief>(Dbs::Briefs(), [](BriefFields& f) { f.MEID = "123456"; });
    EXPECT_THAT(BuildText<Asset>({video}), HasSubstr("|Copyright|Ada|"));
    EXPECT_THAT(GetLinkTargets(BuildPage<Asset>({video})), testing::Contains("#vl:ViewBrief:123456"));
    EXPECT_EQ(CountEvents(AppEvent::PreviewFailed), 0) << "a field without a text made the page fail";
}

TEST_F(ListPagesTest, APageShowsAtMostAHundredThumbnailsAndSaysSo) {
    for (const int count : {100, 101}) {
        while (Dbs::Assets().Count() < count)
            AddPublishedAsset({});
        for (const Html& page : {BuildPage(Dbs::Assets().AsList()), BuildPage<Batch>({batch_})}) {
            EXPECT_EQ(CountThumbs(page), 100);
            EXPECT_EQ(page.ToString().contains("only the first 100"), count > 100);
        }
    }
    AddAsset(batch_);
    EXPECT_THAT(BuildText<Batch>({batch_}), HasSubstr("|New|1|Ready|0|In review|0|Active|101|Other|0|Status:|Ready|"));
    const Html both = BuildPage<Batch>({batch_, AddBatch(BatchType::Video)});
    EXPECT_EQ(CountThumbs(both), 1) << "the empty batch has a thumbnail, too";
    // Disabled buttons have the address "#".
    const auto toAsset = testing::StartsWith("#vl:GoToBatch:");
    EXPECT_THAT(GetLinkTargets(both), ElementsAre("#", "#", "#", "#vl:Delete:", toAsset, toAsset))
        << "the cover or its button doesn't lead to the asset";
}

TEST_F(ListPagesTest, StatisticsShowTheSumsOfTheSelectionAndItsNewestSalesFirst) {
    const auto first = AddPublishedAsset("1"), second = AddPublishedAsset("2"), unsold = AddPublishedAsset("3"),
               local = AddAsset(batch_);
    EXPECT_THAT(BuildText<Asset>({first}, PreviewMode::Stats), HasSubstr("There are no sales yet."));

    const auto regular = AddStatement(1, StatementType::Regular), connect = AddStatement(2, StatementType::Connect);
    AddSale(*regular, {.masterID = "1", .day = 5, .cents = 100});
    AddSale(*regular, {.masterID = "2", .day = 9, .cents = 400});
    AddSale(*connect, {.masterID = "1", .day = 7, .cents = 0});
    // These two sales belong to no asset of the catalogue.
    AddSale(*regular, {.masterID = "9", .day = 1, .cents = 900});
    AddSale(*regular, {.masterID = {}, .day = 2, .cents = 800});
    const auto board = AddRecord<Board>(Dbs::Boards(), [](BoardFields& f) { f.AssetMasterIDs = {"1", "9"}; });
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateBoardSales());

    const std::string header = "|Sold|Month|Collection|Gross royalty";
    const std::string all = "|Summary|Downloads|2|Royalty|$5.00|RPD|$2.50|RPA|$1.67|STR|67%|Sales: Regular" + header
                            + "|1/9/2021|2021-01|Unknown|$4.00000|1/5/2021|2021-01|Unknown|$1.00000|Sales: Connect"
                            + header + "|1/7/2021|2021-02|Unknown|$0.00000|";
    EXPECT_EQ(BuildText<Asset>({first, second, unsold, local}, PreviewMode::Stats), "|4 selected" + all);
    EXPECT_EQ(BuildText<Batch>({batch_}, PreviewMode::Stats), "|Photo" + all);
    EXPECT_EQ(BuildText<Asset>({local}, PreviewMode::Stats), "|Summary|Downloads|0|Royalty|$0.00|RPD|$0.00|")
        << "the sale without a master ID was attributed to the asset without one";

    EXPECT_THAT(BuildText<Board>({board}), HasSubstr("|Assets: 1|Not in your catalog: 1|"));
    EXPECT_THAT(BuildText<Board>({board}, PreviewMode::Stats),
                testing::AllOf(HasSubstr("|STR|100%|"), Not(HasSubstr("$9."))));
    EXPECT_THAT(BuildText<Board>({board, board}, PreviewMode::Stats),
                HasSubstr("|Downloads|2|Royalty|$2.00|RPD|$1.00|Sales: Regular" + header
                          + "|1/5/2021|2021-01|Unknown|$1.00000|1/1/2021|2021-01|Unknown|$9.00000|"));
}

TEST_F(ListPagesTest, ALongTableOfSalesShowsOnlyTheNewest) {
    constexpr int MaxRows = 1000;
    const auto statement = AddStatement(1, StatementType::Regular);
    for (int day = 1; day <= MaxRows + 1; ++day)
        AddSale(*statement, {.masterID = "1", .day = day, .cents = 1});
    EXPECT_THAT(
        BuildText<Asset>({AddPublishedAsset("1")}, PreviewMode::Stats),
        testing::AllOf(HasSubstr("only the first 1000"), HasSubstr("|1/2/2021|"), Not(HasSubstr("|1/1/2021|"))));
}

TEST_F(ListPagesTest, ThePageOfATermShowsItsAssetsOnceItsSalesAreAddedUp) {
    const auto term = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(5, "sea"));
    const auto lowSeller = AddPublishedAsset("1"), bestSeller = AddPublishedAsset("2");
    AddPublishedAsset("3");
    const auto statement = AddStatement(1, StatementType::Regular);
    for (const int id : {1, 2, 3})
        AddSale(*statement, {.masterID = QString::number(id), .day = id, .cents = id * 100});
    for (const auto& asset : {lowSeller, bestSeller})
        asset->Change([](AssetFields& f) { f.TermRefs.IDs = {5}; });
    EXPECT_EQ(BuildText<Term>({term}), "");
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateTermSales());
    const auto link = [](const auto& asset) {
        return "#vl:GoToBatch:" + asset->ID().toString(QUuid::WithoutBraces).toStdString();
    };
    EXPECT_THAT(GetLinkTargets(BuildPage<Term>({term})),
                ElementsAre(link(bestSeller), link(bestSeller), link(lowSeller), link(lowSeller)))
        << "the pictures and their buttons don't lead to the assets, the best seller first";
    EXPECT_THAT(BuildText<Term>({term}, PreviewMode::Stats),
                testing::AllOf(HasSubstr("|Royalty|$3.00|"), HasSubstr("$2.00000"), Not(HasSubstr("$3.00000"))));
}

TEST_F(ListPagesTest, ABoardShowsItsAssetsAtOnceAndItsStatisticsOnceItsSalesAreAddedUp) {
    AddPublishedAsset("1");
    const auto statement = AddStatement(1, StatementType::Regular);
    AddSale(*statement, {.masterID = "1", .day = 1, .cents = 100});
    AddSale(*statement, {.masterID = "9", .day = 2, .cents = 700});
    const auto board = AddRecord<Board>(Dbs::Boards(), [](BoardFields& f) { f.AssetMasterIDs = {"1", "9"}; });
    const Html info = BuildPage<Board>({board});
    EXPECT_EQ(CountThumbs(info), 2);
    EXPECT_THAT(info.ToString().toStdString(), HasSubstr(R"(href="#vl:Delete:" title="Delete…")"));
    EXPECT_EQ(BuildText<Board>({board}, PreviewMode::Stats), "");

    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateBoardSales());
    EXPECT_THAT(BuildText<Board>({board}, PreviewMode::Stats),
                testing::AllOf(HasSubstr("|Royalty|$1.00|"), Not(HasSubstr("$7.00000"))));
    EXPECT_THAT(BuildText<Board>({board, board}, PreviewMode::Stats), HasSubstr("$7.00000"));
}

TEST_F(ListPagesTest, ThePayoutOfAMonthCountsOnceEvenIfTwoStatementsContainIt) {
    const auto regular = AddStatement(1, StatementType::Regular, {.items = 100, .gross = 50});
    const auto connect = AddStatement(1, StatementType::Connect, {.items = 20, .gross = 50});
    const auto later = AddStatement(2, StatementType::Regular, {.items = 3, .gross = 7});
    EXPECT_THAT(BuildText<Statement>({connect}),
                HasSubstr("|2021-01|Summary|Sales|20|Gross royalty|$20.00000|License fee|$0.00000|Totals|(Regular)"
                          "|Period|2021-01|Sales|120|Total gross|$50.00000|"));
    EXPECT_THAT(BuildText<Statement>({regular, connect}),
                HasSubstr("|Sales: Regular|100|Sales: Connect|20|Gross royalty|$120.00000|License fee|$0.00000|Totals"
                          "|(Regular)|Sales|120|Total gross|$50.00000|"));
    EXPECT_THAT(BuildText<Statement>({regular, later}), testing::AllOf(HasSubstr("|Sales|123|Total gross|$57.00000|"),
                                                                       HasSubstr("|Contributor percentage|15.00|")));
    Dbs::Statements().Clear();
    EXPECT_THAT(BuildText<Statement>({regular, later}), HasSubstr("|Contributor percentage|–|"));
}

TEST_F(ListPagesTest, OneSaleShowsItsDetailsAndSeveralShowTheirSums) {
    const auto statement = AddStatement(1, StatementType::Regular);
    const auto low = AddSale(*statement, {.masterID = "1", .day = 5, .cents = 125, .rate = 2000}),
               high = AddSale(*statement, {.masterID = "2", .day = 6, .cents = -25, .rate = 4500});
    EXPECT_THAT(BuildText<Sale>({low}), testing::StartsWith("|1/5/2021 · 1.25000|1|Summary|Agency ID of the asset|1|"));
    EXPECT_EQ(BuildText<Sale>({low, high}),
              "|2 selected|Summary|Gross royalty|$1.00000|License fee|$0.00000|Royalty rate|32%|");
    low->Change([](SaleFields& f) {
        f.ProductType = SaleProductType::DACSPayment;
        f.Site = SaleSite::PartnerPortal;
    });
    EXPECT_THAT(BuildText<Sale>({low}), HasSubstr("|DACS|Collective licensing payment|"));
}

TEST_F(ListPagesTest, ThePageOfABriefHasOnlyAllowedCommandsAndAtMostTwelveStars) {
    const auto brief = AddRecord<Brief>(Dbs::Briefs(), [](BriefFields& f) {
        f.RewardPoints = 40;
        f.ExpiresAt = DateTime(2001, 1, 1);
        f.Body = "<p>Wanted</p>";
    });
    Html page = BuildPage<Brief>({brief});
    EXPECT_THAT(GetLinkTargets(page), ElementsAre("#", "#", "#", "#vl:ViewOnKRTSite:", "#vl:Interested:"))
        << "the page offers to create batches, although the account may not upload";
    EXPECT_EQ(page.ToString().count("StarBlackFilled"), 12);
    EXPECT_EQ(page.ToString().count("snippet marked"), 1);
    EXPECT_THAT(GetPageText(page), HasSubstr("|Starts: –|Ends: 1/1/2001|Wanted|"));
    brief->SetCoreInterested(true);
    EXPECT_EQ(GetLinkTargets(BuildPage<Brief>({brief})).back(), "#vl:NotInterested:");
}

TEST_F(ListPagesTest, ThePageOfAReleaseLinksToItsFileOnlyIfTheFileExists) {
    const auto release = AddRecord<Release>(Dbs::Releases(), [&](ReleaseFields& f) {
        f.Name = "Ada";
        f.FilePath = GetTempPath("a #1.PDF");
    });
    EXPECT_THAT(BuildText<Release>({release}),
                testing::AllOf(HasSubstr("|Model release|Date of birth|File|a #1.PDF|Errors|"), HasSubstr("is a PDF")));
    EXPECT_EQ(GetLinkTargets(BuildPage<Release>({release})).size(), 2)
        << "the page has other links than the buttons Edit and Delete";
    ASSERT_TRUE(QFile(release->FilePath()).open(QFile::WriteOnly));
    release->Change([](ReleaseFields& f) { f.Type = ReleaseType::Property; });
    EXPECT_THAT(BuildText<Release>({release}), HasSubstr("|Property release|File|a #1.PDF|This release"));
    EXPECT_THAT(GetLinkTargets(BuildPage<Release>({release})).at(2), testing::EndsWith("/a%20%231.PDF"));
}

TEST_F(ListPagesTest, NewUsersAreWelcomedAndAFailureKeepsTheFinishedPartOfAPage) {
    const auto empty = [] { return GetPageText(BuildPage<Batch>({}, PreviewMode::Info, ViewSectionID::Batches)); };
    SetDomain("quarrin.example");
    EXPECT_THAT(empty(), HasSubstr("Welcome"));
    Dbs::Admin().Change([](AdminFields& f) { f.LastUploadOn = DateTime::UtcNow(); });
    EXPECT_EQ(empty(), "|Nothing is selected|");

    const auto job = std::make_shared<HistoryItem>(HistoryItemType::Upload);
    EXPECT_EQ(BuildText<const HistoryItem>({job, job}), "|2 selected|");

    // The sum of two such amounts is too large for Decimal, so building the page fails.
    const auto huge = AddStatement(1, StatementType::Regular);
    huge->Change(
        [](StatementFields& f) { f.Actual_GrossRoyalty = Decimal(7'000'000'000'000'000'000) * 10'000'000'000; });
    EXPECT_EQ(BuildText<Statement>({huge, huge}), "|2 selected|");
    EXPECT_EQ(CountEvents(AppEvent::AssetsPreviewFailed), 1);
}

} // namespace

} // namespace Velmora

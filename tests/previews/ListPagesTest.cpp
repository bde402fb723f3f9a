#include "previews/ListPages.h"

#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/CatalogueTest.h"
#include "catalogue/Tags.h"
#include "previews/PageText.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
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
    /// The number of sales in the statement, and their royalty in dollars.
    int sales = 0;
    int royalty = 0;
    /// What the agency pays for the whole month, in dollars.
    int payoutOfMonth = 0;
};

struct Rejection {
    QString reason;
    QString explanation = {};
    QString note = {};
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

    /// Returns the text of a page, with a bar between its elements: "|Width|6000|Height|4000|".
    template <typename T>
    static std::string BuildTextWithBars(std::vector<std::shared_ptr<T>> records,
                                         PreviewMode mode = PreviewMode::Info) {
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
            f.ItemCount = amounts.sales;
            f.Actual_GrossRoyalty = amounts.royalty;
            f.Totals_Gross = amounts.payoutOfMonth;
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

    /// Adds a review that has rejected the asset.
    std::shared_ptr<Review> AddRejection(const Asset& asset, const Rejection& rejection) {
        const auto review = AddRecord<Review>(Dbs::Reviews(), [&](ReviewFields& f) {
            f.BatchID = batch_->ID();
            f.AssetIDs = {asset.ID()};
            f.Status = ReviewStatus::Rejected;
            f.Note = rejection.note;
        });
        AddRecord<Reason>(Dbs::Reasons(), [&](ReasonFields& f) {
            f.ReviewID = review->ID();
            f.Type = ReasonType::Rejection;
            f.Title = rejection.reason;
            f.Description = rejection.explanation;
        });
        return review;
    }

    /// Adds a published asset with one sale. If `termID` isn't 0, the asset has this term.
    std::shared_ptr<Asset> AddSoldAsset(const QString& masterID, int cents, qint32 termID = 0) {
        const auto asset = AddPublishedAsset(masterID);
        if (termID != 0)
            asset->Change([&](AssetFields& f) { f.TermRefs.IDs = {termID}; });
        AddSale(*AddStatement(1, StatementType::Regular), {.masterID = masterID, .day = 1, .cents = cents});
        return asset;
    }

    /// Adds up the sales of all assets and boards, as the program does after an import of statements.
    static void AddUpSales() {
        WaitFor(Dbs::Sales().AggregateAssetSales());
        WaitFor(Dbs::Sales().AggregateBoardSales());
    }

    static std::shared_ptr<Board> AddBoard(const QStringList& masterIDs) {
        return AddRecord<Board>(Dbs::Boards(), [&](BoardFields& f) { f.AssetMasterIDs = masterIDs; });
    }

    /// Stores rules of the portal by which assets of this type have all fields.
    static void ShowAllFields(AssetAPIType type) {
        Dbs::Admin().Change([&](AdminFields& f) {
            for (const auto& [field, name] : EnumMembers<FieldDef>)
                f.FieldRestrictions.ByType[type].Fields[field] = {};
        });
    }

    static void ShowAllFieldsExcept(FieldDef hiddenField, AssetAPIType type) {
        ShowAllFields(type);
        Dbs::Admin().Change([&](AdminFields& f) {
            f.FieldRestrictions.ByType[type].Fields[hiddenField].Flags = FieldRestriction::Hidden;
        });
    }

    /// Counts the elements with the class "thumb". The element around all of them has the class "thumbs".
    static int CountThumbs(const Html& page) {
        return int(page.ToString().count(R"(class="thumb)") - page.ToString().count(R"(class="thumbs)"));
    }

    const QLocale locale_;
    const std::shared_ptr<Batch> batch_ = AddBatch(BatchType::Photo);
};

TEST_F(ListPagesTest, ThePageOfARejectedAssetShowsTheReasonAndTheNoteOfTheReview) {
    const auto asset = AddAsset(batch_, [](AssetFields& f) {
        f.Title = "Dune";
        f.MasterID = "77";
        f.Status = AssetStatus::Rejected;
        f.Keywords.Edit().Texts = {"sand", "beach"};
    });
    const auto review = AddRejection(*asset, {.reason = "Focus", .explanation = "Too soft", .note = "Sorry"});
    EXPECT_EQ(BuildTextWithBars<Asset>({asset}), "|Dune|Edit|Move|Replace File|Queue for Upload|Web|Delete|77|Rejected"
                                                 "|Review|Focus|Too soft|Sorry|Keywords|beach|sand|");
    // The review has a page of its own in the list of reviews.
    EXPECT_EQ(BuildTextWithBars<Review>({review}), "|Photo|Rejected|Rejection|Focus|Too soft|Sorry|");
}

TEST_F(ListPagesTest, ADisabledQueueButtonExplainsWhyUnlessTheAssetIsQueued) {
    const auto asset = AddAsset(batch_, [](AssetFields& f) { f.Status = AssetStatus::New; });
    ASSERT_TRUE(asset->HasErrors());
    const auto hasToolTip = [&](Phrase toolTip) {
        const QString button = QStringLiteral(R"(href="#" title="%1")").arg(Env::rsc(toolTip));
        return BuildPage<Asset>({asset}).ToString().contains(button);
    };
    EXPECT_TRUE(hasToolTip(Phrase::CorrectErrorsAndTryAgain));
    asset->SetStatusAndNotify(AssetStatus::Queued);
    EXPECT_TRUE(hasToolTip(Phrase::QueueForUploadLink));
}

TEST_F(ListPagesTest, ThePageOfADeletedAssetOffersToRestoreIt) {
    const auto asset = AddAsset(batch_, [](AssetFields& f) {
        f.MasterID = "77";
        f.Status = AssetStatus::Rejected;
    });
    asset->SetIsDeletedAndNotify(true);
    EXPECT_THAT(BuildTextWithBars<Asset>({asset}), HasSubstr("|Restore|77|Deleted|Rejected|"));
    EXPECT_THAT(GetLinkTargets(BuildPage<Asset>({asset})), testing::Contains("#vl:Undelete:"));
}

TEST_F(ListPagesTest, ThePageOfAnAssetOnSaleShowsMoreInformationInsteadOfAnOlderReview) {
    // The agency has rejected the asset and accepted it later, so the old reason no longer matters.
    const auto asset = AddPublishedAsset("77");
    AddRejection(*asset, {.reason = "Focus"});
    EXPECT_THAT(BuildTextWithBars<Asset>({asset}),
                testing::AllOf(Not(HasSubstr("Focus")), HasSubstr("|More Information|")));
}

TEST_F(ListPagesTest, ThePageOfAnAssetWithoutTitleShowsItsErrors) {
    EXPECT_THAT(BuildTextWithBars<Asset>({AddAsset(batch_)}), HasSubstr("|Errors|"));
}

TEST_F(ListPagesTest, ATermThatTheUserHasChosenReplacesItsKeywordOnThePageOfTheAsset) {
    // The agency's vocabulary has two terms for the keyword "drum".
    TermRefs terms;
    for (const char* text : {"drum - instrument", "drum - container"})
        terms.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(terms.Count() + 1, text))->ID());
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>("drum", terms));
    const auto asset = AddAsset(batch_, [](AssetFields& f) { f.Keywords.Edit().Texts = {"drum", "not looked up"}; });
    EXPECT_THAT(BuildTextWithBars<Asset>({asset}), HasSubstr("|Keywords|drum|not looked up|"));
    const qint32 chosenTerm = terms.IDs[0];
    asset->Change([&](AssetFields& f) { f.TermRefs.IDs = {chosenTerm}; });
    EXPECT_THAT(BuildTextWithBars<Asset>({asset}), HasSubstr("|Keywords|drum - instrument|not looked up|"));
}

TEST_F(ListPagesTest, AnAssetsPageShowsOnlyThoseFieldsThatThePortalHasAndDoesNotHide) {
    SetDomain("lumbre.example");
    const auto video = AddAsset(AddBatch(BatchType::Video));
    video->SetCity("Oslo");
    video->SetProvinceState("Viken");
    video->SetEventID("123456");
    // Before the first sign-in, the program doesn't know which fields the portal has. Then it shows only data of the
    // file.
    EXPECT_THAT(BuildTextWithBars<Asset>({video}),
                testing::AllOf(HasSubstr("|Video codec|Pixel format|"), Not(HasSubstr("Oslo"))));
    ShowAllFieldsExcept(FieldDef::ProvinceState, video->APIType());
    EXPECT_THAT(BuildTextWithBars<Asset>({video}),
                testing::AllOf(HasSubstr("|City|Oslo|"), HasSubstr("|Brief ID|123456|"), Not(HasSubstr("Viken"))));
    EXPECT_EQ(CountEvents(AppEvent::PreviewFailed), 0) << "the page failed at one of the many empty fields";
}

TEST_F(ListPagesTest, TheCopyrightOfAnAssetAppearsOnlyInAccountsOfQuarrin) {
    // An account belongs to one of the agency's two sites, Quarrin or Lumbre. Only Quarrin uses the copyright, even if
    // the portal has this field for both.
    const auto video = AddAsset(AddBatch(BatchType::Video));
    video->SetCopyright("Ada");
    const auto buildPageInAccountOf = [&](const char* domain) {
        SetDomain(domain);
        ShowAllFields(video->APIType());
        return BuildTextWithBars<Asset>({video});
    };
    EXPECT_THAT(buildPageInAccountOf("lumbre.example"), Not(HasSubstr("Ada")));
    EXPECT_THAT(buildPageInAccountOf("quarrin.example"), HasSubstr("|Copyright|Ada|"));
    EXPECT_EQ(CountEvents(AppEvent::PreviewFailed), 0) << "the page failed at one of the many empty fields";
}

TEST_F(ListPagesTest, TheBriefIDOfAnAssetIsALinkToTheBrief) {
    SetDomain("quarrin.example");
    const QString briefID = "123456";
    AddRecord<Brief>(Dbs::Briefs(), [&](BriefFields& f) { f.MEID = briefID; });
    // An asset that was made for a brief has the brief's ID in its field "event ID".
    const auto video = AddAsset(AddBatch(BatchType::Video));
    video->SetEventID(briefID);
    ShowAllFields(video->APIType());
    EXPECT_THAT(GetLinkTargets(BuildPage<Asset>({video})), testing::Contains("#vl:ViewBrief:123456"));
}

TEST_F(ListPagesTest, APageShowsAtMostAHundredThumbnailsAndSaysSo) {
    for (const int assetCount : {100, 101}) {
        while (Dbs::Assets().Count() < assetCount)
            AddPublishedAsset({});
        const Html pageOfAssets = BuildPage(Dbs::Assets().AsList()), pageOfBatch = BuildPage<Batch>({batch_});
        for (const Html& page : {pageOfAssets, pageOfBatch}) {
            EXPECT_EQ(CountThumbs(page), 100);
            EXPECT_EQ(page.ToString().contains("only the first 100"), assetCount > 100) << assetCount << " assets";
        }
    }
}

TEST_F(ListPagesTest, ThePageOfABatchCountsItsAssetsByStatus) {
    AddPublishedAsset({});
    AddPublishedAsset({});
    const auto newAsset = AddAsset(batch_);
    // The batch has a status of its own, which follows the numbers.
    EXPECT_THAT(BuildTextWithBars<Batch>({batch_}),
                HasSubstr("|New|1|Ready|0|In review|0|Active|2|Other|0|Status:|Ready|"));
}

TEST_F(ListPagesTest, ThePageOfSeveralBatchesShowsTheFirstAssetOfEachBatchWithALinkToIt) {
    AddPublishedAsset({});
    const auto emptyBatch = AddBatch(BatchType::Video);
    const Html page = BuildPage<Batch>({batch_, emptyBatch});
    EXPECT_EQ(CountThumbs(page), 1) << "not only the batch with an asset has a picture";
    // The page begins with four buttons. Of their commands, only "Delete" works with several batches. The other buttons
    // are disabled, so their address is "#".
    const std::string disabled = "#", deleteBatches = "#vl:Delete:";
    // The link "GoToBatch" shows an asset in the list of its batch.
    const auto showAsset = testing::StartsWith("#vl:GoToBatch:");
    EXPECT_THAT(GetLinkTargets(page), ElementsAre(disabled, disabled, disabled, deleteBatches, showAsset, showAsset))
        << "the picture or the button below it doesn't lead to the asset";
}

TEST_F(ListPagesTest, TheStatisticsOfAnAssetSayThatTheCatalogueHasNoSales) {
    EXPECT_THAT(BuildTextWithBars<Asset>({AddPublishedAsset("1")}, PreviewMode::Stats),
                HasSubstr("There are no sales yet."));
}

TEST_F(ListPagesTest, TheStatisticsOfAssetsAndBatchesShowSumsAndTheNewestSalesFirst) {
    // Two of four published assets have been sold, for $2 and $4.
    const auto first = AddPublishedAsset("1"), second = AddPublishedAsset("2"), unsold = AddPublishedAsset("3"),
               alsoUnsold = AddPublishedAsset("4"), notPublished = AddAsset(batch_);
    const auto regular = AddStatement(1, StatementType::Regular), connect = AddStatement(2, StatementType::Connect);
    AddSale(*regular, {.masterID = "1", .day = 5, .cents = 200});
    AddSale(*regular, {.masterID = "2", .day = 9, .cents = 400});
    // Connect sales have a table of their own and don't count as downloads.
    AddSale(*connect, {.masterID = "1", .day = 7, .cents = 0});
    // This sale doesn't belong to any of the assets, so it must not appear.
    const QString notInCatalogue = "9";
    AddSale(*regular, {.masterID = notInCatalogue, .day = 1, .cents = 900});
    AddUpSales();

    const std::string royaltyPerDownload = "|RPD|$3.00", royaltyPerPublishedAsset = "|RPA|$1.50",
                      shareOfPublishedAssetsThatWereSold = "|STR|50%";
    const std::string summary = "|Summary|Downloads|2|Royalty|$6.00" + royaltyPerDownload + royaltyPerPublishedAsset
                                + shareOfPublishedAssetsThatWereSold;
    const std::string header = "|Sold|Month|Collection|Gross royalty";
    const std::string regularSales =
        "|Sales: Regular" + header + "|1/9/2021|2021-01|Unknown|$4.00000" + "|1/5/2021|2021-01|Unknown|$2.00000";
    const std::string connectSales = "|Sales: Connect" + header + "|1/7/2021|2021-02|Unknown|$0.00000|";
    EXPECT_EQ(BuildTextWithBars<Asset>({first, second, unsold, alsoUnsold, notPublished}, PreviewMode::Stats),
              "|5 selected" + summary + regularSales + connectSales);
    EXPECT_EQ(BuildTextWithBars<Batch>({batch_}, PreviewMode::Stats), "|Photo" + summary + regularSales + connectSales)
        << "the batch has other statistics than its assets";
}

TEST_F(ListPagesTest, ASaleWithoutMasterIDDoesNotBelongToAnAssetWithoutMasterID) {
    // The master ID connects sales with their asset. New assets don't have one yet.
    const auto asset = AddAsset(batch_);
    const auto statement = AddStatement(1, StatementType::Regular);
    AddSale(*statement, {.masterID = {}, .day = 2, .cents = 800});
    AddUpSales();
    EXPECT_EQ(BuildTextWithBars<Asset>({asset}, PreviewMode::Stats), "|Summary|Downloads|0|Royalty|$0.00|RPD|$0.00|");
}

TEST_F(ListPagesTest, ATableShowsOnlyTheNewestThousandSales) {
    constexpr int MaxRows = 1000;
    const auto statement = AddStatement(1, StatementType::Regular);
    for (int day = 1; day <= MaxRows + 1; ++day)
        AddSale(*statement, {.masterID = "1", .day = day, .cents = 1});
    const std::string text = BuildTextWithBars<Asset>({AddPublishedAsset("1")}, PreviewMode::Stats);
    EXPECT_THAT(text, HasSubstr("only the first 1000"));
    EXPECT_THAT(text, HasSubstr("|1/2/2021|"));
    EXPECT_THAT(text, Not(HasSubstr("|1/1/2021|"))) << "the table contains the oldest sale, too";
}

TEST_F(ListPagesTest, ThePageOfATermIsEmptyUntilItsSalesAreAddedUp) {
    const auto term = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(5, "sea"));
    AddSoldAsset("1", /*cents*/ 100, term->ID());
    EXPECT_EQ(BuildTextWithBars<Term>({term}), "");
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateTermSales());
    EXPECT_THAT(BuildTextWithBars<Term>({term}), HasSubstr("|sea|"));
}

TEST_F(ListPagesTest, ThePageOfATermShowsTheAssetsThatHaveItWithTheBestSellerFirst) {
    const auto term = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(5, "sea"));
    const auto lowSeller = AddSoldAsset("1", /*cents*/ 100, term->ID());
    const auto bestSeller = AddSoldAsset("2", /*cents*/ 200, term->ID());
    const auto withoutTerm = AddSoldAsset("3", /*cents*/ 900);
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateTermSales());

    const auto link = [](const auto& asset) {
        return "#vl:GoToBatch:" + asset->ID().toString(QUuid::WithoutBraces).toStdString();
    };
    // Each asset has two links: its picture and a button.
    EXPECT_THAT(GetLinkTargets(BuildPage<Term>({term})),
                ElementsAre(link(bestSeller), link(bestSeller), link(lowSeller), link(lowSeller)));
}

TEST_F(ListPagesTest, TheStatisticsOfATermAreAboutTheAssetsThatHaveIt) {
    const auto term = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(5, "sea"));
    AddSoldAsset("1", /*cents*/ 100, term->ID());
    AddSoldAsset("2", /*cents*/ 200, term->ID());
    const auto withoutTerm = AddSoldAsset("3", /*cents*/ 900);
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateTermSales());

    const std::string statistics = BuildTextWithBars<Term>({term}, PreviewMode::Stats);
    EXPECT_THAT(statistics, HasSubstr("|Royalty|$3.00|")) << "not the sum of the two assets";
    EXPECT_THAT(statistics, HasSubstr("$2.00000")) << "the table lacks a sale";
    EXPECT_THAT(statistics, Not(HasSubstr("$9."))) << "the table contains the sale of the asset without the term";
}

TEST_F(ListPagesTest, ThePageOfABoardShowsItsAssetsEvenIfTheCatalogueLacksThem) {
    AddPublishedAsset("1");
    const QString notInCatalogue = "9";
    const auto board = AddBoard({"1", notInCatalogue});
    const Html page = BuildPage<Board>({board});
    EXPECT_EQ(CountThumbs(page), 2);
    EXPECT_THAT(GetPageText(page), HasSubstr("|Assets: 1|Not in your catalog: 1|"));
    EXPECT_THAT(page.ToString().toStdString(), HasSubstr(R"(href="#vl:Delete:" title="Delete…")"))
        << "the page has no link that deletes the board";
}

TEST_F(ListPagesTest, TheStatisticsOfABoardAreEmptyUntilItsSalesAreAddedUp) {
    // Otherwise, the page would say that the board has earned nothing.
    AddPublishedAsset("1");
    const auto board = AddBoard({"1"});
    AddSale(*AddStatement(1, StatementType::Regular), {.masterID = "1", .day = 1, .cents = 100});
    EXPECT_EQ(BuildTextWithBars<Board>({board}, PreviewMode::Stats), "");
    AddUpSales();
    EXPECT_THAT(BuildTextWithBars<Board>({board}, PreviewMode::Stats), HasSubstr("|Royalty|$1.00|"));
}

TEST_F(ListPagesTest, TheStatisticsOfABoardIgnoreSalesOfAssetsThatTheCatalogueLacks) {
    // A board on the agency's site may also contain assets that aren't in the user's catalogue.
    const QString inCatalogue = "1", notInCatalogue = "9";
    AddPublishedAsset(inCatalogue);
    const auto board = AddBoard({inCatalogue, notInCatalogue});
    const auto statement = AddStatement(1, StatementType::Regular);
    AddSale(*statement, {.masterID = inCatalogue, .day = 5, .cents = 100});
    AddSale(*statement, {.masterID = notInCatalogue, .day = 1, .cents = 900});
    AddUpSales();

    const std::string page = BuildTextWithBars<Board>({board}, PreviewMode::Stats);
    EXPECT_THAT(page, HasSubstr("|Royalty|$1.00|"));
    // STR is the share of assets that have been sold.
    EXPECT_THAT(page, HasSubstr("|STR|100%|")) << "the asset that the catalogue lacks counts as unsold";
    EXPECT_THAT(page, Not(HasSubstr("$9."))) << "the table lists the sale of the asset that the catalogue lacks";
}

TEST_F(ListPagesTest, TheStatisticsOfSeveralBoardsListSalesOfAssetsThatTheCatalogueLacksButDoNotAddThemUp) {
    const QString inCatalogue = "1", notInCatalogue = "9";
    AddPublishedAsset(inCatalogue);
    const auto board = AddBoard({inCatalogue, notInCatalogue}), otherBoard = AddBoard({inCatalogue});
    const auto statement = AddStatement(1, StatementType::Regular);
    AddSale(*statement, {.masterID = inCatalogue, .day = 5, .cents = 100});
    AddSale(*statement, {.masterID = notInCatalogue, .day = 1, .cents = 900});
    AddUpSales();

    // The sale for $1 counts for both boards, and that for $9 for neither. But the table lists each of them once.
    const std::string sums = "|Downloads|2|Royalty|$2.00|RPD|$1.00";
    const std::string tableHeader = "|Sales: Regular|Sold|Month|Collection|Gross royalty";
    const std::string saleInCatalogue = "|1/5/2021|2021-01|Unknown|$1.00000",
                      saleNotInCatalogue = "|1/1/2021|2021-01|Unknown|$9.00000";
    EXPECT_THAT(BuildTextWithBars<Board>({board, otherBoard}, PreviewMode::Stats),
                HasSubstr(sums + tableHeader + saleInCatalogue + saleNotInCatalogue + '|'));
}

TEST_F(ListPagesTest, ThePayoutOfAMonthCountsOnceEvenIfTwoStatementsContainIt) {
    // The agency sends two statements a month: one for regular sales, and one for Connect sales. Each has its own sales
    // and their royalty. But both repeat the same payout, which is for the whole month.
    const auto regular = AddStatement(1, StatementType::Regular, {.sales = 100, .royalty = 80, .payoutOfMonth = 50});
    const auto connect = AddStatement(1, StatementType::Connect, {.sales = 20, .royalty = 9, .payoutOfMonth = 50});
    const auto february = AddStatement(2, StatementType::Regular, {.sales = 3, .royalty = 2, .payoutOfMonth = 7});

    // The first part of a page adds up the selected statements. The second part is about the whole months to which they
    // belong, with the sales of all statements. Its heading is always "Totals (Regular)", and "Total gross" is the
    // payout.
    EXPECT_THAT(BuildTextWithBars<Statement>({connect}),
                HasSubstr("|2021-01|Summary|Sales|20|Gross royalty|$9.00000|License fee|$0.00000"
                          "|Totals|(Regular)|Period|2021-01|Sales|120|Total gross|$50.00000|"));
    EXPECT_THAT(BuildTextWithBars<Statement>({regular, connect}),
                HasSubstr("|Sales: Regular|100|Sales: Connect|20|Gross royalty|$89.00000|License fee|$0.00000"
                          "|Totals|(Regular)|Sales|120|Total gross|$50.00000|"))
        << "perhaps the payout of $50 was counted twice";
    EXPECT_THAT(BuildTextWithBars<Statement>({regular, february}), HasSubstr("|Sales|123|Total gross|$57.00000|"))
        << "not the payouts of January and February";
}

TEST_F(ListPagesTest, ThePageOfSeveralStatementsShowsTheAverageOfTheirPercentages) {
    const auto january = AddStatement(1, StatementType::Regular), february = AddStatement(2, StatementType::Regular);
    january->Change([](StatementFields& f) { f.ContributorsPercentage = 10; });
    february->Change([](StatementFields& f) { f.ContributorsPercentage = 20; });
    EXPECT_THAT(BuildTextWithBars<Statement>({january, february}), HasSubstr("|Contributor percentage|15.00|"));
    // The page may be built just after the selected statements have been deleted.
    Dbs::Statements().Clear();
    EXPECT_THAT(BuildTextWithBars<Statement>({january, february}), HasSubstr("|Contributor percentage|–|"));
}

TEST_F(ListPagesTest, ThePageOfASaleShowsItsDetails) {
    const auto sale =
        AddSale(*AddStatement(1, StatementType::Regular), {.masterID = "77", .day = 5, .cents = 125, .rate = 2000});
    EXPECT_THAT(BuildTextWithBars<Sale>({sale}),
                testing::StartsWith("|1/5/2021 · 1.25000|77|Summary|Agency ID of the asset|77|"));
}

TEST_F(ListPagesTest, ThePageOfSeveralSalesShowsTheirSumAndTheirAverageRate) {
    const auto statement = AddStatement(1, StatementType::Regular);
    // The rates are 20 % and 45 %. Their average, 32.5 %, is rounded to an even number.
    const auto sale = AddSale(*statement, {.masterID = "1", .day = 5, .cents = 125, .rate = 2000}),
               refund = AddSale(*statement, {.masterID = "2", .day = 6, .cents = -25, .rate = 4500});
    EXPECT_EQ(BuildTextWithBars<Sale>({sale, refund}),
              "|2 selected|Summary|Gross royalty|$1.00000|License fee|$0.00000|Royalty rate|32%|");
}

TEST_F(ListPagesTest, ThePageOfACollectiveLicensingPaymentExplainsWhatThatIs) {
    const auto payment = AddSale(*AddStatement(1, StatementType::Regular), {.masterID = "1", .day = 5, .cents = 125});
    // The society DACS makes such payments. They don't belong to a single asset.
    payment->Change([](SaleFields& f) {
        f.ProductType = SaleProductType::DACSPayment;
        f.Site = SaleSite::PartnerPortal;
    });
    EXPECT_THAT(BuildTextWithBars<Sale>({payment}), HasSubstr("|DACS|Collective licensing payment|"));
}

TEST_F(ListPagesTest, ThePageOfABriefOffersNoBatchToAnAccountThatMayNotUpload) {
    const auto brief = AddRecord<Brief>(Dbs::Briefs(), [](BriefFields& f) { f.Title = "Herons"; });
    // The first three buttons create a batch for photos, videos or illustrations. Disabled ones have the address "#".
    EXPECT_THAT(GetLinkTargets(BuildPage<Brief>({brief})),
                ElementsAre("#", "#", "#", "#vl:ViewOnKRTSite:", "#vl:Interested:"));
}

TEST_F(ListPagesTest, ThePageOfABriefHasAStarForEachRewardPointButAtMostTwelve) {
    const auto brief = AddRecord<Brief>(Dbs::Briefs(), [](BriefFields& f) { f.RewardPoints = 40; });
    EXPECT_EQ(BuildPage<Brief>({brief}).ToString().count("StarBlackFilled"), 12);
}

TEST_F(ListPagesTest, ThePageOfABriefThatHasEndedMarksTheDateOfItsEnd) {
    const auto brief = AddRecord<Brief>(Dbs::Briefs(), [](BriefFields& f) {
        f.ExpiresAt = DateTime(2001, 1, 1);
        f.Body = "<p>Wanted</p>";
    });
    const Html page = BuildPage<Brief>({brief});
    EXPECT_THAT(GetPageText(page), HasSubstr("|Starts: –|Ends: 1/1/2001|Wanted|"));
    EXPECT_EQ(page.ToString().count("snippet marked"), 1) << "not only the date is marked";
}

TEST_F(ListPagesTest, TheUserCanTakeBackTheInterestInABriefOnItsPage) {
    const auto brief = AddRecord<Brief>(Dbs::Briefs(), [](BriefFields& f) { f.Title = "Herons"; });
    // The last link of the page changes whether the user is interested.
    EXPECT_EQ(GetLinkTargets(BuildPage<Brief>({brief})).back(), "#vl:Interested:");
    brief->SetInterestedAndNotify(true);
    EXPECT_EQ(GetLinkTargets(BuildPage<Brief>({brief})).back(), "#vl:NotInterested:");
}

TEST_F(ListPagesTest, ThePageOfAReleaseLinksToItsFileOnlyIfTheFileExists) {
    const auto release =
        AddRecord<Release>(Dbs::Releases(), [&](ReleaseFields& f) { f.FilePath = GetTempPath("a #1.PDF"); });
    EXPECT_EQ(GetLinkTargets(BuildPage<Release>({release})).size(), 2)
        << "the page has other links than the buttons Edit and Delete";
    ASSERT_TRUE(QFile(release->FilePath()).open(QFile::WriteOnly));
    EXPECT_THAT(GetLinkTargets(BuildPage<Release>({release})).at(2), testing::EndsWith("/a%20%231.PDF"));
}

TEST_F(ListPagesTest, OnlyThePageOfAModelReleaseHasADateOfBirth) {
    const auto release = AddRecord<Release>(Dbs::Releases(), [&](ReleaseFields& f) {
        f.Name = "Ada";
        f.FilePath = GetTempPath("ada.pdf");
    });
    const std::string pageOfModel = BuildTextWithBars<Release>({release});
    EXPECT_THAT(pageOfModel, HasSubstr("|Model release|Date of birth|File|ada.pdf|Errors|"));
    EXPECT_THAT(pageOfModel, HasSubstr("is a PDF")) << "the page doesn't say why it has no picture of the release";
    release->Change([](ReleaseFields& f) { f.Type = ReleaseType::Property; });
    EXPECT_THAT(BuildTextWithBars<Release>({release}), HasSubstr("|Property release|File|ada.pdf|This release"));
}

TEST_F(ListPagesTest, TheListOfBatchesWelcomesUsersUntilTheirFirstUpload) {
    const auto buildPageWithoutSelection = [] {
        return GetPageText(BuildPage<Batch>({}, PreviewMode::Info, ViewSectionID::Batches));
    };
    // Accounts of the agency's other site aren't welcomed.
    SetDomain("quarrin.example");
    EXPECT_THAT(buildPageWithoutSelection(), HasSubstr("Welcome"));
    const DateTime firstUpload = DateTime::UtcNow();
    Dbs::Admin().Change([&](AdminFields& f) { f.LastUploadOn = firstUpload; });
    EXPECT_EQ(buildPageWithoutSelection(), "|Nothing is selected|");
}

TEST_F(ListPagesTest, ThePageOfSeveralHistoryEntriesShowsOnlyTheirNumber) {
    const auto upload = std::make_shared<HistoryItem>(HistoryItemType::Upload);
    EXPECT_EQ(BuildTextWithBars<const HistoryItem>({upload, upload}), "|2 selected|");
}

TEST_F(ListPagesTest, IfBuildingAPageFailsItsFinishedPartIsShownAndTheFailureReported) {
    // The sum of two such amounts is too large for Decimal. The page has only its heading by then.
    const auto statement = AddStatement(1, StatementType::Regular);
    statement->Change(
        [](StatementFields& f) { f.Actual_GrossRoyalty = Decimal(7'000'000'000'000'000'000) * 10'000'000'000; });
    EXPECT_EQ(BuildTextWithBars<Statement>({statement, statement}), "|2 selected|");
    EXPECT_EQ(CountEvents(AppEvent::AssetsPreviewFailed), 1);
}

} // namespace

} // namespace Velmora

#include "agency/Activities.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "pages/PagesTest.h"
#include "previews/PreviewMode.h"
#include "runtime/Literals.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/NSVLViewController.h"
#include "support/SampleCatalogue.h"

namespace Velmora {

namespace {

/// Tests the page of charts, which shows a card for each chart. An error in its scripts makes the test fail.
class ChartsTest : public PagesTest {
protected:
    static StatsOption Preset() { return Dbs::Options().View(ViewSectionID::Stats).StatsOptions.Active(); }

    static void ChangePreset(const std::function<void(StatsOption&)>& edit) {
        Dbs::Options().EditViewSettings(ViewSectionID::Stats,
                                        [&](ViewSection& view) { edit(view.StatsOptions.Active()); });
    }

    static void ShowAllCharts() {
        ChangePreset([](StatsOption& preset) {
            for (auto& [id, chart] : preset.charts)
                chart.show = true;
        });
    }

    /// Adds sales for $102.25. In January 2021, there is one in Germany and one in an unknown place. In March, there is
    /// one in Alaska with its partial refund. Each is the sale of another asset.
    static void AddSalesInJanuaryAndMarch() {
        const auto statement = std::make_shared<Statement>();
        statement->Change([](StatementFields& f) { f.Period = DateTime(2021, 4, 1); });
        Dbs::Statements().AddOrUpdate(statement);
        const qint16 germany = Refs::GetUnifiedCountryStateIndex(Refs::Countries().GetForIsoCode("DE"), nullptr);
        const qint16 alaska = Refs::GetUnifiedCountryStateIndex(nullptr, Refs::USStates().GetForIsoCode("AK"));

        const struct {
            int month;
            const char* royalty;
            const char* invoice;
            const char* masterID;
            qint16 place;
        } lines[] = {
            {.month = 1, .royalty = "100.004", .invoice = "A", .masterID = "1", .place = germany},
            {.month = 1, .royalty = "0.246", .invoice = "B", .masterID = ScriptInText, .place = -1},
            {.month = 3, .royalty = "5", .invoice = "C", .masterID = "2", .place = alaska},
            {.month = 3, .royalty = "-3", .invoice = "C", .masterID = "2", .place = alaska},
        };

        std::vector<std::shared_ptr<const SaleFields>> sales;
        for (const auto& [month, royalty, invoice, masterID, place] : lines)
            sales.push_back(
                std::make_shared<const SaleFields>(SaleFields{.StatementID = statement->ID(),
                                                              .SalesDate = DateTime(2021, month, 15),
                                                              .GrossRoyalty = Money(Decimal::FromLiteral(royalty)),
                                                              .InvoiceNumber = invoice,
                                                              .AssetMasterID = masterID,
                                                              .Territory = place}));
        WaitFor(Dbs::Sales().Add(sales));
    }

    bool OpenCharts(const QString& state = "charts") {
        OpenSection(UISection::Stats);
        window_.CurrentPane()->SetPreviewMode(PreviewMode::StatsCharts);
        return WaitForCondition("document.body?.dataset.state === '" + state + '\'', WebViews::Charts);
    }

    /// Resizes the window, and waits until the charts have been drawn for its new width.
    bool ResizeAndWaitForCharts(int width) {
        window_.Window().resize(width, 900);
        const auto drawn = QStringLiteral("innerWidth === %1 && drawnWidth === innerWidth");
        return WaitForCondition(drawn.arg(Host(WebViews::Charts).width()), WebViews::Charts);
    }

    /// Waits until the charts have reacted to a change of their size.
    bool WaitForChartsToReactToSize() {
        // The page calls this observer after those of the charts, because it's newer.
        EvaluateInCharts("new ResizeObserver(() => window.isLaidOut = true).observe(document.body)");
        return WaitForCondition("window.isLaidOut", WebViews::Charts);
    }

    /// Stores the data that the program has sent to the page in the variable `storedData`.
    static void StoreDataOfPage() {
        // The page has converted the data, so convert them back. One sale is enough.
        EvaluateInCharts("firstSale = [...sums.rows.cells.slice(0, FIELD_COUNT)]");
        EvaluateInCharts("storedData = JSON.stringify({...sums.data, sales: [firstSale]})");
    }

    static std::string EvaluateInCharts(const QString& script) {
        return Evaluate("String(" + script + ')', WebViews::Charts).toString().toStdString();
    }

    /// Returns the CSS selector of a part of a chart's card. Without `part`, it's the whole card.
    static QString GetSelector(ChartID id, const QString& part = {}) {
        return QStringLiteral("#chart%1 ").arg(int(id)) + part;
    }

    /// Returns a script whose value is the element that matches the selector.
    static QString GetElementScript(const QString& selector) { return "document.querySelector('" + selector + "')"; }

    /// Returns a script whose value is the chart, an object of the library ECharts.
    static QString GetChartScript(ChartID id) {
        return "echarts.getInstanceByDom(" + GetElementScript(GetSelector(id, ".plot")) + ')';
    }

    static void ClickInCharts(const QString& selector) { EvaluateInCharts(GetElementScript(selector) + ".click()"); }

    /// Focuses and clicks a button, like a mouse, without scrolling. The page stores it in the variable
    /// `clickedButton`.
    static void FocusAndClick(const QString& selector) {
        EvaluateInCharts("clickedButton = " + GetElementScript(selector));
        EvaluateInCharts("clickedButton.focus({preventScroll: true})");
        EvaluateInCharts("clickedButton.click()");
    }

    /// Chooses all charts that are still hidden from the page's menu.
    static void ShowHiddenCharts() {
        EvaluateInCharts("document.querySelectorAll('#menu input:not(:checked)').forEach(box => box.click())");
    }

    /// Returns the values of a chart's columns, from left to right.
    static std::string GetDrawnValues(ChartID id, const QString& unit = "1") {
        return EvaluateInCharts(GetChartScript(id) + ".getOption().series[0].data.map(d => (d?.value ?? d) / " + unit
                                + ')');
    }

    /// Returns the values of a chart's columns in dollars. The page calculates with 1/100,000 of a dollar.
    static std::string GetDrawnDollars(ChartID id) { return GetDrawnValues(id, "100000"); }

    /// Returns a text such as "18 names, 0 overlap". The first number counts the names that a chart draws for its
    /// columns or bars. The second one counts those that are too close to the previous name.
    static std::string CountDrawnNames(ChartID id) {
        Evaluate(R"(countNames = chart => {
            const texts = chart.getZr().storage.getDisplayList().filter(({type, style}) =>
                type === 'tspan' && /^[A-Z]/.test(style.text));
            const place = text => {
                const [cos, sin, , , x, y] = text.transform ?? [1, 0, 0, 1, 0, 0];
                return {x: x + text.style.x, y: y + text.style.y, isSlanted: Math.abs(sin) > 0.1};
            };
            const overlaps = texts.slice(1).filter((text, i) => {
                const [before, here] = [texts[i], text].map(place);
                if (Math.abs(here.y - before.y) > 12)
                    return false;
                const distance = Math.abs(here.x - before.x);
                return here.isSlanted ? distance < 14 : distance < text.getBoundingRect().width;
            });
            return `${texts.length} names, ${overlaps.length} overlap`;
        })",
                 WebViews::Charts);
        return EvaluateInCharts("countNames(" + GetChartScript(id) + ')');
    }

    /// Returns how many visible cards have a chart.
    static std::string CountDrawnCharts() {
        return EvaluateInCharts("document.querySelectorAll('.chart-card:not([hidden]) .body:not(:empty)').length");
    }

    /// Returns the groups of a metric with their royalties, such as "Unknown $2.25,May 2019 $100.00".
    static std::string GetRoyaltiesBy(const QString& metric) {
        return EvaluateInCharts(
            QStringLiteral("sums.getGroups(Metric.%1).map(group => getGroupName(sums, Metric.%1, group.key) + ' ' + "
                           "formatValue(Metric.Royalties, group))")
                .arg(metric));
    }

    /// Creates two functions in the page. `createRow` returns a sale, which is a list of 20 numbers. `canRead` returns
    /// false if the page refuses the data.
    static void DefineDataScripts() {
        Evaluate(R"(
            createRow = ({firstColumn = 2024, royalty = 100, lastColumn = 0}) =>
                [firstColumn, ...Array(7).fill(2024), royalty, ...Array(10).fill(0), lastColumn];
            canRead = json => { try { readStats(json); } catch { return false; } return true; };
        )",
                 WebViews::Charts);
    }

    /// Opens the page of uploads for a user who sells through Lumbre, after a sync.
    void OpenUploads() {
        SampleCatalogue({.assets = 400}).Fill();
        Dbs::Admin().Change([](AdminFields& f) {
            f.Domain = Literals::LumbreDomain.toString();
            f.Roles.RoleFlags = ExclusiveToLumbre;
            f.LastSyncOn = DateTime::Now();
        });
        OpenSection(UISection::Stats);
        ASSERT_TRUE(WaitForCondition("document.querySelectorAll('[data-kind=uploads] canvas').length === 1"))
            << "the page doesn't show its chart";
    }

    static std::string GetText(const QString& selector) {
        return EvaluateInCharts(GetElementScript(selector) + ".innerText.replace(/\\s+/g, ' ')");
    }

    /// Returns the text of a part of a chart's card.
    static std::string GetText(ChartID id, const QString& selector) { return GetText(GetSelector(id, selector)); }

    /// Adds a sale in each of the first `count` countries.
    static void AddSalesInCountries(int count) {
        std::vector<std::shared_ptr<const SaleFields>> sales;
        for (const Country& country : Refs::Countries().List() | std::views::take(count))
            sales.push_back(std::make_shared<const SaleFields>(
                SaleFields{.StatementID = (*Dbs::Statements().begin())->ID(),
                           .SalesDate = DateTime(2021, 1, 1),
                           .InvoiceNumber = country.IsoCode,
                           .Territory = Refs::GetUnifiedCountryStateIndex(&country, nullptr)}));
        WaitFor(Dbs::Sales().Add(sales));
    }

    /// Adds a sale in each of `count` months, beginning with January 2021. Each month has higher royalties than the one
    /// before.
    static void AddSalesInMonths(int count) {
        std::vector<std::shared_ptr<const SaleFields>> sales;
        for (int month = 0; month < count; ++month)
            sales.push_back(
                std::make_shared<const SaleFields>(SaleFields{.StatementID = (*Dbs::Statements().begin())->ID(),
                                                              .SalesDate = DateTime(2021, 1, 1).AddMonths(month),
                                                              .GrossRoyalty = Money(Decimal(month)),
                                                              .InvoiceNumber = QString::number(month)}));
        WaitFor(Dbs::Sales().Add(sales));
    }

    /// The roles of a user who sells all types of media only through Lumbre.
    static constexpr qint64 ExclusiveToLumbre = 0x1E0;
    static constexpr char ScriptInText[] = "</script><img src=x onerror=\"throw 1\">{0}";
};

TEST_F(ChartsTest, TheTotalsAboveTheChartsSubtractRefundsAndDoNotCountThemAsDownloads) {
    // There are three sales for $105.25, and a refund of $3.00.
    AddSalesInJanuaryAndMarch();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(GetText("#totals"), "Royalty $102.25 Downloads 3 Royalty per download $34.08 Assets sold 3");
}

TEST_F(ChartsTest, ATimelineAlsoHasAColumnForAMonthWithoutSales) {
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(GetDrawnValues(ChartID::DownloadsOverTime), "2,0,1")
        << "not the downloads of January, February and March";
    EXPECT_EQ(GetDrawnDollars(ChartID::RoyaltiesStacked), "100.25,0,2");
}

TEST_F(ChartsTest, TheChartOfBestValuesSortsTheMonthsByRoyalties) {
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(GetDrawnDollars(ChartID::BestValues), "100.25,2,0") << "not January, March and February";
}

TEST_F(ChartsTest, TheRingOfCountriesHasATableWithTheShareOfEachCountry) {
    // The sales are from Germany, Alaska and an unknown place. Alaska is a part of the United States.
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(GetText(ChartID::CountriesPie, "table"),
              "Germany $100.00 97.8% United States $2.00 2.0% Unknown $0.25 0.2%");
}

TEST_F(ChartsTest, TheWorldMapCountsAStateAsPartOfItsCountry) {
    // The sales in Germany earned $100.004, and those in Alaska $2. One more sale is from an unknown place.
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    // The map has the ISO code of each country, and its royalties in 1/100,000 of a dollar.
    EvaluateInCharts("countries = " + GetChartScript(ChartID::WorldMap) + ".getOption().series[0].data");
    EXPECT_EQ(EvaluateInCharts("countries.filter(({value}) => value).map(({name, value}) => name + ' ' + value / 1e5)"),
              "DE 100.004,US 2");
}

TEST_F(ChartsTest, ATextBelowTheWorldMapNamesTheRoyaltiesFromUnknownPlaces) {
    // The sales are from Germany, Alaska and an unknown place. The last one earned $0.246.
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(GetText(ChartID::WorldMap, ".body > p"), "Not on the map: $0.25");
}

TEST_F(ChartsTest, TheTooltipOfAMonthShowsItsRoyaltiesAndDownloads) {
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    // Show the tooltip of the first month, as if the mouse pointer were there.
    EvaluateInCharts(GetChartScript(ChartID::SeveralLines)
                     + ".dispatchAction({type: 'showTip', seriesIndex: 0, dataIndex: 0})");
    EXPECT_EQ(GetText(ChartID::SeveralLines, ".chart-tip"),
              "January 2021 Royalty $100.25 Downloads 2 Royalty per download $50.12");
}

TEST_F(ChartsTest, TheTooltipStaysInsideTheWindowIfItsChartIsCutOffAtTheLowerEdge) {
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    // Scroll until only the upper 80 pixels of the chart are visible, and point there at its right end.
    EvaluateInCharts("plot = " + GetElementScript(GetSelector(ChartID::RoyaltiesStacked, ".plot")));
    EvaluateInCharts("scrollBy(0, plot.getBoundingClientRect().top - innerHeight + 80)");
    EvaluateInCharts(GetChartScript(ChartID::RoyaltiesStacked)
                     + ".dispatchAction({type: 'showTip', x: plot.clientWidth - 40, y: 60})");
    EXPECT_EQ(EvaluateInCharts(R"((() => {
        const {left, right, top, bottom} = plot.querySelector('.chart-tip').getBoundingClientRect();
        return left >= 0 && right <= innerWidth && top >= 0 && bottom <= innerHeight;
    })())"),
              "true");
}

TEST_F(ChartsTest, TheRoyaltyPerDownloadOfAMonthIsVisibleEvenIfTheMonthsBesideItHaveNoSales) {
    // January and March 2021 have sales, and January 2024. So each of the three values has no neighbours, and no line
    // connects them. A chart with so many months has no symbols on its lines either.
    AddSalesInJanuaryAndMarch();
    WaitFor(Dbs::Sales().Add(
        {std::make_shared<const SaleFields>(SaleFields{.StatementID = (*Dbs::Statements().begin())->ID(),
                                                       .SalesDate = DateTime(2024, 1, 1),
                                                       .GrossRoyalty = Money(Decimal(1)),
                                                       .InvoiceNumber = "D"})}));
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts(GetChartScript(ChartID::SeveralLines)
                               + ".getZr().storage.getDisplayList().filter(({shape}) => shape?.symbolType).length"),
              "3");
}

TEST_F(ChartsTest, MarkupInTheNumberOfAnAssetAppearsAsPlainText) {
    // The agency's number of one sold asset is the text "</script><img …>".
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    for (const ChartID chart : {ChartID::BestAssets, ChartID::AssetTable})
        EXPECT_NE(GetText(chart, ".body").find(ScriptInText), std::string::npos)
            << "the text isn't visible in chart " << int(chart);
    EXPECT_EQ(EvaluateInCharts("document.images.length"), "0") << "the page has created a picture from the text";
}

TEST_F(ChartsTest, SalesOfAssetsThatTheCatalogueLacksAreGroupedAsUnknown) {
    // The catalogue has only the asset that earned $100.00. The others earned $2.25.
    const auto asset = std::make_shared<Asset>();
    asset->Change([](AssetFields& f) {
        f.MasterID = "1";
        f.KRTID = "c1";
        f.RawUploadedAt = DateTime(2019, 5, 4);
    });
    Dbs::Assets().AddOrUpdate(asset, true);
    AddSalesInJanuaryAndMarch();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(GetRoyaltiesBy("UploadDate"), "Unknown $2.25,May 2019 $100.00");
    EXPECT_EQ(GetRoyaltiesBy("Release"), "No $100.00,Unknown $2.25")
        << "the groups are assets with and without release";
}

TEST_F(ChartsTest, EachBarOfARankingHasItsNameAtAnyWindowWidth) {
    // The names of many bars must not overlap, nor may the chart leave out some of them.
    constexpr int MonthCount = 18, CountryCount = 30;
    AddSalesInJanuaryAndMarch();
    AddSalesInCountries(CountryCount);
    AddSalesInMonths(MonthCount);
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());

    const struct {
        const char* name;
        ChartID chart;
        int barCount;
    } rankings[] = {
        // January and March are among the first of these months.
        {.name = "the best months", .chart = ChartID::BestValues, .barCount = MonthCount},
        // The sales in January and March are from three more places: Germany, Alaska and an unknown one.
        {.name = "the best countries", .chart = ChartID::Countries, .barCount = CountryCount + 3},
    };

    for (const int width : {1440, 1000, 700, 1366}) {
        ASSERT_TRUE(ResizeAndWaitForCharts(width));
        for (const auto& [name, chart, barCount] : rankings)
            EXPECT_EQ(CountDrawnNames(chart), std::to_string(barCount) + " names, 0 overlap")
                << "the chart of " << name << " at " << width << " pixels";
    }
}

TEST_F(ChartsTest, AVisibleChartKeepsItsPlaceWhenTheChartsAboveItGetHigher) {
    AddSalesInJanuaryAndMarch();
    AddSalesInCountries(40);
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    // The chart of collections is below the one of countries, which gets higher in a narrow window.
    const QString collections = GetElementScript(GetSelector(ChartID::Collections));
    const QString getTop = "Math.round(" + collections + ".getBoundingClientRect().top)";
    const auto getHeightOfCountries = [] {
        return std::stoi(EvaluateInCharts(GetElementScript(GetSelector(ChartID::Countries)) + ".offsetHeight"));
    };
    EvaluateInCharts(collections + ".scrollIntoView()");
    const std::string topBefore = EvaluateInCharts(getTop);
    const int heightBefore = getHeightOfCountries();
    ASSERT_TRUE(ResizeAndWaitForCharts(700));
    EXPECT_GT(getHeightOfCountries(), heightBefore + 200) << "the chart above is hardly higher, so this tests nothing";
    EXPECT_EQ(EvaluateInCharts(getTop), topBefore) << "the visible chart has moved";
}

TEST_F(ChartsTest, TheAxisOfDownloadsHasOnlyWholeNumbers) {
    // No month has more than two downloads, so the axis could easily get steps of half a download.
    AddSalesInJanuaryAndMarch();
    ASSERT_TRUE(OpenCharts());
    // The chart has an axis for each of its lines. The second line shows the downloads. Its axis has four steps, like
    // that of the royalties, and therefore goes up to 4.
    constexpr int DownloadsAxis = 1;
    EXPECT_EQ(EvaluateInCharts(GetChartScript(ChartID::SeveralLines)
                               + QStringLiteral(".getModel().getComponent('yAxis', %1)").arg(DownloadsAxis)
                               + ".axis.scale.getTicks().map(tick => tick.value)"),
              "0,1,2,3,4");
}

TEST_F(ChartsTest, TheTableOfAssetsBeginsWithRoyaltiesAndDownloads) {
    // In a narrow window, only the first columns are visible.
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    const std::string header = GetText(ChartID::AssetTable, "tr");
    EXPECT_EQ(header, "Asset Royalty Downloads Upload date Asset type Release Royalty per download");
}

TEST_F(ChartsTest, ScreenReadersReadTheValuesOfAChart) {
    // January has a sale in Germany and one at an unknown place, March one in Alaska.
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ChangePreset([](StatsOption& preset) {
        preset.charts[ChartID::RoyaltiesStacked].zMetricID = ChartMetricID::CountryOrState;
    });
    ASSERT_TRUE(OpenCharts());

    const struct {
        ChartID chart;
        const char* spokenText;
    } cases[] = {
        {ChartID::DownloadsOverTime, "January 2021: 2; February 2021: 0; March 2021: 1"},
        {ChartID::RoyaltiesStacked,
         "January 2021: Germany $100.00, Alaska $0.00, Unknown $0.25; February 2021: Germany $0.00, Alaska $0.00, "
         "Unknown $0.00; March 2021: Germany $0.00, Alaska $2.00, Unknown $0.00"},
        {ChartID::SeveralLines,
         "January 2021: Royalty $100.25, Downloads 2, Royalty per download $50.12; February 2021: Royalty $0.00, "
         "Downloads 0, Royalty per download –; March 2021: Royalty $2.00, Downloads 1, Royalty per download $2.00"},
        {ChartID::BestValues, "January 2021: $100.25; March 2021: $2.00; February 2021: $0.00"},
        {ChartID::WorldMap, "Germany: $100.00; United States: $2.00"}};

    for (const auto& [chart, spokenText] : cases)
        EXPECT_EQ(EvaluateInCharts(GetElementScript(GetSelector(chart, ".plot")) + ".ariaLabel"), spokenText);
}

TEST_F(ChartsTest, TheChartsOfAssetsShowTitlesAndOnlyTheTooltipShowsTheNumber) {
    const auto asset = std::make_shared<Asset>();
    asset->Change([](AssetFields& f) {
        f.MasterID = "1";
        f.Title = "Lighthouse";
    });
    Dbs::Assets().AddOrUpdate(asset, true);
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    for (const QString list : {".best-assets", ".asset-table"}) {
        EvaluateInCharts("assetName = " + GetElementScript(list + " .asset-name"));
        EXPECT_EQ(EvaluateInCharts("assetName.innerText"), "Lighthouse");
        EXPECT_THAT(EvaluateInCharts("assetName.closest('[title]').title"), testing::StartsWith("Lighthouse\n1"));
    }
}

TEST_F(ChartsTest, TheChartsOfAssetsAskForASyncUntilTheCatalogueHasASoldAsset) {
    // Two charts show pictures of the sold assets. These come from the catalogue, and a sync fills it. As soon as the
    // catalogue has one sold asset, both charts have a frame for the picture of each of them.
    constexpr int ChartCount = 2, SoldAssetCount = 3;
    const QString countRequests = "document.body.innerText.split('Start a sync to see the pictures.').length - 1";
    const QString countFrames = "document.querySelectorAll('.picture').length";
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts(countRequests), std::to_string(ChartCount));
    EXPECT_EQ(EvaluateInCharts(countFrames), "0") << "the charts show empty frames without any picture";

    const auto soldAsset = std::make_shared<Asset>();
    soldAsset->Change([](AssetFields& f) { f.MasterID = "1"; });
    Dbs::Assets().AddOrUpdate(soldAsset, false);
    Dbs::Assets().NotifyReset(false);
    EXPECT_TRUE(WaitForCondition(countRequests + " === 0", WebViews::Charts)) << "the charts still ask for a sync";
    EXPECT_EQ(EvaluateInCharts(countFrames), std::to_string(ChartCount * SoldAssetCount));
}

TEST_F(ChartsTest, TheButtonOfTheChartMenuStaysVisibleWhenThePageScrolls) {
    AddSalesInJanuaryAndMarch();
    ASSERT_TRUE(OpenCharts());
    EvaluateInCharts("scrollTo(0, 600)");
    EXPECT_EQ(EvaluateInCharts("scrollY"), "600") << "the page is too short to scroll, so this tests nothing";
    FocusAndClick("summary");
    EXPECT_TRUE(WaitForCondition("document.activeElement !== clickedButton", WebViews::Charts));
    EXPECT_EQ(EvaluateInCharts("scrollY"), "600") << "opening the menu has scrolled the page";
    EXPECT_EQ(EvaluateInCharts(R"((() => {
        const {x, y} = document.querySelector('#chooser').getBoundingClientRect();
        return document.elementFromPoint(x + 8, y + 8)?.matches('#chooser > summary');
    })())"),
              "true")
        << "the button is outside the window or covered by something else";
}

TEST_F(ChartsTest, EveryOptionOfEveryChartCanBeDrawn) {
    AddSalesInJanuaryAndMarch();
    ASSERT_TRUE(OpenCharts());
    ShowHiddenCharts();
    // Choose each entry of each list, and click each check box. The page draws the chart again after each change. If
    // that fails in a script, the fixture reports it.
    EvaluateInCharts(R"((() => {
        for (const select of document.querySelectorAll('select'))
            for (const option of select.options) {
                option.selected = true;
                select.onchange();
            }
        document.querySelectorAll('.values input').forEach(box => box.click());
    })())");
    EXPECT_EQ(CountDrawnCharts(), "12");
}

TEST_F(ChartsTest, ChartsWithMissingOrInvalidStoredOptionsAreDrawn) {
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ChangePreset([](StatsOption& preset) {
        preset.charts.erase(ChartID::Collections);
        // The map can only group sales by country, not by picture.
        preset.charts[ChartID::WorldMap] = {.show = true, .xMetricID = ChartMetricID::Thumbnail};
    });
    ASSERT_TRUE(OpenCharts());
    // A chart without stored options is hidden at first.
    ShowHiddenCharts();
    EXPECT_EQ(CountDrawnCharts(), "12");
}

TEST_F(ChartsTest, TheOptionsOfChartsAreStoredAndAppearWhenThePageIsOpenedAgain) {
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    const auto choose = [](const QString& list, int value) {
        const QString select = GetElementScript(GetSelector(ChartID::RoyaltiesStacked, "[name=" + list + ']'));
        EvaluateInCharts(select + ".value = " + QString::number(value));
        EvaluateInCharts(select + ".onchange()");
    };
    choose("zMetricID", int(ChartMetricID::Release));
    choose("sortDirection", int(ChartSortDirection::Falling));
    ClickInCharts(GetSelector(ChartID::DownloadsOverTime, ".close"));

    ASSERT_TRUE(RunUntil([] { return !Preset().charts.at(ChartID::DownloadsOverTime).show; }))
        << "the settings don't say that the user has closed this chart";
    const ChartOptions stored = Preset().charts.at(ChartID::RoyaltiesStacked);
    EXPECT_TRUE(stored.show);
    EXPECT_EQ(stored.zMetricID, ChartMetricID::Release);
    EXPECT_EQ(stored.sortDirection, ChartSortDirection::Falling);

    // Open another section in between.
    OpenSection(UISection::History);
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts(GetElementScript(GetSelector(ChartID::DownloadsOverTime)) + ".hidden"), "true");
    EXPECT_EQ(EvaluateInCharts(GetElementScript(GetSelector(ChartID::RoyaltiesStacked, "[name=zMetricID]")) + ".value"),
              std::to_string(int(ChartMetricID::Release)));
}

TEST_F(ChartsTest, ScreenReadersReadWhichChartAButtonBelongsTo) {
    AddSalesInJanuaryAndMarch();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts("[...document.querySelectorAll('" + GetSelector(ChartID::DownloadsOverTime, ".tool")
                               + "')].map(button => button.ariaLabel)"),
              "Chart settings: Downloads by month of sale,Hide this chart: Downloads by month of sale");
}

TEST_F(ChartsTest, ScreenReadersLearnThatAButtonHasExpandedTheSettingsOfAChart) {
    AddSalesInJanuaryAndMarch();
    ASSERT_TRUE(OpenCharts());
    // Screen readers ask only a new element whether it's expanded. So the page must replace the button by a copy.
    FocusAndClick(GetSelector(ChartID::DownloadsOverTime, ".adjust"));
    EXPECT_EQ(EvaluateInCharts("document.activeElement !== clickedButton"), "true") << "the button wasn't replaced";
    EXPECT_EQ(EvaluateInCharts("document.activeElement.ariaExpanded"), "true");
}

TEST_F(ChartsTest, ScreenReadersLearnThatAButtonHasOpenedTheMenuOfCharts) {
    AddSalesInJanuaryAndMarch();
    ASSERT_TRUE(OpenCharts());
    // Screen readers ask only a new element whether it's expanded. So the page must replace the button by a copy.
    FocusAndClick("summary");
    EXPECT_TRUE(WaitForCondition(
        "document.activeElement !== clickedButton && document.activeElement.matches('[open] > summary')",
        WebViews::Charts));
}

TEST_F(ChartsTest, AChartStaysHiddenWhenOlderDataArriveAfterTheUserHasHiddenIt) {
    // The program sends new data to the page whenever sales change. These data also say which charts are visible. If
    // the user hides a chart just after the program has created them, they are outdated and must not show the chart
    // again.
    AddSalesInJanuaryAndMarch();
    ASSERT_TRUE(OpenCharts());
    StoreDataOfPage();
    ClickInCharts(GetSelector(ChartID::DownloadsOverTime, ".close"));
    // Let the data from before the click arrive. The program calls this function of the page.
    EvaluateInCharts("setData(storedData)");
    EXPECT_EQ(EvaluateInCharts(GetElementScript(GetSelector(ChartID::DownloadsOverTime)) + ".hidden"), "true");
    EXPECT_EQ(
        EvaluateInCharts(QStringLiteral("sums.data.options.charts[%1].show").arg(int(ChartID::DownloadsOverTime))),
        "false")
        << "the page has forgotten the user's choice, and would show the chart later";
}

TEST_F(ChartsTest, ThePageReadsNegativeRoyaltiesAndThoseAbove32Bits) {
    ASSERT_TRUE(OpenCharts("no-sales"));
    DefineDataScripts();
    EvaluateInCharts(R"(rows = readStats(JSON.stringify({
        label: '',
        sales: [createRow({royalty: -150}), createRow({royalty: 2 ** 40})],
    })).rows)");
    EXPECT_EQ(EvaluateInCharts("rows.count"), "2");
    EXPECT_EQ(EvaluateInCharts("[...rows.royalties.slice(0, 2)]"), "-150,1099511627776");
}

TEST_F(ChartsTest, ThePageFindsTheRowsOfSalesBetweenOtherDataAndReadsAllTheirColumns) {
    ASSERT_TRUE(OpenCharts("no-sales"));
    DefineDataScripts();
    // The page searches the JSON text for the beginning of the sales, and then reads their numbers itself, because that
    // is faster. The first value here looks like the beginning of the sales, but is only a text.
    EvaluateInCharts(R"(stats = readStats(JSON.stringify({
        label: ',"sales":[[',
        sales: [createRow({lastColumn: -1}), createRow({firstColumn: 2023, lastColumn: 7})],
        valueAfterSales: 3,
    })))");
    EXPECT_EQ(EvaluateInCharts("stats.rows.count"), "2");
    const QString firstColumn = "Field.RoyaltyYear", lastColumn = "Field.HasRelease";
    const auto getCell = [](int row, const QString& column) {
        return EvaluateInCharts(QStringLiteral("stats.rows.getCell(%1, %2)").arg(row).arg(column));
    };
    EXPECT_EQ(getCell(0, lastColumn), "-1");
    EXPECT_EQ(getCell(1, firstColumn), "2023");
    EXPECT_EQ(getCell(1, lastColumn), "7");
    EXPECT_EQ(EvaluateInCharts("stats.data.valueAfterSales"), "3");
}

TEST_F(ChartsTest, ThePageRefusesIncompleteDataAndFractionalRoyalties) {
    ASSERT_TRUE(OpenCharts("no-sales"));
    DefineDataScripts();
    EvaluateInCharts("validData = JSON.stringify({label: '', sales: [createRow({royalty: -150}), createRow({})]})");
    EXPECT_EQ(EvaluateInCharts("canRead(validData)"), "true");
    EXPECT_EQ(EvaluateInCharts("canRead(validData.slice(0, -20))"), "false") << "the end of the data is missing";
    EXPECT_EQ(EvaluateInCharts("canRead(validData.replace('-150', '1.5'))"), "false") << "1.5 is not a whole number";
}

TEST_F(ChartsTest, WithoutSalesThePageOffersToImportStatements) {
    ASSERT_TRUE(OpenCharts("no-sales"));
    EXPECT_EQ(GetText("main"),
              "There are no sales yet. Import your royalty statements to see them here. Import Statements");
    ClickInCharts("main a");
    EXPECT_TRUE(RunUntil([this] { return Platform().openedDialogs == QStringList("AddStatements"); }));
}

TEST_F(ChartsTest, IfAllSalesAreConnectSalesThePageSaysThatTheSelectionHasNoSales) {
    // The agency reports some sales in separate statements, called "Connect". The charts include these sales only if
    // the user selects them above the page.
    ASSERT_TRUE(OpenCharts("no-sales"));
    AddSalesInJanuaryAndMarch();
    (*Dbs::Statements().begin())->Change([](StatementFields& f) { f.Type = StatementType::Connect; });
    Dbs::Sales().NotifyReset(false);
    ASSERT_TRUE(WaitForCondition("document.body.dataset.state === 'nothing-chosen'", WebViews::Charts));
    EXPECT_EQ(GetText("main"), "There are no sales for this selection.");
}

TEST_F(ChartsTest, AChangeOfTheThemeDoesNotBreakAPageWhoseSelectionHasNoMoreSales) {
    // A new theme usually draws all charts again. Without sales, the charts are hidden, and drawing them would fail.
    AddSalesInJanuaryAndMarch();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EvaluateInCharts("setData(JSON.stringify({...sums.data, sales: []}))");
    EvaluateInCharts("dispatchEvent(new Event('themechanged'))");
    ASSERT_TRUE(WaitForChartsToReactToSize());
    EXPECT_EQ(scriptErrors_, QStringList());
    EXPECT_EQ(GetText("main"), "There are no sales for this selection.");
}

TEST_F(ChartsTest, ThePageOfUploadsHasAReadableChart) {
    OpenUploads();
    EXPECT_EQ(FindLowContrastTexts(), "");
}

TEST_F(ChartsTest, ThePageOfUploadsKeepsItsScrollPositionWhenItsDataChange) {
    OpenUploads();
    Evaluate("scrollTo(0, 300); window.isOldPage = true");
    Dbs::Admin().Change([](AdminFields& f) { f.PortfolioImportedOn = DateTime::Now().AddDays(-1); });
    window_.CurrentPane()->SetPreviewMode(PreviewMode::StatsUploads);
    ASSERT_TRUE(WaitForCondition("!window.isOldPage")) << "the page hasn't been replaced";
    EXPECT_EQ(Evaluate("scrollY"), 300);
}

TEST_F(ChartsTest, ThePageOfActivityHasAReadableChartForEachMediaType) {
    Dbs::Activities().RegisterNewEntry(DateTime::Now(), /*imageDownloads*/ 30, /*illustrationDownloads*/ 20,
                                       /*videoDownloads*/ 10);
    OpenUploads();
    window_.CurrentPane()->SetPreviewMode(PreviewMode::StatsActivity);
    EXPECT_TRUE(WaitForCondition("document.querySelectorAll('[data-kind=year] canvas').length === 3"));
    EXPECT_EQ(FindLowContrastTexts(), "");
}

} // namespace

} // namespace Velmora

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

/// Tests the page of charts. The card of each chart has the ID "chart" with the number of its ChartID. Chart 1, for
/// example, is DownloadsOverTime.
class ChartsTest : public PagesTest {
protected:
    static StatsOption Preset() { return Dbs::Options().View(ViewSectionID::Stats).StatsOptions.Active(); }

    static void ChangePreset(const std::function<void(StatsOption&)>& edit) {
        Dbs::Options().ChangeView(ViewSectionID::Stats, [&](ViewSection& view) { edit(view.StatsOptions.Active()); });
    }

    static void ShowAllCharts() {
        ChangePreset([](StatsOption& preset) {
            for (auto& [id, chart] : preset.charts)
                chart.show = true;
        });
    }

    /// Adds sales for $102.25: one in Germany, one in an unknown place, and one in Alaska with its partial refund.
    /// There is none in February.
    static void AddSales() {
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

    static std::string EvaluateInCharts(const QString& script) {
        return Evaluate("String(" + script + ')', WebViews::Charts).toString().toStdString();
    }

    static QString GetChartScript(ChartID id) {
        return QStringLiteral("echarts.getInstanceByDom(document.querySelector('#chart%1 .plot'))").arg(int(id));
    }

    /// Returns the values of a chart's first series.
    static std::string GetDrawnValues(ChartID id) {
        return EvaluateInCharts(GetChartScript(id) + ".getOption().series[0].data.map(d => d?.value ?? d)");
    }

    static std::string GetText(const QString& selector) {
        return EvaluateInCharts("document.querySelector('" + selector + "').innerText.replace(/\\s+/g, ' ')");
    }

    /// Returns the text of a part of a chart's card.
    static std::string GetText(ChartID id, const QString& selector) {
        return GetText(QStringLiteral("#chart%1 ").arg(int(id)) + selector);
    }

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

    /// The roles of a user who sells all types of media only through Lumbre.
    static constexpr qint64 ExclusiveToLumbre = 0x1E0;
    static constexpr char ScriptInText[] = "</script><img src=x onerror=\"throw 1\">{0}";
};

TEST_F(ChartsTest, TheChartsShowTheSumsOfAllSales) {
    AddSales();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(GetText("#totals"), "Royalty $102.25 Downloads 3 Royalty per download $34.08 Assets sold 3");
    EXPECT_EQ(GetDrawnValues(ChartID::DownloadsOverTime), "2,0,1");
    EXPECT_EQ(GetDrawnValues(ChartID::RoyaltiesStacked), "10025000,0,200000");
    EXPECT_EQ(GetDrawnValues(ChartID::BestValues), "10025000,200000,0") << "the months are not sorted by royalties";
    EXPECT_EQ(GetText(ChartID::CountriesPie, "table"), "Germany $100.00 97.8% Alaska $2.00 2.0% Unknown $0.25 0.2%");
    EXPECT_EQ(EvaluateInCharts(GetChartScript(ChartID::WorldMap)
                               + ".getOption().series[0].data.filter(d => d.value).map(d => d.name + d.value)"),
              "DE10000400,US200000");
    EXPECT_EQ(GetText(ChartID::WorldMap, ".body > p"), "Not on the map: $0.25");

    EvaluateInCharts(GetChartScript(ChartID::SeveralLines)
                     + ".dispatchAction({type: 'showTip', seriesIndex: 0, dataIndex: 0})");
    EXPECT_EQ(GetText(ChartID::SeveralLines, ".chart-tip"),
              "January 2021 Royalty $100.25 Downloads 2 Royalty per download $50.12");
    for (const ChartID chart : {ChartID::BestAssets, ChartID::AssetTable})
        EXPECT_NE(GetText(chart, ".body").find(ScriptInText), std::string::npos) << int(chart);
    EXPECT_EQ(EvaluateInCharts("document.images.length"), "0") << "the master ID was read as mark-up";
}

TEST_F(ChartsTest, SalesOfAssetsThatTheCatalogueLacksAreGroupedAsUnknown) {
    const auto asset = std::make_shared<Asset>();
    asset->Change([](AssetFields& f) {
        f.MasterID = "1";
        f.KRTID = "c1";
        f.RawUploadedAt = DateTime(2019, 5, 4);
    });
    Dbs::Assets().AddOrUpdate(asset, true);
    AddSales();
    ASSERT_TRUE(OpenCharts());
    const auto royaltiesBy = [](const QString& metric) {
        return EvaluateInCharts(
            QStringLiteral("sums.getGroups(Metric.%1).map(group => getGroupName(sums, Metric.%1, group.key) + ' ' + "
                           "formatValue(Metric.Royalties, group))")
                .arg(metric));
    };
    EXPECT_EQ(royaltiesBy("UploadDate"), "Unknown $2.25,May 2019 $100.00");
    EXPECT_EQ(royaltiesBy("Release"), "No $100.00,Unknown $2.25");
}

TEST_F(ChartsTest, EachBarOfARankingHasItsNameAtAnyWindowWidth) {
    AddSales();
    constexpr int Months = 18;
    constexpr int Countries = 30;
    AddSalesInCountries(Countries);
    std::vector<std::shared_ptr<const SaleFields>> sales;
    for (int month = 0; month < Months; ++month)
        sales.push_back(
            std::make_shared<const SaleFields>(SaleFields{.StatementID = (*Dbs::Statements().begin())->ID(),
                                                          .SalesDate = DateTime(2021, 1, 1).AddMonths(month),
                                                          .GrossRoyalty = Money(Decimal(month)),
                                                          .InvoiceNumber = QString::number(month)}));
    WaitFor(Dbs::Sales().Add(sales));
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());

    // Counts the names that a chart draws, and those that are too close to the previous one.
    Evaluate(R"(names = id => {
        const chart = echarts.getInstanceByDom(document.querySelector(`#chart${id} .plot`));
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
    // The sales from AddSales are in three more places.
    const std::pair<ChartID, int> namesOfCharts[] = {{ChartID::BestValues, Months},
                                                     {ChartID::Countries, Countries + 3}};
    for (const int width : {1440, 1000, 700, 1366}) {
        ASSERT_TRUE(ResizeAndWaitForCharts(width));
        for (const auto& [chart, count] : namesOfCharts)
            EXPECT_EQ(EvaluateInCharts(QStringLiteral("names(%1)").arg(int(chart))),
                      std::to_string(count) + " names, 0 overlap")
                << "chart " << int(chart) << " at " << width << " pixels";
    }
}

TEST_F(ChartsTest, AVisibleChartKeepsItsPlaceWhenTheChartsAboveItGetHigher) {
    AddSales();
    AddSalesInCountries(40);
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    // Chart 5, Countries, gets higher in a narrow window. Chart 8, Collections, is below it.
    const QString top = "Math.round(getByID('chart8').getBoundingClientRect().top)";
    EvaluateInCharts("getByID('chart8').scrollIntoView()");
    const std::string before = EvaluateInCharts(top);
    const int height = Evaluate("getByID('chart5').offsetHeight", WebViews::Charts).toInt();
    ASSERT_TRUE(ResizeAndWaitForCharts(700));
    EXPECT_GT(Evaluate("getByID('chart5').offsetHeight", WebViews::Charts).toInt(), height + 200);
    EXPECT_EQ(EvaluateInCharts(top), before);
}

TEST_F(ChartsTest, TheAxisOfDownloadsHasOnlyWholeNumbers) {
    AddSales();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts(GetChartScript(ChartID::SeveralLines)
                               + ".getModel().getComponent('yAxis', 1).axis.scale.getTicks().map(tick => tick.value)"),
              "0,1,2,3,4");
}

TEST_F(ChartsTest, TheTableOfAssetsBeginsWithRoyaltiesAndDownloads) {
    AddSales();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(GetText(ChartID::AssetTable, "tr"),
              "Asset Royalty Downloads Upload date Asset type Release Royalty per download");
}

TEST_F(ChartsTest, ScreenReadersReadTheValuesOfAChart) {
    AddSales();
    ShowAllCharts();
    ChangePreset([](StatsOption& preset) {
        preset.charts[ChartID::RoyaltiesStacked].zMetricID = ChartMetricID::CountryOrState;
    });
    ASSERT_TRUE(OpenCharts());
    const std::pair<ChartID, const char*> charts[] = {
        {ChartID::DownloadsOverTime, "January 2021: 2; February 2021: 0; March 2021: 1"},
        {ChartID::RoyaltiesStacked,
         "January 2021: Germany $100.00, Alaska $0.00, Unknown $0.25; February 2021: Germany $0.00, Alaska $0.00, "
         "Unknown $0.00; March 2021: Germany $0.00, Alaska $2.00, Unknown $0.00"},
        {ChartID::SeveralLines,
         "January 2021: Royalty $100.25, Downloads 2, Royalty per download $50.12; February 2021: Royalty $0.00, "
         "Downloads 0, Royalty per download –; March 2021: Royalty $2.00, Downloads 1, Royalty per download $2.00"},
        {ChartID::BestValues, "January 2021: $100.25; March 2021: $2.00; February 2021: $0.00"},
        {ChartID::WorldMap, "Germany: $100.00; United States: $2.00"}};
    for (const auto& [chart, description] : charts)
        EXPECT_EQ(
            EvaluateInCharts(QStringLiteral("document.querySelector('#chart%1 .plot').ariaLabel").arg(int(chart))),
            description);
}

TEST_F(ChartsTest, ScreenReadersReadTheTitleOfAnAssetInsteadOfItsNumber) {
    const auto asset = std::make_shared<Asset>();
    asset->Change([](AssetFields& f) {
        f.MasterID = "1";
        f.Title = "Lighthouse";
    });
    Dbs::Assets().AddOrUpdate(asset, true);
    AddSales();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts(
                  "['.best-assets', '.asset-table'].map(list => [...document.querySelectorAll(list + ' [aria-label]')]"
                  ".map(it => it.ariaLabel + ' for ' + it.innerText))"),
              "Lighthouse for 1,Lighthouse for 1");
}

TEST_F(ChartsTest, BeforeTheFirstSyncTheChartsOfAssetsAskForOneAndShowNoEmptyFrames) {
    AddSales();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    const QString found = "document.body.innerText.split('Start a sync to see the pictures.').length - 1 + ' times, '"
                          "+ document.querySelectorAll('.picture').length + ' frames'";
    EXPECT_EQ(EvaluateInCharts(found), "2 times, 0 frames");

    const auto asset = std::make_shared<Asset>();
    asset->Change([](AssetFields& f) { f.MasterID = "1"; });
    Dbs::Assets().AddOrUpdate(asset, false);
    Dbs::Assets().NotifyReset(false);
    EXPECT_TRUE(WaitForCondition(found + " === '0 times, 6 frames'", WebViews::Charts))
        << "the two charts don't have a frame for each of the three assets";
}

TEST_F(ChartsTest, TheMenuOfChartsStaysVisibleWhenThePageScrolls) {
    AddSales();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts(R"((() => {
        scrollTo(0, 600);
        const {x, y} = document.getElementById('chooser').getBoundingClientRect();
        return `${scrollY} ${document.elementFromPoint(x + 8, y + 8)?.tagName}`;
    })())"),
              "600 SUMMARY")
        << "the button of the menu is no longer where it was";
}

TEST_F(ChartsTest, EveryOptionOfEveryChartCanBeDrawnAndIsStored) {
    AddSales();
    ChangePreset([](StatsOption& preset) {
        preset.charts.erase(ChartID::Collections);
        preset.charts[ChartID::WorldMap] = {.show = true, .xMetricID = ChartMetricID::Thumbnail};
    });
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts(R"((() => {
        document.querySelectorAll('#menu input:not(:checked)').forEach(box => box.click());
        for (const select of document.querySelectorAll('select'))
            for (const option of select.options) {
                option.selected = true;
                select.onchange();
            }
        document.querySelectorAll('.values input').forEach(box => box.click());
        document.querySelector('#chart1 .close').click();
        return document.querySelectorAll('.chart-card:not([hidden]) .body:not(:empty)').length;
    })())"),
              "11")
        << "not all twelve charts were drawn, except the first one, which was closed";
    ASSERT_TRUE(RunUntil([] { return !Preset().charts.at(ChartID::DownloadsOverTime).show; }));
    const ChartOptions stacked = Preset().charts.at(ChartID::RoyaltiesStacked);
    EXPECT_TRUE(stacked.show);
    EXPECT_EQ(stacked.zMetricID, ChartMetricID::Release);
    EXPECT_EQ(stacked.sortDirection, ChartSortDirection::Falling);

    OpenSection(UISection::History);
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts("[getByID('chart1').hidden, document.querySelector('#chart2 [name=zMetricID]').value]"),
              "true," + std::to_string(int(ChartMetricID::Release)));
}

TEST_F(ChartsTest, ScreenReadersReadWhichChartAButtonBelongsToAndWhetherItIsExpanded) {
    AddSales();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts("[...document.querySelectorAll('#chart1 .tool')].map(button => button.ariaLabel)"),
              "Chart settings: Downloads by month of sale,Hide this chart: Downloads by month of sale");
    // Screen readers ask only a new element whether it's expanded, so the page must have replaced the button.
    const QString press =
        "(button => { button.focus(); button.click(); return button; })(document.querySelector('%1'))";
    EvaluateInCharts("pressed = " + press.arg("#chart1 .adjust"));
    EXPECT_EQ(EvaluateInCharts("[document.activeElement !== pressed, document.activeElement.ariaExpanded]"),
              "true,true");
    EvaluateInCharts("pressed = " + press.arg("summary"));
    EXPECT_TRUE(WaitForCondition(
        "document.activeElement !== pressed && document.activeElement.matches('[open] > summary')", WebViews::Charts));
}

TEST_F(ChartsTest, DataFromBeforeAChangeOfOptionsDoNotUndoTheChange) {
    AddSales();
    ASSERT_TRUE(OpenCharts());
    EXPECT_EQ(EvaluateInCharts(R"((() => {
        const before = JSON.stringify({...sums.data, sales: [[...sums.rows.cells.slice(0, FIELD_COUNT)]]});
        document.querySelector('#chart1 .close').click();
        setData(before);
        return [getByID('chart1').hidden, sums.data.options.charts[1].show];
    })())"),
              "true,false")
        << "the chart that the user has hidden is visible again";
}

TEST_F(ChartsTest, RowsMayHaveNegativeAndLargeAmountsButNoInvalidNumbers) {
    ASSERT_TRUE(OpenCharts("no-sales"));
    // The script returns the number of rows, their royalties, three other cells and the value after the rows. The last
    // two values say whether an incomplete text and a fractional amount are refused.
    EXPECT_EQ(EvaluateInCharts(R"((() => {
        const row = (royalty, last) => [...Array(8).fill(2024), royalty, ...Array(10).fill(0), last];
        const json = JSON.stringify({label: ',"sales":[[', sales: [row(-150, -1), row(2 ** 40, 7)], after: 3});
        const {data, rows} = readStats(json);
        const refuses = text => { try { readStats(text); } catch { return true; } return false; };
        return [rows.count, ...rows.royalties.slice(0, 2), rows.getCell(0, Field.HasRelease),
                rows.getCell(1, Field.RoyaltyYear), rows.getCell(1, Field.HasRelease), data.after,
                refuses(json.slice(0, -20)), refuses(json.replace('-150', '1.5'))].join();
    })())"),
              "2,-150,1099511627776,-1,2024,7,3,true,true");
}

TEST_F(ChartsTest, WithoutSalesThePageOffersToImportStatements) {
    ASSERT_TRUE(OpenCharts("no-sales"));
    EXPECT_EQ(GetText("main"),
              "There are no sales yet. Import your royalty statements to see them here. Import Statements");
    EvaluateInCharts("document.querySelector('main a').click()");
    EXPECT_TRUE(RunUntil([this] { return Platform().openedDialogs == QStringList("AddStatements"); }));

    AddSales();
    (*Dbs::Statements().begin())->Change([](StatementFields& f) { f.Type = StatementType::Connect; });
    Dbs::Sales().NotifyReset(false);
    EXPECT_TRUE(WaitForCondition("document.body.dataset.state === 'nothing-chosen'", WebViews::Charts));
}

TEST_F(ChartsTest, ASelectionWithoutSalesCanFollowOneWithSales) {
    AddSales();
    ShowAllCharts();
    ASSERT_TRUE(OpenCharts());
    EvaluateInCharts(R"((() => {
        setData(JSON.stringify({...sums.data, sales: []}));
        dispatchEvent(new Event('themechanged'));
        // This observer is called after the one of the charts, because it's newer.
        new ResizeObserver(() => window.isLaidOut = true).observe(document.body);
    })())");
    ASSERT_TRUE(WaitForCondition("window.isLaidOut", WebViews::Charts));
    EXPECT_EQ(GetText("main"), "There are no sales for this selection.");
}

TEST_F(ChartsTest, ThePagesOfUploadsAndActivityDrawTheirCharts) {
    SampleCatalogue({.assets = 400}).Fill();
    const DateTime now = DateTime::Now();
    Dbs::Admin().Change([&](AdminFields& f) {
        f.Domain = Literals::LumbreDomain.toString();
        f.Roles.RoleFlags = ExclusiveToLumbre;
        f.LastSyncOn = now;
    });
    Dbs::Activities().RegisterNewEntry(now, 30, 20, 10);
    OpenSection(UISection::Stats);
    EXPECT_TRUE(WaitForCondition("document.querySelectorAll('[data-kind=uploads] canvas').length === 1"));
    EXPECT_EQ(FindLowContrastTexts(), "");

    Evaluate("scrollTo(0, 300); window.isOld = true");
    Dbs::Admin().Change([&](AdminFields& f) { f.PortfolioImportedOn = now.AddDays(-1); });
    window_.CurrentPane()->SetPreviewMode(PreviewMode::StatsUploads);
    ASSERT_TRUE(WaitForCondition("!window.isOld"));
    EXPECT_EQ(Evaluate("scrollY"), 300) << "new data changed the scroll position";

    window_.CurrentPane()->SetPreviewMode(PreviewMode::StatsActivity);
    EXPECT_TRUE(WaitForCondition("document.querySelectorAll('[data-kind=year] canvas').length === 3"));
    EXPECT_EQ(FindLowContrastTexts(), "");
}

} // namespace

} // namespace Velmora

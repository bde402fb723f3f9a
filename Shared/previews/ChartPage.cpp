/*
 * Fills the template of the chart page and builds the elements for small charts inside other
 * pages. Both ways use CommonScripts, which writes the locale, the language, a size and the
 * translated texts as JSON into a meta element, followed by the shared scripts. The C++ code draws
 * nothing: it only hands data and settings to JavaScript through attributes. Options and phrases
 * are read on each call, so a page keeps the values from the time when it was built.
 */
#include "previews/ChartPage.h"

#include "base/Json.h"
#include "previews/Preview.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// The texts that the JavaScript files in MacApp/resources/charts/ show, with the names that these files use.
constexpr std::pair<const char*, Phrase> ScriptTexts[] = {
    {"all", Phrase::All},
    {"ascending", Phrase::Ascending},
    {"asset", Phrase::Asset},
    {"assetTable", Phrase::ChartAssetTable},
    {"assetType", Phrase::AssetType},
    {"assetTypes", Phrase::ChartAssetTypes},
    {"assetsSold", Phrase::AssetsSold},
    {"atMost", Phrase::ChartShowAtMost},
    {"bestAssets", Phrase::ChartBestAssets},
    {"bestValues", Phrase::ChartBestValues},
    {"byGroup", Phrase::ChartGroup},
    {"collection", Phrase::Collection},
    {"collections", Phrase::ChartCollections},
    {"countries", Phrase::ChartCountries},
    {"country", Phrase::Country},
    {"countryShares", Phrase::ChartCountryShares},
    {"descending", Phrase::Descending},
    {"direction", Phrase::ChartDirection},
    {"downloads", Phrase::Downloads},
    {"groupBy", Phrase::ChartGroupBy},
    {"hasRelease", Phrase::Release},
    {"hide", Phrase::HideChart},
    {"lines", Phrase::ChartLines},
    {"none", Phrase::None},
    {"notOnMap", Phrase::NotOnMap},
    {"orderBy", Phrase::ChartOrderBy},
    {"other", Phrase::Other},
    {"overTime", Phrase::ChartOverTime},
    {"payoutMonth", Phrase::RoyaltyMonth},
    {"projection", Phrase::Projection},
    {"royalties", Phrase::Royalty},
    {"royaltyPerDownload", Phrase::RoyaltyPerDownload},
    {"royaltyRate", Phrase::RoyaltyRate},
    {"royaltyRates", Phrase::ChartRoyaltyRates},
    {"salesMonth", Phrase::SalesMonth},
    {"settings", Phrase::ChartSettings},
    {"splitBy", Phrase::ChartSplitBy},
    {"stacked", Phrase::ChartStacked},
    {"syncForPictures", Phrase::SyncForPictures},
    {"territory", Phrase::Territory},
    {"thumbnail", Phrase::Thumbnail},
    {"title", Phrase::ChartTitle},
    {"total", Phrase::Total},
    {"unknown", Phrase::Unknown},
    {"uploadDate", Phrase::UploadDate},
    {"uploadMonth", Phrase::UploadMonth},
    {"values", Phrase::ChartValues},
    {"worldMap", Phrase::WorldMap},
};

struct PageSettings {
    QString locale;
    QString language;
    int size = 0;
    std::map<QString, QString> texts = {};

    // Passes each member to the visitor together with its name in the JSON. A new member must be
    // listed here too, or the visitor doesn't see it.
    template <class V>
    void Fields(V& v) {
        v("locale", locale)("language", language)("size", size)("texts", texts);
    }
};

/// Returns the locale's name as JavaScript needs it, such as "en-US" instead of "en_US".
QString LanguageTag(const QLocale& locale) {
    // The C locale is called "C", which isn't a language tag, so English takes its place.
    return locale.language() == QLocale::C ? QStringLiteral("en") : locale.name().replace(u'_', u'-');
}

QString PageLanguage() {
    // Keeps the part before the first hyphen, so "pt-BR" becomes "pt". This is the language chosen
    // in the options, while `locale` in the page settings comes from the default QLocale. The two
    // can differ.
    return LanguageTag(QLocale(Dbs::Options().Data().UILanguage)).section(u'-', 0, 0);
}

/// Returns the settings and scripts that every page with charts must load first.
Html CommonScripts(int size) {
    PageSettings settings = {LanguageTag(QLocale()), PageLanguage(), size};
    for (const auto& [name, phrase] : ScriptTexts)
        settings.texts[name] = Env::rsc(phrase);
    // Format escapes the quotation marks in the JSON as entities, so they can't end the attribute.
    // The browser turns them back when a script reads the attribute's value.
    return Html::Format(R"(<meta id="page-settings" content="{}"><script src="/charts/lib/echarts.min.js"></script>)"
                        R"(<script src="/charts/format.js"></script><script src="/charts/plot.js"></script>)",
                        QString::fromUtf8(Json::Write(settings)));
}

} // namespace

QString ChartPage::GetChartHTML(ViewSectionID section) {
    Html noSales;
    Preview::AppendNoStatsData(noSales);
    // Each value is converted to Html here, so plain texts such as the language are escaped, while
    // pieces that are already Html stay as they are.
    const std::pair<const char*, Html> markers[] = {
        {"%language%", PageLanguage()},
        {"%common%", CommonScripts(Dbs::Options().View(section).GetPreviewSize(PreviewSizeID::Charts))},
        {"%no-sales%", noSales},
        {"%nothing-chosen%", Preview::Placeholder(u"Statistics", Phrase::NoSalesInSelection)},
        {"%failed%", Preview::Placeholder(u"Warning", Phrase::ChartsNotDrawn)},
        {"%no-chart%", Env::rsc(Phrase::NoChartShown, Env::rsc(Phrase::Charts))},
    };
    // The tokens are replaced before the markers, so the contents of the markers don't pass
    // through ReplaceTokens. The markers are then replaced in the order of the array, and each
    // search also covers what earlier ones have inserted.
    QString page = Util::ReplaceTokens(Util::GetData("charts/chart.html"));
    for (const auto& [marker, content] : markers)
        page.replace(QLatin1String(marker), content.ToString());
    return page;
}

// The JSON is escaped for the attribute like any other text, so callers pass it raw. The height
// reaches the style sheet as the variable `--plot`, in pixels.
Html ChartPage::TrendChart(QStringView kind, const QByteArray& json, int height) {
    return Html::Format(R"(<div class="trend" data-kind="{}" data-chart="{}" style="--plot:{}px"></div>)", kind,
                        QString::fromUtf8(json), height);
}

// The common scripts come first because trends.js must load after them. The size is 0 here, while
// GetChartHTML passes the size from the view's options.
Html ChartPage::TrendScripts() {
    return Html::Format(R"({}<script src="/charts/trends.js"></script>)", CommonScripts(0));
}

// Only the month is shifted: March 15, 2024 becomes {2024, 2, 15}.
std::vector<int> ChartPage::DateToJSON(const DateTime& date) {
    return {date.Year(), date.Month() - 1, date.Day()};
}

} // namespace Velmora

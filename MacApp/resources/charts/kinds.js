// The twelve charts, and what the user can choose for each. Their numbers are those of the C++ enum ChartID. A chart
// groups sales by one of the metrics `xs`, measures one or more of the `ys`, and may split the groups by one of the
// `zs`.
'use strict';

const chartKinds = (() => {
    const M = Metric;
    const groups = [
        M.SalesMonth, M.PayoutMonth, M.UploadDate, M.CountryOrState, M.AssetType, M.Collection, M.RoyaltyRate, M.Release
    ];
    const sums = [M.Royalties, M.Downloads];
    const any = {xs: groups, ys: ALL_MEASURES};
    const ring = {xs: groups, ys: sums, draw: drawRing, isNarrow: true};
    // These charts add up the states of the USA. Their stored options name Metric.CountryOrState, which has a group for
    // each state, so repairOptions replaces it.
    const countries = [M.MapPlace, ...groups.filter(metric => metric !== M.CountryOrState)];
    // These charts have a row for each asset. Without a limit, there could be a hundred thousand rows.
    const assets =
        {xs: [M.Asset], ys: ALL_MEASURES, allowsSeveralYs: true, limits: [10, 25, 50, 100, 250], hasFixedTitle: true};
    const assetColumns = [M.Thumbnail, M.Asset, M.UploadDate, M.AssetType, M.Release, M.RoyaltyPerDownload, ...sums];
    return {
        1: {...any, name: texts.overTime, draw: drawColumns},
        2: {xs: groups, ys: sums, zs: [M.None, ...groups.slice(3)], name: texts.stacked, draw: drawStackedColumns},
        3: {...any, allowsSeveralYs: true, name: texts.lines, draw: drawLines},
        4: {...any, name: texts.bestValues, draw: drawColumns, isRanking: true},
        5: {...any, xs: countries, name: texts.countries, draw: drawColumns},
        6: {...ring, name: texts.assetTypes},
        7: {...ring, xs: countries, name: texts.countryShares},
        8: {...any, name: texts.collections, draw: drawBars, isNarrow: true},
        9: {...any, name: texts.royaltyRates, draw: drawColumns, isNarrow: true},
        10: {...assets, name: texts.bestAssets, draw: drawBestAssets},
        11: {...assets, ys: assetColumns, name: texts.assetTable, draw: drawAssetTable},
        12: {xs: [M.MapPlace], ys: ALL_MEASURES, name: texts.worldMap, draw: drawMap, hasNoOrder: true},
    };
})();

/**
 * Returns the stored options of a chart. Replaces those that this kind of chart can't draw, because a settings file may
 * contain anything.
 */
function repairOptions(kind, stored) {
    const options = {show: false, yMetricIDs: [], sortMetricID: 0, sortDirection: 0, maxItems: -1, ...stored};
    const ys = options.yMetricIDs.filter(metric => kind.ys.includes(metric));
    options.xMetricID = kind.xs.includes(options.xMetricID) ? options.xMetricID : kind.xs[0];
    options.yMetricIDs = ys.length ? ys.slice(0, kind.allowsSeveralYs ? undefined : 1) : [kind.ys[0]];
    options.zMetricID = kind.zs?.includes(options.zMetricID) ? options.zMetricID : Metric.None;
    if (kind.limits && (options.maxItems < 0 || options.maxItems > kind.limits.at(-1)))
        options.maxItems = kind.limits.at(-1);
    return options;
}

function getChartTitle(kind, options) {
    if (kind.hasFixedTitle)
        return kind.name;
    const values = options.yMetricIDs.map(metric => metricNames[metric]);
    // Only in German do nouns always begin with a capital letter.
    const inSentence = name => pageSettings.language === 'de' ? name : name.toLocaleLowerCase(pageSettings.language);
    const list = values.map((name, i) => i ? inSentence(name) : name).join(', ');
    const title = format.text(texts.title, list, inSentence(metricNames[options.xMetricID]));
    if (options.zMetricID !== Metric.None)
        return `${title} · ${metricNames[options.zMetricID]}`;
    return kind.isRanking ? `${kind.name} · ${title}` : title;
}

// The names, texts and colours of metrics, groups and values.
'use strict';

const metricNames = {
    [Metric.None]: texts.none,
    [Metric.PayoutMonth]: texts.payoutMonth,
    [Metric.MapPlace]: texts.country,
    [Metric.SalesMonth]: texts.salesMonth,
    [Metric.Asset]: texts.asset,
    [Metric.CountryOrState]: texts.territory,
    [Metric.Collection]: texts.collection,
    [Metric.AssetType]: texts.assetType,
    [Metric.RoyaltyRate]: texts.royaltyRate,
    [Metric.UploadDate]: texts.uploadMonth,
    [Metric.Release]: texts.hasRelease,
    [Metric.Royalties]: texts.royalties,
    [Metric.Downloads]: texts.downloads,
    [Metric.RoyaltyPerDownload]: texts.royaltyPerDownload,
    [Metric.Thumbnail]: texts.thumbnail,
};

const ALL_MEASURES = [Metric.Royalties, Metric.Downloads, Metric.RoyaltyPerDownload];

/** Returns the colour of a measure, which is the same in every chart. */
function getMeasureColour(metric) {
    return getSeriesColour(ALL_MEASURES.indexOf(metric));
}

/** Returns the colour of a measure for texts, which need more contrast. */
function getMeasureTextColour(metric) {
    return getCssVariable('series-text' + ALL_MEASURES.indexOf(metric));
}

/**
 * Returns the colour of a group. An asset type has the same colour in every chart. The colour of other groups depends
 * on their position in the chart.
 */
function getGroupColour(metric, key, index) {
    if (key === REST_KEY || (metric === Metric.AssetType && key === 0))
        return getCssVariable('disabled');
    return getSeriesColour(metric === Metric.AssetType ? key - 1 : index);
}

const countryNames = new Intl.DisplayNames([pageSettings.language], {type: 'region'});

/**
 * Returns the name of a country or state. The program sends English names, and the browser can translate those of
 * today's countries. It would misread the codes of states and of former countries.
 */
function getPlaceName([name, code, state]) {
    const isCountry = !state && countryCodes.some(([letters]) => letters === code);
    return isCountry && pageSettings.language !== 'en' ? countryNames.of(code) : name;
}

function getGroupName(sums, metric, key, isBrief) {
    if (key === REST_KEY)
        return texts.other;
    if (metric === Metric.CountryOrState)
        return getPlaceName(sums.data.locations[key]);
    if (metric === Metric.MapPlace)
        return getPlaceName(sums.getCountry(key));
    if (!groupings[metric].isMonth)
        return sums.getName(metric, key) || texts.unknown;
    return key < MIN_MONTH_KEY ? texts.unknown : isBrief ? format.briefMonth(key) : format.month(key);
}

function formatValue(metric, group) {
    const value = measures[metric].getValue(group);
    return value === null ? '–' : measures[metric].isMoney ? format.money(value) : format.count(value);
}

function createMeasureAxis(metric, axisOptions) {
    return measures[metric].isMoney ? createValueAxis(format.briefMoney, axisOptions)
                                    : createValueAxis(format.briefCount, {minInterval: 1, ...axisOptions});
}

/** Creates a tooltip with all measures of a group. Those in `drawnMetrics` have their colour beside them. */
function createMeasuresTooltip(heading, group, drawnMetrics = []) {
    return createTooltip(heading,
                         ALL_MEASURES.map(metric => ({
                                              name: metricNames[metric],
                                              value: formatValue(metric, group),
                                              colour: drawnMetrics.includes(metric) && getMeasureColour(metric),
                                          })));
}

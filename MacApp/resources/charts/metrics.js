// How metrics, groups and their values read.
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

/** A measure has the same colour in every chart. */
function measureColour(metric) {
    return seriesColour(ALL_MEASURES.indexOf(metric));
}

/** A shade of the measure's colour that is easy to read as text. */
function measureTextColour(metric) {
    return cssValue('series-text' + ALL_MEASURES.indexOf(metric));
}

/** An asset type has the same colour in every chart, too. Other groups get theirs by their place. */
function groupColour(metric, key, place) {
    if (key === REST || (metric === Metric.AssetType && key === 0))
        return cssValue('disabled');
    return seriesColour(metric === Metric.AssetType ? key - 1 : place);
}

const countryNames = new Intl.DisplayNames([page.language], {type: 'region'});

/** The program's names are English. The browser would mistake the codes of former countries and of parts of one. */
function placeName([name, code, state]) {
    const isCountry = !state && countryCodes.some(([letters]) => letters === code);
    return isCountry && page.language !== 'en' ? countryNames.of(code) : name;
}

function groupName(sums, metric, key, isBrief) {
    if (key === REST)
        return texts.other;
    if (metric === Metric.CountryOrState)
        return placeName(sums.data.locations[key]);
    if (!groupings[metric].isMonth)
        return sums.nameOf(metric, key) || texts.unknown;
    return key < FIRST_MONTH ? texts.unknown : isBrief ? format.briefMonth(key) : format.month(key);
}

function valueText(metric, group) {
    const value = measures[metric].of(group);
    return value === null ? '–' : measures[metric].isMoney ? format.money(value) : format.count(value);
}

function measureAxis(metric, more) {
    return measures[metric].isMoney ? valueAxis(format.briefMoney, more)
                                    : valueAxis(format.briefCount, {minInterval: 1, ...more});
}

/** All figures of a group; those that the chart draws have their colour. */
function figuresTip(heading, group, drawn = []) {
    return tooltip(heading, ALL_MEASURES.map(metric => ({
                                                 name: metricNames[metric],
                                                 value: valueText(metric, group),
                                                 colour: drawn.includes(metric) && measureColour(metric),
                                             })));
}

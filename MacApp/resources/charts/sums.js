// Adds up the sales for the charts. The code in this file draws nothing and doesn't access the page.
'use strict';

/** What a chart can measure, group by or sort by. The C++ enum ChartMetricID has the same numbers. */
const Metric = {
    None: 0,
    PayoutMonth: 2,
    MapPlace: 3,
    SalesMonth: 5,
    Asset: 11,
    CountryOrState: 12,
    Collection: 14,
    AssetType: 15,
    RoyaltyRate: 17,
    UploadDate: 19,
    Release: 21,
    Royalties: 23,
    Downloads: 24,
    RoyaltyPerDownload: 25,
    Thumbnail: 26,
    FirstY: 27,
    X: 28,
};

/**
 * The column that decides to which group a sale belongs. For months, this is the column of the year, and the next one
 * has the month.
 */
const groupings = {
    [Metric.PayoutMonth]: {field: Field.RoyaltyYear, isMonth: true},
    [Metric.SalesMonth]: {field: Field.SalesYear, isMonth: true},
    [Metric.UploadDate]: {field: Field.UploadYear, isMonth: true},
    [Metric.Asset]: {field: Field.Asset},
    [Metric.CountryOrState]: {field: Field.Location},
    // The states of the USA are part of their country. Sums.#addUpStates creates these groups.
    [Metric.MapPlace]: {field: Field.Location},
    [Metric.Collection]: {field: Field.Collection},
    [Metric.AssetType]: {field: Field.Type},
    [Metric.RoyaltyRate]: {field: Field.Rate},
    [Metric.Release]: {field: Field.HasRelease},
};

/**
 * The measures of a group. Amounts are in 1/100,000 of a dollar, so that their sums are exact. `getValue` returns null
 * if the value doesn't exist.
 */
const measures = {
    [Metric.Royalties]: {isMoney: true, adds: true, getValue: group => group.royalty},
    [Metric.Downloads]: {isMoney: false, adds: true, getValue: group => group.downloads},
    [Metric.RoyaltyPerDownload]:
        {isMoney: true, getValue: group => group.downloads ? group.royalty / group.downloads : null},
};

/** The key of the group that combines all groups for which a chart has no space. */
const REST_KEY = -1;

/**
 * The key of January 1990. Sales without a date are in the year 1, so a smaller key means that the month is unknown.
 */
const MIN_MONTH_KEY = 1990 * 12;

/** Months without sales are only added if there are at most this many months between the first and the last sale. */
const MAX_MONTHS = 1200;

function createEmptyGroup(key) {
    return {key, royalty: 0, downloads: 0, row: null};
}

function mergeGroups(key, groups) {
    const sum = createEmptyGroup(key);
    for (const group of groups) {
        sum.royalty += group.royalty;
        sum.downloads += group.downloads;
    }
    return sum;
}

function getGroupKey(rows, row, {field, isMonth}) {
    return isMonth ? rows.getCell(row, field) * 12 + rows.getCell(row, field + 1) : rows.getCell(row, field);
}

/**
 * Returns the groups that have sales, sorted by their keys. `row` is the number of one of the group's rows. Use it to
 * read what all rows of a group have in common, such as the upload date of an asset.
 */
function sumRowsByGroup(rows, grouping) {
    const byKey = [];
    // The keys of months are large. Set the length of the array first, because an array that begins with a large gap is
    // slow.
    byKey.length = grouping.isMonth ? 10000 * 12 : 0;
    for (let row = 0; row < rows.count; ++row) {
        const key = getGroupKey(rows, row, grouping);
        const group = byKey[key] ??= {key, royalty: 0, downloads: 0, row};
        group.royalty += rows.royalties[row];
        group.downloads += rows.getCell(row, Field.IsDownload);
    }
    return byKey.filter(() => true);
}

function addEmptyMonths(groups) {
    const dated = groups.filter(group => group.key >= MIN_MONTH_KEY);
    if (!dated.length || dated.at(-1).key - dated[0].key > MAX_MONTHS)
        return groups;
    const all = groups.filter(group => group.key < MIN_MONTH_KEY);
    const byKey = new Map(dated.map(group => [group.key, group]));
    for (let key = dated[0].key; key <= dated.at(-1).key; ++key)
        all.push(byKey.get(key) ?? createEmptyGroup(key));
    return all;
}

class Sums {
    #groups = new Map();

    constructor(data, rows) {
        this.data = data;
        this.rows = rows;
    }

    /** Returns the groups of a metric, sorted by their keys. Months without sales are included. */
    getGroups(metric) {
        if (!this.#groups.has(metric)) {
            const groups =
                metric === Metric.MapPlace ? this.#addUpStates() : sumRowsByGroup(this.rows, groupings[metric]);
            this.#groups.set(metric, groupings[metric].isMonth ? addEmptyMonths(groups) : groups);
        }
        return this.#groups.get(metric);
    }

    getTotal() {
        return mergeGroups(REST_KEY, this.getGroups(Metric.SalesMonth));
    }

    /** Returns the name of a group. It must not be a month. */
    getName(metric, key) {
        if (metric === Metric.Asset)
            return this.data.assetTitles[key] || this.data.assetIDs[key];
        if (metric === Metric.CountryOrState)
            return this.data.locations[key][0];
        if (metric === Metric.MapPlace)
            return this.getCountry(key)[0];
        return this.data.fields[groupings[metric].field][key];
    }

    /**
     * Returns the items that a chart shows, in their order. `rest` is the sum of the items beyond the chart's limit, or
     * null if there are none.
     */
    getItems({xMetricID, yMetricIDs, sortMetricID, sortDirection, maxItems}) {
        const measure = measures[sortMetricID === Metric.FirstY ? yMetricIDs.find(y => y in measures) : sortMetricID];
        const {isMonth} = groupings[xMetricID];
        const items = [...this.getGroups(xMetricID)];
        const sign = sortDirection === 0 ? 1 : -1;
        if (measure) {
            items.sort((a, b) => sign * ((measure.getValue(a) ?? 0) - (measure.getValue(b) ?? 0)));
        } else if (isMonth) {
            items.sort((a, b) => sign * (a.key - b.key));
        } else {
            const {compare} = new Intl.Collator(undefined, {numeric: true});
            items.sort((a, b) => sign * compare(this.getName(xMetricID, a.key), this.getName(xMetricID, b.key)));
        }
        if (maxItems < 0 || items.length <= maxItems)
            return {items, rest: null};
        // If the chart shows months in their order, keep the latest ones.
        const isTimeline = isMonth && !measure && sign > 0;
        const others = isTimeline ? items.splice(0, items.length - maxItems) : items.splice(maxItems);
        return {items, rest: mergeGroups(REST_KEY, others)};
    }

    /**
     * Splits the items by another metric. Returns a layer for each of its largest groups, and one for all others. A
     * layer has a part for each item.
     */
    getLayers(metric, items, splitMetric, maxLayers) {
        const all =
            this.getGroups(splitMetric).filter(group => group.row !== null).sort((a, b) => b.royalty - a.royalty);
        const keys = all.map(group => group.key);
        if (keys.length > maxLayers)
            keys.splice(maxLayers - 1, Infinity, REST_KEY);
        const layers = keys.map(key => ({key, parts: items.map(item => createEmptyGroup(item.key))}));
        const layersByKey = new Map(layers.map(layer => [layer.key, layer]));
        const indicesByKey = new Map(items.map((item, index) => [item.key, index]));
        const {rows} = this;
        for (let row = 0; row < rows.count; ++row) {
            const layer = layersByKey.get(getGroupKey(rows, row, groupings[splitMetric])) ?? layersByKey.get(REST_KEY);
            const part = layer.parts[indicesByKey.get(getGroupKey(rows, row, groupings[metric]))];
            if (part) {
                part.royalty += rows.royalties[row];
                part.downloads += rows.getCell(row, Field.IsDownload);
            }
        }
        return layers;
    }

    /** Returns the name and the ISO code of a country. If all of its sales are from states, the data lack its name. */
    getCountry(isoCode) {
        return this.data.locations.find(([, code, state]) => code === isoCode && !state) ??
            [countryNames.of(isoCode), isoCode];
    }

    /** Returns the sums of each country, with the ISO code as key. Sales from unknown places have an empty code. */
    #addUpStates() {
        const byCode = new Map();
        for (const group of this.getGroups(Metric.CountryOrState)) {
            const code = this.data.locations[group.key][1];
            byCode.set(code, mergeGroups(code, [group, byCode.get(code) ?? createEmptyGroup(code)]));
        }
        return [...byCode.values()];
    }
}

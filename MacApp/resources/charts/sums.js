// What the charts show, added up from the rows of sales. Nothing here draws or knows the page.
'use strict';

/** As ChartMetricID numbers them. */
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

/** By what sales are grouped: a column, or a year's column with the month's behind it. */
const groupings = {
    [Metric.PayoutMonth]: {field: Field.RoyaltyYear, isMonth: true},
    [Metric.SalesMonth]: {field: Field.SalesYear, isMonth: true},
    [Metric.UploadDate]: {field: Field.UploadYear, isMonth: true},
    [Metric.Asset]: {field: Field.Asset},
    [Metric.CountryOrState]: {field: Field.Location},
    [Metric.Collection]: {field: Field.Collection},
    [Metric.AssetType]: {field: Field.Type},
    [Metric.RoyaltyRate]: {field: Field.Rate},
    [Metric.Release]: {field: Field.HasRelease},
};

/** Money is in hundred-thousandths, and so adds up exactly. A value that doesn't exist is null. */
const measures = {
    [Metric.Royalties]: {isMoney: true, adds: true, getValue: group => group.royalty},
    [Metric.Downloads]: {isMoney: false, adds: true, getValue: group => group.downloads},
    [Metric.RoyaltyPerDownload]:
        {isMoney: true, getValue: group => group.downloads ? group.royalty / group.downloads : null},
};

/** The key of the group that holds all for which a chart has no room. */
const REST_KEY = -1;

/** Sales without a statement or a date stand in the year 1; the months from there on are no gap to show. */
const MIN_MONTH_KEY = 1990 * 12;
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

/** The groups that have sales, by their keys. Each keeps the number of one of its rows, for what they all share. */
function sumRowsByGroup(rows, grouping) {
    const byKey = [];
    // Keys of months are large, and an array that begins with so wide a gap is slow.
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

    /** In the order of their keys; months without sales are there too. */
    getGroups(metric) {
        if (!this.#groups.has(metric)) {
            const groups = sumRowsByGroup(this.rows, groupings[metric]);
            this.#groups.set(metric, groupings[metric].isMonth ? addEmptyMonths(groups) : groups);
        }
        return this.#groups.get(metric);
    }

    getTotal() {
        return mergeGroups(REST_KEY, this.getGroups(Metric.SalesMonth));
    }

    /** The name of a group that is no month. */
    getName(metric, key) {
        if (metric === Metric.Asset)
            return this.data.assetIDs[key];
        if (metric === Metric.CountryOrState)
            return this.data.locations[key][0];
        return this.data.fields[groupings[metric].field][key];
    }

    /** What a chart shows, in its order, and the sum of what it has no room for, if any. */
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
        // Of a course of time, the latest months are what counts.
        const isTimeline = isMonth && !measure && sign > 0;
        const others = isTimeline ? items.splice(0, items.length - maxItems) : items.splice(maxItems);
        return {items, rest: mergeGroups(REST_KEY, others)};
    }

    /** The items split by another metric: its largest groups, then the rest, each with a part for every item. */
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

    /** By ISO code, with the states in their country. Sales from nowhere have the empty code. */
    getCountries() {
        const byCode = new Map();
        for (const group of this.getGroups(Metric.CountryOrState)) {
            const code = this.data.locations[group.key][1];
            byCode.set(code, mergeGroups(code, [group, byCode.get(code) ?? createEmptyGroup(code)]));
        }
        return [...byCode.values()];
    }
}

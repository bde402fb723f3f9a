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
    [Metric.Royalties]: {isMoney: true, adds: true, of: group => group.royalty},
    [Metric.Downloads]: {isMoney: false, adds: true, of: group => group.downloads},
    [Metric.RoyaltyPerDownload]: {isMoney: true, of: group => group.downloads ? group.royalty / group.downloads : null},
};

/** The key of the group that holds all for which a chart has no room. */
const REST = -1;

/** Sales without a statement or a date stand in the year 1; the months from there on are no gap to show. */
const FIRST_MONTH = 1990 * 12;
const MOST_MONTHS = 1200;

function emptyGroup(key) {
    return {key, royalty: 0, downloads: 0, row: null};
}

function joined(key, groups) {
    const sum = emptyGroup(key);
    for (const group of groups) {
        sum.royalty += group.royalty;
        sum.downloads += group.downloads;
    }
    return sum;
}

function keyOf(rows, row, {field, isMonth}) {
    return isMonth ? rows.at(row, field) * 12 + rows.at(row, field + 1) : rows.at(row, field);
}

/** The groups that have sales, by their keys. Each keeps the number of one of its rows, for what they all share. */
function addUp(rows, grouping) {
    const byKey = [];
    // Keys of months are large, and an array that begins with so wide a gap is slow.
    byKey.length = grouping.isMonth ? 10000 * 12 : 0;
    for (let row = 0; row < rows.count; ++row) {
        const key = keyOf(rows, row, grouping);
        const group = byKey[key] ??= {key, royalty: 0, downloads: 0, row};
        group.royalty += rows.royalties[row];
        group.downloads += rows.at(row, Field.IsDownload);
    }
    return byKey.filter(() => true);
}

function withEmptyMonths(groups) {
    const dated = groups.filter(group => group.key >= FIRST_MONTH);
    if (!dated.length || dated.at(-1).key - dated[0].key > MOST_MONTHS)
        return groups;
    const all = groups.filter(group => group.key < FIRST_MONTH);
    const byKey = new Map(dated.map(group => [group.key, group]));
    for (let key = dated[0].key; key <= dated.at(-1).key; ++key)
        all.push(byKey.get(key) ?? emptyGroup(key));
    return all;
}

class Sums {
    #groups = new Map();

    constructor(data, rows) {
        this.data = data;
        this.rows = rows;
    }

    /** In the order of their keys; months without sales are there too. */
    groups(metric) {
        if (!this.#groups.has(metric)) {
            const groups = addUp(this.rows, groupings[metric]);
            this.#groups.set(metric, groupings[metric].isMonth ? withEmptyMonths(groups) : groups);
        }
        return this.#groups.get(metric);
    }

    total() {
        return joined(REST, this.groups(Metric.SalesMonth));
    }

    /** The name of a group that is no month. */
    nameOf(metric, key) {
        if (metric === Metric.Asset)
            return this.data.assetIDs[key];
        if (metric === Metric.CountryOrState)
            return this.data.locations[key][0];
        return this.data.fields[groupings[metric].field][key];
    }

    /** What a chart shows, in its order, and the sum of what it has no room for, if any. */
    items({xMetricID, yMetricIDs, sortMetricID, sortDirection, maxItems}) {
        const measure = measures[sortMetricID === Metric.FirstY ? yMetricIDs.find(y => y in measures) : sortMetricID];
        const {isMonth} = groupings[xMetricID];
        const items = [...this.groups(xMetricID)];
        const sign = sortDirection === 0 ? 1 : -1;
        if (measure) {
            items.sort((a, b) => sign * ((measure.of(a) ?? 0) - (measure.of(b) ?? 0)));
        } else if (isMonth) {
            items.sort((a, b) => sign * (a.key - b.key));
        } else {
            const {compare} = new Intl.Collator(undefined, {numeric: true});
            items.sort((a, b) => sign * compare(this.nameOf(xMetricID, a.key), this.nameOf(xMetricID, b.key)));
        }
        if (maxItems < 0 || items.length <= maxItems)
            return {items, rest: null};
        // Of a course of time, the latest months are what counts.
        const isCourse = isMonth && !measure && sign > 0;
        const left = isCourse ? items.splice(0, items.length - maxItems) : items.splice(maxItems);
        return {items, rest: joined(REST, left)};
    }

    /** The items split by another metric: its largest groups, then the rest, each with a part for every item. */
    layers(metric, items, by, mostLayers) {
        const all = this.groups(by).filter(group => group.row !== null).sort((a, b) => b.royalty - a.royalty);
        const keys = all.map(group => group.key);
        if (keys.length > mostLayers)
            keys.splice(mostLayers - 1, Infinity, REST);
        const layers = keys.map(key => ({key, parts: items.map(item => emptyGroup(item.key))}));
        const layerOf = new Map(layers.map(layer => [layer.key, layer]));
        const placeOf = new Map(items.map((item, place) => [item.key, place]));
        const {rows} = this;
        for (let row = 0; row < rows.count; ++row) {
            const layer = layerOf.get(keyOf(rows, row, groupings[by])) ?? layerOf.get(REST);
            const part = layer.parts[placeOf.get(keyOf(rows, row, groupings[metric]))];
            if (part) {
                part.royalty += rows.royalties[row];
                part.downloads += rows.at(row, Field.IsDownload);
            }
        }
        return layers;
    }

    /** By ISO code, with the states in their country. Sales from nowhere have the empty code. */
    countries() {
        const byCode = new Map();
        for (const group of this.groups(Metric.CountryOrState)) {
            const code = this.data.locations[group.key][1];
            byCode.set(code, joined(code, [group, byCode.get(code) ?? emptyGroup(code)]));
        }
        return [...byCode.values()];
    }
}

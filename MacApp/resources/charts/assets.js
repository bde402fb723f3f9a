// The two charts that list assets with their pictures.
'use strict';

function thumbnail(sums, key) {
    const frame = element('span.picture');
    const id = sums.data.assetHashes[key];
    if (id)
        frame.append(
            element('img', {src: thumbnailAddress(id), alt: '', loading: 'lazy', onerror: e => e.target.remove()}));
    return frame;
}

/** Shows the agency's number of an asset, which tells little to those who can't see the picture beside it. */
function assetNumber(sums, key) {
    const number = element('span', {}, groupName(sums, Metric.Asset, key));
    const title = sums.data.assetTitles[key];
    return title ? spokenAs(title, number) : number;
}

function hasPictures(sums, items) {
    return items.some(({key}) => sums.data.assetHashes[key]);
}

/** Says how to get the pictures that no asset has yet. */
function appendSyncAdvice(body, sums) {
    if (!sums.data.hasSynced)
        body.append(element('p.note', {}, texts.syncForPictures));
}

function thumbnailAddress(id) {
    // The ID comes as the Base64 text of its bytes, of which the first three fields are little-endian.
    const bytes = atob(id.replaceAll('-', '+').replaceAll('_', '/'));
    const hex = places => places.map(place => bytes.charCodeAt(place).toString(16).padStart(2, '0')).join('');
    return '/pictures/Small/' + [[3, 2, 1, 0], [5, 4], [7, 6], [8, 9], [10, 11, 12, 13, 14, 15]].map(hex).join('-');
}

function drawBestAssets(body, sums, options) {
    const {items} = sums.items(options);
    const drawn = options.yMetricIDs;
    const largest = drawn.map(metric => Math.max(...items.map(measures[metric].of)));
    const bar = (item, metric, index) => {
        const fill = element('span');
        fill.style.background = measureColour(metric);
        fill.style.width = 100 * Math.max(measures[metric].of(item) / largest[index] || 0, 0) + '%';
        return element('div.measure', {title: metricNames[metric]}, element('div', {}, fill),
                       element('span.number', {}, valueText(metric, item)));
    };
    body.append(legendOf(drawn.map(metric => ({name: metricNames[metric], color: measureColour(metric)}))));
    const showPictures = hasPictures(sums, items);
    if (!showPictures)
        appendSyncAdvice(body, sums);
    const row = item => {
        const name = groupName(sums, Metric.Asset, item.key);
        const title = [name, ...ALL_MEASURES.map(m => `${metricNames[m]}: ${valueText(m, item)}`)].join('\n');
        return element('li', {title}, showPictures ? thumbnail(sums, item.key) : null,
                       element('div', {}, element('span.note', {}, assetNumber(sums, item.key)),
                               ...drawn.map((m, i) => bar(item, m, i))));
    };
    body.append(element('ol.best-assets', {}, ...items.map(row)));
}

function uploadDate(sums, row) {
    const [year, ...monthAndDay] = [0, 1, 2].map(part => sums.rows.at(row, Field.UploadYear + part));
    return year ? format.day(new Date(year, ...monthAndDay)) : '–';
}

/** What the table shows of an asset besides its figures. What the catalogue doesn't have, nobody knows that of. */
const assetCells = {
    [Metric.Thumbnail]: (sums, {key}) => thumbnail(sums, key),
    [Metric.Asset]: (sums, {key}) => assetNumber(sums, key),
    [Metric.UploadDate]: (sums, {row}) => uploadDate(sums, row),
    [Metric.AssetType]: (sums, {row}) => sums.nameOf(Metric.AssetType, sums.rows.at(row, Field.Type)),
    [Metric.Release]: (sums, {key, row}) =>
        sums.data.assetHashes[key] ? sums.nameOf(Metric.Release, sums.rows.at(row, Field.HasRelease)) : '–',
};

/** In the table, these columns come first, so that a narrow window shows them. The settings keep their own order. */
const FIRST_COLUMNS = [Metric.Thumbnail, Metric.Asset, Metric.Royalties, Metric.Downloads];

function drawAssetTable(body, sums, options) {
    const {items} = sums.items(options);
    const chosen = options.yMetricIDs;
    const columns = [...new Set([...FIRST_COLUMNS.filter(metric => chosen.includes(metric)), ...chosen])];
    if (columns[0] === Metric.Thumbnail && !hasPictures(sums, items)) {
        columns.shift();
        appendSyncAdvice(body, sums);
    }
    const heads = {...metricNames, [Metric.Thumbnail]: '', [Metric.UploadDate]: texts.uploadDate};
    const head = metric => element(metric in measures ? 'th.number' : 'th', {}, heads[metric]);
    const cell = (item, metric) => metric in measures ? element('td.number', {}, valueText(metric, item))
                                                      : element('td', {}, assetCells[metric](sums, item));
    const rows = items.map(item => element('tr', {}, ...columns.map(m => cell(item, m))));
    body.append(element('div.sideways', {},
                        element('table.sums.asset-table', {}, element('tr', {}, ...columns.map(head)), ...rows)));
}

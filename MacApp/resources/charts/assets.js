// The two charts that list assets with their pictures.
'use strict';

function createThumbnail(sums, key) {
    const frame = createElement('span.picture');
    const id = sums.data.assetHashes[key];
    if (id)
        frame.append(createElement(
            'img', {src: getThumbnailAddress(id), alt: '', loading: 'lazy', onerror: e => e.target.remove()}));
    return frame;
}

/**
 * Returns the tooltip of an asset: its title, unless the catalogue lacks it, and the agency's number. If both are
 * unknown, the tooltip says that.
 */
function getTitleAndNumber(sums, key) {
    return [sums.data.assetTitles[key], sums.data.assetIDs[key]].filter(Boolean).join('\n')
        || getGroupName(sums, Metric.Asset, key);
}

function hasPictures(sums, items) {
    return items.some(({key}) => sums.data.assetHashes[key]);
}

/** Before the first sync, no asset has a picture. Tells the user that a sync fetches them. */
function appendSyncAdvice(body, sums) {
    if (!sums.data.hasSynced)
        body.append(createElement('p.note', {}, texts.syncForPictures));
}

function getThumbnailAddress(id) {
    // The ID is a GUID, as the Base64 text of its 16 bytes. In each of its first three fields, the lowest byte comes
    // first.
    const bytes = atob(id.replaceAll('-', '+').replaceAll('_', '/'));
    const toHex = indices => indices.map(index => bytes.charCodeAt(index).toString(16).padStart(2, '0')).join('');
    return '/pictures/Small/' + [[3, 2, 1, 0], [5, 4], [7, 6], [8, 9], [10, 11, 12, 13, 14, 15]].map(toHex).join('-');
}

function drawBestAssets(body, sums, options) {
    const {items} = sums.getItems(options);
    const metrics = options.yMetricIDs;
    const maxValues = metrics.map(metric => Math.max(...items.map(measures[metric].getValue)));
    const bar = (item, metric, index) => {
        const fill = createElement('span');
        fill.style.background = getMeasureColour(metric);
        fill.style.width = 100 * Math.max(measures[metric].getValue(item) / maxValues[index] || 0, 0) + '%';
        return createElement('div.measure', {title: metricNames[metric]}, createElement('div', {}, fill),
                             createElement('span.number', {}, formatValue(metric, item)));
    };
    body.append(createLegend(metrics.map(metric => ({name: metricNames[metric], color: getMeasureColour(metric)}))));
    const showPictures = hasPictures(sums, items);
    if (!showPictures)
        appendSyncAdvice(body, sums);
    const row = item => {
        const title = [
            getTitleAndNumber(sums, item.key), ...ALL_MEASURES.map(m => `${metricNames[m]}: ${formatValue(m, item)}`)
        ].join('\n');
        return createElement(
            'li', {title}, showPictures ? createThumbnail(sums, item.key) : null,
            createElement('div', {}, createElement('div.asset-name', {}, getGroupName(sums, Metric.Asset, item.key)),
                          ...metrics.map((m, i) => bar(item, m, i))));
    };
    body.append(createElement('ol.best-assets', {}, ...items.map(row)));
}

function formatUploadDate(sums, row) {
    const [year, ...monthAndDay] = [0, 1, 2].map(part => sums.rows.getCell(row, Field.UploadYear + part));
    return year ? format.day(new Date(year, ...monthAndDay)) : '–';
}

/**
 * These functions create the cells that describe an asset. A dash means that the catalogue doesn't have the asset, or
 * not this value.
 */
const assetCells = {
    [Metric.Thumbnail]: (sums, {key}) => createThumbnail(sums, key),
    [Metric.Asset]: (sums, {key}) =>
        createElement('div.asset-name', {title: getTitleAndNumber(sums, key)}, getGroupName(sums, Metric.Asset, key)),
    [Metric.UploadDate]: (sums, {row}) => formatUploadDate(sums, row),
    [Metric.AssetType]: (sums, {row}) => sums.getName(Metric.AssetType, sums.rows.getCell(row, Field.Type)),
    [Metric.Release]: (sums, {key, row}) =>
        sums.data.assetHashes[key] ? sums.getName(Metric.Release, sums.rows.getCell(row, Field.HasRelease)) : '–',
};

/**
 * The table begins with these columns, so that they are visible in a narrow window. The settings list the columns in
 * another order.
 */
const FIRST_COLUMNS = [Metric.Thumbnail, Metric.Asset, Metric.Royalties, Metric.Downloads];

function drawAssetTable(body, sums, options) {
    const {items} = sums.getItems(options);
    const chosen = options.yMetricIDs;
    const columns = [...new Set([...FIRST_COLUMNS.filter(metric => chosen.includes(metric)), ...chosen])];
    if (columns[0] === Metric.Thumbnail && !hasPictures(sums, items)) {
        columns.shift();
        appendSyncAdvice(body, sums);
    }
    const columnTitles = {...metricNames, [Metric.Thumbnail]: '', [Metric.UploadDate]: texts.uploadDate};
    const head = metric => createElement(metric in measures ? 'th.number' : 'th', {}, columnTitles[metric]);
    const cell = (item, metric) => metric in measures ? createElement('td.number', {}, formatValue(metric, item))
                                                      : createElement('td', {}, assetCells[metric](sums, item));
    const rows = items.map(item => createElement('tr', {}, ...columns.map(m => cell(item, m))));
    body.append(createElement(
        'div.sideways', {},
        createElement('table.sums.asset-table', {}, createElement('tr', {}, ...columns.map(head)), ...rows)));
}

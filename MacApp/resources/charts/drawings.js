// The charts with axes, and the ring. Each function draws a chart into the body of its card.
'use strict';

const MAX_NAME_WIDTH = 110;

function createGroupAxis(sums, metric, items, axisOptions) {
    const isMonth = groupings[metric].isMonth;
    const data = items.map(item => getGroupName(sums, metric, item.key, true));
    return createBaseAxis({type: 'category', data, ...axisOptions},
                          isMonth ? {} : {width: MAX_NAME_WIDTH, overflow: 'truncate'});
}

/** The width that a slanted name takes up below its column. */
const SLANTED_NAME_WIDTH = 15;
const NAME_GAP = 8;

/** Returns the width that a chart has for each item. */
function getItemWidth(items, {yMetricIDs}, body) {
    const valueAxes = 25 + 40 * yMetricIDs.length;
    return (body.clientWidth - valueAxes) / items.length;
}

/**
 * True if the items are not just months in their order. Such a chart must show all names, because nobody can guess a
 * missing one from its neighbours.
 */
function isRanking({xMetricID, sortMetricID}) {
    return !groupings[xMetricID].isMonth || ![Metric.X, Metric.None].includes(sortMetricID);
}

function showAllNamesOfRanking(axis, options, body) {
    if (isRanking(options)) {
        const width = getItemWidth(axis.data, options, body);
        const rotate = Math.min(measureWidestAxisText(axis.data), MAX_NAME_WIDTH) + NAME_GAP > width ? 45 : 0;
        const interval = width >= SLANTED_NAME_WIDTH ? 0 : 'auto';
        Object.assign(axis.axisLabel, {rotate, interval, hideOverlap: false});
    }
    return axis;
}

/** True if a ranking has too many items for names below columns. It then has horizontal bars, one below the other. */
function needsBars(options, items, body) {
    return isRanking(options) && getItemWidth(items, options, body) < SLANTED_NAME_WIDTH;
}

/** Adds an element that is high enough for a horizontal bar and a name for each item. */
function addBarContainer(items, body) {
    const container = body.appendChild(createElement('div'));
    container.style.setProperty('--min-plot', `${items.length * 18 + 30}px`);
    return container;
}

function createBarAxes(sums, {xMetricID, yMetricIDs: [y]}, items) {
    const yAxis = createGroupAxis(sums, xMetricID, items, {inverse: true});
    Object.assign(yAxis.axisLabel, {interval: 0, hideOverlap: false});
    return {xAxis: createMeasureAxis(y, {splitNumber: 3}), yAxis};
}

function createMeasureSeries(metric, items) {
    return {name: metricNames[metric], color: getMeasureColour(metric), data: items.map(measures[metric].getValue)};
}

function createItemTooltips(sums, options, items, pointerType) {
    return {
        trigger: 'axis',
        axisPointer: {
            type: pointerType,
            shadowStyle: {color: getCssVariable('hover')},
            lineStyle: {color: getCssVariable('border')}
        },
        formatter: ([{dataIndex}]) => createMeasuresTooltip(getGroupName(sums, options.xMetricID, items[dataIndex].key),
                                                            items[dataIndex], options.yMetricIDs),
    };
}

function describeItems(sums, {xMetricID, yMetricIDs}, items) {
    return describeValues(
        items.map(({key}) => getGroupName(sums, xMetricID, key)),
        yMetricIDs.map(y => ({name: metricNames[y], values: items.map(item => formatValue(y, item))})));
}

const BAR_SERIES = {
    type: 'bar',
    barMaxWidth: 36,
    barCategoryGap: '25%'
};

function drawColumns(body, sums, options) {
    const {items} = sums.getItems(options);
    if (needsBars(options, items, body))
        return drawBars(body, sums, options);
    const [y] = options.yMetricIDs;
    drawPlot(body, {
        xAxis: showAllNamesOfRanking(createGroupAxis(sums, options.xMetricID, items), options, body),
        yAxis: createMeasureAxis(y),
        series: [{...BAR_SERIES, ...createMeasureSeries(y, items), itemStyle: {borderRadius: [2, 2, 0, 0]}}],
        description: describeItems(sums, options, items),
        tooltip: createItemTooltips(sums, options, items, 'shadow'),
    });
}

function drawBars(body, sums, options) {
    const {items} = sums.getItems(options);
    const [y] = options.yMetricIDs;
    drawPlot(addBarContainer(items, body), {
        ...createBarAxes(sums, options, items),
        series: [
            {...BAR_SERIES, ...createMeasureSeries(y, items), barMaxWidth: 22, itemStyle: {borderRadius: [0, 2, 2, 0]}}
        ],
        description: describeItems(sums, options, items),
        tooltip: createItemTooltips(sums, options, items, 'shadow'),
    });
}

function drawStackedColumns(body, sums, options) {
    const {xMetricID: x, yMetricIDs: [y], zMetricID: z} = options;
    if (z === Metric.None)
        return drawColumns(body, sums, options);
    const {items} = sums.getItems(options);
    const layers = sums.getLayers(x, items, z, SERIES_COLOUR_COUNT);
    const series = layers.map((layer, index) => ({
                                  ...BAR_SERIES,
                                  stack: 'all',
                                  name: getGroupName(sums, z, layer.key),
                                  color: getGroupColour(z, layer.key, index),
                                  data: layer.parts.map(measures[y].getValue),
                              }));
    const formatter = ([{dataIndex}]) => createTooltip(getGroupName(sums, x, items[dataIndex].key), [
        ...series.map(({name, color}, i) => ({name, colour: color, value: formatValue(y, layers[i].parts[dataIndex])})),
        {name: texts.total, value: formatValue(y, items[dataIndex])},
    ]);
    body.append(createLegend(series));
    const drawsBars = needsBars(options, items, body);
    const createColumnAxes = () =>
        ({xAxis: showAllNamesOfRanking(createGroupAxis(sums, x, items), options, body), yAxis: createMeasureAxis(y)});
    drawPlot(drawsBars ? addBarContainer(items, body) : body, {
        ...(drawsBars ? createBarAxes(sums, options, items) : createColumnAxes()),
        series,
        description: describeValues(
            items.map(({key}) => getGroupName(sums, x, key)),
            series.map(({name}, i) => ({name, values: layers[i].parts.map(part => formatValue(y, part))}))),
        tooltip: {...createItemTooltips(sums, options, items, 'shadow'), formatter},
    });
}

/**
 * Creates points for the values of a line that have no value beside them. Such a value isn't part of any stroke, and
 * long lines have no symbols, so it would be invisible.
 */
function createPointsWithoutNeighbours({color, yAxisIndex, symbolSize, data}) {
    const isMissing = value => value === null || value === undefined;
    const isAlone = (value, i) => isMissing(data[i - 1]) && isMissing(data[i + 1]);
    return {
        type: 'scatter',
        color,
        yAxisIndex,
        symbolSize,
        silent: true,
        tooltip: {show: false},
        data: data.map((value, i) => isAlone(value, i) ? value : null),
    };
}

/**
 * Draws a line for each measure. The values of two measures may differ by a factor of a thousand, so each measure has
 * its own axis, in its own colour.
 */
function drawLines(body, sums, options) {
    const {items} = sums.getItems(options);
    const createLine = (metric, index) => ({
        ...createMeasureSeries(metric, items),
        type: 'line',
        yAxisIndex: index,
        symbol: 'circle',
        symbolSize: 6,
        showSymbol: items.length <= 24,
        emphasis: {disabled: true},
        areaStyle: index === 0 ? {opacity: 0.1} : undefined,
    });
    const createAxis = (metric, index) => {
        const axis = createMeasureAxis(metric, {position: index ? 'right' : 'left', offset: index === 2 ? 44 : 0});
        axis.axisLabel.color = getMeasureTextColour(metric);
        axis.splitLine.show = index === 0;
        // Align the ticks of the amounts with those of the downloads. The other way round, there could be ticks at
        // fractions of a download. The axis of the downloads goes up to at least four: if it had only one step, ECharts
        // couldn't align negative amounts with it.
        if (measures[metric].isMoney)
            axis.alignTicks = true;
        else
            axis.max = ({max}) => max < 4 ? 4 : null;
        return axis;
    };
    const series = options.yMetricIDs.map(createLine);
    body.append(createLegend(series));
    drawPlot(body, {
        xAxis: showAllNamesOfRanking(createGroupAxis(sums, options.xMetricID, items), options, body),
        yAxis: options.yMetricIDs.map(createAxis),
        series: [...series, ...series.map(createPointsWithoutNeighbours)],
        description: describeItems(sums, options, items),
        tooltip: createItemTooltips(sums, options, items, 'line'),
    });
}

/**
 * Draws a ring with a table beside it. A group whose refunds exceed its sales has no slice and appears only in the
 * table.
 */
function drawRing(body, sums, options) {
    const {xMetricID: x, yMetricIDs: [y]} = options;
    const {items, rest} = sums.getItems(options);
    const groups = rest ? [...items, rest] : items;
    const total = measures[y].getValue(sums.getTotal());
    const slices = groups.map((group, index) => ({
                                  name: getGroupName(sums, x, group.key),
                                  value: Math.max(measures[y].getValue(group), 0),
                                  itemStyle: {color: getGroupColour(x, group.key, index)},
                              }));
    const row = ({name, itemStyle}, i) => createElement(
        'tr', {}, createElement('td.name', {title: name}, createSwatch(itemStyle.color), name),
        createElement('td.number', {}, formatValue(y, groups[i])),
        createElement('td.number.note', {}, total > 0 ? format.share(measures[y].getValue(groups[i]) / total) : ''));
    const container = body.appendChild(createElement('div.ring'));
    const ring = container.appendChild(createElement('div'));
    container.append(createElement('table.sums', {}, ...slices.map(row)));
    drawPlot(ring, {
        series: [{
            type: 'pie',
            radius: ['58%', '92%'],
            stillShowZeroSum: false,
            label: {show: false},
            emphasis: {scaleSize: 3},
            itemStyle: {borderColor: getCssVariable('content'), borderWidth: 2, borderRadius: 3},
            data: slices,
        }],
        tooltip: {formatter: ({dataIndex}) => createMeasuresTooltip(slices[dataIndex].name, groups[dataIndex])},
    });
}

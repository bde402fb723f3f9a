// The charts with axes, and the ring. Each draws into the body of its card from the sums and its options.
'use strict';

const MAX_NAME_WIDTH = 110;

function groupAxis(sums, metric, items, more) {
    const isMonth = groupings[metric].isMonth;
    const data = items.map(item => groupName(sums, metric, item.key, true));
    return baseAxis({type: 'category', data, ...more}, isMonth ? {} : {width: MAX_NAME_WIDTH, overflow: 'truncate'});
}

/** The width that a slanted name needs below its column. */
const SLANTED_NAME_WIDTH = 15;
const NAME_GAP = 8;

/** The width that each item has below a chart. */
function itemWidth(items, {yMetricIDs}, body) {
    const valueAxes = 25 + 40 * yMetricIDs.length;
    return (body.clientWidth - valueAxes) / items.length;
}

/** Months in their order can be guessed from their neighbours, ranked items can't. So a ranking shows all names. */
function isRanking({xMetricID, sortMetricID}) {
    return !groupings[xMetricID].isMonth || ![Metric.X, Metric.None].includes(sortMetricID);
}

function showAllNamesOfRanking(axis, options, body) {
    if (isRanking(options)) {
        const width = itemWidth(axis.data, options, body);
        const rotate = Math.min(maxAxisTextWidth(axis.data), MAX_NAME_WIDTH) + NAME_GAP > width ? 45 : 0;
        const interval = width >= SLANTED_NAME_WIDTH ? 0 : 'auto';
        Object.assign(axis.axisLabel, {rotate, interval, hideOverlap: false});
    }
    return axis;
}

/** True if a ranking has too many items for names below columns. Then it is drawn as bars, one below the other. */
function needsBars(options, items, body) {
    return isRanking(options) && itemWidth(items, options, body) < SLANTED_NAME_WIDTH;
}

/** Adds an element in which a plot is high enough for one bar below the other, each with its name. */
function addPlaceForBars(items, body) {
    const place = body.appendChild(element('div'));
    place.style.setProperty('--min-plot', `${items.length * 18 + 30}px`);
    return place;
}

function barAxes(sums, {xMetricID, yMetricIDs: [y]}, items) {
    const yAxis = groupAxis(sums, xMetricID, items, {inverse: true});
    Object.assign(yAxis.axisLabel, {interval: 0, hideOverlap: false});
    return {xAxis: measureAxis(y, {splitNumber: 3}), yAxis};
}

function measureSeries(metric, items) {
    return {name: metricNames[metric], color: measureColour(metric), data: items.map(measures[metric].of)};
}

function itemTips(sums, options, items, pointer) {
    return {
        trigger: 'axis',
        axisPointer: {type: pointer, shadowStyle: {color: cssValue('hover')}, lineStyle: {color: cssValue('border')}},
        formatter: ([{dataIndex}]) =>
            figuresTip(groupName(sums, options.xMetricID, items[dataIndex].key), items[dataIndex], options.yMetricIDs),
    };
}

function itemFigures(sums, {xMetricID, yMetricIDs}, items) {
    return figuresText(items.map(({key}) => groupName(sums, xMetricID, key)),
                       yMetricIDs.map(y => ({name: metricNames[y], values: items.map(item => valueText(y, item))})));
}

const BAR = {
    type: 'bar',
    barMaxWidth: 36,
    barCategoryGap: '25%'
};

function drawColumns(body, sums, options) {
    const {items} = sums.items(options);
    if (needsBars(options, items, body))
        return drawBars(body, sums, options);
    const [y] = options.yMetricIDs;
    plot(body, {
        xAxis: showAllNamesOfRanking(groupAxis(sums, options.xMetricID, items), options, body),
        yAxis: measureAxis(y),
        series: [{...BAR, ...measureSeries(y, items), itemStyle: {borderRadius: [2, 2, 0, 0]}}],
        figures: itemFigures(sums, options, items),
        tooltip: itemTips(sums, options, items, 'shadow'),
    });
}

function drawBars(body, sums, options) {
    const {items} = sums.items(options);
    const [y] = options.yMetricIDs;
    plot(addPlaceForBars(items, body), {
        ...barAxes(sums, options, items),
        series: [{...BAR, ...measureSeries(y, items), barMaxWidth: 22, itemStyle: {borderRadius: [0, 2, 2, 0]}}],
        figures: itemFigures(sums, options, items),
        tooltip: itemTips(sums, options, items, 'shadow'),
    });
}

function drawStacked(body, sums, options) {
    const {xMetricID: x, yMetricIDs: [y], zMetricID: z} = options;
    if (z === Metric.None)
        return drawColumns(body, sums, options);
    const {items} = sums.items(options);
    const layers = sums.layers(x, items, z, SERIES_COLOURS);
    const series = layers.map((layer, place) => ({
                                  ...BAR,
                                  stack: 'all',
                                  name: groupName(sums, z, layer.key),
                                  color: groupColour(z, layer.key, place),
                                  data: layer.parts.map(measures[y].of),
                              }));
    const formatter = ([{dataIndex}]) => tooltip(groupName(sums, x, items[dataIndex].key), [
        ...series.map(({name, color}, i) => ({name, colour: color, value: valueText(y, layers[i].parts[dataIndex])})),
        {name: texts.total, value: valueText(y, items[dataIndex])},
    ]);
    body.append(legendOf(series));
    const isBars = needsBars(options, items, body);
    const columnAxes = () =>
        ({xAxis: showAllNamesOfRanking(groupAxis(sums, x, items), options, body), yAxis: measureAxis(y)});
    plot(isBars ? addPlaceForBars(items, body) : body, {
        ...(isBars ? barAxes(sums, options, items) : columnAxes()),
        series,
        figures:
            figuresText(items.map(({key}) => groupName(sums, x, key)),
                        series.map(({name}, i) => ({name, values: layers[i].parts.map(part => valueText(y, part))}))),
        tooltip: {...itemTips(sums, options, items, 'shadow'), formatter},
    });
}

/** The measures differ in size a thousandfold, so each has an axis of its own, in its colour. */
function drawLines(body, sums, options) {
    const {items} = sums.items(options);
    const line = (metric, index) => ({
        ...measureSeries(metric, items),
        type: 'line',
        yAxisIndex: index,
        symbol: 'circle',
        symbolSize: 6,
        showSymbol: items.length <= 24,
        emphasis: {disabled: true},
        areaStyle: index === 0 ? {opacity: 0.1} : undefined,
    });
    const axis = (metric, index) => {
        const made = measureAxis(metric, {position: index ? 'right' : 'left', offset: index === 2 ? 44 : 0});
        made.axisLabel.color = measureTextColour(metric);
        made.splitLine.show = index === 0;
        // The library aligns the ticks of the amounts with those of the downloads. The reverse could give fractions of
        // downloads. An axis with a single step would make the library fail at negative amounts, so there are four.
        if (measures[metric].isMoney)
            made.alignTicks = true;
        else
            made.max = ({max}) => max < 4 ? 4 : null;
        return made;
    };
    const series = options.yMetricIDs.map(line);
    body.append(legendOf(series));
    plot(body, {
        xAxis: showAllNamesOfRanking(groupAxis(sums, options.xMetricID, items), options, body),
        yAxis: options.yMetricIDs.map(axis),
        series,
        figures: itemFigures(sums, options, items),
        tooltip: itemTips(sums, options, items, 'line'),
    });
}

/** A ring can't show what refunds have made negative; the list beside it does. */
function drawRing(body, sums, options) {
    const {xMetricID: x, yMetricIDs: [y]} = options;
    const {items, rest} = sums.items(options);
    const groups = rest ? [...items, rest] : items;
    const whole = measures[y].of(sums.total());
    const slices = groups.map((group, place) => ({
                                  name: groupName(sums, x, group.key),
                                  value: Math.max(measures[y].of(group), 0),
                                  itemStyle: {color: groupColour(x, group.key, place)},
                              }));
    const row = ({name, itemStyle}, i) =>
        element('tr', {}, element('td.name', {title: name}, swatch(itemStyle.color), name),
                element('td.number', {}, valueText(y, groups[i])),
                element('td.number.note', {}, whole > 0 ? format.share(measures[y].of(groups[i]) / whole) : ''));
    const both = body.appendChild(element('div.ring'));
    const ring = both.appendChild(element('div'));
    both.append(element('table.sums', {}, ...slices.map(row)));
    plot(ring, {
        series: [{
            type: 'pie',
            radius: ['58%', '92%'],
            stillShowZeroSum: false,
            label: {show: false},
            emphasis: {scaleSize: 3},
            itemStyle: {borderColor: cssValue('content'), borderWidth: 2, borderRadius: 3},
            data: slices,
        }],
        tooltip: {formatter: ({dataIndex}) => figuresTip(slices[dataIndex].name, groups[dataIndex])},
    });
}

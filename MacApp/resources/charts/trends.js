// Draws the charts inside the pages of uploads and of activity. Each element with the class "trend" contains the data
// of its chart.
'use strict';

const toDate = ([year, month, day]) => new Date(year, month, day);

function drawUploads(parent, {months, names, counts, colours}) {
    const series = names.map((name, i) => ({name, color: getSeriesColour(colours[i]), data: counts[i]}));
    const keys = months.map(([year, month]) => year * 12 + month);
    const formatter = ([{dataIndex}]) => createTooltip(
        format.month(keys[dataIndex]),
        series.map(({name, color, data}) => ({name, colour: color, value: format.count(data[dataIndex])})));
    parent.append(createLegend(series));
    drawPlot(parent, {
        xAxis: createBaseAxis({type: 'category', data: keys.map(format.briefMonth)}),
        yAxis: createValueAxis(format.briefCount, {minInterval: 1}),
        series: series.map(entry => ({...entry, type: 'bar', stack: 'all', barMaxWidth: 36, barCategoryGap: '25%'})),
        tooltip:
            {trigger: 'axis', axisPointer: {type: 'shadow', shadowStyle: {color: getCssVariable('hover')}}, formatter},
    });
}

function drawDownloadsOfYear(parent, {year, today, actual, projection, maxY, targets, colour}) {
    const color = getSeriesColour(colour);
    const createLine = (name, points) => ({
        name,
        color,
        type: 'line',
        symbol: 'circle',
        showSymbol: points.length <= 24,
        data: points.map(({date, count}) => [toDate(date), count]),
    });
    const createMark = (axisValue, text, position) =>
        ({...axisValue, label: {...getAxisTextStyle(), position, formatter: () => text}});
    const marks = [
        createMark({xAxis: toDate(today)}, format.day(toDate(today)), 'insideEndTop'),
        ...targets.map(({Threshold, Label}) => createMark({yAxis: Threshold}, Label, 'insideStartTop')),
    ];
    const markLine = {silent: true, symbol: 'none', lineStyle: {color: getCssVariable('disabled')}, data: marks};
    const formatter = points =>
        createTooltip(format.day(points[0].value[0]),
                      points.map(({seriesName, value}) => ({name: seriesName, value: format.count(value[1])})));
    const range = {min: new Date(year, 0, 1), max: new Date(year, 11, 31)};
    drawPlot(parent, {
        xAxis: createBaseAxis({type: 'time', minInterval: 28 * 864e5, splitNumber: 12, ...range},
                              {formatter: format.monthOnly}),
        // The last series below is invisible. It makes the axis reach `maxY`, and so the next target.
        yAxis: createValueAxis(format.briefCount, {minInterval: 1}),
        series: [
            {...createLine(texts.downloads, actual), areaStyle: {opacity: 0.1}, markLine},
            {...createLine(texts.projection, projection), lineStyle: {type: 'dashed'}},
            {type: 'line', showSymbol: false, tooltip: {show: false}, data: [[range.max, maxY]]},
        ],
        tooltip: {trigger: 'axis', formatter},
    });
}

function drawTrends() {
    for (const parent of document.querySelectorAll('.trend')) {
        clearPlots(parent);
        (parent.dataset.kind === 'uploads' ? drawUploads : drawDownloadsOfYear)(parent,
                                                                                JSON.parse(parent.dataset.chart));
    }
}

addEventListener('error', ({message, filename, lineno}) => app.event_(`report:${message} (${filename}:${lineno})`));
watchTheme(drawTrends);
drawTrends();

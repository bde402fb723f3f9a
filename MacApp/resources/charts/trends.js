// The charts inside the pages of uploads and of activity. Each element of the class "trend" carries its own data.
'use strict';

const dateOf = ([year, month, day]) => new Date(year, month, day);

function drawUploads(parent, {months, names, counts, colours}) {
    const series = names.map((name, i) => ({name, color: seriesColour(colours[i]), data: counts[i]}));
    const keys = months.map(([year, month]) => year * 12 + month);
    const formatter = ([{dataIndex}]) =>
        tooltip(format.month(keys[dataIndex]),
                series.map(({name, color, data}) => ({name, colour: color, value: format.count(data[dataIndex])})));
    parent.append(legendOf(series));
    plot(parent, {
        xAxis: baseAxis({type: 'category', data: keys.map(format.briefMonth)}),
        yAxis: valueAxis(format.briefCount, {minInterval: 1}),
        series: series.map(one => ({...one, type: 'bar', stack: 'all', barMaxWidth: 36, barCategoryGap: '25%'})),
        tooltip: {trigger: 'axis', axisPointer: {type: 'shadow', shadowStyle: {color: cssValue('hover')}}, formatter},
    });
}

function drawYear(parent, {year, today, actual, projection, maxY, targets, colour}) {
    const color = seriesColour(colour);
    const line = (name, points) => ({
        name,
        color,
        type: 'line',
        symbol: 'circle',
        showSymbol: points.length <= 24,
        data: points.map(({date, count}) => [dateOf(date), count]),
    });
    const mark = (place, text, position) => ({...place, label: {...axisText(), position, formatter: () => text}});
    const marks = [
        mark({xAxis: dateOf(today)}, format.day(dateOf(today)), 'insideEndTop'),
        ...targets.map(({Threshold, Label}) => mark({yAxis: Threshold}, Label, 'insideStartTop')),
    ];
    const markLine = {silent: true, symbol: 'none', lineStyle: {color: cssValue('disabled')}, data: marks};
    const formatter = points =>
        tooltip(format.day(points[0].value[0]),
                points.map(({seriesName, value}) => ({name: seriesName, value: format.count(value[1])})));
    const range = {min: new Date(year, 0, 1), max: new Date(year, 11, 31)};
    plot(parent, {
        xAxis:
            baseAxis({type: 'time', minInterval: 28 * 864e5, splitNumber: 12, ...range}, {formatter: format.monthOnly}),
        // The axis reaches the next target, and ends on a round number above it.
        yAxis: valueAxis(format.briefCount, {minInterval: 1}),
        series: [
            {...line(texts.downloads, actual), areaStyle: {opacity: 0.1}, markLine},
            {...line(texts.projection, projection), lineStyle: {type: 'dashed'}},
            {type: 'line', showSymbol: false, tooltip: {show: false}, data: [[range.max, maxY]]},
        ],
        tooltip: {trigger: 'axis', formatter},
    });
}

function drawTrends() {
    for (const parent of document.querySelectorAll('.trend')) {
        clearPlots(parent);
        (parent.dataset.kind === 'uploads' ? drawUploads : drawYear)(parent, JSON.parse(parent.dataset.chart));
    }
}

addEventListener('error', ({message, filename, lineno}) => app.event_(`report:${message} (${filename}:${lineno})`));
followTheme(drawTrends);
drawTrends();

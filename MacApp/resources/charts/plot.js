// Draws charts with the library ECharts, in the colours of the program's theme.
'use strict';

function getCssVariable(name) {
    return getComputedStyle(document.documentElement).getPropertyValue('--' + name).trim();
}

const SERIES_COLOUR_COUNT = 10;

function getSeriesColour(index) {
    return getCssVariable('series' + index % SERIES_COLOUR_COUNT);
}

/**
 * Switches the page to the light or dark theme, now and whenever the program's theme changes. After a change, calls
 * `redraw`.
 */
function watchTheme(redraw) {
    const applyTheme = () => document.documentElement.classList.toggle('dark', getCssVariable('dark') === '1');
    applyTheme();
    addEventListener('themechanged', () => {
        applyTheme();
        redraw();
    });
}

function getAxisTextStyle() {
    return {color: getCssVariable('secondary'), fontSize: 11, hideOverlap: true};
}

function measureWidestAxisText(texts) {
    const canvas = document.createElement('canvas').getContext('2d');
    canvas.font = `${getAxisTextStyle().fontSize}px ${getComputedStyle(document.body).fontFamily}`;
    return Math.max(...texts.map(text => canvas.measureText(text).width));
}

function createValueAxis(formatter, axisOptions) {
    return {
        type: 'value',
        splitNumber: 4,
        axisLabel: {...getAxisTextStyle(), formatter},
        splitLine: {lineStyle: {color: getCssVariable('rule')}},
        ...axisOptions,
    };
}

function createBaseAxis(axisOptions, label) {
    return {
        axisLine: {lineStyle: {color: getCssVariable('border')}},
        axisTick: {show: false},
        axisLabel: {...getAxisTextStyle(), ...label},
        ...axisOptions,
    };
}

function createLegend(series) {
    return createElement('div.legend', {},
                         ...series.map(({name, color}) => createElement('span', {}, createSwatch(color),
                                                                        createElement('span', {}, name))));
}

const chartResizer = new ResizeObserver(entries => {
    for (const {target, contentRect} of entries) {
        const chart = echarts.getInstanceByDom(target);
        // A hidden chart has no size, and ECharts can't lay out a map without one.
        if (!chart || !contentRect.width || !contentRect.height)
            continue;
        if (Math.hypot(chart.getWidth() - contentRect.width, chart.getHeight() - contentRect.height) >= 1)
            chart.resize();
    }
});

/** Describes a chart for screen readers: returns the name of each item with its value in each series. */
function describeValues(names, series) {
    const describeValue = ({name, values}, i) => series.length > 1 ? `${name} ${values[i]}` : values[i];
    return names.map((name, i) => `${name}: ${series.map(entry => describeValue(entry, i)).join(', ')}`).join('; ');
}

const TOOLTIP_DISTANCE = 20;

/**
 * Returns the function that ECharts calls for the position of a chart's tooltip. The tooltip appears to the lower right
 * of the pointer. If it doesn't fit into the window there, it appears on the pointer's other side.
 */
function createTooltipPlacer(area) {
    const place = (pointer, size, areaStart, windowSize) => {
        const behind = pointer + TOOLTIP_DISTANCE;
        const fits = areaStart + behind + size <= windowSize;
        return Math.max(fits ? behind : pointer - TOOLTIP_DISTANCE - size, -areaStart);
    };
    return ([x, y], params, tooltip, rect, {contentSize: [width, height]}) => {
        const {left, top} = area.getBoundingClientRect();
        const {clientWidth, clientHeight} = document.documentElement;
        return [place(x, width, left, clientWidth), place(y, height, top, clientHeight)];
    };
}

/**
 * Draws a chart at the end of `parent`, which must already be in the page. From then on, the chart adapts to the size
 * of its element.
 */
function drawPlot(parent, {description, tooltip, ...options}) {
    const area = parent.appendChild(createElement('div.plot'));
    // Some charts have no description, because a table on the page has the same values.
    if (description)
        setSpokenText(description, area);
    const chart = echarts.init(area);
    // The name of the last column may reach beyond that column, and ECharts doesn't always leave space for it.
    const right = options.xAxis?.type === 'category' && options.series[0]?.type === 'bar' ? 26 : 8;
    chart.setOption({
        animation: false,
        textStyle: {fontFamily: getComputedStyle(document.body).fontFamily},
        grid: {left: 4, right, top: 12, bottom: 4, outerBoundsMode: 'same', outerBoundsContain: 'axisLabel'},
        tooltip: {
            position: createTooltipPlacer(area),
            transitionDuration: 0,
            padding: 0,
            borderWidth: 0,
            backgroundColor: 'transparent',
            extraCssText: 'box-shadow: none',
            axisPointer: {shadowStyle: {color: getCssVariable('hover')}, lineStyle: {color: getCssVariable('border')}},
            ...tooltip,
        },
        ...options,
    });
    chartResizer.observe(area);
    return chart;
}

function clearPlots(parent) {
    for (const area of parent.querySelectorAll('.plot')) {
        chartResizer.unobserve(area);
        echarts.dispose(area);
    }
    parent.replaceChildren();
}

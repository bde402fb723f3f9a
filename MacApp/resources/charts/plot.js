// The look that all drawn charts share, in the colours of the window.
'use strict';

function getCssVariable(name) {
    return getComputedStyle(document.documentElement).getPropertyValue('--' + name).trim();
}

const SERIES_COLOUR_COUNT = 10;

function getSeriesColour(index) {
    return getCssVariable('series' + index % SERIES_COLOUR_COUNT);
}

/** Has the style sheet take the colours of the theme, now and whenever it changes. */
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
        // A hidden one has no size, at which a map can't be laid out.
        if (!chart || !contentRect.width || !contentRect.height)
            continue;
        if (Math.hypot(chart.getWidth() - contentRect.width, chart.getHeight() - contentRect.height) >= 1)
            chart.resize();
    }
});

/** The text that stands for a drawing: the name of each item, and its value in each of the series. */
function describeValues(names, series) {
    const describeValue = ({name, values}, i) => series.length > 1 ? `${name} ${values[i]}` : values[i];
    return names.map((name, i) => `${name}: ${series.map(entry => describeValue(entry, i)).join(', ')}`).join('; ');
}

/** Draws at the end of a parent that is in the page already, and follows its size from then on. */
function drawPlot(parent, {description, tooltip, ...options}) {
    const area = parent.appendChild(createElement('div.plot'));
    // Some drawings have a table beside them instead.
    if (description)
        setSpokenText(description, area);
    const chart = echarts.init(area);
    // The last column's name reaches beyond it, and the library doesn't always make room for that.
    const right = options.xAxis?.type === 'category' && options.series[0]?.type === 'bar' ? 26 : 8;
    chart.setOption({
        animation: false,
        textStyle: {fontFamily: getComputedStyle(document.body).fontFamily},
        grid: {left: 4, right, top: 12, bottom: 4, outerBoundsMode: 'same', outerBoundsContain: 'axisLabel'},
        tooltip: {
            confine: true,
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

// The look that all drawn charts share, in the colours of the window.
'use strict';

function cssValue(name) {
    return getComputedStyle(document.documentElement).getPropertyValue('--' + name).trim();
}

const SERIES_COLOURS = 10;

function seriesColour(index) {
    return cssValue('series' + index % SERIES_COLOURS);
}

/** Has the style sheet take the colours of the theme, now and whenever it changes. */
function followTheme(redraw) {
    const adopt = () => document.documentElement.classList.toggle('dark', cssValue('dark') === '1');
    adopt();
    addEventListener('themechanged', () => {
        adopt();
        redraw();
    });
}

function axisText() {
    return {color: cssValue('secondary'), fontSize: 11, hideOverlap: true};
}

function maxAxisTextWidth(texts) {
    const canvas = document.createElement('canvas').getContext('2d');
    canvas.font = `${axisText().fontSize}px ${getComputedStyle(document.body).fontFamily}`;
    return Math.max(...texts.map(text => canvas.measureText(text).width));
}

function valueAxis(formatter, more) {
    return {
        type: 'value',
        splitNumber: 4,
        axisLabel: {...axisText(), formatter},
        splitLine: {lineStyle: {color: cssValue('rule')}},
        ...more,
    };
}

function baseAxis(more, label) {
    return {
        axisLine: {lineStyle: {color: cssValue('border')}},
        axisTick: {show: false},
        axisLabel: {...axisText(), ...label},
        ...more,
    };
}

function legendOf(series) {
    return element('div.legend', {},
                   ...series.map(({name, color}) => element('span', {}, swatch(color), element('span', {}, name))));
}

const resizer = new ResizeObserver(entries => {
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
function figuresText(names, series) {
    const valueOf = ({name, values}, i) => series.length > 1 ? `${name} ${values[i]}` : values[i];
    return names.map((name, i) => `${name}: ${series.map(one => valueOf(one, i)).join(', ')}`).join('; ');
}

/** Draws at the end of a parent that is in the page already, and follows its size from then on. */
function plot(parent, {figures, tooltip, ...options}) {
    const area = parent.appendChild(element('div.plot'));
    // Some drawings have a table beside them instead.
    if (figures)
        spokenAs(figures, area);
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
            axisPointer: {shadowStyle: {color: cssValue('hover')}, lineStyle: {color: cssValue('border')}},
            ...tooltip,
        },
        ...options,
    });
    resizer.observe(area);
    return chart;
}

function clearPlots(parent) {
    for (const area of parent.querySelectorAll('.plot')) {
        resizer.unobserve(area);
        echarts.dispose(area);
    }
    parent.replaceChildren();
}

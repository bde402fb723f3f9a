// The controls with which the user changes the options of a chart. Each control changes the object `options` and then
// calls `onChange`.
'use strict';

const ITEM_LIMITS = [5, 10, 12, 24, 25, 50, 100, -1];

function createChoice(label, name, entries, value, onChoose) {
    const select = createElement('select', {name, onchange: () => onChoose(Number(select.value))},
                                 ...entries.map(([number, text]) => new Option(text, number, false, number === value)));
    return createElement('label', {}, createElement('span.note', {}, label), select);
}

function createCheckBox(text, checked, onchange) {
    return createElement('label.check', {}, createElement('input', {type: 'checkbox', checked, onchange}), text);
}

function createMeasureBoxes(kind, options, onChange) {
    const toggle = metric => ({target}) => {
        const metrics = kind.ys.filter(y => y === metric ? target.checked : options.yMetricIDs.includes(y));
        // A chart needs at least one measure, so the last ticked box stays ticked.
        target.checked ||= !metrics.length;
        if (metrics.length) {
            options.yMetricIDs = metrics;
            onChange();
        }
    };
    return createElement(
        'div.values', {},
        ...kind.ys.map(y => createCheckBox(metricNames[y], options.yMetricIDs.includes(y), toggle(y))));
}

function createSettingsPanel(kind, options, onChange) {
    const addNames = metrics => metrics.map(metric => [metric, metricNames[metric]]);
    const createOptionChoice = (label, name, entries, value = options[name]) =>
        createChoice(label, name, entries, value, number => {
            options[name] = name === 'yMetricIDs' ? [number] : number;
            onChange();
        });
    const controls = [];
    if (kind.xs.length > 1)
        controls.push(createOptionChoice(texts.groupBy, 'xMetricID', addNames(kind.xs)));
    if (!kind.allowsSeveralYs)
        controls.push(createOptionChoice(texts.values, 'yMetricIDs', addNames(kind.ys), options.yMetricIDs[0]));
    if (kind.zs)
        controls.push(createOptionChoice(texts.splitBy, 'zMetricID', addNames(kind.zs)));
    if (!kind.hasNoOrder) {
        const orders = [[Metric.X, texts.byGroup], [Metric.FirstY, texts.values], ...addNames(ALL_MEASURES)];
        const limits = new Set([...(kind.limits ?? ITEM_LIMITS), options.maxItems]);
        controls.push(
            createOptionChoice(texts.orderBy, 'sortMetricID', orders, options.sortMetricID || Metric.X),
            createOptionChoice(texts.direction, 'sortDirection', [[0, texts.ascending], [1, texts.descending]]),
            createOptionChoice(texts.atMost, 'maxItems',
                               [...limits].map(n => [n, n < 0 ? texts.all : format.count(n)])));
    }
    if (kind.allowsSeveralYs)
        controls.push(createMeasureBoxes(kind, options, onChange));
    return createElement('div.settings', {hidden: true}, ...controls);
}

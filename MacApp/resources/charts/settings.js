// The controls with which the user changes a chart. Each changes the options in place and then calls `changed`.
'use strict';

const LIMITS = [5, 10, 12, 24, 25, 50, 100, -1];

function choice(label, name, entries, value, choose) {
    const select = element('select', {name, onchange: () => choose(Number(select.value))},
                           ...entries.map(([number, text]) => new Option(text, number, false, number === value)));
    return element('label', {}, element('span.note', {}, label), select);
}

function checkBox(text, checked, onchange) {
    return element('label.check', {}, element('input', {type: 'checkbox', checked, onchange}), text);
}

function valueBoxes(kind, options, changed) {
    const toggle = metric => ({target}) => {
        const wanted = kind.ys.filter(y => y === metric ? target.checked : options.yMetricIDs.includes(y));
        // A chart of nothing is none.
        target.checked ||= !wanted.length;
        if (wanted.length) {
            options.yMetricIDs = wanted;
            changed();
        }
    };
    return element('div.values', {},
                   ...kind.ys.map(y => checkBox(metricNames[y], options.yMetricIDs.includes(y), toggle(y))));
}

function settingsOf(kind, options, changed) {
    const named = metrics => metrics.map(metric => [metric, metricNames[metric]]);
    const member = (label, name, entries, value = options[name]) => choice(label, name, entries, value, number => {
        options[name] = name === 'yMetricIDs' ? [number] : number;
        changed();
    });
    const controls = [];
    if (kind.xs.length > 1)
        controls.push(member(texts.groupBy, 'xMetricID', named(kind.xs)));
    if (!kind.manyYs)
        controls.push(member(texts.values, 'yMetricIDs', named(kind.ys), options.yMetricIDs[0]));
    if (kind.zs)
        controls.push(member(texts.splitBy, 'zMetricID', named(kind.zs)));
    if (!kind.isUnordered) {
        const orders = [[Metric.X, texts.byGroup], [Metric.FirstY, texts.values], ...named(ALL_MEASURES)];
        const limits = new Set([...(kind.limits ?? LIMITS), options.maxItems]);
        controls.push(member(texts.orderBy, 'sortMetricID', orders, options.sortMetricID || Metric.X),
                      member(texts.direction, 'sortDirection', [[0, texts.ascending], [1, texts.descending]]),
                      member(texts.atMost, 'maxItems', [...limits].map(n => [n, n < 0 ? texts.all : format.count(n)])));
    }
    if (kind.manyYs)
        controls.push(valueBoxes(kind, options, changed));
    return element('div.settings', {hidden: true}, ...controls);
}

// The chart page: takes the data from the program, shows a card for each chart, and sends the user's choices back.
'use strict';

const byID = id => document.getElementById(id);

/** Of the data shown; none before the first. */
let sums = null;
const cards = new Map();

function tell(kind, payload = '') {
    app.event_(`${kind}:${payload}`);
}

function iconButton(icon, title, onclick) {
    return element(`button.tool.${icon}`, {title, onclick});
}

// Screen readers remember whether a control is open, and the engine doesn't tell them when that changes. They ask a new
// control, so one takes its place.
function renew(control) {
    const hasFocus = control === document.activeElement;
    const renewed = control.cloneNode(true);
    renewed.onclick = control.onclick;
    control.replaceWith(renewed);
    if (hasFocus)
        renewed.focus();
}

class Card {
    constructor(id, options) {
        this.kind = kinds[id];
        this.options = options;
        this.heading = element('h3');
        this.body = element('div.body');
        this.settings = settingsOf(this.kind, options, () => this.changed());
        const toggle = iconButton('adjust', texts.settings, ({currentTarget}) => {
            this.settings.hidden = !this.settings.hidden;
            currentTarget.ariaExpanded = !this.settings.hidden;
            renew(currentTarget);
        });
        toggle.ariaExpanded = false;
        const hide = iconButton('close', texts.hide, () => this.show(false));
        this.element = element('section.chart-card', {id: 'chart' + id, hidden: true},
                               element('header', {}, this.heading, toggle, hide), this.settings, this.body);
        this.element.classList.toggle('narrow', Boolean(this.kind.isNarrow));
        this.entry = checkBox(this.kind.name, options.show, ({target}) => this.show(target.checked));
    }

    show(isShown) {
        this.options.show = this.entry.control.checked = isShown;
        this.changed();
        if (isShown)
            this.element.scrollIntoView({block: 'nearest', behavior: 'smooth'});
    }

    changed() {
        this.arrange();
        this.draw();
        tell('options', JSON.stringify(sums.data.options));
    }

    arrange() {
        this.element.hidden = !this.options.show;
        this.heading.textContent = titleOf(this.kind, this.options);
        for (const button of this.element.querySelectorAll('.tool'))
            button.ariaLabel = `${button.title}: ${this.heading.textContent}`;
        byID('no-chart').hidden = [...cards.values()].some(card => card.options.show);
    }

    draw() {
        clearPlots(this.body);
        if (this.options.show)
            this.kind.draw(this.body, sums, this.options);
    }
}

function showTotals() {
    const total = sums.total();
    const months = sums.groups(Metric.SalesMonth).filter(({key}) => key >= FIRST_MONTH);
    const figure = (name, value) => element('div', {}, element('dt', {}, name), element('dd', {}, value));
    byID('totals').replaceChildren(...ALL_MEASURES.map(metric => figure(metricNames[metric], valueText(metric, total))),
                                   figure(texts.assetsSold, format.count(sums.data.assetIDs.length)));
    const ends = new Set([months.at(0), months.at(-1)].filter(Boolean).map(({key}) => format.month(key)));
    byID('period').textContent = [...ends].join(' – ');
}

function makeCards(options) {
    for (const [id, kind] of Object.entries(kinds))
        cards.set(id, new Card(id, options.charts[id] = mended(kind, options.charts[id])));
    byID('cards').append(...[...cards.values()].map(card => card.element));
    byID('menu').append(...[...cards.values()].map(card => card.entry));
    return options;
}

/** The width of the window for which the charts were drawn. */
let drawnWidth = 0;

function drawCards() {
    if (document.body.dataset.state !== 'charts')
        return;
    drawnWidth = innerWidth;
    cards.forEach(card => card.draw());
}

function showState(state) {
    document.body.dataset.state = state;
}

/** For the program. The empty text means that it could not make the data. */
function setData(json) {
    if (!json)
        return showState('failed');
    const {data, rows} = readStats(json);
    // Only this page changes the choice. New figures may have set out before the latest change, and must not undo it.
    data.options = sums?.data.options ?? makeCards(data.options);
    sums = new Sums(data, rows);
    if (!rows.count)
        return showState(data.hasSales ? 'nothing-chosen' : 'no-sales');
    showState('charts');
    showTotals();
    // All have their place before the first one measures its own.
    cards.forEach(card => card.arrange());
    drawCards();
}

/** For the program: where the slider stands, from 0 to 100. */
function setSize(text) {
    document.documentElement.style.setProperty('--chart-size', Number(text));
}

addEventListener('error', ({message, filename, lineno}) => {
    showState('failed');
    tell('report', `${message} (${filename}:${lineno})`);
});
byID('chooser').ontoggle = ({target}) => renew(target.querySelector('summary'));
addEventListener('click', ({target}) => byID('chooser').open &&= byID('chooser').contains(target));
addEventListener('keydown', ({key}) => byID('chooser').open &&= key !== 'Escape');
followTheme(drawCards);
// The width decides how names fit below a chart. While the user resizes the window, the charts are only stretched.
let resizeTimer = 0;
addEventListener('resize', () => {
    clearTimeout(resizeTimer);
    resizeTimer = setTimeout(() => innerWidth !== drawnWidth && drawCards(), 150);
});
setSize(page.size);
tell('release');

// The page of charts. It gets its data from the program, shows a card for each chart, and sends changed options back.
'use strict';

const getByID = id => document.getElementById(id);

/** The sums of the current data, or null before the program has sent any. */
let sums = null;
const cards = new Map();

function sendEvent(kind, payload = '') {
    app.event_(`${kind}:${payload}`);
}

function createIconButton(icon, title, onclick) {
    return createElement(`button.tool.${icon}`, {title, onclick});
}

// Replaces a button by a copy after it was expanded or collapsed. The web engine doesn't report this change to screen
// readers, so they would still read the old state. For a new element, they ask again.
function replaceWithCopy(control) {
    const hasFocus = control === document.activeElement;
    const renewed = control.cloneNode(true);
    renewed.onclick = control.onclick;
    control.replaceWith(renewed);
    if (hasFocus)
        renewed.focus({preventScroll: true});
}

class ChartCard {
    constructor(id, options) {
        this.kind = chartKinds[id];
        this.options = options;
        this.heading = createElement('h3');
        this.body = createElement('div.body');
        this.settingsPanel = createSettingsPanel(this.kind, options, () => this.onOptionsChanged());
        const toggle = createIconButton('adjust', texts.settings, ({currentTarget}) => {
            this.settingsPanel.hidden = !this.settingsPanel.hidden;
            currentTarget.ariaExpanded = !this.settingsPanel.hidden;
            replaceWithCopy(currentTarget);
        });
        toggle.ariaExpanded = false;
        const hide = createIconButton('close', texts.hide, () => this.setShown(false));
        this.element =
            createElement('section.chart-card', {id: 'chart' + id, hidden: true},
                          createElement('header', {}, this.heading, toggle, hide), this.settingsPanel, this.body);
        this.element.classList.toggle('narrow', Boolean(this.kind.isNarrow));
        this.menuEntry = createCheckBox(this.kind.name, options.show, ({target}) => this.setShown(target.checked));
    }

    setShown(isShown) {
        this.options.show = this.menuEntry.control.checked = isShown;
        this.onOptionsChanged();
        if (isShown)
            this.element.scrollIntoView({block: 'nearest', behavior: 'smooth'});
    }

    onOptionsChanged() {
        this.updateVisibilityAndTitle();
        this.draw();
        sendEvent('options', JSON.stringify(sums.data.options));
    }

    updateVisibilityAndTitle() {
        this.element.hidden = !this.options.show;
        this.heading.textContent = getChartTitle(this.kind, this.options);
        for (const button of this.element.querySelectorAll('.tool'))
            button.ariaLabel = `${button.title}: ${this.heading.textContent}`;
        getByID('no-chart').hidden = [...cards.values()].some(card => card.options.show);
    }

    draw() {
        clearPlots(this.body);
        if (this.options.show)
            this.kind.draw(this.body, sums, this.options);
    }
}

function showTotals() {
    const total = sums.getTotal();
    const months = sums.getGroups(Metric.SalesMonth).filter(({key}) => key >= MIN_MONTH_KEY);
    const createTotal = (name, value) =>
        createElement('div', {}, createElement('dt', {}, name), createElement('dd', {}, value));
    getByID('totals').replaceChildren(
        ...ALL_MEASURES.map(metric => createTotal(metricNames[metric], formatValue(metric, total))),
        createTotal(texts.assetsSold, format.count(sums.data.assetIDs.length)));
    const firstAndLast = new Set([months.at(0), months.at(-1)].filter(Boolean).map(({key}) => format.month(key)));
    getByID('period').textContent = [...firstAndLast].join(' – ');
}

function createCards(options) {
    for (const [id, kind] of Object.entries(chartKinds))
        cards.set(id, new ChartCard(id, options.charts[id] = repairOptions(kind, options.charts[id])));
    getByID('cards').append(...[...cards.values()].map(card => card.element));
    getByID('menu').append(...[...cards.values()].map(card => card.menuEntry));
    return options;
}

/** The width of the window when the charts were last drawn. */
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

/** The program calls this with the data from SaleStats, or with an empty text if it could not create the data. */
function setData(json) {
    if (!json)
        return showState('failed');
    const {data, rows} = readStats(json);
    // Keep the options that the page already has. The user may have changed them after the program created this data.
    data.options = sums?.data.options ?? createCards(data.options);
    sums = new Sums(data, rows);
    if (!rows.count)
        return showState(data.hasSales ? 'nothing-chosen' : 'no-sales');
    showState('charts');
    showTotals();
    // Show all cards before drawing, because each chart measures the space in its card.
    cards.forEach(card => card.updateVisibilityAndTitle());
    drawCards();
}

/** The program calls this with the position of the size slider, from 0 to 100. */
function setSize(text) {
    document.documentElement.style.setProperty('--chart-size', Number(text));
}

addEventListener('error', ({message, filename, lineno}) => {
    showState('failed');
    sendEvent('report', `${message} (${filename}:${lineno})`);
});
getByID('chooser').ontoggle = ({target}) => replaceWithCopy(target.querySelector('summary'));
addEventListener('click', ({target}) => getByID('chooser').open &&= getByID('chooser').contains(target));
addEventListener('keydown', ({key}) => getByID('chooser').open &&= key !== 'Escape');
watchTheme(drawCards);
// Draw the charts again for their new width, since it decides how names fit below the columns. Wait until the user has
// finished resizing the window. Until then, the charts are only stretched.
let resizeTimer = 0;
addEventListener('resize', () => {
    clearTimeout(resizeTimer);
    resizeTimer = setTimeout(() => innerWidth !== drawnWidth && drawCards(), 150);
});
setSize(pageSettings.size);
sendEvent('release');

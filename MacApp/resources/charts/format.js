// Numbers and dates as the user writes them, and the few things of the page that all charts build alike.
'use strict';

/** What the program tells the page: its locale, texts and addresses. */
const pageSettings = JSON.parse(document.getElementById('page-settings').content);
const texts = pageSettings.texts;

const format = (() => {
    const number = options => new Intl.NumberFormat(pageSettings.locale, options).format;
    const date = options => new Intl.DateTimeFormat(pageSettings.locale, {calendar: 'gregory', ...options}).format;
    const dollars = {style: 'currency', currency: 'USD', currencyDisplay: 'narrowSymbol'};
    const brief = {notation: 'compact', maximumSignificantDigits: 3};
    const [money, briefMoney] = [number(dollars), number({...dollars, ...brief})];
    const month = options => {
        const formatDate = date(options);
        return key => formatDate(new Date(Math.floor(key / 12), key % 12));
    };

    /** Ties go to the even cent, as in the program. */
    function roundToCents(amount) {
        const rounded = Math.round(amount / 1000);
        return Math.abs(amount % 1000) === 500 && rounded % 2 ? rounded - 1 : rounded || 0;
    }

    return {
        money: amount => money(roundToCents(amount) / 100),
        briefMoney: amount => briefMoney(amount / 100000),
        count: number({maximumFractionDigits: 0}),
        briefCount: number(brief),
        share: number({style: 'percent', minimumFractionDigits: 1}),
        month: month({year: 'numeric', month: 'long'}),
        briefMonth: month({year: 'numeric', month: 'short'}),
        monthOnly: date({month: 'short'}),
        day: date({dateStyle: 'medium'}),
        text: (text, ...values) => text.replace(/\{(\d)\}/g, (_, index) => values[index]),
    };
})();

/** `createElement('td.number', {title}, 'text', child)`. Texts are never read as markup. */
function createElement(name, properties, ...children) {
    const [tag, ...classes] = name.split('.');
    const node = Object.assign(document.createElement(tag), properties);
    node.classList.add(...classes);
    node.append(...children.filter(child => child != null));
    return node;
}

/** Has screen readers tell a text instead of what an element shows. */
function setSpokenText(text, node) {
    node.setAttribute('role', 'img');
    node.ariaLabel = text;
    return node;
}

function createSwatch(colour) {
    const swatch = createElement('span.swatch');
    swatch.style.background = colour;
    return swatch;
}

/** What pointing at something tells: a heading, and rows of a name, a value and maybe a colour. */
function createTooltip(heading, rows) {
    const line = ({name, value, colour}) =>
        createElement('div.line', {}, colour ? createSwatch(colour) : null, createElement('span', {}, name),
                      createElement('b', {}, value));
    return createElement('div.chart-tip', {}, createElement('h4', {}, heading), ...rows.map(line));
}

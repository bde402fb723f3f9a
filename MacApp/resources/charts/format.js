// Formats numbers and dates for the user's locale, and creates the HTML elements that all charts use.
'use strict';

/**
 * The settings that the program has written into the page: locale, language, position of the size slider, and texts.
 */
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

    /** Rounds an amount to whole cents. Halves are rounded to the even cent, as in the rest of the program. */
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

/** Creates an element, as in `createElement('td.number', {title}, 'text', child)`. Texts are never read as mark-up. */
function createElement(name, properties, ...children) {
    const [tag, ...classes] = name.split('.');
    const node = Object.assign(document.createElement(tag), properties);
    node.classList.add(...classes);
    node.append(...children.filter(child => child != null));
    return node;
}

/** Makes screen readers read this text instead of the element's content. */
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

/** Creates a tooltip with a heading and rows. Each row has a name and a value, and may have a colour. */
function createTooltip(heading, rows) {
    const line = ({name, value, colour}) =>
        createElement('div.line', {}, colour ? createSwatch(colour) : null, createElement('span', {}, name),
                      createElement('b', {}, value));
    return createElement('div.chart-tip', {}, createElement('h4', {}, heading), ...rows.map(line));
}

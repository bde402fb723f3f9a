// Numbers and dates as the user writes them, and the few things of the page that all charts build alike.
'use strict';

/** What the program tells the page: its locale, texts and addresses. */
const page = JSON.parse(document.getElementById('page-settings').content);
const texts = page.texts;

const format = (() => {
    const number = options => new Intl.NumberFormat(page.locale, options).format;
    const date = options => new Intl.DateTimeFormat(page.locale, {calendar: 'gregory', ...options}).format;
    const dollars = {style: 'currency', currency: 'USD', currencyDisplay: 'narrowSymbol'};
    const brief = {notation: 'compact', maximumSignificantDigits: 3};
    const [money, briefMoney] = [number(dollars), number({...dollars, ...brief})];
    const month = options => {
        const write = date(options);
        return key => write(new Date(Math.floor(key / 12), key % 12));
    };

    /** Ties go to the even cent, as in the program. */
    function cents(units) {
        const rounded = Math.round(units / 1000);
        return Math.abs(units % 1000) === 500 && rounded % 2 ? rounded - 1 : rounded || 0;
    }

    return {
        money: units => money(cents(units) / 100),
        briefMoney: units => briefMoney(units / 100000),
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

/** `element('td.number', {title}, 'text', child)`. Texts are never read as markup. */
function element(name, properties, ...children) {
    const [tag, ...classes] = name.split('.');
    const made = Object.assign(document.createElement(tag), properties);
    made.classList.add(...classes);
    made.append(...children.filter(child => child != null));
    return made;
}

/** Has screen readers tell a text instead of what an element shows. */
function spokenAs(text, shown) {
    shown.setAttribute('role', 'img');
    shown.ariaLabel = text;
    return shown;
}

function swatch(colour) {
    const made = element('span.swatch');
    made.style.background = colour;
    return made;
}

/** What pointing at something tells: a heading, and rows of a name, a value and maybe a colour. */
function tooltip(heading, rows) {
    const line = ({name, value, colour}) =>
        element('div.line', {}, colour ? swatch(colour) : null, element('span', {}, name), element('b', {}, value));
    return element('div.chart-tip', {}, element('h4', {}, heading), ...rows.map(line));
}

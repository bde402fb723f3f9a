// The half of MacApp/previews/WebView that lives in the page. It runs before anything else of every page.
(() => {
    'use strict';

    // So long a new page waits for its first pictures, that text and pictures appear together.
    const PictureWaitMs = 120;
    const PicturesInSight = 60;
    // Should the engine never tell that a frame is on the screen.
    const PresentWaitMs = 1000;
    // After this time the engine has told screen readers of the page, and what the program tells them comes last.
    const FocusWaitMs = 50;

    const log = console.info.bind(console);
    // The program hears only what is said of its latest page.
    let pageNumber = Number(location.search.slice(1));
    let latestNumber = pageNumber;
    let calls = Promise.resolve();

    // Two pages of one title are taken for the same thing.
    const title = (root) => root?.querySelector('h1, h2')?.textContent;

    function say(kind, text = '') {
        log(`velmora:${pageNumber}:${kind}:${text}`);
    }

    function tellFocus() {
        setTimeout(() => say('focused'), FocusWaitMs);
    }

    // An animation frame comes long before its picture reaches the window. Only the timing of an element tells that.
    function presented() {
        const mark = document.createElement('span');
        mark.setAttribute('elementtiming', 'presented');
        mark.style.cssText = 'position: fixed; left: 0; top: 0; color: transparent; user-select: none';
        mark.ariaHidden = 'true';
        mark.textContent = '.';
        let observer;
        return new Promise((resolve) => {
                   observer = new PerformanceObserver((list) => list.getEntries().some((it) => it.element === mark)
                                                          && resolve());
                   observer.observe({type: 'element'});
                   document.documentElement.append(mark);
                   requestAnimationFrame(() => setTimeout(resolve, PresentWaitMs));
               })
            .then(() => {
                observer.disconnect();
                mark.remove();
            });
    }

    async function sayShown() {
        const shown = pageNumber;
        say('loaded');
        await presented();
        if (shown === pageNumber)
            say('painted');
    }

    // Null when the program has put a newer text in its place.
    function fetchText(path) {
        return new Promise((resolve) => {
            const request = new XMLHttpRequest();
            request.open('GET', path);
            request.overrideMimeType('text/plain; charset=utf-8');
            request.onload = () => resolve(request.responseText);
            request.onerror = () => resolve(null);
            request.send();
        });
    }

    // Puts another page into this document: nothing is blank in between, and the same thing keeps its scroll position.
    async function swap(number, html) {
        const next = new DOMParser().parseFromString(html, 'text/html');
        const pictures = [...next.images];
        pictures.slice(PicturesInSight).forEach((picture) => (picture.loading = 'lazy'));
        const body = document.adoptNode(next.body);
        const ready = Promise.allSettled(pictures.slice(0, PicturesInSight).map((picture) => picture.decode()));
        await Promise.race([ready, new Promise((resolve) => setTimeout(resolve, PictureWaitMs))]);

        const top = title(body) === title(document.body) ? scrollY : 0;
        document.documentElement.style.cssText = next.documentElement.style.cssText;
        document.title = next.title;
        if (!body.isEqualNode(document.body)) {
            // All of a page that was selected would become all of the next one.
            getSelection().removeAllRanges();
            const focused = document.activeElement?.getAttribute('href');
            document.body = body;
            scrollTo(0, top);
            // A dialog that a link has opened changes the page when it closes. The focus stays on that link.
            const isSame = (link) => link.tabIndex >= 0 && link.getAttribute('href') === focused;
            const link = [...document.links].find(isSame);
            link?.focus({preventScroll: true});
            if (focused && !link)
                tellFocus();
        }
        pageNumber = number;
        sayShown();
    }

    // Without a function's name the text is the next page.
    function call(number, name, text, isAddress) {
        latestNumber = number;
        calls = calls
                    .then(async () => {
                        if (number !== latestNumber)
                            return;
                        const argument = isAddress ? await fetchText(text) : text;
                        if (argument !== null)
                            await (name ? window[name](argument) : swap(number, argument));
                    })
                    .catch(reportError);
    }

    // The old colors stay until the new ones are there.
    function showTheme(address) {
        const before = [...document.querySelectorAll('link[href^="/theme.css"]')];
        if (before.length === 0 || before.at(-1).getAttribute('href') === address)
            return;
        const link = document.createElement('link');
        link.rel = 'stylesheet';
        link.href = address;
        link.onload = () => {
            before.forEach((old) => old.remove());
            dispatchEvent(new Event('themechanged'));
        };
        before.at(-1).after(link);
    }

    function takeClick(event) {
        const link = event.target.closest?.('a[href]');
        if (!link)
            return;
        event.preventDefault();
        if (event.type === 'click')
            say('link', link.getAttribute('href'));
    }

    // Space presses what looks like a button when it is released, as everywhere in the program. The browser would
    // scroll.
    function takeSpace(event) {
        const button = event.key === ' ' && event.target.closest?.('a[role="button"]');
        if (!button)
            return;
        event.preventDefault();
        if (event.type === 'keyup')
            button.click();
    }

    addEventListener('focus', tellFocus);
    addEventListener('click', takeClick);
    addEventListener('auxclick', takeClick);
    addEventListener('keydown', takeSpace);
    addEventListener('keyup', takeSpace);
    // A page with scripts is loaded anew for every change. The window's name is what outlives a document.
    addEventListener('pagehide', () => (window.name = JSON.stringify([title(document.body), scrollY])));
    addEventListener('DOMContentLoaded', () => {
        const [before, top] = JSON.parse(window.name || '[]');
        if (before && before === title(document.body))
            scrollTo(0, top);
    });
    // Not at "load": a picture of the web may take its time.
    addEventListener('DOMContentLoaded', sayShown);
    window.velmora = {call, showTheme};
    window.app = {event_: (message) => say('event', message)};
})();

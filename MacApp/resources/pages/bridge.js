// The half of MacApp/previews/WebView that lives in the page. It runs before anything else of every page.
(() => {
    'use strict';

    // So long a new page waits for its first pictures, that text and pictures appear together.
    const PictureWaitMs = 120;
    const MaxEagerPictures = 60;
    // Should the engine never tell that a frame is on the screen.
    const PaintWaitMs = 1000;
    // After this time the engine has told screen readers of the page, and what the program tells them comes last.
    const FocusWaitMs = 50;

    const log = console.info.bind(console);
    // The program hears only what is said of its latest page.
    let pageNumber = Number(location.search.slice(1));
    let latestNumber = pageNumber;
    let callQueue = Promise.resolve();

    // Two pages of one title are taken for the same thing.
    const getPageTitle = (root) => root?.querySelector('h1, h2')?.textContent;

    function sendMessage(kind, text = '') {
        log(`velmora:${pageNumber}:${kind}:${text}`);
    }

    function reportFocus() {
        setTimeout(() => sendMessage('focused'), FocusWaitMs);
    }

    // An animation frame comes long before its picture reaches the window. Only the timing of an element tells that.
    function waitUntilPainted() {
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
                   requestAnimationFrame(() => setTimeout(resolve, PaintWaitMs));
               })
            .then(() => {
                observer.disconnect();
                mark.remove();
            });
    }

    async function reportPage() {
        const reportedNumber = pageNumber;
        sendMessage('loaded');
        await waitUntilPainted();
        if (reportedNumber === pageNumber)
            sendMessage('painted');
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
    async function replacePage(number, html) {
        const newDocument = new DOMParser().parseFromString(html, 'text/html');
        const pictures = [...newDocument.images];
        pictures.slice(MaxEagerPictures).forEach((picture) => (picture.loading = 'lazy'));
        const body = document.adoptNode(newDocument.body);
        const picturesDecoded =
            Promise.allSettled(pictures.slice(0, MaxEagerPictures).map((picture) => picture.decode()));
        await Promise.race([picturesDecoded, new Promise((resolve) => setTimeout(resolve, PictureWaitMs))]);

        const top = getPageTitle(body) === getPageTitle(document.body) ? scrollY : 0;
        document.documentElement.style.cssText = newDocument.documentElement.style.cssText;
        document.title = newDocument.title;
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
                reportFocus();
        }
        pageNumber = number;
        reportPage();
    }

    // Without a function's name the text is the next page.
    function call(number, name, text, isAddress) {
        latestNumber = number;
        callQueue = callQueue
                        .then(async () => {
                            if (number !== latestNumber)
                                return;
                            const argument = isAddress ? await fetchText(text) : text;
                            if (argument !== null)
                                await (name ? window[name](argument) : replacePage(number, argument));
                        })
                        .catch(reportError);
    }

    // The old colors stay until the new ones are there.
    function showTheme(address) {
        const oldSheets = [...document.querySelectorAll('link[href^="/theme.css"]')];
        if (oldSheets.length === 0 || oldSheets.at(-1).getAttribute('href') === address)
            return;
        const link = document.createElement('link');
        link.rel = 'stylesheet';
        link.href = address;
        link.onload = () => {
            oldSheets.forEach((old) => old.remove());
            dispatchEvent(new Event('themechanged'));
        };
        oldSheets.at(-1).after(link);
    }

    function handleClick(event) {
        const link = event.target.closest?.('a[href]');
        if (!link)
            return;
        event.preventDefault();
        if (event.type === 'click')
            sendMessage('link', link.getAttribute('href'));
    }

    // Space presses what looks like a button when it is released, as everywhere in the program. The browser would
    // scroll.
    function handleSpaceKey(event) {
        const button = event.key === ' ' && event.target.closest?.('a[role="button"]');
        if (!button)
            return;
        event.preventDefault();
        if (event.type === 'keyup')
            button.click();
    }

    addEventListener('focus', reportFocus);
    addEventListener('click', handleClick);
    addEventListener('auxclick', handleClick);
    addEventListener('keydown', handleSpaceKey);
    addEventListener('keyup', handleSpaceKey);
    // A page with scripts is loaded anew for every change. The window's name is what outlives a document.
    addEventListener('pagehide', () => (window.name = JSON.stringify([getPageTitle(document.body), scrollY])));
    addEventListener('DOMContentLoaded', () => {
        const [previousTitle, top] = JSON.parse(window.name || '[]');
        if (previousTitle && previousTitle === getPageTitle(document.body))
            scrollTo(0, top);
    });
    // Not at "load": a picture of the web may take its time.
    addEventListener('DOMContentLoaded', reportPage);
    window.velmora = {call, showTheme};
    window.app = {event_: (message) => sendMessage('event', message)};
})();
